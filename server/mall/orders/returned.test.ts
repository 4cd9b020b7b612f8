/*
 * Puts orders through six endings and checks what the buyer has afterwards and the exact notice
 * they receive. Each row of the table supplies the way to pay, the way the order ends and whether
 * points are used. The test body runs these steps in that order for `me`, a new buyer in each
 * test.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { acceptCancellation, closeByShop } from './orderSteps';
import { sleep } from '../../../tests/buyer';
import { fillShelves, newBuyer, ours, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase, run } from '../../base/database';
import { settings } from '../../base/settings';
import { payOnDelivery } from '@/resources/base/payment';
import { cancelOrder } from '@/resources/mall/orders/order';
import { requestCancel } from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

/**
 * The reason contains markup on purpose: the expected notices show that its `<` reaches the buyer
 * escaped.
 */
const close = () => closeByShop(me.last(), '<b>断货</b>');
const paid = (payment: number) => me.pay(payment);
const unpaid = () => {};
const atDoor = (id: number) => me.askMall(payOnDelivery, { id });

// Two kites cost 66.66 and freight; 500 points take off five yuan.
test.each<
  [name: string, pay: (payment: number) => unknown, end: () => unknown, points: 0 | 1, notice?: string]
>([
  [
    'paid, and closed by its shop',
    paid,
    close,
    1,
    '已由商家取消（&lt;b>断货&lt;/b>），61.66元和500积分已退回',
  ],
  [
    'paid, and called off by its buyer',
    paid,
    async () => {
      await me.askMall(requestCancel, { id: me.last(), ...unwanted });
      acceptCancellation(me.last());
    },
    0,
    '已按您的申请取消，66.66元已退回',
  ],
  ['to be paid at the door, and closed by its shop', atDoor, close, 0, '已由商家取消（&lt;b>断货&lt;/b>）'],
  ['unpaid when its time is over', unpaid, () => sleep(settings.orderClose + 1), 0],
  ['unpaid, with points', unpaid, () => sleep(settings.orderClose + 1), 1, '未付款，已关闭，500积分已退回'],
  [
    'unpaid, with points, and cancelled',
    unpaid,
    () => me.askMall(cancelOrder, { id: me.last() }),
    1,
    '已取消，500积分已退回',
  ],
])('the buyer of an order %s is told what was returned', async (_name, pay, end, use_integral, notice) => {
  const before = me.has();
  await pay(await me.order([me.shop(ours, 2, { use_integral })]));
  // Ends the order twice, so that a repeated ending that returned money or points again, or sent a
  // second notice, would fail below.
  for (let times = 0; times < 2; times++) await end();
  // With points, 66.66 − 5.00 = 61.66 yuan was paid, and both parts have to be back.
  expect(me.has()).toEqual({ ...before, orders: 1 });
  const page = `/pages/order/order-detail/order-detail?id=${me.last()}&sign=`;
  // Compares the whole list, so a surplus notice fails, too.
  expect(me.heard()).toEqual(
    notice ? [`您的订单“彩虹风筝，三级风就能飞”${notice}。<a href="${page}">查看详情</a>`] : [],
  );
});
