import { startOrder } from '../orders/orderPayment';
import { linesOf, type OrderRow } from '../orderRecords';
import { closeOrder, dropOrder } from '../orders/orderSteps';
import { insert, row, rows, run, table } from '../../base/database';
import { dueIn, onDue } from '../../base/due';
import { HOUR } from '@/resources/base/time';
import type { GroupStatus } from '@/resources/mall/plugins/pintuan';

/**
 * The groups and who is in them. A group begins with its first payment, and each later one takes a seat; then it is full,
 * or its time is over, also while the server is off.
 */

/** How some goods are sold to groups. */
export interface GroupTerms {
  goods: number;
  category: number;
  people: number;
  /** How long a group is open. */
  hours: number;
  /** The pieces that groups have bought. */
  sold: number;
  /** When the first group can begin, and after how many days that ends and begins again; 0 for never. */
  starts: number;
  days: number;
}

export interface GroupRow {
  id: number;
  goods: number;
  people: number;
  /** 0: nobody has paid yet. */
  status: 0 | GroupStatus;
  ends: number;
  /** Of neighbours' groups: with how many of them the next one opens. */
  next: number;
}

interface Seat {
  account: number;
  name: string;
  headerimg: string | null;
}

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
export const groupOf = (order: number) =>
  row<GroupRow>(
    `SELECT mall_groups.* FROM mall_groups JOIN mall_group_seats ON in_group = mall_groups.id WHERE order_id = ?`,
    order,
  );

/** Who is in it, with whoever has begun it first. Whoever had two accounts may have two orders, and is one person. */
export const seatsIn = ({ id }: Pick<GroupRow, 'id'>) =>
  rows<Seat>(
    `SELECT account, name, headerimg FROM mall_group_seats JOIN accounts ON accounts.id = account
     WHERE in_group = ? AND taken = 1 GROUP BY account ORDER BY min(mall_group_seats.id)`,
    id,
  );
export const isIn = (group: Pick<GroupRow, 'id'>, account?: number) =>
  seatsIn(group).some((seat) => seat.account === account);

/** Why somebody can't join. */
export function whyNotJoin(group: GroupRow | undefined, account: number) {
  if (!group?.status) return '该团不存在';
  if (isIn(group, account)) return '您已经在这个团里了';
  if (group.status === 2) return '该团已满员，您可以一键开团';
  if (group.status > 2 || group.ends <= Date.now()) return '该团已超过有效时间，您可以一键开团';
}

const ENDS = 'mall group ends';

/** It is open from now on. */
function open({ id, goods }: GroupRow, time = termsOf(goods)!.hours * HOUR) {
  run('UPDATE mall_groups SET status = 1, ends = ? WHERE id = ?', Date.now() + time, id);
  dueIn(time, ENDS, id);
}

/** Neighbours sit down in a group, as many as are wanted. They stand for people, and order nothing. */
export const seatNeighbours = (group: number, wanted: number) =>
  run(
    `INSERT INTO mall_group_seats (in_group, account, taken)
     SELECT ?, id, 1 FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY (id + ?) * 7 % 23, id LIMIT ?`,
    group,
    group,
    wanted,
  );

/** Opens a group of neighbours that lacks people; some of its time is gone. */
export function openNeighbours(goods: number, next: number) {
  const { people, hours } = termsOf(goods)!;
  const id = insert('mall_groups', { goods, people, next });
  seatNeighbours(id, next);
  open(findGroup(id)!, hours * HOUR * (1 - (id % 5) / 8));
}

const ordersIn = ({ id }: GroupRow) =>
  rows<{ id: number }>(
    'SELECT order_id AS id FROM mall_group_seats WHERE in_group = ? AND taken = 1 AND order_id IS NOT NULL',
    id,
  ).map((order) => order.id);

/** Closes the unpaid orders of those who can't have a seat any more: what they hold is free again. */
function closeLate(group: number) {
  for (const { order_id, account } of rows<{ order_id: number; account: number }>(
    'SELECT order_id, account FROM mall_group_seats WHERE in_group = ? AND taken = 0',
    group,
  ))
    if (whyNotJoin(findGroup(group), account)) closeOrder(order_id);
}

/** A group is full, or its time is over; once only. `why` it ends early: then no other follows. */
export function endGroup(group: GroupRow, status: 2 | 3, why?: string) {
  if (!run('UPDATE mall_groups SET status = ? WHERE id = ? AND status = 1', status, group.id).changes) return;
  for (const order of ordersIn(group)) {
    if (status === 2) startOrder(order);
    else dropOrder(order, why);
  }
  closeLate(group.id);
  if (group.next && !why) openNeighbours(group.goods, group.next);
}
onDue(ENDS, (group) => endGroup(findGroup(Number(group))!, 3));

/** How many groups for some goods run now. */
export const groupsFor = (goods: number) =>
  row<{ count: number }>('SELECT count(*) AS count FROM mall_groups WHERE goods = ? AND status = 1', goods)!
    .count;

/** Groups can't have some goods any more: nobody joins theirs, or begins one with what waits for its money. */
export function endGroups(goods: number, why: string) {
  rows<GroupRow>('SELECT * FROM mall_groups WHERE goods = ? AND status = 1', goods).forEach((group) =>
    endGroup(group, 3, why),
  );
  rows<{ order_id: number }>(
    `SELECT order_id FROM mall_group_seats JOIN mall_groups ON mall_groups.id = in_group
     WHERE goods = ? AND status = 0`,
    goods,
  ).forEach(({ order_id }) => closeOrder(order_id));
}

const countSold = (order: number, sign: 1 | -1) => {
  for (const { goods, num } of linesOf(order))
    run('UPDATE mall_group_goods SET sold = sold + ? WHERE goods = ?', sign * num, goods);
};

/** Keeps a place for an order until it is paid: in a group that is there, or at the head of a new one. */
export function wantSeat(
  { id: order_id, account }: Pick<OrderRow, 'id' | 'account'>,
  goods: number,
  group: number,
) {
  const { people } = termsOf(goods)!;
  const in_group = group || insert('mall_groups', { goods, people });
  insert('mall_group_seats', { in_group, account, order_id });
}

/** An order has been paid: it has a seat now. Answers whether the group still lacks people. */
export function takeSeat(order: number) {
  run('UPDATE mall_group_seats SET taken = 1 WHERE order_id = ?', order);
  countSold(order, 1);
  const group = groupOf(order)!;
  if (!group.status) open(group);
  const isOpen = seatsIn(group).length < group.people;
  if (isOpen) closeLate(group.id);
  else endGroup(group, 2);
  return isOpen;
}

/** An order is closed. Who had a seat keeps it: what the others have bought stands. */
export function leaveSeat(order: number) {
  const { id, status } = groupOf(order)!;
  const { account, taken } = row<{ account: number; taken: 0 | 1 }>(
    'SELECT account, taken FROM mall_group_seats WHERE order_id = ?',
    order,
  )!;
  if (taken) return void countSold(order, -1);
  // What came too late still leads to the group.
  if (status > 1 || isIn({ id }, account)) return;
  run('DELETE FROM mall_group_seats WHERE order_id = ?', order);
  run('DELETE FROM mall_groups WHERE id = ? AND status = 0', id);
}
