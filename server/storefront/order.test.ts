/*
 * Plays buyers who fill carts, order, pay, cancel and receive goods, and checks after their
 * requests that stock, cart, coupon, points and order states still agree. The tests share one
 * database, but start with a new buyer and with three pieces of each of three SKUs. Many send
 * competing requests at the same moment, since a piece, a coupon or a payment must count once
 * whichever request comes first. Refusals arrive as plain text in place of the usual answer, so
 * they are compared like other results. The imports without names are needed for what those
 * modules set up when they load.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './cart';
import { markCommented } from './order';
import '../account/address';
import { left, newBuyer, officeWorks, sleep, stock, type Buyer, type Made } from '../../tests/buyer';
import { accountByPhone } from '../base/accountRecords';
import { openDatabase, row, rows, run } from '../base/database';
import { points } from '../recycling/drop';
import { MINUTE } from '@/resources/base/time';
import type { CartGroup } from '@/resources/storefront/cart';
import type { GoodsDetails } from '@/resources/storefront/goods';
import type { ParcelStep, StorefrontOrder } from '@/resources/storefront/order';

/**
 * SKUs of goods without specs, three pieces of each: of the estate's own shop (33.33 yuan), of the shop next door
 * (19.90), and for 300 points.
 */
let ours: number, nextDoor: number, forPoints: number;
/**
 * Coupons and the shelf go by goods, while carts and orders go by SKU. An unknown SKU makes this
 * throw.
 */
const goodsOf = (sku: number) => row<{ goods: number }>('SELECT goods FROM skus WHERE id = ?', sku)!.goods;

/**
 * Replaced before each test, so that no cart, used coupon or spent points carry over.
 */
let me: Buyer;
beforeAll(openDatabase);
beforeEach(async () => {
  // Cancels all scheduled jobs, so that orders of other tests don't change.
  run('DELETE FROM due');
  // The underscore parts yuan from cents: 33_33 is 3333 cents.
  ours = stock(`payWay = '1' AND shop = 1`, 33_33);
  nextDoor = stock(`payWay = '1' AND shop = -1`, 19_90);
  forPoints = stock(`payWay = '2'`, 300);
  me = await newBuyer();
});
// The seckill test replaces the clock. Restoring it here also works when that test fails halfway.
afterEach(() => void vi.useRealTimers());

/**
 * Answers the reason if the order can't be closed, and doesn't throw. Tests can therefore send it
 * many times at once.
 */
const close = (id: number) => me.ask('/pointOrder/closeOrder', { id });

/**
 * A new buyer has one coupon that suits these goods. Once an order has used it, it is no longer
 * offered.
 */
const hasCoupon = async () =>
  (await me.ask('/coupon/getOrderAllGoodsCoupon', [{ id: goodsOf(ours) }])).length === 1;

/**
 * Long enough for unpaid orders to run out of time.
 */
const sleepHalfAnHour = () => sleep(30 * MINUTE);

test('of two buyers who want the last piece, one gets it', async () => {
  run('UPDATE skus SET count = 1 WHERE id = ?', ours);
  const buyers = [me, await newBuyer()];
  const told = await Promise.all(
    buyers.map((buyer) => buyer.ask('/pointOrder/addOrders', [buyer.entry({ [ours]: 1 })])),
  );
  // The winner gets a list of orders, which the pattern doesn't match.
  expect(told.filter((said) => /库存不足/.test(said))).toHaveLength(1);
  expect(left(ours)).toBe(0);
});

test('a form that is sent ten times, and once more later, makes one order', async () => {
  await me.ask('/car/addCar', { skuId: ours, goodsNum: 2 });
  await me.ask('/car/addCar', { skuId: nextDoor, goodsNum: 1 });
  const form = { ...me.entry({ [ours]: 2 }, { cart: true }), key: `form of ${me.id}` };
  const told = await Promise.all(Array.from({ length: 10 }, () => me.order(form)));
  // Closing the order first shows that the key of the form still leads to the old order, even when
  // that order can no longer be paid.
  await close(told[0]![0]!.id);
  told.push(await me.order(form));
  expect(new Set(told.map(([made]) => made!.id)).size).toBe(1);
  // Two pieces were taken once and returned by closing: 3 - 2 + 2. The last request took none.
  expect(left(ours)).toBe(3);
  // The ordered goods are no longer in the cart.
  const cart: CartGroup[] = await me.ask('/car/getCar', {});
  expect(cart.flatMap(({ goods }) => goods.map(({ id }) => id))).toEqual([nextDoor]);
});

test('an order is refused if its price or the cart has changed since the page was shown', async () => {
  const all = { [ours]: 2 };
  // Two pieces cost 66.66, so even one cent of difference counts as a change.
  expect(await me.order(me.entry(all, { total: 66.65 }))).toBe('商品价格有变动，请确认后再提交');
  expect(await me.order(me.entry({ [forPoints]: 1 }, { total: 299 }))).toBe('商品价格有变动，请确认后再提交');
  // `total` is the price before the coupon's discount.
  const entries = [all, { [nextDoor]: 1 }].map((skus) =>
    me.entry(skus, { total: 86.56, couponId: me.coupon, cart: true }),
  );
  const inCart = async (): Promise<number[]> =>
    (await me.ask('/car/getCar', {})).flatMap(({ goods }: CartGroup) => goods.map(({ num }) => num));
  await me.ask('/car/addCar', { skuId: ours, goodsNum: 1 });
  await me.ask('/car/addCar', { skuId: nextDoor, goodsNum: 1 });
  // The cart has one piece of `ours`, but the form orders two. The entry for the shop next door
  // would fit and is refused as well, because the entries of a request succeed or fail together.
  expect(await me.order(...entries)).toBe('购物车有变动，请查看购物车或订单');
  expect([left(ours), left(nextDoor), await hasCoupon(), await inCart()]).toEqual([3, 3, true, [1, 1]]);

  // Pieces that another phone has added since stay in the cart.
  await me.ask('/car/addCar', { skuId: ours, goodsNum: 2 });
  expect(await me.order(...entries)).toHaveLength(2);
  // The cart had 1 + 2 = 3 pieces and the order took 2 of them, from the cart and from the stock
  // alike.
  expect([left(ours), await inCart()]).toEqual([1, [1]]);
  expect(await me.order(me.entry({ [forPoints]: 1 }, { total: 300 }))).toHaveLength(1);
});

test('of several bills for the same orders only one can be paid, and none for a closed order', async () => {
  const made = await me.order(me.entry({ [ours]: 1 }), me.entry({ [nextDoor]: 1 }));
  const [first, second] = made.map(({ id }) => id) as [number, number];
  // All three bills contain the second order, so it must be paid whichever of them wins.
  const bills = [await me.billFor(first, second), await me.billFor(second), await me.billFor(first, second)];
  const told = await Promise.all(bills.map(me.pay));
  // Sorting makes the check independent of the winner; Latin letters come before Chinese ones.
  expect(told.sort()).toEqual(['paid', '订单已支付', '订单已支付']);
  expect((await me.orderOf(second)).orderState).toBe(1);
  expect(await close(second)).toBe('订单已支付，无法取消');

  const [{ id }] = (await me.order(me.entry({ [ours]: 1 }))) as [Made];
  // This bill is made while the order is still open, to show that paying checks the state again.
  const late = await me.billFor(id);
  await close(id);
  expect(await me.pay(late)).toBe('订单已关闭');
  expect(await me.billFor(id)).toBe('订单已支付或已关闭');
  // Only the paid order of the first half still holds a piece.
  expect(left(ours)).toBe(2);
});

// The first case sends 20 requests for each of two orders, 40 at once, to show that pieces are
// returned only once.
test.each([
  [
    'its buyer closes them',
    (ids: number[]) => Promise.all(Array.from({ length: 20 }, () => ids.map(close)).flat()),
  ],
  ['their time runs out while the server is off', sleepHalfAnHour],
])('closed orders return their pieces and their coupon once %s', async (_case, end) => {
  // The discount is shared in proportion to the prices: 10 × 66.66 / 86.56 is 7.70 for the first
  // order, which leaves 2.30 for the second.
  const made = await me.order(
    me.entry({ [ours]: 2 }, { couponId: me.coupon }),
    me.entry({ [nextDoor]: 1 }, { couponId: me.coupon }),
  );
  // 66.66 and 19.90, with a discount of 10 on both together.
  expect(made.map(({ payAble }) => payAble)).toEqual([58.96, 17.6]);
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([1, 2, false]);
  const ids = made.map(({ id }) => id);
  await end(ids);
  expect((await Promise.all(ids.map(me.orderOf))).map(({ orderState }) => orderState)).toEqual([-2, -2]);
  // Closing an order again returns nothing more.
  await close(ids[0]!);
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([3, 3, true]);
});

// The number says which of the two requests is sent first.
test.each([0, 1])('of cancelling and paying at the same moment only one succeeds: %i', async (first) => {
  const [{ id }] = (await me.order(me.entry({ [ours]: 2 }, { couponId: me.coupon }))) as [Made];
  const no = await me.billFor(id);
  const steps = [() => close(id), () => me.pay(no)];
  await Promise.all([steps[first]!(), steps[1 - first]!()]);
  const { orderState } = await me.orderOf(id);
  // Paying the same bill again reveals who won: a paid bill answers 'paid' once more, without a
  // second charge.
  const paid = await me.pay(no);
  const now = [orderState, paid, left(ours), await hasCoupon()];
  // Either everything belongs to a paid order or everything was given back. A mixture, such as a
  // closed order that keeps the coupon, matches neither line.
  expect([
    [1, 'paid', 1, false],
    [-2, '订单已关闭', 3, true],
  ]).toContainEqual(now);
});

test('a coupon stays used as long as one of its orders is not closed', async () => {
  const with10Off = { couponId: me.coupon };
  const [first, second] = await me.order(
    me.entry({ [ours]: 2 }, with10Off),
    me.entry({ [nextDoor]: 1 }, with10Off),
  );
  expect(await me.pay(await me.billFor(first!.id))).toBe('paid');
  await close(second!.id);
  sleepHalfAnHour();
  // The time limit has passed for both orders, but the paid one keeps its two pieces and the
  // coupon. Only the piece from next door came back.
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([1, 3, false]);
});

// The minimum lies between 33.33, which is refused elsewhere in these tests, and 33.33 + 19.90 =
// 53.23, which is accepted here.
test("if two orders reach a coupon's minimum only together, closing one takes the discount off the other", async () => {
  const with10Off = { couponId: me.coupon };
  const [first, second] = await me.order(
    me.entry({ [ours]: 1 }, with10Off),
    me.entry({ [nextDoor]: 1 }, with10Off),
  );
  // Made while the discount still applies, so its amount is too low once the other order is
  // closed.
  const cheaper = await me.billFor(first!.id);
  await close(second!.id);
  expect(await me.orderOf(first!.id)).toMatchObject({ payAble: 33.33, coupon: 0 });
  expect(await hasCoupon()).toBe(true);
  expect(await me.pay(cheaper)).toBe('订单金额有变动，请重新付款');
  expect(await me.pay(await me.billFor(first!.id))).toBe('paid');
  const told = () => rows('SELECT 1 FROM notices WHERE account = ?', me.id).length;
  // The buyer has one notice by now. The count must stay the same below, where no order is left to
  // change.
  expect(told()).toBe(1);

  // If both close at the same moment, no order remains whose price could change.
  run('UPDATE skus SET count = 3 WHERE id = ?', ours);
  await me.order(me.entry({ [ours]: 1 }, with10Off), me.entry({ [nextDoor]: 1 }, with10Off));
  sleepHalfAnHour();
  expect([left(ours), await hasCoupon(), told()]).toEqual([3, true, 1]);
});

// The entries are functions because this table is built before `beforeEach` has set the buyer and
// the SKUs. A reason given as a string has to occur in the answer, and need not be all of it.
test.each<[string, () => object[] | Promise<object[]>, string | RegExp]>([
  ['nothing', () => [me.entry({})], '您还没有选择商品哦~'],
  ...[0, -1, 1.5, 1e9, '三', '', null, [1]].map(
    (num) => [`${JSON.stringify(num)} pieces`, () => [me.entry({ [ours]: num })], /有误$/] as never,
  ),
  ['more than there is', () => [me.entry({ [nextDoor]: 1 }), me.entry({ [ours]: 4 })], /库存不足$/],
  ['something unknown', () => [me.entry({ [ours]: 1, 99999: 1 })], '商品已下架，请重新选择'],
  ['two shops together', () => [me.entry({ [ours]: 1, [nextDoor]: 1 })], '这些商品不能放在一个订单里'],
  [
    'goods for money and for points',
    () => [me.entry({ [ours]: 1 }), me.entry({ [forPoints]: 1 })],
    '请分开购买积分商品',
  ],
  ['too few points', () => [me.entry({ [forPoints]: 2 })], '分类积分不足'],
  [
    'another’s address',
    async () => [
      me.entry({ [ours]: 1 }),
      { ...me.entry({ [nextDoor]: 1 }), addressId: (await newBuyer()).address },
    ],
    '请添加地址',
  ],
  [
    'a coupon for larger orders',
    () => [me.entry({ [ours]: 1 }, { couponId: me.coupon })],
    /小于优惠券可用金额$/,
  ],
  ['a coupon of others', () => [me.entry({ [ours]: 3 }, { couponId: me.coupon + 1 })], /^优惠券不可用/],
  [
    'a used coupon',
    async () => {
      await me.order(me.entry({ [ours]: 2 }, { couponId: me.coupon }));
      // Restocks what the first order took, so that the coupon is the only reason to refuse and
      // the stock check at the end holds for this case too.
      run('UPDATE skus SET count = 3 WHERE id = ?', ours);
      return [me.entry({ [ours]: 2 }, { couponId: me.coupon })];
    },
    /^优惠券不可用/,
  ],
])('an order with %s is refused, and takes no stock', async (_case, entries, reason) => {
  const asked = await entries();
  // Read after `entries()`, as the case of the used coupon makes an order of its own there.
  const before = rows('SELECT * FROM orders');
  expect(await me.order(...asked)).toMatch(reason);
  expect(rows('SELECT * FROM orders')).toEqual(before);
  expect([ours, nextDoor, forPoints].map(left)).toEqual([3, 3, 3]);
});

test('points are charged once, and only for goods that cost points', async () => {
  const [money] = await me.order(me.entry({ [ours]: 1 }));
  // Ordering takes no points yet: a new buyer has 500, and the two orders together cost 600.
  const made = [await me.order(me.entry({ [forPoints]: 1 })), await me.order(me.entry({ [forPoints]: 1 }))];
  const [first, second] = made.map(([one]) => one!.id) as [number, number];
  const payWithPoints = (id: number) => me.ask('/pointOrder/payOrder', { id });
  expect(await payWithPoints(money!.id)).toBe('该订单需要用钱支付');
  expect(await me.billFor(first)).toBe('该订单需要用积分支付');

  const told = await Promise.all(Array.from({ length: 10 }, () => payWithPoints(first)));
  // Repeated requests succeed, as the answer to the first one may have been lost.
  expect(new Set(told.map(({ code }) => code))).toEqual(new Set([200]));
  // 500 - 300: ten requests were charged as one.
  expect(points.balance(me.id)).toBe(200);
  // The points were enough to order both, but not to pay for both.
  expect(await payWithPoints(second)).toBe('分类积分不足');
  expect((await me.orderOf(second)).orderState).toBe(0);
});

test('only the buyer can see, close and pay an order', async () => {
  const [{ id }] = (await me.order(me.entry({ [ours]: 1 }))) as [Made];
  const other = await newBuyer();
  // The answer doesn't reveal that the order exists, whichever of these requests asks.
  for (const [path, asked] of Object.entries({
    '/pointOrder/getOrderh': { id },
    '/pointOrder/closeOrder': { id },
    '/pointOrder/payOrder': { id },
    '/pay/mallPay': { orderIds: [id] },
  }))
    expect(await other.ask(path, asked)).toBe('订单不存在');
  expect((await me.orderOf(id)).orderState).toBe(0);
});

test('an order is listed by its kind and state until its buyer deletes it', async () => {
  const [mine, fromNextDoor] = [await me.buy({ [ours]: 1 }), await me.buy({ [nextDoor]: 1 })];
  const exchanged = await me.buy({ [forPoints]: 1 });
  const [open] = (await me.order(me.entry({ [ours]: 1 }))) as [Made];
  const listed = async (asked: object) => {
    const { list }: { list: StorefrontOrder[] } = await me.ask('/pointOrder/getOrderh', {
      ...asked,
      userHide: 1,
    });
    return list.map(({ id }) => id);
  };
  // The newest comes first, and a state of null means any state. The order from next door is
  // missing although it was paid with money: it is found by its shop instead.
  expect(await listed({ payWay: 1, orderState: null })).toEqual([open.id, mine.id]);
  expect(await listed({ payWay: 1, orderState: 0 })).toEqual([open.id]);
  expect(await listed({ payWay: 1, page: 2, size: 1 })).toEqual([mine.id]);
  expect(await listed({ payWay: 2 })).toEqual([exchanged.id]);
  expect(await listed({ shopId: -1 })).toEqual([fromNextDoor.id]);

  const hide = (id: number) => me.ask('/pointOrder/updateHide', { id, userHide: 2 });
  officeWorks();
  await me.ask('/pointOrder/receiving', { id: mine.id, orderState: '1' });
  // Receiving the goods isn't enough to delete the order; it also needs a comment, which
  // `markCommented` records below.
  expect(await hide(mine.id)).toBe('订单还未完成，无法删除');
  const { orderGoodsEntities } = await me.orderOf(mine.id);
  markCommented(accountByPhone(me.phone)!, orderGoodsEntities[0]!.id);
  // Orders with comments are listed among the received ones.
  expect(await listed({ payWay: 1, orderState: 3 })).toEqual([mine.id]);
  await hide(mine.id);
  expect(await listed({ payWay: 1 })).toEqual([open.id]);
  // Deleting only hides the order from the lists. Its buyer can still open it by its id.
  expect((await me.orderOf(mine.id)).orderState).toBe(4);
});

test('a parcel passes its stations, and arrives when the buyer confirms it', async () => {
  const { id } = await me.buy({ [ours]: 1 });
  const shipment = async () => {
    const [line] = (await me.orderOf(id)).orderGoodsEntities;
    return { com: line!.logisticsCode, num: line!.logisticsId };
  };
  // The parcel has no number until the office has worked for the first time.
  expect(await shipment()).toEqual({ com: null, num: null });
  officeWorks();
  const way = async () => {
    const { data }: { data: ParcelStep[] } = await me.ask('/expressage/data', await shipment());
    return data.map(({ status }) => status);
  };
  expect(await way()).toEqual(['揽收']);
  officeWorks();
  expect(await way()).toEqual(['在途', '揽收']);
  await me.ask('/pointOrder/receiving', { id, orderState: '1' });
  officeWorks(20);
  // The latest step comes first. Further work by the office adds nothing after the arrival.
  expect(await way()).toEqual(['签收', '在途', '揽收']);
});

test('the price of a seckill is valid only during its slot', async () => {
  const sql = `SELECT id FROM goods WHERE payWay = '1' AND id % 3 = 0 AND other <> '[]'`;
  const details = (): Promise<GoodsDetails> => me.ask('/pointGoods/getGoodOne', row<{ id: number }>(sql)!);
  const { recentTime, skuEntityList } = await details();
  // The last option in stock, since with a single spec group later options cost more than the
  // goods' own price. A price taken from the goods instead of the SKU would then be noticed.
  const { id: sku, activityPrice, killPrice } = skuEntityList.findLast(({ count }) => count > 0)!;
  await me.ask('/car/addCar', { skuId: sku, goodsNum: 1 });
  const { start, end } = recentTime!;
  // A slot includes its start but not its end: at the very end the usual price is back, and the
  // next seckill is announced.
  for (const [time, seckill] of [
    [new Date(start).getTime() + 1000, true],
    [new Date(end).getTime() - 1000, true],
    [new Date(end).getTime(), false],
  ] as const) {
    // Only `Date` is faked, so that the timers which requests may wait for keep running.
    vi.useFakeTimers({ toFake: ['Date'], now: time });
    const price = seckill ? killPrice : activityPrice;
    expect((await details()).isActivity).toBe(seckill ? '2' : '1');
    const [group]: CartGroup[] = await me.ask('/car/getCar', {});
    expect(group!.goods[0]!.activityPrice).toBe(price);
    expect((await me.order(me.entry({ [sku]: 1 })))[0]!.payAble).toBe(price);
  }
});

test('a cart takes no more pieces than the stock has, and pieces can always be removed', async () => {
  // A success is an object with a message, a refusal is the text itself.
  const change = (skuId: number, goodsNum: unknown, path = '/car/incrementCar') =>
    me.ask(path, { skuId, goodsNum }).then((told) => told.message ?? told);
  expect(await change(ours, 2, '/car/addCar')).toBe('成功');
  // With two pieces in the cart and three in stock, adding 2 would make 4 and removing 2 would
  // leave none.
  for (const [sku, num, reason] of [
    [ours, 2, '商品库存不足'],
    [ours, -2, '商品数量至少为1'],
    [ours, 0.5, '商品数量有误'],
    [forPoints, 1, '该商品已下架'],
  ] as const)
    expect(await change(sku, num)).toBe(reason);
  // 2 + 1 = 3 is exactly the stock, and so still allowed. It also shows that the refused changes
  // left the cart as it was.
  expect(await change(ours, 1)).toBe('成功');

  run('UPDATE skus SET count = 0 WHERE id = ?', ours);
  run('UPDATE goods SET onShelf = 0 WHERE id = ?', goodsOf(ours));
  // Removing is checked against neither stock nor shelf, or buyers couldn't reduce goods that have
  // sold out.
  expect(await change(ours, -1)).toBe('成功');
  run('UPDATE goods SET onShelf = 1 WHERE id = ?', goodsOf(ours));
  const [group]: CartGroup[] = await me.ask('/car/getCar', {});
  expect(group!.goods).toMatchObject([{ id: ours, num: 2 }]);
});
