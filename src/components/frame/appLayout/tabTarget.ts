import type { MallNav } from '@/resources/mall/pages/config';

/**
 * A scene is a code for how the app was opened (`gConfig.appScene`). In these scenes another app has opened it by a
 * link, and may have added parameters to that link.
 */
const foreignScenes = [1001, 1045, 1046, 1058, 1067, 1084, 1091, 1119, 1120, 1121, 1048];
/** The parameters that other apps add. */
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
function withoutParams(address: string, names: string[]) {
  const [path, query] = address.split('?');
  const kept = (query ?? '').split('&').filter((pair) => pair && !names.includes(pair.split('=')[0]!));
  return kept.length ? `${path}?${kept.join('&')}` : path!;
}

/**
 * Whether an entry of the mall's own tab bar leads to this address; parameters that other apps have added don't count.
 * `navs` are the bar's entries, `scene` is the way in which the app was opened.
 */
export function isTabTarget(address: string, navs: Pick<MallNav, 'url'>[] = [], scene: number) {
  const hasForeignParams =
    foreignScenes.includes(scene) && foreignParams.some((name) => address.includes(name));
  const cleaned = hasForeignParams ? withoutParams(address, foreignParams) : address;
  return navs.some(({ url }) => url === cleaned);
}
