import { deliveriesOf } from './deliveries';
import { findOrder, linesOf, partOf, sumOf, type LineRow } from './orderRecords';
import { saleOf, type Own } from './sale';
import { row, rows, run, table } from '../base/database';
import { settings } from '../base/settings';
import { timeOf } from '@/resources/base/format';
import type { RefundType } from '@/resources/mall/orders/refund';

/** Somebody asks something back for a line of an order. */
export interface RefundRow {
  id: number;
  order_id: number;
  line: number;
  type: RefundType;
  /** 1: asked. 2: agreed to. 3: refused. 4: withdrawn. */
  status: number;
  /** Nothing more follows. */
  ended: 0 | 1;
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  is_refund: 0 | 1;
  goods_status: string;
  cause: string;
  /** What the buyer has asked for, what the office has made of it, and what of that has come back, in cents. */
  asked: number;
  price: number;
  refunded: number;
  /** How many pieces are back with the shop. */
  pieces: number;
  remark: string;
  mobile: string;
  /** Paths as JSON. */
  pic_list: string;
  merchant_remark: string;
  express: string;
  express_no: string;
  merchant_express: string;
  merchant_express_no: string;
  merchant_express_content: string;
  /** The `BackTo` that the office has chosen, as JSON; empty until then. */
  back_to: string;
  asked_at: string;
}

table(
  `CREATE TABLE mall_refunds (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders,
    line INTEGER NOT NULL REFERENCES mall_order_lines, type INTEGER NOT NULL, status INTEGER NOT NULL DEFAULT 1,
    ended INTEGER NOT NULL DEFAULT 0, is_send INTEGER NOT NULL DEFAULT 0, is_confirm INTEGER NOT NULL DEFAULT 0,
    is_refund INTEGER NOT NULL DEFAULT 0, goods_status TEXT NOT NULL, cause TEXT NOT NULL, asked INTEGER NOT NULL, price INTEGER NOT NULL,
    refunded INTEGER NOT NULL DEFAULT 0, pieces INTEGER NOT NULL DEFAULT 0, remark TEXT NOT NULL, mobile TEXT NOT NULL, pic_list TEXT NOT NULL,
    merchant_remark TEXT NOT NULL DEFAULT '', express TEXT NOT NULL DEFAULT '', express_no TEXT NOT NULL DEFAULT '',
    merchant_express TEXT NOT NULL DEFAULT '', merchant_express_no TEXT NOT NULL DEFAULT '',
    merchant_express_content TEXT NOT NULL DEFAULT '', back_to TEXT NOT NULL DEFAULT '', asked_at TEXT NOT NULL
  );
  CREATE INDEX mall_refunds_of ON mall_refunds (order_id);
  CREATE INDEX mall_refunds_since ON mall_refunds (asked_at);
  CREATE UNIQUE INDEX mall_refunds_for ON mall_refunds (line) WHERE ended = 0 OR is_refund = 1;`,
);

/**
 * The application that stands in the way of another one for its line, and of all else that could be done with that. What
 * was withdrawn, refused, or ended with another piece doesn't.
 */
export const refundOf = (line: number) =>
  row<RefundRow>('SELECT * FROM mall_refunds WHERE line = ? AND (ended = 0 OR is_refund = 1)', line);

/** For queries of lines as `sold`: how many pieces aren't back with the shop. */
export const notBack = `(sold.num - sold.gone - (
  SELECT coalesce(sum(pieces), 0) FROM mall_refunds WHERE line = sold.id
))`;
/** The same with their orders: how many the buyer has kept. */
const stayed = `iif(cancel_status = 1, 0, ${notBack})`;
export const hasStayed = `${stayed} > 0`;

/** How many pieces of some goods somebody has ordered and kept; those of a sale with limits of its own count just there. */
export const boughtBy = (account: number, goods: number) =>
  sumOf(
    rows<{ sign: string; num: number }>(
      `SELECT sold.sign, sum(${stayed}) AS num
       FROM mall_order_lines AS sold JOIN mall_orders ON mall_orders.id = order_id
       WHERE goods = ? AND account = ? AND ${hasStayed} GROUP BY sold.sign`,
      goods,
      account,
    ),
    ({ sign, num }) => (saleOf(sign).replaces?.includes('most') ? 0 : num),
  );

/** How many pieces of some goods are sold in a sale, by their kind, and haven't come back; `own` as lines carry it. */
export const heldIn = (sign: string, own: Own, goods: number, account?: number) =>
  new Map(
    rows<{ attr: number; num: number }>(
      `SELECT attr, sum(${stayed}) AS num FROM mall_order_lines AS sold JOIN mall_orders ON mall_orders.id = order_id
       WHERE goods = ? AND sold.sign = ? AND own = ? AND account = coalesce(?, account) AND ${hasStayed}
       GROUP BY attr`,
      goods,
      sign,
      JSON.stringify(own),
      account ?? null,
    ).map(({ attr, num }) => [attr, num]),
  );

/**
 * How many deliveries of what comes several times can go back, and of how many: not those that had come too long before
 * that was asked.
 */
export function returnableOf({ id, order_id }: LineRow) {
  const refund = refundOf(id);
  const all = deliveriesOf(order_id).filter(({ is_delay }) => !is_delay);
  // They keep their dates where the time of the order has stood still.
  const [last, received] = [all.at(-1)?.received_at, findOrder(order_id)!.received_at];
  const stood = last && received ? Math.max(0, timeOf(received) - timeOf(last)) : 0;
  const since = (refund ? timeOf(refund.asked_at) : Date.now()) - settings.afterSales - stood;
  const some = all.filter(({ received_at }) => !received_at || timeOf(received_at) > since);
  return { all: all.length, some: some.length };
}

/** A sent order of which nothing is left with its buyer, goods or price, counts as closed. */
export function closeReturned(order: number) {
  const isBack = (line: LineRow) => {
    const refund = row<RefundRow>('SELECT * FROM mall_refunds WHERE line = ? AND is_refund = 1', line.id);
    const { all, some } = returnableOf(line);
    const isAll = refund?.pieces === line.num - line.gone || refund?.price === line.paid - line.gone_paid;
    return isAll && some === all;
  };
  if (linesOf(order).every((line) => line.gone === line.num || isBack(line)))
    run('UPDATE mall_orders SET returned = 1 WHERE id = ?', order);
}

/** The lines of an order with what is still paid for each, and which part of it that is; none of a closed one. */
export function keptLines(order: number) {
  const { payment, cancel_status } = findOrder(order)!;
  if (!payment || cancel_status === 1) return [];
  const given = rows<{ line: number; price: number }>(
    'SELECT line, price FROM mall_refunds WHERE order_id = ? AND is_refund = 1',
    order,
  );
  return linesOf(order).map((line) => {
    const back = given.find((refund) => refund.line === line.id)?.price;
    const paid = line.paid - line.gone_paid;
    return { line, paid: paid - (back ?? 0), part: back === undefined ? 1 : paid && 1 - back / paid };
  });
}

/** Sums up something of an order's lines, of each as much as is still paid for it. */
export const sumKept = (order: number, of: (line: LineRow) => number) =>
  sumOf(keptLines(order), ({ line, part }) =>
    Math.round((of(line) - partOf(line, of(line), line.gone)) * part),
  );

/** What an order has cost, less what was given back of it, in cents: for queries of orders. */
export const spentOn = `(
  total - (SELECT coalesce(sum(price), 0) FROM mall_refunds WHERE order_id = mall_orders.id AND is_refund = 1)
  - (SELECT sum(gone_paid) FROM mall_order_lines WHERE order_id = mall_orders.id)
)`;

/** What somebody has spent on orders that are over: until then the money can go back, and that paid at a counter after it. */
export const spentBy = (account: number) =>
  row<{ spent: number }>(
    `SELECT coalesce(sum(${spentOn}), 0) AS spent FROM mall_orders
     WHERE account = ? AND is_sale = 1 AND cancel_status <> 1`,
    account,
  )!.spent;
