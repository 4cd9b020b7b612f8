/*
 * Checks the hourly sale (`miaosha`) and the daily one (`flash_sale`) from the buyer's side: page,
 * cart, order, payment and return must agree on price, time and pieces. Before each test the clock
 * is set to 9:30, the shelves are filled, the kite's rounds are removed and two new buyers are
 * made; `offer` then puts the kite into the hour or day that the test needs. The database stays
 * the same throughout, so tests move on to another day and put back the columns of the goods that
 * they change.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import '../orders/refund';
import './flashSale';
import './miaosha';
import './vipCard';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  ours,
  rice,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { officeWorks } from '../../../tests/buyer';
import { openDatabase, run } from '../../base/database';
import { closeOrder } from '../orders/orderSteps';
import { raiseLevel } from '../member';
import { timeOf } from '@/resources/base/format';
import { DAY, HOUR } from '@/resources/base/time';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { footprints } from '@/resources/mall/people/foot';
import { goodsDetail } from '@/resources/mall/goods/goods';
import { addToFlashCart, flashActivities, flashGoodsDetail } from '@/resources/mall/plugins/flashSale';
import {
  addToHourCart,
  hourGoods,
  hourGoodsDetail,
  hours,
  type Hour,
  type HourGoods,
} from '@/resources/mall/plugins/miaosha';
import { codeMeaning, posterCallsOf } from '@/resources/mall/posters/poster';
import { applyForRefund, sendBack } from '@/resources/mall/orders/refund';
import { linesOf } from '../orderRecords';

let me: MallBuyer, friend: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  // Only `Date` is faked. Real timers go on running, so awaited calls that depend on them don't
  // hang.
  vi.useFakeTimers({ toFake: ['Date'] });
  clock(9, 30);
  // Jobs that earlier tests have scheduled would otherwise fall due when a later test moves the
  // clock on.
  run('DELETE FROM due');
  fillShelves();
  // Rows from `offer` outlive their test; without this the kite would still be in the sales of the
  // test before.
  run('DELETE FROM mall_rounds WHERE goods = ?', ours.goods);
  [me, friend] = [await newBuyer(), await newBuyer()];
});
afterEach(() => void vi.useRealTimers());

/** Each test has a day of its own, as the pieces sold in a round are counted. */
let day = 1;
const clock = (hour: number, minute = 0) => vi.setSystemTime(new Date(2027, 0, day, hour, minute));
/**
 * Two days, because some tests run on into the next day. It also keeps `day` odd, so that the
 * flash sale's turn is the same at the start of each test.
 */
const nextDay = () => void (day += 2);

/** Adds some pieces of the kite, which usually costs 33.33 yuan, to an hour or a day. */
const offer = (sign: string, turn: number, pieces: number, more: object = {}) =>
  run(
    `INSERT INTO mall_rounds (sign, turn, goods, attr, terms, pieces, gone, most) VALUES (?, ?, ?, ?, ?, ?, 10, 3)`,
    sign,
    turn,
    ours.goods,
    ours.id,
    JSON.stringify(more),
    pieces + 10,
  );
const page = (who = me) => who.askMall(hourGoodsDetail, { id: ours.goods, is_activity: 0 });
/**
 * Without delivery the buyer pays for the goods alone, so that tests can compare the money with
 * the price.
 */
const pickup = { send_type: 'offline' };

test('of two buyers who order the last piece of an hour one gets it; a closed or returned order frees it', async () => {
  offer('miaosha', 9, 1);
  // Both orders are sent before either is answered. An accepted order answers an object with a
  // `token`, a refused one a text, whose `token` is undefined.
  const told = await Promise.all(
    [me, friend].map((who) => who.submit([who.shop(ours, 1, pickup)], {}, 'miaosha')),
  );
  expect(told.filter(({ token }) => token)).toHaveLength(1);
  expect(told).toContain('彩虹风筝，三级风就能飞：已售罄');
  for (const who of [me, friend]) {
    const { list } = await who.askMall(hourGoods, { open_time: 9, type: 1, page: 1 });
    const kite = list.find(({ goods_id }: HourGoods) => goods_id === ours.goods);
    // `offer` enters ten pieces as gone, so the count is 11 after one sale: 10 + 1.
    expect(kite).toMatchObject({ miaosha_num: 0, goods: { miaosha_num: 0, miaosha_count: 11 } });
  }
  // The hour keeps its own count beside the stock: it is sold out, while two of the three pieces
  // on the shelf are left.
  expect(left(ours)).toBe(2);
  // Either buyer may have been first, so the test looks up who has the order.
  const winner = me.orders().length ? me : friend;
  closeOrder(winner.last());
  expect((await page()).detail).toMatchObject({ goods_stock: 1, price: '23.30', original_price: '33.33' });

  // A returned piece is in the sale again as well.
  await winner.pay(await winner.order([winner.shop(ours, 1)], {}, 'miaosha'));
  // The office has its turn after the payment, after the application and after the parcel is sent
  // back. The piece counts as sold until the last of these.
  officeWorks();
  expect((await page()).detail.goods_stock).toBe(0);
  const id = linesOf(winner.last())[0]!.id;
  const form = { ...unwanted, type: 1, goods_status: '', refund_price: '23.30' } as const;
  const refund = await winner.askMall(applyForRefund, { ...form, id });
  officeWorks();
  await winner.askMall(sendBack, { id: refund.id, express: '风铃快递', express_no: 'SQ20418837205' });
  officeWorks(2);
  expect((await page()).detail.goods_stock).toBe(1);
  nextDay();
});

test('an order from before the end of the hour keeps its price; cart and page show that the hour has ended', async () => {
  offer('miaosha', 9, 3);
  clock(9, 59);
  // The time is in seconds: 60 until the hour ends at 10:00. From then on it counts to the next
  // start, 23 hours later.
  expect(await page()).toMatchObject({ miaosha_status: 1, miaosha_time: 60 });
  const payment = await me.order([me.shop(ours, 1, pickup)], {}, 'miaosha');
  await me.askMall(addToHourCart, { miaosha_goods_id: ours.goods, attr_id: ours.id, num: 1 });
  const { goods_list } = (await me.cart())[0]!;
  expect(goods_list).toMatchObject([{ price: '23.30', sign: 'miaosha', invalid: '' }]);
  clock(10);
  expect(await page()).toMatchObject({ miaosha_status: 2, miaosha_time: 23 * 3600 });
  expect(await me.cart()).toMatchObject([{ goods_list: [{ invalid: '活动已结束' }] }]);
  const money = me.has().money;
  const late = me.shop(ours, 1, pickup);
  expect(await me.submit([late], {}, 'miaosha')).toMatch('活动已结束');
  // The same line again, now as a line of the cart and without naming the sale: the cart must not
  // be a way around the end of the hour.
  Object.assign(late.goods_list[0]!, { cart_id: goods_list[0]!.id });
  expect(await me.submit([late])).toMatch('活动已结束');
  // The price was fixed when the order was made at 9:59, so paying after the end still costs
  // 23.30.
  await me.pay(payment);
  expect(me.has().money).toBe(money - 23_30);
  // The same hour of the next day has its pieces anew, as far as they are in stock.
  vi.setSystemTime(Date.now() + 23 * HOUR);
  // The hour offers three pieces again, but one of the three in stock is sold, which leaves two.
  expect((await page()).detail.goods_stock).toBe(2);
  nextDay();
});

test('the cart can have the same kind from three sales, each at its own price and time', async () => {
  offer('miaosha', 9, 3);
  const { activity, next_activity } = await me.askMall(flashActivities, undefined);
  expect(activity.end_at).toBe(next_activity.start_at);
  // The flash sale has two turns, which alternate by the number of days since 1970. On January 5
  // tomorrow is day 20824, which gives turn 0, while today has turn 1. `Date.UTC` takes the
  // calendar day as it is, whatever the local time zone.
  const tomorrow = (Date.UTC(2027, 0, day + 1) / DAY) % 2;
  offer('flash_sale', tomorrow, 3, { discount_type: 2, min_discount: '10.00' });
  const coming = await me.askMall(flashGoodsDetail, { id: ours.goods });
  // Discount type 2 takes off an amount in yuan: 33.33 - 10.00 = 23.33. The page already shows
  // this price before the sale starts.
  expect(coming).toMatchObject({ activity_status: 0, activity: next_activity, detail: { price: '23.33' } });
  const kind = { attr_id: ours.id, num: 1 };
  await me.askMall(addToMallCart, { goods_id: ours.goods, attr: ours.id, num: 1 });
  await me.askMall(addToHourCart, { miaosha_goods_id: ours.goods, ...kind });
  await me.askMall(addToFlashCart, { flash_sale_goods_id: ours.goods, ...kind });
  // Sorted by `sign`, so that the test doesn't depend on the order of lines in the cart: the
  // ordinary line comes first, then `flash_sale`, then `miaosha`.
  const lines = async () =>
    (await me.cart())[0]!.goods_list
      .map(({ sign, price, invalid }) => [sign, price, invalid])
      .sort(([one], [other]) => one!.localeCompare(other!));
  expect(await lines()).toEqual([
    ['', '33.33', ''],
    ['flash_sale', '23.33', `${next_activity.start_at.slice(0, 16)}开始`],
    ['miaosha', '23.30', ''],
  ]);
  // The cart takes goods of the coming sale, but an order for them has to wait until it starts.
  expect(await me.submit([me.shop(ours, 1, pickup)], {}, 'flash_sale')).toMatch('活动已结束');
  // The start belongs to the sale and the end doesn't: at exactly `start_at` the flash line is
  // valid, at exactly `end_at` it has ended.
  vi.setSystemTime(timeOf(next_activity.start_at));
  expect((await lines()).map(([, , invalid]) => invalid)).toEqual(['', '', '活动已结束']);
  vi.setSystemTime(timeOf(next_activity.end_at));
  expect((await lines()).map(([, , invalid]) => invalid)).toEqual(['', '活动已结束', '活动已结束']);
  nextDay();
});

test('an order with the same kind from two sales can’t take more pieces than the stock', async () => {
  offer('miaosha', 9, 3);
  await me.askMall(addToMallCart, { goods_id: ours.goods, attr: ours.id, num: 2 });
  await me.askMall(addToHourCart, { miaosha_goods_id: ours.goods, attr_id: ours.id, num: 2 });
  const before = me.has();
  const both = me.shop(ours, 2, pickup);
  const [line] = both.goods_list;
  // Each line of the cart asks for two pieces. Both fit the stock of three, and the second fits
  // the hour's three as well; only their sum of four is too much.
  both.goods_list = (await me.cart())[0]!.goods_list.map(({ id }) => ({ ...line!, cart_id: id }));
  expect(await me.submit([both])).toBe('彩虹风筝，三级风就能飞：库存不足');
  // The refusal comes for the order as a whole: neither line may leave a piece taken or money
  // spent.
  expect(me.has()).toEqual(before);
  nextDay();
});

test('too many pieces, other goods and other times are refused, and change nothing', async () => {
  offer('miaosha', 9, 2);
  const before = me.has();
  // `num` is unknown so that the test can send numbers that the app wouldn't.
  const submit = (num: unknown, kind = ours) => me.submit([me.shop(kind, num, pickup)], {}, 'miaosha');
  // Three pieces are in stock, but the hour has only two, so 3 is refused too.
  for (const num of [0, -1, 1.5, 3, 9999]) expect(await submit(num)).toEqual(expect.any(String));
  // A kind of the rice under the id of the kite: kind and goods must belong together.
  expect(await submit(1, { ...ours, id: rice.id })).toBe('请先选规格');
  expect(await submit(1, rice)).toMatch('活动已结束');
  const twice = me.shop(ours, 2, pickup);
  // Lines of the same kind count together: 2 + 1 is more than the hour's two pieces, though each
  // line alone would fit.
  twice.goods_list.push({ ...twice.goods_list[0]!, num: 1 });
  expect(await me.submit([twice], {}, 'miaosha')).toMatch('库存不足');
  for (const num of [0, -1, 1.5, 3])
    expect(await me.askMall(addToHourCart, { miaosha_goods_id: ours.goods, attr_id: ours.id, num })).not.toBe(
      '加入购物车成功',
    );
  clock(8, 59);
  const asked = { miaosha_goods_id: ours.goods, attr_id: ours.id, num: 1 };
  expect(await me.askMall(addToHourCart, asked)).toBe('活动未开始');
  expect(me.has()).toEqual(before);

  clock(9);
  // The same order sent repeatedly with one key counts once: the answers share a token, and one
  // piece of three is gone.
  const told = await often(() => me.submit([me.shop(ours, 1, pickup)], { key: 'one' }, 'miaosha'));
  expect(new Set(told.map(({ token }) => token)).size).toBe(1);
  expect(me.has()).toMatchObject({ orders: 1, ours: 2 });
  nextDay();
});

test('the ordinary goods page names the cheapest running sale that has pieces', async () => {
  const saleOnPage = async () =>
    (await me.askMall(goodsDetail, { id: ours.goods })).goods.plugin_extra.flash_sale;
  const flash = { name: '限时抢购', time_status: 2, min_discount: '8' };
  offer('miaosha', 9, 1);
  // Discount type 1 is a rate in tenths: 8 means 80 percent, so 33.33 becomes 26.66.
  offer('flash_sale', (Date.UTC(2027, 0, day) / DAY) % 2, 3, { discount_type: 1, min_discount: '8' });
  expect(await saleOnPage()).toMatchObject({
    name: '秒杀',
    time_status: 2,
    end_at: expect.stringContaining(' 10:00:00'),
    // The hourly sale has them for 23.30, the daily one for 26.66; they usually cost 33.33.
    discount_type: 2,
    min_discount: '10.03',
    url: `/plugins/miaosha/goods/goods?id=${ours.goods}`,
  });
  // Takes the hour's last piece. A sold-out sale is passed over even if it is the cheaper one.
  await friend.submit([friend.shop(ours, 1, pickup)], {}, 'miaosha');
  expect(await saleOnPage()).toMatchObject(flash);
  offer('miaosha', 10, 1);
  clock(10);
  expect(await saleOnPage()).toMatchObject({ name: '秒杀' });
  clock(11);
  expect(await saleOnPage()).toMatchObject(flash);
  // Goods that are gone have no sale on their page, although the flash sale still has pieces. The
  // column is set back below for the tests that follow.
  run('UPDATE mall_goods SET gone = 1 WHERE id = ?', ours.goods);
  expect(await saleOnPage()).toBeUndefined();
  run('UPDATE mall_goods SET gone = 0 WHERE id = ?', ours.goods);
  nextDay();
});

test('page and order agree: member prices apply, the member card doesn’t', async () => {
  offer('miaosha', 9, 2);
  run(`UPDATE mall_goods SET member = 1, vip = '9.5' WHERE id = ?`, ours.goods);
  raiseLevel(me.id, 5);
  const { detail } = await page();
  // The member price starts from that of the sale, 23.30, and not from the usual 33.33. The
  // preview of the order must come to the same 20.50.
  expect(detail).toMatchObject({ level_show: 1, price_member_min: '20.50', sign: 'miaosha' });
  expect(detail.vip_card_appoint.discount).toBe('');
  expect((await me.preview([me.shop(ours, 1, pickup)], {}, 'miaosha')).total_price).toBe('20.50');
  // The ordinary page does show the card's discount, so the empty one above is due to the sale and
  // not to the goods.
  expect((await me.askMall(goodsDetail, { id: ours.goods })).goods.vip_card_appoint.discount).toBe('9.5');
  const inVideo = await me.askMall(goodsDetail, { id: ours.goods, sign: 'miaosha' });
  expect(inVideo.goods).toMatchObject({ price: detail.price, page_url: detail.page_url });
  const { info } = await me.askMall(posterCallsOf('miaosha').config, { goods_id: ours.goods });
  // The poster is for others to see, so it has the price of the sale without the member's own
  // reduction.
  expect(info).toMatchObject({ price: '¥23.30', original_price: '¥33.33' });
  // The code carries a token in place of the page's address; its meaning names the page and the
  // user who shares it.
  const [, token = ''] = info.qrcode_url.split('scene=');
  expect((await me.askMall(codeMeaning, { token })).detail).toEqual({
    path: 'plugins/miaosha/goods/goods',
    data: { id: ours.goods, user_id: me.id },
  });
  // The two pages of the same goods are separate footprints, and each is listed once although the
  // sale's goods were opened more than once.
  const [today] = (await me.askMall(footprints, { start: '', end: '', page: 1, size: 10 })).list;
  expect(today.goods.map(({ page_url }: { page_url: string }) => page_url)).toEqual([
    `/pages/goods/goods?id=${ours.goods}`,
    `/plugins/miaosha/goods/goods?id=${ours.goods}`,
  ]);
  run(`UPDATE mall_goods SET member = 0, vip = '' WHERE id = ?`, ours.goods);
});

test('each hour has goods that are nearly sold out, sold out, with a member price, and for residents alone', async () => {
  const { list } = await me.askMall(hours, undefined);
  // The list starts with the current hour and wraps at midnight: 9 to 23, then 0 to 8.
  expect(list.map(({ open_time }: Hour) => open_time)).toEqual(
    Array.from({ length: 24 }, (_, at) => (at + 9) % 24),
  );
  expect(list.filter(({ status }: Hour) => status === 1)).toMatchObject([{ open_time: 9, type: 1 }]);
  const partner = friend;
  run('INSERT INTO mall_members (account, partner) VALUES (?, 1)', partner.id);
  raiseLevel(partner.id, 1);
  // These are the seeded rounds, as nothing is offered here. The `type` of each hour goes back
  // with the request.
  for (const { open_time, type } of list as Hour[]) {
    const { list } = await partner.askMall(hourGoods, { open_time, type, page: 1 });
    const has = (of: (goods: HourGoods) => unknown) => (list as HourGoods[]).some((one) => of(one));
    expect(list.length).toBeGreaterThan(7);
    // The last entry must be false: no goods may show a count of zero sold.
    expect([
      has(({ miaosha_num }) => miaosha_num === 0),
      has(({ miaosha_num }) => miaosha_num > 0 && miaosha_num < 4),
      has(({ is_level }) => is_level),
      has(({ buy_goods_auth }) => !buy_goods_auth),
      has(({ goods }) => !goods.miaosha_count),
    ]).toEqual([true, true, true, true, false]);
  }
});
