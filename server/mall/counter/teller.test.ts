/*
 * Tests both ways to pay at a counter: a clerk scans the customer's pay code and takes an amount,
 * or the customer scans the store's code and pays alone. Each test sends the calls of both sides,
 * then compares balance, order, log, coupons and income. A new buyer with 500.00 starts every
 * test, but the database, the demo people and the clock are shared, so changes to those carry over
 * to later tests. The clock moves only where a test sets it.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './scanCodePay';
import './teller';
import '../earning/commission';
import '../../office/orderActions';
import { fillShelves, newBuyer, often, type MallBuyer } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { changePassword, demo } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { shopCodeFor } from './shopCode';
import { earnedBy } from '../earning/ledger';
import { findOrder } from '../orderRecords';
import { spentBy } from '../refundRecords';
import { closeByShop, finishOrder } from '../orders/orderSteps';
import { chancesOf, orderChances } from '../people/gameChances';
import { giveCoupon } from '../people/coupon';
import { DAY, MINUTE } from '@/resources/base/time';
import { balanceLogs } from '@/resources/mall/people/balance';
import {
  counterCoupons,
  counterOf,
  PAY_CODE_TTL,
  payCode,
  payCodeState,
  payCounter,
  payerOf,
  chooseCounterStore,
  alreadyPaidText,
  takePayment,
  type CounterPayment,
  type PayCode,
  type Payer,
} from '@/resources/mall/counter/counterPay';
import { payData } from '@/resources/mall/orders/checkout';
import { couponList } from '@/resources/mall/people/coupon';
import { orderList } from '@/resources/mall/orders/order';
import { forceCancel, officeOrders, type OfficeOrder } from '@/resources/office/order';

let me: MallBuyer;
let clerk: ReturnType<typeof person>, merchant: typeof clerk, admin: typeof clerk;
/** The stores of the mall and of the shop that the demo merchant owns. */
let ourStore: number, theirStore: number;
/**
 * The merchant's shop (`mch`). `theirStore` is its store, and its income is booked under `mch 3`.
 */
const OWN = 3;

beforeAll(async () => {
  // Only `Date` is replaced, so real timers still run. The tests move the clock by little more
  // than a day in all, which keeps their payments in the month that `log` asks for.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T23:30') });
  openDatabase();
  fillShelves();
  clerk = person(demo.clerk);
  merchant = person(demo.merchant);
  admin = person(demo.admin);
  const storeOf = (mch: number) =>
    row<{ id: number }>('SELECT id FROM mall_stores WHERE mch = ? AND captain IS NULL ORDER BY id', mch)!.id;
  [ourStore, theirStore] = [storeOf(0), storeOf(OWN)];
  // The admin serves several stores. Without a choice, payments that the admin takes would be
  // refused, as `take` names no store.
  await admin.askMall(chooseCounterStore, { store_id: ourStore });
});
// One test ends with the clerk locked out for ten minutes, and the clock doesn't go on by itself.
// Without clearing what was left behind, the next test would start with that clerk still refused.
beforeEach(async () => {
  run('DELETE FROM due');
  run('DELETE FROM wrong_passwords');
  me = await newBuyer();
});

/**
 * A new code makes the customer's earlier one invalid, so the order of these calls matters. While
 * a clerk is busy with a scanned code, the same one comes back instead.
 */
const newCode = async () => ((await me.askMall(payCode, undefined)) as PayCode).pay_code;
/**
 * Answers the receipt, or the refusal as a plain text. It sends no `store_id`, so the money goes
 * to the store that `who` has chosen, or to their only one.
 */
const take = (pay_code: string, price: string, who = clerk) => who.askMall(takePayment, { pay_code, price });
/** The payment that the clerk is shown when scanning a used code. */
const taken = async (pay_code: string) =>
  ((await clerk.askMall(payerOf, { pay_code })) as Payer).taken as CounterPayment;
/**
 * The buyer's balance log as short lines such as `到店付款 12.50`, the newest first.
 */
const log = async () =>
  (await me.askMall(balanceLogs, { month: '2026-12' })).list.map(
    ({ desc, money }: { desc: string; money: string }) => `${desc} ${money}`,
  );

test('a clerk takes a payment with a pay code once, and balance, log, order and both phones agree', async () => {
  const pay_code = await newCode();
  expect(await me.askMall(payCodeState, { pay_code })).toEqual({ is_use: 0 });
  // Clerks may type the code in groups. The pattern puts a space after four digits only if another
  // digit follows: 100000000000 becomes `1000 0000 0000`, with none at the end.
  expect(await clerk.askMall(payerOf, { pay_code: pay_code.replace(/\d{4}(?=\d)/g, '$& ') })).toMatchObject({
    nickname: expect.any(String),
  });
  const answers = await Promise.all([
    often(() => take(pay_code, '12.5')),
    often(() => take(pay_code, '12.5', admin)),
  ]);
  // Refusals are texts without a `price`, so `?? one` keeps them whole. The set then has one entry
  // for each kind of answer: the receipt, the notice to the clerk who already has the money, and
  // the refusal for the other clerk, who isn't told the amount.
  expect(new Set(answers.flat().map((one) => one.price ?? one))).toEqual(
    new Set(['12.50', alreadyPaidText(await taken(pay_code)), '该付款码已使用，请顾客刷新后重新扫码']),
  );
  // 500.00 less one payment of 12.50 is 487.50, however many requests came in.
  expect(me.has()).toMatchObject({ money: 487_50, orders: 1 });
  expect((await log())[0]).toBe('到店付款 12.50');
  expect(await me.askMall(payCodeState, { pay_code })).toMatchObject({
    is_use: 1,
    price: '12.50',
    order_id: me.last(),
    shop_name: expect.stringContaining('店'),
  });
  const { list } = await me.askMall(orderList, { status: 4, page: 1 });
  // The order is complete as soon as it is paid: it skips sending and receiving, has no contact,
  // and offers neither a review nor a refund.
  expect(list).toMatchObject([
    {
      sign: 'teller',
      status_text: '已完成',
      total_pay_price: '12.50',
      name: '',
      mobile: '',
      is_send: 1,
      is_confirm: 1,
      is_sale: 0,
      action_status: { is_show_comment: 0 },
      detail: [{ goods_info: { name: '到店付款' }, is_show_apply_refund: false }],
    },
  ]);
  expect(row('SELECT store, clerk FROM mall_taken WHERE order_id = ?', me.last())).toEqual({
    store: ourStore,
    clerk: clerk.id,
  });
  expect(chancesOf(me.id, orderChances.game)).toBe(0);
});

test('a clerk of several stores chooses the one that takes the money, and it stays chosen', async () => {
  const owner = person('13400000002');
  // One owner for two shops makes a clerk with two stores, which is what brings up the choice.
  run('UPDATE mall_shops SET owner = ? WHERE id IN (1, 2)', owner.id);
  const pay_code = await newCode();
  const seen = async () => (await owner.askMall(payerOf, { pay_code })).place;
  const { choice, store } = await seen();
  expect([choice.length, store]).toEqual([2, undefined]);
  expect(await take(pay_code, '5', owner)).toBe('请选择收款门店');
  const [first, second] = choice;
  // `mall_stands` keeps one store for each account, so the second choice replaces the first.
  for (const { id: store_id } of choice) await owner.askMall(chooseCounterStore, { store_id });
  expect(await seen()).toEqual({ choice, store: second });
  const takenAt = () => row('SELECT store FROM mall_taken WHERE order_id = ?', me.last());
  await take(pay_code, '5', owner);
  expect(takenAt()).toEqual({ store: second.id });
  // A page opened before still uses the store that it shows.
  const asked = { pay_code: await newCode(), price: '5' };
  // A `store_id` in the request goes before the chosen store, but only if the clerk serves that
  // store. `ourStore` belongs to the mall, so this owner is refused.
  expect(await owner.askMall(takePayment, { ...asked, store_id: ourStore })).toBe('请选择收款门店');
  await owner.askMall(takePayment, { ...asked, store_id: first.id });
  expect(takenAt()).toEqual({ store: first.id });
});

test.each(['', '0', '-5', '0.001', '1e2', '99999999', 'abc'])(
  'neither clerks nor customers can pay the amount %j',
  async (price) => {
    const pay_code = await newCode();
    const why = /^(请输入金额|金额应大于0，最多两位小数|单笔最多50000元)$/;
    expect(await take(pay_code, price)).toMatch(why);
    // The code must have no fixed amount: with one, the server would ignore the `price` that the
    // customer sends.
    const code = shopCodeFor(ourStore, null);
    const asked = { code, price, user_coupon_id: 0, total_price: '' };
    expect(await me.askMall(payCounter, asked)).toMatch(why);
    expect(me.has()).toMatchObject({ money: 500_00, orders: 0 });
  },
);

test('a code scanned in its last minute stays valid while the clerk enters the amount', async () => {
  const pay_code = await newCode();
  vi.setSystemTime(Date.now() + PAY_CODE_TTL - 1000);
  // The scan extends the code, which had one second left, to two minutes. Five seconds later it
  // would have been invalid for four seconds; instead, 1:55 is left.
  await clerk.askMall(payerOf, { pay_code });
  vi.setSystemTime(Date.now() + 5000);
  // The customer's phone asks for the next code meanwhile.
  const held = (await me.askMall(payCode, undefined)) as PayCode;
  expect(held).toMatchObject({ pay_code, left: 2 * MINUTE - 5000 });
  expect(await take(pay_code, '12.50')).toMatchObject({ price: '12.50' });
  expect(await newCode()).not.toBe(pay_code);
});

test('only the latest code is valid, for a limited time, and only for its owner’s money', async () => {
  const first = await newCode();
  // One cent more than the balance. The failed attempt doesn't use up the code, which still counts
  // as unused afterwards.
  expect(await take(first, '500.01')).toBe('账户余额不足');
  expect(await me.askMall(payCodeState, { pay_code: first })).toEqual({ is_use: 0 });
  const second = await newCode();
  expect(await take(first, '1')).toMatch('已失效');
  expect(await me.askMall(payCodeState, { pay_code: first })).toMatch('已失效');
  // Only the customer who owns a code can ask for its state. To others, even a clerk, it doesn't
  // exist.
  expect(await clerk.askMall(payCodeState, { pay_code: second })).toBe('付款码不存在');
  vi.setSystemTime(Date.now() + PAY_CODE_TTL);
  expect(await take(second, '1')).toMatch('已失效');

  const pay_code = await newCode();
  for (const who of [me, person('13400000001')])
    expect([await who.askMall(payerOf, { pay_code }), await take(pay_code, '1', who as never)]).toEqual([
      '您不是核销员，不能收款',
      '您不是核销员，不能收款',
    ]);
  // Barcodes of goods don't count as guesses.
  for (let scans = 0; scans < 5; scans++) await clerk.askMall(payerOf, { pay_code: '6901234567892' });
  // All five are sent at once and still get the usual answer. The next request is refused although
  // its code is valid, so the limit is checked before the code.
  const guesses = Array.from({ length: 5 }, (_, at) =>
    clerk.askMall(payerOf, { pay_code: `10000000000${at}` }),
  );
  expect(new Set(await Promise.all(guesses))).toEqual(new Set(['付款码不存在，请核对后重新输入']));
  expect(await take(pay_code, '1')).toBe('付款码错误次数过多，请十分钟后再试');
  expect(me.has().money).toBe(500_00);
});

test('a new password invalidates a code that another phone still shows', async () => {
  const pay_code = await newCode();
  // The scan would normally keep the code valid for a while. The new password has to end that too.
  await clerk.askMall(payerOf, { pay_code });
  changePassword(me.phone, '');
  expect(await take(pay_code, '1')).toMatch('已失效');
  const next = (await person(me.phone).askMall(payCode, undefined)) as PayCode;
  expect(await take(next.pay_code, '1')).toMatchObject({ price: '1.00' });
});

test('a clerk who repeats a request sees the payment already taken, and all see when it was refunded', async () => {
  const pay_code = await newCode();
  // More than the balance, so this fails and leaves the code usable for the 300.00 that follow.
  await take(pay_code, '600');
  await take(pay_code, '300');
  expect(await clerk.askMall(payerOf, { pay_code })).toMatchObject({ taken: { price: '300.00' } });
  // An old picture of the code can't be used to pay again.
  vi.setSystemTime(Date.now() + DAY);
  // Neither the same amount nor another one is taken again. The day is left open in the pattern,
  // as earlier tests have moved the clock.
  for (const again of ['300', '30'])
    expect(await take(pay_code, again)).toMatch(
      /^该付款码已于12月2\d日\d\d:\d\d收款300.00元，再次收款请顾客刷新付款码$/,
    );
  expect(me.has().money).toBe(200_00);
  expect(await admin.askMall(payerOf, { pay_code })).toMatch('已使用');
  // The payment doesn't raise the member level while it can be refunded.
  expect(spentBy(me.id)).toBe(0);
  finishOrder(me.last());
  expect(spentBy(me.id)).toBe(300_00);

  // A refund takes the amount out of what the customer has spent, even after the order was
  // finished. From then on, the clerk hears of the refund instead of the payment.
  closeByShop(me.last(), '金额输错了');
  expect(spentBy(me.id)).toBe(0);
  expect(await me.askMall(payCodeState, { pay_code })).toMatchObject({ is_use: 1, is_refund: 1 });
  for (const answer of [await clerk.askMall(payerOf, { pay_code }), await take(pay_code, '300')])
    expect(answer).toBe('收到的300.00元已退回顾客');
});

test('clerks can’t take payments with their own code', async () => {
  const { pay_code } = (await merchant.askMall(payCode, undefined)) as PayCode;
  expect(await merchant.askMall(payerOf, { pay_code })).toBe('不能向自己收款');
  // `takePayment` can be sent without a scan before it, so it has to refuse this by itself.
  expect(await take(pay_code, '1', merchant)).toBe('不能向自己收款');
});

test('a payment to a merchant is their income, less the mall’s share, until the office cancels it', async () => {
  // Earlier payments may have left income in this shop, so only the difference from here on
  // counts.
  const had = earnedBy(`mch ${OWN}`, merchant.id).pending;
  await take(await newCode(), '100', merchant);
  const { transfer_rate } = row<{ transfer_rate: number }>(
    'SELECT transfer_rate FROM mall_shops WHERE id = ?',
    OWN,
  )!;
  const income = () => earnedBy(`mch ${OWN}`, merchant.id).pending - had;
  // The rate is in thousandths: of 10000 cents, the mall keeps 10 for each point. With a rate of
  // 6, that is 60 cents, and 9940 remain.
  expect(income()).toBe(100_00 - 10 * transfer_rate);
  expect(rows('SELECT DISTINCT earned_as FROM mall_commissions WHERE order_id = ?', me.last())).toHaveLength(
    1,
  );

  await take(await newCode(), '8');
  const find = async (): Promise<OfficeOrder> =>
    (
      await admin.askMall(officeOrders.mall, {
        status: 1,
        num: '-1',
        keyword: findOrder(me.last())!.no,
        date_start: '',
        date_end: '',
        page: 1,
      })
    ).list[0];
  expect(await find()).toMatchObject({
    action_status: { is_coerce_cancel: 1, is_confirm_order: 0 },
    mobile: '',
    detail: [{ goods_info: { name: '到店付款' } }],
  });
  const cancel = () =>
    admin.askMall(forceCancel.mall, { order_id: me.last(), status: 1, remark: '金额输错了' });
  // Repeated cancellations pay back once: 500.00 less 100.00 and 8.00 is 392.00, and the 8.00
  // bring it to 400.00.
  await often(cancel);
  expect(me.has().money).toBe(400_00);
  expect((await log())[0]).toBe('到店付款退款 8.00');

  await take(await newCode(), '8');
  // Once the order is finished, the office can't cancel it any more, so the second 8.00 stay paid.
  finishOrder(me.last());
  expect((await find()).action_status.is_coerce_cancel).toBe(0);
  expect(await cancel()).toMatch('不能由商家取消');
  expect(me.has().money).toBe(392_00);
});

test('a customer pays with the shop’s code and a coupon for such payments, and a cancellation returns both', async () => {
  // By their minimum, the first coupon takes 3.00 off from 20.00, the second 15.00 off from
  // 100.00. `giveCoupon` answers the number of the customer's own copy, which the payment asks
  // for.
  const [small, large] = rows<{ id: number }>(
    `SELECT id FROM mall_coupons WHERE sale = 'scan_code_pay' ORDER BY least`,
  ).map(({ id }) => giveCoupon(me.id, id));
  const code = shopCodeFor(theirStore, 30_00);
  expect(await person('13400000002').askMall(counterOf, { code })).toMatchObject({ price: '30.00' });
  expect(await me.askMall(counterOf, { code: 'x' })).toMatch('收款码不存在');
  const { coupon_list } = await me.askMall(counterCoupons, { price: '30' });
  // At 30.00 the small coupon saves 3.00 and the large one nothing yet, so the small one leads.
  expect(coupon_list.map(({ id }: { id: number }) => id)).toEqual([small, large]);
  // The `price` of 0.01 has no effect, as the code has a fixed amount of 30.00.
  const pay = (user_coupon_id: number, total_price = '') =>
    me.askMall(payCounter, { code, price: '0.01', user_coupon_id, total_price });
  // The first needs at least 100.00, and the other isn't for this sale.
  for (const other of [large!, me.coupon]) expect(await pay(other)).toBe('优惠券不可用，请重新选择');
  expect(await pay(small!, '0.01')).toMatch('商品价格有变动');

  // If the customer leaves the payment and starts again, the coupon can be used again.
  await pay(small!, '27.00');
  const left = me.last();
  // Other payments don't close the order, as its money may be on the way.
  const elsewhere = { code: shopCodeFor(ourStore, 30_00), price: '', total_price: '' };
  await me.askMall(payCounter, { ...elsewhere, user_coupon_id: 0 });
  const other = me.last();
  const { coupon_list: still } = await me.askMall(counterCoupons, { price: '30' });
  expect(still.map(({ id }: { id: number }) => id)).toEqual([small, large]);
  const isClosed = (...orders: number[]) => orders.map((order) => findOrder(order)!.cancel_status);
  expect(isClosed(left, other)).toEqual([0, 0]);
  // This payment differs from both open ones in its amount. It closes `left` only because that
  // order holds the small coupon; `other` has none and stays open.
  await me.askMall(payCounter, { ...elsewhere, code: shopCodeFor(ourStore, 40_00), user_coupon_id: small! });
  expect(isClosed(left, other)).toEqual([1, 0]);
  const again = me.last();
  const { id } = await me.askMall(payData, await pay(small!, '27.00'));
  expect(isClosed(again, other)).toEqual([1, 0]);
  await me.pay(id);
  expect(await me.result(id)).toMatchObject({ total_pay_price: '27.00', user_coupon_list: [] });
  expect(await me.detail()).toMatchObject({
    goods_type: 'scan_code_pay',
    coupon_discount_price: '3.00',
    plugin_data: {},
    is_confirm: 1,
  });
  // 500.00 less 27.00 is 473.00. Of three coupons, the buyer's first one and the two given here,
  // the small one is spent.
  expect(me.has()).toMatchObject({ money: 473_00, coupons: 2 });
  expect(row('SELECT store, clerk FROM mall_taken WHERE order_id = ?', me.last())).toEqual({
    store: theirStore,
    clerk: null,
  });

  closeByShop(me.last(), '金额输错了');
  expect(me.has()).toMatchObject({ money: 500_00, coupons: 3 });
});

test('coupons for payments in a shop say so, and link to that page', async () => {
  const { list } = await person(demo.resident).askMall(couponList, { status: 1, page: 1, size: 50 });
  const own = list.filter(({ appoint_type }: { appoint_type: number }) => appoint_type === 4);
  expect(own.map(({ page_url }: { page_url: string }) => page_url)).toEqual(
    Array(2).fill('/plugins/scan_code/index/index'),
  );
});
