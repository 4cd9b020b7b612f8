import { insert, row, rows, run, table } from '../base/database';
import { timeChange } from '@/resources/base/format';

/** One of several times that an order comes. What comes once has none: it is the order itself. */
export interface DeliveryRow {
  id: number;
  order_id: number;
  /** Counted from 1. */
  number: number;
  /** When it is to leave: "2026-12-24" */
  day: string;
  /** 1: the buyer has put it off. 4: the shop has missed it. It isn't sent, and one more comes at the end. */
  is_delay: 0 | 1 | 4;
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  /** When it was received or handed over; empty until then. */
  received_at: string;
}

table(`CREATE TABLE mall_deliveries (
  id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, number INTEGER NOT NULL,
  day TEXT NOT NULL, is_delay INTEGER NOT NULL DEFAULT 0, is_send INTEGER NOT NULL DEFAULT 0,
  is_confirm INTEGER NOT NULL DEFAULT 0, received_at TEXT NOT NULL DEFAULT '', UNIQUE (order_id, number)
);`);

/** Plans all of them, also anew. */
export function planDeliveries(order_id: number, days: string[]) {
  run('DELETE FROM mall_deliveries WHERE order_id = ?', order_id);
  days.forEach((day, at) => insert('mall_deliveries', { order_id, number: at + 1, day }));
}

export const deliveriesOf = (order: number) =>
  rows<DeliveryRow>('SELECT * FROM mall_deliveries WHERE order_id = ? ORDER BY number', order);

/** The one that leaves next. */
export const nextDelivery = (order: number) =>
  row<DeliveryRow>(
    'SELECT * FROM mall_deliveries WHERE order_id = ? AND is_send = 0 AND is_delay = 0 ORDER BY number',
    order,
  );

/** A delivery has left, or has come; answers whether it was the last one. */
export function markDelivery({ id, order_id }: DeliveryRow, step: 'is_send' | 'is_confirm') {
  const at = step === 'is_confirm' ? timeChange(Date.now()) : '';
  run(
    `UPDATE mall_deliveries SET ${step} = 1, received_at = ? WHERE id = ? AND ${step} = 0 AND is_delay = 0`,
    at,
    id,
  );
  return !row(`SELECT 1 FROM mall_deliveries WHERE order_id = ? AND ${step} = 0 AND is_delay = 0`, order_id);
}

/** Once the next one leaves, those before count as received, whether or not the buyer has said so. */
export const receiveBefore = ({ order_id, number }: DeliveryRow, at: number) =>
  run(
    `UPDATE mall_deliveries SET is_confirm = 1, received_at = ?
     WHERE order_id = ? AND number < ? AND is_send = 1 AND is_confirm = 0`,
    timeChange(at),
    order_id,
    number,
  );

/** One isn't sent on its day, and one more comes at the end. */
export function putOff({ id, order_id }: DeliveryRow, is_delay: 1 | 4, day: string) {
  run('UPDATE mall_deliveries SET is_delay = ? WHERE id = ?', is_delay, id);
  const { number } = deliveriesOf(order_id).at(-1)!;
  insert('mall_deliveries', { order_id, number: number + 1, day });
}

/** It is sent on its day after all, and the last one isn't needed; nor is one that would be put off to nothing. */
export function putBack({ id, order_id }: DeliveryRow) {
  run('UPDATE mall_deliveries SET is_delay = 0 WHERE id = ?', id);
  const all = deliveriesOf(order_id);
  do run('DELETE FROM mall_deliveries WHERE id = ?', all.pop()!.id);
  while (all.at(-1)!.is_delay);
}
