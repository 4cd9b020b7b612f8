import { insert, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/**
 * Payments at the counter of a store. Either a buyer pays for an order on picking it up, or a customer pays by a QR
 * code. `clerk` is the clerk who has taken the money; null if the customer has scanned the store's own code. The amount
 * is that of the order.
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
