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
  allTaken,
  couponCentre,
  couponHolds,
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
  /** In cents. */
  withAmount: number;
  usedAmount: number;
  limitNum: number;
  /** It is good for so many days from taking, or until its last day is over. */
  validDay: number | null;
  endTime: string | null;
  /** The department whose goods it is for; 0 for all. */
  department: number;
}

// Who has taken a coupon, until when it is good, and the orders that it was used for.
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
    take(resident, add(80, 15));
    take(resident, add(199, 30, lastDay(31)));
    for (const [withAmount, usedAmount, taken, usedFor = null] of [
      [39, 6, -64, 'an order of last month'],
      [129, 20, -58, 'an order of last month'],
      [69, 10, -50],
      [20, 3, -43],
    ] as const)
      take(resident, add(withAmount, usedAmount, lastDay(taken + 30)), { at: daysFromNow(taken), usedFor });
  },
);

const daysFromNow = (days: number) => Date.now() + days * DAY;

function take(account: number, coupon: number, { at = Date.now(), usedFor = null as string | null } = {}) {
  const { validDay, endTime } = row<CouponRow>('SELECT * FROM coupons WHERE id = ?', coupon)!;
  const overTime = endTime ?? timeChange(daysFromNow(validDay!));
  insert('coupons_taken', { coupon, account, createTime: timeChange(at), overTime, usedFor });
}

const shown = (coupon: CouponRow, have_Receive: number): GoodsCoupon => ({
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

/** One that somebody holds. */
const shownHeld = (coupon: CouponRow, { account: userId, createTime, overTime }: Taken, state = '1') => ({
  ...shown(coupon, 1),
  state,
  goodsCouponUserEntities: { createTime, overTime, userId },
});

/** Those whose last day isn't over. */
const current = () =>
  rows<CouponRow>(
    'SELECT * FROM coupons WHERE endTime IS NULL OR endTime > ? ORDER BY withAmount, id',
    timeChange(Date.now()),
  );

const takenBy = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM coupons_taken WHERE account = ? AND coupon = ?',
    account,
    coupon,
  )!.count;

/** Coupons that hold for all of some goods, by the departments that their kinds belong to. */
function couponsFor(goods: number[]) {
  const found = rows<{ type: number }>(
    `SELECT type FROM goods WHERE payWay = '1' AND id IN (${goods.join()})`,
  );
  if (!goods.length || found.length < new Set(goods).size) return [];
  return current().filter(({ department }) =>
    found.every(({ type }) => !department || Math.floor(type / 100) === department),
  );
}

answerAll(goodsCoupons, v.object({ id: id() }), ({ asked, user }) =>
  couponsFor([asked.id]).map((coupon) => shown(coupon, user ? takenBy(user.id, coupon.id) : 0)),
);

answer(couponCentre, v.object({ ...sizedPaging, type: unread }), ({ asked, user }) => {
  const all = current().map((coupon) => shown(coupon, takenBy(user.id, coupon.id)));
  return pageOf(
    all.filter((coupon) => !allTaken(coupon)),
    asked,
  );
});

answer(takeCoupon, v.object({ id: id(), type: unread, shopId: unread, token: unread }), ({ asked, user }) =>
  transaction(() => {
    const coupon = current().find(({ id }) => id === asked.id);
    if (!coupon) throw new Refusal('优惠券已失效', 404);
    if (allTaken(shown(coupon, takenBy(user.id, coupon.id)))) throw new Refusal('您已领取过该优惠券');
    take(user.id, coupon.id);
  }),
);

interface Taken {
  id: number;
  coupon: number;
  account: number;
  createTime: string;
  overTime: string;
}

/** What somebody holds and can still use, one of each kind. */
const usable = (account: number) =>
  rows<Taken>(
    `SELECT * FROM coupons_taken WHERE account = ? AND usedFor IS NULL AND overTime > ?
     GROUP BY coupon ORDER BY min(overTime)`,
    account,
    timeChange(Date.now()),
  );

answer(orderCoupons, v.array(v.object({ id: id() })) as never, ({ asked, user }) => {
  const held = new Map(usable(user.id).map((taken) => [taken.coupon, taken]));
  return couponsFor((asked as { id: number }[]).map(({ id }) => id)).flatMap((coupon) => {
    const taken = held.get(coupon.id);
    return taken ? shownHeld(coupon, taken) : [];
  });
});

answer(heldCoupons, v.object({ state: oneOf(['1', '2', '0']) }), ({ asked: { state }, user }) => {
  const found = rows<Taken & CouponRow>(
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
 * Uses somebody's coupon for some orders, and answers what it takes off, in cents; belongs into the transaction
 * that makes them.
 */
export function useCoupon(account: number, coupon: number, goods: number[], cost: number, usedFor: string) {
  const held = usable(account).find((taken) => taken.coupon === coupon);
  const found = held && couponsFor(goods).find(({ id }) => id === coupon);
  if (!found) throw new Refusal('优惠券不可用，请重新选择');
  if (!couponHolds(found, cost)) throw new Refusal('当前金额小于优惠券可用金额');
  run('UPDATE coupons_taken SET usedFor = ? WHERE id = ?', usedFor, held.id);
  return found.usedAmount;
}

export const returnCoupon = (usedFor: string) =>
  run('UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?', usedFor);

/** One of the orders that it was used for together is closed, or refunded unsent: it comes back with the last of them. */
export const returnCouponWithLast = (usedFor: string) =>
  run(
    `UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?1 AND NOT EXISTS (
       SELECT 1 FROM orders WHERE batch = ?1 AND orderState <> ${orderStates.closed}
         AND NOT (orderState = ${orderStates.refunded} AND stage = ${orderStates.paid})
     )`,
    usedFor,
  );

/**
 * Whether somebody's coupon still counts for what is left of the orders that it was used for together, in cents; where
 * they have none it does.
 */
export function stillHolds(usedFor: string, cost: number) {
  const coupon = row<CouponRow>(
    'SELECT coupons.* FROM coupons_taken JOIN coupons ON coupons.id = coupon WHERE usedFor = ?',
    usedFor,
  );
  return !coupon || couponHolds(coupon, cost);
}
