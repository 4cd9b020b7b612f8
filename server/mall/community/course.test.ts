/*
 * Follows group-buy orders from checkout until they are picked up or paid back. Before each test a
 * new activity is opened with one kind of goods at a known price and stock, along with two
 * captains of the demo data and two new buyers. `entry` builds a form, `order` submits it and
 * `buy` also pays, while `sleep` lets the activity's time pass and `officeWorks` lets the
 * simulated office act. The order of these calls matters: goods can't arrive before the activity
 * has ended, nor be handed over before they have arrived. What buyers own and the pieces left are
 * compared before and after, to show that nothing is lost.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './neighbourSeeds';
import './center';
import './orders';
import { findActivity, openActivity, shownActivity } from './activities';
import { arrive, endActivity } from './course';
import { demo } from '../../base/accountRecords';
import { insert, openDatabase, row, rows, run } from '../../base/database';
import { officeWorks, sleep } from '../../../tests/buyer';
import { fillShelves, newBuyer, often, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { COUNTY, positionOf } from '../../town/town';
import { findOrder } from '../orderRecords';
import { closeByShop, handOver } from '../orders/orderSteps';
import { DAY } from '@/resources/base/time';
import type { OrderPreview } from '@/resources/mall/orders/checkout';
import { orderLook, pickupCode, type MallOrder } from '@/resources/mall/orders/order';
import type { MallPage } from '@/resources/mall/goods/goods';
import { applyAsCaptain } from '@/resources/mall/community/center';
import { remind } from '@/resources/mall/community/dashboard';
import { groupOrders, ordersToPickUp } from '@/resources/mall/community/orders';
import { requestCancel } from '@/resources/mall/orders/refund';

beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());

let activity: number;
/** Goods of the activity: nine pieces at 60 yuan. Orders of 59 yuan or more cost 5 yuan less. */
let kind: { id: number; goods: number; mch: number };
let captain: ReturnType<typeof person>, other: ReturnType<typeof person>;
let me: MallBuyer, friend: MallBuyer;
beforeEach(async () => {
  fillShelves();
  // A group needs five buyers, and has three.
  activity = openActivity(0);
  // Takes goods whose `most` and `least` are both 0, so that the numbers of pieces in the tests
  // are limited by the stock alone.
  const { attr, goods } = row<{ attr: number; goods: number }>(
    `SELECT attr, goods FROM mall_activity_kinds JOIN mall_attrs ON mall_attrs.id = attr
     JOIN mall_goods ON mall_goods.id = goods WHERE activity = ? AND most = 0 AND least = 0`,
    activity,
  )!;
  // One piece then costs 55 yuan: 60 less the 5 of the activity's discount. Tests that compare
  // money rely on this.
  run(
    'UPDATE mall_activity_kinds SET price = 6000, pieces = 9 WHERE activity = ? AND attr = ?',
    activity,
    attr,
  );
  // The usual price is above those that tests set in the activity.
  run('UPDATE mall_attrs SET price = 10000 WHERE id = ?', attr);
  kind = { id: attr, goods, mch: 0 };
  [captain, other] = [person(demo.resident), person(demo.owner)];
  [me, friend] = [await newBuyer(), await newBuyer()];
});

/**
 * `more` comes last, so a test can replace any of these fields. `num` is `unknown` to let tests
 * send numbers that a correct page wouldn't.
 */
const entry = (who: MallBuyer, more: object = {}, num: unknown = 1) =>
  who.shop(kind, num, {
    activity_id: activity,
    middleman_id: captain.id,
    mobile: who.phone,
    remark: '放门口',
    ...more,
  });
/**
 * Resolves to the payment, which is still open. Tests use this instead of `buy` when they need an
 * order that nobody has paid.
 */
const order = (who: MallBuyer, more?: object) => who.order([entry(who, more)], {}, 'community');
const buy = async (who: MallBuyer, more?: object) => who.pay(await order(who, more));
const state = async (who: MallBuyer) => (await who.detail()).status_text;
const pieces = () =>
  row<{ pieces: number }>(
    'SELECT pieces FROM mall_activity_kinds WHERE activity = ? AND attr = ?',
    activity,
    kind.id,
  )!.pieces;
/**
 * An order that was called off still exists, so the count of orders is blanked out. The activity's
 * pieces are added because they must come back as well.
 */
const has = (who: MallBuyer) => ({ ...who.has(), orders: 0, pieces: pieces() });
/**
 * Gives the ids of the orders found, or the text of the refusal. By default it asks as a captain;
 * `is_user: 1` asks as a buyer.
 */
const found = async (who: typeof captain, more: object = {}) => {
  const asked = { is_user: 0 as const, activity_id: activity, status: 0, page: 1, ...more };
  const told = (await who.askMall(groupOrders, asked)) as MallPage<MallOrder> | string;
  return typeof told === 'string' ? told : told.list.map(({ id }) => id);
};
const notices = (who: MallBuyer, about = '提货') =>
  rows<{ content: string }>(
    'SELECT content FROM notices WHERE account = ? AND instr(content, ?)',
    who.id,
    about,
  );

test('the orders of a group arrive together after the activity, and the captain hands them over', async () => {
  const before = has(me);
  await buy(me);
  // Three buyers and `me` make four, one short of the five that the group needs.
  expect(await state(me)).toBe('待成团');
  expect(await me.askMall(pickupCode, { id: me.last() })).toBe('商品还没有备好，暂时不能提货');
  // While the activity runs, a buyer can still cancel, and gets back everything, including the
  // piece for the activity's stock.
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  expect(has(me)).toEqual(before);

  await buy(me);
  await buy(friend);
  // With `me` and `friend` the group has its five buyers, so both orders change together.
  expect([await state(me), await state(friend)]).toEqual(['待发货', '待发货']);
  expect(await captain.askMall(remind, { id: activity })).toContain('还没有送到提货点');

  // One second past the two days of the activity. From here on buyers can't cancel, but the goods
  // aren't at the pickup point yet.
  sleep(2 * DAY + 1000);
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toContain('活动已结束');
  expect(handOver(me.last(), { clerk: captain.id })).toBe(false);
  officeWorks();
  expect([await state(me), await state(friend)]).toEqual(['待提货', '待提货']);
  expect(captain.heard().at(-1)).toContain('已送到您的提货点，请通知邻居们来提货');

  expect(await other.askMall(remind, { id: activity })).toEqual(expect.any(String));
  // However often the captain asks, each buyer gets one notice.
  await often(() => captain.askMall(remind, { id: activity }));
  expect(notices(me)).toEqual([{ content: expect.stringContaining(`id=${me.last()}`) }]);

  // The simulated office doesn't hand over for a captain who can log in.
  await me.askMall(pickupCode, { id: me.last() });
  officeWorks(2);
  expect(await state(me)).toBe('待提货');
  const find = async (who: typeof captain, keyword: string) =>
    (await who.askMall(ordersToPickUp, { status: 3, keyword, page: 1 })) as MallPage<MallOrder>;
  expect((await find(captain, me.phone)).list).toMatchObject([{ id: me.last() }]);
  // Without its first digit the number finds nothing: part of a phone number isn't enough.
  expect((await find(captain, me.phone.slice(1))).list).toEqual([]);
  expect((await find(other, me.phone)).list).toEqual([]);
  expect(handOver(me.last(), { clerk: captain.id })).toBe(true);
  // A second handover must report `false`, or the same goods could be given out twice.
  expect(handOver(me.last(), { clerk: captain.id })).toBe(false);
  expect(await state(me)).toBe('已提货');
  expect((await find(captain, me.phone)).list).toEqual([]);
});

test('a captain isn’t notified if the shop has cancelled all orders of the group', async () => {
  await buy(me);
  await buy(friend);
  sleep(2 * DAY + 1000);
  for (const { id } of rows<{ id: number }>(
    'SELECT order_id AS id FROM mall_activity_orders WHERE activity = ? AND captain = ?',
    activity,
    captain.id,
  ))
    closeByShop(id, '没货了');
  // Read after the orders are closed, so that only a message caused by `arrive` would make a
  // difference.
  const before = captain.heard();
  arrive(activity);
  expect(captain.heard()).toEqual(before);
});

test('a group that has failed, or whose activity is withdrawn, is paid back, and its buyers are notified', async () => {
  // The two ways in which a group ends without goods: time runs out with four of five buyers, or
  // the shop withdraws the activity. `takeDown` is declared further down, which works because this
  // body runs after the whole module has been evaluated.
  for (const [end, why] of [
    [() => sleep(2 * DAY + 1000), '未成团'],
    [takeDown, '已下架'],
  ] as const) {
    run(
      'UPDATE mall_activity_kinds SET price = 9000, pieces = 9 WHERE activity = ? AND attr = ?',
      activity,
      kind.id,
    );
    // Taken after the stock is set to 9, since `has` counts the pieces too.
    const before = has(me);
    await buy(me, { use_integral: 1, user_coupon_id: me.coupon });
    const unpaid = await order(friend);
    await end();
    // The stock is complete again only if the friend's unpaid order has also released its piece.
    expect(has(me)).toEqual(before);
    // The activity still shows the buyers that the group had.
    const ended = { condition_count: 4, is_success: 0 };
    // Three buyers and `me` give 4. The friend hasn't paid and isn't counted.
    expect(shownActivity(findActivity(activity), captain.id)).toMatchObject(ended);
    expect(await friend.pay(unpaid)).toEqual(expect.any(String));
    expect(findOrder(friend.last())!.cancel_status).toBe(1);
    // Ending an activity again must change nothing: the checks below would show a second notice or
    // a second refund.
    endActivity(activity);
    // Buyers who have paid are notified once.
    expect(orderLook(await me.detail()).text).toBe(`${why}，已退款`);
    expect(notices(me, why)).toEqual([{ content: expect.stringContaining(`id=${me.last()}`) }]);
    expect([orderLook(await friend.detail()).text, notices(friend, why)]).toEqual(['已关闭', []]);
    expect(has(me).money).toBe(before.money);
    sleep(0);
    // The second round needs a running activity, as the first has just ended.
    activity = openActivity(0);
  }
});
const takeDown = async () => expect(await me.ask('/local/group-buy', { activity, status: 3 })).toBe(3);

test('the activity’s discounts, coupons and points apply; member prices and the mall’s promotion don’t', async () => {
  const both = [entry(me, { use_integral: 1, user_coupon_id: me.coupon }, 2)];
  const { mch_list, total_price } = (await me.preview(both, {}, 'community')) as OrderPreview;
  // 120 yuan, less 12, less 10, less 5.
  expect(total_price).toBe('93.00');
  expect(mch_list[0]).toMatchObject({
    full_reduce_price: '12.00',
    coupon_discount_price: '10.00',
    integral_deduction_price: '5.00',
    member_deduction_price_count: '0.00',
    store: { mobile: demo.resident },
    delivery: { send_type: 'offline' },
  });
  const payment = await me.order(both, {}, 'community');
  expect(row('SELECT roads FROM payments WHERE id = ?', payment)).toEqual({ roads: 'balance,alipay,wxpay' });
  expect(await me.detail()).toMatchObject({ mobile: me.phone, remark: '放门口' });
});

test('invalid orders are refused with a reason', async () => {
  const refusal = (more?: object, num?: unknown) => me.submit([entry(me, more, num)], {}, 'community');
  const coming = openActivity(4);
  // The other captain has switched these goods off in their own group, while `captain` still
  // offers them.
  run('INSERT INTO mall_activity_off VALUES (?, ?, ?)', activity, other.id, kind.goods);
  for (const [more, words, num] of [
    [{ activity_id: coming }, '活动未开始'],
    [{ activity_id: 99_999 }, '所选活动不存在'],
    [{ middleman_id: me.id }, '请选择团长'],
    [{ middleman_id: other.id }, '：已不在活动中'],
    [{ mobile: '123' }, '请填写正确的提货人电话'],
    [{ mobile: '1'.repeat(30) }, '请填写正确的提货人电话'],
    [{}, '商品数量有误', -1],
    [{}, '商品数量有误', 1.5],
    [{}, '库存', 10],
  ] as const)
    expect(await refusal(more, num)).toContain(words);
  // Moves the end into the past without touching the clock. This comes last because the cases
  // above need an activity that is still open.
  run('UPDATE mall_activities SET ends = 1 WHERE id = ?', activity);
  expect(await refusal()).toBe('活动已结束');
});

test('two phones can’t order the same cart twice, and pieces that were added meanwhile stay in it', async () => {
  const cart = { account: me.id, activity, attr: kind.id };
  const orderLine = (cart_id: number, num = 2) => {
    const form = entry(me, {}, num);
    // Ties the ordered goods to a line of the cart, which is what lets the second phone's order be
    // recognised as outdated.
    Object.assign(form.goods_list[0]!, { cart_id });
    return me.submit([form], {}, 'community');
  };
  const first = insert('mall_activity_cart', { ...cart, num: 2 });
  await orderLine(first);
  expect(await orderLine(first)).toBe('购物车有变动，请查看购物车或订单');
  expect(me.orders()).toHaveLength(1);
  const second = insert('mall_activity_cart', { ...cart, num: 5 });
  await orderLine(second);
  // The line had 5 pieces and 2 were ordered, so 3 are left and an order of 5 is refused. The
  // activity still has 9 - 2 - 2 = 5 pieces, so the refusal is due to the cart and not to the
  // stock.
  expect(await orderLine(second, 5)).toBe('购物车有变动，请查看购物车或订单');
  expect(rows('SELECT num FROM mall_activity_cart WHERE account = ?', me.id)).toEqual([{ num: 3 }]);
});

test('simulated neighbours order only with the seeds’ captains, and pick up by themselves if the captain can’t log in', async () => {
  await me.askMall(applyAsCaptain, {
    name: '陈秀兰',
    mobile: me.phone,
    district_id: COUNTY,
    location: '滨江花园北门',
    detail: '1号楼',
    ...positionOf([0.5, 1.9]),
  });
  // Approved before the activity opens, so `me` is already a captain when the simulated neighbours
  // order.
  officeWorks();
  activity = openActivity(3);
  const bags = () =>
    rows<{ captain: string; fetched: number }>(
      `SELECT captains.name AS captain, sum(is_confirm) > 0 AS fetched
       FROM mall_activity_orders JOIN mall_orders ON mall_orders.id = order_id
       JOIN accounts AS captains ON captains.id = captain WHERE activity = ? GROUP BY captain`,
      activity,
    );
  // One row for each captain with orders: a fourth would mean that neighbours had also ordered
  // with `me`.
  expect(bags()).toHaveLength(3);
  await me.ask('/local/group-buy', { activity });
  officeWorks();
  expect(bags().filter(({ fetched }) => fetched)).toEqual([]);
  sleep(3 * DAY);
  // The other two captains belong to demo accounts that can log in, so their neighbours' goods
  // wait until they hand them over.
  expect(bags().filter(({ fetched }) => fetched)).toEqual([{ captain: '吴桂芳', fetched: 1 }]);
});

test('captains find the orders of their own groups, and buyers their own orders', async () => {
  // The order's phone number differs from the account's, so the search below has to look at both.
  await buy(me, { mobile: '13911112222' });
  await buy(friend, { middleman_id: other.id });
  const [mine, theirs] = [me.last(), friend.last()];
  // By the phone number in the order, and by that of the buyer's account.
  for (const keyword of ['139 1111 2222', me.phone])
    expect(await found(captain, { keyword })).toEqual([mine]);
  // The link to the goods keeps the captain, so the buyer returns to the same group.
  expect((await friend.detail()).detail[0]!.goods_info!.page_url).toContain(`&middleman_id=${other.id}`);
  expect(await found(captain, { status: 2 })).toContain(mine);
  expect(await found(captain, { status: 3 })).not.toContain(mine);
  // Simulated neighbours have orders in this group too, so without a keyword the list can't be
  // compared as a whole.
  expect(await found(captain)).not.toContain(theirs);
  expect(await found(other)).toContain(theirs);
  expect(await found(me)).toBe('您还不是团长');
  expect(await found(me, { is_user: 1 })).toEqual([mine]);
  expect(await found(me, { is_user: 1, keyword: demo.owner })).toEqual([]);
  expect(await found(me, { is_user: 1, end: '2020-01-01' })).toEqual([]);
});

test('a form creates one order, which is either called off or sent', async () => {
  const form = [entry(me)];
  // The same `key` marks the repeated submissions as one form, so they may create only one order.
  await often(() => me.submit(form, { key: 'once' }, 'community'));
  expect(me.orders()).toHaveLength(1);
  await buy(friend);
  await buy(me);
  const before = friend.has().money;
  // Either call may come first. Both results are accepted, but not a mixture such as an order that
  // is paid back and sent.
  await Promise.all([
    friend.askMall(requestCancel, { id: friend.last(), ...unwanted }),
    me.ask('/local/group-buy', { activity }),
  ]);
  officeWorks();
  const { cancel_status, waits } = findOrder(friend.last())!;
  // A cancelled order returns exactly 55 yuan, the price after the discount; one that went through
  // returns nothing.
  expect([cancel_status, friend.has().money - before]).toEqual(cancel_status ? [1, 55_00] : [0, 0]);
  // Without the friend the group has failed.
  expect(waits).toBe(cancel_status ? 1 : 0);
});
