import type { MallNav } from '@/resources/mall/pages/config';

/** Ways to open the app (scene codes) in which foreign parameters are added to its links. */
const foreignScenes = [1001, 1045, 1046, 1058, 1067, 1084, 1091, 1119, 1120, 1121, 1048];
const foreignParams = [
  'appid',
  'appmsg_compact_url',
  'wxwork_userid',
  'weixinadinfo',
  'gdt_vid',
  'wxwwork_userid',
  'qr_code_id',
];

/** The address without the query parameters of these names. */
function deleteUrlParam(url: string, names: string[]) {
  const [path, query] = url.split('?');
  const kept = (query ?? '').split('&').filter((pair) => pair && !names.includes(pair.split('=')[0]!));
  return kept.length ? `${path}?${kept.join('&')}` : path!;
}

/** Whether an entry of the mall's own tab bar leads to exactly this address. */
export function isTabTarget(address: string, navs: Pick<MallNav, 'url'>[] = [], scene: number) {
  const hasForeignParams =
    foreignScenes.includes(scene) && foreignParams.some((name) => address.includes(name));
  const cleaned = hasForeignParams ? deleteUrlParam(address, foreignParams) : address;
  return navs.some(({ url }) => url === cleaned);
}
