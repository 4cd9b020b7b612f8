/*
 * Tests the booking sale through the calls that buyers' pages make: details, lists, order
 * previews, orders and codes. The database is opened once, while each test gets a new buyer and
 * newly stocked goods, so the amounts in the assertions start from known prices and a stock of 3.
 * Orders go through `at`, which builds the form, and then `preview`, `submit` or `order` with the
 * sale's sign 'booking'. Refusals arrive as plain strings, which the tests compare with the
 * reason.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './booking';
import './fullReduce';
import { officeWorks, sleep } from '../../../tests/buyer';
import { left, newBuyer, often, stock, type Kind, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase } from '../../base/database';
import { settings } from '../../base/settings';
import { storesNear } from '../goods/store';
import { pickupStores } from '@/resources/mall/orders/checkout';
import { goodsList, type MallGoods, type MallPage } from '@/resources/mall/goods/goods';
import {
  bookingCategories,
  bookingCode,
  bookingDetail,
  bookingList,
  type BookedGoods,
} from '@/resources/mall/plugins/bookingGoods';
import { cancelOrder } from '@/resources/mall/orders/order';

let me: MallBuyer, wash: Kind;
beforeAll(openDatabase);
beforeEach(async () => {
  me = await newBuyer();
  // Booking it costs 9 yuan less.
  wash = stock('狗狗洗澡', 88_00);
});

/** The order form for some pieces at a store; 0: the buyer hasn't chosen one. */
const at = (store_id: number, num: unknown = 1, kind = wash) => [me.shop(kind, num, { store_id })];
/**
 * Asks for the detail page and unwraps its `list`. The empty position stands unless `near`
 * overrides it. A refused request has no `list`, so the result is then undefined, which the test
 * with the kite relies on.
 */
const look = async (kind: Kind, near: object) =>
  (
    (await me.askMall(bookingDetail, {
      goods_id: kind.goods,
      longitude: '',
      latitude: '',
      ...near,
    } as never)) as { list: BookedGoods }
  ).list;
const storeNamed = (end: string) => storesNear().find(({ name }) => name.endsWith(end))!;

test('goods are available at some stores; page, store list and order name the same ones, the nearest first', async () => {
  // The seeds must offer the goods at exactly these two stores, because the assertions compare
  // whole lists of names, including their order.
  const [garden, south] = [storeNamed('滨江花园店'), storeNamed('江南店')];
  const near = ({ longitude, latitude }: typeof south) => ({ longitude, latitude });
  const names = ({ store }: Pick<BookedGoods, 'store'>) => store.map(({ name }) => name);
  expect(names(await look(wash, near(garden)))).toEqual([garden.name, south.name]);
  expect(names(await look(wash, near(south)))).toEqual([south.name, garden.name]);
  const asked = { goods_id: wash.goods, ...near(south) };
  expect(names({ store: (await me.askMall(pickupStores, asked)).list })).toEqual([south.name, garden.name]);

  // The sale takes 9.00 off the price of 88.00, so one piece comes to 79.00. Pickup is the only
  // way of delivery that the sale allows. `store_ids` has the garden store first although the
  // south store is chosen.
  const [shop] = (await me.preview(at(south.id), {}, 'booking')).mch_list;
  expect(shop).toMatchObject({
    store: { id: south.id },
    store_ids: `${garden.id},${south.id}`,
    delivery: { send_type: 'offline', send_type_list: [{ value: 'offline' }] },
    total_price: '79.00',
  });
});

test('bookable goods are found by category and by name', async () => {
  const { cat } = await me.askMall(bookingCategories, undefined);
  const list = async (cat_id: number) =>
    ((await me.askMall(bookingList, { cat_id, page: 1, size: 20 })) as MallPage<MallGoods>).list;
  // The first category has the id 0, which `bookingList` takes as no restriction, so the first
  // list holds all bookable goods and the others one category each.
  const [all, ...parts] = await Promise.all((cat as { id: number }[]).map(({ id }) => list(id)));
  expect(cat[0]).toEqual({ id: 0, name: '全部' });
  expect(all).toHaveLength(8);
  // Fails if some bookable goods belong to no category, as buyers would then find them only under
  // the first tab.
  expect(parts.flat().map(({ id }) => id)).toEqual(expect.arrayContaining(all!.map(({ id }) => id)));
  // The general goods list knows the sale as 'book', while the goods it returns carry the sign
  // 'booking'. Both names must stay as they are for the search to work.
  const found = await me.askMall(goodsList, { sign: 'book', keyword: '果篮', page: 1 });
  expect(found.list).toMatchObject([
    { sign: 'booking', page_url: expect.stringContaining('plugins/book/goods') },
  ]);
  // Every seeded booking needs between one and three stores, since it can't be sent, and its page
  // must show the same price as the list.
  for (const goods of all!) {
    const { store, goods_marketing, price } = await look({ ...wash, goods: goods.id }, {});
    expect([store.length > 0 && store.length < 4, goods_marketing?.shipping, price]).toEqual([
      true,
      '',
      goods.price,
    ]);
  }
});

// With 3 pieces in stock, 4 is the smallest whole number that fails for lack of stock; the others
// fail as numbers of pieces.
test.each<[unknown, string | RegExp]>([
  [0, '商品数量有误'],
  [-1, '商品数量有误'],
  [1.5, '商品数量有误'],
  [4, '库存不足'],
])('%o pieces are refused', async (num, reason) => {
  expect(await me.submit(at(0, num), {}, 'booking')).toMatch(reason);
  expect([left(wash), me.orders()]).toEqual([3, []]);
});

test('orders are refused for a store without the goods, and for goods that can’t be booked', async () => {
  const contact = { name: '周小满', mobile: '13900001357' };
  // The empty sign makes an ordinary order, so the store must have the goods whether or not they
  // are booked.
  for (const sale of ['booking', ''])
    expect(await me.submit(at(storeNamed('和平里店').id), contact, sale)).toBe('请选择使用门店');
  // The kite has no row in `mall_booking_goods`, so the sale offers no price for it and the detail
  // call refuses it.
  const kite = stock('彩虹风筝', 33_33);
  expect(await me.submit(at(0, 1, kite), contact, 'booking')).toMatch('活动已结束');
  expect(await look(kite, {})).toBeUndefined();
  expect(me.orders()).toEqual([]);
});

test('a form creates one booking, its code hands it over once, and an unpaid booking returns its piece to the stock', async () => {
  const form = { key: 'twenty times' };
  // All the submissions share one form key, so they must yield one token, one order and one piece
  // taken: 3 becomes 2.
  const told = await often(() => me.submit(at(storeNamed('江南店').id), form, 'booking'));
  expect(new Set(told.map(({ token }) => token)).size).toBe(1);
  expect([me.orders().length, left(wash)]).toEqual([1, 2]);
  expect(await me.askMall(bookingCode, { id: me.last() })).toBe('订单还没有付款');
  await me.askMall(cancelOrder, { id: me.last() });
  expect(left(wash)).toBe(3);
  await me.order(at(0), {}, 'booking');
  // This order isn't cancelled by the buyer. Once the time for paying has passed, its piece must
  // be back in the stock without any further call.
  sleep(settings.orderClose + 1000);
  expect(left(wash)).toBe(3);

  await me.pay(await me.order(at(storeNamed('江南店').id), {}, 'booking'));
  expect(await me.detail()).toMatchObject({ status_text: '待使用', total_pay_price: '79.00' });
  // Another buyer gets the same answer as for an order that doesn't exist, so the reply doesn't
  // reveal that the id is in use.
  const stranger = await newBuyer();
  expect(await stranger.askMall(bookingCode, { id: me.last() })).toBe('订单不存在');
  const codes = await often(() => me.askMall(bookingCode, { id: me.last() }));
  expect(new Set(codes.map(({ file_path }) => file_path)).size).toBe(1);
  // The code works only between payment and use at the store: before, the order counts as unpaid,
  // and afterwards the code is refused as used.
  officeWorks();
  expect(await me.detail()).toMatchObject({ status_text: '已完成', is_confirm: 1 });
  expect(await me.askMall(bookingCode, { id: me.last() })).toBe('订单已核销');
});

test('the mall’s promotion, coupons, points and member prices apply to bookings, and the page names no other discount', async () => {
  const coat = stock('羊羔绒短外套', 269_00);
  const [shop] = (
    await me.preview([me.shop(coat, 1, { user_coupon_id: me.coupon, use_integral: 1 })], {}, 'booking')
  ).mch_list;
  // The booking takes 20.00 off 269.00, and the other discounts come off the result: 249.00 -
  // 30.00 - 10.00 - 5.00 = 204.00.
  expect(shop).toMatchObject({
    total_goods_original_price: '249.00',
    full_reduce_price: '30.00',
    coupon_discount_price: '10.00',
    integral_deduction_price: '5.00',
    total_price: '204.00',
  });
  // The member price is worked out from the booking price, not the usual one: 98% of 79.00 is
  // 77.42.
  expect(await look(wash, {})).toMatchObject({
    level_show: 2,
    price_min: '79.00',
    price_member_min: '77.42',
  });
  // The sale sets `card: false` in its allowed discounts, so the page must leave the card's
  // discount empty while still showing the mall's promotion.
  const page = await look(coat, {});
  expect(page).toMatchObject({ goods_activity: { full_reduce: {} }, vip_card_appoint: { discount: '' } });
});
