import { insert, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/**
 * The orders that were paid at the counter of a store. Either a buyer has paid for an order on picking it up, or a
 * customer has paid an amount by a QR code: such a payment is stored as an order, too.
 *
 * `clerk` is the clerk who has taken the money. It is null if the customer has scanned the store's own code, or if the
 * simulated office has taken the money.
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
