import { showToast } from '@/core/dialogs';
import { mallApi } from '@/core/mallApi';
import { toAddress } from '@/core/pages';
import { accepted, request } from '@/core/request';
import { appUrl } from '@/core/settings';
import { objectToUrlParams } from '@/core/utils';
import { useAction } from '@/core/work';
import { phone } from '@/phone';

export interface SharePayload {
  title?: string;
  path?: string;
  imageUrl?: string;
  desc?: string;
  /** The page's own parameters. */
  params?: Record<string, unknown>;
}

const MALL_HOME = '/pages/mall-index/mall-index';

/** Completes what a page wants to share: every share leads through the mall home, which opens the page. */
export function shareAppMessage(
  payload: SharePayload = { title: '这是一个分享页面', path: MALL_HOME },
  _flag?: unknown,
) {
  const { path } = payload;
  const params = (payload.params ??= {});
  if (!path || (path === MALL_HOME && !params.page_id)) {
    const query = objectToUrlParams(params);
    payload.path = `${MALL_HOME}?user_id=0${query && `&${query}`}`;
  } else Object.assign(params, { path, user_id: 0 });
  return payload;
}

/** The link that opens a completed share in a browser. */
export function shareLink({ path = MALL_HOME, params = {} }: SharePayload) {
  const address = params.path
    ? toAddress(MALL_HOME, { scene: 'share', params: JSON.stringify(params) })
    : toAddress(path);
  return `${appUrl}/${address}`;
}

/** Hands a completed share to the phone. */
export const share = (payload: SharePayload) =>
  phone.share({ title: payload.title ?? '', text: payload.desc, url: shareLink(payload) });

/** Asks for messages by their templates; whoever asks goes on, also when the person doesn't want them. */
export const subscribe = (templates: string[]) => phone.subscribe(templates).catch(() => {});

const remind = useAction(async (goods_id: number | string) => {
  accepted(await request({ url: mallApi.goods.remind, data: { goods_id } }, 2));
  showToast({ title: '订阅成功，开售前5分钟提醒您', icon: 'none' });
}, '请稍候');

/** Reminds the person before the sale of some goods starts. */
export async function goodsRemind(templates: string[], goodsId: number | string) {
  await subscribe(templates);
  await remind.run(goodsId);
}
