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

/** A coupon that users can take, a certain number of times. */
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
  /** The department whose goods the coupon is for, such as 101 for fruit and vegetables; 0 for all goods. */
  department: number;
}

// `coupons` has those that users can take, `coupons_taken` those that they have taken. A taken coupon is valid until
// `overTime`. `usedFor` is the batch of orders for which it was used, and null until then; orders that are submitted
// together are a batch.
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
    /** Adds a coupon by its minimum and its discount in yuan. */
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
    /** For a coupon that is valid until the end of the day `days` from now. */
    const lastDay = (days: number) => ({ endTime: `${dateText(new Date(daysFromNow(days)))} 23:59:59` });
    // The departments' ids follow the order of `catalogue` in `goodsSeeds.ts`.
    add(50, 10, { limitNum: 2 });
    add(30, 5, { department: 101, validDay: 7 });
    add(99, 20, { department: 104 });
    add(199, 40, { department: 107 });
    add(59, 8, { department: 102, ...lastDay(24) });
    add(149, 25, { department: 105, ...lastDay(38) });
    add(299, 50, { department: 106, ...lastDay(52) });

    // The demo resident has two usable coupons, two used and two expired ones. `takenDay` is in days from now.
    const resident = accountByPhone(demo.resident)!.id;
    giveCoupon(resident, add(80, 15));
    giveCoupon(resident, add(199, 30, lastDay(31)));
    for (const [withAmount, usedAmount, takenDay, usedFor = null] of [
      [39, 6, -64, 'an order of last month'],
      [129, 20, -58, 'an order of last month'],
      [69, 10, -50],
      [20, 3, -43],
    ] as const)
      giveCoupon(resident, add(withAmount, usedAmount, lastDay(takenDay + 30)), {
        at: daysFromNow(takenDay),
        usedFor,
      });
  },
);

const daysFromNow = (days: number) => Date.now() + days * DAY;

/** Gives a coupon to a user, as if the user had taken it at the time `at`. */
function giveCoupon(
  account: number,
  coupon: number,
  { at = Date.now(), usedFor = null as string | null } = {},
) {
  const { validDay, endTime } = row<CouponRow>('SELECT * FROM coupons WHERE id = ?', coupon)!;
  const overTime = endTime ?? timeChange(daysFromNow(validDay!));
  insert('coupons_taken', { coupon, account, createTime: timeChange(at), overTime, usedFor });
}

/** A coupon as the app gets it, in yuan; `have_Receive` is how many of these coupons the user has taken. */
const shownCoupon = (coupon: CouponRow, have_Receive: number): GoodsCoupon => ({
  id: coupon.id,
  // Always the same here: the app only sends it back when the user takes the coupon.
  type: 1,
  shopId: coupon.shop,
  // It can be used.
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
 * A coupon that a user has taken, as the app gets it. `state` is "1" if it can be used, "2" if it was used, "0" if it
 * has expired.
 */
const shownHeld = (
  coupon: CouponRow,
  { account: userId, createTime, overTime }: HeldCoupon,
  state = '1',
) => ({
  ...shownCoupon(coupon, 1), // the user has taken this one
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
 * Coupons that are valid for all of the given goods; there are none for goods that cost points. A coupon can be limited
 * to a department: its id (101) is the beginning of the ids of its types of goods (10101, 10102 …).
 */
function couponsFor(goods: number[]) {
  const goodsForMoney = rows<{ type: number }>(
    `SELECT type FROM goods WHERE payWay = '1' AND id IN (${goods.join()})`,
  );
  const areAllForMoney = goodsForMoney.length === new Set(goods).size;
  if (!goods.length || !areAllForMoney) return [];
  return currentCoupons().filter(({ department }) =>
    goodsForMoney.every(({ type }) => !department || Math.floor(type / 100) === department),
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

/** A coupon that a user has taken; `coupon` is the id of its `CouponRow`. */
interface HeldCoupon {
  id: number;
  coupon: number;
  account: number;
  createTime: string;
  overTime: string;
}

/**
 * The coupons that a user has taken and can still use. Of several equal ones, only the first to expire: `min(overTime)`
 * makes SQLite answer that row of each group.
 */
const usableCoupons = (account: number) =>
  rows<HeldCoupon>(
    `SELECT * FROM coupons_taken WHERE account = ? AND usedFor IS NULL AND overTime > ?
     GROUP BY coupon ORDER BY min(overTime)`,
    account,
    timeChange(Date.now()),
  );

// The goods of the order come as a list. The types of `answer` don't cover lists, so both ends are cast.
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
  // Each row has the columns of both tables.
  return { list: found.map((coupon) => [shownHeld(coupon, coupon, state)]), lastPage: 1 };
});

/**
 * Uses a user's coupon for the batch of orders `usedFor`, whose goods cost `cost` cents, and answers its discount in
 * cents. Call it in the transaction that adds the orders.
 */
export function redeemCoupon(
  account: number,
  coupon: number,
  goods: number[],
  cost: number,
  usedFor: string,
) {
  const held = usableCoupons(account).find((taken) => taken.coupon === coupon);
  const terms = held && couponsFor(goods).find(({ id }) => id === coupon);
  if (!terms) throw new Refusal('优惠券不可用，请重新选择');
  if (!isCouponUsable(terms, cost)) throw new Refusal('当前金额小于优惠券可用金额');
  run('UPDATE coupons_taken SET usedFor = ? WHERE id = ?', usedFor, held.id);
  return terms.usedAmount;
}

/** Returns the coupon that was used for a batch of orders, if there was one. */
export const returnCoupon = (usedFor: string) =>
  run('UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?', usedFor);

/**
 * Returns the coupon of a batch once each of its orders is closed, or was refunded before it was sent. The `stage` of
 * an order is its progress without regard to refunds.
 */
export const returnCouponAfterLast = (usedFor: string) =>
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
export function isCouponStillValid(usedFor: string, cost: number) {
  const coupon = row<CouponRow>(
    'SELECT coupons.* FROM coupons_taken JOIN coupons ON coupons.id = coupon WHERE usedFor = ?',
    usedFor,
  );
  return !coupon || isCouponUsable(coupon, cost);
}
