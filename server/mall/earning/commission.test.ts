/*
 * Checks what referrers earn as an order is paid, finished, refunded or cancelled. Each test
 * builds its own chain of referrers, pays an order and then reads the purses from the ledger, so
 * the amounts come from the handlers that the order steps set off. The bare import of the
 * distributor module registers the rule for 'share', without which no referrer would earn.
 */
import { beforeAll, expect, test } from 'vitest';
import { earnedBy } from './ledger';
import './distributor';
import { completeRefund, approveRefund } from '../orders/refund';
import { acceptCancellation, finishOrder, handOver } from '../orders/orderSteps';
import { linesOf } from '../orderRecords';
import {
  deliver,
  fillShelves,
  newBuyer,
  ours,
  rice,
  stock,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { insert, openDatabase, run } from '../../base/database';
import { requestCancel, applyForRefund } from '@/resources/mall/orders/refund';
import { mallUser } from '@/resources/account/mallUser';

beforeAll(() => {
  openDatabase();
  fillShelves();
});

/**
 * Writes an accepted distributor (status 1) straight into the table, so that no application or
 * review by the office is needed first.
 */
const distribute = (account: number, level = 0) =>
  insert('mall_distributors', { account, status: 1, level, name: '', mobile: '', applied_at: '' });
const follow = (who: MallBuyer, sharer: MallBuyer) => who.askMall(mallUser, undefined, String(sharer.id));
const shareOf = ({ id }: MallBuyer) => earnedBy('share', id);

/** A buyer and the three referrers above them, the nearest first; all but the second are distributors. */
async function chain() {
  const [buyer, first, second, third] = await Promise.all([newBuyer(), newBuyer(), newBuyer(), newBuyer()]);
  await follow(second, third);
  await follow(first, second);
  await follow(buyer, first);
  distribute(first.id, 1);
  distribute(third.id);
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
  return { buyer, first, second, third };
}

test('an order brings each level its commission, which is free once the order is finished; merchants’ goods bring none', async () => {
  const { buyer, first, second, third } = await chain();
  await buyer.pay(await buyer.order([buyer.shop(ours, 2), buyer.shop(rice, 1)]));
  expect(shareOf(first)).toEqual({ pending: Math.floor(66_66 * 0.07), free: 0, held: 0, paid: 0 });
  // The second referrer earns nothing but still holds a place in the chain, so the third gets
  // their third rate: 1% of 6666 cents is 66.
  expect(shareOf(second).pending).toBe(0);
  expect(shareOf(third).pending).toBe(Math.floor(66_66 * 0.01));
  // The rate was stored at payment, so a new level must leave the 466 cents as they are.
  run('UPDATE mall_distributors SET level = 2 WHERE account = ?', first.id);
  const [own] = buyer.orders();
  deliver(own!);
  finishOrder(own!);
  // Finishing again must not move the money again: the commission is already marked as free.
  finishOrder(own!);
  expect(shareOf(first)).toEqual({ pending: 0, free: Math.floor(66_66 * 0.07), held: 0, paid: 0 });
});

test('a refund takes back exactly its part of everybody’s commission', async () => {
  const { buyer, first, third } = await chain();
  const other = stock('抱抱熊', 59_99);
  const both = [ours, other].flatMap((kind) => buyer.shop(kind, 1).goods_list);
  const basket = buyer.shop(ours, 1, { send_type: 'offline', store_id: 1, goods_list: both });
  await buyer.pay(await buyer.order([basket], { name: '林晓梅', mobile: buyer.phone }));
  const order = buyer.last();
  // Each line is rounded down by itself: 233 + 419 = 652, while 7% of the whole 9332 cents would
  // give 653.
  expect(shareOf(first).pending).toBe(Math.floor(33_33 * 0.07) + Math.floor(59_99 * 0.07));
  handOver(order);
  const [kite] = linesOf(order);
  const { id } = await buyer.askMall(applyForRefund, {
    ...unwanted,
    id: kite!.id,
    type: 1,
    refund_price: '33.33',
    goods_status: '',
  } as never);
  approveRefund(id);
  completeRefund(id);
  expect(shareOf(first).pending).toBe(Math.floor(59_99 * 0.07));
  expect(shareOf(third).pending).toBe(59);
});

test('a cancelled order leaves no commission', async () => {
  const { buyer, first, third } = await chain();
  await buyer.pay(await buyer.order([buyer.shop(ours, 1)]));
  expect(shareOf(first).pending).toBeGreaterThan(0);
  await buyer.askMall(requestCancel, { ...unwanted, id: buyer.last() });
  acceptCancellation(buyer.last());
  for (const one of [first, third]) expect(shareOf(one)).toEqual({ pending: 0, free: 0, held: 0, paid: 0 });
});
