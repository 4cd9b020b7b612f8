/*
 * Drives the after-sales requests as a buyer would and checks order state, stock, coupon, points
 * and provider refunds together. The database is opened once, so the setup before a test clears
 * waiting jobs, restocks three SKUs and creates a fresh buyer in `me`. A test buys, applies for a
 * refund, then calls `officeWorks` to let the simulated office move on. The number of those calls
 * matters: a refund without return takes two steps, from reviewing to agreed and from agreed to
 * refunded. Refusals come back from `ask` as strings, so tests compare texts instead of catching
 * errors.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './afterSales';
import './order';
import { left, newBuyer, officeWorks, stock, type Buyer, type Made } from '../../tests/buyer';
import { openDatabase, row, run } from '../base/database';
import { points } from '../recycling/drop';
import type { AfterSales } from '@/resources/storefront/afterSales';
import type { Exchange } from '@/resources/storefront/exchange';

/** SKUs of the estate's own shop: two for 33.33 and 7.77 yuan, and one for 300 points; three pieces of each. */
let grapes: number, soap: number, bag: number;
let me: Buyer;
beforeAll(openDatabase);
beforeEach(async () => {
  // Jobs left waiting by an earlier test would otherwise run during this test's `officeWorks` and
  // shift its step counts.
  run('DELETE FROM due');
  grapes = stock(`payWay = '1' AND shop = 1`, 33_33);
  // Both conditions match the same kind of SKU, so the one already taken as `grapes` has to be
  // excluded.
  soap = stock(`payWay = '1' AND shop = 1 AND skus.id <> ${grapes}`, 7_77);
  bag = stock(`payWay = '2'`, 300);
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

const stateOf = async (order: number) => (await me.orderOf(order)).orderState;
const lineOf = async (order: number, place = 0) => (await me.orderOf(order)).orderGoodsEntities[place]!;
const receive = (id: number) => me.ask('/pointOrder/receiving', { id, orderState: '1' });

/** Its amount and number are too high: the server has to ignore them. */
const form = { type: 1, refundWay: 2, refundMoney: 9999, num: 99, refundInstructions: '', imgs: [] };
/** Applies for a refund of a line; answers the application's id, or the refusal. */
async function apply(order: number, more: object = {}, place = 0): Promise<number | string> {
  const { id: goodsId } = await lineOf(order, place);
  // `more` is spread last, so it overrides the defaults of `form`.
  const told = await me.ask('/afterSales/addAfterSales', { goodsId, ...form, ...more });
  // A successful application has no answer of its own, so the id is read from the order line,
  // where the server notes it.
  return typeof told === 'string' ? told : (await lineOf(order, place)).saleId!;
}
const detailsOf = (id: number | string): Promise<AfterSales> => me.ask(`/afterSales/getDetails?id=${id}`, {});
const withdraw = (id: number | string) => me.ask('/afterSales/delAfterSales', { id });
/**
 * The server leaves `orderState` unread and picks the next state itself; the waybill number is
 * what counts.
 */
const sendBack = (id: number | string, courierOrder = 'YD123') =>
  me.ask('/afterSales/updateAfterSales', { id, orderState: 3, courierOrder });
/** What the payment provider has refunded. */
const refunded = async (no: string) => (await me.ask('/local/provider/bill', { no })).refunded;

// `prepare` brings a paid order to the point just before the step and returns the request to
// repeat. In the outcomes, stock starts at 3 and the purchase takes 1, so 3 means that the piece
// came back exactly once.
test.each<[string, (order: number) => Promise<[path: string, asked: object]>, object]>([
  [
    'receiving',
    async (id) => {
      officeWorks();
      return ['/pointOrder/receiving', { id, orderState: '1' }];
    },
    { state: 3, stock: 2, back: '0.00' },
  ],
  [
    'applying for a refund',
    async (id) => ['/afterSales/addAfterSales', { goodsId: (await lineOf(id)).id, ...form }],
    { state: -3, stock: 3, back: '33.33' },
  ],
  [
    'withdrawing it',
    async (id) => ['/afterSales/delAfterSales', { id: await apply(id) }],
    { state: 2, stock: 2, back: '0.00' },
  ],
  [
    'sending the goods back',
    async (order) => {
      // Ships the order first, because an application with return is refused while the goods are
      // unsent.
      officeWorks();
      const id = await apply(order, { type: 2 });
      // The office agrees to the return here; a waybill number is accepted only in that state.
      officeWorks();
      return ['/afterSales/updateAfterSales', { id, orderState: 3, courierOrder: 'YD123' }];
    },
    { state: -3, stock: 3, back: '33.33' },
  ],
])('%s counts once, however often it is sent', async (_step, prepare, outcome) => {
  const { id, bill } = await me.buy({ [grapes]: 1 });
  const [path, asked] = await prepare(id);
  // The answers aren't compared, since repeats may be refused: a second application, for example,
  // meets the one already on the line.
  await Promise.all(Array.from({ length: 20 }, () => me.ask(path, asked)));
  officeWorks(4);
  // Repeats the request after the office has finished, when the application or order may be in a
  // later state than during the burst.
  await me.ask(path, asked);
  officeWorks(4);
  expect({ state: await stateOf(id), stock: left(grapes), back: await refunded(bill) }).toEqual(outcome);
});

test('refunds of single lines add up to what was paid, to the cent', async () => {
  const { id, bill } = await me.buy({ [grapes]: 2, [soap]: 1 }, { couponId: me.coupon });
  officeWorks();
  await receive(id);
  // The order of the lines isn't assumed: the grapes are recognised by their quantity of 2.
  const grapesSold = (await lineOf(id)).goodsNum === 2;
  const [first, second] = [await lineOf(id, grapesSold ? 0 : 1), await lineOf(id, grapesSold ? 1 : 0)];
  // 66.66 and 7.77, with a discount of 10 on both together.
  expect([first.paid, second.paid]).toEqual([57.7, 6.73]);

  const returning = await apply(id, { type: 2 }, grapesSold ? 0 : 1);
  officeWorks();
  expect(await detailsOf(returning)).toMatchObject({ orderState: '2', refundMoney: 57.7, num: 2 });
  // A single space counts as no number. The application stays open for the real one, which
  // follows.
  expect(await sendBack(returning, ' ')).toBe('请填写快递单号');
  expect(me.heard().at(-1)).toMatch(/退货申请已通过，请寄回商品.*orderId=/);
  await sendBack(returning);
  // Two steps lead from returned to refunded; the third changes nothing more. The order stays at 3
  // because the soap has no refund yet.
  officeWorks(3);
  expect([await refunded(bill), await stateOf(id)]).toEqual(['57.70', 3]);
  expect(me.heard().at(-1)).toMatch('退款成功，57.70元已退回');

  await apply(id, {}, grapesSold ? 1 : 0);
  expect(await stateOf(id)).toBe(-1);
  officeWorks(2);
  // 57.70 + 6.73 = 64.43, which is 66.66 + 7.77 less the discount of 10.
  expect([await refunded(bill), await stateOf(id)]).toEqual(['64.43', -3]);
  // Only the grapes were sent back.
  expect([left(grapes), left(soap)]).toEqual([3, 2]);
});

test('a refund before shipping returns the coupon, and no longer counts as a sale', async () => {
  const goods = row<{ goods: number }>('SELECT goods FROM skus WHERE id = ?', grapes)!.goods;
  const sold = () => row<{ sold: number }>('SELECT trueSold AS sold FROM goods WHERE id = ?', goods)!.sold;
  const coupons = async () => (await me.ask('/coupon/getOrderAllGoodsCoupon', [{ id: goods }])).length;
  // Sales are compared with this starting value, because the database is shared with the other
  // tests.
  const before = sold();
  const { id } = await me.buy({ [grapes]: 2 }, { couponId: me.coupon });
  expect([sold(), await coupons()]).toEqual([before + 2, 0]);
  // The order is still unsent, so the refund also takes the 2 pieces off the sales count and
  // releases the coupon.
  await apply(id);
  officeWorks(2);
  expect([await stateOf(id), sold(), await coupons()]).toEqual([-3, before, 1]);
});

test('a refund of goods for points returns all points, and both changes are in the records', async () => {
  const { id } = await me.buy({ [bag]: 1 });
  // The buyer starts with 500 points: 500 - 300 = 200.
  expect(points.balance(me.id)).toBe(200);
  await apply(id);
  officeWorks(2);
  expect([points.balance(me.id), left(bag)]).toEqual([500, 3]);
  expect(me.heard()).toEqual([expect.stringMatching('300积分已退回')]);
  const { list }: { list: Exchange[] } = await me.ask('/payStatement/getReceiving', { page: 1, size: 20 });
  const { goodsName } = await lineOf(id);
  // The records show the goods' name up to its first space.
  const title = goodsName.split(' ')[0];
  expect(list).toMatchObject([
    { title, amount: -300 },
    { title, amount: 300 },
  ]);
});

test('an order is shipped only after its open applications, without the refunded goods', async () => {
  const { id } = await me.buy({ [grapes]: 1, [soap]: 1 });
  const application = await apply(id);
  const states = [];
  // One step per round: the application is agreed, then refunded, and the order with the soap
  // ships in the third.
  for (let step = 0; step < 3; step++) {
    officeWorks();
    states.push([(await detailsOf(application)).orderState, await stateOf(id)]);
  }
  expect(states).toEqual([
    ['4', 1],
    ['5', 1],
    ['5', 2],
  ]);
});

test('an application can be withdrawn and made again, until the refund is agreed', async () => {
  const { id } = await me.buy({ [grapes]: 1 });
  const first = await apply(id);
  expect(await apply(id)).toBe('该商品已申请过售后');
  // Withdrawing clears the application from the line, which is what makes the second one possible.
  await withdraw(first);
  expect(await stateOf(id)).toBe(1);
  const second = await apply(id);
  officeWorks();
  expect(await withdraw(second)).toBe('商家已处理，无法撤销');
  const { list } = await me.ask('/afterSales/getAteAfterSales?page=1&size=20', {});
  // The list has the newest first; applications made at the same time are ordered by descending
  // id. The withdrawn one stays listed.
  const stands = list.map(({ id, orderState }: AfterSales) => [id, orderState]);
  expect(stands).toEqual([
    [second, '4'],
    [first, '7'],
  ]);
});

test('the reason “其他” needs a text; without one the application is refused and the order is shipped', async () => {
  const [vague, clear] = [await me.buy({ [grapes]: 1 }), await me.buy({ [grapes]: 1 })];
  const told = [
    await apply(vague.id, { refundWay: 5 }),
    await apply(clear.id, { refundWay: 5, refundInstructions: '买多了' }),
  ];
  officeWorks();
  expect(await Promise.all(told.map(detailsOf))).toMatchObject([
    { orderState: '6', beiZhu: expect.stringContaining('没有说明') },
    { orderState: '4', beiZhu: '' },
  ]);
  // One notice so far: agreeing to a refund without return sends none until the money is paid
  // back.
  expect(me.heard()).toEqual([expect.stringMatching('没有说明具体情况），订单继续发货')]);
  // The same step ships the refused order and refunds the other.
  officeWorks();
  expect([await stateOf(vague.id), await stateOf(clear.id)]).toEqual([2, -3]);
  // After a refusal the buyer can apply again, with a text.
  expect(await apply(vague.id, { refundWay: 5, refundInstructions: '买多了' })).toEqual(expect.any(Number));
});

test.each([
  ['no reason', { refundWay: 0 }, '请选择退款原因'],
  ['an unknown type', { type: 3 }, '请选择退款类型'],
  ['goods to send back before they were sent', { type: 2 }, '商品还未发货，请选择仅退款'],
])('an application with %s is refused', async (_case, asked, reason) => {
  const { id } = await me.buy({ [grapes]: 1 });
  expect(await apply(id, asked)).toBe(reason);
  // No state on the line means that the refused request left no application behind.
  expect((await lineOf(id)).state).toBeNull();
});

test('an unpaid order cannot be refunded', async () => {
  // Ordered but not paid, unlike `me.buy` in the other tests.
  const [{ id }] = (await me.order(me.entry({ [grapes]: 1 }))) as [Made];
  expect(await apply(id)).toBe('该订单无法申请售后');
});

test('only the buyer can see and change orders, applications and parcels', async () => {
  const { id } = await me.buy({ [grapes]: 1 });
  // Shipping gives the line the courier code and waybill number that the parcel request below
  // needs.
  officeWorks();
  const { id: goodsId, logisticsCode: com, logisticsId: num } = await lineOf(id);
  const application = await apply(id);
  const other = await newBuyer();
  // For applications, a stranger gets the same text as for an id that doesn't exist.
  for (const [path, asked, reason] of [
    ['/pointOrder/getOrderh', { id }, '订单不存在'],
    ['/pointOrder/receiving', { id }, '订单不存在'],
    ['/pointOrder/updateHide', { id }, '订单不存在'],
    ['/expressage/data', { com, num }, '运单不存在'],
    ['/afterSales/addAfterSales', { ...form, goodsId }, '订单不存在'],
    ['/afterSales/getDetails', { id: application }, '售后申请不存在'],
    ['/afterSales/updateAfterSales', { id: application, courierOrder: 'YD1' }, '售后申请不存在'],
    ['/afterSales/delAfterSales', { id: application }, '售后申请不存在'],
  ] as const)
    expect(await other.ask(path, asked)).toBe(reason);
  expect((await other.ask('/afterSales/getAteAfterSales', {})).list).toEqual([]);
  // Still under review, so the other buyer's attempts to withdraw it or add a waybill number
  // changed nothing.
  expect((await detailsOf(application)).orderState).toBe('1');
});
