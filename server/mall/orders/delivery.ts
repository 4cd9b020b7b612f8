import { insert, row, rows, run, table } from '../../base/database';

/** One of several times that an order comes. What comes once has none: it is the order itself. */
export interface DeliveryRow {
  id: number;
  order_id: number;
  /** Counted from 1. */
  number: number;
  /** When it is to leave: "2026-12-24" */
  day: string;
  is_send: 0 | 1;
  is_confirm: 0 | 1;
}

table(`CREATE TABLE mall_deliveries (
  id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, number INTEGER NOT NULL,
  day TEXT NOT NULL, is_send INTEGER NOT NULL DEFAULT 0, is_confirm INTEGER NOT NULL DEFAULT 0,
  UNIQUE (order_id, number)
);`);

export const planDeliveries = (order_id: number, days: string[]) =>
  days.forEach((day, at) => insert('mall_deliveries', { order_id, number: at + 1, day }));

export const deliveriesOf = (order: number) =>
  rows<DeliveryRow>('SELECT * FROM mall_deliveries WHERE order_id = ? ORDER BY number', order);

/** The one that leaves next. */
export const nextDelivery = (order: number) =>
  row<DeliveryRow>('SELECT * FROM mall_deliveries WHERE order_id = ? AND is_send = 0 ORDER BY number', order);

/** A delivery has left, or has come; answers whether it was the last one. */
export function markDelivery({ id, order_id }: DeliveryRow, step: 'is_send' | 'is_confirm') {
  run(`UPDATE mall_deliveries SET ${step} = 1 WHERE id = ?`, id);
  return !row(`SELECT 1 FROM mall_deliveries WHERE order_id = ? AND ${step} = 0`, order_id);
}
