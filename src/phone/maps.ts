import { App } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';
import gcoord from 'gcoord';
import { copy } from './clipboard';
import { ROUGH_LOCATION_TIMEOUT_MS } from './lastPlace';
import { locate } from './location';
import { systemInfo } from './system';
import { showActionSheet } from '@/core/dialogs';
import { stack } from '@/core/pages';

export interface MapPlace {
  /** The position is in wgs84; some servers send it as text. */
  latitude: number | string;
  longitude: number | string;
  name?: string;
  address?: string;
}

/**
 * Converts a position for the phone's map app, as "latitude,longitude". Maps that are published in China are some
 * hundred metres off (gcj02); records and the app's own maps use wgs84.
 */
function phoneMapPosition({ latitude, longitude }: MapPlace) {
  const spot: [number, number] = [Number(longitude) || 0, Number(latitude) || 0];
  const [x, y] = gcoord.transform(spot, gcoord.WGS84, gcoord.GCJ02);
  return `${+y.toFixed(6)},${+x.toFixed(6)}`;
}

/** The link that opens a place in the phone's map app. Without a position, the map searches for the name. */
export function mapLink(place: MapPlace, ios: boolean) {
  const { name, address } = place;
  const point = phoneMapPosition(place);
  const label = encodeURIComponent(name || address || point);
  // A missing position counts as 0,0, which the conversion doesn't change.
  const hasPosition = point !== '0,0';
  if (ios) return hasPosition ? `maps:?ll=${point}&q=${label}` : `maps:?q=${label}`;
  return hasPosition ? `geo:${point}?q=${point}(${label})` : `geo:0,0?q=${label}`;
}

/** Within this time the phone opens another app, if there is one for the link. */
const OPENING_MS = 1000;

/** Opens a link in another app. Returns false if the phone has no app for it: there is no error then. */
async function openOutside(link: string) {
  let hasLeft = false;
  const listener = await App.addListener('pause', () => (hasLeft = true));
  location.href = link;
  await new Promise((resolve) => setTimeout(resolve, OPENING_MS));
  await listener.remove();
  return hasLeft;
}

/** Opens a place in the phone's map app. If there is none, offers to copy the address. */
export async function openMap(place: MapPlace) {
  const { platform } = systemInfo();
  const link = mapLink(place, platform === 'ios');
  const isApp = Capacitor.isNativePlatform();
  const page = stack.top;
  if (isApp && ((await openOutside(link)) || page !== stack.top)) return;

  const { name, address } = place;
  const copyAddress = () => copy(address || name || phoneMapPosition(place), '已复制');
  // Only browsers on phones offer the map app: computers ("web") have none, and the phone app has just tried it.
  const options = [
    ...(platform === 'web' || isApp ? [] : [{ text: '在地图中打开', go: () => (location.href = link) }]),
    { text: '复制地址', go: copyAddress },
  ];
  showActionSheet({
    title: [...new Set([name, address])].filter(Boolean).join(' '),
    itemList: options.map(({ text }) => text),
    success: ({ tapIndex }) => void options[tapIndex]!.go(),
  });
}

/**
 * Opens a place in the map app for directions, unless the user has left the page meanwhile. The phone is located first:
 * if that fails, the user is told why, and no map opens.
 */
export async function leadTo(place: MapPlace) {
  const page = stack.top;
  await locate(ROUGH_LOCATION_TIMEOUT_MS);
  if (page === stack.top) await openMap(place);
}
