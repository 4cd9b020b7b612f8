import { randomBytes } from 'node:crypto';
import { insert, row, table } from '../../base/database';

/** The codes that hang at counters: whoever scans one pays there. They don't end. */
interface ShopCode {
  code: string;
  store: number;
  /** In cents; null leaves the sum to the customer. */
  price: number | null;
}

table(`CREATE TABLE mall_shop_codes (
  code TEXT PRIMARY KEY, store INTEGER NOT NULL REFERENCES mall_stores, price INTEGER, UNIQUE (store, price)
);`);

export const findShopCode = (code: string) =>
  row<ShopCode & { mch: number; name: string }>(
    'SELECT mall_shop_codes.*, mch, name FROM mall_shop_codes JOIN mall_stores ON id = store WHERE code = ?',
    code,
  );

/** The same store has one code for each sum. */
export function shopCodeFor(store: number, price: number | null) {
  const known = row<ShopCode>('SELECT * FROM mall_shop_codes WHERE store = ? AND price IS ?', store, price);
  if (known) return known.code;
  const code = randomBytes(8).toString('hex');
  insert('mall_shop_codes', { code, store, price });
  return code;
}
