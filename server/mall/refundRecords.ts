import { deliveriesOf } from './deliveries';
import { findOrder, linesOf, shareOfFirst, sumOf, type LineRow } from './orderRecords';
import { saleOf, type SaleData } from './sale';
import { row, rows, run, table } from '../base/database';
import { settings } from '../base/settings';
import { timeOf } from '@/resources/base/format';
import type { RefundType } from '@/resources/mall/orders/refund';

/** A buyer's application for a refund, a return or an exchange, for one line of an order. */
export interface RefundRow {
  id: number;
  order_id: number;
  line: number;
  /** `RETURN`, `EXCHANGE` or `REFUND_ONLY`. */
  type: RefundType;
  /** `PENDING`, `APPROVED`, `REFUSED` or `CLOSED`. */
  status: number;
  /** 1: nothing more happens, as it was refunded, exchanged, refused or closed. */
  ended: 0 | 1;
  /** 1: the buyer has sent the goods back, or doesn't have to send them. */
  is_send: 0 | 1;
  /** 1: the shop has the returned goods. */
  is_confirm: 0 | 1;
  /** 1: the money was refunded. */
  is_refund: 0 | 1;
  /** Only for `REFUND_ONLY`: whether the buyer has got the goods, in words; else empty. */
  goods_status: string;
  /** The buyer's reason. */
  cause: string;
  /** The cents that the buyer has asked for. */
  asked: number;
  /** The cents that the office has approved. */
  price: number;
  /** The cents that were paid back: less than `price` if rewards that the buyer had spent were deducted. */
  refunded: number;
  /** The number of pieces that the shop has back. */
  pieces: number;
  /** The buyer's explanation and phone number, and the paths of photos as JSON. */
  remark: string;
  mobile: string;
  pic_list: string;
  /** The shop's answer. */
  merchant_remark: string;
  /** The parcel by which the buyer sends the goods back: the courier company and its number. */
  express: string;
  express_no: string;
  /** The parcel by which the shop sends other goods in exchange. */
  merchant_express: string;
  merchant_express_no: string;
  merchant_express_content: string;
  /**
   * The address to which the buyer has to send the goods, as JSON (`ReturnAddress`); empty until the office has chosen
   * it.
   */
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
 * The open or refunded application of a line: as long as there is one, the buyer can't apply again for this line, and
 * the shop can't refund single pieces of it. Withdrawn and refused applications don't count, nor completed exchanges.
 */
export const activeRefundOf = (line: number) =>
  row<RefundRow>('SELECT * FROM mall_refunds WHERE line = ? AND (ended = 0 OR is_refund = 1)', line);

/**
 * The number of a line's pieces that the shop doesn't have back; in SQL, for lines under the alias `sold`. `gone`
 * counts pieces that went back without an application.
 */
export const NOT_RETURNED_SQL = `(sold.num - sold.gone - (
  SELECT coalesce(sum(pieces), 0) FROM mall_refunds WHERE line = sold.id
))`;
/**
 * The number of a line's pieces that the buyer has kept; 0 if the order is closed. In SQL, for queries that also have
 * `mall_orders`.
 */
const KEPT_SQL = `iif(cancel_status = 1, 0, ${NOT_RETURNED_SQL})`;
/** Whether the buyer has kept a piece of the line. */
export const IS_KEPT_SQL = `${KEPT_SQL} > 0`;

/**
 * The number of pieces of some goods that a user has ordered and kept. Pieces of a sale with a limit of its own count
 * only for that limit.
 */
export const boughtBy = (account: number, goods: number) =>
  sumOf(
    rows<{ sign: string; num: number }>(
      `SELECT sold.sign, sum(${KEPT_SQL}) AS num
       FROM mall_order_lines AS sold JOIN mall_orders ON mall_orders.id = order_id
       WHERE goods = ? AND account = ? AND ${IS_KEPT_SQL} GROUP BY sold.sign`,
      goods,
      account,
    ),
    // A sale that replaces 'most' has a limit of its own.
    ({ sign, num }) => (saleOf(sign).replaces?.includes('most') ? 0 : num),
  );

/**
 * The number of pieces of some goods that were sold in a sale and not returned, by their kind; with an `account`, only
 * those of this buyer. `own` is the sale's data on their lines.
 */
export const soldInSale = (sign: string, own: SaleData, goods: number, account?: number) =>
  new Map(
    rows<{ attr: number; num: number }>(
      `SELECT attr, sum(${KEPT_SQL}) AS num FROM mall_order_lines AS sold JOIN mall_orders ON mall_orders.id = order_id
       WHERE goods = ? AND sold.sign = ? AND own = ? AND account = coalesce(?, account) AND ${IS_KEPT_SQL}
       GROUP BY attr`,
      goods,
      sign,
      JSON.stringify(own),
      account ?? null,
    ).map(({ attr, num }) => [attr, num]),
  );

/**
 * For an order with several deliveries: how many there are (`all`), and how many can be returned (`returnable`); both
 * are 0 for other orders. A delivery can be returned if the buyer applies within its after-sales period, which begins
 * when it is received.
 */
export function returnableDeliveries({ id, order_id }: LineRow) {
  const refund = activeRefundOf(id);
  // Postponed deliveries (`is_delay`) don't count, as others were added in their place.
  const all = deliveriesOf(order_id).filter(({ is_delay }) => !is_delay);
  // An earlier application may have halted the after-sales period. To extend the period by that time, the `received_at`
  // of the order was moved on, but not that of its last delivery: so the difference is how long the period was halted.
  const [last, received] = [all.at(-1)?.received_at, findOrder(order_id)!.received_at];
  const haltedMs = last && received ? Math.max(0, timeOf(received) - timeOf(last)) : 0;
  const appliedAt = refund ? timeOf(refund.asked_at) : Date.now();
  const returnable = all.filter(
    ({ received_at }) => !received_at || timeOf(received_at) > appliedAt - settings.afterSales - haltedMs,
  );
  return { all: all.length, returnable: returnable.length };
}

/** Marks a sent order as returned if, for each line, the shop has all pieces back or the buyer all the money. */
export function closeReturned(order: number) {
  // `gone` counts the pieces that went back without an application, `gone_paid` the cents refunded for them.
  const isReturned = (line: LineRow) => {
    const refund = row<RefundRow>('SELECT * FROM mall_refunds WHERE line = ? AND is_refund = 1', line.id);
    const { all, returnable } = returnableDeliveries(line);
    const hasAllBack =
      refund?.pieces === line.num - line.gone || refund?.price === line.paid - line.gone_paid;
    // If some deliveries were too old to be returned, the buyer keeps them: then the line isn't returned.
    return hasAllBack && returnable === all;
  };
  if (linesOf(order).every((line) => line.gone === line.num || isReturned(line)))
    run('UPDATE mall_orders SET returned = 1 WHERE id = ?', order);
}

/**
 * The lines of a paid order, each with the cents that aren't refunded (`paid`), and the share of the price that these
 * are (`part`, 1 if nothing was refunded). Empty for an unpaid or a closed order.
 */
export function keptLines(order: number) {
  const { payment, cancel_status } = findOrder(order)!;
  if (!payment || cancel_status === 1) return [];
  const refunds = rows<{ line: number; price: number }>(
    'SELECT line, price FROM mall_refunds WHERE order_id = ? AND is_refund = 1',
    order,
  );
  return linesOf(order).map((line) => {
    const refunded = refunds.find((refund) => refund.line === line.id)?.price;
    // Without the pieces that went back without an application.
    const paidBeforeRefund = line.paid - line.gone_paid;
    return {
      line,
      paid: paidBeforeRefund - (refunded ?? 0),
      // Nothing is kept of a refunded line that was free of charge (0).
      part: refunded === undefined ? 1 : paidBeforeRefund && 1 - refunded / paidBeforeRefund,
    };
  });
}

/**
 * Adds up a value of an order's lines, such as the discount by a coupon. Of each line it only counts the share that
 * isn't refunded.
 */
export const sumKept = (order: number, valueOf: (line: LineRow) => number) =>
  sumOf(keptLines(order), ({ line, part }) => {
    const valueOfReturnedPieces = shareOfFirst(line, valueOf(line), line.gone);
    return Math.round((valueOf(line) - valueOfReturnedPieces) * part);
  });

/**
 * Cents that an order has cost less its refunds; in SQL, for queries of `mall_orders`. It subtracts the approved
 * `price`, also if less was paid back: the difference was for rewards that the buyer had spent, not for the goods.
 */
export const SPENT_SQL = `(
  total - (SELECT coalesce(sum(price), 0) FROM mall_refunds WHERE order_id = mall_orders.id AND is_refund = 1)
  - (SELECT sum(gone_paid) FROM mall_order_lines WHERE order_id = mall_orders.id)
)`;

/**
 * Cents that a user has spent on orders whose after-sales period is over. Refunds made after that, as at a counter, are
 * deducted.
 */
export const spentBy = (account: number) =>
  row<{ spent: number }>(
    `SELECT coalesce(sum(${SPENT_SQL}), 0) AS spent FROM mall_orders
     WHERE account = ? AND is_sale = 1 AND cancel_status <> 1`,
    account,
  )!.spent;
