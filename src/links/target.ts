import { HOME, parseRoute, toAddress, type Values } from '@/core/routes';
import { screenExists } from '@/core/screens';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { idFrom } from '@/resources/base/id';
import { readValue } from '@/resources/base/readValue';
import { codeMeaning } from '@/resources/mall/posters/poster';

export const MALL_HOME = 'pages/mall-index/mall-index';

const COUPON_GIFT = 'pages/coupon/give/give';

/** A number that somebody else's link gives: whole and above 0, or nobody's. Many digits are only right as a text. */
export const idOf = (said: unknown) =>
  /^[1-9]\d*$/.test(String(said)) && (typeof said === 'string' || Number.isSafeInteger(said))
    ? idFrom(said as string)
    : 0;

/** Orders tell the mall who has brought the customer. */
export const keepSharer = (sharer: unknown) => idOf(sharer) && setStorageSync('tempParentId', idOf(sharer));

const upToEnd = (params = '') => params.slice(0, params.lastIndexOf('}') + 1);

/** What a shared link says in its `params`: chats write on behind it, or encode it once more. What can't be read says nothing. */
export const readParams = (params: string) =>
  readValue<Record<string, unknown>>(params) ??
  readValue<Record<string, unknown>>(upToEnd(params)) ??
  readValue<Record<string, unknown>>(upToEnd(parseRoute(`?params=${params}`).query.params)) ??
  {};

const isPlain = (value: unknown) => ['string', 'number'].includes(typeof value);

/** The page that somebody else's link or code is for, if it isn't the mall's home itself. */
export function targetOf({
  path,
  user_id,
  ...said
}: Record<string, unknown>): [address: string, values: Values] | undefined {
  const address = typeof path === 'string' ? path : '';
  // A page that isn't told what it is for would stand there empty.
  if ('id' in said && !isPlain(said.id)) return;
  const values = Object.fromEntries(Object.entries(said).filter(([, value]) => isPlain(value))) as Values;
  const { route, query } = parseRoute(address);
  // There the sharer is also who gives.
  if (route === COUPON_GIFT && idOf(user_id)) values.user_id = idOf(user_id);
  // Old codes call the mall's home by the name of the app's.
  if (route !== MALL_HOME && route !== HOME) return address ? [address, values] : undefined;
  const page_id = idOf(values.page_id ?? query.page_id);
  return page_id ? [MALL_HOME, { page_id }] : undefined;
}

/** The `scene` of a link that says itself where it leads. */
const SHARED = 'share';

/**
 * Where orders and cards are handed over, and all that offices, captains and recyclers see of other people. Anybody can
 * write an address, with somebody else's order or name in it: there only the mall's word leads.
 */
const isCounter = (address: string) =>
  /\/(clerk|app_admin|mch\/mch|community\/order|recycler-about)\//.test(parseRoute(address).route);

/** What a shared link says, or a poster's code: that has just a `scene`, which stands for the rest, as `call` tells. */
export async function meaningOf(
  scene: string,
  params = '',
  call = codeMeaning,
): Promise<Record<string, unknown>> {
  if (scene === SHARED) {
    const said = readParams(params);
    return isCounter(String(said.path)) ? {} : said;
  }
  const { path, data } = (await ask(call, { token: scene }, { quiet: true })).detail;
  return { ...data, path };
}

/** The page for which a code is that a camera has read; none for codes of others. */
export async function scannedPage(text: string, call = codeMeaning): Promise<ReturnType<typeof targetOf>> {
  const { route, query } = parseRoute(text.split('#')[1] ?? '');
  const isMeant = route === MALL_HOME && query.scene;
  const said = isMeant ? await meaningOf(query.scene!, query.params, call) : { ...query, path: route };
  const sharer = idOf(said.user_id) || idOf(query.user_id);
  const target = targetOf(said);
  if (target) {
    if (!(await screenExists(target[0]))) return;
    if (!isMeant && isCounter(target[0])) return;
    keepSharer(sharer);
    return target;
  }
  // Some invite to the mall itself, which learns who has. A link to the app's own home is none of them.
  const homes = isMeant ? [MALL_HOME, HOME] : [MALL_HOME];
  const isHome = homes.includes(parseRoute(String(said.path)).route);
  return isHome ? [MALL_HOME, { user_id: sharer || undefined }] : undefined;
}

/**
 * The token in a code of the mall's, which the mall alone can read. Its other apps show just a page, and the token behind
 * it as it was written: "pages/index/index?scene=TOKEN".
 */
export function tokenIn(text: string) {
  const [, written] = /^\/?\w+(?:\/[\w-]+)+\?([^?]+)/.exec(text.trim()) ?? [];
  const { route, query } = parseRoute(text.split('#')[1] ?? '');
  const token = written?.replaceAll('scene=', '') ?? (route === MALL_HOME ? query.scene : undefined);
  return token?.split('&')[0] === SHARED ? undefined : token;
}

/** The same for whoever hands things over: they go by the mall's word alone. */
export async function pageByToken(text: string, call = codeMeaning) {
  const token = tokenIn(text);
  return token ? scannedPage(toAddress(MALL_HOME, { scene: token }), call) : undefined;
}

/**
 * The same for a link that a phone hands to the app. What leads through the mall's home needn't stop there, unless
 * nobody can say where else it leads.
 */
export async function meantBy(address: string): Promise<[address: string, values: Values]> {
  const isShared = parseRoute(address).route === MALL_HOME;
  const meant = isShared ? await scannedPage(`#${address}`).catch(() => undefined) : undefined;
  return meant ?? [address, {}];
}
