import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import '../goods/shops';
import { storeOf } from '../goods/store';
import { findOrder, type OrderRow } from '../orderRecords';
import { isAdmin } from '../member';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';

/**
 * The clerks of each store, who hand over orders at its counter. Some users may do that without being listed here: the
 * owner of a shop at all its stores, the mall's admins at the stores of shops without an owner, and captains at their
 * own pickup point, where nobody else may.
 */
table(
  `CREATE TABLE mall_clerks (
    store INTEGER NOT NULL REFERENCES mall_stores, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (store, account)
  );
  CREATE INDEX mall_clerks_of ON mall_clerks (account);`,
  () => {
    // All stores but the captains' pickup points.
    const stores = rows<{ id: number }>('SELECT id FROM mall_stores WHERE captain IS NULL ORDER BY id');
    const clerk = accountByPhone(demo.clerk)!.id;
    // Made-up neighbours, who have no phone number: two for each store.
    const neighbours = rows<{ id: number }>(
      `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id DESC LIMIT ?`,
      2 * stores.length,
    );
    stores.forEach(({ id: store }, index) => {
      // The demo clerk works at the first store.
      if (index === 0) insert('mall_clerks', { store, account: clerk });
      for (const { id: account } of neighbours.slice(2 * index, 2 * index + 2))
        insert('mall_clerks', { store, account });
    });
  },
);

/** The store where a clerk of several stores is working now, as the clerk has chosen. */
table(`CREATE TABLE mall_stands (
  account INTEGER PRIMARY KEY REFERENCES accounts, store INTEGER NOT NULL REFERENCES mall_stores
);`);

/** The ids of the shops that are run by an owner, in SQL. The mall runs all others, also those that it has closed. */
const OWNED_SHOPS_SQL = 'SELECT id FROM mall_shops WHERE owner IS NOT NULL AND shut = 0';

interface ServedStore {
  id: number;
  mch: number;
  name: string;
  /** 1: the clerk has chosen this store as the one where they are working now. */
  isHere: 0 | 1;
}

/**
 * The stores where a user may act as a clerk, without captains' pickup points. First comes the one chosen in
 * `mall_stands`, then those that list the user as a clerk, then those where the user is the shop's owner or an admin.
 */
export const storesServedBy = (user: Pick<AccountRow, 'id'>) =>
  rows<ServedStore>(
    `SELECT mall_stores.id, mch, name, mall_stores.id IS (SELECT store FROM mall_stands WHERE account = ?) AS isHere
     FROM mall_stores
     LEFT JOIN mall_clerks ON store = mall_stores.id AND account = ?
     WHERE captain IS NULL AND (
       account IS NOT NULL OR mch IN (${OWNED_SHOPS_SQL} AND owner = ?) OR (? AND mch NOT IN (${OWNED_SHOPS_SQL}))
     ) ORDER BY isHere DESC, account IS NULL, mall_stores.id`,
    user.id,
    user.id,
    user.id,
    Number(isAdmin(user)),
  );

export const isClerk = (user?: Pick<AccountRow, 'id'>) => Boolean(user && storesServedBy(user).length);

/** Whether a user may hand over orders at a store, as its clerk or captain. */
export const handsOverAt = (user: Pick<AccountRow, 'id'>, store: number | null) =>
  storesServedBy(user).some(({ id }) => id === store) ||
  Boolean(row('SELECT 1 FROM mall_stores WHERE id = ? AND captain = ?', store, user.id));

/** All users who may hand over orders at a store. An office that marks an order as handed over chooses one of them. */
export const clerksAt = (store: number) =>
  // The query finds everybody who could be a clerk there. `handsOverAt` then decides.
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

/** Refuses users who may not hand over orders at a store, before they read anything about its orders. */
export function refuseUnlessClerk(user: Pick<AccountRow, 'id'>, store: number | null) {
  if (handsOverAt(user, store)) return;
  if (!isClerk(user)) throw new Refusal('您不是核销员，不能核销', 403);
  throw new Refusal(`这是${storeOf(store)?.name ?? '其他门店'}的，您没有该门店的核销权限`, 403);
}

/** Finds an order that the user may hand over; refuses all others. */
export function orderServedBy(user: Pick<AccountRow, 'id'>, id: number) {
  const order = findOrder(id);
  if (!order) throw new Refusal('订单不存在', 404);
  refuseUnlessClerk(user, order.store);
  return order;
}

/**
 * Refuses to confirm the payment of an order if its buyer (`account`) is one of the `clerks`: the clerk who has taken
 * the money, or the user who confirms that.
 */
export function refuseOwnOrder({ account }: Pick<OrderRow, 'account'>, ...clerks: number[]) {
  if (clerks.includes(account)) throw new Refusal('不能确认自己订单的收款，请由其他核销员确认', 403);
}
