/*
 * Checks how a shop's office works through refund applications, from the buyer's request to
 * payment, exchange, refusal or cancellation. In each test `ask` brings an order to the point
 * where a refund can be requested and files the application. `answer` and `receive` then send the
 * office's steps to the server, and `shown` and `buyers` read the result from the two sides. The
 * server gives refusals as plain texts too, so success and failure are compared in the same way.
 * Steps are often repeated on purpose: only one may take effect, and the others must get the text
 * in `late`.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './returnAddress';
import { openOffice } from './login';
import { refundsFor } from './refund';
import { linesOf } from '../mall/orderRecords';
import { handOver, sendLines } from '../mall/orders/orderSteps';
import { officeWorks, sleep } from '../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  stock,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { openDatabase, run } from '../base/database';
import { settings } from '../base/settings';
import { confirmOrder } from '@/resources/mall/orders/order';
import { minuteText, timeChange } from '@/resources/base/format';
import { applyForRefund, refundDetail, sendBack, type RefundType } from '@/resources/mall/orders/refund';
import {
  handleRefund,
  receiveReturn,
  refundSteps,
  type OfficeRefund,
  type RefundAnswer,
  type Replacement,
} from '@/resources/office/refund';
import { destroyReturnAddress, returnAddresses, saveReturnAddress } from '@/resources/office/returnAddress';

/**
 * The shop whose office acts in these tests. It is passed as `mch`, and as `mch_id` in requests.
 */
const FRUIT = 3;
/**
 * The answer to a step that no longer fits the application's state, such as a second payment.
 */
const late = '该申请的状态已变化，请刷新后再处理';
const nothing = '退款金额不能为0元。不退款请取消售后，并说明原因';

/**
 * Set anew before each test. `pears` is the exception: `ask` sets it, so it is only usable after a
 * call of `ask`.
 */
let me: MallBuyer, pears: Kind, token: string;
beforeAll(openDatabase);
// Jobs and return addresses left by an earlier test would otherwise act on this one. The token is
// the shop's, not the buyer's.
beforeEach(async () => {
  run('DELETE FROM due');
  run('DELETE FROM mall_return_addresses WHERE mch = ?', FRUIT);
  fillShelves();
  me = await newBuyer();
  token = openOffice(FRUIT);
});
// A test that moves the time on must not pass its clock to the next one.
afterEach(() => void vi.useRealTimers());

/** Buys two pears at 22 yuan, and applies for a refund of `price`. */
async function ask(type: RefundType, way: 'express' | 'offline' = 'express', price = '44.00') {
  // The price is in cents: two pieces at 22_00 make the 44.00 yuan that `ask` requests by default.
  pears = stock('雪花香梨', 22_00);
  await me.pay(await me.order([me.shop(pears, 2, { send_type: way })]));
  const id = me.last();
  const [line] = linesOf(id);
  // Goods sent by post must be sent and then confirmed by the buyer before the application; goods
  // without post are only handed over.
  if (way === 'express') {
    officeWorks(20);
    expect(await me.detail()).toMatchObject({ status_text: '待发货' });
    sendLines(id, [line!.id], { express: '四季物流', express_no: 'SJ2041' });
    await me.askMall(confirmOrder, { id });
  } else {
    handOver(id);
  }
  // The application is about the order's line, so `id` is the line's id here and not the order's.
  const form = { ...unwanted, id: line!.id, type, goods_status: '已收到货', refund_price: price };
  const told = await me.askMall(applyForRefund, form);
  // The simulated office gets its turn before the test goes on. It must leave the application to
  // the shop's own office: the first test still finds it waiting for approval.
  officeWorks(20);
  return told.id as number;
}

const office = { mch: FRUIT };
/**
 * No tab has the number -1, so applications in all states are listed, and an empty `date_end` sets
 * no limit. A page has ten entries, newest first, so `shown` finds an application only while it is
 * among the ten newest.
 */
const all = { num: '-1', keyword: '', date_start: '', date_end: '', page: 1 };
const shown = (id: number) => refundsFor(office, all).list.find((one) => one.id === id)!;
const buyers = async (id: number) => (await me.askMall(refundDetail, { id })).detail;
/**
 * Sends the office's decision, an approval unless `more` says otherwise. Type and price come from
 * the application as it is now, so a test names only the fields that matter to it. With
 * `is_express` in `more` the server reads the form as that of a replacement.
 */
const answer = (id: number, more: Partial<RefundAnswer | Replacement>): Promise<string> => {
  const { type, refund_price } = shown(id);
  const form = {
    order_refund_id: id,
    type,
    is_agree: 1 as const,
    refund_price,
    merchant_remark: '',
    ...more,
  };
  return askMall(handleRefund.shop, { ...form, mch_id: FRUIT }, token);
};
const receive = (id: number): Promise<string> =>
  askMall(receiveReturn.shop, { refund_order_id: id, mch_id: FRUIT }, token);
const goesBack = (id: number) => me.askMall(sendBack, { id, express: '四季物流', express_no: 'SJ7730' });
const newAddress = async (): Promise<number> => {
  const form = { name: '方橙', mobile: '13800000008', district_id: 110101, detail: '滨江街道和平路3号' };
  const rest = {
    province_id: 11,
    city_id: 1101,
    type: 0,
    location: '',
    latitude: null,
    longitude: null,
  } as const;
  return (await askMall(saveReturnAddress.shop, { ...form, ...rest, mch_id: FRUIT }, token)).id;
};

test('a refund without a return is paid at once when the office accepts it, with the amount that the office sets', async () => {
  const id = await ask(3);
  expect([shown(id).refund_status_cn, refundSteps(shown(id))]).toEqual(['待审核', ['拒绝', '同意']]);
  const { money } = me.has();
  // One cent above the 44.00 paid, a negative amount, three decimals, and zero although the buyer
  // asked for money. The negative amount also has three decimals, but its sign is reported.
  for (const [refund_price, why] of [
    ['44.01', '最多可退款44.00元'],
    ['-0.005', '退款金额不得为负数'],
    ['1.005', '请填写退款金额，最多两位小数'],
    ['0', nothing],
  ])
    expect(await answer(id, { refund: 1, refund_price })).toBe(why);
  // The server approves first and reads the price afterwards, in one transaction. A wrong price
  // must therefore undo the approval as well, and the application is still pending.
  expect(shown(id).status).toBe(1);
  const words = { merchant_remark: '退一个梨的钱' };
  // The same answer is sent repeatedly. Exactly one may succeed, and the balance may grow by 12.34
  // only once.
  const told = await often(() => answer(id, { refund: 1, refund_price: '12.34', ...words }));
  expect(told.filter((one) => one !== late)).toEqual(['退款成功']);
  expect(me.has().money).toBe(money + 12_34);
  const paid = { reality_refund_price: '12.34' };
  const hint_text = '款项已按原支付方式退回。商家留言：退一个梨的钱';
  // After the payment the office sees the refunded amount as `refund_price`, while the buyer still
  // sees the 44.00 that were requested.
  expect([shown(id), await buyers(id)]).toMatchObject([
    { ...paid, refund_price: '12.34', refund_status_cn: '已退款' },
    { ...paid, refund_price: '44.00', hint_text },
  ]);
  expect(await answer(id, { is_agree: 2, merchant_remark: '买错了' })).toBe(late);

  // The end of the range is completed with ":59". 12:30:30 is later than 12:29:59 but not later
  // than 12:30:59, so only the second search finds the application.
  run("UPDATE mall_refunds SET asked_at = '2026-12-20 12:30:30' WHERE id = ?", id);
  const until = (date_end: string) =>
    refundsFor(office, { ...all, date_end }).list.some((one) => one.id === id);
  expect([until('2026-12-20 12:29'), until('2026-12-20 12:30')]).toEqual([false, true]);
});

test('a return by post needs an address of the office; its receipt and its refund are two steps', async () => {
  const id = await ask(1);
  expect(await answer(id, {})).toBe('请选择地址');
  // This address belongs to the mall's office, so the shop can't use it for its own returns.
  const [ours] = (await person(demo.admin).askMall(returnAddresses.mall, undefined)).list;
  expect(await answer(id, { address_id: ours.id })).toBe('退货地址不存在，请重新选择');
  const address_id = await newAddress();
  expect(await answer(id, { address_id })).toBe('已同意');
  // The buyer keeps the return address, even if it is deleted from the list.
  await askMall(destroyReturnAddress.shop, { id: address_id, mch_id: FRUIT }, token);
  const home = { refund_name: '方橙', refund_address: '北京市东城区滨江街道和平路3号' };
  expect(await buyers(id)).toMatchObject(home);
  await goesBack(id);
  officeWorks(20);
  expect(refundSteps(shown(id))).toEqual(['取消售后', '查看物流', '确认收货']);
  // Taken before the receipt, so that the comparison at the end covers both steps: 44.00 yuan and
  // two pears come back, each once.
  const before = { ...me.has(), pears: left(pears) };
  // An answer from a page that still shows the old state pays nothing.
  expect([await answer(id, {}), await answer(id, { address_id: 1 })]).toEqual([late, expect.any(String)]);
  expect((await often(() => receive(id))).filter((one) => one !== late)).toEqual(['已确认收货']);
  expect(refundSteps(shown(id))).toEqual(['取消售后', '查看物流', '退款']);
  // Neither the receipt nor the simulated office may pay: the refund waits for the shop's own
  // answer.
  officeWorks(20);
  expect(me.has().money).toBe(before.money);
  // The shop has received the goods, so it must refund more than nothing.
  expect(await answer(id, { refund_price: '0.00' })).toBe(nothing);
  expect(await buyers(id)).toMatchObject({ is_refund: 0, status_text: '待退款' });
  await often(() => answer(id, { refund_price: '44.00', merchant_remark: '梨已收到' }));
  expect((await buyers(id)).hint_text).toMatch('商家留言：梨已收到');
  expect({ ...me.has(), pears: left(pears) }).toEqual({
    ...before,
    money: before.money + 44_00,
    pears: before.pears + 2,
  });
});

test.each<[name: string, way: 'express' | 'offline', parcel: Partial<Replacement>, shows: object]>([
  [
    'by post it is sent',
    'express',
    { is_express: 1, express: '四季物流', express_no: 'SJ8001' },
    { merchant_express: '四季物流', merchant_express_no: 'SJ8001' },
  ],
  [
    'without a company its text goes along',
    'express',
    { is_express: 2, express: '', express_no: '', express_content: '明天送到您家' },
    { merchant_express: '', merchant_express_content: '明天送到您家' },
  ],
  ['without post it is handed over', 'offline', {}, { merchant_express: '' }],
])(
  'an exchange is received and answered with another piece in one step: %s',
  async (_, way, parcel, shows) => {
    // An exchange asks for no money, so the price is empty.
    const id = await ask(2, way, '');
    if (way === 'express') {
      await answer(id, { address_id: await newAddress() });
      await goesBack(id);
      // Once the buyer has reported the parcel, sending the replacement also confirms the receipt.
      // A receipt alone is therefore refused.
      expect(refundSteps(shown(id)).at(-1)).toBe('发货');
      expect(await receive(id)).toBe('请发出换货商品');
      expect(await answer(id, parcel)).toBe('发货成功');
    } else {
      // Nothing is posted back here, so the approval needs no address, and the receipt completes
      // the exchange.
      await answer(id, {});
      expect(refundSteps(shown(id))).toEqual(['取消售后', '确认收货']);
      expect(await receive(id)).toBe('已确认收货');
    }
    expect(await buyers(id)).toMatchObject({ status_text: '换货成功', is_confirm: 1, ...shows });
    // By post the repeated form is again one for a replacement. Without post `parcel` is empty, so
    // the same call asks for a payment instead. Both must be refused as late.
    expect([await answer(id, parcel), shown(id).is_over]).toEqual([late, 1]);
  },
);

test('an application can be refused, or cancelled after it was accepted, with a reason; then the order is completed', async () => {
  const refused = await ask(3);
  // `undefined` replaces the default approval. A missing decision must not be read as 0, which
  // would refuse the application.
  const incomplete = { is_agree: undefined, merchant_remark: '照片看不清' };
  expect(await answer(refused, incomplete)).toBe('请选择是否同意');
  expect(await answer(refused, { is_agree: 0 })).toBe('请填写拒绝原因，买家会看到');
  expect(shown(refused).status).toBe(1);
  expect(await answer(refused, { is_agree: 0, merchant_remark: '照片看不清' })).toBe('已拒绝');
  expect(await buyers(refused)).toMatchObject({ status_text: '商家已拒绝', hint_text: '照片看不清' });

  const id = await ask(1);
  // Only an approved application can be cancelled; a pending one has to be refused instead.
  expect(await answer(id, { is_agree: 2, merchant_remark: '太晚了' })).toBe(late);
  await answer(id, { address_id: await newAddress() });
  await goesBack(id);
  // The whole period for refunds passes, but the order isn't completed while the application is
  // open.
  sleep(settings.afterSales);
  expect(await me.detail()).toMatchObject({ is_sale: 0 });
  expect(await answer(id, { is_agree: 2, merchant_remark: '寄回的不是我家的梨' })).toBe('已取消售后');
  expect(await buyers(id)).toMatchObject({ status_text: '已关闭', hint_text: '寄回的不是我家的梨' });
  // The time for refunds was stopped until then.
  expect(await me.detail()).toMatchObject({
    is_sale: 0,
    detail: [{ refund: { status_text: '已关闭' }, is_show_apply_refund: true }],
  });
  // A further full period after the cancellation completes the order.
  sleep(settings.afterSales);
  expect(await me.detail()).toMatchObject({ is_sale: 1 });
});

test.each<[name: string, type: RefundType, steps: string[]]>([
  ['a return is paid', 1, ['已确认收货', '退款成功']],
  ['another piece is sent', 2, ['已确认收货', '请发出换货商品', '发货成功']],
])('returned goods can be received without a waybill number, and then %s', async (_, type, steps) => {
  const id = await ask(type, 'express', type === 1 ? '44.00' : '');
  await answer(id, { address_id: await newAddress(), merchant_remark: '包好一点' });
  // The buyer has as long to send the goods back as the period for refunds, counted from the
  // approval. The hint leaves out the first five characters of this time; the message has it in
  // full.
  const until = minuteText(timeChange(Date.now() + settings.afterSales));
  expect((await buyers(id)).hint_text).toBe(
    `请在${until.slice(5)}前寄回，并填写快递单号。商家留言：包好一点`,
  );
  expect(me.heard().at(-1)).toMatch(
    `申请已通过，请在${until}前寄回商品，并填写快递单号。商家留言：包好一点。<a href="/pages/order/refund-detail/refund-detail?id=${id}">`,
  );
  const parcel = { is_express: 1, express: '四季物流', express_no: 'SJ8002' } as const;
  // The buyer hasn't reported a parcel, so this first call only notes that the goods have arrived,
  // even in an exchange. From then on the exchange waits for the replacement, and a second call is
  // refused.
  const told = [await receive(id)];
  if (type === 2) {
    expect(await buyers(id)).toMatchObject({ status_text: '待商家发货', express_no: '' });
    told.push(await receive(id));
  }
  // An application doesn't lapse once the goods were received.
  sleep(settings.afterSales);
  told.push(await answer(id, type === 1 ? { refund_price: '44.00' } : parcel));
  expect(told).toEqual(steps);
});

test('each office sees its own applications, and the mall also those to closed shops', async () => {
  const id = await ask(3);
  const admin = person(demo.admin);
  // Written out in full, as `answer` can only speak for the shop, and here the mall's office, the
  // buyer and a caller without a token try the same step.
  const form = {
    order_refund_id: id,
    type: 3,
    is_agree: 1,
    refund: 1,
    refund_price: '1',
    merchant_remark: '',
  } as const;
  expect(await admin.askMall(handleRefund.mall, form)).toBe('订单不存在');
  expect(await me.askMall(handleRefund.mall, form)).toBe('您没有商城管理权限');
  expect(await askMall(handleRefund.shop, { ...form, mch_id: FRUIT }, '')).toMatchObject({
    office: 'closed',
  });
  const ours = (mch: number, more: object = {}): OfficeRefund[] =>
    refundsFor({ mch }, { ...all, ...more }).list;
  expect(ours(0).some((one) => one.id === id)).toBe(false);
  // Tab 0 has the applications waiting for a decision, and the keyword may be the name of the
  // goods. Tab 2 needs an approval first, so the application isn't there yet.
  expect(ours(FRUIT, { keyword: '雪花香梨', num: '0' }).map((one) => one.id)).toContain(id);
  expect(ours(FRUIT, { num: '2' }).map((one) => one.id)).not.toContain(id);

  // The simulated office of the mall continues where the owner has stopped.
  await me.ask(`/local/shop?id=${FRUIT}&shut=1`);
  expect(ours(0).some((one) => one.id === id)).toBe(true);
  // With the shop shut the application belongs to the mall's office, and now the simulated office
  // does refund it.
  officeWorks(2);
  expect(await buyers(id)).toMatchObject({ is_refund: 1 });
  await me.ask(`/local/shop?id=${FRUIT}&shut=0`);
});
