import * as v from 'valibot';
import { join } from './plugins';
import { categoriesBelow, categoriesOf, findGoods, type GoodsRow } from './goods';
import { accountByPhone, demo, type AccountRow } from '../base/accounts';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { id } from '../base/shapes';
import { centsText, timeChange } from '@/resources/base/format';
import {
  couponText,
  receiveCoupon,
  receiveShownCoupon,
  type CouponRecord,
  type MallCoupon,
} from '@/resources/mall/coupon';
import type { PayResult, UsableCoupon } from '@/resources/mall/checkout';

interface CouponRow {
  id: number;
  name: string;
  /** "1" leaves `off` tenths of the price, "2" takes `off` cents away. */
  type: '1' | '2';
  off: number;
  least: number;
  /** How many one person may take, and for how many days they are good then. 0: they are only given. */
  each: number;
  days: number;
  /** The most that a discount takes off, in cents; 0 for all. */
  most: number;
  /** The mall's level from which on people may take it; 0 for everybody. */
  level: number;
  rule: string;
  /** What it is for: a category with all below it, or single goods. Null for all. */
  category: number | null;
  goods: number | null;
}

table(
  `CREATE TABLE mall_coupons (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, type TEXT NOT NULL, off REAL NOT NULL, least INTEGER NOT NULL,
    each INTEGER NOT NULL, days INTEGER NOT NULL, most INTEGER NOT NULL, level INTEGER NOT NULL, rule TEXT NOT NULL,
    category INTEGER REFERENCES mall_categories, goods INTEGER REFERENCES mall_goods
  );
  CREATE TABLE mall_coupons_taken (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES mall_coupons,
    account INTEGER NOT NULL REFERENCES accounts, since TEXT NOT NULL, until TEXT NOT NULL,
    used_for INTEGER REFERENCES mall_orders,
    cause TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX mall_coupons_of ON mall_coupons_taken (account, coupon);`,
  () => {
    const add = (name: string, off: number, least: number, more: Partial<CouponRow> = {}) =>
      insert('mall_coupons', {
        ...{ name, type: '2', off: off * 100, least: least * 100, each: 1, days: 30 },
        ...{
          most: 0,
          level: 0,
          rule: '每单限用一张，不找零，不兑换现金。',
          category: null,
          goods: null,
          ...more,
        },
      });
    add('邻里满减券', 20, 99);
    add('年货满减券', 50, 199);
    add('新客立减券', 8, 39, { each: 2 });
    add('满额折扣券', 0, 59, { type: '1', off: 9 });
    for (const name of ['冬日暖物', '水果生鲜']) add(`${name}券`, 15, 79, { ...forCategory(name), days: 7 });
    for (const { id } of findGoods(`type = 'goods' AND onShelf = 1 ORDER BY sold DESC LIMIT 3`))
      add('人气商品券', 3, 0, { goods: id, days: 7 });

    // Whoever gets money back for some goods gets a coupon as well.
    run(
      `UPDATE mall_goods SET award = json_set(award, '$.coupons', json_array(?)) WHERE award ->> 'balance' > 0`,
      add('暖冬生鲜券', 10, 59, { each: 0, ...forCategory('水果生鲜') }),
    );

    const resident = accountByPhone(demo.resident)!.id;
    const [gloves] = findGoods(`name LIKE '触屏针织手套%'`);
    giveCoupon(resident, add('老邻居感谢券', 10, 79, { each: 0 }));
    giveCoupon(
      resident,
      add('厨房好物折扣券', 0, 49, { each: 0, type: '1', off: 8.5, ...forCategory('厨房好物') }),
    );
    giveCoupon(resident, add('手套专用券', 5, 0, { each: 0, goods: gloves!.id }));
    giveCoupon(resident, add('元旦满减券', 30, 129, { each: 0 }), 8);
  },
);

join({ menu: () => [{ name: '优惠券', picture: 'coupon', page: '/pages/coupon/index/index', place: 10 }] });

const forCategory = (name: string) => ({
  category: row<{ id: number }>('SELECT id FROM mall_categories WHERE name = ?', name)!.id,
});

/** Somebody holds one more from now on, which is good in so many days; `cause` is what it was given for. */
export function giveCoupon(account: number, coupon: number, wait = 0, cause = '') {
  const { days } = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', coupon)!;
  const [since, until] = [wait, wait + days].map((passed) => timeChange(Date.now() + passed * 86_400_000));
  insert('mall_coupons_taken', { coupon, account, since: since!, until: until!, cause });
}

/**
 * What was given for something that has come to nothing is good no more, also where it comes back later from another
 * order. Answers in cents what it has taken off orders that are paid.
 */
export function takeCoupons(cause: string, kinds: number[]) {
  const where = `cause = ? AND until <> '' AND mall_coupons_taken.coupon IN (${kinds.map(Number).join()})`;
  const { used } = row<{ used: number }>(
    `SELECT coalesce(sum(mall_orders.coupon), 0) AS used FROM mall_coupons_taken
     JOIN mall_orders ON mall_orders.id = used_for WHERE ${where} AND status = 1 AND cancel_status <> 1`,
    cause,
  )!;
  run(`UPDATE mall_coupons_taken SET until = '' WHERE ${where}`, cause);
  return used;
}

/** An order counts on a coupon that was taken back since. */
export const hasLostCoupon = (order: number) =>
  Boolean(row(`SELECT 1 FROM mall_coupons_taken WHERE used_for = ? AND until = ''`, order));

const takenBy = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM mall_coupons_taken WHERE account = ? AND coupon = ?',
    ...[account, coupon],
  )!.count;

/** How many somebody holds that are still good. */
export const couponsHeld = (account: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM mall_coupons_taken WHERE account = ? AND until > ? AND used_for IS NULL',
    ...[account, timeChange(Date.now())],
  )!.count;

function appointed({ category, goods }: CouponRow) {
  if (goods) return '仅限本商品';
  if (!category) return '全场通用';
  const { name } = row<{ name: string }>('SELECT name FROM mall_categories WHERE id = ?', category)!;
  return `仅限${name}`;
}

/** What a coupon takes off, as all lists have it. */
const offText = ({ type, off }: Pick<CouponRow, 'type' | 'off'>) => ({
  discount: type === '1' ? String(off) : '',
  sub_price: type === '2' ? centsText(off) : '',
});

const shown = (coupon: CouponRow, user?: AccountRow): MallCoupon => ({
  ...{ id: coupon.id, name: coupon.name, type: coupon.type, min_price: centsText(coupon.least) },
  ...offText(coupon),
  ...{ expire_text: `领取后${coupon.days}天内有效`, appoint_text: appointed(coupon) },
  is_receive: user && takenBy(user.id, coupon.id) >= coupon.each ? 1 : 0,
});

const named = (table: string, id: number | null) =>
  rows<{ id: number; name: string }>(`SELECT id, name FROM ${table} WHERE id = ?`, id);

/** A coupon as its own page, a recharge and the mall's levels show it. */
export function couponRecord(id: number, user?: AccountRow): CouponRecord {
  const coupon = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', id);
  if (!coupon) throw new Refusal('优惠券不存在', 404);
  const { name, type, least, most, days, rule, category, goods } = coupon;
  return {
    ...{ id, name, type: Number(type) as 1 | 2, ...offText(coupon), min_price: centsText(least) },
    ...{ discount_limit: most ? centsText(most) : '', rule, content: appointed(coupon) },
    ...{ expire_type: 1, expire_day: days, begin_time: '', end_time: '' },
    ...{ appoint_type: goods ? 2 : category ? 1 : 3, page_url: `/pages/goods/list?coupon_id=${id}` },
    ...{ cat: named('mall_categories', category), goods: named('mall_goods', goods) },
    status: user && takenBy(user.id, id) >= coupon.each ? 4 : 0,
  };
}

/** The coupons for people who have reached this level, or one below it. */
export const levelCoupons = (level: number, user: AccountRow) =>
  rows<{ id: number }>(
    'SELECT id FROM mall_coupons WHERE level BETWEEN 1 AND ? ORDER BY level, id',
    level,
  ).map(({ id }) => couponRecord(id, user));

/** The coupons that can be used for some goods, with what the caller has of them. */
export const couponsFor = (goods: GoodsRow, user?: AccountRow) =>
  rows<CouponRow>(
    `SELECT * FROM mall_coupons WHERE each AND level = 0 AND (category IS NULL OR category IN (${categoriesOf(goods).join()}))
     AND (goods IS NULL OR goods = ?) ORDER BY least, id`,
    goods.id,
  ).map((coupon) => shown(coupon, user));

/** The condition for the goods that a coupon can be used for; nothing meets that of one which isn't there. */
export function goodsWith(coupon: number) {
  const found = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', coupon);
  if (!found) return 'FALSE';
  if (found.goods) return `id = ${found.goods}`;
  return found.category ? `category IN (${categoriesBelow(found.category).join()})` : 'TRUE';
}

/** The coupons that are good for all that a category or the whole mall has. */
export const couponsForMany = (user?: AccountRow) =>
  rows<CouponRow>('SELECT * FROM mall_coupons WHERE each AND level = 0 AND goods IS NULL ORDER BY id').map(
    (coupon) => shown(coupon, user),
  );

/** One that somebody holds, with what it is. */
export interface Held extends Omit<CouponRow, 'each' | 'days'> {
  since: string;
  until: string;
}

/** All that somebody holds and hasn't used, also those that aren't good yet. */
export const couponsOf = (account: number) =>
  rows<Held>(
    `SELECT mall_coupons_taken.id, since, until, name, type, off, least, category, goods
     FROM mall_coupons_taken JOIN mall_coupons ON mall_coupons.id = coupon
     WHERE account = ? AND until > ? AND used_for IS NULL ORDER BY until, mall_coupons_taken.id`,
    ...[account, timeChange(Date.now())],
  );

const appoint_type = ({ category, goods }: Pick<CouponRow, 'category' | 'goods'>) =>
  category || goods ? 2 : 3;

export const shownHeld = (held: Held): UsableCoupon => ({
  ...{ id: held.id, type: held.type, name: held.name, ...offText(held), discount_limit: '' },
  ...{ coupon_min_price: centsText(held.least), start_time: held.since, end_time: held.until },
  coupon_data: { name: held.name, appoint_type: appoint_type(held) },
});

/** "满79减10" */
export const heldText = (held: Held) =>
  couponText({ type: held.type, ...offText(held), min_price: centsText(held.least) });

/** One that somebody got for paying. */
export function couponGiven(id: number): PayResult['user_coupon_list'][number] {
  const coupon = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', id)!;
  return {
    ...{ type: coupon.type, name: coupon.name, ...offText(coupon), min_price: centsText(coupon.least) },
    ...{ discount_limit: '', appoint_type: appoint_type(coupon) },
  };
}

/** What a coupon does for these goods in one order; nothing as long as it isn't good. */
export function offBy({ since, type, off, least, category, goods: only }: Held, goods: GoodsRow[]) {
  if (since > timeChange(Date.now())) return;
  const held = goods.map(
    (one) => (!only || one.id === only) && (!category || categoriesOf(one).includes(category)),
  );
  const cut = type === '1' ? { tenths: off } : { cut: off };
  return { from: least, ...cut, holds: (line: number) => held[line]! };
}

export const useCoupon = (held: number, order: number) =>
  run('UPDATE mall_coupons_taken SET used_for = ? WHERE id = ?', order, held);
export const returnCoupon = (order: number) =>
  run('UPDATE mall_coupons_taken SET used_for = NULL WHERE used_for = ?', order);

for (const call of [receiveCoupon, receiveShownCoupon])
  answer(call, v.object({ coupon_id: id() }), ({ asked, user }) =>
    transaction(() => {
      const coupon = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', asked.coupon_id);
      if (!coupon) throw new Refusal('优惠券不存在', 404);
      const rest = coupon.each - takenBy(user.id, coupon.id);
      if (rest < 1) throw new Refusal('您已领取过该优惠券');
      giveCoupon(user.id, coupon.id);
      return { rest: rest - 1 };
    }),
  );
