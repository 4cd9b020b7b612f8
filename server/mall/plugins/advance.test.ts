/*
 * Drives a pre-order from the first form to its end through the requests that a buyer's pages
 * send, and checks what each step does to stock, money, state and notices. A test usually calls
 * order() to reserve pieces, pays the deposit, moves the clock with sleepUntilEnd, then sends
 * restForm to the mall's checkout under the sign 'advance'. All tests share one database and one
 * fake clock, so a test that changes goods or shops has to set them back for those that follow.
 * The buyer is new in each test, which keeps lists, notices and purchase limits apart.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './advance';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  closeShops,
  fillShelves,
  left,
  newBuyer,
  often,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { openDatabase, row, rows, run } from '../../base/database';
import { mallMoney, mallPoints, paymentOf, completePayment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { settings } from '../../base/settings';
import { findOrder, linesOf } from '../orderRecords';
import { closeByShop, confirmForBuyer, endCancellation, sendLines } from '../orders/orderSteps';
import { raiseLevel } from '../member';
import { dateText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { payOnDelivery } from '@/resources/base/payment';
import { confirmOrder, payOneOrder } from '@/resources/mall/orders/order';
import {
  advance,
  advanceDetail,
  advanceGoods,
  advanceOrders,
  depositPayment,
  orderInAdvance,
  payDeposit,
  paymentsOf,
  type AdvanceDetail,
  type AdvanceOrder,
  type AdvanceState,
} from '@/resources/mall/plugins/advance';
import { applyForRefund, requestCancel, type RefundForm } from '@/resources/mall/orders/refund';

/**
 * Goods that the buyer collects carry no freight, so the sums in most tests are just the price
 * less its discounts. Tests that need a parcel override send_type with 'express'.
 */
const pickup = { send_type: 'offline' };

/**
 * Replaced before each test. The helpers name it as a default parameter, which is evaluated at
 * each call, so they use the present buyer.
 */
let me: MallBuyer;
// The fake time runs on from one test to the next: pre-sale rounds follow each other, and can't go back.
beforeAll(() => {
  openDatabase();
  sleep(settings.orderClose + 1000);
});
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  fillShelves();
  // Expected stock counts from these 5 pieces: a pre-order of 2 leaves 3, and its return gives 5
  // again, whatever earlier tests have sold.
  run('UPDATE mall_attrs SET stock = 5 WHERE id IN (SELECT attr FROM mall_advance_kinds)');
  me = await newBuyer();
});

/** The pre-sale page of the goods whose name begins with `name`, and the kinds that can be ordered there. */
async function openPage(name: string, who = me) {
  // instr gives 1 only where the name starts with the text, so a short name is enough to find
  // goods with a longer title.
  const { id } = row<{ id: number }>('SELECT id FROM mall_goods WHERE instr(name, ?) = 1', name)!;
  const { detail } = (await who.askMall(advanceDetail, { id })) as { detail: AdvanceDetail };
  const kinds = detail.attr.map((attr): Kind => ({ id: attr.id, goods: id, mch: detail.mch_id! }));
  return { detail, kinds, kind: kinds[0]! };
}
/**
 * The number is sent as text, as unknown as it comes, so that a test can also send 'x' or 1.5. The
 * fields in `more` come last and win over the regular ones. The round is the one that the page
 * showed when it was opened: after its end a new page is needed for a valid form.
 */
const form = ({ id, goods }: Kind, { advanceGoods }: AdvanceDetail, num: unknown, more = {}) =>
  ({
    goods_id: goods,
    goods_attr_id: id,
    goods_num: String(num),
    advance_goods_id: advanceGoods.id,
    ...more,
  }) as const;

const all = async (who = me) =>
  ((await who.askMall(advanceOrders, { page: 1 })) as { list: AdvanceOrder[] }).list;
/**
 * The list has the newest pre-order first. A buyer without any gets undefined here, so call it
 * only after order().
 */
const latest = async (who = me) => (await all(who))[0]!;

/** Pre-orders some pieces, and answers the payment for the deposit. */
async function order(name: string, num = 1, who = me) {
  // The pieces leave the stock with the form, before the deposit is paid. The caller gets the id
  // of an open payment and has to pay it, with pay() from the balance or with payByPhone.
  const { detail, kind } = await openPage(name, who);
  const told = await who.askMall(orderInAdvance, form(kind, detail, num));
  return { detail, kind, payment: (await who.askMall(depositPayment, told)).id as number };
}
/**
 * Pays through Alipay instead of the balance. The buyer's balance then shows the rest alone, and
 * the return of the deposit has to be looked up in the refunds table.
 */
async function payByPhone(id: number) {
  alipayOrder(paymentOf(id)!);
  completePayment(paymentOf(id)!, 'alipay');
}
/** Lets time pass until the end of the round's deposits, and `days` more. */
const sleepUntilEnd = ({ advanceGoods }: AdvanceDetail, days = 0) =>
  sleep(timeOf(advanceGoods.end_prepayment_at) + days * DAY + 2000 - Date.now());

/** The order form for the rest of a buyer's latest pre-order. */
async function restForm(kind: Kind, num: number, more = {}, who = me) {
  // Takes the pre-order that is the latest at this moment, so the list must be built anew after
  // another pre-order. Fields in `more` override the pickup and even the id of the pre-order.
  return [who.shop(kind, num, { ...pickup, advance_order_id: (await latest(who)).id, ...more })];
}

test('a deposit of 10 takes 30 off a price of 168, and a cancelled order returns deposit and rest', async () => {
  const before = me.has();
  const { detail, kind, payment } = await order('防滑短靴', 2);
  // For 2 pieces: 2 × 10.00 is paid now, 2 × 30.00 comes off the price of 2 × 168.00, and 336.00 -
  // 60.00 leaves 276.00.
  expect(paymentsOf(detail, detail.attr[0]!, 2)).toEqual({
    deposit: '20.00',
    swell: '60.00',
    rest: '276.00',
  });
  // Payments count in cents, while the pages show yuan as text.
  expect(paymentOf(payment)).toMatchObject({ amount: 20_00, roads: 'balance,alipay,wxpay' });
  await payByPhone(payment);
  expect(await latest()).toMatchObject({ status_num: 2, deposit: '20.00', tail_money: '276.00' });
  expect(left(kind)).toBe(3);

  sleepUntilEnd(detail);
  const list = await restForm(kind, 2, { user_coupon_id: me.coupon });
  const { total_price, mch_list } = await me.preview(list, {}, 'advance');
  // The coupon takes 10.00 off the rest: 276.00 - 10.00 = 266.00. The deposit is named separately
  // as prepaid and isn't part of the total to pay.
  expect([total_price, mch_list[0]!.prepaid_price]).toEqual(['266.00', '20.00']);
  // 336.00 less 40.00: the deposit of 20.00 takes 60.00 off.
  expect(mch_list[0]!.goods_list[0]).toMatchObject({
    total_original_price: '336.00',
    discounts: [{ name: '定金多抵', value: -40 }],
  });
  const due = await me.order(list, {}, 'advance');
  // The mall's order and the list of pre-orders name the same amount.
  expect([(await me.detail()).total_pay_price, (await latest()).tail_money]).toEqual(['266.00', '266.00']);
  await me.pay(due);
  // Only the rest has left the balance, since the deposit went through Alipay.
  expect(me.has().money).toBe(before.money - 266_00);
  expect(await latest()).toMatchObject({ status_num: 4, order_id: me.last(), rest_time: 0 });
  // Once paid, the order shows everything it has cost: 266.00 for the rest and 20.00 for the
  // deposit.
  expect(await me.detail()).toMatchObject({ total_pay_price: '286.00', sign: 'advance' });

  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  // The rest is back on the balance, and all else that has() reports is as before, except that the
  // cancelled order stays in the buyer's list.
  expect(me.has()).toEqual({ ...before, orders: 1 });
  expect(left(kind)).toBe(5);
  // The deposit has a payment of its own, so it is refunded there and not together with the rest.
  expect(rows('SELECT cents FROM refunds WHERE payment = ?', payment)).toEqual([{ cents: 20_00 }]);
  // The filter of the list must agree with the state in the entry: the pre-order moves from 4,
  // rest paid, to 5, closed without loss for the buyer.
  const found = async (status_num: AdvanceState) =>
    (await me.askMall(advanceOrders, { status_num, page: 1 })).list.length;
  expect([(await latest()).status_num, await found(4), await found(5)]).toEqual([5, 0, 1]);
});

test('the rest can be paid on the old terms, even if the goods can’t be pre-ordered any more', async () => {
  const { detail, kind, payment } = await order('羊毛围巾手套礼盒');
  await me.pay(payment);
  // Kept before the goods change, as the amount that must still hold afterwards.
  const { tail_money } = await latest();
  run('UPDATE mall_goods SET negotiable = 1, subsidised = 1 WHERE id = ?', kind.goods);
  run(
    'INSERT INTO mall_members (account, partner) VALUES (?, 1) ON CONFLICT (account) DO UPDATE SET partner = 1',
    me.id,
  );
  // The buyer is now a partner and the goods are subsidised, which is refused before the open
  // price is looked at. A new buyer, who is no partner, gets as far as the second refusal.
  expect(await me.askMall(orderInAdvance, form(kind, detail, 1))).toBe('您暂无权限购买该商品');
  expect(await (await newBuyer()).askMall(orderInAdvance, form(kind, detail, 1))).toMatch('价格面议');
  sleepUntilEnd(detail);
  const list = await restForm(kind, 1);
  expect((await me.preview(list, {}, 'advance')).total_price).toBe(tail_money);
  await me.pay(await me.order(list, {}, 'advance'));
  expect(await latest()).toMatchObject({ status_num: 4, tail_money });
  // The row of the goods outlives the test, and a later test pre-orders the same ones.
  run('UPDATE mall_goods SET negotiable = 0, subsidised = 0 WHERE id = ?', kind.goods);
});

test('missed deadlines: unpaid pre-orders close, paid deposits are lost, and the pieces return to the stock once', async () => {
  const { kind, payment: forgotten } = await order('抱抱熊', 2);
  // rest_time counts seconds, while the setting is in milliseconds.
  expect([left(kind), (await latest()).rest_time]).toEqual([3, settings.orderClose / 1000]);
  sleep(settings.orderClose + 1000);
  expect([left(kind), (await latest()).status_num]).toEqual([5, 5]);
  // Both ways to the deposit are shut: the payment that was already begun, and a new one from the
  // list of pre-orders.
  expect(await me.pay(forgotten)).toBe('预售订单已关闭');
  expect(await me.askMall(payDeposit, { id: (await latest()).id })).toBe('预售订单已关闭');

  const { detail, payment } = await order('抱抱熊', 2);
  await me.pay(payment);
  const money = me.has().money;
  // The server is off until ten days after the deadline for the rest.
  sleepUntilEnd(detail, detail.advanceGoods.pay_limit! + 10);
  sleep(0);
  // State 9 means that the deposit is lost. It stays marked as paid, unlike the pre-order above
  // that closed with state 5.
  expect(await latest()).toMatchObject({ status_num: 9, is_pay: 1, deposit: '20.00' });
  // The second pre-order took the stock from 5 to 3. Its pieces come back once: a second return
  // would show 7.
  expect([left(kind), me.has().money]).toEqual([5, money]);
  expect(me.heard()).toEqual([expect.stringMatching('没有在期限内支付“抱抱熊.*”的尾款，定金20.00元不退')]);
  expect(await me.submit(await restForm(kind, 2), {}, 'advance')).toBe('已超过支付尾款的时间，定金不退');

  const { detail: next } = await openPage('抱抱熊');
  // By now another round has begun for the same goods. It has its own, higher id and still takes
  // deposits.
  expect(next.advanceGoods.id).toBeGreaterThan(detail.advanceGoods.id);
  expect(next.end_prepayment_time).toBeGreaterThan(0);
  expect(((await me.askMall(advanceGoods, { page: 1 })) as { list: unknown[] }).list).toHaveLength(10);
});

test('a deposit can’t be paid to a shop that the mall has closed', async () => {
  const { kind, payment } = await order('红富士苹果');
  const { money } = me.has();
  run('UPDATE mall_shops SET shut = 1 WHERE id = ?', kind.mch);
  // The shop was closed after the pre-order was made, so the check has to happen at payment. The
  // balance stays untouched, and the pre-order then runs out like any other that is unpaid.
  expect(await me.pay(payment)).toMatch(/已关闭，不能支付定金$/);
  run('UPDATE mall_shops SET shut = 0');
  sleep(settings.orderClose + 1000);
  expect([(await latest()).status_num, me.has().money]).toEqual([5, money]);
});

test('if the mall closes a shop before the deadline for the rest, deposits are paid back', async () => {
  // The rest is either ordered but unpaid when the deadline passes, or not ordered at all. Both
  // must end in state 5 with the deposit refunded, not in state 9.
  for (const isOrdered of [true, false]) {
    const { detail, kind, payment } = await order('红富士苹果');
    await payByPhone(payment);
    sleepUntilEnd(detail);
    if (isOrdered) {
      sleepUntilEnd(detail, detail.advanceGoods.pay_limit! - 0.01);
      await me.order(await restForm(kind, 1), {}, 'advance');
    }
    run('UPDATE mall_shops SET shut = 1 WHERE id = ?', kind.mch);
    sleepUntilEnd(detail, detail.advanceGoods.pay_limit);
    sleep(0);
    run('UPDATE mall_shops SET shut = 0');
    expect([(await latest()).status_num, left(kind)]).toEqual([5, 5]);
    expect(rows('SELECT cents FROM refunds WHERE payment = ?', payment)).toEqual([{ cents: 5_00 }]);
    // Both passes have the same buyer, whose notices add up: one refund after the first pass, two
    // after the second.
    expect(me.heard().filter((said) => /已退回/.test(said))).toHaveLength(isOrdered ? 1 : 2);
    expect(me.heard().at(-1)).toMatch(/已关闭，您预订的“红富士苹果.*”无法支付尾款，5.00元已退回/);
  }
});

test('a refund is divided between the payments of deposit and rest, without the freight', async () => {
  const { detail, kind, payment } = await order('红富士苹果');
  await payByPhone(payment);
  sleepUntilEnd(detail);
  const due = await me.order(await restForm(kind, 1, { send_type: 'express' }), {}, 'advance');
  await me.pay(due);
  officeWorks();
  await me.askMall(confirmOrder, { id: me.last() });
  // 23.80 is the full price of the goods: 5.00 from the deposit and 18.80 from the second payment.
  // That payment was 26.80, so 8.00 of freight stays with the shop.
  const form = { id: linesOf(me.last())[0]!.id, type: 3, goods_status: '已收到货', refund_price: '23.80' };
  await me.askMall(applyForRefund, { ...form, ...unwanted } as RefundForm);
  officeWorks(2);
  expect(paymentOf(due)!.amount).toBe(26_80);
  expect(rows('SELECT payment, cents FROM refunds WHERE payment IN (?, ?)', payment, due)).toEqual([
    { payment, cents: 5_00 },
    { payment: due, cents: 18_80 },
  ]);
  // Returned pieces don't count for the limit of one buyer.
  run('UPDATE mall_goods SET most = 1 WHERE id = ?', kind.goods);
  expect((await openPage('红富士苹果')).detail.limit_buy).toMatchObject({ status: 1, rest_number: 1 });
  run('UPDATE mall_goods SET most = 0 WHERE id = ?', kind.goods);
});

test('the limits of the goods apply to deposits, not to the rest, and cancelled orders don’t count', async () => {
  // 0 switches a limit off, which is also how the test leaves the goods.
  const limit = (least: number, most: number) =>
    run(`UPDATE mall_goods SET least = ?, most = ? WHERE instr(name, '防滑短靴') = 1`, least, most);
  limit(0, 2);
  const { detail, kind, payment } = await order('防滑短靴', 2);
  await me.pay(payment);
  sleepUntilEnd(detail);
  // Either limit would stop the rest if it were applied: 2 pieces are fewer than the least of 3,
  // and the pre-order has already used up the most of 2.
  limit(3, 2);
  await me.pay(await me.order(await restForm(kind, 2), {}, 'advance'));
  limit(0, 2);
  // Opens the page again, because the first round is over and its id would be refused.
  const again = async () => {
    const now = await openPage('防滑短靴');
    return me.askMall(orderInAdvance, form(now.kind, now.detail, 2));
  };
  expect(await again()).toBe('每人限购2双');
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  expect(await again()).toHaveProperty('token');
  limit(0, 0);
});

test('after an unpaid order for the rest is closed, the rest can be ordered again until its deadline', async () => {
  const { detail, kind, payment } = await order('羊毛围巾手套礼盒');
  await me.pay(payment);
  sleepUntilEnd(detail);
  const first = await me.order(await restForm(kind, 1), {}, 'advance');
  // While the first order is open, the pre-order can't get a second one. The buyer is sent to the
  // order that waits for payment.
  expect(await me.submit(await restForm(kind, 1), {}, 'advance')).toBe('尾款订单已提交，请在订单列表付款');
  sleep(settings.orderClose + 1000);
  expect(await me.pay(first)).toBe('订单已关闭');
  // Closing the order frees the pre-order: order_id goes back to 0. The stock stays at 4, since
  // the piece belongs to the pre-order and not to the closed order.
  expect(await latest()).toMatchObject({ status_num: 3, order_id: 0 });
  expect(left(kind)).toBe(4);

  sleepUntilEnd(detail, detail.advanceGoods.pay_limit! - 0.01);
  const second = await me.order(await restForm(kind, 1), {}, 'advance');
  // The deadline closes the unpaid order together with the pre-order, and only now does the piece
  // return.
  sleepUntilEnd(detail, detail.advanceGoods.pay_limit);
  expect(findOrder(me.last())!.cancel_status).toBe(1);
  expect(await me.pay(second)).toBe('订单已关闭');
  expect([(await latest()).status_num, left(kind)]).toEqual([9, 5]);
  const { end_prepayment_at, pay_limit } = detail.advanceGoods;
  const lastDay = dateText(new Date(timeOf(end_prepayment_at) + pay_limit! * DAY));
  // The whole list is compared, so this also shows that the closing of the first unpaid order
  // sends no notice.
  expect(me.heard()).toEqual([
    expect.stringMatching(`“羊毛围巾手套礼盒.*”可以支付尾款了，请在${lastDay} 23:59前付清`),
    expect.stringMatching('定金.*不退'),
  ]);
});

test('while the mall is closed, new orders are refused, but the rest of a pre-order can be paid', async () => {
  const { detail, kind, payment } = await order('防滑短靴');
  await me.pay(payment);
  sleepUntilEnd(detail);
  closeShops();
  // An ordinary order of the same goods shows that the mall is really closed. The order for the
  // rest gets through because its buyer has already paid a deposit.
  expect(await me.submit([me.shop(kind, 1)])).toMatch(/已打烊/);
  await me.pay(await me.order(await restForm(kind, 1), {}, 'advance'));
  closeShops('');
  expect((await latest()).status_num).toBe(4);
});

test('with cash on delivery the deadline for the rest doesn’t apply', async () => {
  const orderRest = async (send_type: string) => {
    const { detail, kind, payment } = await order('防滑短靴');
    await me.pay(payment);
    sleepUntilEnd(detail);
    const due = await me.order(await restForm(kind, 1, { send_type }), {}, 'advance');
    await me.askMall(payOnDelivery, { id: due });
    return { detail, kind };
  };
  const { detail } = await orderRest('express');
  // Choosing cash on delivery ends the countdown, although the money for the rest is still due.
  expect((await latest()).rest_time).toBe(0);
  officeWorks();
  // People run the office now: nobody notes the cash as paid.
  await me.ask('/local/office', { phone: me.phone });
  sleepUntilEnd(detail, detail.advanceGoods.pay_limit);
  // The deadline has passed, yet the state is 3 and not 9: the open cash order keeps the deposit
  // alive.
  expect(await latest()).toMatchObject({ status_num: 3, pay_type: 2 });
  // The amount to pay at the door is without the deposit.
  expect((await me.detail()).total_pay_price).toBe('138.00');
  confirmForBuyer(me.last());
  // Confirming the receipt settles the cash. The total then includes the deposit, 138.00 + 10.00,
  // as it does for an order paid online.
  expect((await me.detail()).total_pay_price).toBe('148.00');
  expect((await latest()).status_num).toBe(4);
  await me.ask('/local/office', { phone: me.phone, simulated: 1 });

  // An order that is called off after the deadline can't be replaced: the deposit is lost.
  const { detail: next, kind } = await orderRest('offline');
  // Counted anew, since the first order of this test has kept its piece.
  const pieces = left(kind);
  sleepUntilEnd(next, next.advanceGoods.pay_limit);
  const money = mallMoney.balance(me.id);
  // The buyer is warned before cancelling. Once the order is cancelled there is nothing left to
  // lose, and the warning is gone.
  expect(advance.orders!.cancelWarning!(await me.detail())).toBe('已过支付尾款的期限，取消后定金10.00元不退');
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks();
  expect([(await latest()).status_num, left(kind)]).toEqual([9, pieces + 1]);
  expect(advance.orders!.cancelWarning!(await me.detail())).toBeUndefined();
  expect(mallMoney.balance(me.id)).toBe(money);
});

test.each([
  ['cash on delivery, after the deadline', true, true],
  ['cash on delivery, before the deadline', true, false],
  ['not paid yet', false, false],
])(
  'if the shop cancels the order for the rest before sending it, the deposit is paid back: %s',
  async (_, cash, isLate) => {
    const before = mallMoney.balance(me.id);
    const { detail, kind, payment } = await order('防滑短靴');
    await me.pay(payment);
    sleepUntilEnd(detail);
    const due = await me.order(await restForm(kind, 1), {}, 'advance');
    if (cash) {
      await me.askMall(payOnDelivery, { id: due });
      // The buyer has asked to call it off, and the shop has refused: the later cancellation is still the shop's own.
      await me.askMall(requestCancel, { id: me.last(), ...unwanted });
      endCancellation(me.last(), '已经装车');
    }
    if (isLate) sleepUntilEnd(detail, detail.advanceGoods.pay_limit);
    // Nothing has been sent, so this counts as the shop's own cancellation. The buyer gets the
    // deposit back even after the deadline, where a cancellation of their own would cost it.
    closeByShop(me.last(), '没货了');
    expect([(await latest()).status_num, left(kind)]).toEqual([5, 5]);
    expect(mallMoney.balance(me.id)).toBe(before);
    expect(me.heard().at(-1)).toMatch(/商家取消了您预订的“防滑短靴.*”，10.00元已退回/);
  },
);

test.each([
  [
    'called off before it is sent',
    async () => {
      await me.askMall(requestCancel, { id: me.last(), ...unwanted });
      officeWorks();
    },
  ],
  [
    'refused at the door',
    () => {
      const all = linesOf(me.last()).map(({ id }) => id);
      // Sending first makes the difference: closeByShop on a parcel under way means that the buyer
      // didn't take it, so the deposit is kept for a new order instead of being paid back.
      sendLines(me.last(), all, {});
      closeByShop(me.last(), '没人在家');
    },
  ],
])(
  'an order for the rest that is %s can be replaced, and its buyer is told the deadline',
  async (_, cancel) => {
    const { detail, kind, payment } = await order('防滑短靴');
    await me.pay(payment);
    sleepUntilEnd(detail);
    const due = await me.order(await restForm(kind, 1, { send_type: 'express' }), {}, 'advance');
    await me.askMall(payOnDelivery, { id: due });
    const { end_prepayment_at, pay_limit } = detail.advanceGoods;
    const last = `${dateText(new Date(timeOf(end_prepayment_at) + pay_limit! * DAY))} 23:59`;
    expect(advance.orders!.cancelWarning!(await me.detail())).toBe(
      `取消后请在${last}前重新支付尾款，否则定金10.00元不退`,
    );
    const pieces = left(kind);
    await cancel();
    expect(await latest()).toMatchObject({ status_num: 3, order_id: 0 });
    // The piece stays reserved for the pre-order, so cancelling the order puts nothing back on the
    // shelf.
    expect(left(kind)).toBe(pieces);
    expect(me.heard().at(-1)).toMatch(`的尾款订单已取消，定金为您保留，请在${last}前付清，过期定金不退。`);
  },
);

test.each([
  ['after the deadline', 0, true],
  ['half a day before it', -0.5, false],
])(
  'a buyer who asks in time to call the rest off, and gets the answer %s, has one more day to order it again, once',
  async (_, days, ordersAgain) => {
    const { detail, kind, payment } = await order('防滑短靴');
    await me.pay(payment);
    const last = detail.advanceGoods.pay_limit!;
    // Gives back the warning shown before the request, because it depends on the order still being
    // open. The request itself isn't answered yet when this returns.
    const orderAndCallOff = async () => {
      const due = await me.order(await restForm(kind, 1), {}, 'advance');
      await me.askMall(payOnDelivery, { id: due });
      const loses = advance.orders!.cancelWarning!(await me.detail());
      await me.askMall(requestCancel, { id: me.last(), ...unwanted });
      return loses;
    };
    sleepUntilEnd(detail, last + days - 0.01);
    await orderAndCallOff();
    // officeWorks isn't called: the request is answered as the clock moves on. The extra day runs
    // from that answer, not from the old deadline.
    sleepUntilEnd(detail, last + days);
    const until = minuteText(timeChange(Date.now() + DAY));
    expect(me.heard().at(-1)).toMatch(`定金为您保留，请在${until}前付清，过期定金不退。`);
    expect(await latest()).toMatchObject({ status_num: 3, order_id: 0, rest_time: DAY / 1000 });

    // In both cases the old deadline is now over. With an answer half a day before it, the new one
    // is last + 0.5, so the pre-order must still be open at last + 0.1.
    sleepUntilEnd(detail, last + 0.1);
    expect(await latest()).toMatchObject({ status_num: 3 });
    const pieces = left(kind);
    // Cancelling a second time brings no further day: the warning names the same moment as the
    // notice did.
    if (ordersAgain)
      expect(await orderAndCallOff()).toBe(`取消后请在${until}前重新支付尾款，否则定金10.00元不退`);
    sleepUntilEnd(detail, last + days + 1);
    expect([(await latest()).status_num, left(kind)]).toEqual([9, pieces + 1]);
    expect(me.heard().at(-1)).toMatch(/定金10.00元不退/);
  },
);

test('if the buyer refuses the parcel after the deadline, the rest can be ordered again for a day, once', async () => {
  const { detail, kind, payment } = await order('防滑短靴');
  await me.pay(payment);
  await me.ask('/local/office', { phone: me.phone });
  const last = detail.advanceGoods.pay_limit!;
  const pieces = left(kind);
  // Orders with cash on delivery, asks to cancel a tenth of a day later, is refused, and leaves
  // the parcel at the door `days` after the round's last day for the rest. The request that the
  // shop turned down must not count when the order finally closes.
  const refuseAtDoor = async (days: number) => {
    await me.askMall(payOnDelivery, {
      id: await me.order(await restForm(kind, 1, { send_type: 'express' }), {}, 'advance'),
    });
    // The buyer asks to call the order off, but the shop sends it.
    sleep(DAY / 10);
    await me.askMall(requestCancel, { id: me.last(), ...unwanted });
    endCancellation(me.last(), '已经装车');
    sendLines(me.last(), [linesOf(me.last())[0]!.id], {});
    sleepUntilEnd(detail, last + days);
    closeByShop(me.last(), '没人在家');
  };
  // 0.05 day before the deadline, so the order is in time, but the request to cancel comes 0.05
  // day after it.
  sleepUntilEnd(detail, last - 0.05);
  await refuseAtDoor(2);
  const until = minuteText(timeChange(Date.now() + DAY));
  expect(me.heard().at(-1)).toMatch(`定金为您保留，请在${until}前付清，过期定金不退。`);
  expect(await latest()).toMatchObject({ status_num: 3, order_id: 0, rest_time: DAY / 1000 });

  // The new order is made within the extra day, which ends at last + 3. This parcel comes back at
  // last + 4, and as the day is given once, the deposit is lost.
  await refuseAtDoor(4);
  expect([(await latest()).status_num, left(kind)]).toEqual([9, pieces + 1]);
  expect(me.heard().at(-1)).toMatch(/定金10.00元不退/);
  // The notice has the present time: with the date of the deadline it would stand below notices already read.
  const newest = 'SELECT at FROM notices WHERE account = ? ORDER BY id DESC';
  expect(row(newest, me.id)).toEqual({ at: timeChange(Date.now()) });
});

test('members pay the rest that the page has shown, and no discount takes the price below the deposit', async () => {
  await order('羊羔绒短外套', 2);
  // Two pieces at the normal price: 2 × (239.00 - 50.00) = 378.00. This pre-order stays unpaid and
  // only serves as a comparison with the member's price.
  expect((await latest()).tail_money).toBe('378.00');
  raiseLevel(me.id, 2);
  const { detail, kind, payment } = await order('羊羔绒短外套', 2);
  await me.pay(payment);
  // 95 % of 239.00, less 50.00, twice.
  expect(paymentsOf(detail, detail.attr[0]!, 2).rest).toBe('354.10');
  sleepUntilEnd(detail);
  expect((await latest()).tail_money).toBe('354.10');
  expect((await me.preview(await restForm(kind, 2), {}, 'advance')).total_price).toBe('354.10');

  mallPoints.change(me.id, 1_000_000, '新会员注册赠送');
  const list = await restForm(kind, 2, { use_integral: 1 });
  const { mch_list, total_price } = await me.preview(list, {}, 'advance');
  // The points cover the whole rest. An order over 0.00 still has to be paid, as that is what
  // completes the pre-order.
  expect([total_price, mch_list[0]!.integral?.price]).toEqual(['0.00', '354.10']);
  await me.pay(await me.order(list, {}, 'advance'));
  expect(await latest()).toMatchObject({ status_num: 4, tail_money: '0.00' });

  // In cents: a deposit of 100.00 that takes 230.00 off. The member's price is 227.05, so the rest
  // would be -2.95 and has to stop at 0.00.
  run('UPDATE mall_advance_kinds SET deposit = 10000, swell = 23000 WHERE attr = ?', kind.id);
  const next = await order('羊羔绒短外套');
  await me.pay(next.payment);
  expect(paymentsOf(next.detail, next.detail.attr[0]!).rest).toBe('0.00');
  sleepUntilEnd(next.detail);
  await me.pay(await me.order(await restForm(kind, 1), {}, 'advance'));
  expect(await latest()).toMatchObject({ status_num: 4, deposit: '100.00', tail_money: '0.00' });
});

test('a form that is sent several times creates one order', async () => {
  const { detail, kind } = await openPage('防滑短靴');
  // The repeated forms carry the same key, by which they are known as one order. The buyer's id in
  // it keeps the key unique among buyers.
  const asked = form(kind, detail, 1, { key: `deposit ${me.id}` });
  const told = await often(() => me.askMall(orderInAdvance, asked));
  expect(new Set(told.map(({ token }) => token)).size).toBe(1);
  expect([(await all()).length, left(kind)]).toEqual([1, 4]);
  await me.pay((await me.askMall(depositPayment, told[0])).id);
  sleepUntilEnd(detail);
  // Built once and sent several times: only one of the requests may use up the pre-order.
  const list = await restForm(kind, 1);
  await often(() => me.submit(list, {}, 'advance'));
  expect(me.orders()).toHaveLength(1);
  const again = (await me.askMall(payOneOrder, { id: me.last() })).id;
  const before = mallMoney.balance(me.id);
  await often(() => me.pay(again));
  // Read after the deposit was paid, so the difference is the rest alone, 168.00 - 30.00, taken
  // once.
  expect(before - mallMoney.balance(me.id)).toBe(138_00);
});

test('invalid orders are refused with a reason, and change nothing', async () => {
  const [boots, bear] = [await openPage('防滑短靴'), await openPage('抱抱熊')];
  const over = await openPage('双耳搪瓷汤锅');
  const before = me.has();
  // Each entry spoils one field of a valid form for the boots, such as 6 pieces with 5 in stock,
  // or the kind or round of the bear. The last one replaces all the fields with those of goods
  // whose round is over.
  const wrong: [reason: string, asked: object][] = [
    ...[0, -1, 1.5, 'x', 1e9].map((num): [string, object] => ['商品数量有误', { goods_num: String(num) }]),
    ['库存不足', { goods_num: '6' }],
    ['请先选规格', { goods_attr_id: 0 }],
    ['请先选规格', { goods_attr_id: bear.kind.id }],
    ['商品不存在', { advance_goods_id: bear.detail.advanceGoods.id }],
    ['商品不存在', { advance_goods_id: 0 }],
    ['预售已结束', form(over.kind, over.detail, 1)],
  ];
  for (const [reason, asked] of wrong)
    expect(await me.askMall(orderInAdvance, form(boots.kind, boots.detail, 1, asked))).toBe(reason);
  expect([me.has(), left(boots.kind), await all()]).toEqual([before, 5, []]);

  const { payment, kind, detail } = await order('防滑短靴', 2);
  const { id } = await latest();
  const stranger = await newBuyer();
  // The form names the first buyer's pre-order. Sent by that buyer it tests the timing, and sent
  // by the stranger it tests who owns the pre-order.
  const strangersForm = (more = {}) => [stranger.shop(kind, 2, { ...pickup, advance_order_id: id, ...more })];
  // Checks after each refusal that no order was left behind, then hands on the reason.
  const refused = async (list: ReturnType<typeof strangersForm>, who = me) => {
    const told = await who.submit(list, {}, 'advance');
    expect(who.orders()).toEqual([]);
    return told;
  };
  // Someone else's pre-order gets the same answer as one that doesn't exist, so ids tell a
  // stranger nothing.
  expect(await stranger.askMall(payDeposit, { id })).toBe('预售订单不存在');
  expect(await refused(strangersForm())).toBe('请先支付定金');
  await me.pay(payment);
  expect(await me.askMall(payDeposit, { id })).toBe('定金已支付');
  expect(await refused(strangersForm())).toBe('还没到支付尾款的时间');
  sleepUntilEnd(detail);
  expect(await refused(strangersForm(), stranger)).toBe('预售订单不存在');
  expect(await refused(strangersForm({ advance_order_id: 0 }))).toBe('预售订单不存在');
  // The rest has to match the pre-order in number, kind and goods. Each of the three lines breaks
  // one of them.
  expect(await refused(await restForm(kind, 1))).toBe('商品和预售订单不一致');
  expect(await refused(await restForm(boots.kinds[1]!, 2))).toBe('商品和预售订单不一致');
  expect(await refused(await restForm(bear.kind, 2))).toBe('商品和预售订单不一致');
  const twice = await restForm(kind, 2);
  // Each line is right by itself, but together they ask for 4 pieces, so checking the lines one by
  // one wouldn't be enough.
  twice[0]!.goods_list.push(...twice[0]!.goods_list);
  expect(await refused(twice)).toBe('商品和预售订单不一致');
});
