import { freeDays } from '../goods/bookedDays';
import { shelf } from '../goods/stock';
import { returnCoupon } from '../people/coupon';
import { noteTaken } from './till';
import { deliveriesOf, markDelivery, nextDelivery, receiveBefore } from '../deliveries';
import { noteHandover, whyNotHandOver, type HandedBy } from './handover';
import { onOrder, tell } from '../orderEvents';
import { dueOf, isWithout, payBack, salesOf } from './orderPayment';
import {
  countSold,
  findOrder,
  linesOf,
  orderedGoods,
  paidFor,
  partOf,
  sold,
  sumOf,
  unpaid,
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
import { refundOf } from '../refundRecords';
import { addReturned, remarkOn, tellBuyer, tellHow, type Returned } from './returned';
import { saleOf } from '../sale';
import { Refusal } from '../../base/answer';
import { row, run, transaction, update } from '../../base/database';
import { dueIn, onDue } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { minuteText, timeChange, timeOf } from '@/resources/base/format';
import { shares } from '@/resources/base/shares';
import { DAY } from '@/resources/base/time';
import { isToPay } from '@/resources/mall/orders/order';
import type { CallOff } from '@/resources/mall/orders/refund';

/**
 * The steps of an order, whoever takes them. Each moves its codes once, however often and from wherever it is asked for,
 * and has all that belongs to it in the same transaction.
 */

/** Moves an order on, if it still stands where the step begins. */
const move = (id: number, changes: string, from: string, ...values: (string | number)[]) =>
  run(`UPDATE mall_orders SET ${changes} WHERE id = ? AND ${from}`, ...values, id).changes > 0;

/** Some pieces of a line are free again. */
export const returnPieces = (line: LineRow, num = line.num - line.gone) =>
  num && (saleOf(line.sign).stock ?? shelf).giveBack(line, num);

/**
 * Where it isn't the buyer or the clock that closes an order: its shop does, by itself or as its buyer has asked, or what
 * it has waited for never came. The coupon has lost no time by waiting for that.
 */
type Closed = 'by shop' | 'as asked' | 'dropped';

/** Gives back all that an order has taken besides money; answers the points. */
function returnAll(id: number, closed?: Closed) {
  const { account, integral, created_at, cancel_asked_at } = findOrder(id)!;
  const lines = linesOf(id);
  lines.forEach((line) => returnPieces(line));
  for (const sign of new Set(lines.map(({ sign }) => sign))) saleOf(sign).frees?.(id, closed === 'by shop');
  freeDays(id);
  returnCoupon(id, closed === 'as asked' ? cancel_asked_at : closed && created_at);
  const left = integral - sumOf(lines, (line) => partOf(line, line.points + line.integral, line.gone));
  if (left) mallPoints.change(account, left, '商城订单取消退回', `order ${id}`);
  return left;
}

/** Closes an order that nobody has paid, or wants to pay at the door; answers whether it was open. */
export const closeOrder = (id: number, why = '未付款，已关闭', closed?: Closed) =>
  transaction(() => {
    if (!move(id, 'cancel_status = 1', unpaid)) return false;
    tellBuyer(id, why, { cents: 0, points: returnAll(id, closed) });
    return true;
  });

const CLOSES = 'mall order closes';
export const closeLater = (order: number) => dueIn(settings.orderClose, CLOSES, order);
onDue(CLOSES, (order) => void closeOrder(Number(order)));

const goesOn = 'status = 1 AND waits = 0 AND cancel_status = 0';

/** What is on its way has another number than was said, or another rider. */
export const changeParcel = (id: number, parcel: number, changes: Partial<NewParcel>) =>
  transaction(() => {
    const found = findParcel(parcel);
    if (found?.order_id !== id || found.refund) throw new Refusal('包裹不存在', 404);
    const { send_type, cancel_status } = findOrder(id)!;
    if (found.received || cancel_status) throw new Refusal('商品已签收或正在退款，无法修改');
    if (send_type === 'city' && found.send_type === 1) throw new Refusal('第三方配送的包裹无法修改');
    update('mall_parcels', { ...changes }, 'id = ?', parcel);
  });

/** What was to be picked up can be sent after all: from then on it is an order by post. */
function sendInstead(id: number) {
  const waits = `send_type = 'offline' AND address <> '' AND is_send = 0 AND ${goesOn}`;
  if (move(id, `send_type = 'express', store = NULL`, waits)) tell('toSend', id);
}

/** Sends some lines in one parcel; with the last ones all of the order is sent, or its next delivery. */
export const sendLines = (id: number, lines: number[], parcel: NewParcel) =>
  transaction(() => {
    sendInstead(id);
    const left = linesToSend(id).map((line) => line.id);
    const inside = [...new Set(lines)];
    if (!inside.length || inside.some((line) => !left.includes(line))) throw new Refusal('商品已发货');
    const delivery = nextDelivery(id);
    const isAll = inside.length === left.length;
    if (delivery && !parcelsOfDelivery(delivery.id).length) {
      const at = parcel.sent ?? Date.now();
      receiveBefore(delivery, at);
      receiveParcels(id, null, at);
    }
    const isLast = Number(isAll && (!delivery || markDelivery(delivery, 'is_send')));
    const sent = `is_send = 0 AND send_type IN ('express', 'city') AND ${goesOn}`;
    if (!move(id, 'is_send = ?', sent, isLast)) throw new Refusal('该订单现在无法发货');
    const added = findParcel(addParcel(id, inside, { delivery: delivery?.id, ...parcel }))!;
    if (isLast) allSent(id, added);
  });

/** All of an order is on its way, the last of it in this parcel. */
function allSent(id: number, parcel: ParcelRow) {
  dueIn(arrivalAt(parcel) + settings.afterSales - Date.now(), ARRIVES, id);
  tell('sent', id);
}

const now = () => timeChange(Date.now());

/** What is to be paid at the door, and hasn't left yet. */
const staysOpen = `pay_type = 2 AND is_pay = 0 AND is_send = 0 AND ${goesOn}`;

/** What somebody picks up is paid at the counter, before they get it. Answers whether that was still to be done. */
export const takeAtCounter = (id: number, clerk: number | null = null) =>
  transaction(() => {
    if (!move(id, 'is_pay = 1', `send_type = 'offline' AND ${staysOpen}`)) return false;
    noteTaken(id, findOrder(id)!.store!, clerk);
    tell('paid', id);
    return true;
  });

/** Whoever has brought an order has the cash for it. Before that nothing could be asked back: its time begins now. */
export const takeCash = (id: number) =>
  transaction(() => {
    const isOwed = 'is_pay = 0 AND pay_type = 2 AND is_send = 1 AND cancel_status <> 1';
    if (!move(id, 'is_pay = 1, received_at = iif(is_confirm, ?, received_at)', isOwed, now())) return;
    dueIn(settings.afterSales, findOrder(id)!.is_confirm ? FINISHES : ARRIVES, id);
    tell('paid', id);
  });

function received(id: number) {
  dueIn(settings.afterSales, FINISHES, id);
  tell('received', id);
}

/**
 * Hands over what isn't sent: it is picked up at a store, or nothing but a code. Sent and received are one then, of the
 * order or of its next delivery. `by` is who stands at the counter; the simulated office is nobody, and has the money for
 * it. Answers whether it was still to be done.
 */
export const handOver = (id: number, by?: HandedBy) =>
  transaction(() => {
    const order = findOrder(id)!;
    if (order.send_type && whyNotHandOver(order)) return false;
    if (isToPay(order) && (by || !takeAtCounter(id))) return false;
    const waits = `is_send = 0 AND send_type IN ('offline', '') AND ${goesOn}`;
    const delivery = nextDelivery(id);
    if (delivery) {
      if (!move(id, 'is_send = 0', waits)) return false;
      noteHandover(order, delivery.number, by);
      markDelivery(delivery, 'is_send');
      if (!markDelivery(delivery, 'is_confirm')) return true;
    }
    if (!move(id, 'is_send = 1, is_confirm = 1, received_at = ?', waits, now())) return false;
    if (!delivery) noteHandover(order, 0, by);
    tell('sent', id);
    received(id);
    return true;
  });
onOrder('toSend', ({ id, send_type }) => void (send_type || handOver(id)));

/** The buyer has all of it; whether it has been paid for at the door isn't theirs to say. */
export const receiveOrder = ({ id, is_confirm }: Pick<OrderRow, 'id' | 'is_confirm'>) =>
  transaction(() => {
    if (is_confirm) return;
    const arrives = 'is_send = 1 AND is_confirm = 0 AND cancel_status <> 1';
    if (!move(id, 'is_confirm = 1, received_at = ?', arrives, now()))
      throw new Refusal('该订单还未发货，无法确认收货');
    for (const delivery of deliveriesOf(id)) markDelivery(delivery, 'is_confirm');
    receiveParcels(id);
    received(id);
  });

/** The office says that all of it has come, with what was to be paid at the door. */
export const confirmForBuyer = (id: number) =>
  transaction(() => {
    const order = findOrder(id)!;
    receiveOrder(order);
    takeCash(id);
    if (!order.is_confirm) tellReceived(id);
  });

/** Whoever hasn't said themselves that it has come hears until when they can ask something back. */
export function tellReceived(id: number, what = '') {
  const last = lastToAsk(id);
  const until = last && `。没有收到或有问题，请在${last}前申请售后`;
  tellHow(id, `${what}已由商家确认收货${until}`);
}

/**
 * Not everybody says that something has come: after a while it counts as received. What nobody has paid at the door may be
 * on its way back.
 */
const ARRIVES = 'mall order has come';
onDue(ARRIVES, (order) => {
  const { id, is_send, is_confirm, cancel_status, pay_type, is_pay } = findOrder(Number(order))!;
  const isUnpaid = pay_type === 2 && !is_pay;
  if (is_send && !is_confirm && cancel_status !== 1 && !isUnpaid) receiveOrder({ id, is_confirm });
});

/** One delivery of what comes several times has come; with the last one, all of it. Answers whether that was news. */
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

/** What comes several times ends with what has left so far. */
export const endDeliveries = (id: number) =>
  transaction(() => {
    run('DELETE FROM mall_deliveries WHERE order_id = ? AND is_send = 0', id);
    move(id, 'is_send = 1', `is_send = 0 AND ${goesOn}`);
    tell('sent', id);
    if (deliveriesOf(id).at(-1)!.is_confirm) receiveOrder(findOrder(id)!);
    else dueIn(settings.afterSales, ARRIVES, id);
  });

/** From then on nothing can be given back; as long as that is being talked about, it waits. */
export const finishOrder = (id: number) =>
  transaction(() => {
    if (row('SELECT 1 FROM mall_refunds WHERE order_id = ? AND ended = 0', id)) return;
    if (move(id, 'is_sale = 1', `is_sale = 0 AND ${sold}`)) tell('finished', id);
  });

const finishesBySale = (id: number) => salesOf(id).some(({ finishes }) => finishes);

/** The time after the receipt is over, and no sale says when the order is finished. */
export function isTimeOver(id: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  const isOver = is_confirm && timeOf(received_at) + settings.afterSales <= Date.now();
  return Boolean(isOver && !finishesBySale(id));
}

/**
 * Until when something of an order that has come can be asked back: "2026-12-24 08:05"; empty where nobody can say, or it is
 * too late, though another request keeps the order open.
 */
export function lastToAsk(id: number) {
  const { is_confirm, is_pay, is_sale, received_at } = findOrder(id)!;
  if (!is_confirm || !is_pay || is_sale || finishesBySale(id) || isWithout(id, 'returns')) return '';
  if (isTimeOver(id)) return '';
  return minuteText(timeChange(timeOf(received_at) + settings.afterSales));
}

/** Finishes an order whose time after the receipt is over, unless its sale does that. */
export function finishInTime(id: number) {
  if (isTimeOver(id)) finishOrder(id);
}
/** The time of an order has stood still `since` then, and goes on now: for a day at least. */
export function goOn(id: number, since: number) {
  const { is_confirm, received_at } = findOrder(id)!;
  if (!is_confirm) return;
  const [now, received] = [Date.now(), timeOf(received_at)];
  const later = Math.max(received + now - Math.max(since, received), now + DAY - settings.afterSales);
  const from = Math.min(later, now);
  if (move(id, 'received_at = ?', 'is_sale = 0', timeChange(from)))
    dueIn(from + settings.afterSales - now, FINISHES, id);
}
/** Another piece has come in exchange, and can go back as long as the first one could. */
export function beginAnew(id: number) {
  if (move(id, 'received_at = ?', 'is_confirm = 1', now())) dueIn(settings.afterSales, FINISHES, id);
}
const FINISHES = 'mall order finishes';
onDue(FINISHES, (order) => finishInTime(Number(order)));

/** The buyer, who may, asks for the money of all of it. */
export const askToCallOff = (id: number, why: CallOff) =>
  transaction(() => {
    const asks =
      'UPDATE mall_orders SET cancel_status = 2, cancel_data = ?, cancel_asked_at = ? WHERE id = ?';
    run(asks, JSON.stringify(why), now(), id);
    tell('callOff', id);
  });

/** Closes what was paid: all of that goes back, freight too, and all that the order has taken. Answers what that is, once. */
function undo(id: number, from: string, closed?: Closed): Returned | undefined {
  if (!move(id, 'cancel_status = 1', from)) return;
  const order = findOrder(id)!;
  const lines = linesOf(id);
  const points = returnAll(id, closed);
  for (const line of lines) countSold(line, line.gone - line.num);
  const left = order.total - sumOf(lines, ({ gone_paid }) => gone_paid);
  const { cents, kept } = payBack(order, lines, left, `order ${id}`, 1, closed === 'by shop');
  tell('refunded', id);
  return { cents, points, kept };
}

/** What the buyer reads of the shop's answer, beside what they have said themselves. */
const withRemark = (id: number, merchant_remark: string) =>
  JSON.stringify({ ...JSON.parse(findOrder(id)!.cancel_data), merchant_remark });
export const saveRemark = (id: number, merchant_remark: string) =>
  run('UPDATE mall_orders SET cancel_data = ? WHERE id = ?', withRemark(id, merchant_remark), id);

/**
 * What was to be paid at the door leaves nothing to give back, and its buyer waits for it all the same. Of a deposit its
 * sale tells.
 */
function tellCancelled(id: number, why: string, returned?: Returned) {
  if (!returned) return;
  const { cents, points, kept } = returned;
  if (cents || points || kept) tellBuyer(id, why, returned);
  else if (!paidFor(id)) tellHow(id, why);
}

/** The shop agrees to what the buyer has asked. */
export const callOffOrder = (id: number, merchant_remark = '') =>
  transaction(() => {
    tellCancelled(id, '已按您的申请取消', undo(id, 'cancel_status = 2', 'as asked'));
    if (merchant_remark) saveRemark(id, merchant_remark);
  });

/** The shop closes an order by itself: nobody has got anything of it, or has paid for what came back. */
export const closeByShop = (
  id: number,
  merchant_remark: string,
  why = `已由商家取消（${merchant_remark}）`,
) =>
  transaction(() => {
    if (!closeOrder(id, why, 'by shop')) tellCancelled(id, why, undo(id, 'cancel_status = 0', 'by shop'));
    saveRemark(id, merchant_remark);
  });

/**
 * What a paid order has waited for never came: its group hasn't filled, or the mall has `ended` the sale, for the reason that
 * its buyer reads. Only then they don't pay for gifts that others have by now: else groups that nobody joins would bring
 * gifts for nothing.
 */
export const dropOrder = (id: number, ended?: string) =>
  transaction(() => {
    const why = ended ?? '未成团';
    const returned = undo(id, 'waits = 1 AND cancel_status <> 1', ended ? 'by shop' : 'dropped');
    if (!returned) return;
    saveRemark(id, remarkOn(why, returned));
    tellBuyer(id, why, returned);
  });

/**
 * Some pieces of a paid order go back without anybody's application, each with its share of money and points. Answers what
 * that is: the buyer hears of all lines together. `byShop` where the shop does that by itself.
 */
export const giveBackPieces = ({ id, order_id }: LineRow, num: number, byShop = false) =>
  transaction((): Returned => {
    const order = findOrder(order_id)!;
    if (!order.is_pay || order.cancel_status === 1) throw new Refusal('该订单无法退款');
    // Agreed to or not yet: its pieces and its money are spoken for.
    if (refundOf(id)) throw new Refusal('该商品已申请过售后');
    const line = linesOf(order_id).find((one) => one.id === id)!;
    const { paid, points, integral, gone, gone_paid } = line;
    if (num < 1 || gone + num > line.num) throw new Refusal('商品数量有误');
    const back = partOf(line, paid, gone + num) - gone_paid;
    const came = points + integral;
    run('UPDATE mall_order_lines SET gone = gone + ?, gone_paid = gone_paid + ? WHERE id = ?', num, back, id);
    countSold(line, -num);
    const returned = partOf(line, came, gone + num) - partOf(line, came, gone);
    if (returned) mallPoints.change(order.account, returned, '商城订单退款退回', `order ${order_id}`);
    returnPieces(line, num);
    const part = num / (line.num - gone);
    const { cents, kept } = payBack(order, [line], back, `line ${id} from ${gone}`, part, byShop);
    tell('refunded', order_id);
    // Nothing is left to be sent: the freight and a coupon go back, too.
    const isLast = linesOf(order_id).every((one) => one.gone === one.num);
    const rest = isLast ? undo(order_id, 'is_send = 0 AND cancel_status <> 1', 'dropped') : undefined;
    return addReturned([{ cents, points: returned, kept }, rest]);
  });

/** A paid order has left in part, and its shop doesn't send the rest: that goes back, and what has left is all of it. */
export const cancelRest = (id: number, merchant_remark: string) =>
  transaction(() => {
    const rest = linesToSend(id);
    const names = rest.map((line) => orderedGoods(line).name).join('、');
    const returned = addReturned(rest.map((line) => giveBackPieces(line, line.num - line.gone, true)));
    if (!rest.length || !move(id, 'is_send = 1', `is_send = 0 AND ${goesOn}`))
      throw new Refusal('商品已发货');
    saveRemark(id, `“${names}”已取消：${merchant_remark}`);
    tellBuyer(id, `已由商家取消（${merchant_remark}）`, returned, names);
    allSent(id, parcelsIn(id).at(-1)!);
  });

/** The shop asks another price for the goods of an order, or another freight, as long as nobody has paid; in cents. */
export const changePrice = (id: number, { goods, freight }: { goods: number; freight: number }) =>
  transaction(() => {
    const { back, total, payment } = findOrder(id)!;
    const lines = linesOf(id);
    const now = sumOf(lines, ({ paid }) => paid);
    const changed = [back + now - goods, freight, goods + freight];
    const open = `((${unpaid}) OR (${staysOpen}))`;
    if (parcelsIn(id).length || !move(id, 'back = ?, freight = ?, total = ?', open, ...changed))
      throw new Refusal('该订单已支付或已关闭，无法改价');
    if (goods + freight < paidFor(id)) throw new Refusal('价格不能低于已支付的金额');
    const weights = lines.map(({ paid, cost, num }) => (now ? paid : cost || num));
    shares(goods, weights).forEach((paid, at) =>
      run('UPDATE mall_order_lines SET paid = ? WHERE id = ?', paid, lines[at]!.id),
    );
    // What is asked at the door is written down already.
    const more = goods + freight - total;
    run('UPDATE payments SET amount = amount + ? WHERE id = ?', more, payment);
    run(
      'UPDATE mall_order_money SET cents = cents + ? WHERE order_id = ? AND payment = ?',
      more,
      id,
      payment,
    );
    // Nothing is left to be paid at the door.
    if (!dueOf(findOrder(id)!) && move(id, 'is_pay = 1', staysOpen)) tell('paid', id);
  });

/** The order goes on: the buyer has thought better of it, or the shop refuses and says why. */
export const keepOrder = (id: number, merchant_remark = '') =>
  transaction(() => {
    const { waits } = findOrder(id)!;
    const said = merchant_remark ? withRemark(id, merchant_remark) : '{}';
    if (!move(id, 'cancel_status = 0, cancel_data = ?', 'cancel_status = 2', said)) return false;
    if (merchant_remark) tellHow(id, `的取消申请被拒绝（${merchant_remark}），订单继续有效`);
    if (!waits) tell('toSend', id);
    return true;
  });
