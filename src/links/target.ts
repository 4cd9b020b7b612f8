import { HOME, parseRoute, type Values } from '@/core/routes';
import { hasScreen } from '@/core/screens';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { readValue } from '@/resources/base/readValue';
import { codeMeaning } from '@/resources/mall/posters/poster';

export const MALL_HOME = 'pages/mall-index/mall-index';

/** A number that somebody else's link gives: whole and above 0, or nobody's. */
export const idOf = (text: unknown) => (/^[1-9]\d{0,14}$/.test(String(text)) ? Number(text) : 0);

/** Orders tell the mall who has brought the customer. */
export const keepSharer = (sharer: unknown) => idOf(sharer) && setStorageSync('tempParentId', idOf(sharer));

/** What a shared link says in its `params`. What can't be read says nothing. */
export const readParams = (params: string) => readValue<Record<string, unknown>>(params) ?? {};

/** The page that somebody else's link or code is for, if it isn't the mall's home itself. */
export function targetOf({
  path,
  user_id: _sharer,
  ...said
}: Record<string, unknown>): [address: string, values: Values] | undefined {
  const address = typeof path === 'string' ? path : '';
  // A page that isn't told what it is for would stand there empty.
  if (Object.values(said).some((value) => !['string', 'number'].includes(typeof value))) return;
  const values = said as Values;
  const { route, query } = parseRoute(address);
  // Old codes call the mall's home by the name of the app's.
  if (route !== MALL_HOME && route !== HOME) return address ? [address, values] : undefined;
  const page_id = idOf(values.page_id ?? query.page_id);
  return page_id ? [MALL_HOME, { page_id }] : undefined;
}

/** What a shared link says, or a poster's code: that has just a `scene`, which stands for the rest, as `call` tells. */
export async function meaningOf(
  scene: string,
  params = '',
  call = codeMeaning,
): Promise<Record<string, unknown>> {
  if (scene === 'share') return readParams(params);
  const { path, data } = (await ask(call, { token: scene }, { quiet: true })).detail;
  return { ...data, path };
}

/** The page for which a code is that a camera has read; none for codes of others. */
export async function scannedPage(text: string, call = codeMeaning): Promise<ReturnType<typeof targetOf>> {
  const { route, query } = parseRoute(text.split('#')[1] ?? '');
  const isMeant = route === MALL_HOME && query.scene;
  const said = isMeant ? await meaningOf(query.scene!, query.params, call) : { ...query, path: route };
  const target = targetOf(said);
  if (target) {
    if (!(await hasScreen(target[0]))) return;
    keepSharer(said.user_id);
    return target;
  }
  // Some invite to the mall itself, which learns who has.
  const isHome = parseRoute(String(said.path)).route === MALL_HOME;
  return isHome ? [MALL_HOME, { user_id: idOf(said.user_id) || undefined }] : undefined;
}
