import { freeDays } from '../goods/booking';
import { returnCoupon } from '../people/coupon';
import { onOrder, tell } from './orderEvents';
import { payBack } from './orderPayment';
import { findOrder, linesOf, type LineRow, type OrderRow } from './orderRecords';
import { addParcel, linesToSend, parcelsIn, receiveParcels, type NewParcel } from './parcel';
import { orderingOf } from '../plugins';
import { Refusal } from '../../base/answer';
import { row, run, transaction } from '../../base/database';
import { dueIn, onDue } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { timeChange, timeOf } from '@/resources/base/format';
import { isWhole, weeklyOf, type SaleOfOrder } from '@/resources/mall/order';
import type { CallOff } from '@/resources/mall/refund';

/**
 * The steps of an order, whoever takes them. Each moves its codes once, however often and from wherever it is asked for,
 * and has all that belongs to it in the same transaction.
 */

/** Moves an order on, if it still stands where the step begins. */
const move = (id: number, changes: string, from: string, ...values: (string | number)[]) =>
  run(`UPDATE mall_orders SET ${changes} WHERE id = ? AND ${from}`, ...values, id).changes > 0;

/** Some pieces are in stock again. What is booked has taken days, and no pieces; sales have pieces of their own. */
export function returnPieces({ order_id, sign, attr, num }: LineRow) {
  if (orderingOf(sign).take) return;
  run(
    `UPDATE mall_attrs SET stock = stock + ?
     WHERE id = ? AND NOT EXISTS (SELECT 1 FROM mall_booked WHERE order_id = ? AND attr = mall_attrs.id)`,
    ...[num, attr, order_id],
  );
}

/** Gives back all that an order has taken besides money. */
function returnAll(id: number) {
  const { account, integral } = findOrder(id)!;
  const lines = linesOf(id);
  for (const sign of new Set(lines.map(({ sign }) => sign))) orderingOf(sign).giveBack?.(id);
  lines.forEach(returnPieces);
  freeDays(id);
  returnCoupon(id);
  if (integral) mallPoints.change(account, integral, '商城订单取消退回', `order ${id}`);
}

/** Closes an order that nobody has paid, or wants to pay at the door; answers whether it was open. */
export const closeOrder = (id: number) =>
  transaction(() => {
    const unpaid = 'status = 0 AND is_pay = 0 AND pay_type <> 2 AND cancel_status = 0';
    if (!move(id, 'cancel_status = 1', unpaid)) return false;
    returnAll(id);
    return true;
  });

const CLOSES = 'mall order closes';
export const closeLater = (order: number) => dueIn(settings.orderClose, CLOSES, order);
onDue(CLOSES, (order) => void closeOrder(Number(order)));

const goesOn = 'status = 1 AND cancel_status = 0';

/** Sends some lines in one parcel; with the last ones all of the order is sent. */
export const sendLines = (id: number, lines: number[], parcel: NewParcel) =>
  transaction(() => {
    const left = linesToSend(id).map((line) => line.id);
    if (!lines.length || lines.some((line) => !left.includes(line))) throw new Refusal('商品已发货');
    const isLast = Number(lines.length === left.length);
    const sent = `is_send = 0 AND send_type IN ('express', 'city') AND ${goesOn}`;
    if (!move(id, 'is_send = ?', sent, isLast)) throw new Refusal('该订单现在无法发货');
    addParcel(id, lines, parcel);
    if (isLast) tell('sent', id);
  });

/** Whoever pays at the door does it now. */
function takeCash(id: number) {
  if (move(id, 'is_pay = 1', 'is_pay = 0 AND pay_type = 2')) tell('paid', id);
}

function received(id: number) {
  takeCash(id);
  dueIn(settings.afterSales, FINISHES, id);
  tell('received', id);
}

const now = () => timeChange(Date.now());

/** Hands over what isn't sent: it is picked up at a store, or nothing but a code. Sent and received are one then. */
export const handOver = (id: number) =>
  transaction(() => {
    const waits = `is_send = 0 AND send_type IN ('offline', '') AND ${goesOn}`;
    if (!move(id, 'is_send = 1, is_confirm = 1, received_at = ?', waits, now())) return false;
    tell('sent', id);
    received(id);
    return true;
  });
onOrder('toSend', ({ id, send_type }) => void (send_type || handOver(id)));

/** The buyer has all of it. */
export const receiveOrder = ({ id, is_confirm }: OrderRow) =>
  transaction(() => {
    if (is_confirm) return;
    const arrives = 'is_send = 1 AND is_confirm = 0 AND cancel_status <> 1';
    if (!move(id, 'is_confirm = 1, received_at = ?', arrives, now()))
      throw new Refusal('该订单还未发货，无法确认收货');
    receiveParcels(id);
    received(id);
  });

/** One delivery of what comes several times has come; with the last one, all of it. */
export const receivePeriod = (order: OrderRow, week: number) =>
  transaction(() => {
    const plugin_data = JSON.parse(order.plugin_data) as SaleOfOrder;
    const weekly = weeklyOf({ sign: order.sign, plugin_data });
    const now = weekly?.now_express;
    if (!now?.is_send || now.week_number !== week || order.cancel_status === 1)
      throw new Refusal('该期商品还未发货，无法确认收货');
    if (now.is_confirm) return;
    now.is_confirm = 1;
    run('UPDATE mall_orders SET plugin_data = ? WHERE id = ?', JSON.stringify(plugin_data), order.id);
    if (week === weekly!.week_number) receiveOrder(order);
  });

const FINISHES = 'mall order finishes';
/** From then on nothing can be given back; as long as that is being talked about, it waits. */
export const finishOrder = (id: number) =>
  transaction(() => {
    const { is_confirm, received_at } = findOrder(id)!;
    const over = is_confirm && timeOf(received_at) + settings.afterSales <= Date.now();
    if (!over || row('SELECT 1 FROM mall_refunds WHERE order_id = ? AND ended = 0', id)) return;
    if (move(id, 'is_sale = 1', 'is_sale = 0')) tell('finished', id);
  });
onDue(FINISHES, (order) => finishOrder(Number(order)));

/** The buyer asks for the money of all of it, as long as nothing has left the shop. */
export const askToCallOff = ({ id }: OrderRow, why: CallOff) =>
  transaction(() => {
    const { status, cancel_status, is_send, sign, plugin_data } = findOrder(id)!;
    if (cancel_status === 2) return;
    if (cancel_status || !status || sign === 'gift') throw new Refusal('该订单无法申请退款');
    const isBegun = sign === 'weekly_buy' && !isWhole({ plugin_data: JSON.parse(plugin_data) });
    if (is_send || isBegun || parcelsIn(id).length) throw new Refusal('商品已发货，请收货后申请售后');
    run('UPDATE mall_orders SET cancel_status = 2, cancel_data = ? WHERE id = ?', JSON.stringify(why), id);
    tell('callOff', id);
  });

/** The shop agrees: all that was paid goes back, freight too, and all that the order has taken. */
export const callOffOrder = (id: number) =>
  transaction(() => {
    if (!move(id, 'cancel_status = 1', 'cancel_status = 2')) return;
    const order = findOrder(id)!;
    returnAll(id);
    for (const { goods, num } of linesOf(id))
      run('UPDATE mall_goods SET sold = max(0, sold - ?) WHERE id = ?', num, goods);
    payBack(order, linesOf(id), order.total, `order ${id}`);
    tell('refunded', id);
  });

/** The order goes on: the buyer has thought better of it, or the shop refuses and says why. */
export const keepOrder = (id: number, merchant_remark = '') =>
  transaction(() => {
    const { cancel_data } = findOrder(id)!;
    const said = merchant_remark ? JSON.stringify({ ...JSON.parse(cancel_data), merchant_remark }) : '{}';
    if (!move(id, 'cancel_status = 0, cancel_data = ?', 'cancel_status = 2', said)) return false;
    tell('toSend', id);
    return true;
  });
