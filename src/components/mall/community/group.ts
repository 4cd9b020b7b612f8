import { watch } from 'vue';
import { refuse } from '@/core/actions';
import { showToast } from '@/core/dialogs';
import { poll } from '@/core/poll';
import { ask } from '@/core/request';
import { getStorageSync } from '@/core/storage';
import { askByTicket } from '@/core/lostSubmission';
import type { GoodsAttr } from '@/resources/mall/goods/goods';
import { addedToActivityCart, addToActivityCart, type CaptainQuery } from '@/resources/mall/community/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/**
 * The parameters that tell the server whose group a page is about: the captain of a shared link (`middleman_id`), or
 * the captain that the user has chosen (`bind`), or the nearest one. If the user's position is unknown, that is the
 * captain `shown` before.
 */
export async function captainParams(middleman_id: number | string, shown?: string): Promise<CaptainQuery> {
  if (Number(middleman_id) > 0) return { middleman_id };
  const { userLocal } = store;
  await userLocal.findLocal();
  const { hasLocal, longitude, latitude } = userLocal;
  if (!hasLocal && Number(shown) > 0) return { middleman_id: shown };
  const bind = Number(getStorageSync('bind')) || undefined;
  return { bind, ...(hasLocal && { longitude, latitude }) };
}

/** Reloads a page of the user's group after the user has moved: another captain may be nearer now. */
export function onLocationChange(renew: () => unknown) {
  const { userLocal } = store;
  watch([() => userLocal.longitude, () => userLocal.latitude], (_, [before]) => before && renew());
}

/** The server is asked once a second for the result. */
const MAX_POLLS = 60;

/** Adds pieces of a kind to the cart of an activity. This continues if the user leaves the page. */
export async function addToGroupCart(
  activity_id: number,
  { goods_id, id: goods_attr_id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
) {
  await getInfo();
  const ticket = await ask(addToActivityCart, { activity_id, goods_id, goods_attr_id, num });
  // `retry` is 1 until the server has processed the ticket.
  const isDone = await poll(
    async () => Object(await askByTicket(addedToActivityCart, ticket)).retry !== 1,
    MAX_POLLS,
  );
  if (!isDone) refuse('参与的人太多，请稍后再试');
  showToast({ title: '添加成功', duration: 1000 });
}
