import * as v from 'valibot';
import { sold } from '../mall/orderRecords';
import { answerAdmin, answerOffice, answerOwner, answerShop, type Officer } from './login';
import { giveReminders, remindersOf } from './reminders';
import { waitingNow } from './waiting';
import '../mall/goods/goods';
import { shopOf } from '../mall/goods/shops';
import '../mall/goods/visits';
import { forShelves } from '../mall/plugins';
import type { Given } from '../base/answer';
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

table(`CREATE INDEX mall_orders_sold ON mall_orders (mch, created_at, total) WHERE ${sold};`);

/** For queries: the shops whose figures an office has, and since when. One that the mall has closed keeps its own. */
const ofOffice = 'mch IN (SELECT id FROM mall_shops WHERE id = ?1 OR (?1 = 0 AND (owner IS NULL OR shut)))';
const soldSince = `mall_orders WHERE ${ofOffice} AND created_at >= ?2 AND ${sold}`;

/** The first of so many days, of which today is the last. */
function dayBefore(days: number) {
  const day = new Date();
  day.setDate(day.getDate() + 1 - days);
  return dateText(day);
}

function figuresOf(office: number, days: number): OfficeFigures {
  const since = [office, dayBefore(days)] as const;
  const { cents, orders } = row<{ cents: number; orders: number }>(
    `SELECT coalesce(sum(total), 0) AS cents, count(*) AS orders FROM ${soldSince}`,
    ...since,
  )!;
  const { pieces } = row<{ pieces: number }>(
    `SELECT coalesce(sum(num - gone), 0) AS pieces FROM mall_order_lines
     WHERE order_id IN (SELECT id FROM ${soldSince})`,
    ...since,
  )!;
  const { visits } = row<{ visits: number }>(
    `SELECT count(*) AS visits FROM (SELECT DISTINCT day, account FROM mall_visits WHERE ${ofOffice} AND day >= ?2)`,
    ...since,
  )!;
  return {
    day_order_pay_price_count: centsText(cents),
    order_pay_count: orders,
    order_goods_count: pieces,
    visit_count: visits,
  };
}

/** Also for a shop that the mall has closed: its home says so. */
function home({ user: { mch }, root }: Given<Officer>) {
  const { name, face, is_open, shut } = shopOf(mch);
  const detail = {
    ...figuresOf(mch, 1),
    name,
    cover_url: face.cover_url,
    is_open,
    status: shut ? ('0' as const) : ('1' as const),
    form_id_count: remindersOf(mch),
    template_message_list: ['new-order'],
    page_url: mch ? `${root}/service/office` : '',
  };
  return { detail: { ...detail, waiting: mch ? {} : waitingNow() } };
}
answerAdmin(officeHome.mall, home);
answerOwner(officeHome.shop, home);

answerShop(addReminder, ({ user: { mch } }) => {
  giveReminders(mch);
  return { form_id_count: remindersOf(mch) };
});

const BEST = 10;
answerOffice(
  officeCount,
  v.object({ days: whole('可选的天数：1 到 30', 1, 30) }),
  ({ asked: { days }, user: { mch } }) => ({
    detail: figuresOf(mch, days),
    list: rows<Omit<BestSeller, 'price'> & { cents: number }>(
      `SELECT goods.id, name, cover AS cover_pic, sold.num, cents FROM (
         SELECT goods, sum(num - gone) AS num, sum(paid - gone_paid) AS cents FROM mall_order_lines
         WHERE order_id IN (SELECT id FROM ${soldSince})
           AND goods IN (SELECT id FROM mall_goods WHERE ${forShelves()})
         GROUP BY goods ORDER BY num DESC, goods LIMIT ${BEST}
       ) AS sold JOIN mall_goods AS goods ON goods.id = sold.goods ORDER BY sold.num DESC, goods.id`,
      mch,
      dayBefore(days),
    ).map(({ cents, ...goods }) => ({ ...goods, price: centsText(cents) })),
  }),
);
