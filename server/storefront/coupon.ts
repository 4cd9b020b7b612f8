import * as v from 'valibot';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { pageOf } from '../base/paging';
import { id, oneOf, sizedPaging, unread } from '../base/shapes';
import { nameOfType } from '../base/type';
import { dateText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  isLimitReached,
  couponCentre,
  isCouponUsable,
  goodsCoupons,
  heldCoupons,
  orderCoupons,
  takeCoupon,
  type GoodsCoupon,
} from '@/resources/storefront/coupon';
import { orderStates } from '@/resources/storefront/order';

interface CouponRow {
  id: number;
  shop: number;
  /** The minimum price of an order, and the discount, both in cents. */
  withAmount: number;
  usedAmount: number;
  /** How many of these coupons each user may take. */
  limitNum: number;
  /** A coupon is valid for `validDay` days after a user has taken it, or until `endTime`. */
  validDay: number | null;
  endTime: string | null;
  /** The department whose goods it is for; 0 for all. */
  department: number;
}

// `coupons_taken` has the coupons that users have taken: until when each is valid (`overTime`), and for which batch of
// orders it was used (`usedFor`, null until then).
table(
  `CREATE TABLE coupons (
    id INTEGER PRIMARY KEY, shop INTEGER NOT NULL, withAmount INTEGER NOT NULL, usedAmount INTEGER NOT NULL,
    limitNum INTEGER NOT NULL, validDay INTEGER, endTime TEXT, department INTEGER NOT NULL
  );
  CREATE TABLE coupons_taken (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES coupons, account INTEGER NOT NULL REFERENCES accounts,
    createTime TEXT NOT NULL, overTime TEXT NOT NULL, usedFor TEXT
  );
  CREATE INDEX coupons_of ON coupons_taken (account);`,
  () => {
    const add = (withAmount: number, usedAmount: number, more: Partial<CouponRow> = {}) =>
      insert('coupons', {
        shop: 1,
        withAmount: withAmount * 100,
        usedAmount: usedAmount * 100,
        department: 0,
        limitNum: 1,
        validDay: more.endTime ? null : 30,
        ...more,
      });
    const lastDay = (days: number) => ({ endTime: `${dateText(new Date(daysFromNow(days)))} 23:59:59` });
    add(50, 10, { limitNum: 2 });
    add(30, 5, { department: 101, validDay: 7 });
    add(99, 20, { department: 104 });
    add(199, 40, { department: 107 });
    add(59, 8, { department: 102, ...lastDay(24) });
    add(149, 25, { department: 105, ...lastDay(38) });
    add(299, 50, { department: 106, ...lastDay(52) });

    const resident = accountByPhone(demo.resident)!.id;
    giveCoupon(resident, add(80, 15));
    giveCoupon(resident, add(199, 30, lastDay(31)));
    for (const [withAmount, usedAmount, taken, usedFor = null] of [
      [39, 6, -64, 'an order of last month'],
      [129, 20, -58, 'an order of last month'],
      [69, 10, -50],
      [20, 3, -43],
    ] as const)
      giveCoupon(resident, add(withAmount, usedAmount, lastDay(taken + 30)), {
        at: daysFromNow(taken),
        usedFor,
      });
  },
);

const daysFromNow = (days: number) => Date.now() + days * DAY;

function giveCoupon(
  account: number,
  coupon: number,
  { at = Date.now(), usedFor = null as string | null } = {},
) {
  const { validDay, endTime } = row<CouponRow>('SELECT * FROM coupons WHERE id = ?', coupon)!;
  const overTime = endTime ?? timeChange(daysFromNow(validDay!));
  insert('coupons_taken', { coupon, account, createTime: timeChange(at), overTime, usedFor });
}

/** A coupon as the app shows it; `have_Receive` is the number that the user has taken. */
const shownCoupon = (coupon: CouponRow, have_Receive: number): GoodsCoupon => ({
  id: coupon.id,
  type: 1,
  shopId: coupon.shop,
  state: '1',
  have_Receive,
  limitNum: coupon.limitNum,
  withAmount: coupon.withAmount / 100,
  usedAmount: coupon.usedAmount / 100,
  validDay: coupon.validDay,
  endTime: coupon.endTime,
  appointText: coupon.department ? `仅限${nameOfType(coupon.department)}` : '全场通用',
});

/**
 * A coupon that a user holds, as the app shows it; `state` is "1" if it can be used, "2" if it was, "0" if it has
 * expired.
 */
const shownHeld = (
  coupon: CouponRow,
  { account: userId, createTime, overTime }: HeldCoupon,
  state = '1',
) => ({
  ...shownCoupon(coupon, 1),
  state,
  goodsCouponUserEntities: { createTime, overTime, userId },
});

/** Coupons that haven't expired. */
const currentCoupons = () =>
  rows<CouponRow>(
    'SELECT * FROM coupons WHERE endTime IS NULL OR endTime > ? ORDER BY withAmount, id',
    timeChange(Date.now()),
  );

const countTaken = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM coupons_taken WHERE account = ? AND coupon = ?',
    account,
    coupon,
  )!.count;

/**
 * Coupons that are valid for all of the given goods. A coupon can be limited to a department, whose id begins the ids
 * of its types.
 */
function couponsFor(goods: number[]) {
  const found = rows<{ type: number }>(
    `SELECT type FROM goods WHERE payWay = '1' AND id IN (${goods.join()})`,
  );
  if (!goods.length || found.length < new Set(goods).size) return [];
  return currentCoupons().filter(({ department }) =>
    found.every(({ type }) => !department || Math.floor(type / 100) === department),
  );
}

answerAll(goodsCoupons, v.object({ id: id() }), ({ asked, user }) =>
  couponsFor([asked.id]).map((coupon) => shownCoupon(coupon, user ? countTaken(user.id, coupon.id) : 0)),
);

answer(couponCentre, v.object({ ...sizedPaging, type: unread }), ({ asked, user }) => {
  const all = currentCoupons().map((coupon) => shownCoupon(coupon, countTaken(user.id, coupon.id)));
  return pageOf(
    all.filter((coupon) => !isLimitReached(coupon)),
    asked,
  );
});

answer(takeCoupon, v.object({ id: id(), type: unread, shopId: unread, token: unread }), ({ asked, user }) =>
  transaction(() => {
    const coupon = currentCoupons().find(({ id }) => id === asked.id);
    if (!coupon) throw new Refusal('优惠券已失效', 404);
    if (isLimitReached(shownCoupon(coupon, countTaken(user.id, coupon.id))))
      throw new Refusal('您已领取过该优惠券');
    giveCoupon(user.id, coupon.id);
  }),
);

interface HeldCoupon {
  id: number;
  coupon: number;
  account: number;
  createTime: string;
  overTime: string;
}

/** The coupons that a user holds and can still use, one of each kind. */
const usableCoupons = (account: number) =>
  rows<HeldCoupon>(
    `SELECT * FROM coupons_taken WHERE account = ? AND usedFor IS NULL AND overTime > ?
     GROUP BY coupon ORDER BY min(overTime)`,
    account,
    timeChange(Date.now()),
  );

answer(orderCoupons, v.array(v.object({ id: id() })) as never, ({ asked, user }) => {
  const held = new Map(usableCoupons(user.id).map((taken) => [taken.coupon, taken]));
  return couponsFor((asked as { id: number }[]).map(({ id }) => id)).flatMap((coupon) => {
    const taken = held.get(coupon.id);
    return taken ? shownHeld(coupon, taken) : [];
  });
});

/** The user's coupons in one state (see `shownHeld`); the app expects each in a list of its own. */
answer(heldCoupons, v.object({ state: oneOf(['1', '2', '0']) }), ({ asked: { state }, user }) => {
  const found = rows<HeldCoupon & CouponRow>(
    `SELECT coupon, account, createTime, overTime, coupons.* FROM coupons_taken JOIN coupons ON coupons.id = coupon
     WHERE account = ? AND iif(usedFor IS NOT NULL, '2', iif(overTime > ?, '1', '0')) = ?
     ORDER BY createTime DESC, coupons_taken.id DESC LIMIT 100`,
    user.id,
    timeChange(Date.now()),
    state,
  );
  return { list: found.map((one) => [shownHeld(one, one, state)]), lastPage: 1 };
});

/**
 * Uses a user's coupon for a batch of orders, and answers its discount in cents. Call it in the transaction that adds
 * the orders.
 */
export function useCoupon(account: number, coupon: number, goods: number[], cost: number, usedFor: string) {
  const held = usableCoupons(account).find((taken) => taken.coupon === coupon);
  const found = held && couponsFor(goods).find(({ id }) => id === coupon);
  if (!found) throw new Refusal('优惠券不可用，请重新选择');
  if (!isCouponUsable(found, cost)) throw new Refusal('当前金额小于优惠券可用金额');
  run('UPDATE coupons_taken SET usedFor = ? WHERE id = ?', usedFor, held.id);
  return found.usedAmount;
}

export const returnCoupon = (usedFor: string) =>
  run('UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?', usedFor);

/** Returns a coupon to its user when the last order of its batch is closed, or was refunded before it was sent. */
export const returnCouponWithLast = (usedFor: string) =>
  run(
    `UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?1 AND NOT EXISTS (
       SELECT 1 FROM orders WHERE batch = ?1 AND orderState <> ${orderStates.closed}
         AND NOT (orderState = ${orderStates.refunded} AND stage = ${orderStates.paid})
     )`,
    usedFor,
  );

/**
 * Whether the coupon used for a batch is still valid when its remaining orders cost `cost`, in cents; true if no coupon
 * was used.
 */
export function stillHolds(usedFor: string, cost: number) {
  const coupon = row<CouponRow>(
    'SELECT coupons.* FROM coupons_taken JOIN coupons ON coupons.id = coupon WHERE usedFor = ?',
    usedFor,
  );
  return !coupon || isCouponUsable(coupon, cost);
}
