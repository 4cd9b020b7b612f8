import type { MallNav } from '@/resources/mall/pages/config';

/** Ways to open the app whose links carry pairs that aren't the app's own. */
const outsideScenes = [1001, 1045, 1046, 1058, 1067, 1084, 1091, 1119, 1120, 1121, 1048];
const outsidePairs = [
  'appid',
  'appmsg_compact_url',
  'wxwork_userid',
  'weixinadinfo',
  'gdt_vid',
  'wxwwork_userid',
  'qr_code_id',
];

/** The address without the query pairs of these names. */
function deleteUrlParam(url: string, names: string[]) {
  const [path, query] = url.split('?');
  const kept = (query ?? '').split('&').filter((pair) => pair && !names.includes(pair.split('=')[0]!));
  return kept.length ? `${path}?${kept.join('&')}` : path!;
}

/** Whether an entry of the mall's own tab bar leads to exactly this address. */
export function isTabTarget(address: string, navs: Pick<MallNav, 'url'>[] = [], scene: number) {
  const dressed = outsideScenes.includes(scene) && outsidePairs.some((name) => address.includes(name));
  const own = dressed ? deleteUrlParam(address, outsidePairs) : address;
  return navs.some(({ url }) => url === own);
}
