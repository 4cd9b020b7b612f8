/*
 * Plays the life of orders from payment to refund through the calls that the app makes, and checks
 * what the buyer then sees and owns. The tests share one database, but each has a new buyer, `me`,
 * and full shelves. Staff work and the passing of time happen where a test calls `officeWorks` or
 * `sleep`, so the place of these calls between the others decides which state is checked. Answers
 * that are plain texts are refusals, compared word for word.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './ecard';
import '../plugins/advance';
import '../plugins/fullReduce';
import '../plugins/weeklyBuy';
import { sell } from './checkout';
import { startOrder } from './orderPayment';
import { findOrder, linesOf, type LineRow } from '../orderRecords';
import { unusedCouponsOf } from '../people/coupon';
import { confirmForBuyer, sendLines } from './orderSteps';
import { join } from '../plugins';
import { ALL_DISCOUNTS } from '../sale';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  ours,
  rice,
  stock,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { openDatabase, row, run } from '../../base/database';
import { settings } from '../../base/settings';
import type { Call } from '@/resources/base/call';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY, MINUTE } from '@/resources/base/time';
import { goodsAttr } from '@/resources/mall/goods/goods';
import {
  AFTER_SALES,
  cancelOrder,
  confirmOrder,
  detailOf,
  ecardGuide,
  orderDetail,
  orderList,
  payOneOrder,
  pickupCode,
} from '@/resources/mall/orders/order';
import { parcelsOf, parcelTrace, riderTrack } from '@/resources/mall/orders/parcel';
import { codeMeaning } from '@/resources/mall/posters/poster';
import { confirmPeriod } from '@/resources/mall/plugins/weeklyBuy';
import { payOnDelivery } from '@/resources/base/payment';
import {
  applyForRefund,
  requestCancel,
  refundable,
  refundDetail,
  sendBack,
  withdrawCancelRequest,
  withdrawRefund,
} from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
// Tasks that an earlier test left in `due` would otherwise run as soon as this one lets the office
// work.
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
// A test that moved the clock must not pass its time on to the next one.
afterEach(() => void vi.useRealTimers());

/**
 * One entry with two goods, which becomes one order with two lines. Two entries would become two
 * orders, as in the test of common payments.
 */
const bundle = () => {
  const entry = me.shop(ours, 1);
  entry.goods_list.push(...me.shop(stock('触屏针织手套', 150_00), 1).goods_list);
  return entry;
};

test('two lines are sent in two parcels, received together, and finished seven days later', async () => {
  await me.pay(await me.order([bundle()]));
  expect(await me.detail()).toMatchObject({ status_text: '待发货', is_send: 0, detailExpress: [] });
  expect(await me.askMall(confirmOrder, { id: me.last() })).toBe('该订单还未发货，无法确认收货');
  // The first run of `send` takes half of the lines, here 1 of 2, and schedules the second run,
  // which the next `officeWorks` lets happen.
  officeWorks();
  expect(await me.detail()).toMatchObject({
    status_text: '部分发货',
    is_send: 0,
    detailExpress: [{ goods_num: 1 }],
  });
  // A single parcel on its way is enough to refuse the cancellation, although `is_send` is still
  // 0.
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe(
    '商品已发货，请收货后申请售后',
  );
  officeWorks();
  expect(await me.detail()).toMatchObject({ status_text: '待收货', is_send: 1, is_confirm: 0 });
  expect((await me.detail()).detailExpressRelation).toHaveLength(2);

  // Repeated confirmations must not start the time for after-sales again: one task to finish the
  // order is expected below, not one for each call.
  await often(() => me.askMall(confirmOrder, { id: me.last() }));
  const received = {
    status_text: '已完成',
    is_confirm: 1,
    is_sale: 0,
    action_status: { is_show_comment: 1 },
  };
  expect(await me.detail()).toMatchObject(received);
  expect(row('SELECT count(*) AS count FROM due WHERE kind = ?', 'mall order finishes')).toEqual({
    count: 1,
  });

  const [one, other] = linesOf(me.last()).map(({ id }) => id) as [number, number];
  const form = { ...unwanted, type: 3, goods_status: '已收到货', refund_price: '1.00' } as const;
  const { id } = await me.askMall(applyForRefund, { ...form, id: one });
  // Without this the simulated office would decide on the application during the `sleep`, and it
  // would no longer be open.
  run('DELETE FROM due WHERE kind = ?', 'mall refund moves on');
  sleep(settings.afterSales);
  // An open application keeps the order from finishing.
  expect(await me.detail()).toMatchObject({ is_sale: 0 });
  await me.askMall(withdrawRefund, { id });
  // The withdrawal alone doesn't finish the order, though the time for after-sales has passed
  // once: it has to pass again after it.
  expect(await me.detail()).toMatchObject({ is_sale: 0 });
  sleep(settings.afterSales);
  expect(await me.detail()).toMatchObject({ is_sale: 1, detail: [{ is_show_apply_refund: false }, {}] });
  // The line without an application is closed for refunds as well, because the whole order is
  // finished.
  expect(await me.askMall(applyForRefund, { ...form, id: other })).toBe('该商品现在不能申请售后');
});

test('an order is paid once, alone or with those placed together with it', async () => {
  // Two entries give two orders, and `common` is the payment for both of them.
  const common = await me.order([me.shop(ours, 1), me.shop(rice, 1)]);
  const [one, other] = me.orders() as [number, number];
  const { money } = me.has();
  const payments = await often(async () => (await me.askMall(payOneOrder, { id: one })).id as number);
  // A successful payment has an empty answer, a refused one a message. Of all the payments made
  // for the same order exactly one may succeed.
  expect((await Promise.all(payments.map(me.pay))).filter((answer) => !answer)).toHaveLength(1);
  expect(me.has().money).toBe(money - findOrder(one)!.total);
  // The common payment is refused as a whole once one of its orders is paid; the other order stays
  // unpaid, as checked below.
  expect(await me.pay(common)).toBe('订单已支付');
  expect(await me.askMall(payOneOrder, { id: one })).toBe('订单已支付');
  expect(await me.askMall(cancelOrder, { id: one })).toBe('订单已支付，无法取消');
  expect(await me.detail(other)).toMatchObject({ status_text: '待付款', is_pay: 0 });

  // The other order is cancelled while it is being paid: only one of both succeeds.
  const { id } = await me.askMall(payOneOrder, { id: other });
  // Taken after the first order was paid, so that only the second one can change these numbers.
  const before = me.has();
  // The payment stands last in the list, which is why `answers.at(-1)` is its answer.
  const answers = await Promise.all([
    ...Array.from({ length: 20 }, () => me.askMall(cancelOrder, { id: other })),
    me.pay(id),
  ]);
  expect(answers.at(-1)).toBe('订单已关闭');
  expect(await me.askMall(payOneOrder, { id: other })).toBe('订单已关闭');
  // Twenty cancellations give back one piece of rice, not twenty, and no money has moved.
  expect(me.has()).toEqual({ ...before, rice: before.rice + 1 });
});

test('cash on delivery counts as paid once the courier confirms it, and such an order can only be cancelled through the shop', async () => {
  const order = async () => me.askMall(payOnDelivery, { id: await me.order([me.shop(ours, 1)]) });
  await order();
  // `status` 1 without `is_pay`: the order is in effect before any money has come. So cancelling
  // it would refund 0.00.
  expect(await me.detail()).toMatchObject({ status: 1, is_pay: 0, pay_type: 2, refund_price_text: '0.00' });
  expect(await me.askMall(cancelOrder, { id: me.last() })).toBe('订单已支付，无法取消');
  // An unpaid order would be closed after this time. This one must be sent instead, as its cash is
  // only due on delivery.
  sleep(settings.orderClose);
  const [line] = linesOf(me.last());
  expect(await me.detail()).toMatchObject({ is_send: 1, is_pay: 0, cancel_status: 0 });
  expect(await me.askMall(refundable, { id: line!.id })).toBe('该商品现在不能申请售后');
  // Confirming the receipt doesn't confirm the payment.
  await me.askMall(confirmOrder, { id: me.last() });
  const open = { status_text: '货款待确认', is_pay: 0, detail: [{ is_show_apply_refund: false }] };
  expect(await me.detail()).toMatchObject(open);
  // Long enough for the simulated office to note the cash, which opens the application for a
  // refund.
  sleep(14 * settings.operatorDelay);
  expect(await me.detail()).toMatchObject({ is_pay: 1, detail: [{ is_show_apply_refund: true }] });

  // With people in place of the simulated office, everything waits for them.
  await me.ask('/local/office', { phone: me.phone });
  await order();
  // Sent by hand, as no simulated office does it now.
  sendLines(me.last(), [linesOf(me.last())[0]!.id], { express: '四季物流', express_no: 'SJ2041' });
  await me.askMall(confirmOrder, { id: me.last() });
  // Even twice the time for after-sales doesn't finish an order whose cash isn't confirmed.
  sleep(2 * settings.afterSales);
  expect(await me.detail()).toMatchObject({ ...open, is_sale: 0 });
  await often(async () => confirmForBuyer(me.last()));
  expect(await me.detail()).toMatchObject({ is_pay: 1, detail: [{ is_show_apply_refund: true }] });
  // The time for after-sales counts from the confirmation of the cash here, so a full one has to
  // pass once more.
  sleep(settings.afterSales);
  expect(await me.detail()).toMatchObject({ is_sale: 1 });
  await me.ask('/local/office', { phone: me.phone, simulated: 1 });

  const before = me.has();
  await order();
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  expect(await me.detail()).toMatchObject({ status_text: '已关闭', new_status: 2, is_pay: 0 });
  // The goods are back and the money is untouched, as none was paid. Only the count of orders
  // differs: this is the third that the test has placed.
  expect(me.has()).toEqual({ ...before, orders: 3 });
});

test('the time that a shop takes to cancel an order doesn’t shorten the validity of its coupon', async () => {
  // The coupon has one day left when the buyer asks to cancel. The order is then dated one day
  // back, and the shop gets three days for its answer.
  run('UPDATE mall_coupons_taken SET until = ? WHERE id = ?', timeChange(Date.now() + DAY), me.coupon);
  await me.pay(await me.order([me.shop(ours, 3, { user_coupon_id: me.coupon })]));
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(Date.now() - DAY), me.last());
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  sleep(3 * DAY);
  const [coupon] = unusedCouponsOf(me.id);
  // `Date.now()` is three days later here, so the coupon must end about four days after the
  // request. Left unchanged, `until` would lie two days in the past; counted from the order's
  // date, two days would be left instead of one. The minute allows for the time that the test
  // itself takes.
  expect(Math.abs(timeOf(coupon!.until) - Date.now() - DAY)).toBeLessThan(MINUTE);
});

test('a pickup is handed over once by its code, which still opens the order afterwards', async () => {
  await me.pay(await me.order([me.shop(ours, 1, { send_type: 'offline' })]));
  // However often the office works, it doesn't hand the order over before the buyer has shown the
  // code.
  officeWorks(3);
  expect(await me.detail()).toMatchObject({ status_text: '待自提', is_send: 0 });
  const codes = await often(
    async () => (await me.askMall(pickupCode, { id: me.last() })).file_path as string,
  );
  // Asking again gives the same code, so a picture that the buyer has already opened stays valid.
  expect(new Set(codes).size).toBe(1);
  const opens = () => me.askMall(codeMeaning, { token: codes[0]!.split('scene=')[1]! });
  const page = { path: 'pages/order/clerk/clerk', data: { id: me.last() } };
  expect(await opens()).toEqual({ detail: page });
  // `pickupCode` has emitted `codeShown`, on which the office now hands the order over.
  officeWorks();
  expect(await me.detail()).toMatchObject({ is_send: 1, is_confirm: 1, detailExpress: [] });
  expect(await opens()).toEqual({ detail: page });
  // The old code still opens the order, but no new picture is given: `whyNotHandOver` finds
  // `is_send` set.
  expect(await me.askMall(pickupCode, { id: me.last() })).toBe('订单已核销');
});

test('codes are sent once they are paid, and can’t be returned', async () => {
  await me.pay(await me.order([me.shop(stock('江畔影院观影券', 39_00), 2)]));
  // No `officeWorks` comes before this: the payment itself sends the codes and receives the order.
  expect(await me.detail()).toMatchObject({
    is_send: 1,
    is_confirm: 1,
    detail: [{ is_show_apply_refund: false }],
  });
  // One code for each of the two pieces.
  expect((await me.detail()).type_data?.ecard).toHaveLength(2);
  expect(await me.askMall(refundable, { id: linesOf(me.last())[0]!.id })).toBe('该商品现在不能申请售后');
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe(
    '商品已发货，请收货后申请售后',
  );

  // Ordered along with goods that are sent, codes are sent with these.
  const entry = me.shop(stock('江畔影院观影券', 39_00), 1);
  // In a mixed order the type is that of the goods that are sent, and the codes stay hidden until
  // the parcel leaves.
  entry.goods_list.push(...me.shop(ours, 1).goods_list);
  await me.pay(await me.order([entry]));
  expect(await me.detail()).toMatchObject({ goods_type: 'goods', is_send: 0, type_data: { ecard: [] } });
  officeWorks();
  expect(await me.detail()).toMatchObject({ is_send: 1, type_data: { ecard: [[{ key: '卡号' }, {}]] } });
  // Refunds are decided line by line: the codes come first and can't be returned, the goods after
  // them can.
  expect((await me.detail()).detail.map((line) => line.is_show_apply_refund)).toEqual([false, true]);
});

test('an order waits until its sale starts it, and returns all that it has taken when cancelled', async () => {
  const given: number[] = [];
  // A sale that exists only for this test. Its `paid` keeps a paid order waiting, and its
  // `release` notes each order that is given back.
  join({
    sale: {
      sign: 'group',
      allowedDiscounts: ALL_DISCOUNTS,
      paid: () => 'waits',
      release: (order) => void given.push(order),
    },
  });
  sell('group');
  await me.pay(await me.order([me.shop(ours, 1)], {}, 'group'));
  officeWorks(2);
  // Paid, but `status` is still 0, so the office has no parcel to send, even in two rounds.
  expect(await me.detail()).toMatchObject({ status: 0, is_pay: 1, status_text: '已付款', detailExpress: [] });
  // While the order waits, the buyer can neither cancel, receive nor pay it. The cast lets calls
  // with different parameters share one list.
  for (const call of [requestCancel, cancelOrder, confirmOrder, payOneOrder] as Call<object, unknown>[])
    expect(await me.askMall(call, { id: me.last(), ...unwanted })).toEqual(expect.any(String));

  // The group is full.
  startOrder(me.last());
  // Taken after the payment, so the cancellation has to add one piece and the order's total to it.
  const { ours: pieces, money } = me.has();
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  // The sale is told exactly once.
  expect(given).toEqual([me.last()]);
  expect(me.has()).toMatchObject({ ours: pieces + 1, money: money + findOrder(me.last())!.total });
});

test('other users can’t read or change an order, its parcels, codes or refund applications', async () => {
  // The three orders are in different states: sent, ready for pickup, and unpaid. A check that is
  // missing in one state only would show up.
  await me.pay(await me.order([me.shop(ours, 1)]));
  officeWorks();
  const sent = me.last();
  const [line] = linesOf(sent);
  const form = { ...unwanted, type: 1, goods_status: '', refund_price: '1.00' } as const;
  const refund = (await me.askMall(applyForRefund, { ...form, id: line!.id })).id as number;
  const [parcel] = (await me.detail()).detailExpress;
  await me.pay(await me.order([me.shop(ours, 1, { send_type: 'offline' })]));
  const picked = me.last();
  await me.order([me.shop(ours, 1)]);
  const unpaid = me.last();

  // `never` as the parameter lets calls with different parameters stand in one list. The first
  // seven take just an order's id and are tried on each of the three orders, which makes 21 calls.
  const calls: [Call<never, unknown>, object][] = [
    ...[sent, picked, unpaid].flatMap((id) =>
      [
        orderDetail,
        detailOf('advance'),
        payOneOrder,
        cancelOrder,
        confirmOrder,
        pickupCode,
        withdrawCancelRequest,
      ].map((call) => [call, { id }] as [Call<never, unknown>, object]),
    ),
    [requestCancel, { id: picked, ...unwanted }],
    [confirmPeriod, { order_id: sent, week_number: 1 }],
    [parcelsOf, { order_id: sent }],
    [ecardGuide, { order_id: sent }],
    [parcelTrace, parcel!],
    [riderTrack, { express_id: parcel!.id }],
    [refundable, { id: line!.id }],
    [applyForRefund, { ...form, id: line!.id }],
    [refundDetail, { id: refund }],
    [withdrawRefund, { id: refund }],
    [sendBack, { id: refund, express: '风铃快递', express_no: 'SQ20418837205' }],
  ];
  const records = () => JSON.stringify([sent, picked, unpaid].map(findOrder));
  const before = records();
  const other = await newBuyer();
  // The path is compared along with the answer, so that a failure names its call. Each refusal
  // says that the thing doesn't exist, which doesn't reveal that another user has it.
  for (const [call, asked] of calls)
    expect([call.path, await other.askMall(call, asked as never)]).toEqual([
      call.path,
      expect.stringMatching(/^(订单|运单|售后申请)不存在$/),
    ]);
  for (const status of [0, AFTER_SALES])
    expect(await other.askMall(orderList, { status, page: 1 })).toMatchObject({ list: [] });
  // A call could refuse and still have written something, so the stored orders are compared too.
  expect(records()).toBe(before);
});

test('booked days are free again once their order is cancelled or refunded', async () => {
  const home = stock('江畔民宿', 200_00);
  // Pairs of a date and the number of rooms still free on it.
  const days = async () =>
    (await me.askMall(goodsAttr, { id: home.goods })).attr[0].date.map(
      ({ date, value }: { date: { value: string }; value: { stock: number } }) => [date.value, value.stock],
    ) as [string, number][];
  const before = await days();
  // The first day that is free together with the day after it: stocks of 0, 2, 0, 1, 1 give
  // position 3.
  const at = before.findIndex((_, at) => before.slice(at, at + 2).every(([, stock]) => stock > 0));
  const [day, next] = [before[at]![0], before[at + 1]![0]];
  const { money } = me.has();
  const entry = me.shop(home, 1, { date: { before: day, after: next } });
  // Checks the three things that a booking takes: its days, the piece of the goods, and the money.
  const isAsBefore = async () =>
    expect([await days(), left(home), me.has().money]).toEqual([before, 3, money]);
  await me.pay(await me.order([entry], {}, 'form_order'));
  // Makes sure that the booking really took days; otherwise the comparison after the cancellation
  // would prove nothing.
  expect(await days()).not.toEqual(before);
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  await isAsBefore();

  // The same entry can be ordered again, as its days are free once more. This time it is used
  // first and then refunded.
  await me.pay(await me.order([entry], {}, 'form_order'));
  // Showing the code lets the office hand the booking over, after which the buyer applies for a
  // refund instead of cancelling.
  await me.askMall(pickupCode, { id: me.last() });
  officeWorks();
  const [{ id, paid }] = linesOf(me.last()) as [LineRow];
  // `paid` is in cents, the form takes yuan: 20000 becomes "200.00". The whole price is asked
  // back, so that the money can match exactly.
  const form = { ...unwanted, type: 1, goods_status: '', refund_price: (paid / 100).toFixed(2) } as const;
  await me.askMall(applyForRefund, { ...form, id });
  // Two rounds, as `goOn` takes one step at a time: it agrees to the refund, then ends it.
  officeWorks(2);
  await isAsBefore();
});
