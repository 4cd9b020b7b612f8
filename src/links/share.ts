import { showToast } from '@/core/dialogs';
import type { Page, LinkToShare } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { toAddress } from '@/core/routes';
import { ask } from '@/core/request';
import { appUrl } from '@/core/settings';
import { phone } from '@/phone';
import { remindOf } from '@/resources/mall/goods/sellTime';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

const MALL_HOME = '/pages/mall-index/mall-index';

const objectToUrlParams = (record: Record<string, unknown>) =>
  Object.entries(record)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
    .join('&');

/**
 * The mall's id of the user who shares; 0 for a visitor. Phones open the share sheet only right after a tap: a page
 * with a share button calls this before the tap.
 */
export async function sharerId() {
  if (!store.user.hasLogin) return 0;
  return getInfo().then(
    ({ options }) => options?.user_id ?? 0,
    () => 0,
  );
}

/**
 * Completes what a page of the mall shares. The link leads to the mall's home, which opens the page and stores who has
 * shared it.
 */
export async function shareAppMessage(
  payload: LinkToShare = { title: '这是一个分享页面' },
): Promise<LinkToShare> {
  const { path = MALL_HOME, params = {}, sharerAs = 'user_id' } = payload;
  const user_id = await sharerId();
  const isOnlyHome = path === MALL_HOME && !params.page_id;
  // The mall's home reads `path` and `user_id`. The page at `path` may need the user's id, too, under another name.
  if (!isOnlyHome) return { ...payload, path, params: { ...params, [sharerAs]: user_id, path, user_id } };
  return { ...payload, path: `${MALL_HOME}?${objectToUrlParams({ ...params, user_id })}`, params };
}

/** The web address of what `shareAppMessage` has completed. */
export function shareLink({ path = MALL_HOME, params = {} }: LinkToShare) {
  // With `params.path`, the link leads through the mall's home to another page.
  const address = params.path
    ? toAddress(MALL_HOME, { scene: 'share', params: JSON.stringify(params) })
    : toAddress(path);
  return `${appUrl}/${address}`;
}

/** Opens the phone's share sheet for what a page shares; without a `path` that is the page itself. */
export async function share(page: Page, payload: LinkToShare) {
  const url = payload.path ? shareLink(await shareAppMessage(payload)) : `${appUrl}/${location.hash}`;
  if (page === stack.top)
    await phone.share({ title: payload.title || document.title, text: payload.desc, url });
}

/** Asks the user to allow messages by their templates. The action goes on even if the user refuses. */
export const subscribe = (templates: string[]) => phone.subscribe(templates).catch(() => {});

/** Subscribes the user to a reminder before a sale of goods starts. */
export async function goodsRemind(templates: string[], goods_id: number | string) {
  await subscribe(templates);
  await ask(remindOf, { goods_id });
  showToast({ title: '订阅成功，开售前5分钟提醒您' });
}
