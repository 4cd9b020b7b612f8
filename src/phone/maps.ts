import { Capacitor } from '@capacitor/core';
import { phone } from './index';
import { showActionSheet, showToast } from '@/core/dialogs';

export interface MapPlace {
  /** In wgs84; servers write them as texts. */
  latitude: number | string;
  longitude: number | string;
  name?: string;
  address?: string;
}

/** The place for the phone's map app. Without a position the map looks for its name. */
export function mapLink({ latitude, longitude, name, address }: MapPlace, ios: boolean) {
  const point = `${Number(latitude) || 0},${Number(longitude) || 0}`;
  const label = encodeURIComponent(name || address || point);
  const known = point !== '0,0';
  if (ios) return known ? `maps:?ll=${point}&q=${label}` : `maps:?q=${label}`;
  return known ? `geo:${point}?q=${point}(${label})` : `geo:0,0?q=${label}`;
}

/** Shows a place in the phone's own map. */
export function openMap(place: MapPlace) {
  const { platform } = phone.systemInfo();
  const open = () => (location.href = mapLink(place, platform === 'ios'));
  if (Capacitor.isNativePlatform()) return void open();

  const { name, address, latitude, longitude } = place;
  async function copy() {
    await phone.copy(address || name || `${latitude},${longitude}`);
    showToast({ title: '已复制', icon: 'success' });
  }
  const ways = [
    ...(platform === 'web' ? [] : [{ text: '在地图中打开', go: open }]),
    { text: '复制地址', go: copy },
  ];
  showActionSheet({
    title: [...new Set([name, address])].filter(Boolean).join(' '),
    itemList: ways.map(({ text }) => text),
    success: ({ tapIndex }) => void ways[tapIndex]!.go(),
  });
}

/** Leads to a place from where the phone is. */
export async function leadTo(place: MapPlace) {
  await phone.locate().catch(() => {
    throw '定位失败，请在系统设置中允许定位';
  });
  openMap(place);
}
