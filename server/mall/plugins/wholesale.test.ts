/*
 * Tests wholesale buying from a test buyer's side: quantity discounts, the smallest order, the
 * cart, stock, member prices and the list of goods. The tests share one database, so a price or
 * stock that a test changes stays changed unless it is set again, while the buyer and their
 * balance are new for each test. The helpers turn a list of piece counts into a checkout form or a
 * cart request, matching counts to the kinds of the goods by position. Expected sums are partly
 * fixed prices in yuan and partly amounts in cents, so several checks convert between the two.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './wholesale';
import './fullReduce';
import { fillShelves, newBuyer, often, type Kind, type MallBuyer } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { insert, openDatabase, row, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { closeOrder } from '../orders/orderSteps';
import { findGoods } from '../goods/goods';
import { editCart, type CartLine } from '@/resources/mall/orders/cart';
import { costOf } from '@/resources/mall/orders/cartLines';
import type { MallGoods } from '@/resources/mall/goods/goods';
import { costInQuantity } from '@/resources/mall/plugins/wholesale';
import {
  addToWholesaleCart,
  wholesaleCategories,
  wholesaleDetail,
  wholesaleList,
  type WholesaleGoods,
} from '@/resources/mall/plugins/wholesaleGoods';

let me: MallBuyer;
let shirts: WholesaleGoods;
beforeAll(() => {
  openDatabase();
  fillShelves();
});
// `me` has to be set before `detail` is called, as that asks in the name of `me` by default. The
// stock is filled up again because orders of earlier tests have taken pieces from it.
beforeEach(async () => {
  me = await newBuyer();
  mallMoney.change(me.id, 5000_00, '余额充值');
  shirts = await detail('纯棉圆领T恤');
  run('UPDATE mall_attrs SET stock = 100 WHERE goods = ?', shirts.id);
});

/**
 * `instr(…) = 1` matches names that begin with the text, and the first match is taken. A name
 * without any match throws here.
 */
const goodsNamed = (name: string) => findGoods('instr(name, ?) = 1', name)[0]!.id;
const detail = async (name: string, who: Pick<MallBuyer, 'askMall'> = me) =>
  ((await who.askMall(wholesaleDetail, { id: goodsNamed(name) })) as { detail: WholesaleGoods }).detail;

/** The order form for some goods; `nums` are the pieces of their kinds, in order. */
const entry = ({ id, mch_id, attr }: WholesaleGoods, nums: unknown[], more = {}) => {
  // `me.shop` builds the fields around the goods from this makeshift kind, and its own
  // `goods_list` is then replaced by the one above. A `cart_id` of 0 stands for goods ordered
  // directly; tests that order from the cart fill it in afterwards.
  const kind = { id: 0, goods: id, mch: mch_id } as Kind;
  const goods_list = nums.map((num, at) => ({
    id,
    num,
    cat_id: 0,
    cart_id: 0,
    goods_attr_id: attr[at]!.id,
    attrs: [],
  }));
  return { ...me.shop(kind, 1, { send_type: 'express', ...more }), goods_list } as ReturnType<typeof me.shop>;
};
const preview = (goods: WholesaleGoods, nums: number[], more = {}) =>
  me.preview([entry(goods, nums, more)], {}, 'wholesale');
/**
 * `nums` is `unknown[]` so that tests can send invalid numbers past the type check. Kinds beyond
 * the end of `nums` are left out of the request.
 */
const addToCart = (goods: WholesaleGoods, nums: unknown[], more = {}) =>
  me.askMall(addToWholesaleCart, {
    attr: nums.map((number, at) => ({ ...goods.attr[at]!, number })) as { id: number; number: number }[],
    ...more,
  });
const lines = async () => (await me.cart()).flatMap(({ goods_list }): CartLine[] => goods_list);

test('the pieces of all kinds count for the discount, and the lines add up to the cent', async () => {
  // 60 pieces together cost 22.50 instead of 25.00 each, though no line alone has enough pieces
  // for that.
  const { total_price, mch_list } = await preview(shirts, [12, 24, 24]);
  expect(total_price).toBe('1350.00');
  expect(mch_list[0]!.goods_list.map((line) => line.total_original_price)).toEqual([
    '270.00',
    '540.00',
    '540.00',
  ]);
  // 29 pieces are still below the discount's step, so they cost the full 25.00 each.
  expect((await preview(shirts, [5, 24])).total_price).toBe('725.00');

  run('UPDATE mall_attrs SET price = 115 WHERE goods = ?', shirts.id);
  // 30 pieces at 90% of 1.15 cost 31.05. Rounding each line by itself would give 7.25 + 11.39 +
  // 12.42 = 31.06, a cent too much.
  expect((await preview(shirts, [7, 11, 12])).mch_list[0]!.total_goods_original_price).toBe('31.05');
  // `beforeEach` resets only the stock, so the price has to be restored here for the later tests.
  run('UPDATE mall_attrs SET price = 2500 WHERE goods = ?', shirts.id);

  // Kinds with different prices get the same amount off.
  const bears = await detail('抱抱熊');
  const bearLines = (await preview(bears, [4, 6])).mch_list[0]!.goods_list;
  // That is 71.00 and 121.00 for a piece.
  expect(bearLines.map((line) => line.total_original_price)).toEqual(['284.00', '726.00']);
});

test('pages show the price of a piece in the smallest order; with less stock than that, goods are sold out', async () => {
  const soap = await detail('泡沫洗手液');
  expect(soap).toMatchObject({ min_number: 6, price_min: '18.90', attr: [{ price: '19.90' }] });
  const listed = async () => {
    const { list } = await me.askMall(wholesaleList, { cat_id: 0, page: 1, size: 100 });
    return (list as MallGoods[]).find(({ id }) => id === soap.id);
  };
  expect(await listed()).toMatchObject({ price: '18.90' });
  run('UPDATE mall_attrs SET stock = 5 WHERE goods = ?', soap.id);
  // 5 pieces are left, but the smallest order is 6, so both pages report none.
  expect([(await detail('泡沫洗手液')).goods_num, (await listed())!.goods_stock]).toEqual([0, 0]);
  run('UPDATE mall_attrs SET stock = 21 WHERE goods = ?', soap.id);
});

test('the cart shows the same price as the order', async () => {
  expect(await addToCart(shirts, [12, 24])).toBe('添加成功');
  expect(await addToCart(shirts, [6, 4])).toBe('添加成功');
  const all = await lines();
  // The second call adds to the lines of the first: 12 + 6 and 24 + 4. The kind that was added
  // last comes first. Neither line would get the discount alone, but their 46 pieces do.
  expect(all.map(({ num, price, alone, min_number }) => [num, price, alone, min_number])).toEqual([
    [28, '22.50', '25.00', 10],
    [18, '22.50', '25.00', 10],
  ]);
  const bought = entry(shirts, [18, 28]);
  // The form lists the kinds in the opposite order of the cart, hence `1 - at`.
  bought.goods_list.forEach((line, at) => (line.cart_id = all[1 - at]!.id));
  const { total_price } = await me.preview([bought]);
  expect(Number(total_price) * 100).toBe(costOf(all));

  const before = mallMoney.balance(me.id);
  await me.pay(await me.order([bought]));
  expect(before - mallMoney.balance(me.id)).toBe(46 * 22_50);
  expect(await lines()).toEqual([]);
});

test('fewer pieces than the minimum can’t be ordered, neither directly nor from the cart', async () => {
  expect(await me.submit([entry(shirts, [5, 4])], {}, 'wholesale')).toContain('10件起售');
  expect(await addToCart(shirts, [5, 4])).toBe('至少采购10件');
  await addToCart(shirts, [5, 5]);
  const [line] = await lines();
  // Adding checks the minimum, but a line in the cart can be reduced below it later. That is why
  // the order has to check it again.
  await me.askMall(editCart, { id: line!.id, num: 4 });
  const bought = entry(shirts, [5, 4]);
  const all = await lines();
  bought.goods_list.forEach((one) => {
    one.cart_id = all.find(({ goods_attr_id }) => goods_attr_id === one.goods_attr_id)!.id;
  });
  expect(await me.submit([bought])).toContain('10件起售');
  expect(me.orders()).toEqual([]);
});

test('invalid numbers and more pieces than the stock are refused, and change nothing', async () => {
  const before = me.has();
  // The valid 20 pieces beside the odd number must not get through either: one bad number refuses
  // the whole request.
  for (const odd of [0, -1, 1.5, 'x']) {
    expect(await addToCart(shirts, [20, odd])).toBe('商品数量有误');
    expect(await me.submit([entry(shirts, [20, odd])], {}, 'wholesale')).toBe('商品数量有误');
  }
  expect(await addToCart(shirts, [20, 101])).toBe('库存不足');
  expect(await addToCart(shirts, [])).toBe('请先选择数量');
  expect(await me.askMall(addToWholesaleCart, { attr: [{ id: 999_999, number: 20 }] })).toBe('请先选规格');
  // A kind that exists, but whose goods aren't sold wholesale.
  const kite = row<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ?', goodsNamed('彩虹风筝'))!;
  expect(await me.askMall(addToWholesaleCart, { attr: [{ ...kite, number: 20 }] })).toBe(
    '该商品没有参加批发',
  );
  expect(await me.submit([entry(shirts, [20, 101])], {}, 'wholesale')).toContain('库存不足');
  expect(me.has()).toEqual(before);
});

test('twenty taps fill the cart once and create one order; closing it unpaid returns its pieces', async () => {
  // The shared `key` makes the repeated requests count as one. Without it, the numbers in the cart
  // would add up.
  await often(() => addToCart(shirts, [12, 24], { key: `fill ${me.id}` }));
  expect((await lines()).map(({ num }) => num)).toEqual([24, 12]);
  const list = [entry(shirts, [12, 24])];
  await often(() => me.submit(list, { key: `buy ${me.id}` }, 'wholesale'));
  expect(me.orders()).toHaveLength(1);
  const left = () => row('SELECT sum(stock) AS left FROM mall_attrs WHERE goods = ?', shirts.id);
  // The shirts have nine kinds with 100 pieces each, and the order takes 12 + 24 of them.
  expect(left()).toEqual({ left: 900 - 36 });
  closeOrder(me.last());
  expect(left()).toEqual({ left: 900 });
});

test('member prices, the mall’s promotion, coupons and points apply; the member card doesn’t', async () => {
  const coats = await detail('羊羔绒短外套');
  run('UPDATE mall_attrs SET stock = 50 WHERE goods = ?', coats.id);
  expect(coats).toMatchObject({ level_show: 2, vip_card_appoint: { discount: '' } });
  const [shop] = (await preview(coats, [10, 10], { user_coupon_id: me.coupon, use_integral: 1 })).mch_list;
  // 20 pieces at 90% of 239.00.
  expect(shop).toMatchObject({ total_goods_original_price: '4302.00', coupon_discount_price: '10.00' });
  expect(Number(shop!.full_reduce_price)).toBeGreaterThan(0);
  expect(Number(shop!.integral_deduction_price)).toBeGreaterThan(0);

  // Picker, cart and checkout page show a member the same price.
  insert('mall_members', { account: me.id, level: 1 });
  const { level_show, attr, wholesaleGoods } = await detail('羊羔绒短外套');
  expect(level_show).toBe(1);
  // The price arrives as text in yuan. Rounding removes the floating-point error of the
  // multiplication, so that `cost` is computed from whole cents.
  const each = Math.round(Number(attr[0]!.price_member) * 100);
  const cost = costInQuantity(wholesaleGoods, each * 20, 20);
  await addToCart(coats, [10, 10]);
  expect(costOf(await lines())).toBe(cost);
  const [asMember] = (await preview(coats, [10, 10])).mch_list;
  // The deduction is the gap between the 4302.00 that others pay for these 20 pieces and the
  // member's cost, which is in cents.
  expect(Number(asMember!.member_deduction_price_count)).toBeCloseTo(4302 - cost / 100);
});

test('the seeds have goods in all categories, and their steps can be reached by the stock', async () => {
  const visitor = person('13900000031');
  const { list: categories } = (await visitor.askMall(wholesaleCategories, undefined)) as {
    list: { id: number; name: string }[];
  };
  expect(categories[0]).toEqual({ id: 0, name: '全部' });
  const found = async (cat_id: number, page = 1, size = 100) =>
    ((await visitor.askMall(wholesaleList, { cat_id, page, size })) as { list: MallGoods[] }).list;
  const all = await found(0);
  expect(all.length).toBeGreaterThanOrEqual(12);
  // Joined in the order of the categories, their lists must equal the full list. So goods missing
  // from all categories, or listed in two, would fail here.
  expect((await Promise.all(categories.slice(1).map(({ id }) => found(id)))).flat()).toEqual(all);
  expect([...(await found(0, 1, 10)), ...(await found(0, 2, 10))]).toEqual(all.slice(0, 20));
  for (const { wholesaleGoods: terms, sign, goods_stock } of all) {
    const steps = terms!.wholesale_rules.map(({ num }) => num);
    // Sorts a copy, since `sort` changes its array and would otherwise make the comparison pass
    // for any order.
    expect(steps).toEqual([...steps].sort((one, other) => one - other));
    expect(steps[0]).toBeGreaterThan(1);
    // The stock is enough for the last step but one.
    expect(goods_stock).toBeGreaterThanOrEqual(steps.at(-2)!);
    expect(sign).toBe('wholesale');
  }
});
