/*
 * Registers made-up sales and lets simulated buyers order with them, to check what the mall does
 * with the answers of a sale: prices, limits, stock, deliveries, payment and refunds. A test
 * usually defines the few hooks it needs through `begin`, orders through `me`, moves the clock
 * with `officeWorks` or `sleep`, and then compares the order, the stock and what the buyer has
 * with the state before. The tests share one database and the list `finished`, while the shelves
 * and the buyer are renewed before each test. So a test that changes the settings of the shared
 * goods has to put them back, and looks for its own order's id in `finished`.
 */
import * as v from 'valibot';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './plugins/weeklyBuy';
import { findGoods, goodsToPick, shownGoods } from './goods/goods';
import { reservedStock, takePieces, returnToStock } from './goods/stock';
import { storesNear } from './goods/store';
import { sell } from './orders/checkout';
import { deliveriesOf } from './deliveries';
import { startOrder } from './orders/orderPayment';
import { findOrder, linesOf, type OrderRow } from './orderRecords';
import {
  acceptCancellation,
  changePrice,
  closeOrder,
  dropOrder,
  finishOrder,
  refundPieces,
  handOver,
} from './orders/orderSteps';
import { onOrder } from './orderEvents';
import { join } from './plugins';
import { ALL_DISCOUNTS, type Sale } from './sale';
import { officeWorks, sleep } from '../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  ours,
  stock,
  unwanted,
  type MallBuyer,
} from '../../tests/mallBuyer';
import { openDatabase, rows, run } from '../base/database';
import { newPayment, paymentOf, completePayment } from '../base/payments';
import { alipayOrder } from '../base/provider';
import { settings } from '../base/settings';
import { dayIn } from '../base/days';
import { pickupStores } from '@/resources/mall/orders/checkout';
import { cancelOrder, confirmOrder, payOneOrder, pickupCode } from '@/resources/mall/orders/order';
import { confirmPeriod } from '@/resources/mall/plugins/weeklyBuy';
import { applyForRefund, requestCancel, withdrawCancelRequest } from '@/resources/mall/orders/refund';
import { splitByCost } from '@/resources/base/shares';
import { DAY } from '@/resources/base/time';

/** Registers a made-up sale, to test what the mall offers to all sales. */
function begin(
  sign: string,
  how: Omit<Sale, 'sign' | 'allowedDiscounts'> & Partial<Pick<Sale, 'allowedDiscounts'>>,
) {
  // `how` is spread last, so that a sale's own `allowedDiscounts` replaces the default, as 'seats'
  // needs.
  join({ sale: { sign, allowedDiscounts: ALL_DISCOUNTS, ...how } });
  sell(sign);
}

let me: MallBuyer;
/**
 * Ids in the order in which the orders were finished. The list isn't emptied between tests and
 * keeps duplicates, by which the last test sees whether an order was finished twice.
 */
const finished: number[] = [];
// The listener is added once for the whole run: added before each test, it would record an order
// several times and break the count in the last test.
beforeAll(() => {
  openDatabase();
  onOrder('finished', ({ id }) => void finished.push(id));
});
// What is still due from an earlier test is deleted first, or it could act on old orders when this
// test moves the clock. The new buyer has no orders yet, so limits and totals start from nothing.
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

/**
 * `last` and `line` read the database at each call, so they show the state after the latest step.
 * `line` takes the first line, which is enough for orders of one kind of goods.
 */
const last = () => findOrder(me.last())!;
const line = () => linesOf(me.last())[0]!;
/**
 * One entry for each refund of a payment: an empty list means that nothing was paid back, and a
 * second refund would show as a second entry.
 */
const backOf = (payment: number) =>
  rows<{ cents: number }>('SELECT cents FROM refunds WHERE payment = ?', payment).map(({ cents }) => cents);

// The stock goes from 3 to 2 by `takePieces`, before there is an order, and has to stay at 2
// through ordering, closing and paying.
test('an order uses up a prize, whose piece was taken from the stock before', async () => {
  let prizes = 1;
  takePieces(ours.id, 1);
  begin('prize', {
    stock: reservedStock,
    // Asked again for each order: once `reserve` has brought `prizes` to 0, the second order is
    // refused with this text.
    whyNot: () => (prizes ? undefined : '奖品已使用'),
    offer: (wanted) => wanted.map(() => ({ cents: 0 })),
    delivery: () => ({ freight: 0 }),
    // `reserve` and `release` must undo each other: ordering takes `prizes` from 1 to 0, and
    // closing the unpaid order brings it back to 1, so that the prize can be ordered again.
    reserve: () => void prizes--,
    release: () => void prizes++,
  });
  const order = () => me.order([me.shop(ours, 1)], {}, 'prize');
  const payment = await order();
  expect([prizes, left(ours)]).toEqual([0, 2]);
  expect(await me.submit([me.shop(ours, 1)], {}, 'prize')).toBe('奖品已使用');
  closeOrder(me.last());
  expect([prizes, left(ours)]).toEqual([1, 2]);
  // The payment outlives its order, so paying has to check the order: this one is closed, and its
  // prize is free for the next.
  expect(await me.pay(payment)).toBe('订单已关闭');
  await me.pay(await order());
  expect(last()).toMatchObject({ status: 1, is_pay: 1, total: 0 });
  returnToStock(ours.id, 1);
  expect(left(ours)).toBe(3);
});

test('a group starts with its last payment; a late buyer pays nothing, and a group that never starts is refunded', async () => {
  const seats = 2;
  // Paid orders with a cancellation under way or completed don't take a seat. The hooks below
  // count anew each time, so the dropped order of the first round doesn't fill the second group.
  const paid = () =>
    rows<OrderRow>(`SELECT * FROM mall_orders WHERE sign = 'seats' AND is_pay = 1 AND cancel_status = 0`);
  begin('seats', {
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, atDoor: false },
    offer: (wanted) => wanted.map(({ num }) => ({ cents: 20_00 * num })),
    whyNotPay: () => (paid().length < seats ? undefined : '该团已满'),
    // Relies on the new order being marked as paid before this is called. With two seats, the
    // first payment counts 1 and waits; the second counts 2 and starts both orders, its own
    // included.
    paid() {
      if (paid().length < seats) return 'waits';
      paid().forEach(({ id }) => startOrder(id));
    },
  });
  const friend = await newBuyer();
  const before = me.has();
  const list = (who: MallBuyer) => [who.shop(ours, 1, { use_integral: 1 })];
  const mine = await me.order(list(me), {}, 'seats');
  // This way to pay is missing because the sale sets `atDoor` to false.
  expect(paymentOf(mine)!.roads).not.toContain('huodao');
  await me.pay(mine);
  expect(last()).toMatchObject({ status: 0, waits: 1, is_pay: 1 });
  officeWorks(2);
  for (const call of [requestCancel, cancelOrder, confirmOrder])
    expect(await me.askMall(call, { id: me.last(), ...unwanted })).toEqual(expect.any(String));

  // The group's time is over without a second buyer.
  await often(async () => dropOrder(me.last()));
  // Money, points and stock are as before the order, although points were used for it; a refund
  // made twice would break the equality. The dropped order still counts among the buyer's orders.
  expect(me.has()).toEqual({ ...before, orders: 1 });

  // The friend orders while there is a seat but pays after the third buyer has taken it. So
  // `whyNotPay` has to refuse at the time of payment, before any money is taken.
  await me.pay(await me.order(list(me), {}, 'seats'));
  const late = await friend.order(list(friend), {}, 'seats');
  const third = await newBuyer();
  await third.pay(await third.order(list(third), {}, 'seats'));
  expect(last()).toMatchObject({ status: 1, waits: 0 });
  const purse = friend.has().money;
  expect(await friend.pay(late)).toBe('该团已满');
  expect(friend.has().money).toBe(purse);
});

test('a deposit paid before the order is part of its money, and is refunded the way it was paid', async () => {
  // Paid by Alipay and not from the buyer's balance, so the two parts of the later refund can be
  // told apart: one shows in `me.has()`, the other in `backOf`.
  const deposit = newPayment({ account: me.id, kind: 'deposit', title: '定金', amount: 20_00 });
  alipayOrder(deposit);
  completePayment(deposit, 'alipay');
  begin('rest', {
    // For two pieces at 33.33 this gives (3333 - 2000) * 2 = 2666 cents. The deposit of 2000 is
    // part of these, which leaves 666 to pay.
    offer: (wanted) => wanted.map(({ usual, num }) => ({ cents: (usual - 20_00) * num })),
    prepaid: () => [{ payment: deposit.id, cents: 20_00 }],
  });
  const before = me.has();
  const list = [me.shop(ours, 2, { send_type: 'offline' })];
  // Twice 33.33, with deposits of 10 that each count for 30.
  expect((await me.preview(list, {}, 'rest')).total_price).toBe('6.66');
  await me.order(list, {}, 'rest');
  closeOrder(me.last());
  // Closing an unpaid order leaves the deposit alone, so the next order can use it again.
  expect(backOf(deposit.id)).toEqual([]);
  await me.pay(await me.order(list, {}, 'rest'));
  expect(last()).toMatchObject({ total: 26_66, is_pay: 1 });
  expect(me.has().money).toBe(before.money - 6_66);
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  await often(async () => acceptCancellation(me.last()));
  // The 6.66 are back in the balance, and the deposit was refunded once, in full. The closed order
  // and the cancelled one both count in `orders`.
  expect([me.has(), backOf(deposit.id)]).toEqual([{ ...before, orders: 2 }, [20_00]]);
});

test('pieces of a present are refunded one by one, and add up to exactly what was paid', async () => {
  begin('present', {
    // With 'stays' the paid order has status 1 but isn't sent, even after the office has worked,
    // until `startOrder` is called.
    paid: () => 'stays',
    without: ['callOff', 'returns', 'reviews'],
    finishesItself: true,
    delivery: () => ({ ways: [], freight: 0, asks: false }),
  });
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 3, { use_integral: 1 })], {}, 'present'));
  expect(last()).toMatchObject({ status: 1, is_pay: 1, is_send: 0, address: '' });
  officeWorks(2);
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe('该订单无法申请退款');
  const paid = before.money - me.has().money;
  refundPieces(line(), 1);
  expect(left(ours)).toBe(1);
  const kept = before.money - me.has().money;
  // A third of the amount needn't be a whole number of cents, so after one of three pieces the
  // rest may be off by less than a cent. The last refund makes up for the rounding, as the
  // comparison with `before` shows.
  expect(Math.abs(kept - (paid * 2) / 3)).toBeLessThan(1);
  refundPieces(line(), 2);
  expect(me.has()).toEqual({ ...before, orders: 1 });
  // Refunding the last pieces closes the order, so a further refund throws and the order doesn't
  // count as finished.
  expect(last().cancel_status).toBe(1);
  expect(() => refundPieces(line(), 1)).toThrow('该订单无法退款');
  expect(finished).not.toContain(me.last());

  // The sale itself finishes the order for the pieces that were kept.
  await me.pay(await me.order([me.shop(ours, 3)], {}, 'present'));
  refundPieces(line(), 1);
  startOrder(me.last());
  // Twice the after-sales period passes without effect because of `finishesItself`; the order is
  // finished by the explicit call below.
  sleep(2 * settings.afterSales);
  expect(finished).not.toContain(me.last());
  finishOrder(me.last());
  expect(finished).toContain(me.last());
});

test('refunded pieces take their rewards back once; prizes bring none', async () => {
  // Has to run before the payment: the listener for 'paid' reads `award` then and writes the gifts
  // for the line's pieces into the order line, from which refunds take them back.
  const award = (brings: object) =>
    run('UPDATE mall_goods SET award = ? WHERE id = ?', JSON.stringify(brings), ours.goods);
  award({ integral: 10, balance: 1_00 });
  begin('shared', { paid: () => 'stays', delivery: () => ({ freight: 0 }) });
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 3)], {}, 'shared'));
  // Three pieces bring 3 * 10 points and 3 * 1.00, so the balance falls by 99.99 - 3.00 = 96.99.
  expect(me.has()).toMatchObject({ points: before.points + 30, money: before.money - 96_99 });
  refundPieces(line(), 1);
  // Two of three pieces are left, at 33.33 each; the gifts to be taken back aren't deducted from
  // the amount shown.
  expect((await me.detail()).refund_price_text).toBe('66.66');
  dropOrder(me.last());
  expect(me.has()).toEqual({ ...before, orders: 1 });
  expect(() => refundPieces(line(), 1)).toThrow('该订单无法退款');

  begin('won', { offer: (wanted) => wanted.map(() => ({ cents: 0 })), delivery: () => ({ freight: 0 }) });
  await me.pay(await me.order([me.shop(ours, 1)], {}, 'won'));
  // One piece and one order more than before, but the same points and money, although the goods
  // still have their award.
  expect(me.has()).toEqual({ ...before, ours: 2, orders: 2 });
  // An empty award counts as 0 points, 0 cents and no coupons. Later tests buy the same goods and
  // compare the exact money.
  award({});
});

test('an order whose cancellation is withdrawn while it waits is sent once it starts', async () => {
  begin('captain', { paid: () => 'stays', orderFields: () => ({ status_text: '待成团' }) });
  await me.pay(await me.order([me.shop(ours, 1)], {}, 'captain'));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  await me.askMall(withdrawCancelRequest, { id: me.last() });
  // Withdrawing the cancellation mustn't schedule the dispatch while the order waits for its
  // start. The query needs no order id, as `due` is emptied before each test.
  expect(rows(`SELECT 1 FROM due WHERE kind = 'mall order leaves'`)).toEqual([]);
  expect((await me.detail()).status_text).toBe('待成团');
  startOrder(me.last());
  officeWorks();
  expect(last().is_send).toBe(1);
  await me.pay(await me.order([me.shop(ours, 1, { send_type: 'offline' })], {}, 'captain'));
  expect(await me.askMall(pickupCode, { id: me.last() })).toBe('商品还没有备好，暂时不能提货');
});

test('each refunded piece takes back its own part of the rewards, and nothing is refunded twice', async () => {
  begin('kept', { paid: () => 'stays' });
  const basket = stock('年货礼篮', 100_01);
  // Money and points are added up, a point being worth a cent: if points to be taken back are
  // already spent, `takeBack` reports the lack in cents, so the sum is what has to match.
  const wealth = () => me.has().money + me.has().points;
  const before = wealth();
  const buy = async () =>
    me.pay(await me.order([me.shop(basket, 3, { send_type: 'offline' })], {}, 'kept')) as Promise<unknown>;
  await buy();
  refundPieces(line(), 1);
  dropOrder(me.last());
  expect([wealth(), left(basket)]).toEqual([before, 3]);
  expect(() => refundPieces(line(), 1)).toThrow('该订单无法退款');

  // With the last pieces, the freight and the coupon are returned, too.
  const had = me.has();
  await me.pay(await me.order([me.shop(ours, 3, { user_coupon_id: me.coupon })], {}, 'kept'));
  // One piece, then the other two, which makes up the three ordered.
  for (const num of [1, 2]) refundPieces(line(), num);
  expect(me.has()).toEqual({ ...had, orders: had.orders + 1 });

  await buy();
  startOrder(me.last());
  handOver(me.last());
  // Asks for the full price of three baskets, 3 * 100.01.
  const form = { ...unwanted, type: 1, goods_status: '', refund_price: '300.03' } as const;
  await me.askMall(applyForRefund, { ...form, id: line().id });
  expect(() => refundPieces(line(), 1)).toThrow('该商品已申请过售后');
  officeWorks(2);
  // The application blocks refunds of single pieces for two reasons in turn: above because it
  // hasn't ended, here because its money was refunded. Otherwise the same pieces could be paid for
  // twice.
  expect(() => refundPieces(line(), 1)).toThrow('该商品已申请过售后');
  expect([wealth(), left(basket)]).toEqual([before, 3]);
});

test('prices with points, for a set of three, and for all pieces together are the same on all pages', async () => {
  begin('inPoints', {
    // An offer is for the whole line, so cents and points grow with `num`; the pages below show
    // the price of one piece.
    offer: (wanted) => wanted.map(({ num }) => ({ cents: 5_00 * num, integral: 100 * num })),
  });
  const goods = findGoods('id = ?', ours.goods);
  expect(shownGoods(goods, undefined, 'inPoints')).toMatchObject([{ price: '5.00', integral: 100 }]);
  expect(goodsToPick(goods[0]!, undefined, { sign: 'inPoints' }).attr).toMatchObject([
    { price: '5.00', integral: 100 },
  ]);
  const before = me.has();
  await me.pay(await me.order([me.shop(ours, 2, { send_type: 'offline' })], {}, 'inPoints'));
  expect(me.has()).toMatchObject({ points: before.points - 200, money: before.money - 10_00 });

  begin('scarce', { offer: (wanted) => wanted.map(({ num }) => ({ cents: 5_00 * num, left: 2 })) });
  fillShelves();
  // The same goods stand in two entries, of 1 and 2 pieces. Each would fit into the 2 that the
  // sale has left, but together they are 3, so the check has to add them up.
  const twice = me.shop(ours, 1);
  twice.goods_list.push(...me.shop(ours, 2).goods_list);
  expect(await me.submit([twice], {}, 'scarce')).toMatch(/库存不足$/);

  // The price of a set is shared out among its pieces, so that a single one can be refunded.
  begin('anyThree', {
    offer(wanted) {
      // Splits the price of the set in proportion to the usual cost of each line. The shares add
      // up to exactly 4900 cents, which rounding each line by itself wouldn't ensure.
      const each = splitByCost(
        49_00,
        wanted.map(({ usual, num }) => usual * num),
      );
      return each.map((cents) => ({ cents }));
    },
  });
  fillShelves();
  const [mug] = findGoods(`instr(name, '粗陶茶壶') = 1`);
  const kind = { id: goodsToPick(mug!).attr[0]!.id, goods: mug!.id, mch: 0 };
  const entry = me.shop(ours, 2, { send_type: 'offline' });
  entry.goods_list.push(...me.shop(kind, 1).goods_list);
  expect((await me.preview([entry], {}, 'anyThree')).total_price).toBe('49.00');
  await me.pay(await me.order([entry], {}, 'anyThree'));
  expect(linesOf(me.last()).reduce((sum, { paid }) => sum + paid, 0)).toBe(49_00);

  begin('inQuantity', {
    offer(wanted) {
      const pieces = wanted.reduce((sum, { num }) => sum + num, 0);
      // The discount starts at three pieces: 9999 * 0.9 = 8999.1, rounded to 8999 cents for the
      // line. A single piece is then 29.997, shown as 30.00 in the cart, while the total stays
      // 89.99 and not 90.00.
      const share = pieces < 3 ? 1 : 0.9;
      return wanted.map(({ usual, num }) => ({ cents: Math.round(usual * num * share), least: 2 }));
    },
  });
  fillShelves();
  const inCart = run(
    `INSERT INTO mall_cart (account, attr, num, sign) VALUES (?, ?, 3, 'inQuantity')`,
    me.id,
    ours.id,
  ).id;
  expect((await me.cart())[0]!.goods_list).toMatchObject([{ price: '30.00', num: 3, min_number: 2 }]);
  expect(await me.submit([me.shop(ours, 1)], {}, 'inQuantity')).toMatch(/2只起售$/);
  const all = me.shop(ours, 3, { send_type: 'offline' });
  // The preview below names no sale: the discount comes from the cart's row, whose `sign` is
  // 'inQuantity'.
  Object.assign(all.goods_list[0]!, { cart_id: inCart });
  expect((await me.preview([all])).total_price).toBe('89.99');
});

test('the limit for a user counts over all sales, except those with a limit of their own', async () => {
  begin('dear', { offer: (wanted) => wanted.map(({ num }) => ({ cents: 50_00 * num })) });
  // As this sale replaces 'most', `boughtBy` counts its pieces as 0 towards the general limit.
  begin('oneEach', {
    replaces: ['most'],
    offer: (wanted) => wanted.map(({ num }) => ({ cents: 5_00 * num, limit: { most: 1, rest: 1 } })),
  });
  run('UPDATE mall_goods SET most = 2 WHERE id = ?', ours.goods);
  // More than the shelves usually hold, so that the limit and not the stock is what refuses an
  // order.
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
  const buy = (num: number, sale = '') => me.submit([me.shop(ours, num)], {}, sale);
  await buy(1, 'oneEach');
  await buy(1, 'dear');
  // The piece from 'dear' counts, that from 'oneEach' doesn't: 1 + 2 exceeds the limit of 2 with
  // or without a sale. One more piece is accepted and reaches 2, after which 'dear' is refused as
  // well. Unpaid orders count, too.
  for (const sale of ['', 'dear']) expect(await buy(2, sale)).toMatch('每人限购2');
  await buy(1);
  expect(await buy(1, 'dear')).toMatch('每人限购2');
  expect(me.orders()).toHaveLength(3);
  // Later tests order three of these goods at once, which a limit of 2 would refuse.
  run('UPDATE mall_goods SET most = 0 WHERE id = ?', ours.goods);
});

test('an order with three deliveries is sent day by day and received one by one', async () => {
  begin('byWeek', {
    own: v.object({ first: v.pipe(v.number(), v.minValue(1)) }),
    offer: (wanted) => wanted.map(({ usual, num }) => ({ cents: usual * num * 3 })),
    // With `first` at 2, the deliveries are due in 2, 9 and 16 days. The buyer's entry is stored
    // in `own` of the order line, and the schema above refuses an order without it.
    days: ({ lines }) => [0, 7, 14].map((days) => dayIn(days + Number(lines[0]!.own.first))),
  });
  const entry = me.shop(ours, 1);
  expect(await me.submit([entry], {}, 'byWeek')).toBe('填写的内容有误');
  Object.assign(entry.goods_list[0]!, { first: 2 });
  await me.pay(await me.order([entry], {}, 'byWeek'));
  expect(JSON.parse(line().own)).toEqual({ first: 2 });
  const stands = () => deliveriesOf(me.last()).map(({ is_send, is_confirm }) => [is_send, is_confirm]);
  officeWorks(3);
  expect(stands()).toEqual([
    [0, 0],
    [0, 0],
    [0, 0],
  ]);
  // `week_number` starts at 1, while the list from `stands` starts at 0.
  const receive = (week_number: number) =>
    me.askMall(confirmPeriod, { order_id: me.last(), week_number }) as Promise<unknown>;
  expect(await receive(1)).toBe('该期商品还未发货，无法确认收货');
  sleep(2 * DAY);
  expect(await receive(1)).toBe('');
  expect(stands()[0]).toEqual([1, 1]);
  sleep(7 * DAY);
  sleep(7 * DAY);
  expect(await receive(2)).toBe('');
  // The third delivery has left, so the order counts as sent, but it is received only when its
  // last delivery is.
  expect(last()).toMatchObject({ is_send: 1, is_confirm: 0 });
  await often(() => receive(3));
  expect(last()).toMatchObject({ is_send: 1, is_confirm: 1 });
  expect(stands()).toEqual([
    [1, 1],
    [1, 1],
    [1, 1],
  ]);
});

test('a reservation is used at its own stores, and the freight can depend on the buyer', async () => {
  const [near, far] = storesNear(undefined, 0);
  begin('visit', { delivery: () => ({ ways: ['offline'], stores: [far!.id] }) });
  const at = (store_id: number) => [me.shop(ours, 1, { store_id })];
  // With `store_id` 0 the buyer has chosen no store: the preview picks the one that the sale
  // allows, and `store_ids` restricts the list of stores in the same way.
  const { store, store_ids } = (await me.preview(at(0), {}, 'visit')).mch_list[0]!;
  const { list } = await me.askMall(pickupStores, { goods_id: ours.goods, store_ids });
  expect([store, ...list]).toMatchObject([{ id: far!.id }, { id: far!.id }]);
  expect(await me.submit(at(near!.id), {}, 'visit')).toBe('请选择自提门店');
  expect((await me.submit(at(far!.id), {}, 'visit')).token).toBeTruthy();

  const freight = async (who: MallBuyer, sale = '', send_type = '') =>
    (await who.preview([who.shop(ours, 1, { send_type })], {}, sale)).mch_list[0]!.express_price;
  // The sale gets the usual freight as a function of the goods' price: 8.00 becomes 16.00. Picking
  // the goods up stays free, whatever the sale answers.
  begin('twice', { delivery: () => ({ freight: (usual) => 2 * usual(33_33) }) });
  expect([await freight(me, 'twice'), await freight(me, 'twice', 'offline')]).toEqual(['16.00', '0.00']);
  join({ freeDelivery: ({ id }) => (id === me.id ? '今天免运费' : undefined) });
  expect([await freight(me), await freight(await newBuyer())]).toEqual(['0.00', '8.00']);
});

test('the shop changes the price of an unpaid order, and refunds follow the new one', async () => {
  const before = me.has();
  const payment = await me.order([me.shop(ours, 3)]);
  changePrice(me.last(), { goods: 80_00, freight: 0 });
  // The payment was made for 99.99, so it can't settle an order that now costs 80.00; the buyer
  // needs a new one.
  expect(await me.pay(payment)).toBe('订单金额有变动，请重新付款');
  expect(await me.detail()).toMatchObject({ back_price: '19.99', total_pay_price: '80.00' });
  const again = (await me.askMall(payOneOrder, { id: me.last() })).id;
  await me.pay(again);
  expect(() => changePrice(me.last(), { goods: 1, freight: 0 })).toThrow('该订单已支付或已关闭，无法改价');
  officeWorks();
  const form = { ...unwanted, type: 3, goods_status: '已收到货', refund_price: '80.01' } as const;
  // One cent above the new price is refused, with the highest possible amount in the answer. The
  // old price of 99.99 no longer matters.
  expect(await me.askMall(applyForRefund, { ...form, id: line().id })).toMatch(/80\.00/);
  await me.askMall(applyForRefund, { ...form, id: line().id, refund_price: '80.00' });
  officeWorks(2);
  expect(me.has().money).toBe(before.money);
});

test('every paid order is finished once, even if the buyer or the shop does nothing', async () => {
  await me.pay(await me.order([me.shop(ours, 1)]));
  officeWorks();
  const sent = me.last();
  // Long enough for the order to be confirmed without the buyer, but not for its after-sales
  // period to end: `is_sale` is still 0.
  sleep(15 * settings.operatorDelay + settings.afterSales);
  expect(findOrder(sent)).toMatchObject({ is_confirm: 1, is_sale: 0 });
  // An approved return that is never sent doesn't keep the order open.
  const form = { ...unwanted, type: 1, goods_status: '', refund_price: '1.00' } as const;
  await me.askMall(applyForRefund, { ...form, id: linesOf(sent)[0]!.id });
  officeWorks();
  sleep(settings.afterSales - DAY);
  expect(finished).not.toContain(sent);
  // Together with the sleep before, this is one day more than the after-sales period. The order is
  // then finished by itself, and the explicit call below must not announce it again.
  sleep(2 * DAY);
  finishOrder(sent);
  expect(finished.filter((id) => id === sent)).toHaveLength(1);
});
