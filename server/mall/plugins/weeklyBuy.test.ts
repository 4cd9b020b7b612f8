import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './weeklyBuy';
import { openDatabase, row, rows, run } from '../../base/database';
import { wait } from '../../base/due';
import { settings } from '../../base/settings';
import { accountByPhone, demo } from '../../base/accountRecords';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  stock,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { deliveriesOf } from '../deliveries';
import { sendNext } from '../orders/simulatedOffice';
import { handOver } from '../orders/orderSteps';
import { findOrder, linesOf } from '../orderRecords';
import { agreeToRefund, endRefund, refuseRefund } from '../orders/refund';
import { DAY } from '@/resources/base/time';
import { orderDetail, pickupCode } from '@/resources/mall/orders/order';
import { confirmPeriod, weeklyOf } from '@/resources/mall/plugins/weeklyBuy';
import {
  delayPeriod,
  periodDetail,
  weeklyDetail,
  weeklyIndex,
  type WeeklyDetail,
} from '@/resources/mall/plugins/weeklyBuyGoods';
import { periodForOffice, type PeriodInFull } from '@/resources/mall/orders/period';
import { applyForRefund, callOff, refundable, type Refundable } from '@/resources/mall/orders/refund';

let me: MallBuyer;
let flowers: Kind;
let four: number;
/** Noon of a Thursday. */
const begin = () => vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00') });
beforeAll(() => {
  begin();
  openDatabase();
});
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  begin();
  run('DELETE FROM due');
  fillShelves();
  flowers = stock('每周鲜花', 36_00);
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', flowers.id);
  four = row<{ id: number }>(
    'SELECT id FROM mall_weekly_groups WHERE goods = ? AND number = 4',
    flowers.goods,
  )!.id;
  run('UPDATE mall_weekly_kinds SET price = 2990 WHERE in_group = ?', four);
  me = await newBuyer();
});

/** Four periods, from Saturday on. */
const entry = (num: unknown = 1, more = {}, shop = {}) => {
  const one = me.shop(flowers, num, shop);
  Object.assign(one.goods_list[0]!, { group_id: four, week_key: 6, ...more });
  return one;
};
const buy = async (shop = {}) => me.pay(await me.order([entry(1, {}, shop)], {}, 'weekly_buy'));
/** Each delivery: s for sent, r for received, a number where it was put off. */
const stands = (order = me.last()) =>
  deliveriesOf(order)
    .map(({ is_send, is_confirm, is_delay }) => is_delay || ['-', 's', 'r'][is_send + is_confirm])
    .join('');
const sold = () =>
  row<{ sold: number }>('SELECT sold FROM mall_weekly_goods WHERE goods = ?', flowers.goods)!.sold;
const days = () => deliveriesOf(me.last()).map(({ day }) => day.slice(5));
const at = (week_number: number) => ({ order_id: me.last(), week_number });
const put = (number: number, operate: 'delay' | 'cancel') =>
  me.askMall(delayPeriod, { ...at(number), operate }) as Promise<unknown>;
const receive = (number: number) => me.askMall(confirmPeriod, at(number)) as Promise<unknown>;
const look = (number: number): Promise<PeriodInFull> => me.askMall(periodDetail, at(number));
/** The servers run until then. */
const until = (day: string) => sleep(new Date(`${day}T10:00`).getTime() - Date.now());

test('four weeks of flowers: the second is put off, taken back and put off again, and all of them come', async () => {
  const { money } = me.has();
  await buy();
  expect(findOrder(me.last())).toMatchObject({ original: 4 * 29_90, freight: 0, total: 119_60 });
  expect(left(flowers)).toBe(5);
  expect(days()).toEqual(['12-26', '01-02', '01-09', '01-16']);
  officeWorks(3);
  expect(stands()).toBe('----');

  until('2026-12-26');
  expect(stands()).toBe('s---');
  expect(await look(1)).toMatchObject({ count: 4, is_send: 1, is_delay: 0, express: { send_type: 1 } });
  await often(() => put(2, 'delay'));
  expect([stands(), days().at(-1)]).toEqual(['s1---', '01-23']);
  await often(() => put(2, 'cancel'));
  expect(stands()).toBe('s---');
  await put(2, 'delay');
  expect(await put(1, 'delay')).toBe('该期商品已发货，不能顺延');

  until('2027-01-02');
  expect(stands()).toBe('s1---');
  expect(await look(2)).toMatchObject({ is_delay: 2 });
  expect(await put(2, 'cancel')).toBe('已过配送日，不能取消顺延');
  await often(() => receive(1));
  expect(stands()).toBe('r1---');

  until('2027-01-09');
  until('2027-01-16');
  expect(stands()).toBe('r1rs-');
  const weekly = weeklyOf(await me.detail())!;
  expect(weekly).toMatchObject({ week_number: 5, origin_week_number: 4, send_time: '2027-01-23' });
  expect(weekly.express_list.map(({ is_delay }) => is_delay)).toEqual([0, 2, 0, 0, 0]);
  until('2027-01-23');
  expect(findOrder(me.last())).toMatchObject({ is_send: 1, is_confirm: 0 });
  await often(() => receive(5));
  expect(stands()).toBe('r1rrr');
  expect(findOrder(me.last())).toMatchObject({ is_confirm: 1 });
  expect([left(flowers), me.has().money]).toEqual([5, money - 119_60]);
});

test('what is ordered before midnight, and paid after it, comes when the checkout has said', async () => {
  vi.setSystemTime(new Date('2026-12-24T23:58'));
  const shown = await me.preview([entry()], {}, 'weekly_buy');
  expect(JSON.stringify(shown)).toContain('12月26日起');
  const payment = await me.order([entry()], {}, 'weekly_buy');
  vi.setSystemTime(new Date('2026-12-25T00:02'));
  await me.pay(payment);
  expect(days()).toEqual(['12-26', '01-02', '01-09', '01-16']);
});

test('putting off two and taking the first back leaves nothing that is put off to nothing', async () => {
  await buy();
  await put(4, 'delay');
  await put(2, 'delay');
  expect(stands()).toBe('-1-1--');
  await put(2, 'cancel');
  expect(stands()).toBe('---1-');
  await put(1, 'delay');
  await put(4, 'cancel');
  expect([stands(), days().at(-1)]).toEqual(['1----', '01-23']);
});

test('once a later one has left, putting off can’t be taken back any more', async () => {
  await buy();
  await put(2, 'delay');
  for (let more = 4; more; more--) sendNext(me.last());
  expect((await look(2)).is_delay).toBe(2);
  expect(await put(2, 'cancel')).toBe('后面的一期已发货，不能取消顺延');
  expect(stands()).toBe('r1rrs');
});

test('what came longer ago can’t be asked back with the last one', async () => {
  const { money } = me.has();
  // Two each time.
  await me.pay(await me.order([entry(2)], {}, 'weekly_buy'));
  until('2027-01-16');
  await receive(4);
  const [line] = linesOf(me.last());
  const most = async () => {
    const { detail } = await me.askMall(refundable, { id: line!.id });
    return (detail as Refundable).refund_price_text;
  };
  // The second of them counts as received when the third one left, a week ago.
  expect([stands(), await most()]).toEqual(['rrrr', '119.60']);
  const ask = (refund_price: string) =>
    me.askMall(applyForRefund, {
      id: line!.id,
      type: 1,
      goods_status: '',
      refund_price,
      ...unwanted,
    }) as Promise<unknown>;
  expect(await ask('119.61')).toBe('最多可退款119.60元');
  await ask('119.60');
  const { id } = row<{ id: number }>('SELECT id FROM mall_refunds WHERE line = ?', line!.id)!;
  agreeToRefund(id);
  run('UPDATE mall_refunds SET is_send = 1 WHERE id = ?', id);
  sleep(settings.afterSales);
  endRefund(id);
  expect([me.has().money, left(flowers)]).toEqual([money - 119_60, 5]);
});

test('what can be asked back of several times stays the same while the first request is open', async () => {
  await me.pay(await me.order([entry(2)], {}, 'weekly_buy'));
  until('2027-01-16');
  await receive(4);
  const id = linesOf(me.last())[0]!.id;
  const most = async () => ((await me.askMall(refundable, { id })).detail as Refundable).refund_price_text;
  const asked = { id, type: 1, goods_status: '', refund_price: '119.60', ...unwanted } as const;
  const { id: refund } = await me.askMall(applyForRefund, asked);
  sleep(5 * DAY);
  refuseRefund(refund, '照片看不清');
  expect(await most()).toBe('119.60');
});

test('before the first one leaves all of it can be called off, and later no more', async () => {
  const before = { ...me.has(), orders: 1, flowers: left(flowers) };
  const soldBefore = sold();
  await buy();
  expect(sold()).toBe(soldBefore + 1);
  await put(1, 'delay');
  await often(() => me.askMall(callOff, { id: me.last(), ...unwanted }) as Promise<unknown>);
  expect(await put(2, 'delay')).toBe('该订单现在不能顺延');
  officeWorks();
  expect({ ...me.has(), flowers: left(flowers) }).toEqual(before);
  expect(sold()).toBe(soldBefore);
  until('2027-01-09');
  expect(stands()).toBe('1----');
  expect(await receive(2)).toBe('该期商品还未发货，无法确认收货');

  await buy();
  until('2027-01-16');
  expect(await me.askMall(callOff, { id: me.last(), ...unwanted })).toBe(
    '已开始按期送出。收到的有问题，请联系在线客服',
  );
});

test('a month passes with the servers off: each has left on its day, and those before have come', async () => {
  await buy();
  until('2027-01-22');
  expect(stands()).toBe('rrrs');
  expect((await look(2)).express!.created_at).toBe('2027-01-02 09:00:00');
  expect((await look(2)).confirm_time).toBe('2027-01-09 09:00:00');
  sleep(settings.afterSales);
  expect(findOrder(me.last())).toMatchObject({ is_confirm: 1 });
});

test('where people do the office’s work, a day that they miss is put off, and one more comes', async () => {
  run('INSERT INTO mall_served VALUES (?)', me.id);
  await buy();
  until('2026-12-26');
  expect(stands()).toBe('----');
  until('2026-12-27');
  expect([stands(), days().at(-1)]).toEqual(['4----', '01-23']);
  expect(await put(1, 'cancel')).toBe('已过配送日，不能取消顺延');
  until('2027-01-10');
  expect([stands(), days().at(-1)]).toEqual(['444----', '02-06']);
  run('DELETE FROM mall_served');
  wait();
});

test('at a store each is handed over for the code, from its day on', async () => {
  await buy({ send_type: 'offline' });
  const { id } = findOrder(me.last())!;
  await me.askMall(pickupCode, { id });
  officeWorks();
  expect(stands()).toBe('----');
  until('2026-12-26');
  await me.askMall(pickupCode, { id });
  officeWorks();
  expect(stands()).toBe('r---');
  expect(await look(1)).toMatchObject({ send_type: 1, express: { store_name: expect.stringMatching(/./) } });
  for (let more = 3; more; more--) handOver(id);
  expect(findOrder(id)).toMatchObject({ is_send: 1, is_confirm: 1 });
});

test('only what is on offer can be ordered, and only its buyer and the office see it', async () => {
  const other = row<{ id: number }>('SELECT id FROM mall_weekly_groups WHERE goods <> ?', flowers.goods)!.id;
  const before = me.has();
  const two = entry();
  two.goods_list.push(...entry().goods_list);
  const refused: [object, string][] = [
    [entry(0), '商品数量有误'],
    [entry(-1), '商品数量有误'],
    [entry(1.5), '商品数量有误'],
    [entry(3), '库存不足'],
    [entry(1, { week_key: 8 }), '该配送日期不可选，请重新选择'],
    [entry(1, { week_key: '' }), '填写的内容有误'],
    [entry(1, { group_id: other }), '该期数已不可选，请重新选择'],
    [entry(1, { group_id: '' }), '该期数已不可选，请重新选择'],
    [two, '周期购的商品请分开下单'],
  ];
  for (const [one, reason] of refused)
    expect(await me.submit([one as never], {}, 'weekly_buy')).toContain(reason);
  expect({ ...me.has(), flowers: left(flowers) }).toEqual({ ...before, flowers: 9 });

  await buy();
  const stranger = await newBuyer();
  for (const call of [periodDetail, confirmPeriod, delayPeriod, periodForOffice])
    expect(await stranger.askMall(call as typeof delayPeriod, { ...at(1), operate: 'delay' })).toBe(
      '订单不存在',
    );
  expect(await person(demo.admin).askMall(periodForOffice, at(1))).toMatchObject({ count: 4 });
  expect(await look(9)).toBe('该期不存在');
});

test('member prices, coupons and points count, and freight where it is asked each time', async () => {
  const oranges = stock('现摘蜜橘', 29_90);
  run('UPDATE mall_attrs SET stock = 40 WHERE id = ?', oranges.id);
  const [group] = rows<{ id: number }>('SELECT id FROM mall_weekly_groups WHERE goods = ?', oranges.goods);
  const shownFor = async (num: number) => {
    const one = me.shop(oranges, num, { user_coupon_id: me.coupon });
    Object.assign(one.goods_list[0]!, { group_id: group!.id, week_key: 1 });
    return (await me.preview([one], {}, 'weekly_buy')).mch_list[0];
  };
  expect(await shownFor(1)).toMatchObject({
    total_goods_original_price: '111.60',
    full_reduce_price: '0.00',
    coupon_discount_price: '10.00',
    express_price: '32.00',
    total_price: '133.60',
    goods_list: [{ plugin: { week_number: 4 }, attr_list: [{ attr_name: '12月28日起' }] }],
  });
  // Two boxes alone go free, for 59.80: a period of them for 55.80 isn't dearer.
  expect(await shownFor(2)).toMatchObject({ express_price: '0.00', total_price: '213.20' });
});

test('the list and the page tell what there is, until an offer ends', async () => {
  const index = async () => (await me.askMall(weeklyIndex, { page: 1, size: 50 })).list as { name: string }[];
  const all = await index();
  expect(all.length).toBeGreaterThanOrEqual(10);
  const { goods } = (await me.askMall(weeklyDetail, { goods_id: flowers.goods })) as { goods: WeeklyDetail };
  expect(goods.plugin.list[5]).toEqual({ week_key: 6, week_val: '周六', least_time: '2026-12-26' });
  expect(goods.groups.map(({ number }) => number)).toEqual([4, 8, 12]);
  expect(goods.groups[0]!.attr[0]).toMatchObject({ id: flowers.id, price: '29.90' });
  run('UPDATE mall_weekly_goods SET ends = ? WHERE goods = ?', Date.now() - 1, flowers.goods);
  expect(await index()).toHaveLength(all.length - 1);
  expect(await me.submit([entry()], {}, 'weekly_buy')).toContain('活动已结束');
  run('UPDATE mall_weekly_goods SET ends = 0 WHERE goods = ?', flowers.goods);
});

test('the demo resident has orders before the first, in the middle, and with the last on its way', async () => {
  const { id } = accountByPhone(demo.resident)!;
  const orders = rows<{ id: number }>(
    `SELECT id FROM mall_orders WHERE account = ? AND sign = 'weekly_buy' ORDER BY created_at`,
    id,
  );
  expect(orders.map((order) => stands(order.id))).toEqual(['rrs', 'rs1--', '----']);
  // Each month on the same day, until yesterday.
  expect(deliveriesOf(orders[0]!.id).map(({ day }) => day)).toEqual([
    '2026-10-23',
    '2026-11-23',
    '2026-12-23',
  ]);
  const resident = person(demo.resident);
  const { detail } = await resident.askMall(orderDetail, { id: orders[1]!.id });
  expect(detail).toMatchObject({ status_text: '配送中' });
});
