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
 * The parameters that tell the server in which captain's group the user buys. A page that was opened by a shared link
 * passes the captain's user id from the link (`middleman_id`). Otherwise the server gets the user's position, to find
 * the nearest captain, and the captain that the user has chosen on this phone (`bind`). If the position is unknown, the
 * page keeps the captain that it has shown before (`lastShownId`).
 */
export async function captainParams(
  middleman_id: number | string,
  lastShownId?: string,
): Promise<CaptainQuery> {
  if (Number(middleman_id) > 0) return { middleman_id };
  const { userLocal } = store;
  await userLocal.findLocal();
  const { hasLocal, longitude, latitude } = userLocal;
  if (!hasLocal && Number(lastShownId) > 0) return { middleman_id: lastShownId };
  const bind = Number(getStorageSync('bind')) || undefined;
  return { bind, ...(hasLocal && { longitude, latitude }) };
}

/** Reloads a page of the user's group after the user has moved: another captain may be nearer now. */
export function onLocationChange(renew: () => unknown) {
  const { userLocal } = store;
  // The first position after the start is no move: there was none before.
  watch(
    [() => userLocal.longitude, () => userLocal.latitude],
    (_, [longitudeBefore]) => longitudeBefore && renew(),
  );
}

/** The app asks for a result once a second, at most this many times. */
const MAX_POLLS = 60;

/**
 * Adds goods to the cart of a group buy (an "activity"), also if the user leaves the page meanwhile. The server first
 * answers a ticket, and processes it later: the app asks for the result.
 */
export async function addToGroupCart(
  activity_id: number,
  { goods_id, id: goods_attr_id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
) {
  // Asks visitors to log in.
  await getInfo();
  const ticket = await ask(addToActivityCart, { activity_id, goods_id, goods_attr_id, num });
  // `retry` is 1 until the server has processed the ticket; after that the answer may be empty.
  const isDone = await poll(
    async () => Object(await askByTicket(addedToActivityCart, ticket)).retry !== 1,
    MAX_POLLS,
  );
  if (!isDone) refuse('参与的人太多，请稍后再试');
  showToast({ title: '添加成功', duration: 1000 });
}
