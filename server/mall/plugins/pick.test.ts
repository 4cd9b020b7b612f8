/*
 * Checks the sale in which any three pieces of the activity's goods cost one price, from its own
 * cart through checkout, payment and refund to the change of activities. The tests call the server
 * as a buyer would, and look into the database and the stock for what the answers don't show. They
 * share one database, in which activities go on from test to test, so ids are compared with the
 * current one. Each test gets a new buyer and fresh stock, and needs an activity that runs for
 * another 20 days.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './pick';
import { accountByPhone, demo, mergeAccounts } from '../../base/accountRecords';
import { openDatabase, rows, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { settings } from '../../base/settings';
import { officeWorks, sleep } from '../../../tests/buyer';
import { left, newBuyer, often, stock, unwanted, type Kind, type MallBuyer } from '../../../tests/mallBuyer';
import { closeOrder } from '../orders/orderSteps';
import { linesOf } from '../orderRecords';
import { DAY } from '@/resources/base/time';
import {
  addToPicks,
  deletePicks,
  editPicks,
  pickCart,
  pickGoods,
  pickIndex,
  type PickCart,
  type PickGoods,
  type PickIndex,
} from '@/resources/mall/plugins/pick';
import { applyForRefund } from '@/resources/mall/orders/refund';

let me: MallBuyer, gloves: Kind, kite: Kind, other: Kind;
beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  // The end is kept twice, in the activity's row and in the job that ends it. Both are moved
  // together, so that tests which let time pass know when the change comes: 20 days from here.
  run('UPDATE mall_picks SET ends = ? WHERE id = (SELECT max(id) FROM mall_picks)', Date.now() + 20 * DAY);
  run(`UPDATE due SET at = ? WHERE kind = 'any N for one price ends'`, Date.now() + 20 * DAY);
  // Gloves and kites are in each activity, the scarf in none.
  [gloves, kite, other] = [stock('触屏针织手套', 29_90), stock('彩虹风筝', 33_33), stock('羊毛围巾', 89_00)];
  me = await newBuyer();
});

const index = async (asked = {}) =>
  (await me.askMall(pickIndex, { page: 1, ...asked })) as unknown as PickIndex;
/**
 * A refusal comes back as a text instead of an object. The cast hides that, so a refused call
 * shows up only in the checks that follow.
 */
const cart = async (who = me) => (await who.askMall(pickCart, undefined)) as unknown as PickCart;
const now = async () => (await index()).activity;
/**
 * `num` is unknown so that tests can send invalid numbers, even a text. `more` comes last and can
 * replace the current activity's id or add a `key`.
 */
const add = async (kind: Kind, num: unknown, more = {}, who = me) =>
  who.askMall(addToPicks, {
    goods_id: kind.goods,
    attr: kind.id,
    num: num as number,
    pick_activity_id: (await now()).id,
    ...more,
  });

/** The order form that the cart's page hands to the checkout page. */
async function entry(who = me, more = {}) {
  // The form is a snapshot of the cart at this moment: later changes to the cart don't reach it,
  // which several tests rely on. Lines with a reason in `invalid` are left out.
  const { list, pick_activity_id } = await cart(who);
  const goods_list = list
    .filter(({ invalid }) => !invalid)
    .map(({ id, goods_id, num, attr_id }) => ({
      id: goods_id,
      cart_id: id,
      num,
      cat_id: 0 as const,
      goods_attr_id: attr_id,
      attrs: [],
    }));
  return who.shop(gloves, 1, { goods_list, pick_activity_id, send_type: 'express', ...more });
}

test('three pieces cost the price of a set, divided among the lines, and leave the cart when they are ordered', async () => {
  await add(gloves, 2);
  // Two gloves are one short of a set of three, so the refusal asks for one more piece.
  expect(await me.submit([await entry()], {}, 'pick')).toBe('任选3件为一组，请再选1件');
  await add(kite, 1);
  const { rule_price } = await now();
  const told = await me.preview([await entry()], {}, 'pick');
  expect(told.mch_list[0]).toMatchObject({
    total_goods_original_price: rule_price,
    member_deduction_price_count: '0.00',
    full_reduce_price: '0.00',
  });
  const form = [await entry()];
  // The form is built once and sent repeatedly with the same key: each answer must be the same,
  // and only one order may come of it.
  const answers = await often(() => me.submit(form, { key: `set ${me.id}` }, 'pick'));
  expect(new Set(answers.map((one) => JSON.stringify(one))).size).toBe(1);
  expect(me.orders()).toHaveLength(1);
  expect(await cart()).toMatchObject({ list: [] });
  // There were three pieces of each kind; the order has reserved two gloves and one kite.
  expect([left(gloves), left(kite)]).toEqual([1, 2]);
  // The same lines can't be ordered again.
  expect(await me.submit(form, {}, 'pick')).toBe('凑单有变动，请返回凑单页查看');

  const paid = linesOf(me.last()).map((line) => line.paid);
  // `rule_price` is in yuan, while `paid` is in cents.
  const price = Number(rule_price) * 100;
  expect(paid.reduce((sum, one) => sum + one, 0)).toBe(price);
  // The kite is the cheaper line, 33.33 against 59.80 for two gloves, so it has the smallest
  // `paid`. Its share is 3333 / 9313, about 35.8% of the set's price; rounding may shift it by
  // less than a cent.
  const [alone, all] = [33_33, 2 * 29_90 + 33_33];
  expect(Math.abs(Math.min(...paid) - (price * alone) / all)).toBeLessThan(1);

  closeOrder(me.last());
  expect([left(gloves), left(kite)]).toEqual([3, 3]);
});

test('pieces that were added on another phone meanwhile stay in the cart', async () => {
  await add(gloves, 2);
  await add(kite, 1);
  const form = await entry();
  // The form still says two gloves while the cart now has three, so ordering must take off two and
  // leave one.
  await add(gloves, 1);
  await me.order([form], {}, 'pick');
  expect((await cart()).list).toMatchObject([{ attr_id: gloves.id, num: 1 }]);
});

test('a returned piece is refunded at its share of the set, less its part of coupon and points', async () => {
  // Six pieces make two sets, hence twice `rule_price` below.
  await add(gloves, 3);
  await add(kite, 3);
  const { rule_price } = await now();
  const form = await entry(me, { user_coupon_id: me.coupon, use_integral: 1 });
  await me.pay(await me.order([form], {}, 'pick'));
  officeWorks(2);
  const [line, rest] = linesOf(me.last());
  // Ten yuan less by the coupon, and five by the points.
  expect(line!.paid + rest!.paid).toBe(2 * Number(rule_price) * 100 - 15_00);
  // Read after the payment, so that the difference at the end is the refund alone.
  const before = mallMoney.balance(me.id);
  const refund_price = (line!.paid / 100).toFixed(2);
  const asked = { id: line!.id, type: 3 as const, goods_status: '已收到货', refund_price, ...unwanted };
  await me.askMall(applyForRefund, asked);
  officeWorks(3);
  expect(mallMoney.balance(me.id) - before).toBe(line!.paid);
});

test('too many pieces, invalid numbers, other users’ lines and other goods are refused and change nothing', async () => {
  for (const num of [0, -1, 1.5, '很多']) expect(await add(gloves, num)).toBe('商品数量有误');
  expect(await add(gloves, 4)).toMatch('库存不足');
  expect(await add(other, 1)).toBe('活动已结束');
  // Activity 1 is an earlier one from the seeds, no longer the current one.
  expect(await add(gloves, 1, { pick_activity_id: 1 })).toBe('活动已结束');
  expect((await cart()).list).toEqual([]);

  // Repeated calls with the same key count as one, so the cart has a single piece afterwards.
  await often(() => add(gloves, 1, { key: `add ${me.id}` }));
  const { list } = await cart();
  expect(list).toMatchObject([{ num: 1, attr_id: gloves.id, invalid: '' }]);
  const { id } = list[0]!;
  const edit = (num: unknown, who = me) =>
    who.askMall(editPicks, { list: [{ id, attr: gloves.id, goods_id: gloves.goods, num: num as number }] });
  for (const num of [0, -1, 1.5]) expect(await edit(num)).toBe('商品数量有误');
  expect(await edit(4)).toMatch('库存不足');
  const stranger = await newBuyer();
  // The stranger's calls name a line of `me`. Their answers aren't checked, only that the line
  // still has its one piece.
  await edit(3, stranger);
  await stranger.askMall(deletePicks, { cart_id_list: [id] });
  expect((await cart()).list).toMatchObject([{ num: 1 }]);
  // With three pieces the set is complete, so the next refusal can only come from the line
  // belonging to somebody else.
  await edit(3);
  expect(await stranger.submit([await entry()], {}, 'pick')).toBe('凑单有变动，请返回凑单页查看');

  const form = await entry();
  for (const num of [0, -1, 1.5]) {
    const goods_list = form.goods_list.map((line) => ({ ...line, num }));
    expect(await me.submit([{ ...form, goods_list }], {}, 'pick')).toBe('商品数量有误');
  }
  // Naming the line twice would make six pieces, two full sets, so the count alone wouldn't refuse
  // it.
  expect(
    await me.submit([{ ...form, goods_list: [...form.goods_list, ...form.goods_list] }], {}, 'pick'),
  ).toBe('凑单有变动，请返回凑单页查看');
  const six = form.goods_list.map((line) => ({ ...line, num: 6 }));
  expect(await me.submit([{ ...form, goods_list: six }], {}, 'pick')).toMatch('库存不足');
  expect(me.orders()).toEqual([]);
  await me.askMall(deletePicks, { cart_id_list: [id] });
  expect((await cart()).list).toEqual([]);
});

test('when an activity ends the next one begins, even if the server was off for months, with an empty cart', async () => {
  await add(gloves, 3);
  // The form is taken while the activity runs, to be submitted after its end.
  const [before, form] = [await index(), await entry()];
  const { id } = await now();
  sleep(20 * DAY + 1000);
  const after = await index();
  expect(after.activity.id).toBe(id + 1);
  expect(after.title).not.toBe(before.title);
  expect(await cart()).toMatchObject({
    pick_activity_id: id + 1,
    list: [{ pick_activity_id: id, invalid: '活动已结束' }],
  });
  expect(await me.submit([form], {}, 'pick')).toBe('活动已结束');
  // The cart can have the same kind for both activities.
  await add(gloves, 1);
  expect((await cart()).list.map(({ invalid }) => invalid)).toEqual(['', '活动已结束']);

  // Only one new activity begins after this long gap, although none lasts longer than 28 days:
  // periods that passed unseen aren't made up for.
  sleep(100 * DAY);
  const { activity_time } = await cart();
  expect((await now()).id).toBe(id + 2);
  expect(activity_time).toBeGreaterThan(0);
  expect(activity_time).toBeLessThanOrEqual((28 * DAY) / 1000);
});

test('an order from before the end can be paid after it, at the same price', async () => {
  await add(gloves, 3);
  // The activity ends halfway through the time that an order may stay unpaid, so the order is
  // still open when it is paid after the end.
  run(
    `UPDATE mall_picks SET ends = ? WHERE id = (SELECT max(id) FROM mall_picks)`,
    Date.now() + settings.orderClose / 2,
  );
  run(`UPDATE due SET at = ? WHERE kind = 'any N for one price ends'`, Date.now() + settings.orderClose / 2);
  const payment = await me.order([await entry()], {}, 'pick');
  const { total_pay_price } = await me.detail();
  sleep(settings.orderClose / 2 + 1000);
  await me.pay(payment);
  expect(mallMoney.balance(me.id)).toBe(500_00 - Math.round(Number(total_pay_price) * 100));
});

test('the seeds have goods that are cheaper in a set than alone, and a cart of the demo resident', async () => {
  // The second pass checks the next activity: 21 days are enough to get past the end set before
  // the test.
  for (const _ of [1, 2]) {
    const { list, activity, pagination } = await index({ size: 50 });
    expect(list.length).toBeGreaterThanOrEqual(15);
    expect((await index()).pagination.page_count).toBe(2);
    expect(pagination.page_count).toBe(1);
    // The price of one piece in a set; no goods in the activity may cost less than that alone.
    const share = Number(activity.rule_price) / activity.rule_num;
    expect(list.filter(({ price }) => Number(price) < share)).toEqual([]);
    expect(list.every(({ page_url, id }) => page_url === `/plugins/pick/detail/detail?goods_id=${id}`)).toBe(
      true,
    );
    sleep(21 * DAY);
  }
  expect((await index({ keyword: '风筝' })).list).toMatchObject([{ sign: 'pick', rule_num: 3 }]);
  const goods = async (id: number) => (await me.askMall(pickGoods, { id })) as unknown as PickGoods;
  expect(await goods(gloves.goods)).toMatchObject({ activity_status: 1, detail: { sign: 'pick' } });
  // Goods outside the activity still get a page, with status 0 and the activity's terms.
  expect(await goods(other.goods)).toMatchObject({ activity_status: 0, activity: { rule_num: 3 } });
  expect((await goods(other.goods)).detail.goods_num).toBeGreaterThan(0);

  const { id } = accountByPhone(demo.resident)!;
  const lines = rows<{ activity: number }>(
    'SELECT activity FROM mall_pick_cart WHERE account = ? ORDER BY id',
    id,
  );
  expect(lines.map(({ activity }) => activity)).toEqual([2, 2, 1]);
});

test('when two accounts are merged, their carts are joined', async () => {
  const second = await newBuyer();
  await add(gloves, 1);
  await add(gloves, 2, {}, second);
  await add(kite, 2, {}, second);
  mergeAccounts(second.id, me.id);
  const { list } = await cart();
  // Gloves add up to 1 + 2 = 3 in one line. Both lists are sorted, as the order of the lines
  // doesn't matter here.
  expect(list.map(({ attr_id, num }) => [attr_id, num]).sort()).toEqual(
    [
      [gloves.id, 3],
      [kite.id, 2],
    ].sort(),
  );
});
