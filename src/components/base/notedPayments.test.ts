import 'vue';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Page } from '@/core/ownPage';
import type { PageToOpen } from '@/core/pages';
import { clearUserData, clearStorage, getStorageSync, setStorageSync } from '@/core/storage';
import type { Call } from '@/resources/base/call';
import { moneyText, timeChange } from '@/resources/base/format';
import { DAY, HOUR, MINUTE } from '@/resources/base/time';

/**
 * Runs all combinations of payment, answer, delay, and actions of the user in a simulated world, with the app's real
 * code for each seller. At the end nothing may have been paid twice, and the user must have read each result once.
 */

const SECOND = 1000;
/** Shortly before the next minute: a second attempt 15 seconds later has another time in its name. */
const NOON = new Date('2026-12-24T12:00:50').getTime();

/** What can be paid for. An order can have several payments, but only one may be charged. */
const things = {
  'an order of the mall': { seller: 'mall', sum: '12.00', hasOrders: true },
  'at a counter': { seller: 'mall', sum: '8.80', hasOrders: true, isMadeAnew: true },
  'a member card': { seller: 'mall', sum: '99.00', isMadeAnew: true },
  'an order of the storefront': { seller: 'storefront', sum: '31.90', hasOrders: true },
  环保金: { seller: 'recycling', sum: 30, isMadeAnew: true },
} satisfies Record<string, Thing>;
interface Thing {
  seller: 'mall' | 'storefront' | 'recycling';
  sum: number | string;
  hasOrders?: boolean;
  /** Each payment creates a new order or card. */
  isMadeAnew?: boolean;
}

interface Payment {
  id: number;
  thing: Thing;
  order: number;
  at: number;
  /** The time at which the seller's server learns that the money has arrived; Infinity if none was sent. */
  arrivesAt: number;
}

type Answer = 'yes' | 'no' | 'yes, but late' | 'nothing' | 'unsure';

/** The simulated world outside the app: servers, payment app and user. */
const world = {
  payments: [] as Payment[],
  paid: new Set<Payment>(),
  /** Orders that were closed without a payment. */
  closed: new Set<number>(),
  canTell: true,
  /** The seller's server fails once. */
  stumbles: false,
  isLoggedIn: true,
  hasNetwork: true,
  /** The network never answers any request. */
  isDead: false,
  /** The path of the request for which the sellers' servers answer "busy". */
  breaksDownOver: '',
  front: {} as Page,
  answer: 'yes' as Answer,
  /** The user's answer to "仍要付款吗？" and "仍要取消吗？". */
  agrees: false,
  questions: 0,
  /** The payments that the last question was about. */
  askedAbout: '',
  /** The payments about which the user has agreed to pay again. */
  agreedTo: new Set<string>(),
  /** The user has cancelled an order that may be paid. */
  hasCancelled: false,
  /** The amounts that the user has read to be paid. */
  read: [] as string[],
  faults: [] as string[],
  comeBack: () => {},
};

/** The sellers accept money that has arrived by now, unless its order is closed or paid already. */
function takeMoney() {
  const due = world.payments
    .filter((one) => one.arrivesAt <= Date.now())
    .sort((a, b) => a.arrivesAt - b.arrivesAt);
  for (const payment of due) {
    const isOver =
      world.closed.has(payment.order) || [...world.paid].some(({ order }) => order === payment.order);
    if (!isOver) world.paid.add(payment);
  }
}
function readPaid(sum: string) {
  world.read.push(sum);
  takeMoney();
  const count = [...world.paid].filter(({ thing }) => moneyText(thing.sum) === sum).length;
  const told = world.read.filter((one) => one === sum).length;
  if (told > count && world.canTell) world.faults.push('told of a payment that has not come, or twice');
}
const isPaid = (by: (payment: Payment) => boolean) => {
  takeMoney();
  return [...world.paid].some(by);
};

vi.mock('@/core/request', async (load) => {
  const real = await load<typeof import('@/core/request')>();
  const no = (words: string) => {
    throw new real.Refused(words);
  };
  const answers: Record<string, (asked: { id: number; searchTime: string }) => unknown> = {
    'api/payment/state': ({ id }) =>
      world.canTell ? { is_pay: Number(isPaid((one) => one.id === id)) } : no('尚未开放'),
    'api/payment/get_payments': ({ id }) => {
      const { order } = world.payments.find((one) => one.id === id)!;
      return isPaid((one) => one.order === order) ? no('订单已支付') : { list: [] };
    },
    'api/order/detail': ({ id }) => ({ detail: { is_pay: Number(isPaid(({ order }) => order === id)) } }),
    '/pointOrder/getOrderh': ({ id }) =>
      world.canTell ? { list: [{ orderState: Number(isPaid(({ order }) => order === id)) }] } : no('404'),
    '/recycle/getPayRecord?page=1&size=10000': ({ searchTime }) => {
      if (!world.canTell) no('404');
      takeMoney();
      return [...world.paid]
        .filter(
          ({ thing, arrivesAt }) =>
            thing.seller === 'recycling' && timeChange(arrivesAt).startsWith(searchTime),
        )
        .map(({ id, thing, arrivesAt }) => ({
          orderId: `R${id}`,
          money: thing.sum,
          payTime: timeChange(arrivesAt),
        }));
    },
  };
  return {
    ...real,
    async ask({ path }: Call<never, unknown>, asked: never) {
      if (world.isDead) await new Promise(() => {});
      if (!world.hasNetwork) throw new real.Unreachable();
      if (world.stumbles && world.payments.length) {
        world.stumbles = false;
        throw new real.Unreachable();
      }
      if (path === world.breaksDownOver) throw new real.ServerBusy('系统繁忙');
      return world.isLoggedIn ? answers[path]!(asked) : no('请先登录');
    },
  };
});
vi.mock('@/core/pages', () => ({
  stack: {
    get top() {
      return world.front;
    },
  },
  openPage: async () => {},
}));
vi.mock('@/core/dialogs', () => ({
  showLoading: () => () => {},
  showToast: () => {},
  async confirm(text: string, { confirmText = '' }) {
    const [, sum = text] = /^(?:今天|\d+月\d+日)\d\d:\d\d的付款 ¥([\d.]+)：/.exec(text) ?? [];
    if (text.includes('已到账')) readPaid(sum);
    if (!confirmText.startsWith('仍要')) return false;
    const [name] = text.split('：') as [string];
    world.askedAbout = name;
    if (confirmText === '仍要取消') return world.agrees;
    if (world.agreedTo.has(name)) world.faults.push('asked again');
    if (world.agrees) world.agreedTo.add(name);
    world.questions++;
    return world.agrees;
  },
}));
vi.mock('@/phone/native', () => ({
  nativePlugin: () => ({
    requestPayment: () =>
      new Promise<void>((resolve, reject) => {
        const { answer } = world;
        setTimeout(() => {
          world.comeBack();
          if (answer === 'yes') resolve();
          if (answer === 'no') reject(new Error());
          if (answer === 'unsure') reject(Object.assign(new Error(), { isUnsure: true }));
          if (answer === 'yes, but late') setTimeout(resolve, MINUTE);
        }, 3 * SECOND);
      }),
  }),
}));
vi.mock('@capacitor/app', () => ({
  App: {
    addListener: async (_: string, resume: () => void) => ((world.comeBack = resume), { remove() {} }),
  },
}));

/** Loads the app anew, as after a reload of the page. */
async function load() {
  const now = Date.now();
  vi.clearAllTimers();
  vi.setSystemTime(now);
  vi.resetModules();
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }));
  const { followPayments } = await import('./notedPayments');
  const { mallPayments: mall } = await import('../mall/orders/appPayment/noted');
  const { storefrontPayments: storefront } = await import('../storefront/noted');
  const { fundPayments: recycling, paidRecharges } = await import('../recycling/noted');
  const { requestPayment } = await import('@/phone/payment');
  return { followPayments, paidRecharges, requestPayment, sellers: { mall, storefront, recycling } };
}
let app: Awaited<ReturnType<typeof load>>;

/** What the app does when it starts, and after a login. */
const start = () => void (getStorageSync('payments') && app.followPayments());
const toFront = () => document.dispatchEvent(new Event('visibilitychange'));

const result: PageToOpen = ['result'];
let number = 0;

/** The user taps "付款". The money arrives after `late` ms. */
async function pay(thing: Thing, answer: Answer, late: number) {
  const { seller, sum, hasOrders, isMadeAnew } = thing;
  const payments = app.sellers[seller];
  if (!(await payments.confirmDespiteEarlierPayment())) return;
  const before = world.payments.findLast((one) => one.thing === thing);
  const id = ++number;
  const order = before && !isMadeAnew ? before.order : id;
  // A new payment at a counter replaces the last one.
  takeMoney();
  if (before && isMadeAnew && hasOrders && !world.paid.has(before)) world.closed.add(before.order);
  const known = seller === 'recycling' ? await app.paidRecharges(Date.now()) : undefined;
  const payment: Payment = { id, thing, order, at: Date.now(), arrivesAt: Date.now() + late };
  world.payments.push(payment);
  world.answer = answer;
  const bill = {
    sum,
    result,
    ...(seller === 'mall' && { id }),
    ...(hasOrders && { orders: [order] }),
    known: known?.map(({ orderId }) => orderId),
  };
  const end = await payments
    .pay(world.front, bill, (later) => app.requestPayment('wxpay', {}, later))
    .catch(() => 'left');
  if (end === 'paid') readPaid(moneyText(sum));
  if (end === 'unpaid' && late < Infinity) world.faults.push('a payment was called none');
}

const answers: Answer[] = ['yes', 'no', 'yes, but late', 'nothing', 'unsure'];
const sellers = {
  'can tell': { canTell: true, stumbles: false },
  'can’t tell': { canTell: false, stumbles: false },
  'stumbles once': { canTell: true, stumbles: true },
};
const times = { before: 0, '20 seconds later': 20 * SECOND, 'an hour later': HOUR, never: Infinity };

/** What happens to the page while the payment app is open. */
const pages: Record<string, () => unknown> = {
  stays: () => {},
  'is covered': () => (world.front = {} as Page),
  async 'is loaded anew'() {
    world.front = {} as Page;
    app = await load();
    start();
  },
  async 'is gone with the app'() {
    world.front = {} as Page;
    app = await load();
    await vi.advanceTimersByTimeAsync(10 * SECOND);
    start();
  },
  async 'is gone with the login'() {
    world.front = {} as Page;
    world.isLoggedIn = false;
    const stored = clearUserData();
    await vi.advanceTimersByTimeAsync(10 * SECOND);
    world.isLoggedIn = true;
    stored.forEach(([key, value]) => setStorageSync(key, value));
    start();
  },
};

const hasRead = ({ sum }: Thing) => world.read.includes(moneyText(sum));

/** Pays again, unless the user has read that it is paid. */
async function again(thing: Thing, agrees: boolean, answer: Answer = 'yes') {
  world.agrees = agrees;
  if (hasRead(thing)) return;
  void pay(thing, answer, answer === 'yes' ? 0 : Infinity);
  await vi.advanceTimersByTimeAsync(15 * SECOND);
  if (agrees) await app.sellers[thing.seller].confirmDespiteEarlierPayment();
}

/** The user taps "取消" for the order that they have tried to pay. */
async function cancel({ seller, ...thing }: Thing, agrees: boolean) {
  const { order } = world.payments.at(-1)!;
  world.agrees = agrees;
  if (!thing.hasOrders || hasRead({ seller, ...thing })) return;
  const wasPaid = isPaid((one) => one.order === order);
  if (!(await app.sellers[seller].confirmDespiteEarlierPayment(order)) || wasPaid) return;
  world.closed.add(order);
  world.hasCancelled = agrees;
}

const steps: Record<string, (thing: Thing) => unknown> = {
  nothing: () => {},
  'the same, and thinks again': (thing) => again(thing, false),
  'the same all the same': (thing) => again(thing, true),
  'the same, and calls that off': (thing) => again(thing, true, 'no'),
  'something else': (thing) => again({ ...thing, sum: '5.50' }, true),
  'cancels it, and thinks again': (thing) => cancel(thing, false),
  'cancels it all the same': (thing) => cancel(thing, true),
  async 'cancels another order all the same, and wants the same again'(thing) {
    if (thing.seller === 'recycling') return;
    // The money may have arrived meanwhile, but the app hasn't checked yet.
    await vi.advanceTimersByTimeAsync(2 * SECOND);
    world.agrees = true;
    if (!(await app.sellers[thing.seller].confirmDespiteEarlierPayment(++number)))
      world.faults.push('kept from cancelling');
    await again(thing, false);
  },
};

/** All that has gone wrong, checked some days later. */
function faults(thing: Thing) {
  takeMoney();
  const { payments, paid, agreedTo, hasCancelled, canTell, read } = world;
  const hasAgreed = agreedTo.size > 0;
  const left = payments.filter((one) => one.thing === thing && one.arrivesAt < Infinity);
  const taken = left.filter((one) => paid.has(one)).length;
  const told = read.filter((sum) => sum === moneyText(thing.sum)).length;
  const mayBeUntold = !canTell && thing.seller !== 'mall';
  return [
    ...world.faults,
    left.length > taken && !hasAgreed && !hasCancelled && 'money was turned away',
    left.length > 1 && !hasAgreed && 'paid twice, unasked',
    told > taken && (canTell || !hasCancelled) && 'told of a payment that never was, or twice',
    told < taken && !mayBeUntold && 'never told',
    read.some((sum) => !Number(sum)) && 'told without sum or time',
  ].filter(Boolean);
}

interface Way {
  thing: Thing;
  canTell: boolean;
  stumbles: boolean;
  answer: Answer;
  late: number;
  become: () => unknown;
  take: (thing: Thing) => unknown;
}

async function walk({ thing, canTell, stumbles, answer, late, become, take }: Way) {
  vi.setSystemTime(NOON);
  clearStorage();
  Object.assign(world, {
    canTell,
    stumbles,
    isLoggedIn: true,
    front: {},
    questions: 0,
    read: [],
    faults: [],
  });
  Object.assign(world, { payments: [], paid: new Set(), closed: new Set(), agreedTo: new Set() });
  world.hasCancelled = false;
  void pay(thing, answer, late);
  await vi.advanceTimersByTimeAsync(SECOND);
  await become();
  await vi.advanceTimersByTimeAsync(NOON + 19 * SECOND - Date.now());
  await take(thing);
  for (const wait of [MINUTE, 70 * MINUTE, DAY]) {
    await vi.advanceTimersByTimeAsync(wait);
    toFront();
    await vi.advanceTimersByTimeAsync(MINUTE);
  }
  const { questions } = world;
  const isFree =
    (await app.sellers[thing.seller].confirmDespiteEarlierPayment()) && world.questions === questions;
  const isLeft = getStorageSync('payments');
  return [...faults(thing), ...(isFree ? [] : ['kept from paying']), ...(isLeft ? ['left over'] : [])];
}

/**
 * Combinations that don't happen: the payment app says "yes" but no money arrives, or "no" although some arrives later.
 */
const isImpossible = ({ answer, late, canTell }: Way) =>
  answer === 'no' ? late < Infinity && (late > 0 || !canTell) : answer.startsWith('yes') && late === Infinity;

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  app = await load();
});

test('every way that a payment can go', async () => {
  const failed: string[] = [];
  for (const [name, thing] of Object.entries(things))
    for (const [manner, seller] of Object.entries(sellers))
      for (const answer of answers)
        for (const [time, late] of Object.entries(times))
          for (const [page, become] of Object.entries(pages))
            for (const [step, take] of Object.entries(seller.stumbles ? { nothing() {} } : steps)) {
              const way = { thing, ...seller, answer, late, become, take };
              const found = isImpossible(way) ? [] : await walk(way);
              if (found.length)
                failed.push(
                  `${name}, whose seller ${manner}: says ${answer}, money ${time}, page ${page}, then ${step}: ${found.join(', ')}`,
                );
            }
  expect(failed).toEqual([]);
});

test('several payments are one question, and a clock that was ahead keeps none of them', async () => {
  vi.setSystemTime(NOON + 365 * DAY);
  clearStorage();
  Object.assign(world, { payments: [], paid: new Set(), canTell: true, agrees: true, agreedTo: new Set() });
  for (const name of ['an order of the mall', 'a member card'] as const) {
    void pay(things[name], 'unsure', Infinity);
    await vi.advanceTimersByTimeAsync(MINUTE);
  }
  vi.setSystemTime(NOON);
  toFront();
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(await app.sellers.mall.confirmDespiteEarlierPayment(world.payments[0]!.order)).toBe(true);
  expect(world.askedAbout).toBe('2笔付款，共¥111.00');
  await vi.advanceTimersByTimeAsync(DAY + MINUTE);
  toFront();
  await vi.advanceTimersByTimeAsync(SECOND);
  expect(getStorageSync('payments')).toBe('');
});

test('whoever pays all the same is asked once, also where one payment has come and another is in doubt', async () => {
  vi.setSystemTime(NOON);
  clearStorage();
  Object.assign(world, { payments: [], paid: new Set(), canTell: true, agrees: true, hasNetwork: false });
  // The user pays in two windows of the browser.
  void pay(things['an order of the mall'], 'unsure', 0);
  void pay(things['a member card'], 'unsure', Infinity);
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  Object.assign(world, { hasNetwork: true, questions: 0 });
  expect(await app.sellers.mall.confirmDespiteEarlierPayment()).toBe(true);
  expect(world.questions).toBe(1);
});

test('on a dead line people wait ten seconds for what has come of a payment', async () => {
  clearStorage();
  Object.assign(world, { payments: [], paid: new Set(), isDead: true });
  const ends: unknown[] = [];
  for (const said of ['yes', 'no'] as const)
    void app.sellers.mall
      .pay(world.front, { sum: 5, result, id: said }, async () => said)
      .then((end) => ends.push(end));
  await vi.advanceTimersByTimeAsync(11 * SECOND);
  expect(ends).toEqual(['unsure', 'unpaid']);
  // Before the next payment the user is still asked about the unsure one.
  Object.assign(world, { agrees: true, askedAbout: '' });
  void app.sellers.mall.confirmDespiteEarlierPayment().then((end) => ends.push(end));
  await vi.advanceTimersByTimeAsync(11 * SECOND);
  world.isDead = false;
  expect([ends.at(-1), world.askedAbout]).toEqual([true, expect.stringMatching('¥5.00')]);
});

test('in an app that stays open people hear of what comes late, and a lost network says nothing', async () => {
  vi.setSystemTime(NOON);
  clearStorage();
  Object.assign(world, { payments: [], paid: new Set(), canTell: true, read: [], hasNetwork: false });
  void pay(things['a member card'], 'yes', 5 * MINUTE);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(world.read).toEqual([]);
  world.hasNetwork = true;
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect(world.read).toEqual(['99.00']);

  // If the seller's server can't say, the payment app's answer counts, even a late one.
  world.canTell = false;
  void pay(things['an order of the storefront'], 'yes, but late', 0);
  await vi.advanceTimersByTimeAsync(30 * SECOND);
  expect(world.read).toEqual(['99.00']);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(world.read).toEqual(['99.00', '31.90']);
});

test.each([
  ['a member card', 'api/payment/state', '99.00'],
  ['环保金', '/recycle/getPayRecord?page=1&size=10000', '30.00'],
] as const)(
  'a seller that breaks down over %s hasn’t said that it can’t tell',
  async (thing, question, sum) => {
    vi.setSystemTime(NOON);
    clearStorage();
    Object.assign(world, { payments: [], paid: new Set(), canTell: true, read: [] });
    void pay(things[thing], 'yes', 5 * MINUTE);
    await vi.advanceTimersByTimeAsync(SECOND);
    world.breaksDownOver = question;
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(world.read).toEqual([]);
    world.breaksDownOver = '';
    await vi.advanceTimersByTimeAsync(5 * MINUTE);
    expect(world.read).toEqual([sum]);
  },
);
