import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './cart';
import './order';
import '../account/address';
import { person } from '../../tests/person';
import { openDatabase, row, rows, run } from '../base/database';
import { wait } from '../base/due';
import { points } from '../recycling/drop';
import type { CartGroup } from '@/resources/storefront/cart';
import type { GoodsDetails } from '@/resources/storefront/goods';
import type { OrderEntry, PointOrder } from '@/resources/storefront/order';

type Buyer = Awaited<ReturnType<typeof newBuyer>>;
type Made = Pick<PointOrder, 'id' | 'payAble'>[];

let phones = 0;
/** Somebody with an address, 500 points and a coupon: 10 yuan off 50. */
async function newBuyer() {
  const phone = `136${String(++phones).padStart(8, '0')}`;
  const { id, ask } = person(phone);
  await ask('/recycle/addAddress', { userName: '林晓梅', phone, detailed: '和平路36号' });
  await ask('/coupon/getUserGoodsCoupon', { id: coupon });
  points.change(id, 500, '新居民注册奖励');
  const [{ id: address }] = await ask('/recycle/address', {});
  return { id, ask, address };
}

/** Goods without specs: three of them at 33.33 yuan, of the shop next door at 19.90, and for 300 points. */
let ours: number, nextDoor: number, forPoints: number;
function stock(where: string, price: number) {
  const sql = `SELECT skus.id FROM skus JOIN goods ON goods.id = goods WHERE other = '[]' AND ${where}`;
  const { id } = row<{ id: number }>(sql)!;
  run('UPDATE skus SET activity = ?, kill = ?, count = 3 WHERE id = ?', price, price, id);
  return id;
}
const left = (sku: number) => row<{ count: number }>('SELECT count FROM skus WHERE id = ?', sku)!.count;
const goodsOf = (sku: number) => row<{ goods: number }>('SELECT goods FROM skus WHERE id = ?', sku)!.goods;

let coupon: number;
let me: Buyer;
beforeAll(() => {
  openDatabase();
  coupon = row<{ id: number }>('SELECT id FROM coupons WHERE withAmount = 5000')!.id;
});
beforeEach(async () => {
  // What other tests have ordered stays as it is.
  run('DELETE FROM due');
  ours = stock(`payWay = '1' AND shop = 1`, 33_33);
  nextDoor = stock(`payWay = '1' AND shop = -1`, 19_90);
  forPoints = stock(`payWay = '2'`, 300);
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

const entryFor = (buyer: Buyer, skuIdMap: object, more: Partial<OrderEntry> = {}) => ({
  ...{ addressId: buyer.address, couponId: '' as const, shopUser: 1, shopId: 1, skuIdMap },
  ...{ remark: '', cart: false, ...more },
});
const entry = (skuIdMap: object, more?: Partial<OrderEntry>) => entryFor(me, skuIdMap, more);
const order = (...entries: object[]): Promise<Made> => me.ask('/pointOrder/addOrders', entries);
const orderOf = async (id: number): Promise<PointOrder> =>
  (await me.ask('/pointOrder/getOrderh', { id })).list[0];
const close = (id: number) => me.ask('/pointOrder/closeOrder', { id });

/** Opens a bill, as the phone's payment app gets it, or answers why not. */
const billFor = async (...orderIds: number[]) => {
  const told: string = await me.ask('/pay/zfbMallPay', { orderIds });
  return new URLSearchParams(told).get('out_trade_no') ?? told;
};
/** What the payment app says once the person has confirmed. */
const pay = async (no: string) => {
  const told = await me.ask('/local/provider/pay', { no, provider: 'alipay' });
  return told.code === 200 ? 'paid' : told;
};

const hasCoupon = async () =>
  (await me.ask('/coupon/getOrderAllGoodsCoupon', [{ id: goodsOf(ours) }])).length === 1;

/** Half an hour passes in which the server is off. */
function sleepHalfAnHour() {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30 * 60_000 });
  wait();
}

test('two people want the last piece, and one gets it', async () => {
  run('UPDATE skus SET count = 1 WHERE id = ?', ours);
  const buyers = [me, await newBuyer()];
  const told = await Promise.all(
    buyers.map((buyer) => buyer.ask('/pointOrder/addOrders', [entryFor(buyer, { [ours]: 1 })])),
  );
  expect(told.filter((said) => /库存不足/.test(said))).toHaveLength(1);
  expect(left(ours)).toBe(0);
});

test('a form that is sent ten times, and once more after its answer got lost, is one order', async () => {
  await me.ask('/car/addCar', { skuId: ours, goodsNum: 2 });
  await me.ask('/car/addCar', { skuId: nextDoor, goodsNum: 1 });
  const form = { ...entry({ [ours]: 2 }, { cart: true }), key: `form of ${me.id}` };
  const told = await Promise.all(Array.from({ length: 10 }, () => order(form)));
  await close(told[0]![0]!.id);
  told.push(await order(form));
  expect(new Set(told.map(([made]) => made!.id)).size).toBe(1);
  expect(left(ours)).toBe(3);
  // What was ordered has left the cart.
  const cart: CartGroup[] = await me.ask('/car/getCar', {});
  expect(cart.flatMap(({ goods }) => goods.map(({ id }) => id))).toEqual([nextDoor]);
});

test('of two bills for the same orders one is paid, and none for an order that is closed', async () => {
  const made = await order(entry({ [ours]: 1 }), entry({ [nextDoor]: 1 }));
  const [first, second] = made.map(({ id }) => id) as [number, number];
  const bills = [await billFor(first, second), await billFor(second), await billFor(first, second)];
  const told = await Promise.all(bills.map(pay));
  expect(told.sort()).toEqual(['paid', '订单已支付', '订单已支付']);
  expect((await orderOf(second)).orderState).toBe(1);
  expect(await close(second)).toBe('订单已支付，无法取消');

  const [{ id }] = (await order(entry({ [ours]: 1 }))) as [Made[0]];
  const late = await billFor(id);
  await close(id);
  expect(await pay(late)).toBe('订单已关闭');
  expect(await billFor(id)).toBe('订单已支付或已关闭');
  expect(left(ours)).toBe(2);
});

test.each([
  ['its buyer closes them', (ids: number[]) => Promise.all(ids.map(close))],
  ['their time runs out while the server is off', sleepHalfAnHour],
])('orders give back their pieces and their coupon once %s', async (_case, end) => {
  const made = await order(
    entry({ [ours]: 2 }, { couponId: coupon }),
    entry({ [nextDoor]: 1 }, { couponId: coupon }),
  );
  // 66.66 and 19.90, and 10 off both together.
  expect(made.map(({ payAble }) => payAble)).toEqual([58.96, 17.6]);
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([1, 2, false]);
  const ids = made.map(({ id }) => id);
  await end(ids);
  expect((await Promise.all(ids.map(orderOf))).map(({ orderState }) => orderState)).toEqual([-2, -2]);
  // Closing again gives nothing back twice.
  await close(ids[0]!);
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([3, 3, true]);
});

test('a coupon is used up as long as one of its orders stands', async () => {
  const with10Off = { couponId: coupon };
  const [first, second] = await order(entry({ [ours]: 2 }, with10Off), entry({ [nextDoor]: 1 }, with10Off));
  expect(await pay(await billFor(first!.id))).toBe('paid');
  await close(second!.id);
  sleepHalfAnHour();
  expect([left(ours), left(nextDoor), await hasCoupon()]).toEqual([1, 3, false]);
});

test.each<[string, () => object[] | Promise<object[]>, string | RegExp]>([
  ['nothing', () => [entry({})], '您还没有选择商品哦~'],
  ...[0, -1, 1.5, 1e9, '三', '', null, [1]].map(
    (num) => [`${JSON.stringify(num)} pieces`, () => [entry({ [ours]: num })], /有误$/] as never,
  ),
  ['more than there is', () => [entry({ [nextDoor]: 1 }), entry({ [ours]: 4 })], /库存不足$/],
  ['something unknown', () => [entry({ [ours]: 1, 99999: 1 })], '商品已下架，请重新选择'],
  ['two shops together', () => [entry({ [ours]: 1, [nextDoor]: 1 })], '这些商品不能放在一个订单里'],
  [
    'goods for money and for points',
    () => [entry({ [ours]: 1 }), entry({ [forPoints]: 1 })],
    '请分开购买积分商品',
  ],
  ['too few points', () => [entry({ [forPoints]: 2 })], '积分不足'],
  [
    'another’s address',
    async () => [
      entry({ [ours]: 1 }),
      { ...entry({ [nextDoor]: 1 }), addressId: (await newBuyer()).address },
    ],
    '请添加地址',
  ],
  ['a coupon for larger orders', () => [entry({ [ours]: 1 }, { couponId: coupon })], /小于优惠券可用金额$/],
  ['a coupon of others', () => [entry({ [ours]: 3 }, { couponId: coupon + 1 })], /^优惠券不可用/],
  [
    'a used coupon',
    async () => {
      await order(entry({ [ours]: 2 }, { couponId: coupon }));
      run('UPDATE skus SET count = 3 WHERE id = ?', ours);
      return [entry({ [ours]: 2 }, { couponId: coupon })];
    },
    /^优惠券不可用/,
  ],
])('%s: the order is refused, and takes nothing', async (_case, entries, reason) => {
  const asked = await entries();
  const before = rows('SELECT * FROM orders');
  expect(await order(...asked)).toMatch(reason);
  expect(rows('SELECT * FROM orders')).toEqual(before);
  expect([ours, nextDoor, forPoints].map(left)).toEqual([3, 3, 3]);
});

test('points pay once, and only for what costs points', async () => {
  const [money] = await order(entry({ [ours]: 1 }));
  const made = [await order(entry({ [forPoints]: 1 })), await order(entry({ [forPoints]: 1 }))];
  const [first, second] = made.map(([one]) => one!.id) as [number, number];
  const payWithPoints = (id: number) => me.ask('/pointOrder/payOrder', { id });
  expect(await payWithPoints(money!.id)).toBe('该订单需要用钱支付');
  expect(await billFor(first)).toBe('该订单需要用积分支付');

  const told = await Promise.all(Array.from({ length: 10 }, () => payWithPoints(first)));
  // Whoever asks again may not have heard it.
  expect(new Set(told.map(({ code }) => code))).toEqual(new Set([200]));
  expect(points.balance(me.id)).toBe(200);
  // Both could be ordered, but one of them can be paid.
  expect(await payWithPoints(second)).toBe('积分不足');
  expect((await orderOf(second)).orderState).toBe(0);
});

test('an order is its buyer’s business', async () => {
  const [{ id }] = (await order(entry({ [ours]: 1 }))) as [Made[0]];
  const other = await newBuyer();
  for (const [path, asked] of Object.entries({
    '/pointOrder/getOrderh': { id },
    '/pointOrder/closeOrder': { id },
    '/pointOrder/payOrder': { id },
    '/pay/mallPay': { orderIds: [id] },
  }))
    expect(await other.ask(path, asked)).toBe('订单不存在');
  expect((await orderOf(id)).orderState).toBe(0);
});

test('the price of a seckill holds for an hour', async () => {
  const sql = `SELECT id FROM goods WHERE payWay = '1' AND id % 3 = 0 AND other <> '[]'`;
  const details = (): Promise<GoodsDetails> => me.ask('/pointGoods/getGoodOne', row<{ id: number }>(sql)!);
  const { recentTime, skuEntityList } = await details();
  const { id: sku, activityPrice, killPrice } = skuEntityList.findLast(({ count }) => count > 0)!;
  await me.ask('/car/addCar', { skuId: sku, goodsNum: 1 });
  const { start, end } = recentTime!;
  for (const [time, seckill] of [
    [new Date(start).getTime() + 1000, true],
    [new Date(end).getTime() - 1000, true],
    [new Date(end).getTime(), false],
  ] as const) {
    vi.useFakeTimers({ toFake: ['Date'], now: time });
    const price = seckill ? killPrice : activityPrice;
    expect((await details()).isActivity).toBe(seckill ? '2' : '1');
    const [group]: CartGroup[] = await me.ask('/car/getCar', {});
    expect(group!.goods[0]!.activityPrice).toBe(price);
    expect((await order(entry({ [sku]: 1 })))[0]!.payAble).toBe(price);
  }
});

test('a cart holds what there is, and always lets go of some', async () => {
  const change = (skuId: number, goodsNum: unknown, path = '/car/incrementCar') =>
    me.ask(path, { skuId, goodsNum }).then((told) => told.message ?? told);
  expect(await change(ours, 2, '/car/addCar')).toBe('成功');
  for (const [sku, num, reason] of [
    [ours, 2, '商品库存不足'],
    [ours, -2, '商品数量至少为1'],
    [ours, 0.5, '商品数量有误'],
    [forPoints, 1, '该商品已下架'],
  ] as const)
    expect(await change(sku, num)).toBe(reason);
  expect(await change(ours, 1)).toBe('成功');

  run('UPDATE skus SET count = 0 WHERE id = ?', ours);
  run('UPDATE goods SET onShelf = 0 WHERE id = ?', goodsOf(ours));
  expect(await change(ours, -1)).toBe('成功');
  run('UPDATE goods SET onShelf = 1 WHERE id = ?', goodsOf(ours));
  const [group]: CartGroup[] = await me.ask('/car/getCar', {});
  expect(group!.goods).toMatchObject([{ id: ours, num: 2 }]);
});
