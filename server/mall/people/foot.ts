import * as v from 'valibot';
import { findGoods, shownGoods } from '../goods/goods';
import { SOLD_SQL, sumOf } from '../orderRecords';
import { SPENT_SQL } from '../refundRecords';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer } from '../../base/answer';
import { row, rows, run, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, sizedPaging, text } from '../../base/shapes';
import { centsText, dateText, dayName } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  footprints,
  removeFootprint,
  shoppingSummary,
  type ShoppingSummary,
} from '@/resources/mall/people/foot';
import type { Sign } from '@/resources/mall/sale';

/**
 * Footprints: the goods pages that users have opened. There is one row for each user, day, goods and sale (`sign`);
 * `at` is the latest time, in milliseconds since 1970.
 */
table(
  `CREATE TABLE mall_footprints (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods,
    sign TEXT NOT NULL, day TEXT NOT NULL, at INTEGER NOT NULL,
    UNIQUE (account, day, goods, sign)
  );
  CREATE TRIGGER mall_footprints_gone AFTER UPDATE OF gone ON mall_goods WHEN new.gone
  BEGIN DELETE FROM mall_footprints WHERE goods = new.id; END;`,
  () => {
    // The demo resident's last two months: up to seven goods pages on two days of three.
    const { id } = accountByPhone(demo.resident)!;
    const goodsOnShelf = findGoods('onShelf = 1 ORDER BY id');
    for (let daysAgo = 60; daysAgo > 0; daysAgo--) {
      const pagesOpened = daysAgo % 3 && 1 + ((daysAgo * 5) % 7);
      for (let index = 0; index < pagesOpened; index++) {
        const goods = goodsOnShelf[(daysAgo * 11 + index * 17) % goodsOnShelf.length]!.id;
        leaveFootprint({ id }, goods, '', Date.now() - daysAgo * DAY + index);
      }
    }
  },
);

export const countFootprints = (account: number) =>
  row<{ count: number }>('SELECT count(*) AS count FROM mall_footprints WHERE account = ?', account)!.count;

/** Notes that a user opens the page of some goods in the sale `sign`; empty for their ordinary page. */
export function leaveFootprint(
  { id: account }: Pick<AccountRow, 'id'>,
  goods: number,
  sign: Sign | '',
  at = Date.now(),
) {
  run(
    `INSERT INTO mall_footprints (account, goods, sign, day, at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET at = excluded.at`,
    account,
    goods,
    sign,
    dateText(new Date(at)),
    at,
  );
}

/** A page of goods that a user has opened. */
interface Footprint {
  /** "2026-12-24" */
  day: string;
  goods: number;
  sign: Sign | '';
}

/** A day in a request: "2026-12-24" */
const day = text(10);

answer(footprints, v.object({ start: day, end: day, ...sizedPaging }), ({ asked, user }) => {
  const { start, end, page, size } = asked;
  const inPeriod = 'FROM mall_footprints WHERE account = ? AND day BETWEEN ? AND ?';
  const { list, pagination } = mallPageOfRows<{ day: string }>(
    { page, size },
    `SELECT DISTINCT day ${inPeriod} ORDER BY day DESC`,
    user.id,
    start,
    // Without a last day: later than any.
    end || '9999',
  );
  const days = list.map(({ day }) => day);

  // The values of `inPeriod` for the days on this page of the list, which begins with the latest day.
  const daysOnPage = [user.id, days.at(-1) ?? '', days[0] ?? ''] as const;
  const opened = rows<Footprint>(`SELECT day, goods, sign ${inPeriod} ORDER BY at DESC`, ...daysOnPage);
  const found = findGoods(`id IN (SELECT goods ${inPeriod})`, ...daysOnPage);
  // The price depends on the sale, so the goods are looked up by their sale, then by their id.
  const goodsBySale = new Map(
    [...new Set(opened.map(({ sign }) => sign))].map((sign) => [
      sign,
      new Map(shownGoods(found, user, sign).map((one) => [one.id, one])),
    ]),
  );
  return {
    list: days.map((listedDay) => ({
      id: listedDay,
      date: dayName(listedDay),
      goods: opened
        .filter(({ day }) => day === listedDay)
        .map(({ sign, goods }) => goodsBySale.get(sign)!.get(goods)!),
    })),
    pagination,
  };
});

answer(removeFootprint, v.object({ date: day, goods_id: id(), sign: text() }), ({ asked, user }) => {
  run(
    'DELETE FROM mall_footprints WHERE account = ? AND day = ? AND goods = ? AND sign = ?',
    user.id,
    asked.date,
    asked.goods_id,
    asked.sign,
  );
});

/** An order in the summary of a user's purchases. */
interface SpentOrder {
  /** The id of the payment; orders of several shops can be paid together. */
  payment: number;
  /** The cents that were paid and not refunded. */
  paid: number;
  /** The number of pieces that weren't returned. */
  pieces: number;
  /** The discounts by a coupon and for members, in cents. */
  coupon: number;
  member: number;
}
/**
 * All sold orders as `SpentOrder`s, in SQL. Leaves out pieces that went back: without a refund application (`gone`), or
 * by one (`refund.pieces`). Lines whose whole price was refunded count no pieces, even if the buyer has kept the goods.
 * A line has one refunded application at most.
 */
const SPENT_ORDERS = `
  SELECT account, payment, coupon, member, ${SPENT_SQL} AS paid,
    (SELECT coalesce(sum(num - gone - coalesce(refund.pieces, 0)), 0)
      FROM mall_order_lines AS line LEFT JOIN mall_refunds AS refund ON refund.line = line.id AND is_refund = 1
      WHERE line.order_id = mall_orders.id AND refund.price IS NOT line.paid) AS pieces
  FROM mall_orders WHERE ${SOLD_SQL}`;

/** What a user has bought in the mall so far. */
export function summaryOf({ id, registered }: AccountRow): ShoppingSummary {
  const orders = rows<SpentOrder>(`${SPENT_ORDERS} AND account = ?`, id);
  const sum = sumOf(orders, ({ paid }) => paid);
  // For each order, what was paid in one go: for this order, and for others with the same payment.
  const paidTogether = orders.map(({ payment }) =>
    sumOf(
      orders.filter((order) => order.payment === payment),
      ({ paid }) => paid,
    ),
  );
  // Discounts of completely returned orders don't count as saved.
  const kept = orders.filter(({ pieces }) => pieces);
  // The share of all buyers who have spent less.
  const { share } = row<{ share: number | null }>(
    `SELECT avg(sum < ?) AS share FROM (SELECT sum(paid) AS sum FROM (${SPENT_ORDERS}) GROUP BY account)`,
    sum,
  )!;
  return {
    // The day of the registration is day 1.
    day: 1 + (Date.parse(dateText(new Date())) - Date.parse(registered.slice(0, 10))) / DAY,
    pay_price: centsText(sum),
    pay_num: sumOf(orders, ({ pieces }) => pieces),
    highest_price: centsText(Math.max(0, ...paidTogether)),
    coupon_num: kept.filter(({ coupon }) => coupon).length,
    coupon_discount_price: centsText(sumOf(kept, ({ coupon }) => coupon)),
    member_discount_price: centsText(sumOf(kept, ({ member }) => member)),
    percentage: share ?? 0,
  };
}

answer(shoppingSummary, ({ user }) => summaryOf(user));
