import * as v from 'valibot';
import { cardOffer } from '../people/card';
import { invitationFor } from '../earning/tasks';
import { chancesOf, orderChances } from '../people/gameChances';
import { reduceCharge, rewardCoupon, hasLostCoupon, releaseCharge } from '../people/coupon';
import { goodsOf } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { emitOrderEvent } from '../orderEvents';
import {
  countSold,
  findOrder,
  linesOf,
  orderedGoods,
  paidFor,
  sumOf,
  type LineRow,
  type OrderRow,
} from '../orderRecords';
import { saleOf, type Sale } from '../sale';
import { causeOf, goodsCausesOf, rewardsFor, takeBackRewards, type Reward } from '../people/rewards';
import type { AccountRow } from '../../base/accountRecords';
import { answer, local, Refusal } from '../../base/answer';
import { insert, row, rows, run } from '../../base/database';
import {
  addCounterCheck,
  addPaymentCheck,
  mallMoney,
  mallPoints,
  newPayment,
  onPaid,
  paymentOf,
  refund,
  type Payment,
  type PaymentChannel,
} from '../../base/payments';
import { id, text, whole } from '../../base/shapes';
import { centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import {
  payData,
  payResult,
  type PaymentTold,
  type PayResult,
  type Submitted,
} from '@/resources/mall/orders/checkout';

/** The `kind` of the payments for orders of the mall, for which the handlers below are registered. */
const KIND = 'mall order';

/** Cents still to be paid for an order. */
export const dueOf = ({ id, total }: OrderRow) => total - paidFor(id);

/**
 * Whether an order can be paid in cash on delivery or pickup. Not at a merchant's shop: there only the merchant could
 * say whether the buyer has paid.
 */
function takesCash(id: number) {
  const { send_type, mch } = findOrder(id)!;
  // The `send_type` of digital codes is '': nobody hands them over, so nobody could take the cash.
  return send_type && !shopOf(mch).owner;
}

/** Opens one payment for some orders of a user. */
export function paymentFor(account: number, orders: number[], amount: number) {
  const lines = orders.flatMap(linesOf);
  // `atDoor`: the sale allows payment in cash.
  const isCashPossible =
    orders.every(takesCash) &&
    lines.every(({ goods, sign }) => goodsOf(goods).type === 'goods' && saleOf(sign).allowedDiscounts.atDoor);
  /** Some sales name their payments themselves. */
  const title = lines.map(({ sign }) => saleOf(sign).bill).find(Boolean) ?? '商城订单';
  // 'huodao': in cash.
  const cash = isCashPossible ? (['huodao'] as const) : [];
  /** The channels among which the buyer can choose. */
  const roads: PaymentChannel[] = ['balance', 'alipay', 'wxpay', ...cash];
  return newPayment({ account, kind: KIND, title, amount, roads, reference: JSON.stringify(orders) });
}

/**
 * Milliseconds until the payment of a new order is ready. Real servers take a while; to try that, set it by
 * `curl -d ms=3000 …/local/pay-data`.
 */
let payDataDelay = 0;
local(
  '/local/pay-data',
  v.object({ ms: whole('等待的毫秒数', 0, 600_000) }),
  ({ ms }) => (payDataDelay = ms),
  {
    bare: true,
  },
);

/** The schema of the request for a new order's payment; `token` is the number of the payment. */
export const submitted = v.object({ token: text() });

/**
 * The payment for the orders that a user has just placed; empty until it is ready. `saleFields` adds a sale's own
 * fields to it.
 */
export function submittedPayment(
  user: AccountRow,
  { token }: Submitted,
  saleFields?: (orders: OrderRow[]) => object,
): PaymentTold {
  const payment = row<Payment>('SELECT * FROM payments WHERE no = ? AND kind = ?', token, KIND);
  if (payment?.account !== user.id) throw new Refusal('订单不存在', 404);
  const orders = ordersOf(payment);
  if (Date.now() < timeOf(orders[0]!.created_at) + payDataDelay) return {};
  return { ...paymentInfo(payment.id, orders), ...salePage(orders), ...saleFields?.(orders) };
}
answer(payData, submitted, ({ asked, user }) => submittedPayment(user, asked));

/** The orders that are paid by a payment: several, if the buyer has ordered from several shops at once. */
export const ordersOf = ({ reference }: Pick<Payment, 'reference'>) =>
  (JSON.parse(reference) as number[]).map((id) => findOrder(id)!);

/** The sale's own page with its orders, if it has one. */
function salePage(orders: OrderRow[]) {
  const order_page_url = orders.map(({ sign }) => saleOf(sign).page).find(Boolean);
  return order_page_url ? { order_page_url } : {};
}

/** The sale's own page with the result of a payment, if it has one. */
function resultPage(payment: number, orders: OrderRow[]) {
  const result_page_url = orders.map(({ sign }) => saleOf(sign).resultPage?.(payment)).find(Boolean);
  return result_page_url ? { result_page_url } : null;
}
/** The fields by which the app opens the payment of some orders. */
export const paymentInfo = (id: number, orders: OrderRow[]) => ({ id, ...resultPage(id, orders) });

/** The numbers for `pay_type` of the payment channels; all others count as "online". */
const payTypes: Partial<Record<PaymentChannel, OrderRow['pay_type']>> = { huodao: 2, balance: 3 };

/** The sales in which the lines of an order were sold. */
export const salesOf = (order: number) => [...new Set(linesOf(order).map(({ sign }) => sign))].map(saleOf);

/**
 * Whether the sale of an order rules out an action: 'callOff' stands for cancelling, 'reviews' for reviewing the goods.
 */
export const saleForbids = (order: number, action: NonNullable<Sale['without']>[number]) =>
  salesOf(order).some(({ without }) => without?.includes(action));

/** Whether an order is in effect (`status`), is paid, or is to be paid in cash on delivery or pickup (`pay_type` 2). */
const isAccepted = ({ status, is_pay, pay_type }: OrderRow) => status || is_pay || pay_type === 2;

// Refuses payments for orders that can't be paid any more.
addPaymentCheck(KIND, (payment) => {
  const orders = ordersOf(payment);
  for (const order of orders) {
    if (isAccepted(order)) continue;
    const { shut, name } = shopOf(order.mch);
    const reason = salesOf(order.id)
      .map((sale) => sale.whyNotPay?.(order))
      .concat(shut ? `${name}已关闭，请取消这家店的订单` : undefined)
      .find(Boolean);
    // The sale's result page also shows the user how to go on.
    if (reason) throw new Refusal(reason, 400, resultPage(payment.id, orders));
  }
  if (orders.some(({ cancel_status }) => cancel_status)) throw new Refusal('订单已关闭');
  if (orders.some(isAccepted)) throw new Refusal('订单已支付');
  if (orders.some(({ id }) => hasLostCoupon(id)))
    throw new Refusal('优惠券已随退款失效，请取消订单后重新下单');
  if (sumOf(orders, dueOf) !== payment.amount) throw new Refusal('订单金额有变动，请重新付款');
});

// Cash is paid at a store's counter if all orders are picked up there, else at the door.
addCounterCheck(KIND, (payment) => ordersOf(payment).every(({ send_type }) => send_type === 'offline'));

// The buyer has paid, or has chosen to pay in cash. Each order waits (`waits`) until `startOrder` puts it into effect:
// right here, or later if its sale says so.
onPaid(KIND, (payment) => {
  const isCash = payment.road === 'huodao';
  const is_pay = Number(!isCash);
  for (const order of ordersOf(payment)) {
    const { id } = order;
    insert('mall_order_money', { order_id: id, payment: payment.id, cents: dueOf(order) });
    run(
      'UPDATE mall_orders SET waits = 1, is_pay = ?, pay_type = ?, payment = ? WHERE id = ?',
      is_pay,
      payTypes[payment.road!] ?? 1,
      payment.id,
      id,
    );
    for (const line of linesOf(id)) countSold(line, line.num);
    if (is_pay) emitOrderEvent('paid', id);
    // Some sales start their orders later. They answer 'waits' if the order isn't in effect until then, and 'stays' if
    // it is in effect now (`status` 1), but can't be sent yet.
    const delays = salesOf(id).flatMap((sale) => sale.paid?.(findOrder(id)!) ?? []);
    if (!delays.length) startOrder(id);
    else if (!delays.includes('waits')) run('UPDATE mall_orders SET status = 1 WHERE id = ?', id);
  }
});

/** Puts a paid order into effect once its sale allows it, such as when a group is full: now the shop can send it. */
export function startOrder(id: number) {
  const isWaitingSql = 'waits = 1 AND cancel_status <> 1';
  if (!run(`UPDATE mall_orders SET status = 1, waits = 0 WHERE id = ? AND ${isWaitingSql}`, id).changes)
    return;
  // If the buyer has asked to cancel the order, the shop has to answer that first.
  if (!findOrder(id)!.cancel_status) emitOrderEvent('toSend', id);
}

/**
 * Refunds `cents` of an order, beginning with its latest payment: some sales take a deposit before. Each payment is
 * refunded through its own channel. The freight belongs to the latest payment, and is only refunded if the whole order
 * is cancelled.
 */
function returnMoney({ id: order, freight, cancel_status }: OrderRow, cents: number, reference: string) {
  let left = cents;
  const isCancelled = cancel_status === 1;
  let keptFreight = isCancelled ? 0 : freight;
  // `back` is what was refunded of a payment before, `rest` what can still be refunded.
  for (const { payment, rest } of rows<{ payment: number; rest: number }>(
    'SELECT payment, cents - back AS rest FROM mall_order_money WHERE order_id = ? ORDER BY payment DESC',
    order,
  )) {
    const amount = Math.min(left, Math.max(0, rest - keptFreight));
    // If this payment is smaller than the freight, the remainder is kept back from the payment before it.
    keptFreight = Math.max(0, keptFreight - rest);
    if (!amount) continue;
    refund(payment, amount, reference);
    run(
      'UPDATE mall_order_money SET back = back + ? WHERE order_id = ? AND payment = ?',
      amount,
      order,
      payment,
    );
    left -= amount;
  }
  if (left) throw new Refusal('退款金额超过实付金额');
}

/**
 * Refunds `cents` for some lines of an order through the channels by which they were paid. `reference` identifies the
 * refund: a payment is refunded only once for each reference. `part` is the share of the lines that is refunded: 1 for
 * all.
 *
 * Takes back the rewards that buying the lines has brought, in proportion to `part`. The buyer pays for rewards that
 * are spent already: by a lower refund, then with points, and for voucher cards also by a lower next refund of this
 * order. If the shop refunds by itself (`byShop`), the buyer doesn't pay for cards that they have given to others.
 *
 * Answers in cents: `refunded` is what the buyer gets back of the order's price, `deducted` what they have lost of the
 * refund for spent rewards. `cents` is all that they get: `refunded`, and the charge for a coupon that this order had
 * used and that was taken back. Call this in the transaction that causes the refund.
 */
export function refundLines(
  order: OrderRow,
  lines: LineRow[],
  cents: number,
  reference: string,
  part = 1,
  byShop = false,
) {
  // The order may have used a coupon that was taken back since, for which the buyer had to pay.
  const charged = releaseCharge(order.id);
  if (charged) mallMoney.change(order.account, charged, '优惠券扣款退回', causeOf(order.id));
  // Cash that wasn't collected can't be refunded.
  if (!order.is_pay || !order.payment) return { refunded: 0, cents: charged, deducted: 0 };
  // The value of the rewards that the buyer has already spent, in cents: of voucher cards (`cards`), and of all others
  // (`spentOthers`). `owes` is what earlier refunds of the order couldn't cover of spent cards.
  const { cards, spent: spentOthers } = takeBackRewards(order, lines, part, byShop);
  const spentCards = cards + order.owes;
  const allSpent = spentOthers + spentCards;
  const refunded = Math.max(0, cents - allSpent);
  // If the refund is smaller than the spent rewards, the buyer's points are deducted, too: one for each cent.
  const points = Math.min(Math.max(0, allSpent - cents), mallPoints.balance(order.account));
  if (points) mallPoints.change(order.account, -points, '退款扣回购物赠送', causeOf(order.id));
  const uncovered = Math.max(0, allSpent - cents - points);
  // What is still uncovered is deducted from the order's next refund, up to the value of the spent cards.
  const owes = Math.min(uncovered, spentCards);
  run('UPDATE mall_orders SET owes = ? WHERE id = ?', owes, order.id);
  // The rest is never collected. It may belong to the charge for a coupon that this order had brought, and that the
  // buyer has used for another one. If that other order is refunded, the buyer gets the charge back: so the charge is
  // reduced to what was collected.
  if (uncovered > owes) reduceCharge(goodsCausesOf(order.id, lines), uncovered - owes);
  returnMoney(order, refunded, reference);
  return { refunded, cents: refunded + charged, deducted: cents - refunded };
}

/** The chances in a prize game that a payment has brought, as far as the user hasn't played them yet. */
function chancesWon(account: number, rewards: Reward[]): Pick<PayResult, 'pay_send_data'> {
  const { game: give_type } = orderChances;
  const won = sumOf(rewards, ({ chances }) => chances?.[give_type] ?? 0);
  const send_num = Math.min(won, chancesOf(account, give_type));
  const banner = { send_bg: '/images/mall/games/banner.png', send_text_color: '' };
  return send_num ? { pay_send_data: { give_type, send_num, ...banner } } : {};
}

// The result of a payment, with the rewards that it has brought.
answer(payResult, v.object({ payment_order_union_id: id() }), ({ asked, user }) => {
  const payment = paymentOf(asked.payment_order_union_id);
  if (payment?.account !== user.id || payment.seller !== 'mall') throw new Refusal('订单不存在', 404);
  if (!payment.road) throw new Refusal('订单未支付');
  const orders = payment.kind === KIND ? ordersOf(payment) : [];
  const rewards = orders.flatMap(({ id }) => rewardsFor(id));
  // Payments at a counter are orders without goods.
  const counterOrder = orders.find(({ id }) => salesOf(id).some(({ isOnlyMoney }) => isOnlyMoney));
  // The name of the shop is stored as the chosen option of the order's only line.
  const shop = counterOrder && orderedGoods(linesOf(counterOrder.id)[0]!).attr_list[0]!.attr_name;
  return {
    total_pay_price: centsText(payment.amount),
    // The time is added so that a buyer can't show the result of an earlier payment at the counter.
    ...(shop && { paid_to: `${shop} ${minuteText(timeChange(payment.paid_at!))}` }),
    send_data: {
      send_integral_num: sumOf(rewards, ({ integral = 0 }) => integral),
      send_balance: centsText(sumOf(rewards, ({ balance = 0 }) => balance)),
    },
    user_coupon_list: rewards.flatMap(({ coupons = [] }) => coupons).map(rewardCoupon),
    card_list: rewards.flatMap(({ cards = [] }) => cards).map(cardOffer),
    ...chancesWon(user.id, rewards),
    // An invitation to become a distributor, if this payment has fulfilled the condition for it.
    ...invitationFor(user.id, payment.id),
    ...salePage(orders),
  };
});
