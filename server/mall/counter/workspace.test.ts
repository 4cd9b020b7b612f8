/*
 * Asks as clerks of different stores and as an ordinary user, and checks which orders, figures and
 * menu entries each of them gets. Requests go through `person(phone).askMall`, which answers a
 * refusal with its text, so messages are compared like any other answer. The tests share one
 * database that is opened once, and orders handed over in one test stay handed over in the next.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import '../orders/cart';
import './workspace';
import '../../office/seeds/pickups';
import { person } from '../../../tests/person';
import { accountByPhone, demo } from '../../base/accountRecords';
import { openDatabase, rows, run } from '../../base/database';
import { handOver } from '../orders/orderSteps';
import { codeFor } from '../scene';
import { menuFor } from '../plugins';
import {
  clerkCode,
  clerkInfo,
  orderForClerk,
  clerkOrders,
  clerkStatistics,
  isClerkUser,
  type ClerkOrder,
  type CounterFigures,
} from '@/resources/mall/counter/clerk';

const [clerk, merchant, resident] = [demo.clerk, demo.merchant, demo.resident];

beforeAll(() => {
  // The clock is set before the database opens, as later expectations depend on this day. Only
  // `Date` is faked, so real timers keep running for the awaited requests.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T12:00') });
  openDatabase();
});

type Found = { list: ClerkOrder[]; pagination: { page_count: number } };
const ask = (phone: string, type: 0 | 1, keyword = '', page = 1): Promise<Found> =>
  person(phone).askMall(clerkOrders, { type, keyword, page });
const ids = ({ list }: Found) => list.map(({ id }) => id);
const figures = (
  phone: string,
): Promise<Record<'mine' | 'store', Record<'today' | 'month', CounterFigures>>> =>
  person(phone).askMall(clerkStatistics, undefined);

test('only clerks have a workspace, each with the orders of their own stores', async () => {
  const { id, mobile } = (await ask(clerk, 0)).list[0]!;
  // The token is taken from the address that `codeFor` builds, where it is the `scene` parameter.
  const token = new URL(codeFor('http://mall', { path: 'pages/order/clerk/clerk', data: { id } }))
    .searchParams;
  const asked = { token: token.get('scene')! };
  const detail = { path: 'pages/order/clerk/clerk', data: { id } };
  expect(await person(clerk).askMall(clerkCode, asked)).toEqual({ detail });
  expect(await person(clerk).askMall(clerkCode, { token: 'over' })).toBe('二维码已失效');
  expect(await person(clerk).askMall(clerkInfo, undefined)).toEqual({ is_mall: 1, is_clerk: 1 });
  expect(await person(merchant).askMall(clerkInfo, undefined)).toEqual({ is_mall: 0, is_clerk: 1 });

  const answer = await person(merchant).askMall(orderForClerk, { order_id: id });
  expect(answer).toBe('这是邻里商城 滨江花园店的，您没有该门店的核销权限');
  // The mobile number does match an order, but the search stays within the stores of the clerk who
  // asks.
  expect(ids(await ask(merchant, 0, mobile))).toEqual([]);

  const me = person(resident);
  // The token in `asked` is a good one: being a clerk is checked before the code is looked up.
  for (const refused of [
    me.askMall(clerkInfo, undefined),
    me.askMall(clerkCode, asked),
    me.askMall(clerkOrders, { type: 0, keyword: '', page: 1 }),
    me.askMall(clerkStatistics, undefined),
  ])
    expect(await refused).toBe('无核销信息权限');
  // The id belongs to a real clerk, yet the answer is 0, because it is about the user who asks.
  expect(await me.askMall(isClerkUser, { clerk_id: accountByPhone(clerk)!.id })).toEqual({
    is_clerk_user: 0,
  });
  const entries = [clerk, resident].map((phone) => menuFor(accountByPhone(phone)).map(({ name }) => name));
  expect(entries.map((names) => names.includes('核销工作台'))).toEqual([true, false]);
});

test('an order handed over moves to the top of the other list, and counts for the clerk and the store', async () => {
  const { list, pagination } = await ask(clerk, 0);
  expect(pagination.page_count).toBeGreaterThan(1);
  // An order without a `sign` is done after one handover, unlike the weekly one in the next test.
  const { id, order_no, mobile } = list.find(({ is_pay, sign }) => is_pay && !sign)!;
  expect(ids(await ask(clerk, 0, order_no))).toEqual([id]);
  // Other orders may have the same mobile number, so this only looks for the id among the results.
  expect(ids(await ask(clerk, 0, mobile))).toContain(id);
  expect(ids(await ask(clerk, 0, '没有这一单'))).toEqual([]);

  // Both are read before the handover, to compare with afterwards.
  const [mine, theirs] = [await figures(clerk), await figures(merchant)];
  handOver(id, { clerk: accountByPhone(clerk)!.id, remark: '家人代取' });
  expect(ids(await ask(clerk, 0, order_no))).toEqual([]);
  const [first] = (await ask(clerk, 1)).list;
  expect(first).toMatchObject({ id, clerk_history: [{ clerk_name: '苏晴', remark: '家人代取' }] });
  expect(first!.clerk_id).toBeGreaterThan(0);

  const now = await figures(clerk);
  // Handing over adds one order to all four figures, while cards and money stay as they were.
  for (const whose of ['mine', 'store'] as const)
    for (const days of ['today', 'month'] as const)
      expect(now[whose][days]).toEqual({ ...mine[whose][days], orders: mine[whose][days].orders + 1 });
  expect(await figures(merchant)).toEqual(theirs);
});

test('an order with several deliveries stays in the list until the last is handed over; a refunded one comes last', async () => {
  const all = await Promise.all([1, 2, 3].map((page) => ask(clerk, 0, '', page)));
  const rows = all.flatMap(({ list }) => list);
  expect(rows.at(-1)).toMatchObject({ cancel_status: 1, clerk_id: 0 });
  // All cancelled orders stand together at the end: with 25 rows and 2 cancelled, the first of
  // them must be at index 23.
  expect(rows.findIndex((row) => row.cancel_status === 1)).toBe(
    rows.length - rows.filter((row) => row.cancel_status === 1).length,
  );
  const { id } = rows.find(({ sign }) => sign === 'weekly_buy')!;
  const by = { clerk: accountByPhone(clerk)!.id };
  handOver(id, by);
  const found = async () =>
    (await person(clerk).askMall(orderForClerk, { order_id: id })).order as ClerkOrder;
  // One delivery had been handed over before, so this was the second. The history has the latest
  // first, and `clerk_id` stays 0 while deliveries are left.
  expect(await found()).toMatchObject({
    clerk_id: 0,
    why_not: '第3期2026-12-30起可以提货',
    clerk_history: [{ number: 2 }, { number: 1 }],
  });
  for (const _ of [3, 4]) handOver(id, by);
  expect((await found()).clerk_id).toBe(by.clerk);
  expect(ids(await ask(clerk, 1))[0]).toBe(id);
});

test('every clerk has made-up data to look at', async () => {
  for (const { account, phone } of rows<{ account: number; phone: string | null }>(
    `SELECT DISTINCT account, phone FROM mall_clerks JOIN accounts ON id = account`,
  )) {
    // Requests are made by phone number, so a clerk without one gets a number made from the
    // account: 7 becomes 19900001007.
    const number = phone ?? `1990000${1000 + account}`;
    run('UPDATE accounts SET phone = ? WHERE id = ?', number, account);
    const { orders, money } = (await figures(number)).mine.today;
    expect([orders, Number(money)].every((figure) => figure > 0)).toBe(true);
    for (const type of [0, 1] as const) expect((await ask(number, type)).list.length).toBeGreaterThan(0);
  }
});
