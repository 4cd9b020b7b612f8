/*
 * Plays the life of a pickup through the server's routes: a resident books it, a recycler takes
 * it, sets a price and pays, or it is given back, cancelled or left to lapse. The results are read
 * back as balances, order states, lists and notices. All tests share one database and the same
 * accounts, so pickups and money from earlier tests are still there in later ones. Most checks
 * therefore compare with a value read before, or look for certain ids, but the balances test has
 * to run before any payment, and the periodic test before the lapse test adds more series.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { accountByPhone, demo, newSession } from '../base/accountRecords';
import { openDatabase, row, run } from '../base/database';
import { runDueJobs } from '../base/due';
import { ecoFund } from './ecoFund';
import { ownServer } from '../base/answer';
import './pickup';
import './recycler';
import '../account/role';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/**
 * Logs an account in and returns its id with a way to send requests as this user. It reads the
 * account from the database, so it can only be called once that is open.
 */
const person = (phone: string) => {
  const { id } = accountByPhone(phone)!;
  const token = newSession(id);
  return {
    id,
    async ask(path: string, data: object = {}) {
      const headers = { token, 'content-type': 'application/json' };
      const answer = await ownServer.request(path, { method: 'POST', headers, body: JSON.stringify(data) });
      const body = await answer.json();
      // A success gives the `data` of the answer, or the whole body if there is none, which is why
      // some tests look for `code: 200`. A refusal gives its message as a plain string, so tests
      // compare it directly with the expected text.
      return answer.ok ? (body.data ?? body) : body.message;
    },
  };
};
type Person = ReturnType<typeof person>;
let resident: Person, recycler: Person, other: Person;

beforeAll(() => {
  openDatabase();
  [resident, recycler, other] = [person(demo.resident), person(demo.recycler), person(demo.owner)];
  // Makes the third account a recycler too, as two are needed to compete for a pickup. Name and
  // phone are copied from its account.
  run(
    `INSERT INTO recyclers (account, name, phone, identity, at)
     SELECT id, name, phone, ?, 0 FROM accounts WHERE id = ?`,
    '110101198605120037',
    other.id,
  );
});

// Puts the real clock back even if a test fails halfway. Otherwise the later bookings would count
// their days from the faked date.
afterEach(() => void vi.useRealTimers());

/**
 * A valid booking for tomorrow from 10:00 to 12:00. `more` is spread last, so a test can replace
 * any field, also with an invalid value.
 */
const booking = (more: object = {}) => {
  const day = timeChange(Date.now() + DAY).slice(0, 10);
  return {
    receiverContact: '林晓梅',
    receiverMobile: demo.resident,
    receiverAddress: '滨江花园',
    detailed: '滨江花园3号楼',
    longitude: 116.397,
    latitude: 39.909,
    remark: '',
    recycleImgEntities: [],
    recycleOrderitmEntities: [{ name: '旧报纸', weight: '10', section: '5-10kg', images: '', price: '9.00' }],
    subscribeTime: `${day} 10:00`,
    subscribeendTime: `${day} 12:00`,
    ...more,
  };
};
/**
 * Only for bookings that should succeed: a refusal is a string, and its `id` would be undefined.
 */
const book = async (more?: object) =>
  (await resident.ask('/recycleOrder/addOrder', booking(more))).id as number;
/**
 * Taking, giving back, cancelling and pricing all use this one route; the sender and the change
 * decide which it is. In `orderStatus`, 0 is waiting, 1 paid, 2 taken and 3 cancelled.
 */
const update = (who: Person, id: number, change: object) =>
  who.ask('/recycleOrder/upateOrder', { id, ...change });
/**
 * The newest notice of a person. `about` narrows the search to notices with that text, for moments
 * when several arrive in no fixed order.
 */
const lastNotice = ({ id }: Person, about = '') =>
  row<{ content: string }>(
    'SELECT content FROM notices WHERE account = ? AND instr(content, ?) ORDER BY id DESC',
    id,
    about,
  )?.content;
/**
 * The payer is always `recycler`, so a test must let this one take the pickup first.
 */
const pay = (id: number) => recycler.ask('/recycleOrder/payMoneyOrder', { id });

test('the balances of the demo accounts match their records', () => {
  // Amounts are in cents. `map` hands over `balance` without its object and with the index as a
  // second argument, so `balance` must not need `this` or react to that argument.
  expect([resident.id, recycler.id].map(ecoFund.balance)).toEqual([128_60, 50_00]);
});

test('only one of two recyclers gets a pickup, and twenty payment requests pay once', async () => {
  const id = await book();
  const answers = await Promise.all([recycler, other].map((who) => update(who, id, { orderStatus: 2 })));
  expect(answers.filter((answer) => answer === '订单已被接单')).toHaveLength(1);
  // Either recycler may win the race. If `other` did, the pickup is given back and taken again, so
  // that from here on `recycler` has it.
  if (answers[0] === '订单已被接单') {
    await update(other, id, { orderStatus: '0' });
    await update(recycler, id, { orderStatus: 2 });
  }
  // The same request again, as after a lost answer, succeeds as well.
  expect(await update(recycler, id, { orderStatus: 2 })).toMatchObject({ code: 200 });
  expect(await update(other, id, { orderStatus: 2 })).toBe('订单已被接单');
  expect(await update(recycler, id, { payMoney: '12.345' })).toBe('请输入正确的金额');
  await update(recycler, id, { payMoney: '12.34' });

  const before = [resident.id, recycler.id].map(ecoFund.balance);
  await Promise.all(Array.from({ length: 20 }, () => pay(id)));
  // Twenty requests at once move 12.34 yuan a single time: the resident gains 1234 cents and the
  // recycler loses the same.
  expect([resident.id, recycler.id].map(ecoFund.balance)).toEqual([before[0]! + 12_34, before[1]! - 12_34]);
  expect(await update(resident, id, { orderStatus: '3' })).toBe('订单已完成');
});

test('a payment beyond the balance changes nothing', async () => {
  const id = await book();
  await update(recycler, id, { orderStatus: 2 });
  // 9999 yuan is far more than the recycler's 50.00 at the start. The failed payment must leave
  // both balances and the state "taken" as they were.
  await update(recycler, id, { payMoney: 9999 });
  const before = [resident.id, recycler.id].map(ecoFund.balance);
  expect(await pay(id)).toBe('余额不足');
  expect([resident.id, recycler.id].map(ecoFund.balance)).toEqual(before);
  expect(await recycler.ask('/recycleOrder/selectOrder', { id })).toMatchObject({ orderStatus: '2' });
});

test('only recyclers see a waiting pickup, and only the one who took it sees the phone number', async () => {
  const id = await book();
  const look = (who: Person) => who.ask('/recycleOrder/selectOrder', { id });
  const shownNumber = async (who: Person) => (await look(who)).receiverMobile;
  const masked = '138****0001';
  // A user who neither booked the pickup nor is a recycler is told that it doesn't exist.
  expect(await look(person(demo.tenant))).toBe('订单不存在');
  const [waiting] = await recycler.ask(
    '/recycleOrder/recycleOrderDistance?longitude=116.397&latitude=39.909',
  );
  // The first pickup in the list isn't checked to be the one just booked, so only the asterisks
  // are expected there, not the exact number.
  expect([waiting.receiverMobile, await shownNumber(recycler)]).toEqual([
    expect.stringContaining('****'),
    masked,
  ]);
  await update(recycler, id, { orderStatus: 2 });
  expect(await shownNumber(recycler)).toBe(demo.resident);
  // A price of 0 lets the payment succeed whatever the balance is.
  await update(recycler, id, { payMoney: '0' });
  await pay(id);
  const { list } = await recycler.ask('/recycleOrder/recoveryOrder/1/100', { orderStatus: '1', regular: '' });
  // Once the pickup is paid, its recycler sees the masked number again, in the list as well as in
  // the order.
  expect([list[0].receiverMobile, await shownNumber(recycler)]).toEqual([masked, masked]);
  expect(await shownNumber(resident)).toBe(demo.resident);
});

test('only the recycler who took a pickup can change it, or give it back', async () => {
  const id = await book();
  expect(await update(resident, id, { orderStatus: 2 })).toBe('您还不是回收员');
  await update(recycler, id, { orderStatus: 2 });
  for (const change of [{ orderStatus: '0' }, { orderStatus: '3' }, { payMoney: 1 }])
    expect(await update(other, id, change)).toBe('订单已被接单');
  expect(await other.ask('/recycleOrder/selectOrder', { id })).toBe('订单已被接单');
  await update(recycler, id, { payMoney: 1 });
  await update(recycler, id, { orderStatus: '0' });
  // The next recycler agrees on a new price.
  expect(await resident.ask('/recycleOrder/selectOrder', { id })).toMatchObject({ payMoney: null });
  expect(lastNotice(resident)).toMatch(/^回收员来不了.*的上门回收了/);
  // For a recycler, the state 0 also lists the pickups they gave back. The entry stays in the
  // list, but the order itself is closed to them once another recycler has taken it.
  const mine = await recycler.ask('/recycleOrder/recoveryOrder/1/100', { orderStatus: '0', regular: '' });
  expect(mine.list.map((pickup: { id: number }) => pickup.id)).toContain(id);
  await update(other, id, { orderStatus: 2 });
  expect(await recycler.ask('/recycleOrder/selectOrder', { id })).toBe('订单已被接单');
  await update(resident, id, { orderStatus: '3' });
  expect(lastNotice(other)).toMatch(/滨江花园3号楼的上门回收已被住户取消/);
});

test("a recycler's list begins with the next visit, and paid pickups come last", async () => {
  const on = (days: number) => {
    const day = timeChange(Date.now() + days * DAY).slice(0, 10);
    return book({ subscribeTime: `${day} 10:00`, subscribeendTime: `${day} 12:00` });
  };
  // The paid pickup has the earliest visit, tomorrow. An order by date alone would put it first,
  // so this shows that payment counts before the date.
  const [soon, later, done] = [await on(2), await on(9), await on(1)];
  for (const id of [soon, later, done]) await update(recycler, id, { orderStatus: 2 });
  await update(recycler, done, { payMoney: 0 });
  await pay(done);
  expect(lastNotice(resident)).toBe('上门回收已完成。');
  const { list } = await recycler.ask('/recycleOrder/recoveryOrder/1/100', { orderStatus: '', regular: '' });
  const ids = list.map(({ id }: { id: number }) => id);
  // Filtering keeps the order of the list and drops the pickups of other tests.
  expect(ids.filter((id: number) => [soon, later, done].includes(id))).toEqual([soon, later, done]);
});

test('a pickup that was given back is not counted for the recycler, even after it was cancelled', async () => {
  const taken = await recycler.ask('/recycleOrder/ordersize');
  const id = await book();
  await update(recycler, id, { orderStatus: 2 });
  expect(await recycler.ask('/recycleOrder/ordersize')).toBe(taken + 1);
  await update(recycler, id, { orderStatus: '0' });
  await update(resident, id, { orderStatus: '3' });
  expect(await recycler.ask('/recycleOrder/ordersize')).toBe(taken);
});

test('a paid periodic pickup books the next one, until it is cancelled', async () => {
  const id = await book({ regular: 1, subscribeend: '7' });
  await update(recycler, id, { orderStatus: 2 });
  await update(recycler, id, { payMoney: 0 });
  await pay(id);
  const periodic = async () =>
    (await resident.ask('/recycleOrder/order/1/6', { orderStatus: null, regular: 1 })).list;
  // The newest booking comes first. The first visit is tomorrow and the interval 7 days, so the
  // next one is 1 + 7 = 8 days from now.
  const [next, last] = await periodic();
  expect(last).toMatchObject({ id, orderStatus: '1', regular: '1' });
  expect(next).toMatchObject({ orderStatus: '0', subscribeend: '7', payMoney: null, deliveryId: null });
  expect(next.subscribeTime).toBe(`${timeChange(Date.now() + 8 * DAY).slice(0, 10)} 10:00`);
  await update(resident, next.id, { orderStatus: '3' });
  // Still two: cancelling the next visit ends the series instead of booking a third.
  expect(await periodic()).toHaveLength(2);
});

test('a pickup that no recycler takes lapses after its day, the resident is notified, and its series continues', async () => {
  const inSeries = { regular: 1, subscribeend: '3' };
  const [single, series, taken, late] = [
    await book(),
    await book(inSeries),
    await book(inSeries),
    await book(inSeries),
  ];
  for (const id of [taken, late]) await update(recycler, id, { orderStatus: 2 });
  const pool = async () =>
    ((await recycler.ask('/recycleOrder/recycleOrderDistance?longitude=&latitude=')) as { id: number }[]).map(
      ({ id }) => id,
    );
  const status = async (id: number) => (await resident.ask('/recycleOrder/selectOrder', { id })).orderStatus;
  // Moves the clock on from its present time, which may already be faked, so calls add up. Only
  // `Date` is faked, so real timers keep working during requests. The due jobs are run by hand.
  const pass = (days: number, ...time: [hours: number, minutes: number]) => {
    const then = new Date(Date.now() + days * DAY).setHours(...time, 0, 0);
    vi.useFakeTimers({ toFake: ['Date'], now: then });
    runDueJobs();
  };

  // One minute before the end of the visit's day, both untaken pickups are still offered.
  pass(1, 23, 59);
  expect(await pool()).toEqual(expect.arrayContaining([single, series]));
  // The servers were stopped for four nights.
  pass(4, 9, 0);
  expect(await Promise.all([single, series, taken].map(status))).toEqual(['3', '3', '2']);
  expect(await update(other, single, { orderStatus: 2 })).toBe('订单已取消');
  const waiting = async () =>
    (await resident.ask('/recycleOrder/order/1/6', { orderStatus: '0', regular: 1 })).list;
  const list = await waiting();
  // The visits of the series fall on days 1, 4 and 7 from the booking. The clock is now on day 5,
  // so day 4 is skipped and the next visit is day 7, two days ahead.
  const day = timeChange(Date.now() + 2 * DAY).slice(0, 10);
  const next = { subscribeTime: `${day} 10:00`, subscribeendTime: `${day} 12:00` };
  // The series also continues for pickups that were taken, but never paid.
  expect(list).toMatchObject([next, next, next]);
  const open = await pool();
  expect([single, series, taken, list[0].id].map((id) => open.includes(id))).toEqual([
    false,
    false,
    false,
    true,
  ]);
  // Several pickups lapse at that moment, in any order.
  expect(lastNotice(resident, '下一次')).toMatch(/上门回收没有回收员能来，已取消。下一次定期回收是/);

  // A pickup that is given back after its day lapses at once.
  await update(recycler, taken, { orderStatus: '0' });
  runDueJobs();
  expect(await status(taken)).toBe('3');
  // The next one of its series was booked before, so the notice doesn't name it.
  expect(lastNotice(resident)).toMatch(/没有回收员能来，已取消。$/);
  // A recycler who came late can still pay, and the series isn't continued twice.
  await update(recycler, late, { payMoney: 0 });
  await pay(late);
  expect(await status(late)).toBe('1');
  // Still the three visits booked when the day had passed: one each for `series`, `taken` and
  // `late`.
  expect(await waiting()).toHaveLength(3);
  const { list: givenBack } = await recycler.ask('/recycleOrder/recoveryOrder/1/100', {
    orderStatus: '0',
    regular: '',
  });
  // The pickup has lapsed to state 3 by now, yet the recycler who gave it back still finds it
  // under 0.
  expect(givenBack).toContainEqual(expect.objectContaining({ id: taken }));
});

test.each([
  [{ recycleOrderitmEntities: [] }, '请选择回收物品'],
  [
    { recycleOrderitmEntities: [{ name: '', section: '', images: '', weight: '', price: '9' }] },
    '请选择回收物品',
  ],
  [{ receiverMobile: '' }, '请添加地址'],
  [{ subscribeTime: '2020-01-01 10:00', subscribeendTime: '2020-01-01 12:00' }, '预约时间已过，请重新选择'],
  [{ subscribeTime: '2020-01-01 10:00' }, '请选择回收时间'],
  [{ subscribeTime: '9999-02-30 10:00', subscribeendTime: '9999-02-30 12:00' }, '请选择回收时间'],
  [{ regular: 1, subscribeend: '0' }, '定期天数须为1以上的整数'],
])('a booking with %o is refused', async (more, reason) =>
  expect(await resident.ask('/recycleOrder/addOrder', booking(more))).toBe(reason),
);
