import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './clerkOrder';
import '../plugins/weeklyBuy';
import '../../office/clerk';
import { officeWorks } from '../../../tests/buyer';
import {
  fillShelves,
  newBuyer,
  often,
  ours,
  stock,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { openOffice } from '../../office/login';
import { shownToOffice } from '../../office/order';
import { storesNear } from '../goods/store';
import { deliveriesOf, planDeliveries } from '../deliveries';
import { handoversOf } from '../orders/handover';
import { findOrder } from '../orderRecords';
import { acceptCancellation } from '../orders/orderSteps';
import { payOnDelivery } from '@/resources/base/payment';
import { affirmPay, handoverStatus, handOverOrder, orderToHandOver } from '@/resources/mall/counter/clerk';
import { cancelOrder, pickupCode } from '@/resources/mall/orders/order';
import { periodDetail } from '@/resources/mall/plugins/weeklyBuyGoods';
import { requestCancel } from '@/resources/mall/orders/refund';
import { affirmPayFor, handOverFor, storeClerks, type Clerk } from '@/resources/office/clerk';

type Person = ReturnType<typeof person>;
let me: MallBuyer;
let clerk: Person, admin: Person, merchant: Person;
/** The store of the demo clerk, and another one of the mall's. */
let HERS: number, OTHER: number;
beforeAll(() => {
  openDatabase();
  [clerk, admin, merchant] = [demo.clerk, demo.admin, demo.merchant].map(person) as [Person, Person, Person];
  [HERS, OTHER] = storesNear(undefined, 0).map((store) => store.id) as [number, number];
});
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

const order = async (kind = ours, store_id = HERS, sale = '', more = {}) => {
  const entry = me.shop(kind, 1, { send_type: 'offline', store_id });
  Object.assign(entry.goods_list[0]!, more);
  return me.order([entry], { name: '周小满', mobile: '13900001357' }, sale);
};
async function paid(...how: Parameters<typeof order>) {
  await me.pay(await order(...how));
  return me.last();
}
const look = (who: Pick<Person, 'askMall'>, id: number) =>
  who.askMall(orderToHandOver, { id, action_type: 1 });
const writeOff = (who: Pick<Person, 'askMall'>, id: number, clerk_remark = '', week_number = 0) =>
  who.askMall(handOverOrder, { id, action_type: 1, plugin: '', clerk_remark, week_number });
const DONE = '核销成功';

test('users who aren’t clerks of its store can neither read an order nor change it', async () => {
  const [here, there] = [await paid(), await paid(ours, OTHER)];
  await me.askMall(payOnDelivery, { id: await order() });
  const toPay = me.last();
  const before = JSON.stringify([here, there, toPay].map(findOrder));
  const stranger = await newBuyer();
  const refusals: [Pick<Person, 'askMall'>, number, RegExp][] = [
    [me, here, /^您不是核销员，不能核销$/],
    [stranger, here, /^您不是核销员，不能核销$/],
    [clerk, there, /，您没有该门店的核销权限$/],
    [merchant, here, /，您没有该门店的核销权限$/],
    [me, toPay, /^您不是核销员，不能核销$/],
    [clerk, 1e6, /^订单不存在$/],
  ];
  for (const [who, id, reason] of refusals) {
    expect(await look(who, id)).toMatch(reason);
    expect(await writeOff(who, id)).toMatch(reason);
    expect(await who.askMall(affirmPay, { id, action_type: 1 })).toMatch(reason);
  }
  expect(JSON.stringify([here, there, toPay].map(findOrder))).toBe(before);
  expect((await look(clerk, here)).detail).toMatchObject({
    name: '周小满',
    mobile: '13900001357',
    clerk_id: 0,
  });
});

test('a pickup is handed over once, however many clerks try, and names the clerk', async () => {
  const id = await paid();
  await me.ask('/local/office', { phone: me.phone });
  await me.askMall(pickupCode, { id });
  // The user is served by people, so the simulated office does nothing.
  officeWorks(2);
  expect(findOrder(id)).toMatchObject({ is_send: 0 });
  const answers = [
    ...(await often(() => writeOff(clerk, id, '少了一个，已补'))),
    ...(await often(() => writeOff(admin, id))),
  ];
  expect(answers.filter((one) => one === DONE)).toHaveLength(1);
  expect(new Set(answers)).toEqual(new Set([DONE, '订单已核销']));
  expect((await look(clerk, id)).detail).toMatchObject({
    clerk_id: clerk.id,
    clerk_history: [
      { clerk_name: '苏晴', remark: '少了一个，已补', created_at: expect.stringMatching(/^\d{4}/) },
    ],
  });
  expect(me.heard()).toEqual([
    expect.stringMatching(/”已在.+核销。如果到店的不是您或家人，请尽快联系门店。/),
  ]);
  expect(shownToOffice(findOrder(id)!).clerk).toEqual({ id: clerk.id, name: '苏晴' });
  await me.ask('/local/office', { phone: me.phone, simulated: 1 });
  officeWorks(2);
  expect(handoversOf(id)).toHaveLength(1);
});

test('an order paid at the counter is first paid, once, and then handed over', async () => {
  expect(await clerk.askMall(affirmPay, { id: await paid(), action_type: 1 })).toBe('该订单不在门店付款');
  await me.askMall(payOnDelivery, { id: await order() });
  const id = me.last();
  expect((await look(clerk, id)).detail).toMatchObject({ is_pay: 0, why_not: '' });
  expect(await writeOff(clerk, id)).toBe('请先确认收款，再核销');
  const answers = await often(() => clerk.askMall(affirmPay, { id, action_type: 1 }));
  expect(answers.filter((one) => one === '该订单已确认收款')).toHaveLength(answers.length - 1);
  expect(rows('SELECT store, clerk FROM mall_taken WHERE order_id = ?', id)).toEqual([
    { store: HERS, clerk: clerk.id },
  ]);
  expect((await look(clerk, id)).detail).toMatchObject({ is_pay: 1, is_send: 0 });
  expect(await writeOff(clerk, id)).toBe(DONE);

  // The simulated office also collects the money.
  await me.askMall(payOnDelivery, { id: await order() });
  await me.askMall(pickupCode, { id: me.last() });
  officeWorks();
  expect(await me.detail()).toMatchObject({ is_pay: 1, is_confirm: 1 });
  expect(rows('SELECT clerk FROM mall_taken WHERE order_id = ?', me.last())).toEqual([{ clerk: null }]);
});

test('an order that can’t be handed over gives the same reason beforehand as in the refusal', async () => {
  await me.ask('/local/office', { phone: me.phone });
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
  await order();
  const unpaid = me.last();
  const [waits, later, asked, weekly] = [await paid(), await paid(), await paid(), await paid()];
  run('UPDATE mall_orders SET waits = 1 WHERE id = ?', waits);
  run(
    `UPDATE mall_order_lines SET goods_info = json_set(goods_info, '$.goods_attr.select_date', json('{"day":"2099-01-02"}'))
     WHERE order_id = ?`,
    later,
  );
  await me.askMall(requestCancel, { id: asked, ...unwanted });
  planDeliveries(weekly, ['2020-01-04', '2099-01-11']);
  const says = async (id: number) => (await look(clerk, id)).detail.why_not;
  expect(await says(weekly)).toBe('');
  expect(await writeOff(clerk, weekly, '', 1)).toBe(DONE);
  for (const [id, why] of [
    [unpaid, '订单还没有付款'],
    [waits, '商品还没有备好，暂时不能提货'],
    [later, '2099-01-02起可以使用'],
    [asked, '订单正在退款'],
    [weekly, '第2期2099-01-11起可以提货'],
  ] as const)
    expect([await says(id), await writeOff(clerk, id, '', 2)]).toEqual([why, why]);

  await me.askMall(cancelOrder, { id: unpaid });
  acceptCancellation(asked);
  const tag = async (id: number) => handoverStatus((await look(clerk, id)).detail)[0];
  expect([await tag(unpaid), await tag(asked)]).toEqual(['已取消', '已退款']);
});

test('nobody confirms the payment of their own order, neither at the counter nor in the office', async () => {
  await me.askMall(payOnDelivery, { id: await order() });
  const id = me.last();
  run('INSERT INTO mall_clerks (store, account) VALUES (?, ?)', HERS, me.id);
  const own = /^不能确认自己订单的收款/;
  expect(await me.askMall(affirmPay, { id, action_type: 1 })).toMatch(own);
  expect(await admin.askMall(affirmPayFor.mall, { order_id: id, clerk_id: me.id })).toMatch(own);
  expect(findOrder(id)!.is_pay).toBe(0);
});

test('an order that is cancelled while it is handed over ends in one state or the other', async () => {
  await me.ask('/local/office', { phone: me.phone });
  const id = await paid();
  const answers = await Promise.all([me.askMall(requestCancel, { id, ...unwanted }), writeOff(clerk, id)]);
  expect([answers[1] === DONE, findOrder(id)!.is_send]).toEqual(
    findOrder(id)!.cancel_status ? [false, 0] : [true, 1],
  );
  const next = await paid();
  await me.askMall(requestCancel, { id: next, ...unwanted });
  expect(await writeOff(clerk, next)).toBe('订单正在退款');
  expect((await look(clerk, next)).detail.refund).toBe('退款待审核');
});

test('of several deliveries, the one that is due is handed over', async () => {
  const flowers = stock('每周鲜花', 36_00);
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', flowers.id);
  const group = row<{ id: number }>(
    'SELECT id FROM mall_weekly_groups WHERE goods = ? AND number = 4',
    flowers.goods,
  );
  const id = await paid(flowers, HERS, 'weekly_buy', { group_id: group!.id, week_key: 6 });
  expect(await writeOff(clerk, id, '', 1)).toMatch(/^第1期.*起可以提货$/);
  run(`UPDATE mall_deliveries SET day = '2020-01-04' WHERE order_id = ? AND number < 3`, id);
  expect(await writeOff(clerk, id, '', 2)).toBe('现在可以核销的是第1期');
  const answers = await often(() => writeOff(clerk, id, '花瓣有点蔫', 1));
  expect(new Set(answers)).toEqual(new Set([DONE, '第1期已核销']));
  expect(await writeOff(clerk, id, '', 2)).toBe(DONE);
  expect(deliveriesOf(id).map((one) => one.is_confirm)).toEqual([1, 1, 0, 0]);
  expect((await me.askMall(periodDetail, { order_id: id, week_number: 1 })).express).toMatchObject({
    clerk_name: '苏晴',
    clerk_mark: '花瓣有点蔫',
  });
});

test('an office hands over orders in the name of its own store’s clerks only', async () => {
  const id = await paid();
  const inName = (clerk_id: number, who = admin) =>
    who.askMall(handOverFor.mall, {
      order_id: id,
      clerk_id,
      action_type: 2,
      clerk_remark: '电话里说好的',
      plugin: '',
    });
  const { list } = (await admin.askMall(storeClerks.mall, { store_id: HERS, page: 1 })) as { list: Clerk[] };
  expect(list.map(({ nickname }) => nickname)).toEqual(expect.arrayContaining(['苏晴', '孟晓东']));
  expect(list.map(({ nickname }) => nickname)).not.toContain('方橙');
  expect(await inName(merchant.id)).toBe('请选择该门店的核销员');
  expect(await inName(clerk.id, clerk)).toBe('您没有商城管理权限');
  expect(await inName(clerk.id)).toBe(DONE);
  expect(handoversOf(id)).toMatchObject([{ clerk: clerk.id, remark: '电话里说好的' }]);

  await me.askMall(payOnDelivery, { id: await order() });
  expect(await admin.askMall(affirmPayFor.mall, { order_id: me.last(), clerk_id: clerk.id })).not.toMatch(
    /./,
  );
  expect(findOrder(me.last())!.is_pay).toBe(1);

  // A merchant sees only the clerks of their own store.
  const token = openOffice(3);
  const clerksOf = (store_id: number) => askMall(storeClerks.shop, { mch_id: 3, store_id, page: 1 }, token);
  expect(await clerksOf(HERS)).toBe('门店不存在');
  const own = row<{ id: number }>('SELECT id FROM mall_stores WHERE mch = 3')!.id;
  expect((await clerksOf(own)).list).toContainEqual(expect.objectContaining({ user_id: merchant.id }));
});
