/*
 * Plays group buying through the mall's calls as several buyers at once, and checks what it leaves
 * in orders, groups, stock, balances and messages. All tests share one database, and before each
 * of them the clock moves on, the kites get nine pieces and terms of two people at 22 yuan, and
 * three new buyers arrive. A test usually submits an order, pays it, takes the group's id from the
 * buyer's last order and then reads the group's page. The order of payments matters more than that
 * of submissions, since it's a payment that takes a seat.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './pintuan';
import { accountByPhone, demo, mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { mallMoney, paymentOf, completePayment } from '../../base/payments';
import { settings } from '../../base/settings';
import { officeWorks, sleep } from '../../../tests/buyer';
import { fillShelves, left, newBuyer, often, ours, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { findOrder } from '../orderRecords';
import { closeOrder } from '../orders/orderSteps';
import { unusedCouponsOf } from '../people/coupon';
import { timeChange, timeOf } from '@/resources/base/format';
import { HOUR, MINUTE } from '@/resources/base/time';
import { paymentMethods, payOnDelivery, preparePayment } from '@/resources/base/payment';
import { goodsList, type MallGoods } from '@/resources/mall/goods/goods';
import { cancelOrder, orderLook } from '@/resources/mall/orders/order';
import {
  groupCategories,
  groupDetail,
  groupGoods,
  groupGoodsList,
  type Group,
  type GroupGoods,
} from '@/resources/mall/plugins/pintuan';
import { groupOrders } from '@/resources/mall/plugins/pintuanOrders';
import { posterCallsOf } from '@/resources/mall/posters/poster';
import { requestCancel } from '@/resources/mall/orders/refund';

/**
 * Replaced before each test, as the tests count orders, messages and balances per buyer.
 */
let me: MallBuyer, friend: MallBuyer, late: MallBuyer;
beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  // Closes unpaid orders of the previous test.
  sleep(settings.orderClose + 1000);
  // Must come after the sleep: an order that closes gives its piece back, which would change a
  // stock set earlier. The stock of nine is what `left(ours)` counts down from.
  fillShelves();
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
  setTerms(2);
  [me, friend, late] = [await newBuyer(), await newBuyer(), await newBuyer()];
});

/** Sets the size and the price of groups for kites. */
function setTerms(people: number, price = 22_00) {
  run('UPDATE mall_group_goods SET people = ? WHERE goods = ?', people, ours.goods);
  run('UPDATE mall_group_kinds SET price = ? WHERE attr = ?', price, ours.id);
  // Raises the usual price where it is below the group's, and never lowers it: terms of 90_00 lift
  // a cheaper kite to 90 yuan, while terms of 22_00 leave a dearer one alone.
  run('UPDATE mall_attrs SET price = max(price, ?) WHERE id = ?', price, ours.id);
}
/**
 * Group 0 opens a new group, any other id joins that one. `more` is spread last, so a test can add
 * a coupon or points, or replace a field.
 */
const entry = (who: MallBuyer, group = 0, more = {}) =>
  who.shop(ours, 1, { send_type: 'express', pintuan_group_id: group, ...more });
/**
 * Resolves to the id of the payment, not of the order; the order is found with `who.last()`.
 */
const order = (who: MallBuyer, group?: number, more?: object) =>
  who.order([entry(who, group, more)], {}, 'pintuan');
/**
 * Submits the same order as `order`, but keeps the answer as it is, to compare it with the text of
 * a refusal.
 */
const refusal = (who: MallBuyer, group?: number, more?: object) =>
  who.submit([entry(who, group, more)], {}, 'pintuan') as Promise<unknown>;
/**
 * Follows the buyer's last order only, so it must be read before that buyer orders again. The seat
 * exists from submission on, even while the order is unpaid.
 */
const groupOf = (who: MallBuyer) =>
  row<{ id: number }>('SELECT in_group AS id FROM mall_group_seats WHERE order_id = ?', who.last())!.id;
/**
 * The same group looks different to each viewer, as `is_join` depends on who asks. A refusal is a
 * plain string without `detail`, so tests that expect one call `groupDetail` directly.
 */
const look = async (id: number, who = me) =>
  ((await who.askMall(groupDetail, { id })) as { detail: Group }).detail;
/** The data of a refused payment: the page of the group. */
const refusedWith = (id: number) => ({ result_page_url: `/plugins/pt/detail/detail?id=${id}` });
/**
 * The status is 1 while the group is open, 2 when it is full and 3 when it has failed. [1, 1, 1]
 * is thus an open group that lacks one buyer and that the viewer has joined.
 */
const stateOf = ({ status, surplus_people, is_join }: Group) => [status, surplus_people, is_join];

test('a group of two opens with its first payment and is full with the second; a third payment is refused', async () => {
  const first = await order(me);
  // The group already has a row here, but until its first payment not even the buyer who opens it
  // can see its page.
  expect(await me.askMall(groupDetail, { id: groupOf(me) })).toBe('该团不存在');
  expect(paymentOf(first)!.roads).toBe('balance,alipay,wxpay');
  expect(await me.askMall(payOnDelivery, { id: first })).toBe('该订单不支持此支付方式');
  await me.pay(first);
  const id = groupOf(me);
  expect(stateOf(await look(id))).toEqual([1, 1, 1]);
  expect(await look(id, friend)).toMatchObject({ is_join: 0, group_users: [{ is_parent: 1 }] });

  // While the group lacks a buyer, a paid order isn't sent, and its buyer can neither cancel it
  // nor request that. The wording of these refusals doesn't matter, only that a text comes back.
  officeWorks(2);
  expect(await me.detail()).toMatchObject({ status: 0, is_send: 0, status_text: '拼团中' });
  for (const call of [requestCancel, cancelOrder])
    expect(await me.askMall(call, { id: me.last(), ...unwanted })).toEqual(expect.any(String));

  // Both orders are accepted for the one free seat, because an unpaid order doesn't hold it.
  const payments = [await order(friend, id), await order(late, id)] as const;
  const balances = () => [friend, late].map((one) => one.has().money);
  const before = balances();
  const told = await Promise.all([friend.pay(payments[0]), late.pay(payments[1])]);
  expect(told[1]).toEqual(refusedWith(id));
  // A payment that arrives from a provider takes another way than `pay`, and has to be refused
  // there, too.
  expect(() => completePayment(paymentOf(payments[1])!, 'alipay')).toThrow('该团已满员，您可以一键开团');
  // The friend is charged for the whole order, 30 yuan with the kite at 22; the late buyer's
  // balance stays untouched.
  expect(balances()).toEqual([before[0]! - 30_00, before[1]]);
  expect(stateOf(await look(id, late))).toEqual([2, 0, 0]);
  officeWorks();
  for (const who of [me, friend]) expect(findOrder(who.last())).toMatchObject({ status: 1, is_send: 1 });
});

test('joining a group is refused if it is full, missing, for other goods, or joined already', async () => {
  await me.pay(await order(me));
  const id = groupOf(me);
  expect(await refusal(me, id)).toBe('您已经在这个团里了');
  expect(await refusal(friend, 999_999)).toBe('该团不存在');
  // Another open group has to exist for this, which the shared database provides; the new buyers
  // haven't opened one for other goods.
  const others = row<{ id: number }>(
    'SELECT id FROM mall_groups WHERE goods <> ? AND status = 1',
    ours.goods,
  )!;
  expect(await refusal(friend, others.id)).toBe('这个团买的是另一件商品');
  // Both lines are for the same kite, so it is the second line itself that is refused, not a mix
  // of goods.
  const two = entry(friend);
  two.goods_list.push(...entry(friend).goods_list);
  expect(await friend.submit([two], {}, 'pintuan')).toBe('每个团只能买一种商品，请分开下单');
  // Two orders for the same seat: only one of them can be paid.
  const twice = [await order(friend, id), await order(friend, id)] as const;
  // The first payment also fills the group of two. The second is still refused because the friend
  // is already in it, which is the reason given before that of a full group.
  await friend.pay(twice[0]);
  expect(await friend.pay(twice[1])).toEqual(refusedWith(id));
  expect(() => completePayment(paymentOf(twice[1])!, 'alipay')).toThrow('您已经在这个团里了');
  expect(await refusal(late, id)).toBe('该团已满员，您可以一键开团');
});

test('a failed group is paid back, with coupons and points, even if the server was off at its end', async () => {
  setTerms(3);
  const before = [me, friend].map((who) => who.has());
  await me.pay(await order(me, 0, { use_integral: 1 }));
  const id = groupOf(me);
  await friend.pay(await order(friend, id, { use_integral: 1 }));
  const waiting = await order(late, id);
  // Unpaid orders hold stock although they hold no seat: nine pieces less three orders.
  expect(left(ours)).toBe(6);
  sleep(24 * HOUR + 1000);
  expect(await late.pay(waiting)).toBe('订单已关闭');
  sleep(0);
  // Money, points, coupons and stock are all as before; only the count of orders has grown.
  expect([me, friend].map((who) => who.has())).toEqual(before.map((had) => ({ ...had, orders: 1 })));
  // A failed group keeps its count: three people less the two who paid leaves one, and the late
  // buyer's unpaid order doesn't count.
  expect(stateOf(await look(id))).toEqual([3, 1, 1]);
  expect(await refusal(late, id)).toBe('该团已超过有效时间，您可以一键开团');

  // Buyers who have paid are notified once, and their order shows the reason.
  const closed = await me.detail();
  expect([orderLook(closed).text, closed.cancel_data!.merchant_remark]).toEqual([
    '已关闭',
    '未成团，款项已退回',
  ]);
  const sum = `${closed.refund_price_text}元和${closed.refund_points}积分`;
  expect(me.heard()).toEqual([expect.stringMatching(`“彩虹风筝.*”未成团，${sum}已退回。.*id=${closed.id}&`)]);
  expect(late.heard()).toEqual([]);
});

test('when a group is full, its unpaid orders are closed, even if the buyer is about to pay', async () => {
  await me.pay(await order(me));
  const id = groupOf(me);
  const before = late.has();
  // The late buyer has chosen a provider before the friend's payment fills the group, so the
  // provider may still report a payment for an order that is closed by then.
  const waiting = await order(late, id, { use_integral: 1 });
  const { no } = paymentOf(waiting)!;
  await late.askMall(preparePayment, { id: waiting, pay_type: 'alipay' });
  await friend.pay(await order(friend, id));
  // The late buyer's own piece and points are back; the one piece missing is the friend's.
  expect(late.has()).toEqual({ ...before, ours: before.ours - 1, orders: 1 });
  expect(findOrder(late.last())!.cancel_status).toBe(1);

  // The mall refuses the payment, however often the provider tries.
  for (const told of await often(() => late.ask('/local/provider/pay', { no, provider: 'alipay' })))
    expect(told).toBe('该团已满员，您可以一键开团');
  expect(paymentOf(waiting)!.road).toBeNull();
  expect(await late.askMall(paymentMethods, { id: waiting })).toEqual(refusedWith(id));
  expect((await late.detail()).plugin_data).toMatchObject({ pintuan_group_id: id });
});

test('a coupon that a failed group returns is valid for as long as before', async () => {
  setTerms(2, 90_00);
  const time = () => {
    const [coupon] = unusedCouponsOf(me.id);
    return timeOf(coupon!.until) - Date.now();
  };
  // The coupon has one hour left, but the group runs for a day. Returned with its old end it would
  // have expired, so the time that passed must be added.
  run('UPDATE mall_coupons_taken SET until = ? WHERE id = ?', timeChange(Date.now() + HOUR), me.coupon);
  const before = time();
  await me.pay(await order(me, 0, { user_coupon_id: me.coupon }));
  expect(unusedCouponsOf(me.id)).toEqual([]);
  sleep(24 * HOUR + 1000);
  expect(Math.abs(time() - before)).toBeLessThan(MINUTE);
});

test('after a merge of two accounts the buyer counts once in a group, and both orders stay in it', async () => {
  setTerms(3);
  await me.pay(await order(me));
  const id = groupOf(me);
  await friend.pay(await order(friend, id));
  mergeAccounts(friend.id, me.id);
  // Two paid orders now belong to one buyer, so the group of three lacks two people again. It
  // takes two more buyers to fill it, and ends with four orders.
  expect(stateOf(await look(id))).toEqual([1, 2, 1]);
  await late.pay(await order(late, id));
  expect(stateOf(await look(id))).toEqual([1, 1, 1]);
  const last = await newBuyer();
  await last.pay(await order(last, id));
  expect(stateOf(await look(id))).toEqual([2, 0, 1]);
  expect(me.orders().map((one) => findOrder(one)!.status)).toEqual([1, 1]);
});

test('an order that is called off after the group is full doesn’t affect the others', async () => {
  await me.pay(await order(me));
  await friend.pay(await order(friend, groupOf(me)));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  expect(findOrder(me.last())!.cancel_status).toBe(1);
  expect(findOrder(friend.last())).toMatchObject({ cancel_status: 0, is_send: 1 });
  expect(stateOf(await look(groupOf(friend), friend))).toEqual([2, 0, 1]);

  // A group whose opening order is closed before payment is deleted, not kept as failed.
  await order(late);
  const id = groupOf(late);
  closeOrder(late.last());
  expect(rows('SELECT 1 FROM mall_groups WHERE id = ?', id)).toEqual([]);
});

test('twenty taps create one order and one payment; coupons and points apply, member prices don’t', async () => {
  setTerms(2, 90_00);
  const list = [entry(me, 0, { user_coupon_id: me.coupon, use_integral: 1 })];
  // The shared key marks the submissions as the same order; it contains the buyer's id so that no
  // other buyer's order matches it.
  await often(() => me.submit(list, { key: `group ${me.id}` }, 'pintuan'));
  expect(me.orders()).toHaveLength(1);
  const before = mallMoney.balance(me.id);
  const payment = row<{ id: number }>(
    'SELECT id FROM payments WHERE account = ? ORDER BY id DESC',
    me.id,
  )!.id;
  await often(() => me.pay(payment));
  // 90 yuan less a coupon of 10 and five yuan in points.
  expect(before - mallMoney.balance(me.id)).toBe(75_00);
  expect(stateOf(await look(groupOf(me)))).toEqual([1, 1, 1]);
});

test('the seeds have goods in all categories, and three groups of the demo resident', async () => {
  const { list: categories } = (await me.askMall(groupCategories, undefined)) as { list: { id: number }[] };
  const found = async (cat_id: number) =>
    ((await me.askMall(groupGoodsList, { cat_id, page: 1, size: 50 })) as { list: MallGoods[] }).list;
  const all = await found(0);
  expect(all.length).toBeGreaterThanOrEqual(15);
  // The categories together must give as many goods as category 0, which stands for all of them.
  // The page size of 50 has to hold the whole list, or the sums would be cut off.
  expect((await Promise.all(categories.map(({ id }) => found(id)))).flat()).toHaveLength(all.length);
  expect(all.every(({ price, original_price }) => Number(price) < Number(original_price))).toBe(true);

  const { list } = (await me.askMall(goodsList, { sign: 'pt', keyword: '当季新米', page: 1 })) as {
    list: MallGoods[];
  };
  expect(list).toMatchObject([{ sign: 'pintuan', people_num: 3 }]);
  expect(list[0]!.page_url).toBe(`/plugins/pt/goods/goods?goods_id=${list[0]!.id}`);

  const { id } = accountByPhone(demo.resident)!;
  const states = rows(
    `SELECT mall_groups.status FROM mall_group_seats JOIN mall_groups ON mall_groups.id = in_group
     JOIN mall_orders ON mall_orders.id = order_id WHERE mall_orders.account = ? ORDER BY created_at DESC`,
    id,
  );
  expect(states).toEqual([{ status: 1 }, { status: 2 }, { status: 3 }]);
});

test('there are always open groups of simulated neighbours, also weeks later, one of which lacks one buyer', async () => {
  const open = async () => {
    const { list } = (await me.askMall(groupGoodsList, { page: 1, size: 50 })) as { list: MallGoods[] };
    const details = await Promise.all(
      list.map(
        async ({ id }) => ((await me.askMall(groupGoods, { goods_id: id })) as { detail: GroupGoods }).detail,
      ),
    );
    return details.flatMap(({ groups }) => groups);
  };
  // The waits add up, so the groups are checked after 0, 3 and 8 weeks. Groups last a day, so
  // those seen later must have been opened meanwhile.
  for (const weeks of [0, 3, 5]) {
    sleep(weeks * 7 * 24 * HOUR);
    sleep(0);
    const groups = await open();
    expect(groups.length).toBeGreaterThan(8);
    expect(
      groups.every(
        ({ surplus_people, surplus_date_time }) => surplus_people > 0 && Number(surplus_date_time) > 0,
      ),
    ).toBe(true);
    expect(groups.some(({ surplus_people }) => surplus_people === 1)).toBe(true);
  }
});

test('users find their own orders by the state of the group', async () => {
  const count = async (pintuan_status: number, who = me) =>
    ((await who.askMall(groupOrders, { pintuan_status, page: 1 })) as { list: unknown[] }).list.length;
  await order(me);
  await me.pay(await order(me));
  await friend.pay(await order(friend));
  await late.pay(await order(late, groupOf(friend)));
  // Filter 0 counts all orders, including the unpaid one, which no other state shows: two for
  // `me`, of which one is in an open group.
  expect(await Promise.all([0, 1, 2, 3].map((status) => count(status)))).toEqual([2, 1, 0, 0]);
  expect(await Promise.all([0, 1, 2, 3].map((status) => count(status, late)))).toEqual([1, 0, 1, 0]);
  // The unpaid order closes here, yet stays in the full list.
  sleep(settings.orderClose + 1000);
  expect(await count(0)).toBe(2);

  const { config } = posterCallsOf('pintuan');
  const asked = { goods_id: ours.goods, pintuan_group_id: groupOf(friend) };
  expect(await me.askMall(config, asked)).toMatchObject({ info: { says: '邀请你一起拼团' } });
  expect(await me.askMall(config, { ...asked, pintuan_group_id: 999_999 })).toBe('该团不存在');
  // Without a group the goods' own poster is drawn, with the price for groups.
  const { info } = await me.askMall(posterCallsOf().config, { goods_id: ours.goods, sign: 'pintuan' });
  expect(info).toMatchObject({ price: '¥22.00' });
});
