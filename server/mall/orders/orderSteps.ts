import { releaseDays } from '../goods/bookedDays';
import { ordinaryStock } from '../goods/stock';
import { returnCoupon } from '../people/coupon';
import { recordCounterPayment } from './till';
import { deliveriesOf, markDelivery, nextDelivery, receiveEarlierDeliveries } from '../deliveries';
import { noteHandover, whyNotHandOver, type HandedBy } from './handover';
import { onOrder, emitOrderEvent } from '../orderEvents';
import { dueOf, isWithout, refundLines, salesOf } from './orderPayment';
import {
  countSold,
  findOrder,
  linesOf,
  orderedGoods,
  paidFor,
  pointsLeftIn,
  pointsTaken,
  shareOfFirst,
  SOLD_SQL,
  sumOf,
  UNPAID_SQL,
  type LineRow,
  type OrderRow,
} from '../orderRecords';
import {
  addParcel,
  arrivalAt,
  findParcel,
  linesToSend,
  parcelsIn,
  parcelsOfDelivery,
  receiveParcels,
  type NewParcel,
  type ParcelRow,
} from './parcel';
import { activeRefundOf } from '../refundRecords';
import { addReturned, cancelRemark, notifyBuyerOfReturned, notifyBuyer, type Returned } from './returned';
import { saleOf } from '../sale';
import { Refusal } from '../../base/answer';
import { row, run, transaction, update } from '../../base/database';
import { scheduleJob, onJob } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { minuteText, timeChange, timeOf } from '@/resources/base/format';
import { splitByCost } from '@/resources/base/shares';
import { DAY } from '@/resources/base/time';
import { isToPayAtCounter } from '@/resources/mall/orders/order';
import type { CancelRequest } from '@/resources/mall/orders/refund';

/**
 * The steps of an order, for buyers, offices and the clock alike. Each step runs once, however often it is requested,
 * and changes all that belongs to it in one transaction.
 */

/** Changes an order if it meets the condition `from`; answers whether it did. */
const updateIf = (id: number, changes: string, from: string, ...values: (string | number)[]) =>
  run(`UPDATE mall_orders SET ${changes} WHERE id = ? AND ${from}`, ...values, id).changes > 0;

/** Returns pieces of a line to the stock. */
export const returnPieces = (line: LineRow, num = line.num - line.gone) =>
  num && (saleOf(line.sign).stock ?? ordinaryStock).giveBack(line, num);

/**
 * Why an order is closed; undefined if the buyer has cancelled it before paying, or the time to pay has run out. With a
 * reason, the order's coupon gets back the time that the order has taken.
 */
type CloseReason =
  /** The shop has closed it by itself. */
  | 'by shop'
  /** The shop has agreed to the buyer's request to cancel it. */
  | 'as asked'
  /** It could never take effect, for example because its group didn't fill. */
  | 'dropped';

/** Returns the goods, coupon and points that an order has taken; answers the number of points. */
function returnGoodsAndPoints(id: number, closed?: CloseReason) {
  const order = findOrder(id)!;
  const { account, created_at, cancel_asked_at } = order;
  const lines = linesOf(id);
  lines.forEach((line) => returnPieces(line));
  for (const sign of new Set(lines.map(({ sign }) => sign))) saleOf(sign).release?.(id, closed === 'by shop');
  releaseDays(id);
  returnCoupon(id, closed === 'as asked' ? cancel_asked_at : closed && created_at);
  const points = pointsLeftIn(order, lines);
  if (points) mallPoints.change(account, points, '商城订单取消退回', `order ${id}`);
  return points;
}

/** Closes an order that isn't paid, also one with cash on delivery; answers whether it was still open. */
export const closeOrder = (id: number, why = '未付款，已关闭', closed?: CloseReason) =>
  transaction(() => {
    if (!updateIf(id, 'cancel_status = 1', UNPAID_SQL)) return false;
    notifyBuyerOfReturned(id, why, { cents: 0, points: returnGoodsAndPoints(id, closed) });
    return true;
  });

const CLOSES = 'mall order closes';
export const closeLater = (order: number) => scheduleJob(settings.orderClose, CLOSES, order);
onJob(CLOSES, (order) => void closeOrder(Number(order)));

/** Condition in SQL for orders that are in effect, and that the buyer doesn't want to cancel. */
const ACTIVE_SQL = 'status = 1 AND waits = 0 AND cancel_status = 0';

/** Corrects the number or the rider of a parcel that was sent. */
export const changeParcel = (id: number, parcel: number, changes: Partial<NewParcel>) =>
  transaction(() => {
    const found = findParcel(parcel);
    if (found?.order_id !== id || found.refund) throw new Refusal('包裹不存在', 404);
    const { send_type, cancel_status } = findOrder(id)!;
    if (found.received || cancel_status) throw new Refusal('商品已签收或正在退款，无法修改');
    if (send_type === 'city' && found.send_type === 1) throw new Refusal('第三方配送的包裹无法修改');
    update('mall_parcels', { ...changes }, 'id = ?', parcel);
  });

/** If the buyer of an order for pickup has named an address, changes it to an order that is sent there. */
function sendInsteadOfPickup(id: number) {
  const isForPickup = `send_type = 'offline' AND address <> '' AND is_send = 0 AND ${ACTIVE_SQL}`;
  if (updateIf(id, `send_type = 'express', store = NULL`, isForPickup)) emitOrderEvent('toSend', id);
}

/** Sends some lines in one parcel. The order, or its next delivery, counts as sent once all its lines are. */
export const sendLines = (id: number, lines: number[], parcel: NewParcel) =>
  transaction(() => {
    sendInsteadOfPickup(id);
    const left = linesToSend(id).map((line) => line.id);
    const inside = [...new Set(lines)];
    if (!inside.length || inside.some((line) => !left.includes(line))) throw new Refusal('商品已发货');
    const delivery = nextDelivery(id);
    const isAll = inside.length === left.length;
    // The first parcel of a delivery: the buyer must have received the deliveries before it.
    if (delivery && !parcelsOfDelivery(delivery.id).length) {
      const sentAt = parcel.sent ?? Date.now();
      receiveEarlierDeliveries(delivery, sentAt);
      receiveParcels(id, null, sentAt);
    }
    const isLast = Number(isAll && (!delivery || markDelivery(delivery, 'is_send')));
    const isToSend = `is_send = 0 AND send_type IN ('express', 'city') AND ${ACTIVE_SQL}`;
    if (!updateIf(id, 'is_send = ?', isToSend, isLast)) throw new Refusal('该订单现在无法发货');
    const added = findParcel(addParcel(id, inside, { delivery: delivery?.id, ...parcel }))!;
    if (isLast) completeSending(id, added);
  });

/**
 * Tells other modules that an order is completely sent, and sets the time at which it counts as received; `parcel` is
 * the last one.
 */
function completeSending(id: number, parcel: ParcelRow) {
  scheduleJob(arrivalAt(parcel) + settings.afterSales - Date.now(), AUTO_RECEIVES, id);
  emitOrderEvent('sent', id);
}

const now = () => timeChange(Date.now());

/** Condition in SQL for orders with cash on delivery that aren't sent yet. */
const UNSENT_CASH_SQL = `pay_type = 2 AND is_pay = 0 AND is_send = 0 AND ${ACTIVE_SQL}`;

/** Notes that an order was paid at the counter, before it is handed over. Answers whether it was still unpaid. */
export const confirmCounterPayment = (id: number, clerk: number | null = null) =>
  transaction(() => {
    if (!updateIf(id, 'is_pay = 1', `send_type = 'offline' AND ${UNSENT_CASH_SQL}`)) return false;
    recordCounterPayment(id, findOrder(id)!.store!, clerk);
    emitOrderEvent('paid', id);
    return true;
  });

/**
 * Notes that the courier has collected the cash for an order. The after-sales period begins now, as nothing could be
 * refunded before.
 */
export const confirmCashOnDelivery = (id: number) =>
  transaction(() => {
    const isOwed = 'is_pay = 0 AND pay_type = 2 AND is_send = 1 AND cancel_status <> 1';
    if (!updateIf(id, 'is_pay = 1, received_at = iif(is_confirm, ?, received_at)', isOwed, now())) return;
    scheduleJob(settings.afterSales, findOrder(id)!.is_confirm ? FINISHES : AUTO_RECEIVES, id);
    emitOrderEvent('paid', id);
  });

function completeReceipt(id: number) {
  scheduleJob(settings.afterSales, FINISHES, id);
  emitOrderEvent('received', id);
}

/**
 * Hands over an order at the counter of a store, or its codes at once. The order is then both sent and received; if it
 * has several deliveries, the next one is. `by` is the clerk; without one the simulated office hands it over. Answers
 * false if it can't be handed over, for example because it already was.
 */
export const handOver = (id: number, by?: HandedBy) =>
  transaction(() => {
    const order = findOrder(id)!;
    if (order.send_type && whyNotHandOver(order)) return false;
    // Clerks confirm the buyer's cash in a step before this one; the simulated office does so here.
    if (isToPayAtCounter(order) && (by || !confirmCounterPayment(id))) return false;
    const isToHandOver = `is_send = 0 AND send_type IN ('offline', '') AND ${ACTIVE_SQL}`;
    const delivery = nextDelivery(id);
    if (delivery) {
      // This changes nothing: it only checks the condition.
      if (!updateIf(id, 'is_send = 0', isToHandOver)) return false;
      noteHandover(order, delivery.number, by);
      markDelivery(delivery, 'is_send');
      const isLast = markDelivery(delivery, 'is_confirm');
      if (!isLast) return true;
    }
    if (!updateIf(id, 'is_send = 1, is_confirm = 1, received_at = ?', isToHandOver, now())) return false;
    if (!delivery) noteHandover(order, 0, by);
    emitOrderEvent('sent', id);
    completeReceipt(id);
    return true;
  });
// An order without a way of delivery has only codes: the buyer gets them at once.
onOrder('toSend', ({ id, send_type }) => void (send_type || handOver(id)));

/** Marks a whole order as received. That doesn't confirm cash on delivery: see `confirmCashOnDelivery`. */
export const receiveOrder = ({ id, is_confirm }: Pick<OrderRow, 'id' | 'is_confirm'>) =>
  transaction(() => {
    if (is_confirm) return;
    const isToReceive = 'is_send = 1 AND is_confirm = 0 AND cancel_status <> 1';
    if (!updateIf(id, 'is_confirm = 1, received_at = ?', isToReceive, now()))
      throw new Refusal('该订单还未发货，无法确认收货');
    for (const delivery of deliveriesOf(id)) markDelivery(delivery, 'is_confirm');
    receiveParcels(id);
    completeReceipt(id);
  });

/** The office confirms the receipt for the buyer, and with it any cash on delivery. */
export const confirmForBuyer = (id: number) =>
  transaction(() => {
    const order = findOrder(id)!;
    receiveOrder(order);
    confirmCashOnDelivery(id);
    if (!order.is_confirm) tellReceived(id);
  });

/**
 * Tells a buyer that the shop has confirmed the receipt, and until when they can apply for a refund. `part` names the
 * delivery, if it isn't the whole order: "第2期".
 */
export function tellReceived(id: number, part = '') {
  const last = applyDeadlineOf(id);
  const deadline = last && `。没有收到或有问题，请在${last}前申请售后`;
  notifyBuyer(id, `${part}已由商家确认收货${deadline}`);
}

/**
 * An order counts as received after a while if the buyer doesn't confirm it. This doesn't hold for cash on delivery
 * that wasn't paid: the buyer may have refused the goods.
 */
const AUTO_RECEIVES = 'mall order has come';
onJob(AUTO_RECEIVES, (order) => {
  const { id, is_send, is_confirm, cancel_status, pay_type, is_pay } = findOrder(Number(order))!;
  const isUnpaid = pay_type === 2 && !is_pay;
  if (is_send && !is_confirm && cancel_status !== 1 && !isUnpaid) receiveOrder({ id, is_confirm });
});

/**
 * Marks one of several deliveries as received, and with the last one the whole order. Answers whether the delivery
 * wasn't marked yet.
 */
export const receiveDelivery = (order: OrderRow, number: number) =>
  transaction(() => {
    const all = deliveriesOf(order.id);
    const delivery = all.find((one) => one.number === number);
    if (!delivery?.is_send || order.cancel_status === 1) throw new Refusal('该期商品还未发货，无法确认收货');
    if (delivery.is_confirm) return false;
    receiveParcels(order.id);
    if (markDelivery(delivery, 'is_confirm') || number === all.length) receiveOrder(order);
    return true;
  });

/** Ends an order with several deliveries: those not sent yet are cancelled. */
export const endDeliveries = (id: number) =>
  transaction(() => {
    run('DELETE FROM mall_deliveries WHERE order_id = ? AND is_send = 0', id);
    updateIf(id, 'is_send = 1', `is_send = 0 AND ${ACTIVE_SQL}`);
    emitOrderEvent('sent', id);
    if (deliveriesOf(id).at(-1)!.is_confirm) receiveOrder(findOrder(id)!);
    else scheduleJob(settings.afterSales, AUTO_RECEIVES, id);
  });

/** Finishes an order: from then on nothing can be returned. Waits as long as a refund application is open. */
export const finishOrder = (id: number) =>
  transaction(() => {
    if (row('SELECT 1 FROM mall_refunds WHERE order_id = ? AND ended = 0', id)) return;
    if (updateIf(id, 'is_sale = 1', `is_sale = 0 AND ${SOLD_SQL}`)) emitOrderEvent('finished', id);
  });

const finishesBySale = (id: number) => salesOf(id).some(({ finishesItself: finishes }) => finishes);

/** Whether the after-sales period of an order is over. Never for a sale that finishes its orders itself. */
export function isAfterSalesOver(id: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  const isOver = is_confirm && timeOf(received_at) + settings.afterSales <= Date.now();
  return Boolean(isOver && !finishesBySale(id));
}

/**
 * Until when the buyer can apply for a refund: "2026-12-24 08:05". Empty if it is too late, or if there is no fixed
 * time.
 */
export function applyDeadlineOf(id: number) {
  const { is_confirm, is_pay, is_sale, received_at } = findOrder(id)!;
  if (!is_confirm || !is_pay || is_sale || finishesBySale(id) || isWithout(id, 'returns')) return '';
  if (isAfterSalesOver(id)) return '';
  return minuteText(timeChange(timeOf(received_at) + settings.afterSales));
}

/** Finishes an order if its after-sales period is over, unless its sale does that. */
export function finishInTime(id: number) {
  if (isAfterSalesOver(id)) finishOrder(id);
}
/**
 * Extends the after-sales period of an order by the time from `since` until now, during which it was halted; at least a
 * day is left.
 */
export function extendAfterSales(id: number, since: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  if (!is_confirm) return;
  // The period is counted from `received_at`, so that time is moved on.
  const [now, received] = [Date.now(), timeOf(received_at)];
  const extended = received + now - Math.max(since, received);
  const withADayLeft = now + DAY - settings.afterSales;
  const from = Math.min(Math.max(extended, withADayLeft), now);
  if (updateIf(id, 'received_at = ?', 'is_sale = 0', timeChange(from)))
    scheduleJob(from + settings.afterSales - now, FINISHES, id);
}
/** Begins the after-sales period anew, for a piece that was sent in exchange. */
export function restartAfterSales(id: number) {
  if (updateIf(id, 'received_at = ?', 'is_confirm = 1', now()))
    scheduleJob(settings.afterSales, FINISHES, id);
}
const FINISHES = 'mall order finishes';
onJob(FINISHES, (order) => finishInTime(Number(order)));

/** Stores the buyer's request to cancel a paid order. The caller has checked that they may. */
export const requestCancellation = (id: number, why: CancelRequest) =>
  transaction(() => {
    const sql = 'UPDATE mall_orders SET cancel_status = 2, cancel_data = ?, cancel_asked_at = ? WHERE id = ?';
    run(sql, JSON.stringify(why), now(), id);
    emitOrderEvent('callOff', id);
  });

/**
 * Closes a paid order and refunds it, with the freight and all that the order has taken. Answers what was returned;
 * undefined if the order doesn't meet the condition `from`.
 */
function refundAndClose(id: number, from: string, closed?: CloseReason): Returned | undefined {
  if (!updateIf(id, 'cancel_status = 1', from)) return;
  const order = findOrder(id)!;
  const lines = linesOf(id);
  const points = returnGoodsAndPoints(id, closed);
  for (const line of lines) countSold(line, line.gone - line.num);
  const left = order.total - sumOf(lines, ({ gone_paid }) => gone_paid);
  const { cents, deducted } = refundLines(order, lines, left, `order ${id}`, 1, closed === 'by shop');
  emitOrderEvent('refunded', id);
  return { cents, points, deducted };
}

/** The buyer's reasons for cancelling, with the shop's answer added. */
const withRemark = (id: number, merchant_remark: string) =>
  JSON.stringify({ ...JSON.parse(findOrder(id)!.cancel_data), merchant_remark });
export const saveRemark = (id: number, merchant_remark: string) =>
  run('UPDATE mall_orders SET cancel_data = ? WHERE id = ?', withRemark(id, merchant_remark), id);

/** Tells a buyer that their order was cancelled; without `returned` it wasn't. */
function tellCancelled(id: number, why: string, returned?: Returned) {
  if (!returned) return;
  const { cents, points, deducted } = returned;
  if (cents || points || deducted) notifyBuyerOfReturned(id, why, returned);
  // Nothing was paid, as with cash on delivery. If a deposit was paid, the sale itself tells what becomes of it.
  else if (!paidFor(id)) notifyBuyer(id, why);
}

/** The shop agrees to cancel an order at the buyer's request. */
export const acceptCancellation = (id: number, merchant_remark = '') =>
  transaction(() => {
    tellCancelled(id, '已按您的申请取消', refundAndClose(id, 'cancel_status = 2', 'as asked'));
    if (merchant_remark) saveRemark(id, merchant_remark);
  });

/** The shop cancels an order by itself; nothing of it was sent, or all that was sent came back unpaid. */
export const closeByShop = (
  id: number,
  merchant_remark: string,
  why = `已由商家取消（${merchant_remark}）`,
) =>
  transaction(() => {
    if (!closeOrder(id, why, 'by shop'))
      tellCancelled(id, why, refundAndClose(id, 'cancel_status = 0', 'by shop'));
    saveRemark(id, merchant_remark);
  });

/**
 * Closes and refunds a paid order that can't take effect. Either its group didn't fill, or the mall has ended the sale:
 * then `reasonOfMall` says why.
 *
 * The order may have brought gifts that the buyer has already given to others. If the group didn't fill, the buyer is
 * charged for them: otherwise gifts could be had for nothing by opening groups that nobody joins. If the mall has ended
 * the sale, the buyer isn't.
 */
export const dropOrder = (id: number, reasonOfMall?: string) =>
  transaction(() => {
    const why = reasonOfMall ?? '未成团';
    const closed = reasonOfMall ? 'by shop' : 'dropped';
    const returned = refundAndClose(id, 'waits = 1 AND cancel_status <> 1', closed);
    if (!returned) return;
    saveRemark(id, cancelRemark(why, returned));
    notifyBuyerOfReturned(id, why, returned);
  });

/**
 * Refunds some pieces of a line without an application, each with its share of money and points. Answers what was
 * returned; the caller tells the buyer, once for all lines. `byShop`: the shop refunds them by itself.
 */
export const refundPieces = ({ id, order_id }: LineRow, num: number, byShop = false) =>
  transaction((): Returned => {
    const order = findOrder(order_id)!;
    if (!order.is_pay || order.cancel_status === 1) throw new Refusal('该订单无法退款');
    // An open application already claims the pieces and the money.
    if (activeRefundOf(id)) throw new Refusal('该商品已申请过售后');
    const line = linesOf(order_id).find((one) => one.id === id)!;
    const { paid, gone, gone_paid } = line;
    if (num < 1 || gone + num > line.num) throw new Refusal('商品数量有误');
    const refund = shareOfFirst(line, paid, gone + num) - gone_paid;
    run(
      'UPDATE mall_order_lines SET gone = gone + ?, gone_paid = gone_paid + ? WHERE id = ?',
      num,
      refund,
      id,
    );
    countSold(line, -num);
    const allPoints = pointsTaken(line);
    const points = shareOfFirst(line, allPoints, gone + num) - shareOfFirst(line, allPoints, gone);
    if (points) mallPoints.change(order.account, points, '商城订单退款退回', `order ${order_id}`);
    returnPieces(line, num);
    const part = num / (line.num - gone);
    const { cents, deducted } = refundLines(order, [line], refund, `line ${id} from ${gone}`, part, byShop);
    emitOrderEvent('refunded', order_id);
    // With the last pieces, the freight and the coupon are returned, too.
    const isLast = linesOf(order_id).every((one) => one.gone === one.num);
    const rest = isLast
      ? refundAndClose(order_id, 'is_send = 0 AND cancel_status <> 1', 'dropped')
      : undefined;
    return addReturned([{ cents, points, deducted }, rest]);
  });

/** The shop doesn't send the rest of a partly sent order: that is refunded, and the order counts as completely sent. */
export const cancelRest = (id: number, merchant_remark: string) =>
  transaction(() => {
    const rest = linesToSend(id);
    const names = rest.map((line) => orderedGoods(line).name).join('、');
    const returned = addReturned(rest.map((line) => refundPieces(line, line.num - line.gone, true)));
    if (!rest.length || !updateIf(id, 'is_send = 1', `is_send = 0 AND ${ACTIVE_SQL}`))
      throw new Refusal('商品已发货');
    saveRemark(id, `“${names}”已取消：${merchant_remark}`);
    notifyBuyerOfReturned(id, `已由商家取消（${merchant_remark}）`, returned, names);
    completeSending(id, parcelsIn(id).at(-1)!);
  });

/** Changes the price of an unpaid order's goods and its freight, in cents. */
export const changePrice = (id: number, { goods, freight }: { goods: number; freight: number }) =>
  transaction(() => {
    const { back: discountByShop, total, payment } = findOrder(id)!;
    const lines = linesOf(id);
    const goodsBefore = sumOf(lines, ({ paid }) => paid);
    const changed = [discountByShop + goodsBefore - goods, freight, goods + freight];
    const isUnpaid = `((${UNPAID_SQL}) OR (${UNSENT_CASH_SQL}))`;
    if (parcelsIn(id).length || !updateIf(id, 'back = ?, freight = ?, total = ?', isUnpaid, ...changed))
      throw new Refusal('该订单已支付或已关闭，无法改价');
    if (goods + freight < paidFor(id)) throw new Refusal('价格不能低于已支付的金额');
    // The new price is split over the lines like the old one. If that was 0, it is split by their usual prices.
    const weights = lines.map(({ paid, cost, num }) => (goodsBefore ? paid : cost || num));
    splitByCost(goods, weights).forEach((paid, at) =>
      run('UPDATE mall_order_lines SET paid = ? WHERE id = ?', paid, lines[at]!.id),
    );
    // For cash on delivery the payment exists already.
    const more = goods + freight - total;
    run('UPDATE payments SET amount = amount + ? WHERE id = ?', more, payment);
    run(
      'UPDATE mall_order_money SET cents = cents + ? WHERE order_id = ? AND payment = ?',
      more,
      id,
      payment,
    );
    // The new price may already be covered by a deposit.
    if (!dueOf(findOrder(id)!) && updateIf(id, 'is_pay = 1', UNSENT_CASH_SQL)) emitOrderEvent('paid', id);
  });

/**
 * Ends a request to cancel an order, which then goes on: the buyer has withdrawn it, or the shop refuses for the reason
 * `merchant_remark`.
 */
export const endCancellation = (id: number, merchant_remark = '') =>
  transaction(() => {
    const { waits: isWaitingForSale } = findOrder(id)!;
    const cancelData = merchant_remark ? withRemark(id, merchant_remark) : '{}';
    if (!updateIf(id, 'cancel_status = 0, cancel_data = ?', 'cancel_status = 2', cancelData)) return false;
    if (merchant_remark) notifyBuyer(id, `的取消申请被拒绝（${merchant_remark}），订单继续有效`);
    if (!isWaitingForSale) emitOrderEvent('toSend', id);
    return true;
  });
