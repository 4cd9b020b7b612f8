import { reportSuppressedFailure } from '@/core/lostSubmission';
import { HOME, parseRoute, toAddress, type Values } from '@/core/routes';
import { screenExists } from '@/core/screens';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { idFrom } from '@/resources/base/id';
import { readValue } from '@/resources/base/readValue';
import { codeMeaning } from '@/resources/mall/posters/poster';

export const MALL_HOME = 'pages/mall-index/mall-index';

const COUPON_GIFT = 'pages/coupon/give/give';

/** An id from an untrusted link: a whole number above 0, else 0. Long numbers are only exact as texts. */
export const idOf = (value: unknown) =>
  /^[1-9]\d*$/.test(String(value)) && (typeof value === 'string' || Number.isSafeInteger(value))
    ? idFrom(value as string)
    : 0;

/** Stores who has shared the link: orders send that to the mall. */
export const storeSharer = (sharer: unknown) => idOf(sharer) && setStorageSync('tempParentId', idOf(sharer));

const upToLastBrace = (params = '') => params.slice(0, params.lastIndexOf('}') + 1);

/**
 * Reads the `params` of a shared link. Chats may append text to the link, or encode it once more. Unreadable params are
 * empty.
 */
export const readParams = (params: string) =>
  readValue<Record<string, unknown>>(params) ??
  readValue<Record<string, unknown>>(upToLastBrace(params)) ??
  readValue<Record<string, unknown>>(upToLastBrace(parseRoute(`?params=${params}`).query.params)) ??
  {};

const isPlain = (value: unknown) => ['string', 'number'].includes(typeof value);

/** The page that an untrusted link or code opens; undefined if it names no valid page, or just the mall's home. */
export function targetOf({
  path,
  user_id,
  ...params
}: Record<string, unknown>): [address: string, values: Values] | undefined {
  const address = typeof path === 'string' ? path : '';
  // Without a valid id the page would be empty.
  if ('id' in params && !isPlain(params.id)) return;
  const values = Object.fromEntries(Object.entries(params).filter(([, value]) => isPlain(value))) as Values;
  const { route, query } = parseRoute(address);
  // On this page the user who has shared the link is also the giver.
  if (route === COUPON_GIFT && idOf(user_id)) values.user_id = idOf(user_id);
  // Old codes use the route of the app's home for the mall's home.
  if (route !== MALL_HOME && route !== HOME) return address ? [address, values] : undefined;
  const page_id = idOf(values.page_id ?? query.page_id);
  return page_id ? [MALL_HOME, { page_id }] : undefined;
}

/** The `scene` of a link that has its target in its own `params`. */
const SHARED = 'share';

/**
 * Whether a page is for staff: clerks, offices, captains and recyclers, who see other users' data there. Anybody can
 * forge a link with another user's order or name: only codes that the mall itself has resolved open these pages.
 */
const isForStaff = (address: string) =>
  /\/(clerk|app_admin|mch\/mch|community\/order|recycler-about)\//.test(parseRoute(address).route);

/**
 * The parameters of a shared link, or of a poster's code. A code only has a `scene`, which the mall resolves by `call`:
 * codes that a clerk scans by `clerkCode`, all others by `codeMeaning`.
 */
export async function meaningOf(
  scene: string,
  params = '',
  call = codeMeaning,
): Promise<Record<string, unknown>> {
  if (scene === SHARED) {
    const shared = readParams(params);
    return isForStaff(String(shared.path)) ? {} : shared;
  }
  const { path, data } = (await ask(call, { token: scene }, { quiet: true })).detail;
  return { ...data, path };
}

/** The page that a code or link opens; undefined if it isn't ours. The user isn't told if the network fails. */
async function findLinkedPage(text: string, call: typeof codeMeaning): Promise<ReturnType<typeof targetOf>> {
  // In the app's links, the page follows after the "#".
  const { route, query } = parseRoute(text.split('#')[1] ?? '');
  const hasScene = route === MALL_HOME && query.scene;
  const meaning = hasScene ? await meaningOf(query.scene!, query.params, call) : { ...query, path: route };
  const sharer = idOf(meaning.user_id) || idOf(query.user_id);
  const target = targetOf(meaning);
  if (target) {
    if (!(await screenExists(target[0]))) return;
    if (!hasScene && isForStaff(target[0])) return;
    storeSharer(sharer);
    return target;
  }
  // Some codes invite to the mall itself, and say who has invited. Old ones with a `scene` name the app's home instead
  // (see `targetOf`). Without a `scene`, the app's home is meant, and that is no invitation.
  const homes = hasScene ? [MALL_HOME, HOME] : [MALL_HOME];
  const isHome = homes.includes(parseRoute(String(meaning.path)).route);
  return isHome ? [MALL_HOME, { user_id: sharer || undefined }] : undefined;
}

/** The page that a scanned code opens; undefined for codes that aren't ours. */
export const scannedPage = (text: string, call = codeMeaning) =>
  findLinkedPage(text, call).catch((error) => {
    throw reportSuppressedFailure(error);
  });

/**
 * The token in one of the mall's codes, which only the mall can resolve. Codes of its other apps have just a page with
 * the token: "pages/index/index?scene=TOKEN".
 */
export function tokenIn(text: string) {
  // A second "?" begins parameters that a chat has appended. Some codes have "scene=" twice.
  const [, query] = /^\/?\w+(?:\/[\w-]+)+\?([^?]+)/.exec(text.trim()) ?? [];
  const link = parseRoute(text.split('#')[1] ?? '');
  const token = query?.replaceAll('scene=', '') ?? (link.route === MALL_HOME ? link.query.scene : undefined);
  return token?.split('&')[0] === SHARED ? undefined : token;
}

/** Like `scannedPage`, for clerks: only codes that the mall itself resolves count. */
export async function pageByToken(text: string, call = codeMeaning) {
  const token = tokenIn(text);
  return token ? scannedPage(toAddress(MALL_HOME, { scene: token }), call) : undefined;
}

/**
 * The page that a link from outside opens in the phone app. A shared link through the mall's home opens its target at
 * once, or the mall's home if the target is unknown.
 */
export async function resolveLink(address: string): Promise<[address: string, values: Values]> {
  const isShared = parseRoute(address).route === MALL_HOME;
  const target = isShared
    ? await findLinkedPage(`#${address}`, codeMeaning).catch(() => undefined)
    : undefined;
  return target ?? [address, {}];
}
