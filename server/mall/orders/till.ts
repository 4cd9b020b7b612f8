import { insert, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/**
 * Payments at the counter of a store: for an order that is picked up there, by a member's pay code, or by the store's
 * own code, which needs no clerk. The order has the amount.
 */
table(
  `CREATE TABLE mall_taken (
    order_id INTEGER PRIMARY KEY REFERENCES mall_orders, store INTEGER NOT NULL REFERENCES mall_stores,
    clerk INTEGER REFERENCES accounts, at TEXT NOT NULL
  );
  CREATE INDEX mall_taken_at ON mall_taken (store, at);`,
);

export const recordCounterPayment = (order_id: number, store: number, clerk: number | null) =>
  insert('mall_taken', { order_id, store, clerk, at: timeChange(Date.now()) });
