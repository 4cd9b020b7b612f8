import * as v from 'valibot';
import { SOLD_SQL } from '../mall/orderRecords';
import { answerAdmin, answerOffice, answerOwner, answerShop, type Officer } from './login';
import { addSmsCredits, smsCreditsOf } from './reminders';
import { waitingNow } from './waiting';
import '../mall/goods/goods';
import { shopOf } from '../mall/goods/shops';
import '../mall/goods/visits';
import { ordinaryGoodsCondition } from '../mall/plugins';
import type { RequestContext } from '../base/answer';
import { row, rows, table } from '../base/database';
import { whole } from '../base/shapes';
import { centsText, dateText } from '@/resources/base/format';
import {
  addReminder,
  officeCount,
  officeHome,
  type BestSeller,
  type OfficeFigures,
} from '@/resources/office/home';

// The index is for the figures below: the sum and number of a shop's paid orders since a day.
table(`CREATE INDEX mall_orders_sold ON mall_orders (mch, created_at, total) WHERE ${SOLD_SQL};`);

/**
 * SQL condition for the shops whose figures an office shows; `?1` is the office's shop. A merchant's office has its own
 * shop, even after the mall has closed it (`shut`). The mall's office (0) has all shops that are closed or without an
 * owner.
 */
const SHOPS_OF_OFFICE_SQL =
  'mch IN (SELECT id FROM mall_shops WHERE id = ?1 OR (?1 = 0 AND (owner IS NULL OR shut)))';
/** SQL: the paid orders of these shops since the day `?2`. */
const SOLD_ORDERS_SQL = `mall_orders WHERE ${SHOPS_OF_OFFICE_SQL} AND created_at >= ?2 AND ${SOLD_SQL}`;

/** The first day of a period of `days` days that ends today. */
function firstDayOf(days: number) {
  const day = new Date();
  day.setDate(day.getDate() + 1 - days);
  return dateText(day);
}

/** The sales and visitors of the last `days` days, for the office of the shop `mch`. */
function figuresOf(mch: number, days: number): OfficeFigures {
  const officeAndDay = [mch, firstDayOf(days)] as const;
  const { cents, orders } = row<{ cents: number; orders: number }>(
    `SELECT coalesce(sum(total), 0) AS cents, count(*) AS orders FROM ${SOLD_ORDERS_SQL}`,
    ...officeAndDay,
  )!;
  // Leaves out the pieces that were refunded without a request (`gone`). Those refunded by a request still count.
  const { pieces } = row<{ pieces: number }>(
    `SELECT coalesce(sum(num - gone), 0) AS pieces FROM mall_order_lines
     WHERE order_id IN (SELECT id FROM ${SOLD_ORDERS_SQL})`,
    ...officeAndDay,
  )!;
  // Counts each visitor once a day.
  const { visits } = row<{ visits: number }>(
    `SELECT count(*) AS visits FROM (SELECT DISTINCT day, account FROM mall_visits WHERE ${SHOPS_OF_OFFICE_SQL} AND day >= ?2)`,
    ...officeAndDay,
  )!;
  return {
    day_order_pay_price_count: centsText(cents),
    order_pay_count: orders,
    order_goods_count: pieces,
    visit_count: visits,
  };
}

/** The home of an office; that of a closed shop says that it is closed. */
function home({ user: { mch }, root }: RequestContext<Officer>) {
  const { name, face, is_open, shut } = shopOf(mch);
  const detail = {
    ...figuresOf(mch, 1),
    name,
    cover_url: face.cover_url,
    // 1: open. 2: closed by the shop itself, or outside of its opening hours.
    is_open,
    // "0": the mall has closed the shop.
    status: shut ? ('0' as const) : ('1' as const),
    // The number of text messages that the shop can still get.
    form_id_count: smsCreditsOf(mch),
    template_message_list: ['new-order'],
    // The office for computers, which only merchants have.
    page_url: mch ? `${root}/service/office` : '',
  };
  // Only the mall's office shows how many tasks wait.
  return { detail: { ...detail, waiting: mch ? {} : waitingNow() } };
}
// The mall's own office.
answerAdmin(officeHome.mall, home);
// A merchant's office. Unlike `answerShop`, this also answers the owner of a shop that the mall has closed.
answerOwner(officeHome.shop, home);

/** Lets the shop get one more text message about a new order: the merchant has just agreed to it in the app. */
answerShop(addReminder, ({ user: { mch } }) => {
  addSmsCredits(mch);
  return { form_id_count: smsCreditsOf(mch) };
});

const BEST_SELLERS = 10;
/**
 * The figures and best-selling goods of the last `days` days, for both kinds of offices. The `price` of goods in the list
 * is the amount paid for all their pieces. Like `num`, it leaves out pieces that were refunded without a request (`gone`,
 * `gone_paid`). The list has no goods that aren't on any shelf, such as a payment at the counter
 * (`ordinaryGoodsCondition`).
 */
answerOffice(
  officeCount,
  v.object({ days: whole('可选的天数：1 到 30', 1, 30) }),
  ({ asked: { days }, user: { mch } }) => ({
    detail: figuresOf(mch, days),
    list: rows<Omit<BestSeller, 'price'> & { cents: number }>(
      `SELECT goods.id, name, cover AS cover_pic, sold.num, cents FROM (
         SELECT goods, sum(num - gone) AS num, sum(paid - gone_paid) AS cents FROM mall_order_lines
         WHERE order_id IN (SELECT id FROM ${SOLD_ORDERS_SQL})
           AND goods IN (SELECT id FROM mall_goods WHERE ${ordinaryGoodsCondition()})
         GROUP BY goods ORDER BY num DESC, goods LIMIT ${BEST_SELLERS}
       ) AS sold JOIN mall_goods AS goods ON goods.id = sold.goods ORDER BY sold.num DESC, goods.id`,
      mch,
      firstDayOf(days),
    ).map(({ cents, ...goods }) => ({ ...goods, price: centsText(cents) })),
  }),
);
