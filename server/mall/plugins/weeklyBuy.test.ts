/*
 * Tests goods that are paid for once and delivered in several periods, from checkout through
 * postponing, receipt, refund and cancelling. All tests share one database, opened once, while
 * `beforeEach` sets the clock back to the same Thursday, restocks the flowers and creates a new
 * buyer. A typical test buys four Saturday periods, moves the faked clock with `sleepUntil`, and
 * compares `statesOf` and `days` with what the deliveries should have become. The small helpers
 * act on the buyer's latest order, so a second purchase within a test redirects them.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './weeklyBuy';
import { openDatabase, row, rows, run } from '../../base/database';
import { runDueJobs } from '../../base/due';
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
import { approveRefund, completeRefund, refuseRefund } from '../orders/refund';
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
import { applyForRefund, requestCancel, refundable, type Refundable } from '@/resources/mall/orders/refund';

/**
 * Replaced before each test, so that money, orders and stock can be compared without traces of the
 * tests before.
 */
let me: MallBuyer;
let flowers: Kind;
let four: number;
/** Sets the time to noon of a Thursday. */
const setStartTime = () => vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00') });
beforeAll(() => {
  // The time has to be set before the database is opened, because the seeds place their past
  // orders relative to today. The last test relies on that: it expects a delivery day of 23
  // December, the day before the start.
  setStartTime();
  openDatabase();
});
afterAll(() => void vi.useRealTimers());
beforeEach(async () => {
  // Tests move the clock forward by weeks, so each one has to start from the same Thursday again.
  setStartTime();
  // The database outlives each test. Jobs that earlier orders left in this table would otherwise
  // run as soon as a test lets time pass.
  run('DELETE FROM due');
  fillShelves();
  flowers = stock('每周鲜花', 36_00);
  // With four periods, nine pieces are enough for one or two pieces in each period (4 or 8), but
  // not for three (12). One order of `buy` leaves 5.
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', flowers.id);
  // Other tests need this exact group: the same goods also have groups of 8 and 12 periods.
  four = row<{ id: number }>(
    'SELECT id FROM mall_weekly_groups WHERE goods = ? AND number = 4',
    flowers.goods,
  )!.id;
  // Fixes the price in the group at 29.90, below the 36.00 outside of the sale, so that the sums
  // in the tests don't depend on the discounts of the seeds.
  run('UPDATE mall_weekly_kinds SET price = 2990 WHERE in_group = ?', four);
  me = await newBuyer();
});

/** The order form for four periods, on Saturdays. */
const entry = (num: unknown = 1, more = {}, shop = {}) => {
  const one = me.shop(flowers, num, shop);
  // `more` comes last, so a test can replace the group or the day with an invalid one. The key 6
  // is Saturday.
  Object.assign(one.goods_list[0]!, { group_id: four, week_key: 6, ...more });
  return one;
};
/**
 * One piece in each period: the buyer pays 4 × 29.90 = 119.60 at once.
 */
const buy = async (shop = {}) => me.pay(await me.order([entry(1, {}, shop)], {}, 'weekly_buy'));
/** One letter for each delivery: s if it was sent, r if it was received; its `is_delay` if it was put off; else "-". */
const statesOf = (order = me.last()) =>
  deliveriesOf(order)
    .map(({ is_send, is_confirm, is_delay }) => is_delay || ['-', 's', 'r'][is_send + is_confirm])
    .join('');
/**
 * Counts the pieces of each order once, not once for each period: an order of `buy` adds 1,
 * although it takes 4 pieces from the stock.
 */
const sold = () =>
  row<{ sold: number }>('SELECT sold FROM mall_weekly_goods WHERE goods = ?', flowers.goods)!.sold;
/**
 * Drops the year: "2026-12-26" becomes "12-26". Postponed periods keep their place in the list,
 * with their old day.
 */
const days = () => deliveriesOf(me.last()).map(({ day }) => day.slice(5));
/**
 * Periods are numbered from 1, and postponed and added ones count too: after one delay, the added
 * period of a four-period order is number 5.
 */
const at = (week_number: number) => ({ order_id: me.last(), week_number });
/**
 * A refusal arrives as the text of its reason instead of an exception, which is why the result is
 * typed as unknown and tests compare it with a string.
 */
const postpone = (number: number, operate: 'delay' | 'cancel') =>
  me.askMall(delayPeriod, { ...at(number), operate }) as Promise<unknown>;
const receive = (number: number) => me.askMall(confirmPeriod, at(number)) as Promise<unknown>;
const look = (number: number): Promise<PeriodInFull> => me.askMall(periodDetail, at(number));
/** Lets time pass until 10:00 of a day. */
const sleepUntil = (day: string) => sleep(new Date(`${day}T10:00`).getTime() - Date.now());

test('a period can be put off, taken back and put off again, and all four periods are delivered', async () => {
  const { money } = me.has();
  await buy();
  expect(findOrder(me.last())).toMatchObject({ original: 4 * 29_90, freight: 0, total: 119_60 });
  expect(left(flowers)).toBe(5);
  expect(days()).toEqual(['12-26', '01-02', '01-09', '01-16']);
  // Two days before the first delivery day, work in the office must not send anything yet.
  officeWorks(3);
  expect(statesOf()).toBe('----');

  // Periods are sent at 09:00 of their day and `sleepUntil` stops at 10:00, so the delivery of
  // that day has already happened.
  sleepUntil('2026-12-26');
  expect(statesOf()).toBe('s---');
  expect(await look(1)).toMatchObject({ count: 4, is_send: 1, is_delay: 0, express: { send_type: 1 } });
  await often(() => postpone(2, 'delay'));
  // The delayed second period stays in the list as 1, and a fifth is added one week after the old
  // last day, 16 January.
  expect([statesOf(), days().at(-1)]).toEqual(['s1---', '01-23']);
  await often(() => postpone(2, 'cancel'));
  expect(statesOf()).toBe('s---');
  await postpone(2, 'delay');
  expect(await postpone(1, 'delay')).toBe('该期商品已发货，不能顺延');

  sleepUntil('2027-01-02');
  expect(statesOf()).toBe('s1---');
  // The stored state is still 1, as `statesOf` has just shown. The detail answers 2 once the delay
  // can't be taken back any more.
  expect(await look(2)).toMatchObject({ is_delay: 2 });
  expect(await postpone(2, 'cancel')).toBe('已过配送日，不能取消顺延');
  await often(() => receive(1));
  expect(statesOf()).toBe('r1---');

  sleepUntil('2027-01-09');
  sleepUntil('2027-01-16');
  // Sending the fourth period made the third count as received. The second was never sent, and the
  // fifth is still to come.
  expect(statesOf()).toBe('r1rs-');
  const weekly = weeklyOf(await me.detail())!;
  // The delay has raised `week_number` to 5, while `origin_week_number` keeps the 4 periods that
  // were paid. `send_time` is the day of the next delivery.
  expect(weekly).toMatchObject({ week_number: 5, origin_week_number: 4, send_time: '2027-01-23' });
  expect(weekly.express_list.map(({ is_delay }) => is_delay)).toEqual([0, 2, 0, 0, 0]);
  sleepUntil('2027-01-23');
  // The order counts as sent only with its last period, and as received only when that one is
  // confirmed.
  expect(findOrder(me.last())).toMatchObject({ is_send: 1, is_confirm: 0 });
  await often(() => receive(5));
  expect(statesOf()).toBe('r1rrr');
  expect(findOrder(me.last())).toMatchObject({ is_confirm: 1 });
  // The added period costs neither money nor stock: 9 − 4 pieces are left, and only 119.60 was
  // paid.
  expect([left(flowers), me.has().money]).toEqual([5, money - 119_60]);
});

test('an order from before midnight that is paid after it is delivered on the days that the checkout has shown', async () => {
  // A first delivery is at least two days after the order. Counted from the payment on 25
  // December, Saturday the 26th would be too early and the plan would begin on 2 January, so the
  // days have to come from the time of the order.
  vi.setSystemTime(new Date('2026-12-24T23:58'));
  const shown = await me.preview([entry()], {}, 'weekly_buy');
  expect(JSON.stringify(shown)).toContain('12月26日起');
  const payment = await me.order([entry()], {}, 'weekly_buy');
  vi.setSystemTime(new Date('2026-12-25T00:02'));
  await me.pay(payment);
  expect(days()).toEqual(['12-26', '01-02', '01-09', '01-16']);
});

test('taking back one of two delays keeps the added period of the other', async () => {
  await buy();
  await postpone(4, 'delay');
  await postpone(2, 'delay');
  // Each delay adds a period of its own: four periods and two delays make six entries.
  expect(statesOf()).toBe('-1-1--');
  await postpone(2, 'cancel');
  expect(statesOf()).toBe('---1-');
  await postpone(1, 'delay');
  await postpone(4, 'cancel');
  // Period 1 was postponed and the delay of period 4 taken back, so one added period remains. Five
  // Saturdays from 26 December end on 23 January.
  expect([statesOf(), days().at(-1)]).toEqual(['1----', '01-23']);
});

test('a delay can’t be taken back after a later period was sent', async () => {
  await buy();
  await postpone(2, 'delay');
  // Sends periods 1, 3, 4 and 5, passing over the postponed second one. The clock stands still, so
  // the day of period 2 is still ahead, and the refusal below can only come from the later periods
  // that were sent.
  for (let more = 4; more; more--) sendNext(me.last());
  expect((await look(2)).is_delay).toBe(2);
  expect(await postpone(2, 'cancel')).toBe('后面的一期已发货，不能取消顺延');
  expect(statesOf()).toBe('r1rrs');
});

test('periods that were received too long ago can’t be refunded with the last one', async () => {
  const { money } = me.has();
  // Two pieces in each period.
  await me.pay(await me.order([entry(2)], {}, 'weekly_buy'));
  sleepUntil('2027-01-16');
  // Confirms just the last period. The first three already count as received, each since the next
  // one was sent.
  await receive(4);
  const [line] = linesOf(me.last());
  // The highest amount that the buyer may ask back for the line, as text in yuan.
  const most = async () => {
    const { detail } = await me.askMall(refundable, { id: line!.id });
    return (detail as Refundable).refund_price_text;
  };
  // The second period counts as received since the third was sent, a week ago.
  expect([statesOf(), await most()]).toEqual(['rrrr', '119.60']);
  const ask = (refund_price: string) =>
    me.askMall(applyForRefund, {
      id: line!.id,
      type: 1,
      goods_status: '',
      refund_price,
      ...unwanted,
    }) as Promise<unknown>;
  // One cent above the limit. Only periods 3 and 4 can still be returned: 2 periods × 2 pieces ×
  // 29.90 = 119.60.
  expect(await ask('119.61')).toBe('最多可退款119.60元');
  await ask('119.60');
  const { id } = row<{ id: number }>('SELECT id FROM mall_refunds WHERE line = ?', line!.id)!;
  approveRefund(id);
  run('UPDATE mall_refunds SET is_send = 1 WHERE id = ?', id);
  sleep(settings.afterSales);
  completeRefund(id);
  // The buyer paid 239.20 and got 119.60 back. The stock went from 9 to 1 and regained two pieces
  // for each of two periods: 1 + 4 = 5.
  expect([me.has().money, left(flowers)]).toEqual([money - 119_60, 5]);
});

test('the refundable amount doesn’t shrink while a first application is open', async () => {
  await me.pay(await me.order([entry(2)], {}, 'weekly_buy'));
  sleepUntil('2027-01-16');
  await receive(4);
  const id = linesOf(me.last())[0]!.id;
  const most = async () => ((await me.askMall(refundable, { id })).detail as Refundable).refund_price_text;
  const asked = { id, type: 1, goods_status: '', refund_price: '119.60', ...unwanted } as const;
  // The answer has the id of the refund, which the office needs to refuse it; `id` above is the
  // line of the order.
  const { id: refund } = await me.askMall(applyForRefund, asked);
  sleep(5 * DAY);
  refuseRefund(refund, '照片看不清');
  expect(await most()).toBe('119.60');
});

test('an order can be called off before the first period is sent, and not after it', async () => {
  // `orders` is set to 1 because a cancelled order stays in the buyer's count. Everything else has
  // to return to its old value.
  const before = { ...me.has(), orders: 1, flowers: left(flowers) };
  const soldBefore = sold();
  await buy();
  expect(sold()).toBe(soldBefore + 1);
  // The delay makes five entries of four paid periods. Cancelling must still return 4 pieces, not
  // 5, or the stock would end above 9.
  await postpone(1, 'delay');
  await often(() => me.askMall(requestCancel, { id: me.last(), ...unwanted }) as Promise<unknown>);
  // The request to cancel is still open at this point, and it already blocks further delays.
  // `officeWorks` settles it afterwards.
  expect(await postpone(2, 'delay')).toBe('该订单现在不能顺延');
  officeWorks();
  expect({ ...me.has(), flowers: left(flowers) }).toEqual(before);
  expect(sold()).toBe(soldBefore);
  // Two delivery days of the cancelled order have passed by then, and still nothing may be sent.
  sleepUntil('2027-01-09');
  expect(statesOf()).toBe('1----');
  expect(await receive(2)).toBe('该期商品还未发货，无法确认收货');

  // Ordered on Saturday, 9 January, so the first delivery is a week later, because that same day
  // is too early. On the 16th it has been sent, and cancelling is refused.
  await buy();
  sleepUntil('2027-01-16');
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe(
    '已开始按期送出。收到的有问题，请联系在线客服',
  );
});

test('if the server was off for a month, all periods were sent on their days, and received when the next one was sent', async () => {
  await buy();
  // A single jump over all four delivery days. The overdue work must be dated to the days on which
  // it was due, not to the time at which it finally ran.
  sleepUntil('2027-01-22');
  expect(statesOf()).toBe('rrrs');
  expect((await look(2)).express!.created_at).toBe('2027-01-02 09:00:00');
  expect((await look(2)).confirm_time).toBe('2027-01-09 09:00:00');
  sleep(settings.afterSales);
  // Nobody confirms the last period. The order completes by itself when the after-sales time has
  // passed.
  expect(findOrder(me.last())).toMatchObject({ is_confirm: 1 });
});

test('if people run the office, a period that they don’t send on its day is put off, and one is added', async () => {
  // A row in this table leaves the deliveries of this buyer to people, so nothing is sent
  // automatically.
  run('INSERT INTO mall_served VALUES (?)', me.id);
  await buy();
  sleepUntil('2026-12-26');
  // The period may still be sent during its day, so it is put off only when that day is over.
  expect(statesOf()).toBe('----');
  sleepUntil('2026-12-27');
  expect([statesOf(), days().at(-1)]).toEqual(['4----', '01-23']);
  expect(await postpone(1, 'cancel')).toBe('已过配送日，不能取消顺延');
  sleepUntil('2027-01-10');
  // Three missed Saturdays add three periods to the four: seven in all, the last on 6 February.
  // The state 4 marks a delay that the buyer didn't ask for.
  expect([statesOf(), days().at(-1)]).toEqual(['444----', '02-06']);
  // `beforeEach` doesn't clear this table, so the test has to remove its row itself.
  run('DELETE FROM mall_served');
  runDueJobs();
});

test('periods for pickup are handed over at the store, each from its day on', async () => {
  await buy({ send_type: 'offline' });
  const { id } = findOrder(me.last())!;
  await me.askMall(pickupCode, { id });
  // The buyer has already asked for the pickup code, so only the date can be what holds the period
  // back.
  officeWorks();
  expect(statesOf()).toBe('----');
  sleepUntil('2026-12-26');
  await me.askMall(pickupCode, { id });
  officeWorks();
  // A handover at the store is sending and receipt in one step, so the state goes straight from
  // "-" to "r".
  expect(statesOf()).toBe('r---');
  expect(await look(1)).toMatchObject({ send_type: 1, express: { store_name: expect.stringMatching(/./) } });
  for (let more = 3; more; more--) handOver(id);
  expect(findOrder(id)).toMatchObject({ is_send: 1, is_confirm: 1 });
});

test('invalid orders are refused, and only the buyer and the office see the periods', async () => {
  // A group that exists, but belongs to other goods. It must be refused like an unknown one, since
  // its price and number of periods don't apply to the flowers.
  const other = row<{ id: number }>('SELECT id FROM mall_weekly_groups WHERE goods <> ?', flowers.goods)!.id;
  const before = me.has();
  // The same goods twice in one order: periodic goods are limited to a single line for each order.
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
  // No refused order may leave a trace in what the buyer has or in the stock.
  expect({ ...me.has(), flowers: left(flowers) }).toEqual({ ...before, flowers: 9 });

  await buy();
  const stranger = await newBuyer();
  // All four calls give a stranger the same answer as for an order that doesn't exist. `operate`
  // is only of use to `delayPeriod`.
  for (const call of [periodDetail, confirmPeriod, delayPeriod, periodForOffice])
    expect(await stranger.askMall(call as typeof delayPeriod, { ...at(1), operate: 'delay' })).toBe(
      '订单不存在',
    );
  expect(await person(demo.admin).askMall(periodForOffice, at(1))).toMatchObject({ count: 4 });
  expect(await look(9)).toBe('该期不存在');
});

test('coupons apply, and goods with freight cost it for each period', async () => {
  const oranges = stock('现摘蜜橘', 29_90);
  run('UPDATE mall_attrs SET stock = 40 WHERE id = ?', oranges.id);
  // The goods are priced by this group below: its four periods cost 27.90 each.
  const [group] = rows<{ id: number }>('SELECT id FROM mall_weekly_groups WHERE goods = ?', oranges.goods);
  const shownFor = async (num: number) => {
    const one = me.shop(oranges, num, { user_coupon_id: me.coupon });
    Object.assign(one.goods_list[0]!, { group_id: group!.id, week_key: 1 });
    return (await me.preview([one], {}, 'weekly_buy')).mch_list[0];
  };
  // One box: 4 × 27.90 = 111.60, minus the coupon of 10.00, plus 4 × 8.00 freight, makes 133.60.
  // The coupon is taken off once, not for each period.
  expect(await shownFor(1)).toMatchObject({
    total_goods_original_price: '111.60',
    full_reduce_price: '0.00',
    coupon_discount_price: '10.00',
    express_price: '32.00',
    total_price: '133.60',
    goods_list: [{ plugin: { week_number: 4 }, attr_list: [{ attr_name: '12月28日起' }] }],
  });
  // Two boxes usually cost 59.80, which is sent without freight: so is a period of them, although it costs 55.80.
  expect(await shownFor(2)).toMatchObject({ express_price: '0.00', total_price: '213.20' });
});

test('list and page show the goods until their sale ends', async () => {
  const index = async () => (await me.askMall(weeklyIndex, { page: 1, size: 50 })).list as { name: string }[];
  const all = await index();
  expect(all.length).toBeGreaterThanOrEqual(10);
  const { goods } = (await me.askMall(weeklyDetail, { goods_id: flowers.goods })) as { goods: WeeklyDetail };
  // The list begins with Monday, so index 5 is Saturday. `least_time` is its earliest possible
  // delivery, counted from today.
  expect(goods.plugin.list[5]).toEqual({ week_key: 6, week_val: '周六', least_time: '2026-12-26' });
  expect(goods.groups.map(({ number }) => number)).toEqual([4, 8, 12]);
  expect(goods.groups[0]!.attr[0]).toMatchObject({ id: flowers.id, price: '29.90' });
  // One millisecond in the past is enough to end the sale. The goods must vanish from the list,
  // and an order that is sent anyway must be refused.
  run('UPDATE mall_weekly_goods SET ends = ? WHERE goods = ?', Date.now() - 1, flowers.goods);
  expect(await index()).toHaveLength(all.length - 1);
  expect(await me.submit([entry()], {}, 'weekly_buy')).toContain('活动已结束');
  // 0 means a sale without an end. The seeded goods are shared, so later tests need them on sale
  // again.
  run('UPDATE mall_weekly_goods SET ends = 0 WHERE goods = ?', flowers.goods);
});

test('the seeds have orders of the demo resident before the first period, between two, and with the last one sent', async () => {
  const { id } = accountByPhone(demo.resident)!;
  const orders = rows<{ id: number }>(
    `SELECT id FROM mall_orders WHERE account = ? AND sign = 'weekly_buy' ORDER BY created_at`,
    id,
  );
  // From the oldest order to the newest: the last period is on its way; the third of four is
  // postponed, with one added; nothing is sent yet.
  expect(orders.map((order) => statesOf(order.id))).toEqual(['rrs', 'rs1--', '----']);
  // A monthly order, whose last day was yesterday.
  expect(deliveriesOf(orders[0]!.id).map(({ day }) => day)).toEqual([
    '2026-10-23',
    '2026-11-23',
    '2026-12-23',
  ]);
  const resident = person(demo.resident);
  const { detail } = await resident.askMall(orderDetail, { id: orders[1]!.id });
  expect(detail).toMatchObject({ status_text: '配送中' });
});
