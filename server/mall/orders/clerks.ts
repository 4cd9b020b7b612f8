import '../../community/neighbourSeeds';
import '../goods/shops';
import { storeOf } from '../goods/store';
import { findOrder, type OrderRow } from '../orderRecords';
import { isAdmin } from '../member';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';

/**
 * Who stands at the counter of a store. Besides those who are named here, owners do at the stores of their shop, and the
 * mall's admins at all others. Their rights end at its door. A captain's point has its captain, and nobody else.
 */
table(
  `CREATE TABLE mall_clerks (
    store INTEGER NOT NULL REFERENCES mall_stores, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (store, account)
  );
  CREATE INDEX mall_clerks_of ON mall_clerks (account);`,
  () => {
    const stores = rows<{ id: number }>('SELECT id FROM mall_stores WHERE captain IS NULL ORDER BY id');
    const clerk = accountByPhone(demo.clerk)!.id;
    const neighbours = rows<{ id: number }>(
      'SELECT id FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY id DESC LIMIT ?',
      2 * stores.length,
    );
    stores.forEach(({ id: store }, at) => {
      if (!at) insert('mall_clerks', { store, account: clerk });
      for (const { id: account } of neighbours.slice(2 * at, 2 * at + 2))
        insert('mall_clerks', { store, account });
    });
  },
);

/** Where those stand just now who stand at several stores, as they have said themselves. */
table(`CREATE TABLE mall_stands (
  account INTEGER PRIMARY KEY REFERENCES accounts, store INTEGER NOT NULL REFERENCES mall_stores
);`);

/** The shops that an owner runs; all others are the mall's. */
const owned = 'SELECT id FROM mall_shops WHERE owner IS NOT NULL AND shut = 0';

interface Served {
  id: number;
  mch: number;
  name: string;
  /** 1: they have said that they are there. */
  isHere: 0 | 1;
}

/** The stores where somebody stands at the counter: first where they are, then those for which they were named. */
export const storesServedBy = (user: Pick<AccountRow, 'id'>) =>
  rows<Served>(
    `SELECT mall_stores.id, mch, name, mall_stores.id IS (SELECT store FROM mall_stands WHERE account = ?) AS isHere
     FROM mall_stores
     LEFT JOIN mall_clerks ON store = mall_stores.id AND account = ?
     WHERE captain IS NULL AND (
       account IS NOT NULL OR mch IN (${owned} AND owner = ?) OR (? AND mch NOT IN (${owned}))
     ) ORDER BY isHere DESC, account IS NULL, mall_stores.id`,
    user.id,
    user.id,
    user.id,
    Number(isAdmin(user)),
  );

export const isClerk = (user?: Pick<AccountRow, 'id'>) => Boolean(user && storesServedBy(user).length);

/** Whether somebody can hand over what is picked up at a store. */
export const handsOverAt = (user: Pick<AccountRow, 'id'>, store: number | null) =>
  storesServedBy(user).some(({ id }) => id === store) ||
  Boolean(row('SELECT 1 FROM mall_stores WHERE id = ? AND captain = ?', store, user.id));

/** All who can, for an office that hands over in somebody's name. */
export const clerksAt = (store: number) =>
  rows<AccountRow>(
    `SELECT * FROM accounts WHERE id IN (
       SELECT account FROM mall_clerks WHERE store = ? UNION SELECT captain FROM mall_stores WHERE id = ?
       UNION SELECT owner FROM mall_shops WHERE id = (SELECT mch FROM mall_stores WHERE id = ?)
       UNION SELECT account FROM mall_members WHERE admin = 1
     ) ORDER BY id`,
    store,
    store,
    store,
  ).filter((one) => handsOverAt(one, store));

/** Refuses whoever has nothing to do with a store, before they read anything of what is had there. */
export function refuseStranger(user: Pick<AccountRow, 'id'>, store: number | null) {
  if (handsOverAt(user, store)) return;
  if (!isClerk(user)) throw new Refusal('您不是核销员，不能核销', 403);
  throw new Refusal(`这是${storeOf(store)?.name ?? '其他门店'}的，您没有该门店的核销权限`, 403);
}

/** An order that somebody is to hand over. */
export function orderServedBy(user: Pick<AccountRow, 'id'>, id: number) {
  const order = findOrder(id);
  if (!order) throw new Refusal('订单不存在', 404);
  refuseStranger(user, order.store);
  return order;
}

/** Nobody confirms the money for an order of their own. */
export function refuseOwn({ account }: Pick<OrderRow, 'account'>, ...clerks: number[]) {
  if (clerks.includes(account)) throw new Refusal('不能确认自己订单的收款，请由其他核销员确认', 403);
}
