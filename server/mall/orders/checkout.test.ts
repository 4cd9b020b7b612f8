/*
 * Runs orders from the cart and order form through preview, submission, payment and closing
 * against a real database, and compares what the buyer and the shelves have before and after. A
 * test usually builds entries with `me.shop`, sends them through `me.preview`, `me.submit` or
 * `me.order`, and then reads `me.has()`, the stored order or the cart. A refused request is
 * answered with its reason as text, while an accepted order has a `token`. The tests share one
 * database and reset only part of it, so some of them put changed goods back at their end. The
 * plugins are imported just for their effects: the sales and discounts must have joined before a
 * test runs.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import '../plugins/fullReduce';
import '../plugins/vipCard';
import '../plugins/workshop';
import { giveCoupon } from '../people/coupon';
import { giveMemberDays } from '../people/vipCardHolders';
import { findGoods, goodsForPicker } from '../goods/goods';
import { raiseLevel } from '../member';
import { sell } from './checkout';
import { paymentFor } from './orderPayment';
import { closeOrder } from './orderSteps';
import { findOrder, linesOf } from '../orderRecords';
import { join } from '../plugins';
import { ALL_DISCOUNTS } from '../sale';
import { sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  ours,
  rice,
  stock,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { insert, openDatabase, row, run } from '../../base/database';
import { communities } from '../../town/places';
import { positionOf } from '../../town/town';
import { dateText } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { addToMallCart, deleteFromCart, editCart } from '@/resources/mall/orders/cart';
import { goodsAttr, recentPurchases } from '@/resources/mall/goods/goods';
import { addressOf, receiverText, usableCoupons } from '@/resources/mall/orders/checkout';
import { samplePrize } from '@/resources/mall/plugins/workshop';
import { payOnDelivery, paymentMethods, paymentState, preparePayment } from '@/resources/base/payment';

/**
 * Replaced before each test. The tables of `test.each` are built while the file loads, when there
 * is no buyer yet, so their cases must be functions that read `me` only when they run.
 */
let me: MallBuyer;
beforeAll(openDatabase);
// Hooks run in this order: the database is opened once, then the shelves are filled before the
// buyer is made. Changes to goods that `fillShelves` doesn't undo would reach the next test.
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
// Runs after failed tests too, so a clock that was moved forward in one test can't make the orders
// of the next one expire.
afterEach(() => void vi.useRealTimers());

test('the amount shown is the amount paid, for two shops at once', async () => {
  const list = [
    me.shop(ours, 3, { user_coupon_id: me.coupon, use_integral: 1 }),
    me.shop(rice, 1, { send_type: 'offline' }),
  ];
  // A preview must take nothing, so this snapshot is compared both after the preview and after the
  // refused submission.
  const before = me.has();
  const shown = await me.preview(list);
  // 99.99 less 10 by the coupon and 5 by the points; rice is picked up without freight.
  expect(shown.mch_list.map(({ total_price }) => total_price)).toEqual(['84.99', '60.00']);
  expect(shown.total_price).toBe('144.99');
  expect(me.has()).toEqual(before);

  // Only the rice gets dearer, from 60.00 to 61.00, so the total of 144.99 that the page has shown
  // is out of date. The right total is now 84.99 + 61.00 = 145.99, and a submission with the old
  // one has to be refused before anything is taken.
  run('UPDATE mall_attrs SET price = 6100 WHERE id = ?', rice.id);
  expect(await me.submit(list, { total_price: '144.99' })).toBe('商品价格有变动，请确认后再提交');
  expect(me.has()).toEqual(before);

  const payment = await me.order(list, { total_price: '145.99' });
  expect(await me.askMall(paymentState, { id: payment })).toEqual({ is_pay: 0 });
  expect(await me.result(payment)).toBe('订单未支付');
  await me.pay(payment);
  expect(await me.askMall(paymentState, { id: payment })).toEqual({ is_pay: 1 });
  expect((await me.result(payment)).total_pay_price).toBe('145.99');
  // One payment covers two orders, one for each shop. The 500 points went for the 5 yuan, and the
  // money falls by the whole 145.99 at once.
  expect(me.has()).toMatchObject({
    ours: 0,
    rice: 2,
    points: 0,
    money: 500_00 - 145_99,
    coupons: 0,
    orders: 2,
  });
  // Another user gets the answer for an order that doesn't exist, so the answer doesn't tell
  // whether the payment is real.
  expect(await (await newBuyer()).result(payment)).toBe('订单不存在');
});

test('an order goes to the receiver and address that the page has shown', async () => {
  const { address } = await me.preview([me.shop(ours, 1)]);
  const receiver = receiverText(addressOf({ address })!);
  // Changes the address after the page was shown. `receiver` still has the old number, so the
  // order would go to somebody the buyer hasn't seen on the page.
  run('UPDATE mall_addresses SET mobile = ? WHERE id = ?', '13900002468', me.address);
  const changed = '收货地址有变动，请确认后再提交';
  expect(await me.submit([me.shop(ours, 1)], { receiver })).toBe(changed);
  const pickup = [me.shop(ours, 1, { send_type: 'offline' })];
  // An order that is picked up is compared as well, as long as no name and number were typed: it
  // would take them from the changed address.
  expect(await me.submit(pickup, { receiver })).toBe(changed);
  expect(me.orders()).toEqual([]);
  // The buyer has typed who picks the order up.
  await me.order(pickup, { receiver, name: '周小满', mobile: '13912345678' });
  // With the new number in the text, it matches the stored address again and the order is
  // accepted.
  await me.order([me.shop(ours, 1)], { receiver: receiver.replace(me.phone, '13900002468') });
  expect(me.orders()).toHaveLength(2);
});

test('a form that is sent ten times is one order, and takes its lines out of the cart', async () => {
  for (const { id, goods } of [ours, rice])
    await me.askMall(addToMallCart, { goods_id: goods, attr: id, num: 1 });
  const lines = (await me.cart()).flatMap(({ goods_list }) => goods_list);
  const cart_id = lines.find(({ goods_attr_id }) => goods_attr_id === ours.id)!.id;
  const entry = me.shop(ours, 1);
  // Ties the ordered line to its line in the cart. Without `cart_id` the order would be an
  // ordinary one, and nothing would say which line to take out.
  Object.assign(entry.goods_list[0]!, { cart_id });
  // All ten requests start before one is answered, and they share a `key`. The same token must
  // come back for each, and only one piece may leave the shelf: 3 pieces become 2.
  const answers = await Promise.all(
    Array.from({ length: 10 }, () => me.submit([entry], { key: `form of ${me.id}` })),
  );
  expect(new Set(answers.map(({ token }) => token)).size).toBe(1);
  expect(me.has()).toMatchObject({ ours: 2, orders: 1, cart: [{ attr: rice.id, num: 1 }] });
  // Lines ordered on another phone are no longer in the cart of this one.
  expect(await me.submit([entry])).toBe('购物车有变动，请查看购物车或订单');
});

test('when two users order the last piece, one gets it', async () => {
  run('UPDATE mall_attrs SET stock = 1 WHERE id = ?', ours.id);
  // Both submissions start together, so a check of the stock that is apart from taking the piece
  // would let both pass. One token and a stock of 0, not -1, show that this doesn't happen.
  const buyers = [me, await newBuyer()];
  const answers = await Promise.all(buyers.map((buyer) => buyer.submit([buyer.shop(ours, 1)])));
  expect(answers.filter(({ token }) => token)).toHaveLength(1);
  expect(left(ours)).toBe(0);
});

test('of two payments for the same orders one succeeds, and none for a closed order', async () => {
  const first = await me.order([me.shop(ours, 1), me.shop(rice, 1)]);
  // The order list opens such a payment for an unpaid order.
  const again = paymentFor(me.id, me.orders(), 33_33 + 8_00 + 60_00 + 12_00).id;
  // The second payment covers the same two orders as the first, for 33.33 + 8.00 + 60.00 + 12.00 =
  // 113.33. Whichever comes second must find them paid, or the buyer would pay twice.
  const answers = await Promise.all([first, again].map(me.pay));
  expect(answers).toEqual(['', '订单已支付']);
  expect(closeOrder(me.orders()[0]!)).toBe(false);

  const late = await me.order([me.shop(ours, 1), me.shop(rice, 1)]);
  const before = me.has();
  // Closes only the last order, the rice. The payment still covers the open order for the other
  // shop, yet as a whole it can't be paid any more, as its amount includes the closed order.
  closeOrder(me.orders().at(-1)!);
  expect(await me.pay(late)).toBe('订单已关闭');
  expect(await me.askMall(paymentMethods, { id: late })).toBe('订单已关闭');
  expect(await me.askMall(preparePayment, { id: late, pay_type: 'alipay' })).toBe('订单已关闭');
  // `before` was read after ordering, so just the closed order gives its piece back. The piece of
  // the order that is still open stays taken.
  expect(me.has()).toEqual({ ...before, rice: before.rice + 1 });
});

// The first case closes each order twice, by listing the ids two times: the second call must not
// return stock, points or coupon again. The second case closes nothing by hand and only lets the
// time for paying pass.
test.each([
  ['its buyer closes them', () => [...me.orders(), ...me.orders()].forEach((id) => closeOrder(id))],
  ['their time runs out while the server is off', () => sleep(30 * MINUTE)],
])('orders return all that they have taken once %s', async (_case, end) => {
  const before = me.has();
  await me.order([me.shop(ours, 3, { user_coupon_id: me.coupon, use_integral: 1 }), me.shop(rice, 2)]);
  expect(me.has()).toMatchObject({ ours: 0, rice: 1, points: 0, coupons: 0 });
  end();
  // The orders themselves remain as records, so `orders` is the one number that differs from
  // before.
  expect(me.has()).toEqual({ ...before, orders: 2 });
});

const other = () => newBuyer();
/** An entry with `count` lines of the same kind. */
function lines(count: number, num: number) {
  // The lines are the same object repeated, so `lines(2, 2)` asks for 2 + 2 = 4 pieces of a kind
  // that has 3. Each line alone would pass, so the stock must be checked for their sum. With 60
  // lines for each of two shops, the limit of 100 is likewise passed only by the whole order.
  const entry = me.shop(ours, num);
  return { ...entry, goods_list: Array.from({ length: count }, () => entry.goods_list[0]!) };
}
test.each<[string, () => unknown, string | RegExp]>([
  ['nothing', () => me.submit([]), '您还没有选择商品哦~'],
  ...[0, -1, 1.5, 1e9, '三', '', null].map(
    (num) =>
      [`${JSON.stringify(num)} pieces`, () => me.submit([me.shop(ours, num)]), '商品数量有误'] as never,
  ),
  ['more than there is', () => me.submit([me.shop(rice, 1), me.shop(ours, 4)]), /库存不足$/],
  ['the same piece twice', () => me.submit([lines(2, 2)]), /库存不足$/],
  ['a shop twice', () => me.submit([me.shop(ours, 1), me.shop(ours, 1)]), '填写的内容有误'],
  [
    'more lines than anybody buys',
    () => me.submit([lines(60, 1), { ...lines(60, 1), mch_id: rice.mch }]),
    '一次最多购买100种商品，请分开下单',
  ],
  [
    'one prize for two shops',
    async () => {
      // The prize is really the buyer's and would do for one shop. Both entries name it, so the
      // second use has to be noticed within a single submission.
      const { prize_id } = await me.askMall(samplePrize, undefined);
      return me.submit(
        [ours, rice].map((kind) => me.shop(kind, 1, { prize_id })),
        {},
        'workshop',
      );
    },
    '奖品已使用或不存在',
  ],
  ['a kind of other goods', () => me.submit([me.shop({ ...ours, id: rice.id }, 1)]), '请先选规格'],
  ['goods of another shop', () => me.submit([me.shop({ ...rice, mch: 0 }, 1)]), '商品不存在'],
  ['a closed shop', () => me.submit([me.shop(stock('今日花束', 88_00), 1)]), '江畔花坊已打烊，暂时不能购买'],
  [
    'another’s address',
    async () => me.submit([me.shop(ours, 1)], { address_id: (await other()).address }),
    '请选择收货地址',
  ],
  [
    'another’s coupon',
    async () => me.submit([me.shop(ours, 3, { user_coupon_id: (await other()).coupon })]),
    '优惠券不可用，请重新选择',
  ],
  [
    'a coupon for larger orders',
    () => me.submit([me.shop(ours, 2, { user_coupon_id: me.coupon })]),
    '优惠券不可用，请重新选择',
  ],
  [
    'one coupon for two shops',
    () =>
      me.submit([
        me.shop(ours, 3, { user_coupon_id: me.coupon }),
        me.shop(rice, 2, { user_coupon_id: me.coupon }),
      ]),
    '优惠券不可用，请重新选择',
  ],
  [
    'another’s line of the cart',
    async () => {
      // The line exists and fits the goods and the kind, but it is in the cart of another user.
      // Only its owner differs, so this case fails if the line is looked up by its id alone.
      const { askMall, cart } = await other();
      await askMall(addToMallCart, { goods_id: ours.goods, attr: ours.id, num: 1 });
      const [shop] = await cart();
      const entry = me.shop(ours, 1);
      Object.assign(entry.goods_list[0]!, { cart_id: shop!.goods_list[0]!.id });
      return me.submit([entry]);
    },
    '购物车有变动，请查看购物车或订单',
  ],
  [
    'a rider, without a place on the map',
    () => me.submit([me.shop(ours, 1, { send_type: 'city' })]),
    '请在地图上点出您的小区',
  ],
  [
    'nobody who picks it up',
    () => me.submit([me.shop(ours, 1, { send_type: 'offline' })], { name: '' }),
    '请填写提货人姓名',
  ],
])('%s: the order is refused, and takes nothing', async (_case, submit, reason) => {
  // The snapshot is taken before the case runs. `toMatch` needs a text, so an order that is
  // accepted by mistake fails there, as its answer is an object with a token.
  const before = me.has();
  expect(await submit()).toMatch(reason);
  expect(me.has()).toEqual(before);
});

test('with freight, a lower price for members or in a sale never costs more than the usual one', async () => {
  const { id, goods, mch } = stock('触屏针织手套', 60_00);
  run('UPDATE mall_goods SET member = 1 WHERE id = ?', goods);
  // Reads the total anew on each call, because the test changes first the level of the buyer and
  // then the price.
  const priced = async () =>
    (await me.preview([me.shop({ id, goods, mch }, 1, { send_type: 'express' })])).total_price;
  expect(await priced()).toBe('60.00');
  // The level takes off 5%, so 60.00 becomes 57.00. Freight is still free, because that is decided
  // by the usual price of 60.00.
  raiseLevel(me.id, 2);
  // With 8 yuan for freight it would be 65.
  expect(await priced()).toBe('57.00');
  run('UPDATE mall_attrs SET price = 5500 WHERE id = ?', id);
  // Now the usual price is too low for free freight: 55.00 less 5% is 52.25, and 8.00 for freight
  // makes 60.25.
  expect(await priced()).toBe('60.25');
});

test('the price of an order adds up, and each line has its share', async () => {
  // The odd cent makes the shares of the lines uneven. The total is 150.00 + 70.01 = 220.01, less
  // 30.00, 10.00 and 5.00, which is 175.01.
  const [gloves, socks] = [stock('触屏针织手套', 150_00), stock('加厚毛圈袜', 70_01)];
  const entry = me.shop(gloves, 1, { user_coupon_id: me.coupon, use_integral: 1 });
  entry.goods_list.push(...me.shop(socks, 1).goods_list);
  const { mch_list } = await me.preview([entry]);
  expect(mch_list[0]).toMatchObject({
    total_goods_original_price: '220.01',
    full_reduce_price: '30.00',
    coupon_discount_price: '10.00',
    integral_deduction_price: '5.00',
    express_price: '0.00',
    total_price: '175.01',
  });
  await me.order([entry]);
  const [id] = me.orders() as [number];
  const lines = linesOf(id);
  // Shares that are rounded line by line could miss the total by a cent, so the sum of the lines
  // is compared with the order. Freight is 0 here, so the lines alone must make up the total.
  expect(lines.reduce((sum, { paid }) => sum + paid, 0)).toBe(findOrder(id)!.total);
  expect(
    lines.every(({ cost, reduced, coupon, points, paid }) => cost - reduced - coupon - points === paid),
  ).toBe(true);
});

test.each([
  ['express', '货到付款'],
  ['offline', '到店付款'],
] as const)('paying cash for an order by %s is called %s', async (send_type, name) => {
  const id = await me.order([me.shop(ours, 1, { send_type })]);
  // `huodao` is the same way of paying in both cases and comes last in the list. Only its name
  // follows the way of delivery.
  expect((await me.askMall(paymentMethods, { id })).list.at(-1)).toMatchObject({ key: 'huodao', name });
});

test('rewards are paid out with the payment, each once', async () => {
  const basket = stock('年货礼篮', 168_00);
  const onDelivery = await me.order([me.shop(basket, 1)]);
  await me.askMall(payOnDelivery, { id: onDelivery });
  // Paying on delivery makes the order take effect (`status` 1) while it is still unpaid (`is_pay`
  // 0), so no rewards may be shown for it yet.
  expect(findOrder(me.orders()[0]!)).toMatchObject({ status: 1, is_pay: 0, pay_type: 2 });
  expect((await me.result(onDelivery)).send_data).toEqual({ send_integral_num: 0, send_balance: '0.00' });

  const before = me.has();
  const payment = await me.order([me.shop(basket, 2)]);
  // Pays twice at the same time, and the result is then read twice. Neither may pay the rewards
  // again.
  await Promise.all([me.pay(payment), me.pay(payment)]);
  for (const _ of [1, 2])
    expect(await me.result(payment)).toMatchObject({
      send_data: { send_integral_num: 100, send_balance: '10.00' },
      user_coupon_list: [{ type: '2', name: '暖冬生鲜券', sub_price: '10.00', min_price: '59.00' }],
    });
  const { points, money, coupons } = me.has();
  // Two baskets cost 336.00, and 10.00 comes back as balance, so the money falls by 326.00.
  expect([points, money, coupons]).toEqual([before.points + 100, before.money - 326_00, before.coupons + 1]);
});

test('goods bring their coupon once, however many kinds of them are bought', async () => {
  const [goods] = findGoods(`instr(name, '触屏针织手套') = 1`);
  // Kinds that are sold out are skipped, since each of the two has to be ordered.
  const [one, two] = goodsForPicker(goods!.id).attr.filter(({ stock }) => stock);
  const { id } = row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '暖冬生鲜券'`)!;
  const award = JSON.stringify({ integral: 5, coupons: [id] });
  run('UPDATE mall_goods SET award = ? WHERE id = ?', award, goods!.id);
  const [entry, more] = [one, two].map((kind) => me.shop({ id: kind!.id, goods: goods!.id, mch: 0 }, 1));
  // Joins both kinds in one entry, so they are two lines of a single order.
  entry!.goods_list.push(...more!.goods_list);
  const payment = await me.order([entry!]);
  await me.pay(payment);
  const { send_data, user_coupon_list } = await me.result(payment);
  // Points are counted for both lines, 5 + 5 = 10, but the coupon belongs to the goods and comes
  // once.
  expect([send_data!.send_integral_num, user_coupon_list.length]).toEqual([10, 1]);
});

test('the paid member card reduces the price of ordinary goods, rounded once for each piece', async () => {
  run(`UPDATE mall_goods SET vip = '9.5' WHERE id = ?`, ours.goods);
  await me.askMall(addToMallCart, { goods_id: ours.goods, attr: ours.id, num: 3 });
  const price = async () => (await me.cart())[0]!.goods_list[0]!.price;
  expect(await price()).toBe('33.33');
  giveMemberDays(me.id, 1);
  // 33.33 × 0.95 is 31.6635, so a piece costs 31.66 and three cost 94.98. Rounding the line of
  // 99.99 only once would give 94.99, a cent more than the price of a piece promises.
  expect(await price()).toBe('31.66');
  // The card's discount is taken off the member's price.
  run('UPDATE mall_goods SET member = 1 WHERE id = ?', ours.goods);
  const shown = async () => (await me.preview([me.shop(ours, 3)])).mch_list[0]!;
  // The goods now have a price for members, but the buyer has no level yet, so the card's discount
  // is the only one: 99.99 - 94.98 = 5.01.
  expect(await shown()).toMatchObject({
    goods_list: [{ total_original_price: '99.99', discounts: [{ name: '会员卡折扣', value: -5.01 }] }],
    total_goods_original_price: '99.99',
    member_deduction_price_count: '5.01',
    total_price: '94.98',
  });
  insert('mall_members', { account: me.id, level: 1 });
  // Level 1 takes off 2%: 33.33 becomes 32.66, which is 2.01 less for three pieces. The card then
  // takes 5% off 32.66, giving 31.03, or 4.89 less for three. Together that is 6.90, and 3 × 31.03
  // = 93.09.
  expect(await shown()).toMatchObject({
    goods_list: [
      {
        discounts: [
          { name: '会员价', value: -2.01 },
          { name: '会员卡折扣', value: -4.89 },
        ],
      },
    ],
    member_deduction_price_count: '6.90',
    total_price: '93.09',
  });
  await me.order([me.shop(ours, 3)]);
  expect(findOrder(me.orders()[0]!)).toMatchObject({ original: 99_99, member: 6_90, total: 93_09 });
  // Later tests count on the usual price of these goods, so both columns are put back.
  run(`UPDATE mall_goods SET vip = '', member = 0 WHERE id = ?`, ours.goods);
});

test('booked days are taken for all users, and free again when the order is closed', async () => {
  const goods = findGoods(`instr(name, '江畔民宿') = 1`)[0]!.id;
  // Reads the calendar as pairs of day and stock, so that it can be compared before and after a
  // booking.
  const days = async () => {
    const { attr } = await me.askMall(goodsAttr, { id: goods });
    const [{ id, date }] = attr as [
      { id: number; date: { date: { value: string }; value: { stock: number } }[] },
    ];
    return { id, all: date.map(({ date: { value }, value: { stock } }) => [value, stock] as const) };
  };
  const { id, all } = await days();
  // Finds the first four days in a row that are free. Fixed dates would fail as time goes on, and
  // a day without stock would spoil the counts below.
  const at = all.findIndex((_, at) => all.slice(at, at + 4).every(([, stock]) => stock > 0));
  const [first, second, leaving, after] = all.slice(at, at + 4).map(([day]) => day) as [
    string,
    string,
    string,
    string,
  ];
  // Here `before` is the day of arrival and `after` the day of leaving. The dates go as JSON text,
  // while `visit` below gives them as an object: both forms are accepted.
  const book = (num: number, before: string, after: string) =>
    me.submit(
      [me.shop({ id, goods, mch: 0 }, num, { date: JSON.stringify({ before, after }) })],
      {},
      'form_order',
    );
  // The stocks come in the order of the calendar, not in the order of the arguments.
  const leftOn = async (...asked: string[]) =>
    (await days()).all.filter(([day]) => asked.includes(day)).map(([, stock]) => stock);

  const visit = me.shop({ id, goods, mch: 0 }, 1, { date: { before: first, after: leaving } });
  const coupons = { form_data: visit, is_cant_use_list: 0 as const, sign: 'form_order' };
  expect((await me.askMall(usableCoupons, coupons)).list).toMatchObject([{ id: me.coupon }]);

  expect((await book(2, first, leaving)).token).toBeTruthy();
  // Two rooms are taken for the first two nights, 3 - 2 = 1. The day of leaving keeps its 3,
  // because nobody sleeps there that night.
  expect(await leftOn(first, second, leaving)).toEqual([1, 1, 3]);
  // The second day has one room left and the next one three. The fewest on any night decides, so
  // two rooms are refused.
  expect(await book(2, second, after)).toMatch(/库存不足$/);
  expect(await book(1, leaving, first)).toBe('所选日期已不可预约，请重新选择');
  expect(await book(1, '2020-01-01', '9999-01-01')).toBe('所选日期已不可预约，请重新选择');
  // The calendar may not offer a day that is over. Such texts can be compared directly, as year,
  // month and day stand in this order.
  expect(dateText(new Date()) <= first).toBe(true);
  closeOrder(me.orders()[0]!);
  expect(await leftOn(first, second, leaving)).toEqual([3, 3, 3]);
});

test('a sale sells through the usual calls with its own price, stock and page', async () => {
  const { prize_id } = await me.askMall(samplePrize, undefined);
  const entry = me.shop(ours, 1, { prize_id, use_integral: 1 });
  const before = me.has();
  // The price of 9.90, less 4.00 for 400 points, plus 8.00 for freight, is 13.90.
  const { mch_list } = await me.preview([entry], {}, 'workshop');
  expect(mch_list[0]).toMatchObject({
    goods_list: [{ custom_currency: ['100积分'], total_original_price: '9.90' }],
    // 100 of the 500 points are the price; the others take off 4 yuan.
    integral_deduction_price: '4.00',
    express_price: '8.00',
    total_price: '13.90',
  });
  await me.order([entry], {}, 'workshop');
  // The prize is used up by the order, even though it isn't paid yet. Closing the order gives it
  // back, so the same entry can be ordered once more below.
  expect(await me.submit([entry], {}, 'workshop')).toBe('奖品已使用或不存在');
  closeOrder(me.orders()[0]!);
  expect(me.has()).toEqual({ ...before, orders: 1 });

  const payment = await me.order([entry], {}, 'workshop');
  await me.pay(payment);
  expect(await me.result(payment)).toMatchObject({ order_page_url: '/workshop/widgets/widgets' });
  const bought = { ours: before.ours - 1, points: 0, money: before.money - 13_90, orders: 2 };
  expect(me.has()).toEqual({ ...before, ...bought });
});

test('a sale decides on delivery and when an order takes effect, also for lines of the cart', async () => {
  join({
    sale: {
      sign: 'group',
      allowedDiscounts: ALL_DISCOUNTS,
      // Keeps a paid order from taking effect: it stays at `status` 0 although `is_pay` is 1.
      paid: () => 'waits',
      // `usual` is the price of one piece in cents. Half of it is rounded before it is multiplied:
      // 3333 / 2 gives 1667, and two pieces cost 33.34.
      offer: (wanted) => wanted.map(({ usual, num }) => ({ cents: Math.round(usual / 2) * num })),
      delivery: () => ({ ways: ['city', 'offline'], freight: 1_00 }),
    },
  });
  sell('group');
  // Written straight into the table, because `addToMallCart` only adds lines without a sale. `own`
  // isn't given and takes its default, `{}`.
  const cart_id = insert('mall_cart', { account: me.id, attr: ours.id, num: 2, sign: 'group' });
  expect((await me.cart())[0]!.goods_list).toMatchObject([{ price: '16.67', sign: 'group', invalid: '' }]);
  const entry = me.shop(ours, 2, { send_type: 'offline' });
  Object.assign(entry.goods_list[0]!, { cart_id });
  // The sale isn't named in this call or in the order below. It is found through `cart_id`, from
  // the line in the cart.
  const { mch_list, total_price } = await me.preview([entry]);
  expect(mch_list[0]!.delivery.send_type_list.map(({ value }) => value)).toEqual(['city', 'offline']);
  // The sale's freight of 1.00 counts although the order is picked up: 33.34 + 1.00 = 34.34.
  expect(total_price).toBe('34.34');
  await me.pay(await me.order([entry]));
  expect(findOrder(me.orders()[0]!)).toMatchObject({ sign: 'group', status: 0, is_pay: 1 });
  expect(closeOrder(me.orders()[0]!)).toBe(false);
  expect((await me.preview([me.shop(ours, 1)], {}, 'group')).total_price).toBe('17.67');

  const atTheDoor = await me.order([me.shop(rice, 1, { send_type: 'offline' })], {}, 'group');
  await me.askMall(payOnDelivery, { id: atTheDoor });
  // Orders come oldest first, so the second is the one for rice.
  const [, waiting] = me.orders() as [number, number];
  expect(findOrder(waiting)).toMatchObject({ status: 0, is_pay: 0, pay_type: 2 });
  expect(closeOrder(waiting)).toBe(false);
  // The amount is right, 60.00 / 2 + 1.00 = 31.00, but the buyer has already chosen to pay at the
  // door. So the order can be neither closed nor paid a second time, although `is_pay` is 0.
  expect(await me.pay(paymentFor(me.id, [waiting], 31_00).id)).toBe('订单已支付');
});

test('a line of a sale is separate in the cart, and the sale tells why it can’t be bought', async () => {
  join({
    sale: {
      sign: 'wholesale',
      allowedDiscounts: ALL_DISCOUNTS,
      // Looks at the first line only. That is enough for the cart, which asks about each line
      // alone.
      whyNot: ({ lines }) => (lines[0]!.num < 2 ? '2件起批' : undefined),
    },
  });
  const [goods] = findGoods(`instr(name, '触屏针织手套') = 1`);
  run('UPDATE mall_attrs SET stock = 5 WHERE goods = ?', goods!.id);
  const [one, two] = goodsForPicker(goods!.id).attr;
  // Puts the second kind into the cart without a sale, so that the change below meets a line with
  // the same kind but another `sign`.
  await me.askMall(addToMallCart, { goods_id: goods!.id, attr: two!.id, num: 2 });
  const id = insert('mall_cart', { account: me.id, attr: one!.id, num: 1, sign: 'wholesale' });
  const line = async () => (await me.cart())[0]!.goods_list.find((line) => line.id === id);
  expect(await line()).toMatchObject({ invalid: '2件起批' });
  // Changes kind and number at once. Lines only become one within the same sale, so the ordinary
  // line of this kind stays as it is and the cart still has two lines.
  expect(await me.askMall(editCart, { id, num: 2, attr: two!.id })).toBe('');
  expect(await line()).toMatchObject({ goods_attr_id: two!.id, num: 2, invalid: '' });
  expect((await me.cart())[0]!.goods_list).toHaveLength(2);
});

test('a rider needs an address within the range, which is used for the whole order', async () => {
  const [near, far] = [communities[0]!, positionOf([0, 20])].map(({ latitude, longitude }) =>
    me.newAddress({ latitude, longitude }),
  );
  // Only the entry for rice names an address, but the one for the rider must use it too. With 0
  // the buyer's usual address is taken.
  const list = (address_id = 0) => [
    me.shop(rice, 1, { address_id }),
    me.shop(ours, 1, { send_type: 'city' }),
  ];
  const addressState = async (address_id?: number) => {
    const { address, address_enable, city, mch_list } = await me.preview(list(address_id));
    // Reads the second shop, the one that sends a rider, to show that the address of the first
    // entry has reached it.
    const { address_disabled } = mch_list[1]!.goods_list[0]!;
    return [addressOf({ address })!.id, address_enable, city!.errorCode, address_disabled];
  };
  // The usual address has no place on the map, which gives code 2 but doesn't mark the goods as
  // out of reach. An address that is too far gives code 3 and does mark them. Neither can be used.
  expect(await addressState()).toEqual([me.address, 0, 2, false]);
  expect(await addressState(far)).toEqual([far, 0, 3, true]);
  expect(await addressState(near)).toEqual([near, 1, 0, false]);
  expect(await me.submit(list(far))).toBe('收货地址不在配送范围内，请重新选择');
  expect((await me.submit(list(near))).token).toBeTruthy();

  // A cleaner also needs an address within the range.
  const cleaning = findGoods(`instr(name, '上门深度保洁') = 1`)[0]!.id;
  const { id, date } = (await me.askMall(goodsAttr, { id: cleaning })).attr[0];
  // Takes the last day that still has stock. A visit starts and ends on the same day, unlike a
  // stay.
  const day = date.findLast(({ value }: { value: { stock: number } }) => value.stock).date.value;
  const visit = me.shop({ id, goods: cleaning, mch: 0 }, 1, { date: { before: day, after: day } });
  const why = async (address_id: number) => (await me.preview([visit], { address_id })).city!.error;
  expect(await why(me.address)).toBe('请在地图上点出您的小区');
  expect(await why(far!)).toBe('不在服务范围内');
});

test('the limit for a user counts over all their orders, and purchases are announced', async () => {
  run('UPDATE mall_goods SET most = 2 WHERE id = ?', ours.goods);
  const rest = async () => (await me.askMall(goodsAttr, { id: ours.goods })).limit_buy.rest_number;
  const { sold } = findGoods('id = ?', ours.goods)[0]!;
  const payment = await me.order([me.shop(ours, 2)]);
  // The order isn't paid yet and already uses up the limit. One piece is still in stock, so the
  // next refusal comes from the limit and not from the stock.
  expect(await rest()).toBe(0);
  expect(await me.submit([me.shop(ours, 1)])).toMatch(/每人限购2/);
  await me.pay(payment);
  expect(findGoods('id = ?', ours.goods)[0]!.sold).toBe(sold + 2);
  expect((await me.askMall(recentPurchases, undefined))[0].content).toMatch(/购买了彩虹风筝/);
  run('UPDATE mall_goods SET most = 0 WHERE id = ?', ours.goods);
});

test('a cart keeps lines that can’t be bought any more, and says why', async () => {
  const flowers = stock('今日花束', 88_00);
  const add = ({ id, goods }: Kind) => me.askMall(addToMallCart, { goods_id: goods, attr: id, num: 2 });
  expect(await add(flowers)).toBe('江畔花坊已打烊，暂时不能购买');
  const { opening } = row<{ opening: string }>('SELECT opening FROM mall_shops WHERE id = ?', flowers.mch)!;
  const setOpening = (said: string) =>
    run('UPDATE mall_shops SET opening = ? WHERE id = ?', said, flowers.mch);
  // Opens the shop for a moment, because a closed one refuses new lines. Its real hours are put
  // back afterwards, so the line is in the cart of a closed shop.
  setOpening(JSON.stringify({ hours: [], closed_until: '' }));
  for (const kind of [flowers, ours, rice]) await add(kind);
  setOpening(opening);
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', rice.id);
  const said = async () =>
    (await me.cart()).map(({ name, goods_list }) => [
      name,
      ...goods_list.map(({ num, invalid }) => [num, invalid]),
    ]);
  // The shops stand in the order of their latest lines, so the rice, added last, comes first.
  expect(await said()).toEqual([
    ['邻里粮油', [2, '已售罄']],
    ['邻里商城', [2, '']],
    ['江畔花坊', [2, '江畔花坊已打烊，暂时不能购买']],
  ]);

  // Relies on that order: the first shop has the line that is sold out, the second the one that
  // can still be bought.
  const [soldOut, fine] = (await me.cart()).map(({ goods_list }) => goods_list[0]!.id) as [number, number];
  const edit = (id: number, num: number, who: Pick<typeof me, 'askMall'> = me) =>
    who.askMall(editCart, { id, num });
  expect(await edit(fine, 4)).toBe('库存不足');
  expect(await edit(fine, 0)).toBe('商品数量有误');
  expect(await edit(fine, 1, await newBuyer())).toBe('购物车有变动，请刷新后再试');
  expect(await edit(fine, 3)).toBe('');
  // Nothing is in stock, but going from 2 pieces to 1 is allowed, since only a higher number or
  // another kind is checked.
  expect(await edit(soldOut, 1)).toBe('');
  // The second id isn't a whole number and belongs to no line. It must neither stop the first from
  // being deleted nor hit the line next to it.
  await me.askMall(deleteFromCart, { ids: [soldOut, fine + 0.5] });
  expect((await said()).slice(0, 1)).toEqual([['邻里商城', [3, '']]]);
});

test('the best coupon comes first; those that can’t be used are listed apart', async () => {
  const kind = (name: string) => row<{ id: number }>('SELECT id FROM mall_coupons WHERE name = ?', name)!.id;
  giveCoupon(me.id, kind('邻里满减券'));
  giveCoupon(me.id, kind('年货满减券'));
  giveCoupon(me.id, kind('新客立减券'), 1);
  const names = async (is_cant_use_list: 0 | 1) => {
    const { list } = await me.askMall(usableCoupons, { form_data: me.shop(ours, 3), is_cant_use_list });
    return (list as { name: string }[]).map(({ name }) => name);
  };
  // The order of these names matters, as the app offers the best first. The buyer had the second
  // coupon from the start.
  expect(await names(0)).toEqual(['邻里满减券', '老邻居感谢券']);
  // Both sides are sorted, so the test leaves the order of the unusable ones open.
  expect((await names(1)).sort()).toEqual(['年货满减券', '新客立减券'].sort());
});
