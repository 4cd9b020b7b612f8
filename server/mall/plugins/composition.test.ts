/*
 * Tests bundles from their pages to the refund of a single piece, using the bundles of the seeds.
 * `goodsIn` reads a bundle's goods from its detail page and `entry` turns a choice of them into
 * one order form, so expected amounts come from the prices that buyers see. The database is opened
 * once for all tests, so a test that changes goods can affect those after it.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './composition';
import './fullReduce';
import { officeWorks } from '../../../tests/buyer';
import { fillShelves, newBuyer, type MallBuyer } from '../../../tests/mallBuyer';
import { askMall } from '../../../tests/person';
import { linesOf } from '../orderRecords';
import { openDatabase, row, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { confirmOrder } from '@/resources/mall/orders/order';
import { refundable } from '@/resources/mall/orders/refund';
import {
  bundleDetail,
  bundleList,
  whyUnavailable,
  type GoodsInBundle,
} from '@/resources/mall/plugins/composition';

let me: MallBuyer;
beforeAll(() => openDatabase());
beforeEach(async () => {
  fillShelves();
  me = await newBuyer();
});

const bundleNamed = (name: string) =>
  row<{ id: number }>('SELECT id FROM mall_compositions WHERE name = ?', name)!.id;
/**
 * The order is that of the seeds, so in a free bundle the first goods are the host. The tests take
 * goods apart by position and depend on this.
 */
const goodsIn = async (composition_id: number): Promise<GoodsInBundle[]> =>
  (await askMall(bundleDetail, { composition_id })).bundle.goods;

/** The order form for some goods of a bundle, each in its first kind that is in stock. */
const entry = (composition_id: number, goods: GoodsInBundle[], num: unknown = 1, more: object = {}) => {
  // Goods without a kind in stock make this throw, so callers must choose goods that are
  // available.
  const [first, ...others] = goods.map(({ id, attr }) =>
    me.shop({ id: attr.find(({ stock }) => stock)!.id, goods: id, mch: 0 }, num),
  );
  // All goods go into the form of the first one, because the sale checks the lines of one order
  // together against the bundle. Separate forms would each lack the other goods.
  const goods_list = [first!, ...others].flatMap((one) => one.goods_list);
  return [{ ...first!, goods_list, composition_id, ...more }] as Parameters<MallBuyer['order']>[0];
};

test('a free bundle costs what its page says, less a coupon, and the order shows it as a bundle', async () => {
  const id = bundleNamed('一个人的热早饭');
  const [pan, , , honey] = await goodsIn(id);
  const before = mallMoney.balance(me.id);
  const list = entry(id, [pan!, honey!], 2, { user_coupon_id: me.coupon });
  const { mch_list, total_price } = await me.preview(list, {}, 'composition');
  // Prices are in yuan and two pieces of each are ordered, hence 200: goods at 30.00 and 20.00
  // would make 10000 cents.
  const cents = (Number(pan!.price_min) + Number(honey!.price_min)) * 200;
  const saved = ((Number(pan!.off) + Number(honey!.off)) * 2).toFixed(2);
  expect(mch_list[0]!.composition_list).toMatchObject([{ type: 2, composition_price: saved }]);
  // The coupon takes off 10.00 and the delivery fee is added, as neither is part of the bundle's
  // price.
  const due = cents - 10_00 + Number(mch_list[0]!.express_price) * 100;
  expect(Number(total_price) * 100).toBeCloseTo(due);
  await me.pay(await me.order(list, {}, 'composition'));
  expect(before - mallMoney.balance(me.id)).toBeCloseTo(due);
  const { composition_list } = await me.detail();
  // The order shows the bundle's total before the coupon, so it is compared with `cents` and not
  // with `due`.
  expect(composition_list).toMatchObject([{ type: 2, total_price: (cents / 100).toFixed(2) }]);
  expect(composition_list![0]!.goods_list).toHaveLength(2);

  officeWorks(2);
  await me.askMall(confirmOrder, { id: me.last() });
  const [first] = linesOf(me.last());
  // The coupon is spread over the lines by their cost. If the pan made up 60.00 of 100.00, it
  // would bear 6.00 of the coupon and 54.00 could be refunded.
  const share = (10_00 * (Number(pan!.price_min) * 200)) / cents;
  const { refund_price_text } = (await me.askMall(refundable, { id: first!.id })).detail;
  // The share is seldom a whole number of cents, so a difference of less than one cent is allowed
  // for rounding.
  expect(Math.abs(Number(refund_price_text) * 100 - (Number(pan!.price_min) * 200 - share))).toBeLessThan(1);
});

test('the bundles of the seeds cost less than their goods bought separately with the mall’s promotion', async () => {
  const { list } = await askMall(bundleList, { page: 1, size: 50 });
  for (const { id, type, name } of list) {
    const [host, ...others] = await goodsIn(id);
    // A fixed bundle can only be bought whole. A free one is also tried as the host with each
    // single other goods, the smallest orders it permits.
    const choices = [[host!, ...others], ...(type === 2 ? others.map((one) => [host!, one]) : [])];
    for (const chosen of choices)
      for (const num of [1, 2]) {
        // Both previews use the same form and differ only in the sale, so the totals can be
        // compared directly. Two pieces are tried as well, since the promotion, which bundles
        // don't get, depends on the amount.
        const [form] = entry(id, chosen, num, { send_type: 'offline' });
        const asBundle = await me.preview([form!], {}, 'composition');
        const separately = await me.preview([form!]);
        expect(Number(asBundle.total_price), `${num} × ${name}`).toBeLessThan(Number(separately.total_price));
      }
  }
});

test('orders that don’t match the bundle are refused with a reason, and change nothing', async () => {
  const [fixed, free] = [bundleNamed('从头暖到脚三件套'), bundleNamed('一个人的热早饭')];
  const [scarf, gloves, socks] = await goodsIn(fixed);
  const [pan, eggs] = await goodsIn(free);
  // Compared again at the end, so that a refusal that still took something from the buyer would
  // show.
  const before = me.has();
  // Each form breaks one rule: goods missing, foreign or repeated, no host, the host alone, an
  // unknown bundle, or a wrong number of pieces.
  const refusals: [ReturnType<typeof entry>, string][] = [
    [entry(fixed, [scarf!, gloves!]), '固定套餐的商品不能单独购买'],
    [entry(fixed, [scarf!, gloves!, socks!, pan!]), '商品和套餐不一致'],
    [entry(free, [eggs!]), '搭配套餐必须包含主商品'],
    [entry(free, [pan!]), '请至少再选一件搭配商品'],
    [entry(free, [pan!, eggs!, eggs!]), '商品和套餐不一致'],
    [entry(9999, [pan!, eggs!]), '套餐不存在'],
    [entry(free, [pan!, eggs!], 0), '商品数量有误'],
    [entry(free, [pan!, eggs!], -1), '商品数量有误'],
    [entry(free, [pan!, eggs!], 1.5), '商品数量有误'],
    [entry(free, [pan!, eggs!], 9999), '库存不足'],
  ];
  for (const [list, reason] of refusals) expect(await me.submit(list, {}, 'composition')).toContain(reason);
  const uneven = entry(free, [pan!, eggs!]);
  // `entry` gives all lines the same number, so the second is changed afterwards: 1 and 2 pieces
  // don't make whole bundles.
  uneven[0]!.goods_list[1]!.num = 2;
  expect(await me.submit(uneven, {}, 'composition')).toContain('数量要一样');
  expect(me.has()).toEqual(before);
});

test('a fixed bundle is found by the names of its goods, as long as all are in stock', async () => {
  const id = bundleNamed('猫咪开荤');
  const goods = await goodsIn(id);
  const names = async (keyword = '') =>
    (await askMall(bundleList, { page: 1, keyword })).list.map(({ name }: { name: string }) => name);
  // The keyword appears in the name of one of the goods but not in the bundle's own name, so this
  // match can only come from the goods.
  expect(await names('小鱼')).toEqual(['猫咪开荤']);
  // One sold-out part is enough to close a fixed bundle, so the search no longer finds it, while
  // the other bundles stay listed.
  run('UPDATE mall_attrs SET stock = 0 WHERE goods = ?', goods[1]!.id);
  expect(await names('小鱼')).toEqual([]);
  expect((await names()).length).toBeGreaterThanOrEqual(5);
});

test('goods that aren’t available count neither for a bundle’s lowest price nor for its discount', async () => {
  const id = bundleNamed('雪天出门这样穿');
  const [coat, ...others] = await goodsIn(id);
  // Sorted by price, because a free bundle costs least as the host with its cheapest available
  // companion.
  const [first, second] = others.sort((one, other) => Number(one.price_min) - Number(other.price_min));
  const priceAndDiscount = async () => {
    const { min_composition_price: least, max_discount: saved } = (
      await askMall(bundleDetail, { composition_id: id })
    ).bundle;
    // Taking off the coat's price leaves that of the cheapest companion. `toFixed` removes the
    // traces of floating-point subtraction.
    return [Number(least) - Number(coat!.price_min), Number(saved)].map((yuan) => yuan.toFixed(2));
  };
  // A sold-out kind at 1.00 yuan must not become the coat's lowest price while other kinds are in
  // stock.
  run('UPDATE mall_attrs SET price = 100 WHERE id = ?', coat!.attr.find(({ stock }) => !stock)!.id);
  expect(await priceAndDiscount()).toEqual([first!.price_min, '105.00']);
  // Without the cheapest companion, the next one sets the lowest price and its discount leaves the
  // sum: if it were 20.00, 105.00 would become 85.00.
  run('UPDATE mall_goods SET shelved = 0 WHERE id = ?', first!.id);
  expect(await priceAndDiscount()).toEqual([second!.price_min, (105 - Number(first!.off)).toFixed(2)]);
  // Put back because the next test uses the same database and expects all goods to be available.
  run('UPDATE mall_goods SET shelved = 1 WHERE id = ?', first!.id);
});

test('all goods in the bundles of the seeds are available', async () => {
  const { list } = await askMall(bundleList, { page: 1, size: 50 });
  // A free bundle stays listed as long as the host and one companion can be bought, so each of its
  // goods has to be checked separately.
  const goods = await Promise.all(list.map(({ id }: { id: number }) => goodsIn(id)));
  expect(goods.flat().filter((one) => whyUnavailable({ goods: one }))).toEqual([]);
});
