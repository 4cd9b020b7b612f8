import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import { storeChoiceOf } from './place';
import { storesServedBy } from '../orders/clerks';
import { codeFor } from '../scene';
import { isAdmin } from '../member';
import { answer, Refusal } from '../../base/answer';
import { insert, row, table } from '../../base/database';
import { text, whole } from '../../base/shapes';
import { shopCode, paymentAmountFault, parseAmount } from '@/resources/mall/counter/counterPay';

/** The code at the counter of a store: customers scan it to pay. It doesn't expire. */
interface ShopCode {
  code: string;
  store: number;
  /** In cents; null if the customer enters the amount. */
  price: number | null;
}

table(`CREATE TABLE mall_shop_codes (
  code TEXT PRIMARY KEY, store INTEGER NOT NULL REFERENCES mall_stores, price INTEGER, UNIQUE (store, price)
);`);

/** A code by its text, with the name of its store, and the shop that the store belongs to. */
export const findShopCode = (code: string) =>
  row<ShopCode & { mch: number; name: string }>(
    'SELECT mall_shop_codes.*, mch, name FROM mall_shop_codes JOIN mall_stores ON id = store WHERE code = ?',
    code,
  );

/** The code of a store for a fixed amount, or for any (`price` null); creates it at the first request. */
export function shopCodeFor(store: number, price: number | null) {
  const known = row<ShopCode>('SELECT * FROM mall_shop_codes WHERE store = ? AND price IS ?', store, price);
  if (known) return known.code;
  const code = randomBytes(8).toString('hex');
  insert('mall_shop_codes', { code, store, price });
  return code;
}

// `is_clerk_enter` 1: the page was opened from the clerks' workspace. 0: from the mall's office.
const codeRequest = v.object({ price: text(20), is_clerk_enter: whole() });
answer(shopCode, codeRequest, ({ asked: { price, is_clerk_enter }, user, root }) => {
  const served = storesServedBy(user);
  // The mall's office only offers the mall's own stores, and only to admins.
  const stores = is_clerk_enter ? served : served.filter(({ mch }) => isAdmin(user) && !mch);
  if (!stores.length) throw new Refusal('您没有收款权限', 403);
  const fault = price && paymentAmountFault(price);
  if (fault) throw new Refusal(fault);
  // `place` has the store where the clerk takes payments now, and the stores that the clerk can choose from.
  const place = storeChoiceOf(stores);
  const { store } = place;
  // A clerk of several stores has to choose one first.
  if (!store) return { place };
  const code = shopCodeFor(store.id, parseAmount(price) || null);
  const file_path = codeFor(root, { path: 'plugins/scan_code/index/index', data: { code } });
  return { place, qr_code: { file_path, name: store.name } };
});
