import { deliveriesOf, nextDelivery } from '../deliveries';
import { linesOf, orderedGoods, type OrderRow } from '../orderRecords';
import { insert, rows, table } from '../../base/database';
import { dateText, timeChange } from '@/resources/base/format';
import { bookedText } from '@/resources/mall/goods/bookedDays';

/** The clerk who hands an order over, and a note on it. */
export interface HandedBy {
  clerk: number;
  remark?: string;
}

/** A handover of an order, or of one of its deliveries, at the counter of a store. */
interface HandoverRow {
  id: number;
  order_id: number;
  /** The number of the delivery, if the order has several; else 0. */
  number: number;
  /** The store; null if the goods are only codes, which the buyer gets in the app right after the payment. */
  store: number | null;
  /** Null if the simulated office has handed the order over. */
  clerk: number | null;
  /** The clerk's note. */
  remark: string;
  at: string;
}

/** A handover with the names of clerk and store; both are empty if there is none. */
interface NamedHandover extends HandoverRow {
  clerk_name: string;
  store_name: string;
}

table(
  `CREATE TABLE mall_handovers (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, number INTEGER NOT NULL,
    store INTEGER REFERENCES mall_stores, clerk INTEGER REFERENCES accounts, remark TEXT NOT NULL, at TEXT NOT NULL
  );
  CREATE INDEX mall_handovers_of ON mall_handovers (order_id);
  CREATE INDEX mall_handovers_at ON mall_handovers (store, at);`,
);

/** Records a handover; `number` is that of the delivery, or 0 for the whole order. */
export const noteHandover = ({ id, store }: OrderRow, number: number, by?: HandedBy) =>
  insert('mall_handovers', {
    order_id: id,
    number,
    store,
    clerk: by?.clerk ?? null,
    remark: by?.remark ?? '',
    at: timeChange(Date.now()),
  });

/** The handovers of an order, the latest first. */
export const handoversOf = (order: number) =>
  rows<NamedHandover>(
    `SELECT mall_handovers.*, coalesce(accounts.name, '') AS clerk_name, coalesce(mall_stores.name, '') AS store_name
     FROM mall_handovers LEFT JOIN accounts ON accounts.id = clerk LEFT JOIN mall_stores ON mall_stores.id = store
     WHERE order_id = ? ORDER BY mall_handovers.id DESC`,
    order,
  );

/** Why an order can't be handed over now, as a message for the buyer and the clerk; undefined if it can. */
export function whyNotHandOver({ status, waits, send_type, is_send, cancel_status }: OrderRow) {
  const isForPickup = send_type === 'offline';
  if (!isForPickup) return '该订单不在门店提货';
  if (cancel_status === 1) return '订单已关闭';
  if (is_send) return '订单已核销';
  // The buyer asks to cancel the order.
  if (cancel_status) return '订单正在退款';
  // With `waits` 1 the order is paid, even if its `status` is still 0: its sale has to start it first.
  if (!status && !waits) return '订单还没有付款';
  if (waits) return '商品还没有备好，暂时不能提货';
}

/**
 * Why an order, or the delivery `number` that a clerk has chosen, can't be handed over today; undefined if it can. All
 * other reasons are those of `whyNotHandOver`, also that everything was handed over already. Bookings can be used from
 * their first day on. Of several deliveries only the next one can be handed over, from its day on.
 */
export function whyNotToday(order: number, number = nextDelivery(order)?.number) {
  const next = nextDelivery(order);
  // The order comes in one piece, or all its deliveries were sent: then only a booking can be too early.
  if (!next) {
    const [firstDay] = linesOf(order).flatMap(
      // The text begins with the first booked day: "2026-12-24 至 2026-12-27". It is empty for goods without a booking.
      (line) => bookedText(orderedGoods(line).goods_attr.select_date).slice(0, 10) || [],
    );
    return firstDay && firstDay > dateText(new Date()) ? `${firstDay}起可以使用` : undefined;
  }
  const delivery = deliveriesOf(order).find((one) => one.number === number);
  if (delivery?.is_send) return `第${number}期已核销`;
  if (delivery?.id !== next.id) return `现在可以核销的是第${next.number}期`;
  if (next.day > dateText(new Date())) return `第${number}期${next.day}起可以提货`;
}
