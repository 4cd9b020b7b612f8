/*
 * Tests how recharges bring money and rewards, and how the logs of balance and points show the
 * changes. A recharge takes two steps: `open` only creates a payment, and the provider's report,
 * sent by `payOften`, credits it. All tests share one database, so each begins with a new person
 * `me`, whose balances are 0. The bare imports of './recharge' and './pointsLog' are needed for
 * their side effect: they register the answers that the tests ask for.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { balanceSetting } from './balance';
import { cardsHeld } from './card';
import { countUnusedCoupons } from './coupon';
import { levelOf } from '../member';
import './pointsLog';
import './recharge';
import type { Reward } from './rewards';
import { sumOf } from '../orderRecords';
import { often } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { openDatabase, row, rows } from '../../base/database';
import { mallMoney, mallPoints, paymentOf } from '../../base/payments';
import { monthText } from '@/resources/base/format';
import {
  balanceIndex,
  balanceLogDetail,
  balanceLogs,
  type BalanceChange,
} from '@/resources/mall/people/balance';
import { payFromBalance, payOnDelivery, preparePayment } from '@/resources/base/payment';
import { pointsLog, type PointsChange } from '@/resources/mall/people/pointsLog';
import {
  balanceRecharge,
  RECHARGE_BONUS,
  rechargePresets,
  type RechargePreset,
} from '@/resources/mall/people/recharge';

beforeAll(openDatabase);
let phones = 0;
let me: ReturnType<typeof person>;
// The counter fills the last four digits, so no test meets entries of an earlier one.
// "13700009999", used further down for a second person, would only be reached by the 9999th test.
beforeEach(() => (me = person(`1370000${String(++phones).padStart(4, '0')}`)));
// `balanceSetting` is one object for the whole module, and a test sets its `type` to 0. The reset
// runs even if that test fails.
afterEach(() => void (balanceSetting.type = 1));

/**
 * By default this is a typed amount (`id` 0) that is still empty. A refusal comes back as its
 * text, which the return type doesn't show.
 */
const open = (asked: object) =>
  me.askMall(balanceRecharge, { id: 0, pay_price: '', send_price: 0, ...asked }) as Promise<{
    pay_id: number;
  }>;

/** The payment provider reports the same payment twenty times. */
async function payOften(id: number, provider: 'alipay' | 'wxpay') {
  await me.askMall(preparePayment, { id, pay_type: provider });
  const { no } = paymentOf(id)!;
  await often(() => me.ask('/local/provider/pay', { no, provider }));
}

const month = monthText(new Date());
const changes = async (): Promise<BalanceChange[]> => (await me.askMall(balanceLogs, { month })).list;
/**
 * `type` is 1 for money received and 2 for money spent; `money` itself has no minus sign.
 */
const shownChanges = (all: BalanceChange[]) => all.map(({ desc, type, money }) => [desc, type, money]);

const bought = (money: string) => ['余额充值', 1, money];
// `log` has the latest change first, so the bonus stands above the recharge that brought it.
// `other` names only what differs from zero after the payment.
test.each<[price: string, 'alipay' | 'wxpay', log: unknown[], other: object]>([
  ['100', 'alipay', [bought('100.00')], { points: 100, coupons: 1 }],
  ['200', 'wxpay', [['充值赠送', 1, '4.00'], bought('200.00')], {}],
  ['300', 'alipay', [bought('300.00')], { cards: 1 }],
  ['500', 'wxpay', [bought('500.00')], { level: 2 }],
])('recharging %s yuan by %s brings the promised reward once', async (price, provider, log, other) => {
  const { list }: { list: RechargePreset[] } = await me.askMall(rechargePresets, undefined);
  const { id } = list.find(({ pay_price }) => pay_price === price)!;
  // The false amounts must have no effect: for an offered recharge, the price and the reward come
  // from the server's own row.
  const { pay_id } = await open({ id, pay_price: '0.01', send_price: '9999' });
  expect(mallMoney.balance(me.id)).toBe(0);
  await payOften(pay_id, provider);

  expect(shownChanges(await changes())).toEqual(log);
  const cents = rows<{ cents: number }>(
    `SELECT cents FROM purse_log WHERE kind = 'balance' AND account = ?`,
    me.id,
  );
  // The log must add up to the stored balance, bonus included: 200 yuan give 20000 + 400 = 20400
  // cents.
  expect(cents.reduce((sum, entry) => sum + entry.cents, 0)).toBe(mallMoney.balance(me.id));
  // The zeros make sure that a recharge brings no reward of another kind, and the values in
  // `other` that twenty reports count as one.
  expect({
    points: mallPoints.balance(me.id),
    coupons: countUnusedCoupons(me.id),
    cards: cardsHeld(me.id),
    level: levelOf(me),
  }).toEqual({ points: 0, coupons: 0, cards: 0, level: 0, ...other });
});

test('no recharge brings more than owners pay the mall for spending it in their own shop', () => {
  // `cents` is an SQL expression over the columns of `kinds`. Each id is looked up by itself, so a
  // coupon that is given twice counts twice.
  const worth = (cents: string, kinds: string, ids: number[] = []) =>
    sumOf(
      ids,
      (id) => row<{ cents: number }>(`SELECT ${cents} AS cents FROM ${kinds} WHERE id = ?`, id)!.cents,
    );
  for (const { amount, reward } of rows<{ amount: number; reward: string }>('SELECT * FROM mall_recharges')) {
    const { balance = 0, integral = 0, coupons, cards } = JSON.parse(reward) as Reward;
    // A point counts as one cent here. A member level and chances in games aren't part of the sum.
    const given = balance + integral + worth('off', 'mall_coupons', coupons);
    // The bonus is in thousandths of the amount. The recharge of 200 yuan gives 400 of 20000
    // cents, so it passes only while `RECHARGE_BONUS` is at least 20.
    expect(given + worth('uses * worth', 'mall_cards', cards)).toBeLessThanOrEqual(
      (amount * RECHARGE_BONUS) / 1000,
    );
  }
});

// 0 cents stands for a refusal. "19.99" needs exact conversion, as 19.99 * 100 is slightly below
// 1999 in floating point. "1e3" and "0x10" are numbers for JavaScript, but not amounts that a user
// may type.
test.each([
  ['0.01', 1] as const,
  ['5000.00', 5000_00] as const,
  ['1.1', 1_10] as const,
  ['19.99', 19_99] as const,
  ...['', '0', '.', '0.001', '-5', '5000.01', '1e3', '0x10', '1,000', 'NaN'].map(
    (typed) => [typed, 0] as const,
  ),
])('an entered amount of "%s" brings %i cents and nothing else', async (pay_price, cents) => {
  const answer = await open({ pay_price, send_price: '100' });
  if (!cents) return expect(answer).toMatch('充值金额应在');
  await payOften(answer.pay_id, 'alipay');
  expect(mallMoney.balance(me.id)).toBe(cents);
});

test('a recharge can’t be paid from the balance or in cash, nor against the operator’s settings', async () => {
  // With 500 yuan the balance would cover the recharge, so the refusal can't come from a lack of
  // money.
  mallMoney.change(me.id, 500_00, '余额充值');
  const { pay_id: id } = await open({ id: 2 });
  const refused = '该订单不支持此支付方式';
  expect(await me.askMall(payFromBalance, { id, pay_password: '', is_need_pay_password: 0 })).toBe(refused);
  expect(await me.askMall(payOnDelivery, { id })).toBe(refused);
  // An unknown offer is refused even with a valid `pay_price`; it doesn't turn into a typed
  // amount.
  expect(await open({ id: 99, pay_price: '1' })).toMatch('已结束');
  balanceSetting.type = 0;
  expect(await open({ pay_price: '1' })).toBe('请选择充值金额');
  expect(mallMoney.balance(me.id)).toBe(500_00);
});

test('only the user can read the changes of their balance', async () => {
  const no = 'a'.repeat(32);
  mallMoney.change(me.id, 20_00, '余额充值', no);
  mallMoney.change(me.id, -5_00, '商城订单', no);
  mallMoney.change(me.id, 1_50, '商城订单退款', `${no}-1`);
  // This entry lies in December 2025, so the list for `month` leaves it out, while the balance
  // below still includes it.
  mallMoney.change(me.id, 3_00, '余额充值', no, '2025-12-31 23:59:59');
  const [back, spent] = await changes();
  expect(shownChanges(await changes())).toEqual([
    ['商城订单退款', 1, '1.50'],
    ['商城订单', 2, '5.00'],
    bought('20.00'),
  ]);
  // The refund was logged with `no` and the suffix "-1"; the detail gives the order's number
  // without the suffix, and the whole as the refund's number.
  expect(await me.askMall(balanceLogDetail, { id: back!.id })).toEqual({
    detail: { ...back, order_no: no, order_refund_no: `${no}-1` },
  });
  expect((await me.askMall(balanceLogDetail, { id: spent!.id })).detail).toMatchObject({
    order_refund_no: '',
  });
  // 20.00 - 5.00 + 1.50 + 3.00 = 19.50.
  expect((await me.askMall(balanceIndex, undefined)).balance).toBe('19.50');

  const other = person('13700009999');
  expect(await other.askMall(balanceLogDetail, { id: back!.id })).toBe('记录不存在');
  expect(await other.askMall(balanceLogs, { month })).toEqual({ list: [] });
  // "%" and "_" are wildcards of SQL's LIKE; as a month they must be refused and not match every
  // entry.
  for (const month of ['', '%', '____-__'])
    expect(await me.askMall(balanceLogs, { month })).toBe('请选择月份');
});

test('changes of points are listed in pages, and both lists add up to the balance', async () => {
  // Every fourth change is negative: first 0, then five times -10. The other 18 add 10 + `at`.
  for (let at = 0; at < 24; at++)
    mallPoints.change(me.id, at % 4 ? 10 + at : -5 * Math.min(at, 2), '购物赠送');
  const all = async (type: number) => {
    // The first page is asked for its `page_count`, then all pages are fetched, so that the sums
    // cover the whole log.
    const page = async (page: number) => me.askMall(pointsLog, { type, page });
    const { pagination } = await page(1);
    const pages = Array.from({ length: pagination.page_count }, (_, at) => page(at + 1));
    return (await Promise.all(pages)).flatMap(({ list }): PointsChange[] => list);
  };
  const [got, spent] = [await all(1), await all(2)];
  // The change of 0 points must appear in neither list, so 5 are spent and not 6.
  expect([got.length, spent.length]).toEqual([18, 5]);
  const sum = (list: PointsChange[]) => list.reduce((total, { integral }) => total + integral, 0);
  expect(sum(got) - sum(spent)).toBe(mallPoints.balance(me.id));
  // The latest change comes first: `at` is 23, so 10 + 23 points.
  expect(got[0]!.integral).toBe(33);
});
