/*
 * Plays through the sending of orders from the mall's office and from a merchant's office, and
 * checks most results through what the buyer is shown afterwards. The tests share one database,
 * which is opened once, and a clock that stands still; before each test the shelves are refilled
 * and a new buyer takes over. Each test first pays for an order and then sends it, and the helpers
 * act on the order that this buyer placed last. So an id that is needed after another purchase has
 * to be kept beforehand. Refusals arrive as plain texts, successes mostly as objects.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './orderActions';
import './receiver';
import './sending';
import '../mall/plugins/weeklyBuy';
import { openOffice } from './login';
import { fillShelves, newBuyer, ours, stock, type Kind, type MallBuyer } from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { openDatabase, row, run } from '../base/database';
import { deliveriesOf } from '../mall/deliveries';
import { findOrder, linesOf } from '../mall/orderRecords';
import { communities } from '../town/places';
import { requestCancel } from '@/resources/mall/orders/refund';
import { unwanted } from '../../tests/mallBuyer';
import { pickupCode } from '@/resources/mall/orders/order';
import { parcelsOf, parcelTrace, riderTrack } from '@/resources/mall/orders/parcel';
import { periodForOffice } from '@/resources/mall/orders/period';
import { lineForm } from '@/resources/mall/pages/submission';
import { delayPeriod } from '@/resources/mall/plugins/weeklyBuyGoods';
import { delayForBuyer } from '@/resources/office/order';
import {
  changeReceiver,
  deliverers,
  drawWaybill,
  lineFormForOffice,
  parcelsForOffice,
  deliveryForOffice,
  receiver,
  sendForMall,
  sendForShop,
  traceForOffice,
  type Shipment,
} from '@/resources/office/sending';

/**
 * The shop whose office the tests open. Its id goes along with each call of `inShop`, next to the
 * token of that office.
 */
const OWN = 3;
let me: MallBuyer;
let admin: ReturnType<typeof person>;
let token: string;
let gloves: Kind, socks: Kind, pears: Kind;

beforeAll(() => {
  // Only `Date` is faked, so real timers still run and awaited calls can finish. The fixed day
  // matters for the test of several deliveries, which compares their days with 2026-12-24.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00') });
  openDatabase();
  admin = person(demo.admin);
  token = openOffice(OWN);
});
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  [gloves, socks, pears] = [
    stock('触屏针织手套', 30_00),
    stock('加厚毛圈袜', 20_00),
    stock('雪花香梨', 29_90),
  ];
  // A test calls `buy` up to twice, which takes 2 of the gloves and 4 of the socks, so 9 of each
  // are enough.
  run('UPDATE mall_attrs SET stock = 9 WHERE id IN (?, ?)', gloves.id, socks.id);
  me = await newBuyer();
});

/** Buys two lines of the mall's own goods. */
async function buy(way: object = {}) {
  const entry = me.shop(gloves, 1, way);
  // Both goods go into one entry, which gives one order with two lines. The amounts differ on
  // purpose: in `parcels`, 1 stands for the gloves, 2 for the socks and 3 for both together.
  entry.goods_list.push(...me.shop(socks, 2).goods_list);
  await me.pay(await me.order([entry]));
  return linesOf(me.last()).map(({ id }) => id) as [number, number];
}
/**
 * The order is read when this is called, so call it after the purchase. `more` comes last and
 * replaces defaults; with an `express_id`, for example, the request changes a parcel instead of
 * sending one.
 */
const byPost = (order_detail_id: number[], more: Partial<Shipment> = {}) => ({
  order_id: me.last(),
  order_detail_id,
  is_express: 1 as const,
  express: '山雀速运',
  express_no: 'SQ100',
  customer_name: '',
  code: '',
  merchant_remark: '',
  express_content: '',
  express_single_id: 0,
  ...more,
});
/**
 * The server picks the form for the town as soon as the field `man` exists, even if it is empty.
 * That is why a request for a delivery service needs these fields too.
 */
const inTown = { man: '', city_service: '', is_preview: 0, delivery_no: '', words: '' } as const;
const send = (asked: Partial<Shipment>, who = admin) =>
  who.askMall(sendForMall, { order_id: me.last(), ...asked } as Shipment);
const inShop = <Asked>(call: Parameters<typeof askMall<Asked>>[0], asked: object) =>
  askMall(call, { ...asked, mch_id: OWN } as Asked, token);
/**
 * Reads the parcels with the buyer's own call, so the tests compare what the buyer gets to see.
 */
const parcels = async () =>
  (await me.detail()).detailExpress.map(({ express, express_no, goods_num }) => [
    express,
    express_no,
    goods_num,
  ]);

test('each line is sent in one parcel, and a parcel can be changed afterwards', async () => {
  const [first, second] = await buy();
  // The same line is named twice, but the parcel must hold it once: its `goods_num` is 1 below.
  expect(await send(byPost([first, first]))).toEqual({ msg: '发货成功' });
  // One line that was sent already makes the server refuse the whole request. The second line
  // stays unsent, which lets it go out in another way further down.
  expect(await send(byPost([first, second]))).toBe('商品已发货');
  expect(await send(byPost([second], { express_no: ' ' }))).toBe('快递单号不得为空');
  expect(await send(byPost([]))).toBe('请选择发货商品');
  expect(findOrder(me.last())!.is_send).toBe(0);
  const express_id = (await me.detail()).detailExpress[0]!.id;
  // With an `express_id` the server changes the parcel before it looks at the lines, so the line
  // that was sent already is no obstacle here.
  expect(await send(byPost([first], { express_id, express_no: 'SQ200' }))).toEqual({ msg: '修改成功' });
  expect(await parcels()).toEqual([['山雀速运', 'SQ200', 1]]);
  await send({ order_detail_id: [second], is_express: 2, express_content: '放在门卫处' });
  expect(await parcels()).toEqual([
    ['山雀速运', 'SQ200', 1],
    ['', '', 2],
  ]);
  // The order counts as sent only now that its last line has left; after the first parcel
  // `is_send` was still 0.
  expect(findOrder(me.last())!.is_send).toBe(1);

  // The parcel belongs to another order.
  await buy();
  // The empty list of lines isn't the reason for this refusal, as lines are only checked for new
  // parcels.
  expect(await send(byPost([], { express_id }))).toBe('包裹不存在');
});

test('if an order is sent twice and cancelled at the same moment, only one succeeds', async () => {
  const lines = await buy();
  // Both requests start before either is answered. The first one wins with SQ100, and the other
  // finds no line left to send.
  const told = await Promise.all([send(byPost(lines)), send(byPost(lines, { express_no: 'SQ101' }))]);
  expect(told).toEqual([{ msg: '发货成功' }, '商品已发货']);
  expect(await parcels()).toEqual([['山雀速运', 'SQ100', 3]]);

  const others = await buy();
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  expect(await send(byPost(others))).toBe('该订单现在无法发货');
  expect(await parcels()).toEqual([]);
});

test('the same lines always get the same waybill number from a company', async () => {
  const [first, second] = await buy();
  const draw = async (order_detail_ids: number[], express = '风铃快递', order_refund_id = 0) =>
    (
      await admin.askMall(drawWaybill.mall, {
        order_id: me.last(),
        order_detail_ids,
        express,
        code: '',
        order_refund_id,
      })
    ).Order.LogisticCode as string;
  const no = await draw([first, second]);
  expect(await draw([second, first])).toBe(no);
  // Each request differs from the first in one part of the key: the lines, the company or the
  // refund request. Four different numbers show that each part counts.
  const others = [
    await draw([first]),
    await draw([first, second], '山雀速运'),
    await draw([first, second], undefined, 7),
  ];
  expect(new Set([no, ...others]).size).toBe(4);
});

test('a delivery service is booked at the price shown before, and a rider without a price', async () => {
  const home = communities[0]!;
  // The service's fee depends on the distance to the buyer, so the address needs coordinates.
  const address_id = me.newAddress({ latitude: home.latitude, longitude: home.longitude });
  const [first, second] = await buy({ send_type: 'city', address_id });
  const { list, city_service_list } = await admin.askMall(deliverers, undefined);
  expect(new Set(city_service_list.map((one: { service_type: string }) => one.service_type))).toEqual(
    new Set(['第三方']),
  );
  // The app sends a deliverer as the text it shows, such as "(1)" followed by the name. The server
  // compares this whole text, so it must match exactly.
  const [rider, service] = [list, city_service_list].map(([one]) => `(${one.id})${one.name}`);
  const byService = { ...inTown, order_detail_id: [first], is_express: 1 as const, city_service: service };

  const price = await send({ ...byService, is_preview: 1 });
  expect(price).toMatchObject({ preview_success: 1, fee: expect.stringMatching(/^\d+\.\d\d$/) });
  expect(await parcels()).toEqual([]);
  // A `delivery_no` contains the order's number, the service's id and the fee. One that doesn't
  // equal the newly calculated number is refused, and nothing is sent.
  expect(await send({ ...byService, delivery_no: 'PS1' })).toBe('配送价格已变化，请重新确认');
  await send({ ...byService, delivery_no: price.delivery_no });
  // For a rider the server doesn't look at `is_preview`: there is no price to confirm, so this
  // sends the parcel at once.
  await send({ ...inTown, order_detail_id: [second], is_express: 2, man: rider, is_preview: 1 });
  const sent = (await me.detail()).detailExpress;
  expect(sent.map(({ send_type }) => send_type)).toEqual([1, 2]);
  expect(sent[1]!.city_name).toBe(list[0].name);
  expect(await send({ ...byService, express_id: sent[0]!.id, is_express: 2, man: rider })).toBe(
    '第三方配送的包裹无法修改',
  );
  // The mall's office can follow the rider.
  const ride = { express_id: sent[0]!.id };
  expect((await admin.askMall(riderTrack, ride)).express_data.corporation_name).toBe(price.name);
});

test('an order for pickup can be sent after all if it has an address, and its pickup code expires', async () => {
  const store_id = row<{ id: number }>('SELECT id FROM mall_stores WHERE mch = 0')?.id ?? 1;
  const lines = await buy({ send_type: 'offline', store_id });
  const order_no = (await me.detail()).order_no;
  expect(await me.askMall(pickupCode, { id: me.last() })).toHaveProperty('file_path');
  expect(await send(byPost(lines))).toBe('该订单现在无法发货');
  const form = await admin.askMall(receiver.mall, { order_no });
  expect(form).toMatchObject({ district_id: 0, detail: '' });
  // Of the region only the district is sent. The answer below also has the city 1101 and the
  // province 11, the leading digits of 110105.
  const home = { ...form, name: '林国强', mobile: '13900002468', district_id: 110105, detail: '建国路88号' };
  expect(await admin.askMall(changeReceiver.mall, { ...home, order_no })).toBe('');
  expect(await admin.askMall(receiver.mall, { order_no })).toMatchObject({
    ...home,
    province_id: 11,
    city_id: 1101,
  });
  // Sends just one of the two lines. From then on the order is shown as one by post, and its
  // address is fixed although a line is left.
  await send(byPost([lines[0]]));
  expect(await me.detail()).toMatchObject({
    send_type: 0,
    name: '林国强',
    address: '北京市朝阳区建国路88号',
  });
  expect(await me.askMall(pickupCode, { id: me.last() })).toBe('该订单不在门店提货');
  expect(await admin.askMall(changeReceiver.mall, { ...home, order_no })).toContain('无法修改地址');
});

test('each of several deliveries is sent once, from its day on', async () => {
  const flowers = stock('每周鲜花', 36_00);
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', flowers.id);
  const group = row<{ id: number }>(
    'SELECT id FROM mall_weekly_groups WHERE goods = ? AND number = 4',
    flowers.goods,
  );
  const entry = me.shop(flowers, 1);
  Object.assign(entry.goods_list[0]!, { group_id: group!.id, week_key: 6 });
  await me.pay(await me.order([entry], {}, 'weekly_buy'));
  const lines = linesOf(me.last()).map(({ id }) => id);
  const period = (week_number: number) => send(byPost(lines, { week_number }));
  expect(await period(1)).toContain('预定');
  // Moves all deliveries to today, so the next refusal is about their sequence and not about the
  // day: the second can't go before the first.
  run(`UPDATE mall_deliveries SET day = '2026-12-24' WHERE order_id = ?`, me.last());
  expect(await period(2)).toBe('该期商品现在不能发货');
  expect(await period(1)).toEqual({ msg: '发货成功' });
  // The second delivery is the next one now, so the first can't be sent again.
  expect(await period(1)).toBe('该期商品现在不能发货');
  expect(deliveriesOf(me.last()).map(({ is_send }) => is_send)).toEqual([1, 0, 0, 0]);

  // On the day itself only the shop can still postpone a delivery.
  const late = { order_id: me.last(), week_number: 2, operate: 'delay' } as const;
  expect(await me.askMall(delayPeriod, late)).toBe('请在配送日前一天及以前顺延');
  await admin.askMall(delayForBuyer.mall, late);
  // The postponed delivery stays in the list, marked, and a fifth entry takes its place at the
  // end.
  expect(deliveriesOf(me.last()).map(({ is_delay }) => is_delay)).toEqual([0, 1, 0, 0, 0]);
});

test('a shop sends all remaining lines of its own orders, and only the shop sees their receivers', async () => {
  await me.pay(await me.order([me.shop(pears, 2)]));
  const order_id = me.last();
  // Merchants have no riders: their parcels go by courier, even if the buyer has chosen a rider.
  run(`UPDATE mall_orders SET send_type = 'city' WHERE id = ?`, order_id);
  const sent = {
    order_id,
    is_express: 1,
    express: '风铃快递',
    express_no: 'YL300',
    words: '怕压',
    customer_name: '',
    code: '',
  };
  expect(await send(byPost(linesOf(order_id).map(({ id }) => id)))).toBe('订单不存在');
  // No lines are named, because the server collects those that are still unsent. The second call
  // finds none and has no parcel to change, so it is refused.
  expect(await inShop(sendForShop, sent)).toBe('发货成功');
  expect(await inShop(sendForShop, sent)).toBe('商品已发货');
  expect(await parcels()).toEqual([['风铃快递', 'YL300', 2]]);
  expect(findOrder(order_id)!.send_type).toBe('express');

  const trace = { id: order_id, express: '风铃快递', express_no: 'YL300', customer_name: '' };
  const { order } = await inShop(parcelsForOffice.shop, { order_id });
  expect(order.detailExpress[0].merchant_remark).toBe('怕压');
  expect((await inShop(traceForOffice.shop, trace)).express.list).toHaveLength(1);
  const order_detail_id = linesOf(order_id)[0]!.id;
  expect(await inShop(lineFormForOffice.shop, { order_detail_id })).toMatchObject({ form_data: [] });

  const stranger = await newBuyer();
  // The buyers' calls answer none of these: neither another buyer, nor the operator, nor the demo
  // merchant as an ordinary user. The refusal doesn't reveal that the order exists.
  for (const who of [stranger, admin, person(demo.merchant)]) {
    expect(await who.askMall(parcelsOf, { order_id })).toBe('订单不存在');
    expect(await who.askMall(lineForm, { order_detail_id })).toBe('订单不存在');
    expect(await who.askMall(periodForOffice, { order_id, week_number: 1 })).toBe('订单不存在');
    expect(await who.askMall(parcelTrace, trace)).toBe('运单不存在');
  }
  expect(await admin.askMall(traceForOffice.mall, trace)).toBe('运单不存在');
  expect(await stranger.askMall(traceForOffice.mall, trace)).toBe('您没有商城管理权限');

  // The shop can't see orders of the mall either.
  await me.pay(await me.order([me.shop(ours, 1)]));
  // One request serves all three calls; `week_number` is there for the call about a single
  // delivery.
  const theirs = { ...sent, order_id: me.last(), week_number: 1 };
  for (const call of [parcelsForOffice.shop, deliveryForOffice.shop, sendForShop])
    expect(await inShop(call as typeof parcelsForOffice.shop, theirs)).toBe('订单不存在');
});
