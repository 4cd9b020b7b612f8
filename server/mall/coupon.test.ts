/*
 * Checks the limit on how many coupons one person can take, and which goods a restricted coupon is
 * offered with. The first test goes through requests as a user, the second calls `couponsFor`
 * directly for all goods.
 */
import { beforeAll, expect, test } from 'vitest';
import './goodsPage';
import './user';
import { couponsFor } from './coupon';
import { categoriesOf, findGoods } from './goods';
import { person } from '../../tests/person';
import { openDatabase, row } from '../base/database';
import { mallUser } from '@/resources/account/mallUser';
import { receiveCoupon, type MallCoupon } from '@/resources/mall/coupon';
import { goodsDetail } from '@/resources/mall/goods';

let me: ReturnType<typeof person>;
beforeAll(() => {
  openDatabase();
  me = person('13900000022');
});

test('twenty taps on a coupon give what it allows', async () => {
  const { id, each } = row<{ id: number; each: number }>('SELECT * FROM mall_coupons WHERE each = 2')!;
  const tap = () => me.askMall(receiveCoupon, { coupon_id: id });
  // All twenty requests start before any is awaited. With `each` at 2, the first two leave 1 and
  // 0, and the other eighteen get the same refusal, which the set reduces to one.
  const answers = await Promise.all(Array.from({ length: 20 }, tap));
  expect(answers.slice(0, each)).toEqual([{ rest: 1 }, { rest: 0 }]);
  expect(new Set(answers.slice(each))).toEqual(new Set(['您已领取过该优惠券']));
  expect((await me.askMall(mallUser, undefined)).coupon).toBe(each);
  const coupons: MallCoupon[] = (await me.askMall(goodsDetail, { id: 1 })).goods.goods_coupon_center;
  // Exactly one coupon is marked as received, since the mark needs the full number taken.
  expect(coupons.filter(({ is_receive }) => is_receive)).toMatchObject([{ id }]);
});

test('a coupon stands on the pages of those goods that it is for', () => {
  // `WHERE of` skips coupons whose column is null, which are those without this restriction.
  const one = (what: string) =>
    row<{ id: number; of: number }>(`SELECT id, ${what} AS of FROM mall_coupons WHERE of`)!;
  const [forCategory, forGoods] = [one('category'), one('goods')];
  const shownOn = ({ id }: { id: number }) =>
    findGoods('1').filter((goods) => couponsFor(goods).some((coupon) => coupon.id === id));
  expect(shownOn(forGoods).map(({ id }) => id)).toEqual([forGoods.of]);
  // Goods stand two levels below it.
  const some = shownOn(forCategory);
  // Without this, the next check would also pass on an empty list.
  expect(some.length).toBeGreaterThan(1);
  expect(some.every((goods) => categoriesOf(goods).includes(forCategory.of))).toBe(true);
});
