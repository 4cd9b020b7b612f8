import { watch } from 'vue';
import { refuse } from '@/core/actions';
import { showToast } from '@/core/dialogs';
import { poll } from '@/core/poll';
import { ask } from '@/core/request';
import { getStorageSync } from '@/core/storage';
import { askByTicket } from '@/core/lostSubmission';
import type { GoodsAttr } from '@/resources/mall/goods/goods';
import { addedToActivityCart, addToActivityCart, type Whose } from '@/resources/mall/community/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/**
 * Whose group a page is about: that of the captain who has shared it. Others have chosen one, or are in the nearest; where
 * nobody knows the place, the one before them `shown` is still theirs.
 */
export async function whoseGroup(middleman_id: number | string, shown?: string): Promise<Whose> {
  if (Number(middleman_id) > 0) return { middleman_id };
  const { userLocal } = store;
  await userLocal.findLocal();
  const { hasLocal, longitude, latitude } = userLocal;
  if (!hasLocal && Number(shown) > 0) return { middleman_id: shown };
  const bind = Number(getStorageSync('bind')) || undefined;
  return { bind, ...(hasLocal && { longitude, latitude }) };
}

/** Renews a page that says whose group it is: people who come back to the app elsewhere may be in another one. */
export function whenMoved(renew: () => unknown) {
  const { userLocal } = store;
  watch([() => userLocal.longitude, () => userLocal.latitude], (_, [before]) => before && renew());
}

/** Puts pieces of a kind into the cart of an activity. It goes on when its page is left. */
export async function putIntoGroupCart(
  activity_id: number,
  { goods_id, id: goods_attr_id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
) {
  await getInfo();
  const ticket = await ask(addToActivityCart, { activity_id, goods_id, goods_attr_id, num });
  const isDone = await poll(
    async () => Object(await askByTicket(addedToActivityCart, ticket)).retry !== 1,
    60,
  );
  if (!isDone) refuse('参与的人太多，请稍后再试');
  showToast({ title: '添加成功', duration: 1000 });
}
