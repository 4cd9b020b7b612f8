/*
 * Tests the points shop from a buyer's side: exchanging goods and coupons for points, with money
 * on top for some, and listing what is on offer. One database serves the whole file, while each
 * test gets a new buyer and two kinds of goods whose stock is set back to 3. Most tests order,
 * pay, cancel or refund through the mall's calls and then compare points, money and stock with the
 * expected numbers. Steps that may reach the server more than once are repeated on purpose, to
 * show that they take or return things only once.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './integralMallCoupons';
import { findGoods } from '../goods/goods';
import { ownOrder } from '../orderRecords';
import { acceptCancellation, closeOrder, handOver } from '../orders/orderSteps';
import { approveRefund, completeRefund } from '../orders/refund';
import { unusedCouponsOf } from '../people/coupon';
import { askMall } from '../../../tests/person';
import { newBuyer, often, type Kind, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase, row, run } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { requestCancel, applyForRefund } from '@/resources/mall/orders/refund';
import {
  exchangeCoupon,
  pointsCoupons,
  pointsExchanges,
  pointsGoodsDetail,
  pointsIndex,
} from '@/resources/mall/plugins/integralMallIndex';
import { HOT_CATEGORY, pointsGoods, type PointsGoods } from '@/resources/mall/goods/pointsGoods';

const sale = 'integral_mall';
const refund = { cause: '不想要了', remark: '', mobile: '', pic_list: [] };

/** The first kind of the goods with this name; sets its stock to 3. */
function kindOf(name: string): Kind {
  // `instr(...) = 1` matches names that begin with the text, so a longer name still fits.
  const { id: goods, mch } = findGoods('instr(name, ?) = 1', name)[0]!;
  const { id } = row<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ? ORDER BY id', goods)!;
  // Orders of earlier tests lower the stock in the shared database; without this the expected
  // numbers would depend on the order of the tests.
  run('UPDATE mall_attrs SET stock = 3 WHERE id = ?', id);
  return { id, goods, mch };
}
const left = ({ id }: Kind) => row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', id)!.stock;

let me: MallBuyer;
/** Goods for points alone, and goods that cost money on top. */
let plain: Kind, dearer: Kind;
beforeAll(openDatabase);
beforeEach(async () => {
  // Rows left in `due` by earlier tests would otherwise stay, as the database is opened only once.
  run('DELETE FROM due');
  me = await newBuyer();
  plain = kindOf('软毛牙刷四支装');
  dearer = kindOf('双层便当盒');
});
/**
 * In this order: points, money in cents, stock of `plain`, stock of `dearer`. A new buyer has 500
 * points and 500_00 cents.
 */
const has = () => [mallPoints.balance(me.id), mallMoney.balance(me.id), left(plain), left(dearer)];

test('an order takes the points and the money that the page shows, and returns both when it is cancelled', async () => {
  const list = [me.shop(dearer, 2)];
  // One piece costs 200 points and 29.00, so two cost 400 points and 58.00, without freight.
  expect(await me.preview(list, {}, sale)).toMatchObject({
    total_price: '58.00',
    total_integral: 400,
    mch_list: [{ express_price: '0.00', goods_list: [{ custom_currency: ['400积分'] }] }],
  });
  const payment = await me.order(list, {}, sale);
  // Ordering takes the points and the stock at once; the money stays until the payment: 500_00
  // here, 442_00 once 58.00 is paid.
  expect(has()).toEqual([100, 500_00, 3, 1]);
  expect(row('SELECT reason FROM purse_log WHERE account = ? ORDER BY id DESC', me.id)).toEqual({
    reason: '兑换商品',
  });
  closeOrder(me.last());
  expect(has()).toEqual([500, 500_00, 3, 3]);
  expect(await me.pay(payment)).toBe('订单已关闭');

  await me.pay(await me.order(list, {}, sale));
  expect(has()).toEqual([100, 442_00, 3, 1]);
  expect((await me.detail()).detail[0]!.goods_info).toMatchObject({ custom_currency: ['200积分'] });
  await me.askMall(requestCancel, { id: me.last(), ...refund });
  // Accepting repeatedly must return the 400 points, the 58.00 and the two pieces a single time.
  await often(async () => acceptCancellation(me.last()));
  expect(has()).toEqual([500, 500_00, 3, 3]);
});

test('goods for points alone have no other costs; a form sent twice creates one order; a refund returns the points', async () => {
  const list = [me.shop(plain, 1, { send_type: 'offline' })];
  const order = () => me.submit(list, { key: 'one exchange', total_price: '0.00' }, sale);
  // One piece costs 200 points, so a form that states 100 is refused even though its price in
  // money is right.
  expect(await me.submit(list, { total_price: '0.00', total_integral: 100 }, sale)).toContain('价格有变动');
  // The shared `key` makes repeated forms answer the same token, and 200 points are taken once:
  // 500 becomes 300.
  const told = await often(order);
  expect(new Set(told.map(({ token }) => token)).size).toBe(1);
  expect([me.orders().length, ...has()]).toEqual([1, 300, 500_00, 2, 3]);
  const payment = row<{ id: number; amount: number }>('SELECT * FROM payments WHERE no = ?', told[0].token)!;
  // An order without money still has a payment, of 0, which has to be paid before the goods are
  // handed over.
  expect(payment.amount).toBe(0);
  await me.pay(payment.id);
  handOver(me.last());
  const { id } = (await me.detail()).detail[0]!;
  const asked = { id, type: 3, goods_status: '已收到货', refund_price: '0.00', ...refund } as const;
  const application = (await me.askMall(applyForRefund, asked)).id;
  approveRefund(application);
  completeRefund(application);
  expect(has().slice(0, 2)).toEqual([500, 500_00]);
});

test('an order without enough points is refused with the missing number, and points can’t be spent twice', async () => {
  // Three pieces cost 600 points, and the buyer has 500.
  expect(await me.submit([me.shop(plain, 3)], {}, sale)).toBe('商城积分不足，还差100积分');
  const [first, second] = [me.shop(plain, 2), me.shop(dearer, 2)];
  expect(await me.submit([first], {}, sale)).toHaveProperty('token');
  // The first order is unpaid but already holds 400 points. The second needs 400 with 100 left, so
  // 300 are missing.
  expect(await me.submit([second], {}, sale)).toBe('商城积分不足，还差300积分');
  expect(has()).toEqual([100, 500_00, 1, 3]);
});

test('orders for other goods or more pieces than the stock are refused', async () => {
  const kite = findGoods(`name LIKE '江畔影院%'`)[0]!;
  const attr = row<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ?', kite.id)!;
  const other = { id: attr.id, goods: kite.id, mch: kite.mch };
  expect(await me.submit([me.shop(other, 1)], {}, sale)).toContain('活动已结束');
  // Four pieces cost 800 points; with the extra points, only the stock of 3 can be the reason for
  // the refusal.
  mallPoints.change(me.id, 5000, '新会员注册赠送');
  expect(await me.submit([me.shop(plain, 4)], {}, sale)).toContain('库存不足');
  for (const num of [0, -1, 1.5])
    expect(await me.submit([me.shop(plain, num)], {}, sale)).toBe('商品数量有误');
  expect(await me.askMall(pointsGoodsDetail, { id: kite.id })).toBe('该商品不能用积分兑换');
});

const offers = async () =>
  (await me.askMall(pointsCoupons, undefined)).list as { id: number; integral_num: number; price: string }[];
/**
 * A new buyer already has one unused coupon, which is not counted.
 */
const coupons = () => unusedCouponsOf(me.id).length - 1;

test('each exchange gives one coupon, and none without enough points', async () => {
  const { id, integral_num } = (await offers()).find(({ price }) => price === '0.00')!;
  const exchange = (key: string) => me.askMall(exchangeCoupon, { id, key } as { id: number });
  await often(() => exchange('first tap'));
  expect([coupons(), mallPoints.balance(me.id)]).toEqual([1, 500 - integral_num]);
  // Different keys count as separate exchanges. A coupon costs 200 points, so of the 300 left one
  // more exchange succeeds, and the others lack 100.
  const told = await Promise.all(Array.from({ length: 20 }, (_, phone) => exchange(`phone ${phone}`)));
  expect([coupons(), mallPoints.balance(me.id)]).toEqual([2, 500 - 2 * integral_num]);
  expect(told.at(-1)).toBe('商城积分不足，还差100积分');
  expect((await me.askMall(pointsExchanges, { type: 0, page: 1 })).list).toHaveLength(2);
  expect(await me.askMall(exchangeCoupon, { id: 99 })).toBe('该优惠券已不能兑换');
});

test('if a coupon costs money on top, the payment gives the coupon and takes the points', async () => {
  const { id, integral_num } = (await offers()).find(({ price }) => price !== '0.00')!;
  const [first, second] = [
    await me.askMall(exchangeCoupon, { id }),
    await me.askMall(exchangeCoupon, { id }),
  ];
  // Asking only creates the two payments; points are checked again when each is paid, so the
  // second can fail after the first has used them.
  expect([coupons(), mallPoints.balance(me.id)]).toEqual([0, 500]);
  await often(() => me.pay(first.id));
  expect([coupons(), ...has().slice(0, 2)]).toEqual([1, 500 - integral_num, 499_00]);
  expect(await me.pay(second.id)).toMatch(/积分不足/);
  expect([coupons(), ...has().slice(0, 2)]).toEqual([1, 500 - integral_num, 499_00]);
});

test('visitors see all goods by category, and the popular ones', async () => {
  expect(await askMall(pointsIndex, undefined)).toMatchObject({ userInfo: { integral: 0 } });
  const list = async (cat_id: number): Promise<PointsGoods[]> =>
    (await askMall(pointsGoods, { cat_id, page: 1, size: 100 })).list;
  const all = await list(0);
  expect(all).toHaveLength(36);
  // Popular goods are the first ones of the seeds, and lists keep that order, so they equal the
  // start of the full list.
  expect((await list(HOT_CATEGORY)).map(({ id }) => id)).toEqual(all.slice(0, 8).map(({ id }) => id));
  const parts = await Promise.all([2, 3, 4, 5, 6].map(list));
  // Goods have a single category, so the five lists together are as long as the full one.
  expect(parts.flat()).toHaveLength(36);
  // Lists show the price of the cheapest kind.
  expect(all.find(({ name }) => name.startsWith('抱抱熊'))).toMatchObject({
    price: '19.90',
    integralMallGoods: { integral_num: 1300 },
  });
});

test('users see only their own exchanges', async () => {
  await me.pay(await me.order([me.shop(plain, 1)], {}, sale));
  const { list } = await me.askMall(pointsExchanges, { type: 1, page: 1 });
  expect(list).toMatchObject([{ id: ownOrder(me, me.last()).id, detail: [{ num: 1 }] }]);
  // The same request by a buyer without orders must come back empty.
  const other = await newBuyer();
  expect((await other.askMall(pointsExchanges, { type: 1, page: 1 })).list).toEqual([]);
});
