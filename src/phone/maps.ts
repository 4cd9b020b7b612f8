import { App } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';
import gcoord from 'gcoord';
import { copy } from './clipboard';
import { ABOUT_MS } from './lastPlace';
import { locate } from './location';
import { systemInfo } from './system';
import { showActionSheet } from '@/core/dialogs';
import { stack } from '@/core/pages';

export interface MapPlace {
  /** In wgs84; servers write them as texts. */
  latitude: number | string;
  longitude: number | string;
  name?: string;
  address?: string;
}

/**
 * Maps that are published in China stand some hundred metres aside (gcj02), and a phone's map app takes a
 * position as its map has it. Everywhere else, in records and on the app's own maps, positions are wgs84.
 */
function onPhoneMap({ latitude, longitude }: MapPlace) {
  const spot: [number, number] = [Number(longitude) || 0, Number(latitude) || 0];
  const [x, y] = gcoord.transform(spot, gcoord.WGS84, gcoord.GCJ02);
  return `${+y.toFixed(6)},${+x.toFixed(6)}`;
}

/** The place for the phone's map app. Without a position the map looks for its name. */
export function mapLink(place: MapPlace, ios: boolean) {
  const { name, address } = place;
  const point = onPhoneMap(place);
  const label = encodeURIComponent(name || address || point);
  const known = point !== '0,0';
  if (ios) return known ? `maps:?ll=${point}&q=${label}` : `maps:?q=${label}`;
  return known ? `geo:${point}?q=${point}(${label})` : `geo:0,0?q=${label}`;
}

/** In milliseconds: so soon the phone has made way for another app, if there is one. */
const OPENS = 1000;

/** Whether a link leads out of the app: where the phone has no app for it nothing happens, and nobody says so. */
async function leadsOut(link: string) {
  let hasLeft = false;
  const listener = await App.addListener('pause', () => (hasLeft = true));
  location.href = link;
  await new Promise((resolve) => setTimeout(resolve, OPENS));
  await listener.remove();
  return hasLeft;
}

/** Shows a place in the phone's own map. */
export async function openMap(place: MapPlace) {
  const { platform } = systemInfo();
  const link = mapLink(place, platform === 'ios');
  const isApp = Capacitor.isNativePlatform();
  const page = stack.top;
  if (isApp && ((await leadsOut(link)) || page !== stack.top)) return;

  const { name, address } = place;
  const copyAddress = () => copy(address || name || onPhoneMap(place), '已复制');
  const ways = [
    ...(platform === 'web' || isApp ? [] : [{ text: '在地图中打开', go: () => (location.href = link) }]),
    { text: '复制地址', go: copyAddress },
  ];
  showActionSheet({
    title: [...new Set([name, address])].filter(Boolean).join(' '),
    itemList: ways.map(({ text }) => text),
    success: ({ tapIndex }) => void ways[tapIndex]!.go(),
  });
}

/** Leads to a place from where the phone is, unless the person has gone on before that is known. */
export async function leadTo(place: MapPlace) {
  const page = stack.top;
  await locate(ABOUT_MS);
  if (page === stack.top) await openMap(place);
}
