/*
 * Plays the bargain plugin through the calls that buyers and visitors make, and checks prices,
 * refusals, stock and notices. One database serves all tests; before each one `kite` and `me` are
 * set anew, and the small helpers below use them as defaults. A typical test begins a bargain,
 * cuts it, looks at it and orders it with `entry`, moving the clock with `sleep` where an order, a
 * bargain or an activity has to end. Tests that change the terms in `mall_bargain_goods` put them
 * back themselves, as the setup resets just price and stock.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './bargain';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { accountByPhone, demo, mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { settings } from '../../base/settings';
import { raiseLevel } from '../member';
import { orderFormOf } from '../orders/checkoutForm';
import type { Call } from '@/resources/base/call';
import { DAY } from '@/resources/base/time';
import { callsOf } from '@/resources/mall/orders/checkout';
import {
  LOWEST_PRICE_REACHED,
  bargainDetail,
  bargainGoods,
  bargainProgress,
  cutMade,
  cutPrice,
  HAS_CUT,
  myBargains,
  startBargain,
  startedBargain,
  BARGAIN_NOTICE_TIME,
  type BargainGoods,
  type BargainProgress,
  type MyBargain,
} from '@/resources/mall/plugins/bargain';
import { requestCancel } from '@/resources/mall/orders/refund';
import type { Ticket } from '@/resources/mall/ticket';

/** Goods that three cuts take from 29.00 down to the floor of 9.90. */
let kite: Kind;
/**
 * Owns the bargains in most tests. Default arguments such as `who = me` are evaluated at each
 * call, so the helpers see the buyer of the current test.
 */
let me: MallBuyer;
beforeAll(() => openDatabase());
beforeEach(async () => {
  fillShelves();
  const { goods, attr } = row<{ goods: number; attr: number }>(
    `SELECT goods, attr FROM mall_bargain_goods JOIN mall_goods ON id = goods WHERE instr(name, '彩虹风筝') = 1`,
  )!;
  kite = { id: attr, goods, mch: 0 };
  // Undoes what an earlier test did to price and stock. With 29.00 there are 19.10 above the
  // floor, and the tests count pieces from 3.
  run('UPDATE mall_attrs SET price = 2900, stock = 3 WHERE id = ?', attr);
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

/**
 * Makes a call that hands out a ticket, and answers its result. A refusal is answered as its text, or as its data if it
 * has some.
 */
async function askByTicket<Asked, Told>(
  who: MallBuyer,
  ask: Call<Asked, Ticket>,
  asked: Asked,
  result: Call<Ticket, Told>,
) {
  // Refusals by `checkCut` or `beginBargain` come at once, without a `queueId`. Those thrown
  // inside `runWithTicket`, such as `LOWEST_PRICE_REACHED`, come with the second call.
  const told = await who.askMall(ask, asked);
  return told.queueId ? who.askMall(result, told) : told;
}
/**
 * Gives undefined if the start is refused with a text, because a string has no `bargain_order_id`.
 */
const begin = async (who = me, goods_id = kite.goods) =>
  (await askByTicket(who, startBargain, { goods_id }, startedBargain)).bargain_order_id as number;
const cut = (who: MallBuyer, bargain_order_id: number) =>
  askByTicket(who, cutPrice, { bargain_order_id }, cutMade);
/**
 * Without `who` a visitor asks who isn't logged in as one of the buyers, so `is_mine` and
 * `order_id` have to be 0.
 */
const look = (bargain_order_id: number, who?: MallBuyer, page = 1): Promise<BargainProgress> =>
  (who ? who.askMall : askMall)(bargainProgress, { bargain_order_id, page });
const page = async (who = me, goods_id = kite.goods): Promise<BargainGoods> =>
  (await who.askMall(bargainDetail, { goods_id })).bargain;
const mine = async (who = me): Promise<MyBargain[]> => (await who.askMall(myBargains, { page: 1 })).list;
/**
 * The order form's list for one shop. `bargain_order_id` makes `offerFor` charge the price reached
 * instead of showing the floor; `more` comes last, so it can add or replace fields.
 */
const entry = (bargain_order_id: number, num = 1, more = {}, who = me) => [
  who.shop(kite, num, { bargain_order_id, send_type: 'offline', ...more }),
];

test('three users cut a price to the floor, each once, and the buyer pays what is left', async () => {
  const [one, two, late] = [await newBuyer(), await newBuyer(), await newBuyer()];
  // Starting a bargain many times at once creates one.
  const [bargain, ...others] = [...new Set(await often(() => begin()))] as [number];
  expect(others).toEqual([]);
  expect((await page()).bargain_info).toMatchObject({ bargain_order_id: bargain, order_id: 0 });
  expect((await page(one)).bargain_info).toBeUndefined();

  let price = 29_00;
  for (const who of [me, one, two]) {
    // Of twenty cuts at once by the same user one counts. The other 19 must not lower the price,
    // so the sum below takes a single amount per user.
    const told = await often(() => cut(who, bargain));
    expect(told.filter((answer) => answer === HAS_CUT)).toHaveLength(19);
    const [{ info, bargain: of }] = told.filter((answer) => answer !== HAS_CUT);
    expect([info.user_id, of.user_id]).toEqual([who.id, me.id]);
    // Rounding is needed because 1.10 * 100 is 110.00000000000001 in floating point.
    price -= Math.round(Number(info.price) * 100);
  }
  expect(price).toBe(9_90);
  // `late` hasn't cut yet and so passes `checkCut`; the refusal is due to the price, which is
  // already at the floor.
  expect(await cut(late, bargain)).toBe(LOWEST_PRICE_REACHED);
  // Visitors see the bargain as well; `is_mine` is 1 for its owner alone.
  expect(await look(bargain)).toMatchObject({
    is_mine: 0,
    now_price: '9.90',
    min_price: '9.90',
    bargain_price: '19.10',
    bargain_price_per: 100,
    total_people: 3,
    status: 0,
  });
  expect((await look(bargain, me)).is_mine).toBe(1);

  const before = me.has().money;
  const { total_price, mch_list } = await me.preview(entry(bargain), {}, 'bargain');
  expect([total_price, mch_list[0]!.member_deduction_price_count]).toEqual(['9.90', '0.00']);
  await me.pay(await me.order(entry(bargain, 1, { use_integral: 1 }), {}, 'bargain'));
  // The preview without points says 9.90; here `use_integral` is 1, so the points must bring the
  // payment below that.
  expect(before - me.has().money).toBeLessThan(9_90);
  expect(left(kite)).toBe(2);
  expect(await mine()).toMatchObject([
    { status: 1, is_pay: 1, is_closed: 0, order_id: me.last(), reset_price: '9.90' },
  ]);
});

test('an unpaid order that closes frees the bargain and its piece, a paid one uses the bargain up', async () => {
  const [friend, other] = [await newBuyer(), await newBuyer()];
  const bargain = await begin();
  await cut(me, bargain);
  const { now_price } = await look(bargain);
  // The first order sets `order_id`, and `whyNotOrder` or the condition `order_id IS NULL` in
  // `reserve` turns the others away. Thus one piece is taken: 3 becomes 2.
  const told = await often(() => me.submit(entry(bargain), {}, 'bargain'));
  expect(told.filter((answer) => answer.token)).toHaveLength(1);
  expect([left(kite), me.orders().length]).toEqual([2, 1]);
  expect(await cut(friend, bargain)).toBe('这件商品已经下单，不用再砍了');
  // The order's id is for the owner alone; a friend sees that the goods are ordered, but gets 0.
  expect(await look(bargain, me)).toMatchObject({ status: 1, order_id: me.last() });
  expect(await look(bargain, friend)).toMatchObject({ status: 1, order_id: 0 });
  // The ordered bargain is still the buyer's running one.
  expect(await begin()).toBe(bargain);

  // Once the unpaid order closes, `release` clears `order_id`. The bargain's own end is still
  // ahead, so its status goes back from 1 to 0.
  sleep(settings.orderClose + 1000);
  expect([left(kite), (await look(bargain)).status]).toEqual([3, 0]);
  expect((await cut(friend, bargain)).info).toBeTruthy();

  // `bargainIn` looks for the id together with the buyer's account, so another user's bargain and
  // the id 0 get the same answer. The last case asks for two lines of one piece each, which the
  // check of `num` alone would let through.
  const refusals = [
    [other, entry(bargain, 1, {}, other), '砍价不存在'],
    [other, entry(0, 1, {}, other), '砍价不存在'],
    [me, entry(bargain, 2), '砍价商品每次只能购买一件'],
    [me, [{ ...entry(bargain)[0]!, goods_list: me.shop(kite, 1).goods_list.flatMap((one) => [one, one]) }]],
  ] as const;
  for (const [who, list, why = '砍价商品每次只能购买一件'] of refusals)
    expect(await who.submit([...list], {}, 'bargain')).toBe(why);

  await me.pay(await me.order(entry(bargain), {}, 'bargain'));
  // `now_price` was read before the friend's cut, which took off at least a cent more.
  expect(Number((await me.detail()).total_pay_price)).toBeLessThan(Number(now_price));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  // Cancelling a paid order returns the piece to stock but not the bargain: `release` skips paid
  // orders, so `order_id` stays and the bargain is no longer open.
  expect([left(kite), (await page()).bargain_info]).toEqual([3, undefined]);
  expect(await mine()).toMatchObject([{ status: 1, is_closed: 1, order_id: me.last() }]);
  expect(await me.submit(entry(bargain), {}, 'bargain')).toBe('该砍价已购买');
  const next = await begin();
  expect((await mine()).map(({ bargain_order_id }) => bargain_order_id)).toEqual([next, bargain]);
  // Ids don't follow each other, so that nobody can guess those of other users.
  expect(Math.abs(next - bargain)).toBeGreaterThan(1000);
});

test('if the shop lowers its price below the floor, running bargains go on, and no new ones can begin', async () => {
  const bargain = await begin();
  // 900 - 990 is less than the 3 cents that three cuts need, so `canBeCut` is false.
  run('UPDATE mall_attrs SET price = 900 WHERE id = ?', kite.id);
  const friend = await newBuyer();
  const friendsPage = await page(friend);
  expect([friendsPage.goods.attr, await begin(friend)]).toEqual([[], undefined]);
  const { goods, bargain_info } = await page();
  expect(goods.attr).toMatchObject([{ id: kite.id, price: '9.00' }]);
  // `withCurrentPrice` caps both the starting price and the floor at the shop's price: with no
  // cuts yet, both are 900 and so is the price reached.
  expect(bargain_info).toMatchObject({ bargain_order_id: bargain, now_price: '9.00' });
  await me.pay(await me.order(entry(bargain), {}, 'bargain'));
  expect(await me.detail()).toMatchObject({ total_pay_price: '9.00' });
});

test('when two accounts are merged, all cuts count, and one of two bargains for the same goods goes on', async () => {
  const [one, two, late] = [await newBuyer(), await newBuyer(), await newBuyer()];
  // With four cuts needed, the three below leave the price above the floor. A bargain copies
  // `people` when it begins, so this has to come first.
  run('UPDATE mall_bargain_goods SET people = 4 WHERE goods = ?', kite.goods);
  const bargain = await begin();
  for (const who of [me, one, two]) await cut(who, bargain);
  const { now_price } = await look(bargain);
  // Nobody cuts this one. It stays at 29.00, which decides the second merge.
  const other = await begin(one);
  mergeAccounts(one.id, two.id);
  // The cuts of `one` and `two` become a single one with the sum of both amounts: 3 cuts become 2
  // and the price stays. The cuts needed drop from 4 to 3 as well.
  expect(await look(bargain)).toMatchObject({ now_price, total_people: 2 });
  expect(await cut(two, bargain)).toBe(HAS_CUT);

  mergeAccounts(two.id, me.id);
  expect(await look(bargain, me)).toMatchObject({ now_price, total_people: 1, status: 0 });
  // Both bargains now belong to `me`; the dearer one is ended at once, hence status 2.
  expect(await look(other, me)).toMatchObject({ is_mine: 1, status: 2 });
  expect(await begin()).toBe(bargain);
  // The next cut is the last one.
  await cut(late, bargain);
  // After two merges 2 cuts are needed and 1 is made, so the cut by `late` takes off all that is
  // left.
  expect(await look(bargain)).toMatchObject({ now_price: '9.90', total_people: 2 });
  run('UPDATE mall_bargain_goods SET people = 3 WHERE goods = ?', kite.goods);
});

test('coupons and points apply to the price reached; member prices, the member card and the mall’s promotion don’t', async () => {
  run('UPDATE mall_attrs SET price = 20000 WHERE id = ?', kite.id);
  // Together with the raised level this gives a member discount something to act on; the 0.00
  // below shows that the sale switches it off.
  run(`UPDATE mall_goods SET member = 1, vip = '9.5' WHERE id = ?`, kite.goods);
  raiseLevel(me.id, 3);
  const bargain = await begin();
  await cut(me, bargain);
  const { now_price } = await look(bargain);
  const list = entry(bargain, 1, { user_coupon_id: me.coupon, use_integral: 1 });
  const [shop] = (await me.preview(list, {}, 'bargain')).mch_list;
  expect(shop).toMatchObject({
    total_goods_original_price: now_price,
    member_deduction_price_count: '0.00',
    full_reduce_price: '0.00',
    coupon_discount_price: '10.00',
    integral_deduction_price: '5.00',
  });
  // The 15 are 10.00 from the coupon and 5.00 from the points.
  expect(shop!.total_price).toBe((Number(now_price) - 15).toFixed(2));
});

test('after its end a bargain can’t be cut or bought, even if an unpaid order was open; then a new one can begin', async () => {
  const bargain = await begin();
  await cut(me, bargain);
  await me.order(entry(bargain), {}, 'bargain');
  sleep(DAY + 1000);
  // The order closed during that day and gave the bargain back, so it counts as over (2) and not
  // as ordered (1).
  expect([left(kite), await mine()]).toMatchObject([3, [{ status: 2, order_id: 0 }]]);
  expect(await look(bargain)).toMatchObject({ status: 2, reset_time: 0 });
  expect(await cut(await newBuyer(), bargain)).toBe('砍价已结束');
  expect(await me.submit(entry(bargain), {}, 'bargain')).toBe('砍价已结束');
  expect((await page()).bargain_info).toBeUndefined();
  expect(await begin()).not.toBe(bargain);
});

test('the owner is reminded once before a bargain ends, unless they have bought the goods', async () => {
  const friend = await newBuyer();
  const [bargain, bought] = [await begin(), await begin(friend)];
  await cut(me, bargain);
  const { now_price } = await look(bargain);
  await friend.pay(await friend.order(entry(bought, 1, {}, friend), {}, 'bargain'));
  // Stops one second before the reminder is due; the next sleep passes that moment, and the whole
  // day after it would bring a second notice to light.
  sleep(DAY - BARGAIN_NOTICE_TIME - 1000);
  expect(me.heard()).toEqual([]);
  sleep(1001);
  sleep(DAY);
  const said = new RegExp(`的砍价将在.{16}结束，现在是${now_price}元。<a href=".*id=${bargain}">`);
  // The friend's reminder job still runs, but finds an ordered bargain and sends nothing.
  expect([me.heard(), friend.heard()]).toEqual([[expect.stringMatching(said)], []]);
});

test('limits are refused with a title; no bargain begins for sold-out goods or before the activity', async () => {
  const limited = { error_type: 'limit', title: expect.any(String), sub_title: expect.any(String) };
  run('UPDATE mall_goods SET most = 1 WHERE id = ?', kite.goods);
  await me.pay(await me.order(entry(await begin()), {}, 'bargain'));
  expect((await page()).limit_buy).toMatchObject({ status: 1, rest_number: 0 });
  // Asked directly, because `begin` would keep just the id and lose the refusal's data.
  expect(await me.askMall(startBargain, { goods_id: kite.goods })).toEqual(limited);
  // 0 lifts the limit, so that `me` can begin another bargain below.
  run('UPDATE mall_goods SET most = 0 WHERE id = ?', kite.goods);

  // Each cut needs a bargain by a new owner, since a user can cut the same one just once.
  for (let helps = 0; helps < 20; helps++) await cut(me, await begin(await newBuyer()));
  expect(await cut(me, await begin(await newBuyer()))).toEqual(limited);
  // Cuts in one's own bargain don't count for that limit.
  expect((await cut(me, await begin())).info).toBeTruthy();

  const other = await newBuyer();
  const start = () => other.askMall(startBargain, { goods_id: kite.goods });
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', kite.id);
  expect(await start()).toBe('已售罄');
  run('UPDATE mall_attrs SET stock = 3 WHERE id = ?', kite.id);
  // Activities repeat without a gap, but `activityOf` doesn't count back before the first one.
  // Moving `begins` two days ahead therefore leaves no current activity.
  run('UPDATE mall_bargain_goods SET begins = begins + ? WHERE goods = ?', 2 * DAY, kite.goods);
  expect(await start()).toBe('活动未开始');
  run('UPDATE mall_bargain_goods SET begins = begins - ? WHERE goods = ?', 2 * DAY, kite.goods);
});

test('a bargain of the demo resident is extended, even if an unpaid order was open at its end', async () => {
  const { id: account, phone } = accountByPhone(demo.resident)!;
  const { id, ends, attr, goods } = row<{ id: number; ends: number; attr: number; goods: number }>(
    'SELECT * FROM mall_bargains WHERE account = ? AND ends > ? ORDER BY began DESC',
    account,
    Date.now(),
  )!;
  const resident = person(phone);
  // One minute before the end the order is submitted, and two minutes later the old end has passed
  // with the order still unpaid.
  sleep(ends - Date.now() - 60_000);
  const goods_list = [{ id: goods, goods_attr_id: attr, num: 1 }];
  const entry = { bargain_order_id: id, send_type: 'offline', goods_list };
  const form_data = orderFormOf({ list: [entry], name: '林晓梅', mobile: phone });
  expect(await resident.askMall(callsOf('bargain').submit, { form_data } as never)).toHaveProperty('token');
  sleep(120_000);
  expect((await look(id)).status).toBe(1);
  sleep(settings.orderClose);
  // The status would be 2 if the job hadn't moved the end on while the order was open.
  expect(await look(id)).toMatchObject({ status: 0 });
});

test('weeks after the first start the demo data still have running bargains', async () => {
  // With activities of 30 days, day 50 lies in the second one, from day 30 to day 60.
  sleep(50 * DAY);
  const { list, pagination } = await askMall(bargainGoods, { page: 1 });
  expect([list.length, pagination.page_count]).toEqual([10, 2]);
  expect((await page()).end_time > (await page()).begin_time).toBe(true);
  const resident = accountByPhone(demo.resident)!.id;
  const ids = row<{ ids: string }>(
    `SELECT json_group_array(id ORDER BY began) AS ids FROM mall_bargains WHERE account = ? AND ends > ?`,
    resident,
    Date.now(),
  )!;
  const running = await Promise.all((JSON.parse(ids.ids) as number[]).map((id) => look(id)));
  // Exactly two bargains run, oldest first: one at its floor, and one with five cuts, of which a
  // page shows three. The last two are on page 2.
  expect(running).toMatchObject([{ bargain_price_per: 100 }, { total_people: 5, list: [{}, {}, {}] }]);
  expect((await look(running[1]!.bargain_order_id, undefined, 2)).list).toHaveLength(2);
});
