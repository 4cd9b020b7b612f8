/*
 * Takes orders from their payment to being in effect, or to being closed with everything they took
 * given back. A payment keeps the ids of its orders as JSON in `reference`, and each handler here
 * reads the orders back through `ordersOf`. `beforePaid` checks them against the payment, then
 * `onPaid` updates each order and pays out rewards if the money is there. Orders passed to
 * `closeLater` run into `closeOrder` when their time is up. `causeOf` gives the key under which
 * rewards are stored and later found for the result page.
 */
import * as v from 'valibot';
import { freeDays } from './booking';
import { couponGiven, returnCoupon } from './coupon';
import { goodsOf } from './goods';
import { findOrder, linesOf, markClosed, sumOf, type MallOrder } from './orderRecords';
import { orderingOf } from './plugins';
import { payOut, rewardFor, type Reward } from './rewards';
import { answer, local, Refusal } from '../base/answer';
import { row, run, transaction } from '../base/database';
import { dueIn, onDue } from '../base/due';
import {
  beforePaid,
  mallPoints,
  newPayment,
  onPaid,
  paymentOf,
  type Payment,
  type Road,
} from '../base/payments';
import { settings } from '../base/settings';
import { id, text, whole } from '../base/shapes';
import { centsText, timeOf } from '@/resources/base/format';
import { payData, payResult } from '@/resources/mall/order';

const KIND = 'mall order';

/** One payment for some orders of one person. */
export const paymentFor = (account: number, orders: number[], amount: number, roads: Road[]) =>
  newPayment({
    ...{ account, kind: KIND, title: '商城订单', amount, roads, reference: JSON.stringify(orders) },
  });

/** Real servers take a while until a payment is there; `curl -d ms=3000 …/local/pay-data` makes this one do so. */
let wait = 0;
local('/local/pay-data', v.object({ ms: whole('等待的毫秒数', 0, 600_000) }), ({ ms }) => (wait = ms), {
  bare: true,
});

answer(payData, v.object({ token: text() }), ({ asked, user }) => {
  const payment = row<Payment>('SELECT * FROM payments WHERE no = ? AND kind = ?', asked.token, KIND);
  // A token that matches no payment leaves `payment` undefined, so it gets the same refusal as the
  // payment of another user.
  if (payment?.account !== user.id) throw new Refusal('订单不存在', 404);
  const orders = ordersOf(payment);
  // An empty answer means that the payment isn't there yet. The time counts from the creation of
  // the first order.
  return Date.now() < timeOf(orders[0]!.created_at) + wait ? {} : { id: payment.id, ...salePage(orders) };
});

const ordersOf = ({ reference }: Payment) => (JSON.parse(reference) as number[]).map((id) => findOrder(id)!);

/** Where a sale shows its orders, if it does so by itself. */
function salePage(orders: MallOrder[]) {
  // The first order whose sale has a page decides for the whole payment.
  const order_page_url = orders.map(({ sign }) => orderingOf(sign).page).find(Boolean);
  return order_page_url ? { order_page_url } : {};
}

/**
 * Roads that aren't listed here are stored as 1, online.
 */
const payTypes: Partial<Record<Road, MallOrder['pay_type']>> = { huodao: 2, balance: 3 };

beforePaid(KIND, (payment) => {
  const orders = ordersOf(payment);
  if (orders.some(({ cancel_status }) => cancel_status)) throw new Refusal('订单已关闭');
  // What is paid at the door may take effect later, and is accepted all the same.
  if (orders.some(({ status, is_pay, pay_type }) => status || is_pay || pay_type === 2))
    throw new Refusal('订单已支付');
  // The shop can change a price after the payment was created: one over 5000 cents is refused once
  // the totals add up to 4500.
  if (sumOf(orders, ({ total }) => total) !== payment.amount) throw new Refusal('订单金额有变动，请重新付款');
});

onPaid(KIND, (payment) => {
  const orders = ordersOf(payment);
  const is_pay = Number(payment.road !== 'huodao');
  for (const { id } of orders) {
    const lines = linesOf(id);
    const signs = [...new Set(lines.map(({ sign }) => sign))];
    // `map` runs the `paid` step of every sale before `every` looks at the results, so a `false`
    // from one doesn't skip the others. Only `false` keeps the status at 0; a sale without such a
    // step counts as ready.
    const status = Number(signs.map((sign) => orderingOf(sign).paid?.(id)).every((now) => now !== false));
    run(
      'UPDATE mall_orders SET status = ?, is_pay = ?, pay_type = ? WHERE id = ?',
      ...[status, is_pay, payTypes[payment.road!] ?? 1, id],
    );
    for (const { goods, num } of lines) run('UPDATE mall_goods SET sold = sold + ? WHERE id = ?', num, goods);
    if (is_pay) rewardBuyer(id);
  }
});

const causeOf = (order: number) => `order ${order}`;

/**
 * Gives what buying some goods brings, for each piece; a coupon comes once, however many kinds of them there are. Waits
 * until the money is there.
 */
function rewardBuyer(id: number) {
  const lines = linesOf(id);
  // Each kind of goods is handled once, even if several lines have it: lines of 2 and 3 pieces
  // with 10 points a piece bring 50 points.
  const all = [...new Set(lines.map(({ goods }) => goods))].map((of) => {
    const { integral = 0, balance = 0, coupons = [] } = JSON.parse(goodsOf(of).award) as Reward;
    const pieces = sumOf(lines, ({ goods, num }) => (goods === of ? num : 0));
    return { integral: integral * pieces, balance: balance * pieces, coupons };
  });
  payOut(findOrder(id)!.account, causeOf(id), '购物赠送', {
    integral: sumOf(all, ({ integral }) => integral),
    balance: sumOf(all, ({ balance }) => balance),
    coupons: all.flatMap(({ coupons }) => coupons),
  });
}

/** What is booked has taken days, and no pieces. */
const returnPieces = (order: number, attr: number, num: number) =>
  run(
    `UPDATE mall_attrs SET stock = stock + ?
     WHERE id = ? AND NOT EXISTS (SELECT 1 FROM mall_booked WHERE order_id = ? AND attr = mall_attrs.id)`,
    ...[num, attr, order],
  );

/** Gives back all that an order has taken which nobody has paid; answers whether it was open. */
export const closeOrder = (id: number) =>
  transaction(() => {
    // Comes first: an order that can't be closed any more stops here, so repeated calls give
    // nothing back twice.
    if (!markClosed(id)) return false;
    const { account, integral } = findOrder(id)!;
    const lines = linesOf(id);
    for (const sign of new Set(lines.map(({ sign }) => sign))) orderingOf(sign).giveBack?.(id);
    // Sales with their own `take` are left to their `giveBack` above; pieces return to the stock
    // only for the others.
    for (const { sign, attr, num } of lines) if (!orderingOf(sign).take) returnPieces(id, attr, num);
    // `returnPieces` reads the booked days to tell them from pieces, so they are freed only after
    // the loop.
    freeDays(id);
    returnCoupon(id);
    if (integral) mallPoints.change(account, integral, '商城订单取消退回', causeOf(id));
    return true;
  });

const CLOSES = 'mall order closes';
export const closeLater = (order: number) => dueIn(settings.orderClose, CLOSES, order);
onDue(CLOSES, (order) => void closeOrder(Number(order)));

answer(payResult, v.object({ payment_order_union_id: id() }), ({ asked, user }) => {
  const payment = paymentOf(asked.payment_order_union_id);
  if (payment?.account !== user.id || payment.seller !== 'mall') throw new Refusal('订单不存在', 404);
  if (!payment.road) throw new Refusal('订单未支付');
  // Other payments to the mall have no orders here, so their rewards are empty and their sums 0.
  const orders = payment.kind === KIND ? ordersOf(payment) : [];
  const rewards = orders.map(({ id }) => rewardFor(causeOf(id)));
  return {
    total_pay_price: centsText(payment.amount),
    send_data: {
      send_integral_num: sumOf(rewards, ({ integral = 0 }) => integral),
      send_balance: centsText(sumOf(rewards, ({ balance = 0 }) => balance)),
    },
    user_coupon_list: rewards.flatMap(({ coupons = [] }) => coupons).map(couponGiven),
    card_list: [],
    ...{ shareCheck: false, becomeCondition: '' },
    ...salePage(orders),
  };
});
