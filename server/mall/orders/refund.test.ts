/*
 * Takes orders through payment, cancelling, refunds, returns and exchanges, and checks the money,
 * points, coupons and stock that result. Each test starts with a new buyer in `me`, for whom the
 * helpers act unless told otherwise. `apply` opens an application and answers its id,
 * `officeWorks` or a direct `approveRefund` or `refuseRefund` decides it, `send` enters the
 * waybill number of a return, and `shownRefund` reads the state. Many tests compare `me.has()`
 * before and after. `sleep` moves the time on which deadlines and the end of an order depend.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './orderSeeds';
import '../plugins/fullReduce';
import '../plugins/workshop';
import { linesOf } from '../orderRecords';
import { approveRefund, refuseRefund } from './refund';
import { boughtBy } from '../refundRecords';
import { giveCoupon } from '../people/coupon';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  deliver,
  fillShelves,
  newBuyer,
  often,
  ours,
  rice,
  stock,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { minuteText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { samplePrize } from '@/resources/mall/plugins/workshop';
import { canCancelForRefund, confirmOrder, orderList, type MallOrder } from '@/resources/mall/orders/order';
import { payOnDelivery, preparePayment } from '@/resources/base/payment';
import {
  applyForRefund,
  requestCancel,
  refundable,
  refundDetail,
  sendBack,
  withdrawCancelRequest,
  withdrawRefund,
  type RefundForm,
  type RefundRecord,
} from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  // Steps that an earlier test has left waiting could otherwise run in the middle of this one.
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
// A test that replaced the clock must not pass its date on to the next one.
afterEach(() => void vi.useRealTimers());

const shownRefund = async (id: number): Promise<RefundRecord> =>
  (await me.askMall(refundDetail, { id })).detail;

/** Applies for a refund of a line; answers the id of the application, or the refusal. */
async function apply(line: number, more: Partial<Record<keyof RefundForm, unknown>> = {}, who = me) {
  // By default a refund of one cent without a return (type 3), which the tests use when the amount
  // doesn't matter. `more` comes last, so it can replace any field, even the id, with an invalid
  // value.
  const form = { id: line, type: 3, goods_status: '已收到货', refund_price: '0.01', ...unwanted, ...more };
  const answer = await who.askMall(applyForRefund, form as RefundForm);
  return (answer.id ?? answer) as number;
}
/**
 * The most that the line refunds, as text in yuan, so it can go back into `refund_price`
 * unchanged.
 */
const most = async (id: number): Promise<string> =>
  (await me.askMall(refundable, { id })).detail.refund_price_text;

/** The buyer sends the goods back to the office. */
const send = (id: number, express_no = 'SQ20418837205', express = '风铃快递') =>
  me.askMall(sendBack, { id, express, express_no });

type Road = 'balance' | 'alipay' | 'huodao';
/**
 * Takes a payment as far as the chosen road allows at once. Cash on delivery is only promised here
 * and collected when the parcel arrives.
 */
async function pay(payment: number, road: Road) {
  if (road === 'balance') return me.pay(payment);
  if (road === 'huodao') return me.askMall(payOnDelivery, { id: payment });
  const { body } = await me.askMall(preparePayment, { id: payment, pay_type: road });
  // The prepared body is a query string. Its `out_trade_no` identifies the payment to the
  // simulated provider, which then has to be told that the buyer has paid.
  const no = new URLSearchParams(body).get('out_trade_no')!;
  await me.ask('/local/provider/pay', { no, provider: road });
}
/** Cents refunded through the payment provider. */
const returned = () =>
  row<{ cents: number }>(
    `SELECT coalesce(sum(refunded), 0) AS cents FROM bills JOIN payments USING (no) WHERE account = ?`,
    me.id,
  )!.cents;

/** Two lines with odd cents, all possible discounts, and freight. */
function oddOrder() {
  const [gloves, socks] = [stock('触屏针织手套', 30_01), stock('加厚毛圈袜', 19_98)];
  giveCoupon(me.id, row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '新客立减券'`)!.id);
  // The highest id is the coupon that was given in the line before, so nothing else may hand out a
  // coupon in between.
  const coupon = row<{ id: number }>('SELECT max(id) AS id FROM mall_coupons_taken')!.id;
  const entry = me.shop(gloves, 1, { user_coupon_id: coupon, use_integral: 1 });
  // Both lines go into one shop entry, so that the coupon and the points have to be shared out
  // between them.
  entry.goods_list.push(...me.shop(socks, 1).goods_list);
  return entry;
}

test.each<[Road]>([['balance'], ['alipay'], ['huodao']])(
  'paid by %s, each line refunds exactly its share, and the freight isn’t refunded',
  async (road) => {
    const before = me.has();
    await pay(await me.order([oddOrder()]), road);
    // The courier has arrived and collected the cash.
    officeWorks(16);
    await me.askMall(confirmOrder, { id: me.last() });
    const { total_pay_price, express_price } = await me.detail();
    // 49.99 less 8 by the coupon and 5 by the points.
    expect([total_pay_price, express_price]).toEqual(['44.99', '8.00']);
    // Only one of the roads takes the price from the balance. The points are used up on all three.
    const spent = road === 'balance' ? 44_99 : 0;
    expect(me.has()).toMatchObject({ points: 0, money: before.money - spent });

    for (const { id } of linesOf(me.last())) {
      const price = await most(id);
      // One cent above the maximum has to be refused and the maximum itself accepted, so each
      // share is exact to the cent.
      const more = (Number(price) + 0.01).toFixed(2);
      expect(await apply(id, { refund_price: more })).toBe(`最多可退款${price}元`);
      const refund = await apply(id, { refund_price: price });
      officeWorks();
      // After one turn of the office the hint already names where the money will go; the money
      // itself has arrived after two more turns.
      expect((await shownRefund(refund)).hint_text).toMatch(road === 'huodao' ? '账户余额' : '原支付方式');
      officeWorks(2);
      expect(await shownRefund(refund)).toMatchObject({ is_refund: 1, reality_refund_price: price });
    }
    // The goods after their discounts, 36.99, without the freight of 8.00. Paid from the balance,
    // 44.99 went and 36.99 came back, which leaves 8.00 less. Cash never came from the balance, so
    // there the refund leaves 36.99 more.
    const back = 44_99 - 8_00;
    expect(me.has()).toMatchObject({
      points: before.points,
      // Cash is refunded to the balance.
      money: before.money + { balance: -8_00, alipay: 0, huodao: back }[road as 'balance'],
    });
    expect(returned()).toBe(road === 'alipay' ? back : 0);
    // The refunds are recorded here on every road, though only those through the provider show up
    // in `returned`.
    expect(
      row('SELECT sum(cents) AS cents FROM refunds JOIN payments ON id = payment WHERE account = ?', me.id),
    ).toEqual({ cents: back });
  },
);

test.each<[Road]>([['balance'], ['alipay'], ['huodao']])(
  'paid by %s, two orders that were paid together return all that they have taken, each once',
  async (road) => {
    const entry = oddOrder();
    const before = me.has();
    // One payment covers both orders, 44.99 and 120.00, so each cancellation may give back only
    // its own part of the 164.99.
    await pay(await me.order([entry, me.shop(rice, 2)]), road);
    expect(me.has()).toMatchObject({ points: 0, coupons: before.coupons - 1, rice: before.rice - 2 });
    const paid = (await Promise.all(me.orders().map((id) => me.detail(id)))).map(
      (order) => order.total_pay_price,
    );
    for (const id of me.orders()) await often(() => me.askMall(requestCancel, { id, ...unwanted }));
    officeWorks(2);
    // Nothing was sent yet, so the freight comes back as well, with the points, the coupon and the
    // stock. Only the number of orders differs from the start.
    expect(me.has()).toEqual({ ...before, orders: 2 });
    expect(paid).toEqual(['44.99', '120.00']);
    expect(returned()).toBe(road === 'alipay' ? 164_99 : 0);
    for (const id of me.orders()) {
      expect(await me.detail(id)).toMatchObject({ new_status: 2, detailExpress: [] });
      // A repeated request, as after a lost answer, isn't refused.
      expect(await me.askMall(requestCancel, { id, ...unwanted })).toBe('');
      expect(await me.askMall(withdrawCancelRequest, { id })).toBe('商家已同意退款，无法撤销');
    }
  },
);

test('a line that was only paid with points returns these', async () => {
  await me.pay(await me.order([me.shop(stock('加厚毛圈袜', 4_00), 1, { use_integral: 1 })]));
  officeWorks();
  const line = linesOf(me.last())[0]!.id;
  // The points covered the whole 4.00 of this line, which took 400 of the 500. No money is left to
  // refund, so here the amount 0.00 is accepted, while a line that cost money refuses it.
  expect([await most(line), me.has().points]).toEqual(['0.00', 100]);
  await apply(line, { refund_price: '0.00' });
  officeWorks(2);
  expect(me.has()).toMatchObject({ points: 500, money: 492_00 });
});

test('nothing is sent while the buyer asks to cancel an order, and it goes on if that is refused or withdrawn', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  // Several withdrawals in a row must leave the order just as a single one does.
  await often(() => me.askMall(withdrawCancelRequest, { id: me.last() }));
  expect(await me.detail()).toMatchObject({ cancel_status: 0, cancel_data: { cause: '' } });
  // The buyer asks again, without a reason, just before the parcel is sent.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + settings.operatorDelay });
  await me.askMall(requestCancel, { id: me.last(), ...unwanted, cause: '其他' });
  // The request is still open after half a delay and decided after a whole one. It is refused
  // because the cause 其他 came without an explanation. No parcel has left by then; the order is
  // sent in the next turn of the office.
  sleep(settings.operatorDelay / 2);
  expect(await me.detail()).toMatchObject({ status_text: '退款待审核', detailExpress: [] });
  sleep(settings.operatorDelay / 2);
  const refused = { merchant_remark: expect.stringMatching(/没有说明/) };
  expect(await me.detail()).toMatchObject({ cancel_status: 0, detailExpress: [], cancel_data: refused });
  officeWorks();
  expect(await me.detail()).toMatchObject({ is_send: 1, cancel_status: 0 });
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe(
    '商品已发货，请在订单里申请售后',
  );
});

test('rewards are taken back in proportion to a refund, and deducted from it if they are spent', async () => {
  // Each basket brings 50 points and 5 yuan.
  const buy = async () => {
    const basket = stock('年货礼篮', 168_00);
    await me.pay(await me.order([me.shop(basket, 2)]));
    officeWorks();
    return linesOf(me.last())[0]!.id;
  };
  const start = me.has();
  const line = await buy();
  const price = Number(await most(line));
  // Two baskets bring 100 points and 10.00. `price` is in yuan and the balance in cents, hence the
  // factor 100.
  expect(me.has()).toMatchObject({ points: start.points + 100, money: start.money - price * 100 + 10_00 });
  await apply(line, { refund_price: (price / 2).toFixed(2) });
  officeWorks(2);
  // Half of the price comes back, `price * 50` in cents, and half of the rewards goes: 50 points
  // and 5.00.
  expect(me.has()).toMatchObject({ points: start.points + 50, money: start.money - price * 50 + 5_00 });

  // The balance is topped up for the second purchase. Afterwards it is emptied along with the
  // points, so the rewards can't be taken from there.
  mallMoney.change(me.id, 500_00, '余额充值');
  const again = await buy();
  mallPoints.change(me.id, -mallPoints.balance(me.id), '商城订单抵扣');
  mallMoney.change(me.id, -mallMoney.balance(me.id), '商城订单支付');
  const refund = await apply(again, { refund_price: price.toFixed(2) });
  officeWorks(2);
  // What the buyer no longer has is deducted from the refund: 10.00 for the money and 1.00 for the
  // 100 points, 11.00 in all.
  expect(me.has()).toMatchObject({ points: 0, money: price * 100 - 1_00 - 10_00 });
  expect(await shownRefund(refund)).toMatchObject({ reality_refund_price: (price - 11).toFixed(2) });
});

test('goods are returned in a parcel, and the money or another piece follows', async () => {
  const before = me.has();
  const entry = me.shop(ours, 1);
  entry.goods_list.push(...me.shop(stock('触屏针织手套', 150_00), 1).goods_list);
  await me.pay(await me.order([entry]));
  officeWorks(2);
  const [kite, gloves] = linesOf(me.last()).map(({ id }) => id) as [number, number];
  const price = await most(kite);
  const money = await apply(kite, { type: 1, refund_price: price });
  // Type 2 asks for another piece instead of money, so its amount may stay empty. Both kinds run
  // side by side in one order to show that they don't mix.
  const other = await apply(gloves, { type: 2, cause: '太小了', refund_price: '' });
  // A waybill number is accepted only after the approval and until a parcel was sent: here it
  // comes too early, and further down a second number comes too late.
  expect(await send(money)).toBe('该申请现在不能填写快递单号');
  officeWorks();
  expect(await shownRefund(money)).toMatchObject({ status: 2, is_send: 0 });
  expect(await me.askMall(withdrawRefund, { id: money })).toBe('商家已处理，无法撤销');
  expect(await send(money, 'SQ20418837205', '没有的快递')).toBe('请选择快递公司');
  expect(await send(money, '李先生')).toBe('快递单号有误');
  // Several equal requests count as one: the query below finds a single parcel.
  await often(() => send(money));
  await send(other);
  expect(await send(money, 'SQ999999')).toBe('该申请现在不能填写快递单号');
  expect(rows('SELECT 1 FROM mall_parcels WHERE refund = ?', money)).toHaveLength(1);
  officeWorks(2);
  expect(await shownRefund(money)).toMatchObject({ is_confirm: 1, is_refund: 1, status_text: '退款成功' });
  expect(await shownRefund(other)).toMatchObject({
    is_confirm: 1,
    is_refund: 0,
    status_text: '换货成功',
    merchant_express: '风铃快递',
    merchant_express_no: expect.stringMatching(/^YL\d+$/),
  });
  // Only the kite is back in stock, and only its money refunded.
  const spent = Number((await me.detail()).total_pay_price) - Number(price);
  // `spent` is what the gloves and the freight cost. It is rounded to whole cents because the
  // subtraction was done in floating-point yuan.
  expect(me.has()).toMatchObject({ ours: before.ours, money: before.money - Math.round(spent * 100) });
});

test('the refunded amount decides how many of three pieces count as returned', async () => {
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 3)]));
  officeWorks();
  const line = linesOf(me.last())[0]!.id;
  // 33.33 is the price of one piece, so one of the three counts as returned: the stock ends 2
  // below the start, and the buyer counts as having bought 2.
  const refund = await apply(line, { type: 1, refund_price: '33.33' });
  officeWorks();
  await send(refund);
  officeWorks(2);
  expect(await shownRefund(refund)).toMatchObject({ is_refund: 1, reality_refund_price: '33.33' });
  expect(me.has().ours).toBe(before.ours - 2);
  expect(boughtBy(me.id, ours.goods)).toBe(2);
  expect(await me.detail()).toMatchObject({ new_status: 0 });
});

test('a piece sent in exchange can be returned for as long as the first one could', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  officeWorks();
  await me.askMall(confirmOrder, { id: me.last() });
  // Applies shortly before the period ends. Without a new period for the exchanged piece, the
  // order would be finished at the first check below; instead it takes a whole `afterSales` from
  // the exchange.
  sleep(settings.afterSales - 5 * settings.operatorDelay);
  const line = linesOf(me.last())[0]!.id;
  const exchange = await apply(line, { type: 2, refund_price: '' });
  officeWorks();
  await send(exchange);
  officeWorks(2);
  expect(await shownRefund(exchange)).toMatchObject({ status_text: '换货成功' });
  sleep(settings.afterSales / 2);
  expect(await me.detail()).toMatchObject({ is_sale: 0 });
  sleep(settings.afterSales / 2);
  expect(await me.detail()).toMatchObject({ is_sale: 1 });
});

// Days are counted from the delivery, and the period is 7 days. While the first application is
// open the period stands still, and at least one day remains afterwards: asked on day 6, 1 day is
// left; on day 0, 7 days; on day 6.99 only 0.01 would be left, so it becomes 1.
test.each<[name: string, asks: number, ends: number, left: number]>([
  ['with a day left, for two days', 6, 8, 1],
  ['at once, for a day', 0, 1, 7],
  ['in the last hour', 6.99, 7.1, 1],
])('a line’s first application doesn’t shorten the after-sales period: %s', async (_, asks, ends, left) => {
  await me.ask('/local/office', { phone: me.phone });
  await me.pay(await me.order([me.shop(ours, 1)]));
  deliver(me.last());
  const [line] = linesOf(me.last());
  const start = Date.now();
  // Sleeps up to a point counted from `start`, not from the last step, so the small delays of the
  // steps in between don't add up.
  const until = (days: number) => sleep(start + days * DAY - Date.now());
  const isOver = async () => (await me.detail()).is_sale;

  until(asks);
  const refused = await apply(line!.id);
  until(ends);
  refuseRefund(refused, '照片看不清');
  // In the first case the application ends on day 8 with 1 day left, so the notice has to name day
  // 9, to the minute.
  const last = minuteText(timeChange(start + (ends + left) * DAY));
  expect(me.heard().at(-1)).toMatch(`的售后申请被拒绝（照片看不清）。${last}前可以再次申请。`);
  // 0.05 days are 72 minutes, so this looks shortly before the period ends.
  until(ends + left - 0.05);
  expect(await isOver()).toBe(0);

  // A later application doesn't extend the period: the order finishes when that application ends, and the buyer is
  // told so before.
  const next = await apply(line!.id);
  expect((await shownRefund(next)).is_last).toBe(0);
  // The period ended 3 days ago and only the open application keeps the order from finishing. Once
  // it is withdrawn, the order finishes at once.
  until(ends + left + 3);
  expect([await isOver(), (await shownRefund(next)).is_last]).toEqual([0, 1]);
  await me.askMall(withdrawRefund, { id: next });
  expect(await isOver()).toBe(1);
  // The order's page goes back to the refused application; the withdrawn one isn't shown there.
  expect((await me.detail()).detail[0]!.refund).toEqual({ id: refused, status_text: '商家已拒绝' });
});

test('no notice names a past day for another application, while an open one keeps the order from finishing', async () => {
  await me.ask('/local/office', { phone: me.phone });
  await me.pay(await me.order([oddOrder()]));
  deliver(me.last());
  const lines = linesOf(me.last()).map(({ id }) => id);
  for (const line of lines) refuseRefund(await apply(line), '照片看不清');
  // The second application of each line. The first ones were refused above, so these no longer
  // extend the period.
  const [first, last] = [await apply(lines[0]!), await apply(lines[1]!)];
  sleep(settings.afterSales + DAY);
  refuseRefund(first, '照片看不清');
  // The link follows directly on the reason, which shows that the sentence with a date was left
  // out: the period is over by now, and only the other line's application keeps the order open.
  expect(me.heard().at(-1)).toMatch('的售后申请被拒绝（照片看不清）。<a');
  expect((await shownRefund(last)).is_last).toBe(1);
});

test('a return that isn’t sent in time is closed, stays on the order’s page, and can be applied for again', async () => {
  await me.ask('/local/office', { phone: me.phone });
  await me.pay(await me.order([me.shop(ours, 1)]));
  deliver(me.last());
  const line = linesOf(me.last())[0]!.id;
  const refund = await apply(line, { type: 1 });
  approveRefund(refund);
  // The approved return gets no waybill number for the whole period, which closes it. The line can
  // still be applied for, so the order must not finish at the same moment.
  sleep(settings.afterSales);
  const why = '没有在期限内寄回商品并填写快递单号';
  expect(await shownRefund(refund)).toMatchObject({ status_text: '已关闭', hint_text: why });
  expect(me.heard().at(-1)).toMatch(`的售后申请已关闭（${why}）。`);
  expect(await me.detail()).toMatchObject({
    is_sale: 0,
    detail: [{ is_show_apply_refund: true, refund: { id: refund, status_text: '已关闭' } }],
  });
  // The goods may be on their way without a number: after each closed return, a day is left to apply again.
  const next = await apply(line, { type: 1 });
  approveRefund(next);
  sleep(2 * settings.afterSales);
  expect(await shownRefund(next)).toMatchObject({ status_text: '已关闭' });
  // Still open after twice the period, because the closed return leaves time for another
  // application. One more day without one finishes the order.
  expect(await me.detail()).toMatchObject({ is_sale: 0 });
  sleep(DAY);
  expect(await me.detail()).toMatchObject({ is_sale: 1 });
});

test('a line has one application at a time, and another after it was withdrawn, refused or ended with an exchange', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  officeWorks();
  const line = linesOf(me.last())[0]!.id;
  const answers = await often(() => apply(line));
  // Ids are numbers and refusals are texts, which `Number` turns into NaN, so the filter keeps
  // only the ids. One request wins, and the two different answers mean that all the others got the
  // same refusal.
  expect(answers.filter(Number)).toHaveLength(1);
  expect(new Set(answers).size).toBe(2);
  const id = answers.find(Number)!;
  await often(() => me.askMall(withdrawRefund, { id }));
  expect(await shownRefund(id)).toMatchObject({ status: 4, status_text: '已撤销' });
  // The form accepts 其他 without an explanation, but the office then refuses the application, which
  // frees the line for the next one.
  const vague = await apply(line, { cause: '其他' });
  expect(vague).toEqual(expect.any(Number));
  officeWorks(2);
  expect(await shownRefund(vague)).toMatchObject({ status: 3, is_refund: 0 });
  const exchange = await apply(line, { type: 2, refund_price: '' });
  officeWorks();
  await send(exchange);
  officeWorks(2);
  const { status_text, merchant_express_no } = await shownRefund(exchange);
  expect(status_text).toBe('换货成功');
  const money = await apply(line, { type: 1 });
  officeWorks();
  // The number under which the shop sent the exchanged piece can't serve for the way back. The
  // refusal doesn't use up the application: the next `send` succeeds.
  expect(await send(money, merchant_express_no)).toMatch('这是商品寄来时的单号');
  await send(money);
  officeWorks(2);
  expect(await shownRefund(money)).toMatchObject({ status_text: '退款成功' });
  expect(await apply(line)).toBe('该商品已申请过售后');
  // Status 5 lists applications instead of orders, the newest first. Withdrawn and refused ones
  // stay in the list, so there are four.
  const { list, pagination } = await me.askMall(orderList, { status: 5, page: 1 });
  expect([list.map((refund: RefundRecord) => refund.id), pagination.totalCount]).toEqual([
    [money, exchange, vague, id],
    4,
  ]);
});

test('invalid values are refused, and don’t block the line', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  officeWorks();
  const line = linesOf(me.last())[0]!.id;
  // Amounts must be plain decimals with at most two places: `Number` would read 1e1 as 10, but it
  // is refused here, as is the full-width digit. The limit is 33.33, the price of the one piece.
  const cases: [Parameters<typeof apply>[1], string][] = [
    ...['1e1', '-1', '0.001', '', '0', '0.00', 'NaN', '１'].map(
      (refund_price) => [{ refund_price }, '请填写退款金额'] as [object, string],
    ),
    [{ refund_price: '33.34' }, '最多可退款33.33元'],
    [{ refund_price: '99999999999' }, '最多可退款33.33元'],
    ...[0, 4, 1.5, 'x'].map((type) => [{ type }, '请选择售后类型'] as [object, string]),
    [{ cause: '随便' }, '请选择退款原因'],
    [{ cause: ' ' }, '请填写原因'],
    [{ goods_status: '坏了' }, '请选择货物状态'],
    [{ mobile: '12' }, '联系方式有误，请填写手机号'],
    [{ id: 'x' }, '订单不存在'],
  ];
  const answers = [];
  // Each input is kept next to its answer, so a failed comparison shows which value was treated
  // differently.
  for (const [more] of cases) answers.push([more, await apply(line, more)]);
  expect(answers).toEqual(cases);
  // A line takes only one open application, so this would be refused if one of the invalid
  // attempts had left something behind.
  expect(await apply(line, { refund_price: '33.33' })).toEqual(expect.any(Number));
});

test('a prize is returned with the order for which it was used', async () => {
  const { prize_id } = await me.askMall(samplePrize, undefined);
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 1, { prize_id })], {}, 'workshop'));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  expect(me.has()).toEqual({ ...before, orders: 1 });
  // `before` was read when the prize was already won, and the cancellation has to restore that
  // state. That the prize can be used again shows here: a second order with the same `prize_id`
  // gets a token.
  expect(await me.submit([me.shop(ours, 1, { prize_id })], {}, 'workshop')).toHaveProperty('token');
});

test('the sums of the demo orders add up, and each of them can be refunded', async () => {
  const resident = person(demo.resident);
  const all = async (): Promise<MallOrder[]> =>
    (await resident.askMall(orderList, { status: 0, page: 1, size: 100 })).list;
  const asked: number[] = [];
  for (const order of await all()) {
    // Adds up whole cents, because sums of floating-point yuan could differ from the total by a
    // tiny fraction.
    const paid = order.detail.reduce((sum, line) => sum + Math.round(Number(line.total_price) * 100), 0);
    const freight = Math.round(Number(order.express_price) * 100);
    // The order number stands on both sides only so that a failure names the order.
    expect([order.order_no, (paid + freight) / 100]).toEqual([order.order_no, Number(order.total_pay_price)]);
    const answer = await resident.askMall(requestCancel, { id: order.id, ...unwanted });
    // An accepted request answers an empty text, so `!answer` is true just when the order could be
    // cancelled. The page's own rule, `canCancelForRefund`, must come to the same result as the
    // server.
    expect([order.order_no, !answer]).toEqual([order.order_no, canCancelForRefund(order)]);
    // `apply` uses nothing of its buyer but `askMall`, so `me` with the resident's `askMall` is
    // enough to apply in the resident's name.
    for (const line of order.detail)
      // Goods that cost nothing can only be exchanged.
      if (line.is_show_apply_refund && Number(line.total_price))
        asked.push(
          await apply(line.id, { refund_price: line.total_price }, { ...me, askMall: resident.askMall }),
        );
  }
  officeWorks(3);
  // Makes sure that the loop above has really applied for refunds; with an empty list the checks
  // below would pass without testing anything.
  expect(asked.length).toBeGreaterThan(5);
  for (const id of asked)
    expect((await resident.askMall(refundDetail, { id })).detail).toMatchObject({ is_refund: 1 });
  // No step has failed and waits to be repeated.
  expect(rows(`SELECT * FROM due WHERE kind LIKE '%called off' OR kind LIKE '%moves on'`)).toEqual([]);
});
