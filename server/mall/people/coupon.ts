import * as v from 'valibot';
import { findGoods, type GoodsRow } from '../goods/goods';
import { categoriesOf, categoryNamed, inCategoriesSql } from '../goods/shelves';
import { levelOf, memberLevels } from '../member';
import { sumOf } from '../orderRecords';
import { saleOf, saleOfCoupons } from '../sale';
import { sumKept } from '../refundRecords';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOf } from '../../base/paging';
import { id, sizedPaging, whole } from '../../base/shapes';
import { centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  couponDetail,
  couponList,
  couponText,
  givenCoupon,
  heldCoupon,
  isPercentage,
  receiveCoupon,
  receiveLevelCoupon,
  receiveShownCoupon,
  type CouponRecord,
  type MallCoupon,
} from '@/resources/mall/people/coupon';
import type { PayResult, UsableCoupon } from '@/resources/mall/orders/checkout';

/** A kind of coupon. */
interface CouponRow {
  id: number;
  name: string;
  /** "1": the price becomes `off` tenths of it; 9 is 10 % off. "2": `off` cents are deducted. */
  type: '1' | '2';
  off: number;
  /** The price that the goods must reach for the coupon to apply, in cents. */
  least: number;
  /** How many of these coupons a user can take; 0: users can't take them, they only come with something else. */
  each: number;
  /** The number of days for which a user's coupon is valid. */
  days: number;
  /** The most that a discount of type "1" takes off, in cents; 0 for no limit. */
  most: number;
  /** The lowest member level that may take the coupon; 0 for everybody. */
  level: number;
  rule: string;
  /** The coupon applies only to this category and all below it, or only to these goods. Both are null for all goods. */
  category: number | null;
  goods: number | null;
  /** The only sale in which the coupon applies; empty for ordinary coupons. */
  sale: string;
  /** The number of coupons that can come as rewards; -1 for no limit. Coupons that users take have none. */
  count: number;
}

/**
 * `mall_coupons` has the kinds of coupons (`CouponRow`), `mall_coupons_taken` the coupons that users got. Of each:
 *
 * - `since` and `until`: from when until when it is valid. If `until` is empty, the coupon was taken back.
 * - `used_for`: the order that uses it.
 * - `amount`: the cents that it takes off, if they differ from the usual `off` of its kind.
 * - `cause`: the purchase or action that brought it: "order 12", or "order 12 goods 3" if single goods did.
 * - `charged`: for a coupon that was taken back after its use, the cents that the user had to pay for that.
 */
table(
  `CREATE TABLE mall_coupons (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, type TEXT NOT NULL DEFAULT '2', off REAL NOT NULL,
    least INTEGER NOT NULL, each INTEGER NOT NULL DEFAULT 0, days INTEGER NOT NULL DEFAULT 30,
    most INTEGER NOT NULL DEFAULT 0, level INTEGER NOT NULL DEFAULT 0,
    rule TEXT NOT NULL DEFAULT '每单限用一张，不找零，不兑换现金。',
    category INTEGER REFERENCES mall_categories, goods INTEGER REFERENCES mall_goods, sale TEXT NOT NULL DEFAULT '',
    count INTEGER NOT NULL DEFAULT -1
  );
  CREATE TABLE mall_coupons_taken (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES mall_coupons,
    account INTEGER NOT NULL REFERENCES accounts, since TEXT NOT NULL, until TEXT NOT NULL,
    used_for INTEGER REFERENCES mall_orders, amount INTEGER,
    cause TEXT NOT NULL DEFAULT '', charged INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_coupons_of ON mall_coupons_taken (account, coupon);
  CREATE INDEX mall_coupons_out ON mall_coupons_taken (coupon);`,
  () => {
    // Adds a kind of coupon; `off` and `least` are in yuan. Coupons of type "1" have their `off`, in tenths, in `more`.
    const add = (name: string, off: number, least: number, more: Partial<CouponRow> = {}) =>
      insert('mall_coupons', {
        name,
        off: off * 100,
        least: least * 100,
        each: 1,
        ...more,
      });
    add('邻里满减券', 20, 99);
    add('年货满减券', 50, 199);
    add('新客立减券', 8, 39, { each: 2 });
    add('满额折扣券', 0, 59, { type: '1', off: 9 });
    for (const name of ['冬日暖物', '水果生鲜']) add(`${name}券`, 15, 79, { ...forCategory(name), days: 7 });
    for (const { id } of findGoods(`type = 'goods' AND onShelf = 1 ORDER BY sold DESC LIMIT 3`))
      add('人气商品券', 3, 0, { goods: id, days: 7 });

    // Goods that bring money on the balance also bring a coupon.
    run(
      `UPDATE mall_goods SET award = json_set(award, '$.coupons', json_array(?)) WHERE award ->> 'balance' > 0`,
      add('暖冬生鲜券', 10, 59, { each: 0, count: 500, ...forCategory('水果生鲜') }),
    );

    const resident = accountByPhone(demo.resident)!.id;
    const [gloves] = findGoods(`name LIKE '触屏针织手套%'`);
    giveCoupon(resident, add('老邻居感谢券', 10, 79, { each: 0 }));
    giveCoupon(
      resident,
      add('厨房好物折扣券', 0, 49, { each: 0, type: '1', off: 8.5, most: 40_00, ...forCategory('厨房好物') }),
    );
    giveCoupon(resident, add('手套专用券', 5, 0, { each: 0, goods: gloves!.id }));
    // Valid in 8 days.
    giveCoupon(resident, add('元旦满减券', 30, 129, { each: 0 }), 8);
    // Expired coupons, which were valid from 44 and 62 days ago on.
    giveCoupon(resident, add('立冬暖心券', 12, 69, { each: 0, ...forCategory('冬日暖物') }), -44);
    giveCoupon(resident, add('秋收尝鲜券', 6, 39, { each: 0, days: 7, ...forCategory('水果生鲜') }), -62);

    // Comes with recharges (`recharge.ts`).
    add('充值感谢券', 1, 9, { each: 0 });
    add('会员见面券', 12, 69, { level: 1 });
    add('会员满减券', 30, 149, { level: 2 });
    add('会员折扣券', 0, 99, { level: 3, type: '1', off: 8.5, most: 50_00 });
  },
);

const forCategory = (name: string) => ({ category: categoryNamed(name) });

/**
 * Gives a user a coupon that becomes valid in `wait` days; `cause` is the purchase or action that brought it, such as
 * "order 12". With an `amount` the coupon takes that many cents off, instead of the usual `off` of its kind.
 */
export function giveCoupon(
  account: number,
  coupon: number,
  wait = 0,
  cause = '',
  amount: number | null = null,
) {
  const { days } = findCouponKind(coupon);
  const [since, until] = [wait, wait + days].map((fromNow) => timeChange(Date.now() + fromNow * DAY));
  return insert('mall_coupons_taken', { coupon, account, since: since!, until: until!, cause, amount });
}

/** The discount by a coupon on an order, in cents, without its share for refunded goods. */
const discountKept = (order: number) => sumKept(order, ({ coupon }) => coupon);

/**
 * Is called when a purchase (`cause`) is refunded, all of it or a part; `paid` are the cents that the shop keeps. Takes
 * back each coupon that the purchase has brought, if the coupon is worth `paid` or more: otherwise users could return
 * the goods and keep the coupon. Answers the discount that the user has got by the coupons taken back on other orders,
 * in cents: the user is charged for it.
 *
 * A coupon of type "2" is worth what it takes off. One of type "1" is worth its limit (`most`); without a limit, the
 * price from which on it applies (`least`).
 */
export const takeBackCoupons = (cause: string, paid: number) =>
  sumOf(
    rows<{ id: number; used_for: number | null }>(
      `SELECT mall_coupons_taken.id, used_for FROM mall_coupons_taken JOIN mall_coupons ON mall_coupons.id = coupon
       WHERE cause = ? AND until <> '' AND iif(type = '2', coalesce(amount, off), iif(most, most, least)) >= ?`,
      cause,
      paid,
    ),
    ({ id, used_for }) => {
      const charged = used_for ? discountKept(used_for) : 0;
      run(`UPDATE mall_coupons_taken SET until = '', charged = ? WHERE id = ?`, charged, id);
      return charged;
    },
  );

/**
 * Is called if `cents` of the charge for coupons that were taken back couldn't be collected. Subtracts them from the
 * charge stored with these coupons, so that the user never gets more of it back than was collected. `causes` are the
 * refunded goods that had brought the coupons ("order 12 goods 3").
 */
export function reduceCharge(causes: string[], cents: number) {
  let uncollected = cents;
  for (const { id, charged } of rows<{ id: number; charged: number }>(
    'SELECT id, charged FROM mall_coupons_taken WHERE charged > 0 AND cause IN (SELECT value FROM json_each(?))',
    JSON.stringify(causes),
  )) {
    const reduction = Math.min(charged, uncollected);
    run('UPDATE mall_coupons_taken SET charged = charged - ? WHERE id = ?', reduction, id);
    uncollected -= reduction;
  }
}

/**
 * Is called when an order is refunded. If its coupon was taken back and charged for, answers how many cents of that
 * charge are returned.
 */
export function releaseCharge(order: number) {
  const coupon = row<{ id: number; charged: number }>(
    'SELECT id, charged FROM mall_coupons_taken WHERE used_for = ? AND charged > 0',
    order,
  );
  if (!coupon) return 0;
  const remainingCharge = Math.min(coupon.charged, discountKept(order));
  run('UPDATE mall_coupons_taken SET charged = ? WHERE id = ?', remainingCharge, coupon.id);
  return coupon.charged - remainingCharge;
}

/** Whether an order uses a coupon that was taken back since. */
export const hasLostCoupon = (order: number) =>
  Boolean(row(`SELECT 1 FROM mall_coupons_taken WHERE used_for = ? AND until = ''`, order));

/** How many coupons of a kind a user has got so far. */
const countTaken = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM mall_coupons_taken WHERE account = ? AND coupon = ?',
    account,
    coupon,
  )!.count;

/** The number of a user's coupons that can still be used. */
export const countUnusedCoupons = (account: number) => unusedCouponsOf(account).length;

/** The goods or payments to which a coupon applies, in words. */
function scopeOf({ category, goods, sale }: CouponRow) {
  if (sale) return saleOf(sale).coupons!.content;
  if (goods) return '仅限本商品';
  if (!category) return '全场通用';
  const { name } = row<{ name: string }>('SELECT name FROM mall_categories WHERE id = ?', category)!;
  return `仅限${name}`;
}

/** The highest discount in yuan; empty for no limit. */
const limitText = ({ most }: Pick<CouponRow, 'most'>) => (most ? centsText(most) : '');

/** The discount of a coupon: `discount` in tenths of the price, or `sub_price`, an amount in yuan. */
const offText = ({ type, off }: Pick<CouponRow, 'type' | 'off'>) => ({
  discount: isPercentage({ type }) ? String(off) : '',
  sub_price: isPercentage({ type }) ? '' : centsText(off),
});

/** A kind of coupon in a list from which users take coupons. */
const couponToTake = (coupon: CouponRow, user?: AccountRow): MallCoupon => ({
  id: coupon.id,
  name: coupon.name,
  type: coupon.type,
  min_price: centsText(coupon.least),
  ...offText(coupon),
  expire_text: `领取后${coupon.days}天内有效`,
  appoint_text: scopeOf(coupon),
  // 1: the user has taken as many as allowed.
  is_receive: user && countTaken(user.id, coupon.id) >= coupon.each ? 1 : 0,
});

/** The id and name of a category or of goods, as a list; empty for none. */
const namesIn = (table: string, id: number | null) =>
  rows<{ id: number; name: string }>(`SELECT id, name FROM ${table} WHERE id = ?`, id);

const levelName = (wanted: number) => memberLevels.find(({ level }) => level === wanted)?.name ?? '';

/**
 * What a coupon is for. 1: a category. 2: single goods. 3: all goods. 4 and 5: one sale, which sets the number itself.
 */
const appointTypeOf = ({ category, goods, sale }: Pick<CouponRow, 'category' | 'goods' | 'sale'>) =>
  sale ? saleOf(sale).coupons!.appoint_type : goods ? 2 : category ? 1 : 3;

function findCouponKind(id: number) {
  const coupon = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', id);
  if (!coupon) throw new Refusal('优惠券不存在', 404);
  return coupon;
}

/**
 * The `status` of a kind of coupon for a user. 0: can be taken. 1: the user has taken all that are allowed, and can
 * still use one. 4: the user has taken all, and can use none. 5: the user's level is too low. Visitors only see after
 * the login whether their level allows it.
 */
function statusFor({ id, each, level }: CouponRow, user?: AccountRow) {
  if (!user) return 0;
  if (countTaken(user.id, id) < each) return level > levelOf(user) ? 5 : 0;
  return heldBy(user.id, 'status = 1 AND coupon = ?', id).length ? 1 : 4;
}

/** A kind of coupon with all fields, as its own page, recharges and member levels show it. */
export function couponRecord(id: number, user?: AccountRow): CouponRecord {
  const coupon = findCouponKind(id);
  const { name, type, least, days, rule, category, goods } = coupon;
  return {
    id,
    name,
    type: Number(type) as 1 | 2,
    ...offText(coupon),
    min_price: centsText(least),
    discount_limit: limitText(coupon),
    rule,
    content: scopeOf(coupon),
    // 1: valid for `expire_day` days after it is taken. 2: between two fixed times.
    expire_type: 1,
    expire_day: days,
    begin_time: '',
    end_time: '',
    appoint_type: appointTypeOf(coupon),
    page_url: saleOf(coupon.sale).coupons?.page_url ?? `/pages/goods/list?coupon_id=${id}`,
    cat: namesIn('mall_categories', category),
    goods: namesIn('mall_goods', goods),
    level_name: levelName(coupon.level),
    status: statusFor(coupon, user),
  };
}

/**
 * Like `couponRecord`, for a coupon that a user holds: with the dates between which it is valid, its own discount, and
 * the `status` of `HeldCoupon`.
 */
const heldCouponRecord = ({ id, coupon, since, until, status, ...held }: HeldCoupon): CouponRecord => ({
  ...couponRecord(coupon),
  ...offText(held),
  id,
  expire_type: 2,
  begin_time: minuteText(since),
  end_time: minuteText(until),
  status,
});

/** The coupons for members of this level and those below. */
export const levelCoupons = (level: number, user: AccountRow) =>
  rows<{ id: number }>(
    'SELECT id FROM mall_coupons WHERE level BETWEEN 1 AND ? ORDER BY level, id',
    level,
  ).map(({ id }) => couponRecord(id, user));

/** The coupons that every user can take, and use for some goods, in a sale or outside of all; for the goods' page. */
export const couponsFor = (goods: GoodsRow, user?: AccountRow, sign = '') =>
  rows<CouponRow>(
    `SELECT * FROM mall_coupons WHERE each AND level = 0 AND sale = ?
     AND (category IS NULL OR category IN (${categoriesOf(goods).join()}))
     AND (goods IS NULL OR goods = ?) ORDER BY least, id`,
    // The name of the sale if only its own coupons apply there; else empty, for ordinary coupons.
    saleOfCoupons(sign),
    goods.id,
  ).map((coupon) => couponToTake(coupon, user));

/**
 * The condition in SQL for the goods to which a coupon applies outside of sales. For an unknown coupon, or one for a
 * single sale, these are none.
 */
export function goodsCondition(coupon: number) {
  const found = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', coupon);
  if (!found || found.sale) return 'FALSE';
  if (found.goods) return `id = ${found.goods}`;
  return found.category ? inCategoriesSql(found.category) : 'TRUE';
}

/** The coupons that every user can take, and that apply to a category or the whole mall. */
export const generalCoupons = (user?: AccountRow) =>
  rows<CouponRow>(
    `SELECT * FROM mall_coupons WHERE each AND level = 0 AND goods IS NULL AND sale = '' ORDER BY id`,
  ).map((coupon) => couponToTake(coupon, user));

/** A coupon that a user holds, with the fields of its kind. */
export interface HeldCoupon extends Omit<CouponRow, 'each' | 'days' | 'rule'> {
  account: number;
  /** The id of its kind. */
  coupon: number;
  since: string;
  until: string;
  /** The purchase or action that brought the coupon: "order 12". */
  cause: string;
  /** 1: it can be used, now or later. 2: used. 3: expired. */
  status: 1 | 2 | 3;
  /** The order for which the coupon is used. */
  used_for: number | null;
}

/** The coupons that a user holds, by a condition in SQL; not those that were taken back. */
const heldBy = (account: number, where: string, ...values: (number | string)[]) =>
  rows<HeldCoupon>(
    `SELECT * FROM (
       SELECT mall_coupons_taken.id, account, coupon, since, until, cause, name, type,
         coalesce(amount, off) AS off, least, most, level, category, goods, sale, used_for,
         CASE WHEN used_for THEN 2 WHEN until > ? THEN 1 ELSE 3 END AS status
       FROM mall_coupons_taken JOIN mall_coupons ON mall_coupons.id = coupon WHERE account = ? AND until <> ''
     ) WHERE ${where} ORDER BY until, id`,
    timeChange(Date.now()),
    account,
    ...values,
  );

/**
 * A user's unused coupons, also those that are only valid later. Coupons that the `unpaid` orders use are included: the
 * caller closes such an order if the user chooses its coupon for another one.
 */
export const unusedCouponsOf = (account: number, unpaid: number[] = []) =>
  heldBy(account, `status = 1 OR (until > ? AND used_for IN (${unpaid.join()}))`, timeChange(Date.now()));

/** The coupons that a user got for a cause, usable ones first. */
export const couponsFrom = (account: number, cause: string) =>
  heldBy(account, 'cause = ?', cause).sort((one, other) => one.status - other.status);

/** A coupon that a user holds, in the list from which the checkout page lets them choose. */
export const couponForCheckout = (held: HeldCoupon): UsableCoupon => ({
  id: held.id,
  type: held.type,
  name: held.name,
  ...offText(held),
  discount_limit: limitText(held),
  coupon_min_price: centsText(held.least),
  start_time: held.since,
  end_time: held.until,
  level_name: levelName(held.level),
  coupon_data: { name: held.name, appoint_type: appointTypeOf(held) },
});

/** The discount in short: "满79减10" */
export const heldCouponText = (coupon: Pick<CouponRow, 'type' | 'off' | 'least'>) =>
  couponText({ type: coupon.type, ...offText(coupon), min_price: centsText(coupon.least) });

/** All kinds of coupons, or one, with the number left to be given out. Those that were taken back don't count. */
export const couponKinds = (id: number | null = null) =>
  rows<CouponRow>(
    `SELECT *, iif(count < 0, -1, max(0, count - (
       SELECT count(*) FROM mall_coupons_taken WHERE coupon = mall_coupons.id AND until <> ''
     ))) AS count FROM mall_coupons WHERE id = coalesce(?, id) ORDER BY id`,
    id,
  );

/** A kind of coupon that comes as a reward, as the page after a payment shows it. */
export function rewardCoupon(id: number): PayResult['user_coupon_list'][number] {
  const coupon = findCouponKind(id);
  return {
    type: coupon.type,
    name: coupon.name,
    ...offText(coupon),
    min_price: centsText(coupon.least),
    discount_limit: limitText(coupon),
    appoint_type: appointTypeOf(coupon),
  };
}

/**
 * The discount of a coupon on an order, as the calculation of the order's price takes it (`pricing.ts`). `goods` are the
 * goods of the order's lines, one for each line. In the answer, `from` is the price that the goods must reach, and
 * `appliesTo` tells whether the coupon applies to a line.
 *
 * Undefined if the coupon isn't valid yet, or its holder's member level is too low. The caller checks whether the
 * coupon fits the sale.
 */
export function couponDiscount(coupon: HeldCoupon, goods: GoodsRow[]) {
  const { account, since, level, off, least, most, category, goods: onlyGoods } = coupon;
  if (since > timeChange(Date.now()) || (level && level > levelOf({ id: account }))) return;
  const appliesTo = goods.map(
    (one) => (!onlyGoods || one.id === onlyGoods) && (!category || categoriesOf(one).includes(category)),
  );
  const discount = isPercentage(coupon) ? { tenths: off, most } : { cut: off };
  return { from: least, ...discount, appliesTo: (line: number) => appliesTo[line]! };
}

export const useCoupon = (heldId: number, order: number) =>
  run('UPDATE mall_coupons_taken SET used_for = ? WHERE id = ?', order, heldId);
/**
 * Makes the coupon of an order usable again. With `usedAt`, the time since then is added to its validity: the user
 * couldn't use it meanwhile.
 */
export function returnCoupon(order: number, usedAt?: string) {
  const coupon = row<{ id: number; until: string }>(
    `SELECT id, until FROM mall_coupons_taken WHERE used_for = ? AND until <> ''`,
    order,
  );
  if (!coupon) return;
  const until = usedAt ? timeChange(Date.now() + timeOf(coupon.until) - timeOf(usedAt)) : coupon.until;
  run('UPDATE mall_coupons_taken SET used_for = NULL, until = ? WHERE id = ?', until, coupon.id);
}

const coupon_id = id();

/** A coupon that users can take themselves; refuses those that only come with a purchase. */
function takeableCoupon(id: number) {
  const coupon = findCouponKind(id);
  if (!coupon.each) throw new Refusal('优惠券不存在', 404);
  return coupon;
}

/**
 * Gives a user a coupon at their own request, and answers how many more of its kind they may take. `isLevelCall`: the
 * request came by the call for coupons that only members of some level can take.
 */
function takeCoupon(user: AccountRow, id: number, isLevelCall: boolean) {
  const { each, level } = takeableCoupon(id);
  const isForLevel = level > 0;
  if (isForLevel !== isLevelCall)
    throw new Refusal(isLevelCall ? '该优惠券不限会员等级' : '该优惠券仅限会员领取');
  if (level > levelOf(user)) throw new Refusal('您的会员等级还不能领取该优惠券');
  const rest = each - countTaken(user.id, id);
  if (rest < 1) throw new Refusal('您已领取过该优惠券');
  giveCoupon(user.id, id);
  return { rest: rest - 1 };
}
// The calls by which users take coupons: on most pages, on pages that the operator has configured, and for coupons of a
// member level.
for (const call of [receiveCoupon, receiveShownCoupon, receiveLevelCoupon])
  answer(call, v.object({ coupon_id }), ({ asked, user }) =>
    transaction(() => takeCoupon(user, asked.coupon_id, call === receiveLevelCoupon)),
  );

answerAll(couponDetail, v.object({ coupon_id }), ({ asked, user }) => ({
  list: couponRecord(takeableCoupon(asked.coupon_id).id, user),
}));

/** A coupon as a poster shows it; anybody who scans the poster's code can take the coupon. */
export function sharedCoupon(id: number, user?: AccountRow) {
  if (takeableCoupon(id).level) throw new Refusal('该优惠券仅限会员领取');
  return couponRecord(id, user);
}
// `user_id` is the user who has shared the coupon. The answer doesn't depend on it.
answerAll(givenCoupon, v.object({ coupon_id, user_id: id() }), ({ asked, user }) => ({
  ...sharedCoupon(asked.coupon_id, user),
  coupon_bg: '/images/mall/coupon/offered.png',
  receive_coupon_bg: '/images/mall/coupon/received.png',
  img_finish_receiving: '/images/mall/coupon/done.png',
}));

answer(couponList, v.object({ status: whole('没有这类优惠券', 1, 3), ...sizedPaging }), ({ asked, user }) => {
  const { status } = asked;
  const found = heldBy(user.id, 'status = ?', status);
  // Valid coupons (1) are sorted by their end, the next first; used (2) and expired ones (3) the other way round.
  if (status > 1) found.reverse();
  const { list, pagination } = mallPageOf(found, asked);
  return { list: list.map(heldCouponRecord), pagination };
});

answer(heldCoupon, v.object({ user_coupon_id: id() }), ({ asked, user }) => {
  const [held] = heldBy(user.id, 'id = ?', asked.user_coupon_id);
  if (!held) throw new Refusal('优惠券不存在', 404);
  return { list: heldCouponRecord(held) };
});
