/*
 * Exercises the rules for coupons, and those for posters of cards, against one database that is
 * opened once and filled with the seed data. Most tests set the scene by calling server functions
 * such as `giveCoupon` and `raiseLevel` directly, then look at the result through the calls the
 * app uses. A refused call yields its message as a plain string, so refusals are compared with
 * text. Coupons are picked by their properties or names, which ties the expected sums to the
 * seeds.
 */
import { beforeAll, expect, test } from 'vitest';
import '../posters/poster';
import { giveCard } from './card';
import { couponsFor, unusedCouponsOf, giveCoupon } from './coupon';
import { findGoods } from '../goods/goods';
import { categoriesOf } from '../goods/shelves';
import { raiseLevel } from '../member';
import { newBuyer, stock } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { openDatabase, row, rows, run } from '../../base/database';
import '../../storefront/goods';
import { mallUser } from '@/resources/account/mallUser';
import { usableCoupons } from '@/resources/mall/orders/checkout';
import {
  couponDetail,
  couponList,
  givenCoupon,
  heldCoupon,
  receiveCoupon,
  receiveLevelCoupon,
  receiveShownCoupon,
  type CouponRecord,
  type MallCoupon,
} from '@/resources/mall/people/coupon';
import { goodsDetail } from '@/resources/mall/goods/goods';
import { cardPoster, couponPoster } from '@/resources/mall/posters/poster';

/**
 * The id of a coupon kind that meets a condition in SQL. If none does, reading `id` throws, so a
 * changed seed shows up here at once.
 */
const kind = (where: string) => row<{ id: number }>(`SELECT id FROM mall_coupons WHERE ${where}`)!.id;

/**
 * Shared by several tests, with whatever it has gained so far. The first test counts its coupons
 * exactly, so nothing may give it one earlier.
 */
let me: ReturnType<typeof person>;
beforeAll(() => {
  openDatabase();
  me = person('13900000022');
});

test('twenty taps on a coupon give no more than a user may take', async () => {
  const { id, each } = row<{ id: number; each: number }>('SELECT * FROM mall_coupons WHERE each = 2')!;
  const tap = () => me.askMall(receiveCoupon, { coupon_id: id });
  const answers = await Promise.all(Array.from({ length: 20 }, tap));
  // `Promise.all` keeps the order of the requests. With `each` = 2, the first tap finds none taken
  // and answers 2 - 0 - 1 = 1, the second 2 - 1 - 1 = 0; the other 18 are refused.
  expect(answers.slice(0, each)).toEqual([{ rest: 1 }, { rest: 0 }]);
  expect(new Set(answers.slice(each))).toEqual(new Set(['您已领取过该优惠券']));
  expect((await me.askMall(mallUser, undefined)).coupon).toBe(each);
  const coupons: MallCoupon[] = (await me.askMall(goodsDetail, { id: 1 })).goods.goods_coupon_center;
  expect(coupons.filter(({ is_receive }) => is_receive)).toMatchObject([{ id }]);
});

test('a coupon shows on the pages of the goods to which it applies', () => {
  // SQLite lets WHERE use the alias `of`, and null doesn't count as true, so kinds without such a
  // restriction drop out.
  const one = (what: string) =>
    row<{ id: number; of: number }>(`SELECT id, ${what} AS of FROM mall_coupons WHERE of`)!;
  const [forCategory, forGoods] = [one('category'), one('goods')];
  const shownOn = ({ id }: { id: number }) =>
    findGoods('1').filter((goods) => couponsFor(goods).some((coupon) => coupon.id === id));
  expect(shownOn(forGoods).map(({ id }) => id)).toEqual([forGoods.of]);
  // The goods are in categories two levels below.
  const some = shownOn(forCategory);
  expect(some.length).toBeGreaterThan(1);
  expect(some.every((goods) => categoriesOf(goods).includes(forCategory.of))).toBe(true);
});

test('each type of coupon has its own call, and coupons for members need the level', async () => {
  const buyer = person('13900000023');
  const [offered, ofLevel, onlyGiven] = ['each = 1 AND level = 0', 'level = 2', 'each = 0'].map(kind);
  const roads = [receiveCoupon, receiveShownCoupon, receiveLevelCoupon];
  // A refusal is a string without `rest` and becomes 'no'. It takes `??` here: a `rest` of 0 is a
  // success and must stay.
  const tryAll = async (coupon_id = 0) =>
    Promise.all(roads.map(async (road) => (await buyer.askMall(road, { coupon_id })).rest ?? 'no'));
  expect(await tryAll(ofLevel)).toEqual(['no', 'no', 'no']);
  raiseLevel(buyer.id, 1);
  expect(await tryAll(ofLevel)).toEqual(['no', 'no', 'no']);
  raiseLevel(buyer.id, 2);
  expect(await tryAll(ofLevel)).toEqual(['no', 'no', 0]);
  // Kinds with `each` = 0 are refused by `takeableCoupon` before the level is even looked at.
  expect(await tryAll(onlyGiven)).toEqual(['no', 'no', 'no']);
  expect(await buyer.askMall(receiveLevelCoupon, { coupon_id: offered! })).toBe('该优惠券不限会员等级');
  // The refused attempts have left nothing behind.
  expect(unusedCouponsOf(buyer.id).map(({ coupon }) => coupon)).toEqual([ofLevel]);

  const statusFor = async (who: typeof buyer.askMall, coupon_id = 0) =>
    ((await who(couponDetail, { coupon_id })) as { list: CouponRecord }).list.status;
  expect([await statusFor(buyer.askMall, ofLevel), await statusFor(buyer.askMall, offered)]).toEqual([1, 0]);
  // A visitor's level is unknown; this user doesn't have the level.
  expect([await statusFor(askMall, ofLevel), await statusFor(me.askMall, ofLevel)]).toEqual([0, 5]);
});

test('a user’s coupons are listed in the right tab, and other users can’t see them', async () => {
  const buyer = await newBuyer();
  // Three of these at 100 yuan make 300, which reaches the 199 that the coupon needs.
  const goods = stock('彩虹风筝', 100_00);
  // `giveCoupon` doesn't check `each`, so one user can get three of a kind that may be taken once.
  // The kind is valid for 30 days: a wait of -40 makes it end 10 days ago.
  const [over, spent, good] = [-40, 0, 0].map((wait) =>
    giveCoupon(buyer.id, kind(`name = '年货满减券'`), wait),
  );
  await buyer.order([buyer.shop(goods, 3, { user_coupon_id: spent })]);
  const tab = async (status: number) =>
    ((await buyer.askMall(couponList, { status, page: 1, size: 10 })) as { list: CouponRecord[] }).list.map(
      ({ id }) => id,
    );
  expect([await tab(1), await tab(2), await tab(3)]).toEqual([[buyer.coupon, good], [spent], [over]]);

  const asked = { user_coupon_id: over! };
  expect((await buyer.askMall(heldCoupon, asked)).list).toMatchObject({
    id: over,
    status: 3,
    expire_type: 2,
  });
  // `heldBy` searches only the asking user's coupons, so another user's is refused like one that
  // doesn't exist.
  expect(await me.askMall(heldCoupon, asked)).toBe('优惠券不存在');
});

test('a coupon for members only applies while its holder has the level, and says so', async () => {
  const buyer = await newBuyer();
  const goods = stock('彩虹风筝', 200_00);
  raiseLevel(buyer.id, 2);
  const held = giveCoupon(buyer.id, kind('level = 2'));
  const entry = buyer.shop(goods, 1, { user_coupon_id: held });
  const listed = async (is_cant_use_list: 0 | 1) =>
    (await buyer.askMall(usableCoupons, { form_data: entry, is_cant_use_list })).list;
  expect(await listed(0)).toContainEqual(expect.objectContaining({ id: held }));
  // The level is checked whenever a discount is calculated, not just when the coupon is taken.
  // Lowering it here therefore disables a coupon already held.
  run('UPDATE mall_members SET level = 1 WHERE account = ?', buyer.id);
  // `toMatchObject` also compares the length of the list, so the buyer's other coupon must not
  // appear among the unusable ones.
  expect(await listed(1)).toMatchObject([{ id: held, level_name: '金卡会员' }]);
  expect(await buyer.submit([entry])).toBe('优惠券不可用，请重新选择');
});

test('a discount takes off its limit at most', async () => {
  const buyer = await newBuyer();
  // `giveCoupon` ignores the level, but `couponDiscount` answers nothing for a holder below level
  // 3.
  raiseLevel(buyer.id, 3);
  const goods = stock('彩虹风筝', 500_00);
  const held = giveCoupon(buyer.id, kind(`name = '会员折扣券'`));
  const off = async (num: number) =>
    (await buyer.preview([buyer.shop(goods, num, { user_coupon_id: held })])).mch_list[0]!
      .coupon_discount_price;
  // At 8.5 tenths of the price, 500 yuan would give 75 off; the limit is 50. At 100 yuan, just
  // above the required 99, the discount of 15 stays below it.
  expect(await off(1)).toBe('50.00');
  stock('彩虹风筝', 100_00);
  expect(await off(1)).toBe('15.00');
});

test('a coupon with its own amount shows and takes off exactly that', async () => {
  const buyer = await newBuyer();
  const goods = stock('彩虹风筝', 100_00);
  // The last argument is in cents: 3.47 yuan in place of the kind's usual 10. The required price
  // of 79 still comes from the kind.
  const held = giveCoupon(buyer.id, kind(`name = '老邻居感谢券'`), 0, 'share 1', 3_47);
  const share = expect.objectContaining({ id: held, sub_price: '3.47', min_price: '79.00' });
  expect((await buyer.askMall(couponList, { status: 1, page: 1, size: 10 })).list).toContainEqual(share);
  expect((await buyer.askMall(heldCoupon, { user_coupon_id: held })).list).toEqual(share);

  const entry = buyer.shop(goods, 1, { user_coupon_id: held });
  const { list } = await buyer.askMall(usableCoupons, { form_data: entry, is_cant_use_list: 0 });
  expect(list).toMatchObject([
    { id: buyer.coupon, sub_price: '10.00' },
    { id: held, sub_price: '3.47' },
  ]);
  expect((await buyer.preview([entry])).mch_list[0]!.coupon_discount_price).toBe('3.47');
});

test('there are posters only for coupons and cards that the user can give away', async () => {
  const sendable = rows<{ id: number; sendable: 0 | 1 }>('SELECT id, sendable FROM mall_cards');
  const [free, own] = [1, 0].map((may) => sendable.find((card) => card.sendable === may)!.id);
  const [card, ownCard] = [giveCard(me.id, free!), giveCard(me.id, own!)];
  const other = person('13900000024');
  expect((await me.askMall(cardPoster, { cardId: card })).pic_url).toMatch(/\.png$/);
  expect(await me.askMall(cardPoster, { cardId: ownCard })).toBe('该卡券不能转赠');
  expect(await other.askMall(cardPoster, { cardId: card })).toBe('卡券不存在');

  // `sharedCoupon` refuses every coupon with a level, whoever asks, so a user and a visitor get
  // the same message.
  const coupon_id = kind('level = 1');
  for (const asked of [
    me.askMall(couponPoster, { coupon_id }),
    askMall(givenCoupon, { coupon_id, user_id: 0 }),
  ])
    expect(await asked).toBe('该优惠券仅限会员领取');
});
