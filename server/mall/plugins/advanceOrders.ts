import * as v from 'valibot';
import { goodsOf } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { putBack } from '../goods/stock';
import { closeOrder } from '../orders/orderSteps';
import { tellReturned } from '../orders/returned';
import { tell, words } from '../../community/notice';
import { local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { cancelDue, dueIn, onDue } from '../../base/due';
import { refund } from '../../base/payments';
import { id } from '../../base/shapes';
import { centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { AdvanceState } from '@/resources/mall/plugins/advance';

/**
 * What is sold in advance and who has ordered it: deposits end, orders close and the rest comes too late by the clock, also
 * while the server is off.
 */

/** What a piece of a kind costs in advance, in cents: the deposit is paid now, and counts for `swell` of the price. */
export interface Terms {
  price: number;
  deposit: number;
  swell: number;
}

/** A time in which deposits are taken for some goods. */
export interface Round {
  id: number;
  goods: number;
  ends: number;
  /** So many days later the next one ends; 0 for the last. */
  days: number;
  /** How many days there are for the rest; -1 for whenever one likes. */
  pay_limit: number;
}

/** Some pieces that somebody has ordered in advance, on the terms of that moment. */
export interface AdvanceRow extends Terms {
  id: number;
  no: string;
  account: number;
  round: number;
  attr: number;
  num: number;
  /** The chosen options, in words. */
  kind: string;
  status: AdvanceState;
  created_at: string;
  /** By which the deposit was paid. */
  payment: number | null;
  /** The order for the rest. */
  order_id: number | null;
  /** Until when the rest can be paid, where that is longer than in its round. */
  until: number | null;
}

table(
  `CREATE TABLE mall_advance_kinds (
    attr INTEGER PRIMARY KEY REFERENCES mall_attrs, price INTEGER NOT NULL, deposit INTEGER NOT NULL,
    swell INTEGER NOT NULL, CHECK (0 < deposit AND deposit <= swell AND swell < price)
  );
  CREATE TABLE mall_advance_rounds (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, ends INTEGER NOT NULL, days INTEGER NOT NULL,
    pay_limit INTEGER NOT NULL
  );
  CREATE INDEX mall_advance_rounds_of ON mall_advance_rounds (goods, ends);
  CREATE TABLE mall_advance_orders (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts,
    round INTEGER NOT NULL REFERENCES mall_advance_rounds, attr INTEGER NOT NULL REFERENCES mall_attrs,
    num INTEGER NOT NULL, kind TEXT NOT NULL, price INTEGER NOT NULL, deposit INTEGER NOT NULL, swell INTEGER NOT NULL,
    status INTEGER NOT NULL, created_at TEXT NOT NULL, payment INTEGER REFERENCES payments,
    order_id INTEGER REFERENCES mall_orders, until INTEGER,
    no TEXT AS ('YS' || replace(substr(created_at, 1, 10), '-', '') || substr('00000' || id, -6))
  );
  CREATE INDEX mall_advance_orders_of ON mall_advance_orders (account);
  CREATE INDEX mall_advance_orders_in ON mall_advance_orders (round, status);
  CREATE INDEX mall_advance_orders_for ON mall_advance_orders (order_id);`,
);

export const findRound = (id: number) => row<Round>('SELECT * FROM mall_advance_rounds WHERE id = ?', id);
export const latestOf = (goods: number) =>
  row<Round>('SELECT * FROM mall_advance_rounds WHERE goods = ? ORDER BY ends DESC LIMIT 1', goods);
/** They follow a lower price of the shop; where the deposit alone is more than that, the kind isn't sold in advance. */
export const termsOf = (attr: number) =>
  row<Terms>(
    `SELECT min(kind.price, mall_attrs.price) AS price, deposit, min(swell, mall_attrs.price) AS swell
     FROM mall_advance_kinds AS kind JOIN mall_attrs ON id = attr WHERE attr = ? AND deposit <= mall_attrs.price`,
    attr,
  );
export const findAdvance = (id: number) =>
  row<AdvanceRow>('SELECT * FROM mall_advance_orders WHERE id = ?', id);

const lastDayIn = ({ ends, pay_limit }: Round) => (pay_limit < 0 ? Infinity : ends + pay_limit * DAY);
/** Until when the rest can be paid. */
export const lastDayOf = ({ round, until }: AdvanceRow) => until ?? lastDayIn(findRound(round)!);
export const isLate = (order: AdvanceRow) => lastDayOf(order) <= Date.now();

/** Moves an order on, if it still stands where the step begins. */
export const move = (order: number, to: AdvanceState, from: AdvanceState, where = 'TRUE') =>
  run(`UPDATE mall_advance_orders SET status = ? WHERE id = ? AND status = ? AND ${where}`, to, order, from)
    .changes > 0;

const CLOSES = 'advance order closes';
const ENDS = 'deposits end';
const LATE = 'rest is late';
const LATER = 'rest of one order is late';

/** Nobody has paid the deposit. */
function close({ id, attr, num }: AdvanceRow) {
  if (move(id, 5, 1)) putBack(attr, num);
}
onDue(CLOSES, (order) => close(findAdvance(Number(order))!));
export const closeIn = (delay: number, order: number) => dueIn(delay, CLOSES, order);

const ORDERS = '/plugins/advance/order/order';
const goodsIn = ({ round }: AdvanceRow) => goodsOf(findRound(round)!.goods);
const nameOf = (order: AdvanceRow) => goodsIn(order).name;

/**
 * Nobody pays the rest any more. The shop keeps the deposit of whoever has let the time pass, unless nobody could pay: the
 * mall has closed it, or it has `calledOff` the order for the rest itself. One may still be under way. A lost deposit is told
 * as of the last day, also by servers that were off then; `at` is for what comes back later.
 */
export function giveUp(order: AdvanceRow, { calledOff = false, at = lastDayOf(order) } = {}) {
  const { id, account, attr, num, payment, deposit } = order;
  const { shut, name } = shopOf(goodsIn(order).mch);
  const isOwed = shut || calledOff;
  if (!move(id, isOwed ? 5 : 9, 3, 'order_id IS NULL')) return;
  putBack(attr, num);
  const cents = deposit * num;
  if (isOwed) {
    refund(payment!, cents, `advance ${id}`);
    const why = shut
      ? `${name}已关闭，您预订的“${nameOf(order)}”无法支付尾款`
      : `商家取消了您预订的“${nameOf(order)}”`;
    tellReturned(account, why, { cents, points: 0 }, ORDERS);
  } else {
    const kept = words`您没有在期限内支付“${nameOf(order)}”的尾款，定金${centsText(cents)}元不退。`;
    tell(account, 'system', `${kept}<a href="${ORDERS}">查看详情</a>`, undefined, at);
  }
}

/** Until when the rest of an order can be paid: "2026-12-24 23:59"; empty without an end. */
export function untilOf(order: AdvanceRow) {
  const last = lastDayOf(order);
  return last < Infinity ? minuteText(timeChange(last)) : '';
}

/**
 * An order for the rest has come to nothing, however late: its person has a day to order it anew. They have done their part
 * in time, by asking to call it off, or by ordering what then came back from the door. What they do after the last day of
 * the round puts nothing off any more, and nobody could pay a shop that the mall has closed.
 */
export function allowDay(order: AdvanceRow, done: string): AdvanceRow {
  const until = Date.now() + DAY;
  const isInTime = timeOf(done) < lastDayIn(findRound(order.round)!);
  if (!isInTime || until <= lastDayOf(order) || shopOf(goodsIn(order).mch).shut) return order;
  run('UPDATE mall_advance_orders SET until = ? WHERE id = ?', until, order.id);
  dueIn(DAY, LATER, order.id);
  return { ...order, until };
}

/** Tells somebody why the rest is theirs to pay now, and until when. */
export function askForRest(order: AdvanceRow, why: string) {
  const last = untilOf(order);
  const until = last && `，请在${last}前付清，过期定金不退`;
  const said = words`您预订的“${nameOf(order)}”${why}${until}。`;
  tell(order.account, 'system', `${said}<a href="${ORDERS}">去支付尾款</a>`);
}

/** Deposits are taken for some goods until then. */
export function openRound(round: Omit<Round, 'id'>) {
  plan(insert('mall_advance_rounds', { ...round }));
}
function plan(id: number) {
  const round = findRound(id)!;
  const last = lastDayIn(round);
  dueIn(round.ends - Date.now(), ENDS, id);
  if (last < Infinity) dueIn(last - Date.now(), LATE, id);
}

/** Stands for a shop that takes no more deposits for some goods: `curl -d goods=5 …/local/deposits-end` */
local(
  '/local/deposits-end',
  v.object({ goods: id() }),
  ({ goods }) => {
    const round = latestOf(goods);
    if (!round) throw new Refusal('该商品没有参加预售', 404);
    for (const kind of [ENDS, LATE]) cancelDue(kind, round.id);
    run('UPDATE mall_advance_rounds SET ends = ? WHERE id = ?', Date.now(), round.id);
    plan(round.id);
  },
  { bare: true },
);

const inRound = (round: string, status: AdvanceState) =>
  rows<AdvanceRow>('SELECT * FROM mall_advance_orders WHERE round = ? AND status = ?', Number(round), status);

onDue(ENDS, (round) => {
  inRound(round, 1).forEach(close);
  // Unless the servers were off until it was too late.
  for (const order of inRound(round, 2))
    if (move(order.id, 3, 2) && !isLate(order)) askForRest(order, '可以支付尾款了');
  const { id: _over, ...next } = findRound(Number(round))!;
  if (!next.days) return;
  // Whoever was away for weeks has missed some.
  while (next.ends <= Date.now()) next.ends += next.days * DAY;
  openRound(next);
});

function endRest(order: AdvanceRow) {
  if (!isLate(order)) return;
  if (order.order_id) closeOrder(order.order_id);
  giveUp(order);
}
onDue(LATE, (round) => inRound(round, 3).forEach(endRest));
onDue(LATER, (order) => endRest(findAdvance(Number(order))!));
