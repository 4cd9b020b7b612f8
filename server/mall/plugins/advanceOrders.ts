import * as v from 'valibot';
import { goodsOf } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { returnToStock } from '../goods/stock';
import { closeOrder } from '../orders/orderSteps';
import { notifyOfReturned } from '../orders/returned';
import { notify, noticeHtml } from '../../community/notice';
import { local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { refund } from '../../base/payments';
import { id } from '../../base/shapes';
import { centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  CLOSED,
  DEPOSIT_DUE,
  DEPOSIT_PAID,
  FORFEITED,
  REST_DUE,
  type AdvanceState,
} from '@/resources/mall/plugins/advance';

/**
 * The records of pre-sales, and their deadlines. In a pre-sale, a buyer pays a deposit for some goods first: that is a
 * pre-order. Once the round of deposits is over, the buyer pays the rest of the price by an ordinary order.
 *
 * Deadlines that passed while the server was off are handled when it starts.
 */

/** The pre-sale price of one piece, in cents. The buyer pays `deposit` first, which takes `swell` off `price`. */
export interface Terms {
  price: number;
  deposit: number;
  /** Never less than `deposit`. */
  swell: number;
}

/** A period in which buyers can pay deposits for some goods. */
export interface Round {
  id: number;
  goods: number;
  /** In milliseconds since 1970. */
  ends: number;
  /** The next round of these goods ends this many days later; 0: there is none. */
  days: number;
  /** The days for paying the rest, from the end of the round; -1: no limit. */
  pay_limit: number;
}

/** A pre-order, with the prices of the moment when it was made. */
export interface PreorderRow extends Terms {
  id: number;
  no: string;
  account: number;
  round: number;
  attr: number;
  num: number;
  /** The chosen options, in words. */
  kind: string;
  /** See `DEPOSIT_DUE` and the values below it. */
  status: AdvanceState;
  created_at: string;
  /** The payment of the deposit. */
  payment: number | null;
  /** The order for the rest; null until the buyer has placed it. */
  order_id: number | null;
  /** The deadline for the rest, if this pre-order has a later one than its round; in milliseconds since 1970. */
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
export const latestRoundOf = (goods: number) =>
  row<Round>('SELECT * FROM mall_advance_rounds WHERE goods = ? ORDER BY ends DESC LIMIT 1', goods);
/**
 * The pre-sale terms of a kind. If the shop has lowered its usual price below the pre-sale price, the usual price
 * applies. Undefined if the kind isn't in a pre-sale, or costs less than its deposit by now.
 */
export const termsOf = (attr: number) =>
  row<Terms>(
    `SELECT min(kind.price, mall_attrs.price) AS price, deposit, min(swell, mall_attrs.price) AS swell
     FROM mall_advance_kinds AS kind JOIN mall_attrs ON id = attr WHERE attr = ? AND deposit <= mall_attrs.price`,
    attr,
  );
export const findPreorder = (id: number) =>
  row<PreorderRow>('SELECT * FROM mall_advance_orders WHERE id = ?', id);

const roundDeadline = ({ ends, pay_limit }: Round) => (pay_limit < 0 ? Infinity : ends + pay_limit * DAY);
/** The deadline for paying the rest of a pre-order. */
export const restDeadline = ({ round, until }: PreorderRow) => until ?? roundDeadline(findRound(round)!);
export const isLate = (order: PreorderRow) => restDeadline(order) <= Date.now();

/**
 * Sets the status of a pre-order to `to`, if it still is `from`, and if the pre-order meets the SQL condition `where`.
 * Answers whether the status has changed.
 */
export const changeStatus = (order: number, to: AdvanceState, from: AdvanceState, where = 'TRUE') =>
  run(`UPDATE mall_advance_orders SET status = ? WHERE id = ? AND status = ? AND ${where}`, to, order, from)
    .changes > 0;

// The jobs that run at the deadlines.

/** The time for paying the deposit of one pre-order is over. */
const DEPOSIT_DEADLINE = 'advance order closes';
/** A round ends: its deposits can't be paid any more, and the rest is due. */
const ROUND_END = 'deposits end';
/** The time for paying the rest is over, for all pre-orders of a round. */
const REST_DEADLINE = 'rest is late';
/** The same deadline for a single pre-order, for which it was extended. */
const EXTENDED_REST_DEADLINE = 'rest of one order is late';

/** Closes a pre-order whose deposit wasn't paid in time. */
function closeUnpaid({ id, attr, num }: PreorderRow) {
  if (changeStatus(id, CLOSED, DEPOSIT_DUE)) returnToStock(attr, num);
}
onJob(DEPOSIT_DEADLINE, (preorder) => closeUnpaid(findPreorder(Number(preorder))!));
/** Closes a pre-order after `delay` milliseconds, unless its deposit is paid by then. */
export const closeLater = (delay: number, preorder: number) => scheduleJob(delay, DEPOSIT_DEADLINE, preorder);

/** The page with the user's pre-orders. */
const PREORDERS_PAGE = '/plugins/advance/order/order';
const goodsIn = ({ round }: PreorderRow) => goodsOf(findRound(round)!.goods);
const nameOf = (order: PreorderRow) => goodsIn(order).name;

/**
 * Ends a pre-order whose rest can't be paid any more, unless an order for the rest is still open. If the shop has
 * closed, or has cancelled the order for the rest (`cancelledByShop`), the buyer gets the deposit back. Otherwise the
 * buyer has missed the deadline (`missedAt`, the date of the notice about it), and loses the deposit.
 */
export function endPreorder(
  order: PreorderRow,
  { cancelledByShop = false, missedAt = restDeadline(order) } = {},
) {
  const { id, account, attr, num, payment, deposit } = order;
  const { shut, name } = shopOf(goodsIn(order).mch);
  const isRefunded = shut || cancelledByShop;
  if (!changeStatus(id, isRefunded ? CLOSED : FORFEITED, REST_DUE, 'order_id IS NULL')) return;
  returnToStock(attr, num);
  const cents = deposit * num;
  if (isRefunded) {
    refund(payment!, cents, `advance ${id}`);
    const why = shut
      ? `${name}已关闭，您预订的“${nameOf(order)}”无法支付尾款`
      : `商家取消了您预订的“${nameOf(order)}”`;
    notifyOfReturned(account, why, { cents, points: 0 }, PREORDERS_PAGE);
  } else {
    const notice = noticeHtml`您没有在期限内支付“${nameOf(order)}”的尾款，定金${centsText(cents)}元不退。`;
    const noRelation = undefined; // only for notices that are requests
    notify(account, 'system', `${notice}<a href="${PREORDERS_PAGE}">查看详情</a>`, noRelation, missedAt);
  }
}

/** The deadline for the rest as text, "2026-12-24 23:59"; empty if there is none. */
export function deadlineText(order: PreorderRow) {
  const deadline = restDeadline(order);
  return deadline < Infinity ? minuteText(timeChange(deadline)) : '';
}

/**
 * Gives the buyer a day to order the rest again, after the first order for it was cancelled. `actedAt` is when the
 * buyer has placed that order or asked to cancel it. Nothing is extended if that was after the round's deadline for the
 * rest, or if the shop has closed.
 */
export function extendDeadline(order: PreorderRow, actedAt: string): PreorderRow {
  const until = Date.now() + DAY;
  const isInTime = timeOf(actedAt) < roundDeadline(findRound(order.round)!);
  if (!isInTime || until <= restDeadline(order) || shopOf(goodsIn(order).mch).shut) return order;
  run('UPDATE mall_advance_orders SET until = ? WHERE id = ?', until, order.id);
  scheduleJob(DAY, EXTENDED_REST_DEADLINE, order.id);
  return { ...order, until };
}

/**
 * Notifies the buyer that they can pay the rest now, and until when. `why` follows the name of the goods:
 * "可以支付尾款了"
 */
export function notifyRestDue(order: PreorderRow, why: string) {
  const deadline = deadlineText(order);
  const warning = deadline && `，请在${deadline}前付清，过期定金不退`;
  const notice = noticeHtml`您预订的“${nameOf(order)}”${why}${warning}。`;
  notify(order.account, 'system', `${notice}<a href="${PREORDERS_PAGE}">去支付尾款</a>`);
}

/** Starts a round: deposits for its goods can be paid until `ends`. */
export function openRound(round: Omit<Round, 'id'>) {
  scheduleDeadlines(insert('mall_advance_rounds', { ...round }));
}
function scheduleDeadlines(roundId: number) {
  const round = findRound(roundId)!;
  const deadline = roundDeadline(round);
  scheduleJob(round.ends - Date.now(), ROUND_END, roundId);
  if (deadline < Infinity) scheduleJob(deadline - Date.now(), REST_DEADLINE, roundId);
}

/** Ends the deposits for some goods now, as their shop could: `curl -d goods=5 …/local/deposits-end` */
local(
  '/local/deposits-end',
  v.object({ goods: id() }),
  ({ goods }) => {
    const round = latestRoundOf(goods);
    if (!round) throw new Refusal('该商品没有参加预售', 404);
    for (const job of [ROUND_END, REST_DEADLINE]) cancelJob(job, round.id);
    run('UPDATE mall_advance_rounds SET ends = ? WHERE id = ?', Date.now(), round.id);
    scheduleDeadlines(round.id);
  },
  { bare: true },
);

const preordersIn = (round: string, status: AdvanceState) =>
  rows<PreorderRow>(
    'SELECT * FROM mall_advance_orders WHERE round = ? AND status = ?',
    Number(round),
    status,
  );

onJob(ROUND_END, (round) => {
  preordersIn(round, DEPOSIT_DUE).forEach(closeUnpaid);
  // If the server was off until after the deadline for the rest, the buyers aren't asked to pay it.
  for (const order of preordersIn(round, DEPOSIT_PAID))
    if (changeStatus(order.id, REST_DUE, DEPOSIT_PAID) && !isLate(order))
      notifyRestDue(order, '可以支付尾款了');
  const { id: _endedRound, ...next } = findRound(Number(round))!;
  const isRepeated = next.days > 0;
  if (!isRepeated) return;
  // Skip rounds that have ended while the server was off.
  while (next.ends <= Date.now()) next.ends += next.days * DAY;
  openRound(next);
});

function endIfLate(order: PreorderRow) {
  if (!isLate(order)) return;
  // An unpaid order for the rest would keep the pre-order open. Closing it clears the `order_id`.
  if (order.order_id) closeOrder(order.order_id);
  endPreorder(order);
}
onJob(REST_DEADLINE, (round) => preordersIn(round, REST_DUE).forEach(endIfLate));
onJob(EXTENDED_REST_DEADLINE, (preorder) => endIfLate(findPreorder(Number(preorder))!));
