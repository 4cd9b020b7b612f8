import { insert, row, rows, run, table } from '../base/database';
import { timeChange } from '@/resources/base/format';

/** One delivery of an order that comes in several, such as one a week. An order that comes once has no such rows. */
export interface DeliveryRow {
  id: number;
  order_id: number;
  /** Counted from 1. */
  number: number;
  /** The day on which it is sent: "2026-12-24" */
  day: string;
  /**
   * 1: postponed by the buyer or the shop. 4: missed by the shop. In both cases the delivery isn't sent, and another
   * one is added at the end.
   */
  is_delay: 0 | 1 | 4;
  is_send: 0 | 1;
  /** 1: received by the buyer. */
  is_confirm: 0 | 1;
  /** When the delivery was received or handed over; empty until then. */
  received_at: string;
}

table(`CREATE TABLE mall_deliveries (
  id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, number INTEGER NOT NULL,
  day TEXT NOT NULL, is_delay INTEGER NOT NULL DEFAULT 0, is_send INTEGER NOT NULL DEFAULT 0,
  is_confirm INTEGER NOT NULL DEFAULT 0, received_at TEXT NOT NULL DEFAULT '', UNIQUE (order_id, number)
);`);

/** Plans the deliveries of an order, in place of an earlier plan. */
export function planDeliveries(order_id: number, days: string[]) {
  run('DELETE FROM mall_deliveries WHERE order_id = ?', order_id);
  days.forEach((day, index) => insert('mall_deliveries', { order_id, number: index + 1, day }));
}

export const deliveriesOf = (order: number) =>
  rows<DeliveryRow>('SELECT * FROM mall_deliveries WHERE order_id = ? ORDER BY number', order);

/** The next delivery to be sent. */
export const nextDelivery = (order: number) =>
  row<DeliveryRow>(
    'SELECT * FROM mall_deliveries WHERE order_id = ? AND is_send = 0 AND is_delay = 0 ORDER BY number',
    order,
  );

/** Marks a delivery as sent or received. Answers whether all deliveries of its order are marked so now. */
export function markDelivery({ id, order_id }: DeliveryRow, step: 'is_send' | 'is_confirm') {
  // A delivery that is just being sent hasn't been received yet.
  const receivedAt = step === 'is_confirm' ? timeChange(Date.now()) : '';
  run(
    `UPDATE mall_deliveries SET ${step} = 1, received_at = ? WHERE id = ? AND ${step} = 0 AND is_delay = 0`,
    receivedAt,
    id,
  );
  return !row(`SELECT 1 FROM mall_deliveries WHERE order_id = ? AND ${step} = 0 AND is_delay = 0`, order_id);
}

/** Marks all deliveries before this one as received, for buyers who haven't confirmed them. */
export const receiveEarlierDeliveries = ({ order_id, number }: DeliveryRow, receivedAt: number) =>
  run(
    `UPDATE mall_deliveries SET is_confirm = 1, received_at = ?
     WHERE order_id = ? AND number < ? AND is_send = 1 AND is_confirm = 0`,
    timeChange(receivedAt),
    order_id,
    number,
  );

/**
 * Puts a delivery off, and adds another one at the end, on `day`. `is_delay` 1: the buyer or the shop postpones the
 * delivery. 4: the shop has missed it.
 */
export function putOffDelivery({ id, order_id }: DeliveryRow, is_delay: 1 | 4, day: string) {
  run('UPDATE mall_deliveries SET is_delay = ? WHERE id = ?', is_delay, id);
  const { number } = deliveriesOf(order_id).at(-1)!;
  insert('mall_deliveries', { order_id, number: number + 1, day });
}

/** Undoes a postponement: the delivery is sent on its day, and the one that was added at the end is deleted. */
export function undoPutOff({ id, order_id }: DeliveryRow) {
  run('UPDATE mall_deliveries SET is_delay = 0 WHERE id = ?', id);
  const all = deliveriesOf(order_id);
  // Deletes the last delivery. If the one before it was itself postponed, it is deleted as well, and so on: the last
  // delivery of an order is always one that will be sent.
  do run('DELETE FROM mall_deliveries WHERE id = ?', all.pop()!.id);
  while (all.at(-1)!.is_delay);
}
