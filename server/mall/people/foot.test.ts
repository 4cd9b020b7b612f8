/*
 * Leaves footprints and pays for orders as fresh buyers, then checks the history by day and the
 * shopping summary. Footprints come from opening goods or, where the time or the sale matters,
 * straight from `leaveFootprint`. Orders, refunds and cancellations go through `askMall` and
 * `officeWorks` before the summary is read again.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { leaveFootprint } from './foot';
import { linesOf } from '../orderRecords';
import { officeWorks } from '../../../tests/buyer';
import { fillShelves, newBuyer, ours, rice, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { openDatabase, run } from '../../base/database';
import { dateText, timeOf } from '@/resources/base/format';
import {
  footprints,
  removeFootprint,
  shoppingSummary,
  type FootprintDay,
} from '@/resources/mall/people/foot';
import { goodsDetail } from '@/resources/mall/goods/goods';
import { applyForRefund, requestCancel } from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
// A new buyer for each test has no footprints or orders yet, so expected lists and sums start from
// nothing.
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});

test('goods show once for each day, days are loaded in pages, and each user sees their own', async () => {
  const days = async (asked: object = {}, who: Pick<MallBuyer, 'askMall'> = me) => {
    const answer = await who.askMall(footprints, { start: '', end: '', page: 1, size: 10, ...asked });
    const list = (answer.list as FootprintDay[]).map(({ id, goods }) => [id, ...goods.map((one) => one.id)]);
    return [answer.pagination.page_count, ...list];
  };
  const today = dateText(new Date());
  // Each view is awaited to fix the order. The second view of goods 1 moves them to the front,
  // which gives 1, 3, 2.
  for (const id of [1, 2, 3, 1]) await me.askMall(goodsDetail, { id });
  // Adding the id as milliseconds makes goods 5 later than goods 4, yet both stay within the same
  // day.
  for (const day of ['2026-02-27', '2026-03-01', '2025-12-31'])
    for (const goods of [5, 4]) leaveFootprint(me, goods, '', timeOf(`${day} 23:59:59`) + goods);
  leaveFootprint(person('13900000031'), 6, '');

  // The size counts days, not goods: four days make two pages, and the first holds seven goods.
  expect(await days({ size: 3 })).toEqual([2, [today, 1, 3, 2], ['2026-03-01', 5, 4], ['2026-02-27', 5, 4]]);
  expect(await days({ size: 3, page: 2 })).toEqual([2, ['2025-12-31', 5, 4]]);
  // February 31st doesn't exist: it counts as the end of the month.
  expect(await days({ start: '2026-01-01', end: '2026-02-31' })).toEqual([1, ['2026-02-27', 5, 4]]);
  expect(await days({ start: '2027-01-01', end: '2026-01-01' })).toEqual([0]);

  const other = person('13900000031');
  await other.askMall(removeFootprint, { date: today, goods_id: 1, sign: '' });
  await me.askMall(removeFootprint, { date: today, goods_id: 3, sign: '' });
  expect(await days({ start: today })).toEqual([1, [today, 1, 2]]);
  expect(await days({}, other)).toEqual([1, [today, 6]]);
});

test('goods seen in a sale have their own footprint, which links to that sale', async () => {
  const seen = async () => {
    const { list } = await me.askMall(footprints, { start: '', end: '', page: 1, size: 10 });
    return (list as FootprintDay[])[0]!.goods.map(({ id, sign, page_url }) => [id, sign, page_url]);
  };
  const ordinary = [1, '', '/pages/goods/goods?id=1'];
  const [cut, group] = ['bargain', 'pintuan'].map((sign) => [1, sign, `/plugins/${sign}/goods/goods?id=1`]);
  // One start time plus 0 to 3 milliseconds keeps the views in order, and the removal below names
  // the same day.
  const now = Date.now();
  (['bargain', '', 'pintuan', 'bargain'] as const).forEach((sign, at) =>
    leaveFootprint(me, 1, sign, now + at),
  );
  expect(await seen()).toEqual([cut, group, ordinary]);
  await me.askMall(removeFootprint, { date: dateText(new Date(now)), goods_id: 1, sign: 'pintuan' });
  expect(await seen()).toEqual([cut, ordinary]);
});

test('the summary counts what wasn’t refunded', async () => {
  const summary = () => me.askMall(shoppingSummary, undefined);
  const nothing = { pay_price: '0.00', pay_num: 0, highest_price: '0.00', coupon_num: 0, percentage: 0 };
  expect(await summary()).toMatchObject({ ...nothing, day: 1 });

  // One payment covers two orders, and `highest_price` is the whole payment: 89.99 + 60 + 12 =
  // 161.99.
  await me.pay(await me.order([me.shop(ours, 3, { user_coupon_id: me.coupon }), me.shop(rice, 1)]));
  const [first, second] = me.orders() as [number, number];
  await me.order([me.shop(rice, 1)]);
  officeWorks(2);
  // 99.99 less the coupon, 60 paid together with it, and 12 for freight; unpaid orders don't count.
  const all = { pay_price: '161.99', highest_price: '161.99', pay_num: 4, coupon_num: 1 };
  expect(await summary()).toMatchObject({ ...all, coupon_discount_price: '10.00' });

  const back = { ...unwanted, type: 3 as const, goods_status: '已收到货' };
  // A refund of part of the price lowers the sums, 161.99 - 9.99 = 152.00, but all 4 pieces still
  // count.
  await me.askMall(applyForRefund, { ...back, id: linesOf(first)[0]!.id, refund_price: '9.99' });
  officeWorks(3);
  expect(await summary()).toMatchObject({ ...all, pay_price: '152.00', highest_price: '152.00' });

  // Refunding the full 60.00 also takes that piece out of `pay_num`, while the 12 for freight
  // stays in the 92.00.
  await me.askMall(applyForRefund, { ...back, id: linesOf(second)[0]!.id, refund_price: '60.00' });
  officeWorks(3);
  expect(await summary()).toMatchObject({ pay_price: '92.00', pay_num: 3, coupon_num: 1 });
});

test('a user is compared with all buyers', async () => {
  const others = await Promise.all([newBuyer(), newBuyer(), newBuyer()]);
  const share = async (who: MallBuyer) => (await who.askMall(shoppingSummary, undefined)).percentage;
  // Orders from earlier tests would otherwise add buyers to the comparison.
  run('UPDATE mall_orders SET cancel_status = 1');
  for (const [at, who] of others.entries()) {
    run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
    await who.pay(await who.order([who.shop(ours, at + 1)]));
  }
  // The three buy 1, 2 and 3 pieces, and each share is the part of paying buyers who spent less.
  // `me` has paid nothing and doesn't add to the 3; once the biggest buyer cancels, 1 of 2 is left
  // below the second.
  expect(await Promise.all([me, ...others].map(share))).toEqual([0, 0, 1 / 3, 2 / 3]);
  await others[2]!.askMall(requestCancel, { id: others[2]!.last(), ...unwanted });
  officeWorks();
  expect(await share(others[1]!)).toBe(1 / 2);
});
