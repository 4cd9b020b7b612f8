import { releaseDays } from '../goods/bookedDays';
import { ordinaryStock } from '../goods/stock';
import { returnCoupon } from '../people/coupon';
import { recordCounterPayment } from './till';
import { deliveriesOf, markDelivery, nextDelivery, receiveEarlierDeliveries } from '../deliveries';
import { noteHandover, whyNotHandOver, type HandedBy } from './handover';
import { onOrder, emitOrderEvent } from '../orderEvents';
import { dueOf, saleForbids, refundLines, salesOf } from './orderPayment';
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
  parcelsOfOrder,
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

/**
 * Changes an order if it meets a condition, and answers whether it did. Both are in SQL; `values` are for the
 * placeholders in `changes`.
 */
const updateIf = (id: number, changes: string, condition: string, ...values: (string | number)[]) =>
  run(`UPDATE mall_orders SET ${changes} WHERE id = ? AND ${condition}`, ...values, id).changes > 0;

/** Returns pieces of a line to the stock; without `num` all that weren't refunded before (`gone`). */
export const returnPieces = (line: LineRow, num = line.num - line.gone) =>
  num && (saleOf(line.sign).stock ?? ordinaryStock).giveBack(line, num);

/**
 * Why an order is closed; undefined if the buyer has cancelled it before paying, or the time to pay has run out. If
 * there is a reason, the order's coupon is valid for longer: by the time since the order was placed, or since the buyer
 * has asked to cancel it.
 */
type CloseReason =
  /** The shop, or the mall, has closed it without a request by the buyer. */
  | 'by shop'
  /** The shop has agreed to the buyer's request to cancel it. */
  | 'as asked'
  /** It could never take effect, for example because its group didn't fill, or all its pieces were refunded before. */
  | 'dropped';

/** Returns the goods, coupon and points that an order has taken; answers the number of points. */
function returnGoodsAndPoints(id: number, closeReason?: CloseReason) {
  const order = findOrder(id)!;
  const { account, created_at, cancel_asked_at } = order;
  const lines = linesOf(id);
  lines.forEach((line) => returnPieces(line));
  const byShop = closeReason === 'by shop';
  // Some sales have reserved more than the pieces, such as a place in a group.
  for (const sign of new Set(lines.map(({ sign }) => sign))) saleOf(sign).release?.(id, byShop);
  releaseDays(id);
  /** The coupon's validity is extended by the time since then. */
  const unusableSince = closeReason === 'as asked' ? cancel_asked_at : closeReason && created_at;
  returnCoupon(id, unusableSince);
  const points = pointsLeftIn(order, lines);
  if (points) mallPoints.change(account, points, '商城订单取消退回', `order ${id}`);
  return points;
}

/**
 * Closes an order that still waits for its payment, and answers whether it did. The buyer is sent the text `why`.
 */
export const closeOrder = (id: number, why = '未付款，已关闭', closeReason?: CloseReason) =>
  transaction(() => {
    if (!updateIf(id, 'cancel_status = 1', UNPAID_SQL)) return false;
    notifyBuyerOfReturned(id, why, { cents: 0, points: returnGoodsAndPoints(id, closeReason) });
    return true;
  });

const CLOSE_JOB = 'mall order closes';
/** Closes an order once the time to pay it has run out. */
export const closeLater = (order: number) => scheduleJob(settings.orderClose, CLOSE_JOB, order);
onJob(CLOSE_JOB, (order) => void closeOrder(Number(order)));

/**
 * Condition in SQL for orders on which the shop can act: they are in effect, don't wait for their sale, and are neither
 * cancelled nor asked to be.
 */
const ACTIVE_SQL = 'status = 1 AND waits = 0 AND cancel_status = 0';

/** Corrects the number or the rider of a parcel that was sent. */
export const changeParcel = (id: number, parcel: number, changes: Partial<NewParcel>) =>
  transaction(() => {
    const found = findParcel(parcel);
    // A parcel with a `refund` belongs to a refund application.
    if (found?.order_id !== id || found.refund) throw new Refusal('包裹不存在', 404);
    const { send_type, cancel_status } = findOrder(id)!;
    if (found.received || cancel_status) throw new Refusal('商品已签收或正在退款，无法修改');
    // A parcel's `send_type` 1 is a delivery company, whose rider has the parcel already.
    if (send_type === 'city' && found.send_type === 1) throw new Refusal('第三方配送的包裹无法修改');
    update('mall_parcels', { ...changes }, 'id = ?', parcel);
  });

/** If the buyer of an order for pickup has named an address, changes it to an order that is sent there. */
function sendInsteadOfPickup(id: number) {
  const unsentPickupSql = `send_type = 'offline' AND address <> '' AND is_send = 0 AND ${ACTIVE_SQL}`;
  if (updateIf(id, `send_type = 'express', store = NULL`, unsentPickupSql)) emitOrderEvent('toSend', id);
}

/**
 * Sends some lines in one parcel. The order counts as sent once all its lines are; if it comes in several deliveries,
 * once the last one is.
 */
export const sendLines = (id: number, lines: number[], parcel: NewParcel) =>
  transaction(() => {
    sendInsteadOfPickup(id);
    // Merchants have no riders: a parcel with a waybill number goes by courier, even if the buyer has chosen a rider.
    if (parcel.express_no)
      updateIf(id, `send_type = 'express'`, `send_type = 'city' AND is_send = 0 AND ${ACTIVE_SQL}`);
    const unsentLines = linesToSend(id).map((line) => line.id);
    const linesInParcel = [...new Set(lines)];
    if (!linesInParcel.length || linesInParcel.some((line) => !unsentLines.includes(line)))
      throw new Refusal('商品已发货');
    const delivery = nextDelivery(id);
    const isAllSent = linesInParcel.length === unsentLines.length;
    // With the first parcel of a delivery, the deliveries before it count as received.
    if (delivery && !parcelsOfDelivery(delivery.id).length) {
      const sentAt = parcel.sent ?? Date.now();
      receiveEarlierDeliveries(delivery, sentAt);
      // `null`: the parcels of the order itself, not those of a refund application.
      receiveParcels(id, null, sentAt);
    }
    // `markDelivery` answers whether all deliveries of the order are marked now.
    const isOrderComplete = isAllSent && (!delivery || markDelivery(delivery, 'is_send'));
    const toSendSql = `is_send = 0 AND send_type IN ('express', 'city') AND ${ACTIVE_SQL}`;
    if (!updateIf(id, 'is_send = ?', toSendSql, Number(isOrderComplete)))
      throw new Refusal('该订单现在无法发货');
    const added = findParcel(addParcel(id, linesInParcel, { delivery: delivery?.id, ...parcel }))!;
    if (isOrderComplete) completeSending(id, added);
  });

/**
 * Tells other modules that an order is completely sent; `parcel` is the last one. If the buyer doesn't confirm the
 * receipt, the order counts as received `settings.afterSales` after the parcel's expected arrival.
 */
function completeSending(id: number, parcel: ParcelRow) {
  scheduleJob(arrivalAt(parcel) + settings.afterSales - Date.now(), RECEIVE_JOB, id);
  emitOrderEvent('sent', id);
}

const nowText = () => timeChange(Date.now());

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
    const owedCashSql = 'is_pay = 0 AND pay_type = 2 AND is_send = 1 AND cancel_status <> 1';
    if (!updateIf(id, 'is_pay = 1, received_at = iif(is_confirm, ?, received_at)', owedCashSql, nowText()))
      return;
    // If the buyer hasn't confirmed the receipt yet, the order first counts as received after this time.
    scheduleJob(settings.afterSales, findOrder(id)!.is_confirm ? FINISH_JOB : RECEIVE_JOB, id);
    emitOrderEvent('paid', id);
  });

/** Tells other modules that an order was received, and begins its after-sales period. */
function completeReceipt(id: number) {
  scheduleJob(settings.afterSales, FINISH_JOB, id);
  emitOrderEvent('received', id);
}

/**
 * Hands over an order at the counter of a store, which marks it as sent and received. If it has several deliveries,
 * only the next one is handed over. An order of codes is handed over as soon as it is paid. `by` is the clerk; without
 * one the simulated office hands the order over. Answers false if that isn't possible, for example because it was done
 * before.
 */
export const handOver = (id: number, by?: HandedBy) =>
  transaction(() => {
    const order = findOrder(id)!;
    if (order.send_type && whyNotHandOver(order)) return false;
    // Clerks confirm the buyer's cash in a step before this one; the simulated office does so here.
    if (isToPayAtCounter(order) && (by || !confirmCounterPayment(id))) return false;
    const toHandOverSql = `is_send = 0 AND send_type IN ('offline', '') AND ${ACTIVE_SQL}`;
    const delivery = nextDelivery(id);
    if (delivery) {
      // This changes nothing: it only checks the condition.
      if (!updateIf(id, 'is_send = 0', toHandOverSql)) return false;
      noteHandover(order, delivery.number, by);
      markDelivery(delivery, 'is_send');
      const isLast = markDelivery(delivery, 'is_confirm');
      if (!isLast) return true;
    }
    if (!updateIf(id, 'is_send = 1, is_confirm = 1, received_at = ?', toHandOverSql, nowText())) return false;
    // 0: not a single delivery, but the whole order.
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
    const toReceiveSql = 'is_send = 1 AND is_confirm = 0 AND cancel_status <> 1';
    if (!updateIf(id, 'is_confirm = 1, received_at = ?', toReceiveSql, nowText()))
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
 * Tells a buyer that the shop has confirmed the receipt, and until when they can apply for a refund. If only one of
 * several deliveries was received, `deliveryName` is its name: "第2期".
 */
export function tellReceived(id: number, deliveryName = '') {
  const deadline = applyDeadlineOf(id);
  const refundHint = deadline && `。没有收到或有问题，请在${deadline}前申请售后`;
  notifyBuyer(id, `${deliveryName}已由商家确认收货${refundHint}`);
}

/**
 * An order counts as received after a while if the buyer doesn't confirm it. This doesn't hold for cash on delivery
 * that wasn't paid: the buyer may have refused the goods.
 */
const RECEIVE_JOB = 'mall order has come';
onJob(RECEIVE_JOB, (order) => {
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
    // The parcels of earlier deliveries are marked already: see `sendLines`.
    receiveParcels(order.id);
    const areAllReceived = markDelivery(delivery, 'is_confirm');
    // A buyer who confirms the last delivery has received the earlier ones, too.
    if (areAllReceived || number === all.length) receiveOrder(order);
    return true;
  });

/**
 * Ends an order of which some deliveries were sent: cancels all others. The caller has refunded these to the buyer.
 */
export const endDeliveries = (id: number) =>
  transaction(() => {
    run('DELETE FROM mall_deliveries WHERE order_id = ? AND is_send = 0', id);
    updateIf(id, 'is_send = 1', `is_send = 0 AND ${ACTIVE_SQL}`);
    emitOrderEvent('sent', id);
    if (deliveriesOf(id).at(-1)!.is_confirm) receiveOrder(findOrder(id)!);
    else scheduleJob(settings.afterSales, RECEIVE_JOB, id);
  });

/** Finishes an order: from then on nothing can be returned. Does nothing as long as a refund application is open. */
export const finishOrder = (id: number) =>
  transaction(() => {
    if (row('SELECT 1 FROM mall_refunds WHERE order_id = ? AND ended = 0', id)) return;
    if (updateIf(id, 'is_sale = 1', `is_sale = 0 AND ${SOLD_SQL}`)) emitOrderEvent('finished', id);
  });

/** Whether the order's sale decides when the order is finished, and not the after-sales period. */
const isFinishedBySale = (id: number) => salesOf(id).some(({ finishesItself }) => finishesItself);

/** Whether the after-sales period of an order is over. Never for a sale that finishes its orders itself. */
export function isAfterSalesOver(id: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  const isOver = is_confirm && timeOf(received_at) + settings.afterSales <= Date.now();
  return Boolean(isOver && !isFinishedBySale(id));
}

/**
 * Until when the buyer can apply for a refund: "2026-12-24 08:05". Empty if it is too late, or if there is no fixed
 * time.
 */
export function applyDeadlineOf(id: number) {
  const { is_confirm, is_pay, is_sale, received_at } = findOrder(id)!;
  if (!is_confirm || !is_pay || is_sale || isFinishedBySale(id) || saleForbids(id, 'returns')) return '';
  if (isAfterSalesOver(id)) return '';
  return minuteText(timeChange(timeOf(received_at) + settings.afterSales));
}

/** Finishes an order if its after-sales period is over, unless its sale does that. */
export function finishIfPeriodIsOver(id: number) {
  if (isAfterSalesOver(id)) finishOrder(id);
}
/**
 * Extends the after-sales period of an order by the time from `since` until now, during which it was halted; at least a
 * day is left.
 */
export function extendAfterSales(id: number, since: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  if (!is_confirm) return;
  // The period is counted from `received_at`, so this time is moved on.
  const [now, received] = [Date.now(), timeOf(received_at)];
  const extended = received + now - Math.max(since, received);
  const withADayLeft = now + DAY - settings.afterSales;
  // If the whole period is set to less than a day, it begins anew now.
  const periodStart = Math.min(Math.max(extended, withADayLeft), now);
  if (updateIf(id, 'received_at = ?', 'is_sale = 0', timeChange(periodStart)))
    scheduleJob(periodStart + settings.afterSales - now, FINISH_JOB, id);
}
/** Begins the after-sales period anew, for a piece that was sent in exchange. */
export function restartAfterSales(id: number) {
  if (updateIf(id, 'received_at = ?', 'is_confirm = 1', nowText()))
    scheduleJob(settings.afterSales, FINISH_JOB, id);
}
const FINISH_JOB = 'mall order finishes';
onJob(FINISH_JOB, (order) => finishIfPeriodIsOver(Number(order)));

/** Stores the buyer's request to cancel a paid order. The caller has checked that they may. */
export const requestCancellation = (id: number, why: CancelRequest) =>
  transaction(() => {
    const sql = 'UPDATE mall_orders SET cancel_status = 2, cancel_data = ?, cancel_asked_at = ? WHERE id = ?';
    run(sql, JSON.stringify(why), nowText(), id);
    emitOrderEvent('callOff', id);
  });

/**
 * Closes a paid order and refunds it with its freight. Also returns the goods, coupon and points that the order has
 * taken. Answers what was returned; undefined if the order doesn't meet the condition in SQL.
 */
function refundAndClose(id: number, condition: string, closeReason?: CloseReason): Returned | undefined {
  if (!updateIf(id, 'cancel_status = 1', condition)) return;
  const order = findOrder(id)!;
  const lines = linesOf(id);
  const points = returnGoodsAndPoints(id, closeReason);
  // Subtracts the pieces that weren't refunded before from the number sold.
  for (const line of lines) countSold(line, line.gone - line.num);
  const unrefunded = order.total - sumOf(lines, ({ gone_paid }) => gone_paid);
  // The share of the lines that is refunded: all.
  const part = 1;
  const byShop = closeReason === 'by shop';
  const { cents, deducted } = refundLines(order, lines, unrefunded, `order ${id}`, part, byShop);
  emitOrderEvent('refunded', id);
  return { cents, points, deducted };
}

/** The buyer's request to cancel an order, with the shop's answer added, as JSON. */
const withRemark = (id: number, merchant_remark: string) =>
  JSON.stringify({ ...JSON.parse(findOrder(id)!.cancel_data), merchant_remark });
/** Stores the shop's remark on a cancelled order, or on its refusal to cancel it. */
export const saveRemark = (id: number, merchant_remark: string) =>
  run('UPDATE mall_orders SET cancel_data = ? WHERE id = ?', withRemark(id, merchant_remark), id);

/** Tells a buyer that their order was cancelled, unless `returned` is missing: then it wasn't. */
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

/** The shop cancels an order without a request by the buyer. The caller has checked that this is still possible. */
export const closeByShop = (
  id: number,
  merchant_remark: string,
  why = `已由商家取消（${merchant_remark}）`,
) =>
  transaction(() => {
    const wasUnpaid = closeOrder(id, why, 'by shop');
    if (!wasUnpaid) tellCancelled(id, why, refundAndClose(id, 'cancel_status = 0', 'by shop'));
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
    const closeReason = reasonOfMall ? 'by shop' : 'dropped';
    const returned = refundAndClose(id, 'waits = 1 AND cancel_status <> 1', closeReason);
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
    // The price of all pieces refunded so far, with these, less what was refunded before: so no cent is lost by
    // rounding.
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
    // The share of the line's remaining pieces that is refunded.
    const part = num / (line.num - gone);
    // Each refund of a line needs a reference of its own, as a repeated one would pay nothing.
    const reference = `line ${id} from ${gone}`;
    const { cents, deducted } = refundLines(order, [line], refund, reference, part, byShop);
    emitOrderEvent('refunded', order_id);
    // If no pieces are left in the order, the freight and the coupon are returned, too.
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
    const byShop = true;
    const returned = addReturned(rest.map((line) => refundPieces(line, line.num - line.gone, byShop)));
    if (!rest.length || !updateIf(id, 'is_send = 1', `is_send = 0 AND ${ACTIVE_SQL}`))
      throw new Refusal('商品已发货');
    saveRemark(id, `“${names}”已取消：${merchant_remark}`);
    notifyBuyerOfReturned(id, `已由商家取消（${merchant_remark}）`, returned, names);
    completeSending(id, parcelsOfOrder(id).at(-1)!);
  });

/** Changes the price of an unpaid order's goods and its freight, in cents. */
export const changePrice = (id: number, { goods, freight }: { goods: number; freight: number }) =>
  transaction(() => {
    const { back: discountByShop, total, payment } = findOrder(id)!;
    const lines = linesOf(id);
    const goodsBefore = sumOf(lines, ({ paid }) => paid);
    const newDiscount = discountByShop + goodsBefore - goods;
    const newTotal = goods + freight;
    const unpaidSql = `((${UNPAID_SQL}) OR (${UNSENT_CASH_SQL}))`;
    const changes = 'back = ?, freight = ?, total = ?';
    if (parcelsOfOrder(id).length || !updateIf(id, changes, unpaidSql, newDiscount, freight, newTotal))
      throw new Refusal('该订单已支付或已关闭，无法改价');
    if (newTotal < paidFor(id)) throw new Refusal('价格不能低于已支付的金额');
    // The new price is split over the lines in proportion to their prices so far (`paid`). If these were all 0, it is
    // split by the prices before discounts (`cost`); a line without one counts by its pieces.
    const weights = lines.map(({ paid, cost, num }) => (goodsBefore ? paid : cost || num));
    splitByCost(goods, weights).forEach((paid, index) =>
      run('UPDATE mall_order_lines SET paid = ? WHERE id = ?', paid, lines[index]!.id),
    );
    // An order with cash on delivery already has a payment over the old sum. All others get theirs (`payment`) once
    // they are paid: a buyer who is just paying the old price is refused (`addPaymentCheck`).
    const increase = newTotal - total;
    run('UPDATE payments SET amount = amount + ? WHERE id = ?', increase, payment);
    run(
      'UPDATE mall_order_money SET cents = cents + ? WHERE order_id = ? AND payment = ?',
      increase,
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
    // During the request the shop couldn't send the order.
    if (!isWaitingForSale) emitOrderEvent('toSend', id);
    return true;
  });
