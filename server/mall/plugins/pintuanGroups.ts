import { startOrder } from '../orders/orderPayment';
import { linesOf, type OrderRow } from '../orderRecords';
import { closeOrder, dropOrder } from '../orders/orderSteps';
import { insert, row, rows, run, table } from '../../base/database';
import { scheduleJob, onJob } from '../../base/due';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { HOUR } from '@/resources/base/time';
import type { GroupStatus } from '@/resources/mall/plugins/pintuan';

/**
 * The groups of group buying (拼团). A group opens when its first order is paid, and each paid order takes a seat in it.
 * Once the group is full, the shop can send its orders. If its time ends before that, they are refunded. Groups whose
 * time ended while the server was off are handled when it starts.
 */

// The `status` of a group. 0: its first order isn't paid yet.
export const OPEN = 1;
export const FULL = 2;
/** The group's time ended before it was full. */
export const FAILED = 3;

/** The terms on which some goods are sold to groups. */
export interface GroupTerms {
  goods: number;
  /** The number of the tab on the page of group buying, from 1. */
  category: number;
  /** The number of buyers that fills a group. */
  people: number;
  /** How long a group is open. */
  hours: number;
  /** The pieces that groups have bought. */
  sold: number;
  /** The first time, in milliseconds since 1970, at which groups can open. */
  starts: number;
  /** The length of a sale in days; the next one follows at once. 0: the sale never ends. */
  days: number;
}

export interface GroupRow {
  id: number;
  goods: number;
  people: number;
  /** 0, `OPEN`, `FULL` or `FAILED`. */
  status: 0 | GroupStatus;
  /** In milliseconds since 1970; 0 until the group opens. */
  ends: number;
  /**
   * For a group that simulated neighbours have opened: the number of neighbours in the next such group, which opens
   * when this one ends. 0 for all others.
   */
  next: number;
}

/** A buyer in a group. */
interface Seat {
  account: number;
  name: string;
  headerimg: string | null;
}

// mall_group_goods has the `GroupTerms`, mall_group_kinds the price of a piece of each kind for groups, in cents. In
// mall_group_seats, `taken` is 0 while the order isn't paid, and `order_id` is null for simulated neighbours.
table(
  `CREATE TABLE mall_group_goods (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, category INTEGER NOT NULL, people INTEGER NOT NULL CHECK (people > 1),
    hours INTEGER NOT NULL, sold INTEGER NOT NULL, starts INTEGER NOT NULL, days INTEGER NOT NULL
  );
  CREATE TABLE mall_group_kinds (attr INTEGER PRIMARY KEY REFERENCES mall_attrs, price INTEGER NOT NULL CHECK (price > 0));
  CREATE TABLE mall_groups (
    id INTEGER PRIMARY KEY AUTOINCREMENT, goods INTEGER NOT NULL REFERENCES mall_group_goods, people INTEGER NOT NULL,
    status INTEGER NOT NULL DEFAULT 0, ends INTEGER NOT NULL DEFAULT 0, next INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_groups_for ON mall_groups (goods, status, ends);
  CREATE TABLE mall_group_seats (
    id INTEGER PRIMARY KEY, in_group INTEGER NOT NULL REFERENCES mall_groups,
    account INTEGER NOT NULL REFERENCES accounts, order_id INTEGER UNIQUE REFERENCES mall_orders,
    taken INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_group_seats_in ON mall_group_seats (in_group, taken);`,
);

export const termsOf = (goods: number) =>
  row<GroupTerms>('SELECT * FROM mall_group_goods WHERE goods = ?', goods);
export const findGroup = (id: number) => row<GroupRow>('SELECT * FROM mall_groups WHERE id = ?', id);
/** The group of an order. */
export const groupOf = (order: number) =>
  row<GroupRow>(
    `SELECT mall_groups.* FROM mall_groups JOIN mall_group_seats ON in_group = mall_groups.id WHERE order_id = ?`,
    order,
  );

/**
 * The buyers in a group, the one who has opened it first. A buyer with two orders, which a merge of accounts can bring,
 * counts once.
 */
export const seatsIn = ({ id }: Pick<GroupRow, 'id'>) =>
  rows<Seat>(
    `SELECT account, name, headerimg FROM mall_group_seats JOIN accounts ON accounts.id = account
     WHERE in_group = ? AND taken = 1 GROUP BY account ORDER BY min(mall_group_seats.id)`,
    id,
  );
export const isIn = (group: Pick<GroupRow, 'id'>, account?: number) =>
  seatsIn(group).some((seat) => seat.account === account);

/** Why an account can't join a group; undefined if it can. */
export function whyNotJoin(group: GroupRow | undefined, account: number) {
  if (!group?.status) return '该团不存在';
  if (isIn(group, account)) return '您已经在这个团里了';
  if (group.status === FULL) return '该团已满员，您可以一键开团';
  if (group.status > FULL || group.ends <= Date.now()) return '该团已超过有效时间，您可以一键开团';
}

const GROUP_ENDS = 'mall group ends';

/** Opens a group for `time` milliseconds. */
function openGroup({ id, goods }: GroupRow, time = termsOf(goods)!.hours * HOUR) {
  run(`UPDATE mall_groups SET status = ${OPEN}, ends = ? WHERE id = ?`, Date.now() + time, id);
  scheduleJob(time, GROUP_ENDS, id);
}

/**
 * Adds `count` simulated neighbours to a group, as buyers without an order. They are accounts without a phone number.
 * The calculation with ids only picks different ones for each group.
 */
export const seatNeighbours = (group: number, count: number) =>
  run(
    `INSERT INTO mall_group_seats (in_group, account, taken)
     SELECT ?, id, 1 FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY (id + ?) * 7 % 23, id LIMIT ?`,
    group,
    group,
    count,
  );

/** Opens a group of `count` simulated neighbours that others can join; part of its time has passed already. */
export function openNeighboursGroup(goods: number, count: number) {
  const { people, hours } = termsOf(goods)!;
  const id = insert('mall_groups', { goods, people, next: count });
  seatNeighbours(id, count);
  openGroup(findGroup(id)!, hours * HOUR * (1 - (id % 5) / 8));
}

/** The paid orders in a group. */
const ordersIn = ({ id }: GroupRow) =>
  rows<{ id: number }>(
    'SELECT order_id AS id FROM mall_group_seats WHERE in_group = ? AND taken = 1 AND order_id IS NOT NULL',
    id,
  ).map((order) => order.id);

/** Closes the unpaid orders that can't join a group any more, which releases their pieces. */
function closeLateOrders(group: number) {
  for (const { order_id, account } of rows<{ order_id: number; account: number }>(
    'SELECT order_id, account FROM mall_group_seats WHERE in_group = ? AND taken = 0',
    group,
  ))
    if (whyNotJoin(findGroup(group), account)) closeOrder(order_id);
}

/**
 * Ends an open group. If it is full, the shop can send its orders; if it has failed, they are refunded. `why` tells the
 * buyers why the sale ends early: then no further group of neighbours follows. Without it they read that the group
 * didn't fill.
 */
export function endGroup(group: GroupRow, status: typeof FULL | typeof FAILED, why?: string) {
  const { changes } = run(
    `UPDATE mall_groups SET status = ? WHERE id = ? AND status = ${OPEN}`,
    status,
    group.id,
  );
  if (!changes) return;
  for (const order of ordersIn(group)) {
    if (status === FULL) startOrder(order);
    else dropOrder(order, why);
  }
  closeLateOrders(group.id);
  if (group.next && !why) openNeighboursGroup(group.goods, group.next);
}
onJob(GROUP_ENDS, (group) => endGroup(findGroup(Number(group))!, FAILED));

/** The number of open groups for some goods. */
export const countOpenGroups = (goods: number) =>
  row<{ count: number }>(
    `SELECT count(*) AS count FROM mall_groups WHERE goods = ? AND status = ${OPEN}`,
    goods,
  )!.count;

/** Ends all groups for goods that have left the sale, and closes the unpaid orders that would have opened one. */
export function endGroups(goods: number, why: string) {
  rows<GroupRow>(`SELECT * FROM mall_groups WHERE goods = ? AND status = ${OPEN}`, goods).forEach((group) =>
    endGroup(group, FAILED, why),
  );
  rows<{ order_id: number }>(
    `SELECT order_id FROM mall_group_seats JOIN mall_groups ON mall_groups.id = in_group
     WHERE goods = ? AND status = 0`,
    goods,
  ).forEach(({ order_id }) => closeOrder(order_id));
}

/** Adds the pieces of an order to the number sold (1), or takes them off (-1). */
const countSold = (order: number, factor: 1 | -1) => {
  for (const { goods, num } of linesOf(order))
    run('UPDATE mall_group_goods SET sold = sold + ? WHERE goods = ?', factor * num, goods);
};

/** Notes the group that an order joins once it is paid: `group`, or a new one if that is 0. */
export function requestSeat(
  { id: order_id, account }: Pick<OrderRow, 'id' | 'account'>,
  goods: number,
  group: number,
) {
  const { people } = termsOf(goods)!;
  const in_group = group || insert('mall_groups', { goods, people });
  insert('mall_group_seats', { in_group, account, order_id });
}

/**
 * Gives a paid order its seat, and ends the group if that fills it. Answers whether the group still lacks buyers. The
 * group hasn't ended before: then the payment would have been refused (`whyNotPay` in pintuan.ts).
 */
export function takeSeat(order: number) {
  run('UPDATE mall_group_seats SET taken = 1 WHERE order_id = ?', order);
  countSold(order, 1);
  const group = groupOf(order)!;
  if (!group.status) openGroup(group);
  const lacksBuyers = seatsIn(group).length < group.people;
  // The buyer may have another unpaid order for this group, and can't join it twice.
  if (lacksBuyers) closeLateOrders(group.id);
  else endGroup(group, FULL);
  return lacksBuyers;
}

/**
 * Is called when an order is closed. The seat of a paid order stays taken, also in a group that is still open: a buyer
 * who cancels doesn't keep the group from filling. An unpaid order loses the seat that it has requested.
 */
export function leaveSeat(order: number) {
  const { id, status } = groupOf(order)!;
  const { account, taken } = row<{ account: number; taken: 0 | 1 }>(
    'SELECT account, taken FROM mall_group_seats WHERE order_id = ?',
    order,
  )!;
  if (taken) return void countSold(order, -1);
  // If the group has ended, or the buyer is in it by another order, the record stays: the order's page links to the
  // group by it.
  if (status > OPEN || isIn({ id }, account)) return;
  run('DELETE FROM mall_group_seats WHERE order_id = ?', order);
  run('DELETE FROM mall_groups WHERE id = ? AND status = 0', id);
}
