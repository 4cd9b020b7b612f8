/*
 * Checks what the mall's office and a merchant's office can do with orders, and what the buyer
 * sees of it. Most tests let a buyer order and pay, act through an office call, and then compare
 * the buyer's money, the stock, the messages and the order as both sides read it. `office` acts
 * for the mall with the admin's login, `shop` for the demo merchant with a shop token, and both
 * take the same kind of call. The clock is faked and moves only when a test moves it, while the
 * database is shared by the tests in turn. Many actions are repeated through `often` to show that
 * they take effect once.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './orderActions';
import '../mall/orders/orderSeeds';
import '../mall/plugins/exchange';
import '../mall/plugins/gift';
import '../mall/plugins/weeklyBuy';
import { openOffice } from './login';
import { officeWorks, sleep } from '../../tests/buyer';
import { fillShelves, left, newBuyer, often, ours, stock, type MallBuyer } from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { openDatabase, row, run } from '../base/database';
import { planDeliveries } from '../mall/deliveries';
import { findOrder, linesOf } from '../mall/orderRecords';
import { sendLines } from '../mall/orders/orderSteps';
import { sendNext } from '../mall/orders/simulatedOffice';
import { approveRefund, payRefund } from '../mall/orders/refund';
import { DAY } from '@/resources/base/time';
import { payOnDelivery } from '@/resources/base/payment';
import {
  confirmOrder,
  orderList,
  orderLook,
  orderSteps,
  payOneOrder,
  type OrderInFull,
} from '@/resources/mall/orders/order';
import { parcelsOf } from '@/resources/mall/orders/parcel';
import { applyForRefund, requestCancel } from '@/resources/mall/orders/refund';
import { unwanted } from '../../tests/mallBuyer';
import {
  answerCancelling,
  confirmForBuyer,
  forceCancel,
  noteOrder,
  officeOrders,
  orderActions,
  orderForMall,
  orderForShop,
  orderTags,
  remainingLines,
  stopDelivery,
  updatePrice,
  type OfficeOrder,
  type OfficeSearch,
} from '@/resources/office/order';
import type { OfficeCall } from '@/resources/office/call';

let me: MallBuyer;
let admin: ReturnType<typeof person>;
/** The demo merchant's own shop. */
const OWN = 3;
let shopToken: string;

beforeAll(() => {
  // Only `Date` is faked; real timers keep running, so awaited calls still finish. The fixed noon
  // makes "today" and "tomorrow" certain for the tests with days in them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00') });
  openDatabase();
  admin = person(demo.admin);
  shopToken = openOffice(OWN);
});
beforeEach(async () => {
  // Drops the jobs that earlier tests left waiting, which would otherwise run when a later test
  // moves the clock or lets the office work.
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});

const office = <Asked, Told>({ mall }: OfficeCall<Asked, Told>, asked: Asked) => admin.askMall(mall, asked);
/**
 * `mch_id` is added here for each call. The token has to belong to the same shop, or the call
 * would ask about a shop other than the one logged in.
 */
const shop = <Asked, Told>(call: OfficeCall<Asked, Told>, asked: Asked) =>
  askMall(call.shop, { ...asked, mch_id: OWN } as never, shopToken);
/**
 * The widest search: `num` "-1" takes orders in any state, and the empty texts set no limit. Tests
 * override just the fields they are about.
 */
const search = (asked: Partial<OfficeSearch>) => ({
  status: 1 as const,
  num: '-1',
  keyword: '',
  date_start: '',
  date_end: '',
  page: 1,
  ...asked,
});
/**
 * These are the ids of the orders, not the long order numbers that buyers see.
 */
const numbers = ({ list }: { list: OfficeOrder[] }) => list.map(({ id }) => id);
/**
 * The default is worked out on each call, so it means the newest order at that moment.
 */
const read = async (order_id = me.last()): Promise<OfficeOrder> =>
  (await admin.askMall(orderForMall, { order_id })).order;
const theirs = () => stock('高山脐橙', 20_00);
const at = (order_id = me.last()) => ({ order_id });

test('an office finds its own orders by state, day, number, receiver and goods', async () => {
  await me.order([me.shop(ours, 1)]);
  const unpaid = me.last();
  await me.pay(await me.order([me.shop(ours, 1)]));
  const paid = me.last();
  await me.pay(await me.order([me.shop(theirs(), 1)]));
  const own = me.last();

  const { no } = findOrder(paid)!;
  // The quotation mark in the name checks that a keyword may contain one. The 30 seconds matter
  // for the search by minutes below.
  run(`UPDATE mall_orders SET name = '温"暖', created_at = '2026-12-20 23:59:30' WHERE id = ?`, unpaid);
  const found = async (asked: Partial<OfficeSearch>) => numbers(await office(officeOrders, search(asked)));
  expect(await found({ num: '1' })).toContain(paid);
  expect(await found({ num: '1' })).not.toContain(own);
  expect(await found({ num: '0', keyword: '温"' })).toEqual([unpaid]);
  // The conditions are combined: the receiver matches, but this order isn't paid and so isn't in
  // state "1".
  expect(await found({ num: '1', keyword: '温"' })).toEqual([]);
  expect(await found({ keyword: findOrder(paid)!.no })).toEqual([paid]);
  expect((await found({ keyword: '彩虹风筝' }))[0]).toBe(paid);
  expect(await found({ keyword: 'goods_attr' })).toEqual([]);
  // The last minute counts in full: an order from 23:59:30 is found with an end of 23:59, and no
  // longer with 23:58.
  expect(await found({ date_start: '2026-12-20 23:59', date_end: '2026-12-20 23:59' })).toContain(unpaid);
  expect(await found({ date_end: '2026-12-20 23:58' })).not.toContain(unpaid);

  // This expects exactly one order, so no test before it may buy goods of this merchant.
  expect(numbers(await shop(officeOrders, search({})))).toEqual([own]);
  expect(await askMall(orderForShop, { id: paid, mch_id: OWN }, shopToken)).toBe('订单不存在');
  expect(await admin.askMall(orderForMall, at(own))).toBe('订单不存在');
  expect(await me.askMall(orderForMall, at(paid))).toBe('您没有商城管理权限');
  expect(await shop(noteOrder, { ...at(paid), seller_remark: '不是我的' })).toBe('订单不存在');
  expect(no).toBe((await read(paid)).order_no);
});

test('the list begins with orders to be cancelled, then those to be sent today, then those for pickup or a later day', async () => {
  const buy = async (more = {}) => {
    await me.pay(await me.order([me.shop(ours, 1, more)]));
    // Gives each order its own second, so that sorting by time has one possible result.
    vi.setSystemTime(Date.now() + 1000);
    return me.last();
  };
  const calledOff = await buy();
  const [older, newer] = [await buy(), await buy()];
  // The three orders above have used up the three pieces in stock.
  fillShelves();
  const later = await buy();
  // The planned day is the one after the faked date, so this order isn't due today.
  planDeliveries(later, ['2026-12-25']);
  const pickup = await buy({ send_type: 'offline' });
  await me.askMall(requestCancel, { ...unwanted, id: calledOff });
  // Orders of earlier tests are still in the database. Ids grow, so those from `calledOff` on
  // belong to this test.
  const own = async (num: string) =>
    numbers(await office(officeOrders, search({ num }))).filter((id) => id >= calledOff);
  // Three groups follow each other, the newest first within each: the request to cancel, the two
  // to be sent today, then pickup and the later day. The search for any state below has no groups
  // and simply runs from new to old.
  expect(await own('1')).toEqual([calledOff, newer, older, pickup, later]);
  expect(await own('-1')).toEqual([pickup, later, newer, older, calledOff]);
  expect(await own('3')).toEqual([calledOff]);
});

test('only the buyer sees codes that are worth money', async () => {
  // Tells for each kind of sale where the buyer's own view holds the code, since each keeps it in
  // another place.
  const worth = {
    exchange: ({ exchange_code }: OrderInFull) => [exchange_code!.code],
    mall: ({ type_data }: OrderInFull) => type_data!.ecard!.flat().map(({ value }) => value),
    gift: ({ plugin_data }: OrderInFull) => [String(plugin_data.gift_id)],
  };
  const card = { ...stock('甜甜下午茶', 68_00), mch: 0 };
  const bought = { exchange: card, mall: stock('江畔影院观影券', 39_00), gift: ours };
  for (const sale of ['exchange', 'mall', 'gift'] as const) {
    const choice = sale === 'gift' ? { type: 'direct_open', open_type: 1 } : {};
    await me.pay(await me.order([me.shop(bought[sale], 1, choice)], {}, sale === 'mall' ? undefined : sale));
    const codes = worth[sale](await me.detail());
    // Makes sure that there is a code at all. Searching the other views for an empty one would
    // prove nothing.
    expect(codes[0]).toMatch(/\w{4}/);
    const others = [
      await read(),
      await office(officeOrders, search({ keyword: findOrder(me.last())!.no })),
      await admin.askMall(parcelsOf, at()),
    ];
    for (const told of others) {
      // A refused call answers with a text, which wouldn't contain the code either. Requiring an
      // object keeps a refusal from passing as a success.
      expect(told).toBeTypeOf('object');
      for (const code of codes) expect(JSON.stringify(told)).not.toContain(code);
    }
  }
});

test('a shop can cancel a paid order once; the buyer sees the reason, but never the shop’s note', async () => {
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 2)]));
  await office(noteOrder, { ...at(), seller_remark: '客人晚上七点后在家' });
  expect(await read()).toMatchObject({ seller_remark: '客人晚上七点后在家' });
  expect(JSON.stringify(await me.detail())).not.toContain('七点');

  const cancel = { ...at(), status: 1 as const, remark: '库存盘点有误' };
  // A remark of spaces counts as empty, because the buyer is going to read it.
  expect(await office(forceCancel, { ...cancel, remark: ' ' })).toBe('请填写取消原因，买家会看到');
  const told = await often(() => office(forceCancel, cancel));
  // The repeated calls find the order closed, and exactly one gets another answer. The comparison
  // below then shows that the money came back once.
  expect(told.filter((one) => one !== '订单已关闭')).toHaveLength(1);
  // The number of orders has grown by one and is set to 0 on both sides; everything else must be
  // as it was before the purchase.
  expect({ ...me.has(), orders: 0 }).toEqual({ ...before, orders: 0 });
  expect(await me.detail()).toMatchObject({
    cancel_status: 1,
    cancel_data: { merchant_remark: '库存盘点有误' },
  });
});

test('if only half of an order could be sent, the shop can cancel the other half alone', async () => {
  const before = me.has();
  const socks = stock('加厚毛圈袜', 20_00);
  const entry = me.shop(ours, 2);
  // The socks go into the entry of the kites, so one order has two lines that can be sent
  // separately.
  entry.goods_list.push(me.shop(socks, 1).goods_list[0]!);
  await me.pay(await me.order([entry]));
  const [kite, pair] = linesOf(me.last()).map(({ id }) => id) as [number, number];
  sendLines(me.last(), [pair], { express: '四季物流', express_no: 'SJ2041' });
  expect(orderActions(await read())).toContain('取消订单');
  expect(remainingLines(await read()).map(({ id }) => id)).toEqual([kite]);

  const told = await often(() => office(forceCancel, { ...at(), status: 1, remark: '没货了' }));
  expect(told.filter((one) => one !== '该订单已发货，或不能由商家取消')).toHaveLength(1);
  // Both kites, 2 × 33.33 = 66.66, are back in stock and refunded. The socks stay sold: two of
  // three are left, and 20.00 remains spent.
  expect([left(ours), left(socks), me.has().money]).toEqual([3, 2, before.money - 20_00]);
  expect(me.heard()).toEqual([expect.stringMatching(/“彩虹风筝[^”]*”已由商家取消（没货了），66.66元已退回/)]);
  // The order as a whole goes on: it now counts as sent and isn't cancelled, though the reason for
  // the missing half is shown. A refund is offered for the second line alone.
  expect(await me.detail()).toMatchObject({
    is_send: 1,
    status_text: '待收货',
    cancel_status: 0,
    cancel_data: { merchant_remark: expect.stringMatching(/“彩虹风筝[^”]*”已取消：没货了/) },
    detail: [{ is_show_apply_refund: false }, { is_show_apply_refund: true }],
  });
  const ask = (id: number, refund_price: string) =>
    me.askMall(applyForRefund, { ...unwanted, type: 3, goods_status: '已收到货', id, refund_price });
  // The kites were already paid back by the cancellation, so a refund on top would pay for them
  // twice.
  expect(await ask(kite, '1.00')).toBe('该商品现在不能申请售后');
  const { id } = await ask(pair, '20.00');
  approveRefund(id);
  payRefund(id);
  expect(me.has().money).toBe(before.money);
  expect(await me.detail()).toMatchObject({ new_status: 2 });
});

test('if a shop confirms the receipt for a buyer, the buyer is notified, with the end of the time for refunds', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  sendNext(me.last());
  await often(() => office(confirmForBuyer, at()));
  // One message, although the receipt was confirmed many times.
  expect(me.heard()).toEqual([
    expect.stringMatching(/”已由商家确认收货。没有收到或有问题，请在2\d{3}-\d\d-\d\d \d\d:\d\d前申请售后。/),
  ]);
  await me.pay(await me.order([me.shop(ours, 1)]));
  sendNext(me.last());
  await me.askMall(confirmOrder, { id: me.last() });
  expect(await office(confirmForBuyer, at())).toBe('该订单已确认收货');
  // Still the message from the first order: a buyer who confirms the receipt personally isn't
  // notified of it.
  expect(me.heard()).toHaveLength(1);
});

test('a buyer’s request to cancel can be refused with a reason, and a second one accepted', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  const ask = () => me.askMall(requestCancel, { ...unwanted, id: me.last() });
  const answer = (status: 1 | 2, remark = '') => office(answerCancelling, { ...at(), status, remark });
  expect(await answer(1)).toBe('买家的申请已撤销或已处理');
  await ask();
  // The remark is empty here too, but the open request is what gets reported: it has to be
  // answered before the shop can cancel by itself.
  expect(await office(forceCancel, { ...at(), status: 1, remark: '' })).toBe('买家已申请取消，请先处理申请');
  expect(await answer(2)).toBe('请填写拒绝原因，买家会看到');
  await answer(2, '已经装车');
  // A refusal puts the order back to normal, which is also why the buyer can ask a second time
  // below.
  expect(await me.detail()).toMatchObject({ cancel_status: 0, cancel_data: { merchant_remark: '已经装车' } });
  expect(me.heard()).toEqual([expect.stringMatching(/”的取消申请被拒绝（已经装车），订单继续有效。/)]);
  await ask();
  await answer(1);
  expect(await answer(1)).toBe('订单已关闭');
  expect(me.has()).toMatchObject({ money: 500_00, ours: 3 });
});

test('a price can be changed to any amount in whole cents, and payments for the old price are refused', async () => {
  const payment = await me.order([me.shop(ours, 1)]);
  const change = (total_price: string, express_price = '0') =>
    office(updatePrice, { ...at(), total_price, express_price });
  // Both faults are in this text, a negative amount and too many decimals, and the sign is
  // reported.
  expect(await change('-0.005')).toBe('商品总价必须大于等于0');
  expect(await change('1.005')).toBe('商品总价有误，最多两位小数');
  expect(await change('1', '-1')).toBe('运费必须大于等于0');
  // An empty or blank field must not be read as 0, which is a valid price and would give the goods
  // away.
  expect(await change('')).toBe('请填写商品总价');
  expect(await change('1', ' ')).toBe('请填写运费');
  const seen = { ...at(), total_pay_price: (await read()).total_pay_price, express_price: '1' };
  // Both changes start from the same price that the office has seen. The first makes it 12.50 +
  // 1.00 = 13.50, so the second no longer fits and is refused instead of silently replacing it.
  const both = ['12.5', '13'].map((total_price) => office(updatePrice, { ...seen, total_price }));
  expect(await Promise.all(both)).toEqual(['改价成功', '订单价格刚改为￥13.50，请确认后再改']);
  expect(await read()).toMatchObject({ total_goods_price: '12.50', express_price: '1.00' });
  expect(await me.pay(payment)).toBe('订单金额有变动，请重新付款');
  await change('0');
  // The payment made with the order is for the old amount, so a new one is asked for, even to pay
  // 0.00.
  const { id } = await me.askMall(payOneOrder, { id: me.last() });
  await me.pay(id);
  expect(await me.detail()).toMatchObject({ is_pay: 1, total_pay_price: '0.00' });
  expect(me.has().money).toBe(500_00);
  expect(await change('5')).toBe('该订单已支付或已关闭，无法改价');
});

test('an order paid on delivery can be made cheaper before it is sent, and returns to the stock if the buyer refuses it', async () => {
  await me.askMall(payOnDelivery, { id: await me.order([me.shop(ours, 2)]) });
  // Read after the order, when its two pieces have already left the stock, so their return shows
  // as a difference of 2.
  const [before, order] = [left(ours), me.last()];
  await office(updatePrice, { ...at(), total_price: '50', express_price: '0' });
  expect((await me.detail()).total_pay_price).toBe('50.00');
  sendNext(order);
  expect(await office(updatePrice, { ...at(), total_price: '1', express_price: '0' })).toMatch('无法改价');
  expect((await read()).action_status).toMatchObject({ is_coerce_cancel: 1, is_confirm_order: 1 });
  await office(forceCancel, { ...at(), status: 1, remark: '拒收' });
  // Nothing had been paid yet, so the pieces come back but the balance stays at its first 500.00,
  // and the message below names no refund.
  expect([left(ours) - before, me.has().money]).toEqual([2, 500_00]);
  expect(me.heard()).toEqual([expect.stringMatching(/”已由商家取消（拒收）。/)]);
  expect(await office(confirmForBuyer, at())).toBe('订单已关闭');
});

test('stopping a weekly delivery refunds the remaining periods with their freight, and returns their pieces', async () => {
  const flowers = stock('每周鲜花', 36_00);
  // Four periods of one piece take 4 of the 9. The first stays delivered and three are returned,
  // so 9 − 4 + 3 = 8 are left in the end.
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', flowers.id);
  const group = 'SELECT id FROM mall_weekly_groups WHERE goods = ? AND number = 4';
  const { id: group_id } = row<{ id: number }>(group, flowers.goods)!;
  run('UPDATE mall_weekly_kinds SET price = 2990 WHERE in_group = ?', group_id);
  run('UPDATE mall_weekly_goods SET freight_type = 0 WHERE goods = ?', flowers.goods);
  const entry = me.shop(flowers, 1);
  Object.assign(entry.goods_list[0]!, { group_id, week_key: 6 });
  await me.pay(await me.order([entry], {}, 'weekly_buy'));
  const { total, freight } = findOrder(me.last())!;
  // The refund is reckoned in quarters below, so the freight has to divide evenly. Each period
  // costs 29.90 and 8.00 for freight, 37.90 together.
  expect(freight % 4).toBe(0);
  sleep(3 * DAY);
  expect((await read()).plugin_data!.extra!.weekly_buy!.now_express).toMatchObject({
    week_number: 2,
    is_send: 0,
    is_can_send: 0,
  });

  const told = await often(() => office(stopDelivery, at()));
  // One call stops the delivery and the 19 others find nothing left to stop, so the refund of 3 ×
  // 37.90 = 113.70 is made once.
  expect(told.filter((one) => one === '该订单已全部发货，或已停止配送')).toHaveLength(19);
  expect(left(flowers)).toBe(8);
  expect(me.has().money).toBe(500_00 - total / 4);
  expect(await me.detail()).toMatchObject({
    is_send: 1,
    total_pay_price: '37.90',
    refund_price_text: '37.90',
    cancel_data: { merchant_remark: '商家已停止配送，余下3期的款项已退回' },
  });
  expect(me.heard()).toEqual([expect.stringMatching(/余下3期已由商家停止配送，113.70元已退回/)]);
  officeWorks(3);
  // Later work of the office must not return the pieces again.
  expect(left(flowers)).toBe(8);
  // The line keeps the goods of the one delivered period; its freight of 8.00 is in the order's
  // 37.90 but not here.
  expect(linesOf(me.last())).toMatchObject([{ paid: 29_90 }]);
});

test('a sent order is closed after a full refund, but not after a partial one', async () => {
  // Reads the order from both sides: first the buyer's state, steps and list, then the office's
  // tags, actions and searches. The buyer is new and has one order, so the length of the list says
  // whether it is in there.
  const states = async () => {
    const found = async (num: string) =>
      numbers(await office(officeOrders, search({ num }))).filter((id) => id === me.last()).length;
    const own = async (status: number) => (await me.askMall(orderList, { status, page: 1 })).list.length;
    const [mine, theirs] = [await me.detail(), await read()];
    return [
      [orderLook(mine).text, orderSteps(mine), await own(3)],
      [orderTags(theirs).map(({ text }) => text), orderActions(theirs), await found('2'), await found('5')],
    ];
  };
  const giveBack = async (line: number, refund_price: string) => {
    const asked = { ...unwanted, type: 3, goods_status: '未收到货', id: line, refund_price } as const;
    const { id } = await me.askMall(applyForRefund, asked);
    approveRefund(id);
    payRefund(id);
  };
  const entry = me.shop(ours, 1, { send_type: 'express' });
  entry.goods_list.push(me.shop(stock('加厚毛圈袜', 20_00), 1).goods_list[0]!);
  await me.pay(await me.order([entry]));
  sendNext(me.last());
  const [kite, socks] = linesOf(me.last()).map(({ id }) => id) as [number, number];
  await giveBack(kite, '33.33');
  // The expected state while the order is on its way. It is used again after the refund of the
  // first line, because 33.33 of 53.33 must not change it.
  const moving = [
    ['待收货', ['物流', '确认收货'], 1],
    [['待收货'], ['确认收货', '备注', '查看售后', '修改物流', '查看物流'], 1, 0],
  ];
  expect(await states()).toEqual(moving);
  await giveBack(socks, '20.00');
  // With the second refund nothing is left to receive. The order leaves state "2" for "5", and the
  // office keeps just the note and the refunds to look at.
  expect(await states()).toEqual([
    ['已关闭', [], 0],
    [['已关闭'], ['备注', '查看售后'], 0, 1],
  ]);
  expect(me.heard()).toEqual([
    expect.stringMatching(/“彩虹风筝[^”]*飞”退款成功（不想要了），33.33元已退回/),
    expect.stringMatching(/“加厚毛圈袜[^”等]*”退款成功（不想要了），20.00元已退回/),
  ]);
});

test('an order paid on delivery can not be cancelled once it was received, and counts as paid if it costs nothing', async () => {
  const order = async () => {
    await me.askMall(payOnDelivery, { id: await me.order([me.shop(ours, 1)]) });
    return me.last();
  };
  const free = await order();
  await office(updatePrice, { ...at(free), total_price: '0', express_price: '0' });
  // Lowering the price to nothing settles the order at once, without a payment by the buyer.
  expect(await read(free)).toMatchObject({ is_pay: 1, total_pay_price: '0.00' });
  expect(me.has().money).toBe(500_00);

  // Two orders that differ in one point: both are sent, but the buyer confirms the receipt of
  // `kept` alone.
  const refused = await order();
  sendNext(refused);
  const kept = await order();
  sendNext(kept);
  await me.askMall(confirmOrder, { id: kept });
  // The receipt of the cash isn't confirmed yet.
  run(`DELETE FROM due WHERE kind = 'mall order is paid at the door'`);
  sleep(30 * DAY);
  admin = person(demo.admin);
  const can = async (id: number) => (await read(id)).action_status.is_coerce_cancel;
  // Goods that were never received can still be called back, even after 30 days. Once the buyer
  // has them, cancelling would return pieces to the stock that aren't there.
  expect([await can(refused), await can(kept)]).toEqual([1, 0]);
  expect(await office(forceCancel, { ...at(kept), status: 1, remark: '' })).toMatch('不能由商家取消');
  await office(confirmForBuyer, at(kept));
});
