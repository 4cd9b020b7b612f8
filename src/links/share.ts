import { showToast } from '@/core/dialogs';
import { toAddress, type Shared } from '@/core/pages';
import { ask } from '@/core/request';
import { appUrl } from '@/core/settings';
import { phone } from '@/phone';
import { useAction } from '@/core/actions';
import { remindOf } from '@/resources/mall/service';

const MALL_HOME = '/pages/mall-index/mall-index';

const objectToUrlParams = (record: Record<string, unknown>) =>
  Object.entries(record)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
    .join('&');

/** Completes what a page of the mall shares: it leads through the mall home, which opens the page. */
export function shareAppMessage(payload: Shared = { title: '这是一个分享页面' }): Shared {
  const { path = MALL_HOME, params = {} } = payload;
  if (path !== MALL_HOME || params.page_id)
    return { ...payload, path, params: { ...params, path, user_id: 0 } };
  const query = objectToUrlParams(params);
  return { ...payload, path: `${MALL_HOME}?user_id=0${query && `&${query}`}`, params };
}

/** The link that opens a completed share in a browser. */
export function shareLink({ path = MALL_HOME, params = {} }: Shared) {
  const address = params.path
    ? toAddress(MALL_HOME, { scene: 'share', params: JSON.stringify(params) })
    : toAddress(path);
  return `${appUrl}/${address}`;
}

/** Hands to the phone what a page shares; without a `path` that is the page in front. */
export const share = (payload: Shared) =>
  phone.share({
    title: payload.title || document.title,
    text: payload.desc,
    url: payload.path ? shareLink(shareAppMessage(payload)) : `${appUrl}/${location.hash}`,
  });

/** Asks for messages by their templates; whoever asks goes on, also when the person doesn't want them. */
export const subscribe = (templates: string[]) => phone.subscribe(templates).catch(() => {});

const remind = useAction(async (goods_id: number | string) => {
  await ask(remindOf, { goods_id });
  showToast({ title: '订阅成功，开售前5分钟提醒您', icon: 'none' });
}, '请稍候');

/** Reminds the person before the sale of some goods starts. */
export async function goodsRemind(templates: string[], goodsId: number | string) {
  await subscribe(templates);
  await remind.run(goodsId);
}
