import * as v from 'valibot';
import { accountByPhone, demo } from '../base/accounts';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { id } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { goodsCoupons, orderCoupons, takeCoupon, type GoodsCoupon } from '@/resources/storefront/coupon';

interface CouponRow {
  id: number;
  shop: number;
  /** In cents. */
  withAmount: number;
  usedAmount: number;
  limitNum: number;
  validDay: number;
  /** The department whose goods it is for; 0 for all. */
  department: number;
}

// Who has taken a coupon, until when it is good, and the orders that it was used for.
table(
  `CREATE TABLE coupons (
    id INTEGER PRIMARY KEY, shop INTEGER NOT NULL, withAmount INTEGER NOT NULL, usedAmount INTEGER NOT NULL,
    limitNum INTEGER NOT NULL, validDay INTEGER NOT NULL, department INTEGER NOT NULL
  );
  CREATE TABLE coupons_taken (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES coupons, account INTEGER NOT NULL REFERENCES accounts,
    createTime TEXT NOT NULL, overTime TEXT NOT NULL, usedFor TEXT
  );
  CREATE INDEX coupons_of ON coupons_taken (account);`,
  () => {
    const add = (withAmount: number, usedAmount: number, department = 0, limitNum = 1) =>
      insert('coupons', {
        ...{ shop: 1, withAmount: withAmount * 100, usedAmount: usedAmount * 100, department },
        ...{ limitNum, validDay: 30 },
      });
    add(50, 10, 0, 2);
    add(30, 5, 101);
    add(99, 20, 104);
    add(199, 40, 107);
    take(accountByPhone(demo.resident)!.id, add(80, 15));
  },
);

const DAY = 86_400_000;

function take(account: number, coupon: number) {
  const { validDay } = row<CouponRow>('SELECT * FROM coupons WHERE id = ?', coupon)!;
  const [createTime, overTime] = [0, validDay].map((days) => timeChange(Date.now() + days * DAY));
  insert('coupons_taken', { coupon, account, createTime: createTime!, overTime: overTime! });
}

const shown = (coupon: CouponRow, have_Receive: number): GoodsCoupon => ({
  ...{ id: coupon.id, type: 1, shopId: coupon.shop, state: '1', have_Receive, limitNum: coupon.limitNum },
  ...{ withAmount: coupon.withAmount / 100, usedAmount: coupon.usedAmount / 100 },
  ...{ validDay: coupon.validDay, endTime: null },
});

const takenBy = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM coupons_taken WHERE account = ? AND coupon = ?',
    ...[account, coupon],
  )!.count;

/** Coupons that hold for all of some goods, by the departments that their kinds belong to. */
function couponsFor(goods: number[]) {
  const found = rows<{ type: number }>(
    `SELECT type FROM goods WHERE payWay = '1' AND id IN (${goods.join()})`,
  );
  if (!goods.length || found.length < new Set(goods).size) return [];
  return rows<CouponRow>('SELECT * FROM coupons ORDER BY withAmount, id').filter(({ department }) =>
    found.every(({ type }) => !department || Math.floor(type / 100) === department),
  );
}

answerAll(goodsCoupons, v.object({ id: id() }), ({ asked, user }) =>
  couponsFor([asked.id]).map((coupon) => shown(coupon, user ? takenBy(user.id, coupon.id) : 0)),
);

answer(takeCoupon, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const coupon = row<CouponRow>('SELECT * FROM coupons WHERE id = ?', asked.id);
    if (!coupon) throw new Refusal('优惠券不存在', 404);
    if (takenBy(user.id, coupon.id) >= coupon.limitNum) throw new Refusal('您已领取过该优惠券');
    take(user.id, coupon.id);
  }),
);

interface Taken {
  id: number;
  coupon: number;
  createTime: string;
  overTime: string;
}

/** What somebody holds and can still use, one of each kind. */
const usable = (account: number) =>
  rows<Taken>(
    `SELECT * FROM coupons_taken WHERE account = ? AND usedFor IS NULL AND overTime > ?
     GROUP BY coupon ORDER BY min(overTime)`,
    ...[account, timeChange(Date.now())],
  );

answer(orderCoupons, v.array(v.object({ id: id() })) as never, ({ asked, user }) => {
  const held = new Map(usable(user.id).map((taken) => [taken.coupon, taken]));
  return couponsFor((asked as { id: number }[]).map(({ id }) => id)).flatMap((coupon) => {
    const taken = held.get(coupon.id);
    if (!taken) return [];
    const { createTime, overTime } = taken;
    return { ...shown(coupon, 1), goodsCouponUserEntities: { createTime, overTime, userId: user.id } };
  });
});

/**
 * Uses somebody's coupon for some orders, and answers what it takes off, in cents; belongs into the transaction
 * that makes them.
 */
export function useCoupon(account: number, coupon: number, goods: number[], cost: number, usedFor: string) {
  const held = usable(account).find((taken) => taken.coupon === coupon);
  const found = held && couponsFor(goods).find(({ id }) => id === coupon);
  if (!found) throw new Refusal('优惠券不可用，请重新选择');
  if (cost < found.withAmount || cost <= found.usedAmount) throw new Refusal('当前金额小于优惠券可用金额');
  run('UPDATE coupons_taken SET usedFor = ? WHERE id = ?', usedFor, held.id);
  return found.usedAmount;
}

/** The orders that it was used for don't exist any more. */
export const giveCouponBack = (usedFor: string) =>
  run('UPDATE coupons_taken SET usedFor = NULL WHERE usedFor = ?', usedFor);
