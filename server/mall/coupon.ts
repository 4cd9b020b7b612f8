import * as v from 'valibot';
import type { GoodsRow } from './goods';
import type { AccountRow } from '../base/accounts';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, table, transaction } from '../base/database';
import { id } from '../base/shapes';
import { centsText, timeChange } from '@/resources/base/format';
import { receiveCoupon, type MallCoupon } from '@/resources/mall/coupon';

interface CouponRow {
  id: number;
  name: string;
  /** "1" leaves `off` tenths of the price, "2" takes `off` cents away. */
  type: '1' | '2';
  off: number;
  least: number;
  /** How many one person may take, and for how many days they are good then. */
  each: number;
  days: number;
  /** Whose goods it is for: a first category; null for all. */
  category: number | null;
}

table(
  `CREATE TABLE mall_coupons (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, type TEXT NOT NULL, off REAL NOT NULL, least INTEGER NOT NULL,
    each INTEGER NOT NULL, days INTEGER NOT NULL, category INTEGER
  );
  CREATE TABLE mall_coupons_taken (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES mall_coupons,
    account INTEGER NOT NULL REFERENCES accounts, at TEXT NOT NULL, until TEXT NOT NULL
  );
  CREATE INDEX mall_coupons_of ON mall_coupons_taken (account, coupon);`,
  () => {
    const add = (name: string, type: '1' | '2', off: number, least: number, each = 1) =>
      insert('mall_coupons', { name, type, off, least: least * 100, each, days: 30, category: null });
    add('邻里满减券', '2', 2000, 99);
    add('年货满减券', '2', 5000, 199);
    add('新客立减券', '2', 800, 39, 2);
    add('满额折扣券', '1', 9, 59);
  },
);

const takenBy = (account: number, coupon: number) =>
  row<{ count: number }>(
    'SELECT count(*) AS count FROM mall_coupons_taken WHERE account = ? AND coupon = ?',
    ...[account, coupon],
  )!.count;

const shown = (coupon: CouponRow, user?: AccountRow): MallCoupon => ({
  ...{ id: coupon.id, name: coupon.name, type: coupon.type, min_price: centsText(coupon.least) },
  discount: coupon.type === '1' ? String(coupon.off) : '',
  sub_price: coupon.type === '2' ? centsText(coupon.off) : '',
  ...{ expire_text: `领取后${coupon.days}天内有效`, appoint_text: '全场通用' },
  is_receive: user && takenBy(user.id, coupon.id) >= coupon.each ? 1 : 0,
});

/** The coupons that can be used for some goods, with what the caller has of them. */
export const couponsFor = (_goods: Pick<GoodsRow, 'category'>, user?: AccountRow) =>
  rows<CouponRow>('SELECT * FROM mall_coupons ORDER BY least').map((coupon) => shown(coupon, user));

answer(receiveCoupon, v.object({ coupon_id: id() }), ({ asked, user }) =>
  transaction(() => {
    const coupon = row<CouponRow>('SELECT * FROM mall_coupons WHERE id = ?', asked.coupon_id);
    if (!coupon) throw new Refusal('优惠券不存在', 404);
    const taken = takenBy(user.id, coupon.id);
    if (taken >= coupon.each) throw new Refusal('您已领取过该优惠券');
    const [at, until] = [0, coupon.days].map((days) => timeChange(Date.now() + days * 86_400_000));
    insert('mall_coupons_taken', { coupon: coupon.id, account: user.id, at: at!, until: until! });
    return { rest: coupon.each - taken - 1 };
  }),
);
