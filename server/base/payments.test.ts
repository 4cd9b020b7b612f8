/*
 * Tests how mall payments are paid, refused and refunded, mostly by requests that the servers
 * answer in the same process. Before each test, a new account gets 50.00 yuan and a session; the
 * helpers read its id and token from shared variables. Payments of kind 'test' report to the mock
 * `paid`, which shows how often an order was completed, and by which channel.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mergeAccounts, newSession } from './accountRecords';
import { insert, openDatabase, rows, run } from './database';
import { mallServer, ownServer, Refusal } from './answer';
import { mallMoney, newPayment, onPaid, paymentOf, refund } from './payments';
import { alipayOrder } from './provider';

let me: number;
let token: string;
const paid = vi.fn();

beforeAll(() => {
  openDatabase();
  onPaid('test', (payment) => paid(payment.reference, payment.road));
});
beforeEach(() => {
  me = insert('accounts', { name: '居民' });
  token = newSession(me);
  mallMoney.change(me, 50_00, '余额充值');
  // This also removes the throwing implementation that one of the tests sets; later payments would
  // fail with it.
  paid.mockReset();
});

async function mall(route: string, data: Record<string, string | number>, get = false) {
  const form = new URLSearchParams(Object.entries(data).map(([key, value]) => [key, String(value)]));
  const headers = { 'X-Access-Token': token, 'content-type': 'application/x-www-form-urlencoded' };
  const path = `/web/index.php?r=api/${route}`;
  // The path already has a question mark for `r`, so the values of a GET request are appended with
  // `&`.
  const answer = get
    ? mallServer.request(`${path}&${form}`, { headers })
    : mallServer.request(path, { method: 'POST', headers, body: form.toString() });
  return (await answer).json();
}

const provider = async (path: string, asked: object) => {
  const headers = { 'content-type': 'application/json' };
  const body = JSON.stringify(asked);
  return (await ownServer.request(`/local/provider/${path}`, { method: 'POST', headers, body })).json();
};

const order = (amount: number, more: object = {}) =>
  newPayment({ account: me, kind: 'test', reference: 'a', title: '竹编收纳篮', amount, ...more });

/**
 * Each call claims that no password is needed. The server has to decide that by itself, from the
 * amount and the stored password.
 */
const payFromBalance = (id: number, pay_password = '') =>
  mall('payment/pay_buy_balance', { id, pay_password, is_need_pay_password: 0 });

test('an order is paid from the balance only once, and never beyond the balance', async () => {
  const { id } = order(19_99);
  // Both requests may find the order unpaid, but only one can still set its empty `road`. The
  // balance drops once, from 50.00 to 30.01, so the next order is one cent too expensive.
  const answers = await Promise.all([payFromBalance(id), payFromBalance(id)]);
  expect(answers.map(({ code }) => code).sort()).toEqual([0, 1]);
  expect(mallMoney.balance(me)).toBe(30_01);
  expect(await payFromBalance(order(30_02).id)).toMatchObject({ code: 1, msg: '账户余额不足' });
  expect(mallMoney.balance(me)).toBe(30_01);
  expect(paid.mock.calls).toEqual([['a', 'balance']]);
  const log = rows<{ cents: number }>('SELECT cents FROM purse_log WHERE account = ?', me);
  expect(log.map(({ cents }) => cents)).toEqual([50_00, -19_99]);
});

test('the server requires the pay password, whatever the app sends', async () => {
  const set = { pay_password: '135790', verify_pay_password: '135790' };
  expect(await mall('member/set_password', set)).toMatchObject({ code: 0 });
  expect(await mall('member/set_password', set)).toMatchObject({ code: 1 });
  const { id } = order(10_00);
  expect(await payFromBalance(id)).toMatchObject({ code: 1, msg: '支付密码错误' });
  expect(await payFromBalance(id, '135790')).toMatchObject({ code: 0 });
  // With nothing to pay, the server skips the password, although the user has set one by now.
  expect(await payFromBalance(order(0).id)).toMatchObject({ code: 0 });
});

test('guessing a pay password is blocked after a few tries, on all pages together', async () => {
  const typed = (pay_password: string) => ({ pay_password, verify_pay_password: pay_password });
  const update = (old_pay_password: string, next = '246802') =>
    mall('member/update_password', { ...typed(next), old_pay_password });
  // Without a stored password, the call is refused before the try is counted, so it uses up none
  // of the allowed tries.
  expect(await update('135790')).toMatchObject({ code: 1, msg: '您尚未设置支付密码' });
  await mall('member/set_password', typed('135790'));
  expect(await update('135790')).toMatchObject({ code: 0, msg: '修改成功' });

  const { id } = order(10_00);
  const roads = [update, (guess: string) => payFromBalance(id, guess)];
  // The guesses run from 100000 to 100999 and alternate between the two calls. Neither 135790 nor
  // 246802 is among them, so each one is wrong.
  const guesses = Array.from({ length: 1000 }, (_, at) => roads[at % 2]!(String(100_000 + at)));
  const told = (await Promise.all(guesses)).map(({ msg }) => msg);
  // An answer other than the lock's message means that the password was really compared, which may
  // happen five times at most.
  expect(told.filter((msg) => msg !== '支付密码错误次数过多，请十分钟后再试').length).toBeLessThanOrEqual(5);
  // This is the right password, refused because the lock is still on.
  expect(await mall('member/verfiy_password', { pay_password: '246802' })).toMatchObject({ code: 1 });

  // The customer service resets the password.
  run('UPDATE accounts SET phone = ? WHERE id = ?', '13700001234', me);
  // Deletes the stored password and the count of wrong tries. Without the first, `set_password`
  // would refuse; without the second, the payment would still be locked.
  await ownServer.request('/local/pay-password?phone=13700001234');
  expect(await mall('member/set_password', typed('987654'))).toMatchObject({ code: 0 });
  expect(await payFromBalance(id, '987654')).toMatchObject({ code: 0 });
});

test('a user can only pay own orders, and only by the offered channels', async () => {
  const { id } = order(10_00, { roads: ['alipay'] });
  expect(await payFromBalance(id)).toMatchObject({ code: 1 });
  expect(await mall('payment/pay_buy_huodao', { id }, true)).toMatchObject({ code: 1 });
  // From here on the calls come from another account. The order exists, but a stranger gets the
  // same answer as for an unknown id.
  token = newSession(insert('accounts', { name: '邻居' }));
  expect(await mall('payment/get_payments', { id }, true)).toMatchObject({ code: 1, msg: '订单不存在' });
});

test('a payment that the order refuses takes no money', async () => {
  paid.mockImplementation(() => {
    throw new Refusal('订单已取消');
  });
  const { id } = order(10_00);
  expect(await payFromBalance(id)).toMatchObject({ code: 1, msg: '订单已取消' });
  expect(mallMoney.balance(me)).toBe(50_00);
  // The handler throws after the order was marked and the money taken, so both have to be rolled
  // back with the transaction.
  expect(paymentOf(id)!.road).toBeNull();
});

test.each([
  ['mall', mallServer],
  ['own', ownServer],
] as const)(
  'the %s server believes the provider’s notice alone, and counts it once',
  async (seller, server) => {
    const payment = order(39_90, { seller, reference: seller });
    const { id, no } = payment;
    alipayOrder(payment);
    // The spy lets requests through and records them, so the provider's notice takes effect and
    // can be sent again below.
    const notify = vi.spyOn(server, 'request');
    expect(await provider('pay', { no, provider: 'alipay' })).toMatchObject({ code: 200 });
    const [path, notice] = notify.mock.calls.find(([path]) => String(path).includes('notify'))!;
    notify.mockRestore();
    expect(paymentOf(id)!.road).toBe('alipay');

    await server.request(path, notice);
    expect(paid.mock.calls).toEqual([[seller, 'alipay']]);

    const other = order(39_90, { seller });
    // The other order has the same amount, so comparing amounts wouldn't stop this notice. Only
    // its signature no longer fits the changed number.
    const forged = String(notice!.body).replace(no, other.no);
    const { code } = await (await server.request(path, { ...notice, body: forged })).json();
    // 0 means success on the mall's server, and 200 on the own server.
    expect([0, 200]).not.toContain(code);
    expect(paymentOf(other.id)!.road).toBeNull();
  },
);

// The last value is what the provider's bill shows as refunded: the full amount for Alipay, and
// nothing for the channels that are refunded to the balance.
test.each<[string, (id: number, no: string) => unknown, string]>([
  ['balance', (id) => payFromBalance(id), '0.00'],
  ['alipay', (_id, no) => provider('pay', { no, provider: 'alipay' }), '39.99'],
  ['huodao', (id) => mall('payment/pay_buy_huodao', { id }, true), '0.00'],
])('a payment by %s is refunded once, and never beyond its amount', async (road, pay, back) => {
  const payment = order(39_99, { roads: ['balance', 'huodao'] });
  const { id, no } = payment;
  alipayOrder(payment);
  expect(() => refund(id, 1, 'early')).toThrow('订单未支付');
  await pay(id, no);
  expect(paymentOf(id)!.road).toBe(road);
  // The second 'basket' has a known reference and is ignored. So 13.33 and 26.66 add up to exactly
  // 39.99, and a single cent more is refused.
  for (const [cents, reference] of [
    [13_33, 'basket'],
    [13_33, 'basket'],
    [26_66, 'lid'],
  ] as const)
    refund(id, cents, reference);
  expect(() => refund(id, 1, 'more')).toThrow('退款金额超过实付金额');
  // Cash paid on delivery is refunded to the balance.
  expect(mallMoney.balance(me)).toBe(road === 'huodao' ? 89_99 : 50_00);
  expect((await provider('bill', { no })).data.refunded).toBe(back);
});

test('balance and open payments are kept when two accounts are merged', async () => {
  const other = insert('accounts', { name: '微信用户' });
  mallMoney.change(other, 10_00, '余额充值');
  // 55.00 is more than either account has alone. The payment succeeds only if the merge moves both
  // the order and the 10.00 to `me`.
  const { id } = order(55_00, { account: other });
  mergeAccounts(other, me);
  expect(mallMoney.balance(me)).toBe(60_00);
  expect(await payFromBalance(id)).toMatchObject({ code: 0 });
  expect(mallMoney.balance(me)).toBe(5_00);
});
