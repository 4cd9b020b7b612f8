import {
  expect,
  test,
  type BrowserContext,
  type Locator,
  type Page,
  type Request,
  type Route,
} from '@playwright/test';
import { inFull } from './inFull';
import { meetPlainServers, ways } from './plainServers';
import { identityText } from '@/resources/account/account';

export const PASSWORD = 'demo1234';
export const people = {
  resident: '13800000001',
  recycler: '13800000002',
  owner: '13800000003',
  /** Has a shop in the mall. */
  merchant: '13800000008',
  /** Runs the mall. */
  admin: '13800000009',
  /** Works in one of the mall's stores. */
  clerk: '13800000010',
};

const worker = (process.env.TEST_WORKER_INDEX ?? '').padStart(4, '0');
let phones = 0;
/** A phone number that isn't registered, and that no parallel test uses. */
export const newPhone = () => `139${worker}${String(++phones).padStart(4, '0')}`;

export async function smsCode(page: Page, phone: string) {
  const answer = await page.request.get(`/local/sms/${phone}`);
  return answer.text();
}

/** Registers a user by requests to the server, for flows that begin after the registration. */
export async function register(page: Page, phone = newPhone()) {
  await page.request.get(`/send/${phone}`);
  const data = { phone, pws: PASSWORD, code: await smsCode(page, phone) };
  expect(await (await page.request.post('/phone/register', { data })).json()).toMatchObject({ code: 200 });
  return phone;
}

/** Logs a user in by a request to the server. */
export async function logIn(page: Page, phone: string) {
  const data = { phone, pws: PASSWORD };
  return (await page.request.post('/phone/login', { data })).json();
}

/** Opens the app as a user who has logged in earlier. `at` is the app's origin, if it differs from the server's. */
export async function openAs(page: Page, phone: string, route = 'pages/index/index', at?: string) {
  const account = await logIn(page, phone);
  await page.addInitScript(
    ({ identity, ...account }) => {
      // This script also runs in web pages within a frame, and after each reload.
      if (parent !== window || localStorage.getItem('launchFlag')) return;
      const stored = { launchFlag: true, accessToken: account.uuid, userInfo: account, identity };
      for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value));
    },
    {
      ...account,
      nickName: account.name,
      avatarUrl: account.headerimg && test.info().project.use.baseURL + account.headerimg,
      identity: identityText(account.userpower),
    },
  );
  await open(page, route, at);
  return account as { id: number; uuid: string; phone: string };
}

/** Logs in a merchant, and opens a page of their shop's office, with `mch_id` in its address. */
export async function openOfficeAs(
  page: Page,
  phone: string,
  route = 'plugins/mch/mch/myshop/myshop',
  at?: string,
) {
  const account = await openAs(page, phone, undefined, at);
  const { data } = await (
    await page.request.get('/web/index.php?r=api/mch/mch_status&is_review_status=1', {
      headers: { 'X-Access-Token': account.uuid },
    })
  ).json();
  await page.evaluate((session) => localStorage.setItem('MCH2019', JSON.stringify(session)), data);
  const { id } = data.mch as { id: number };
  await open(page, `${route}${route.includes('?') ? '&' : '?'}mch_id=${id}`, at);
  return { ...account, mch_id: id, token: data.token as string };
}

/** Turns the browser's data saver on, so that the app doesn't prefetch screens: a flow opens few of them. */
const savingData = `Object.defineProperty(NetworkInformation.prototype, 'saveData', { configurable: true, value: true })`;

/** The test id of the flow that has opened each browser context. */
const contextOwners = new Map<BrowserContext, string>();
/** Closes further browser contexts that earlier flows have opened: they would slow down all later flows. */
async function closeEarlierContexts(page: Page) {
  const flow = test.info().testId;
  for (const context of page.context().browser()!.contexts())
    if (!contextOwners.has(context)) contextOwners.set(context, flow);
  for (const [context, owner] of contextOwners)
    if (owner !== flow) {
      contextOwners.delete(context);
      await context.close();
    }
}

const pendingRequests = new WeakMap<Page, Set<Request>>();
/** The page's requests without an answer so far; the first call begins to record them. */
function pendingOf(page: Page) {
  let pending = pendingRequests.get(page);
  if (!pending) {
    pendingRequests.set(page, (pending = new Set()));
    page.on('request', (request) => request.resourceType() === 'fetch' && pending!.add(request));
    for (const end of ['requestfinished', 'requestfailed'] as const)
      page.on(end as 'requestfinished', (request) => pending!.delete(request));
  }
  return pending;
}

/**
 * Waits until all requests of the page are answered and their results are shown. Ignores requests to addresses that
 * match `except`, which a flow holds back itself.
 */
export async function answered(page: Page, except?: RegExp) {
  const nextFrame = () =>
    page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  await nextFrame();
  await expect
    .poll(() => [...pendingOf(page)].filter((request) => !except?.test(request.url())).length)
    .toBe(0);
  await nextFrame();
}

/** Reloads the page after all requests are answered: a reload would cancel them. */
export async function reload(page: Page) {
  await answered(page);
  await page.reload();
}

/**
 * Lets only the first request to this address fail, or answers it by `answer`; all others reach the server.
 * Playwright's own option `times: 1` would leave requests hanging that are pending at that moment.
 */
export async function onlyFirst(
  page: Page,
  path: string | RegExp,
  answer: (route: Route) => unknown = (route) => route.abort(),
) {
  let isFirst = true;
  await page.route(path, (route) => {
    if (!isFirst) return route.fallback();
    isFirst = false;
    return answer(route);
  });
}

/** Reloads the page until it shows something that a server or another user does in the background. */
export const comesLater = (page: Page, wanted: string | Locator) =>
  expect(async () => {
    const shown = (typeof wanted === 'string' ? top(page).getByText(wanted) : wanted).first();
    await answered(page);
    if (!(await shown.isVisible())) await page.reload();
    await expect(shown).toBeVisible({ timeout: 5000 });
  }).toPass();

/** Opens a route of the app; `at` is the app's origin, if it differs from the server's. */
export async function open(page: Page, route: string, at = '') {
  pendingOf(page);
  await closeEarlierContexts(page);
  const way = ways.find((name) => name === test.info().project.name);
  if (way) await meetPlainServers(page.context(), way);
  await page.addInitScript(savingData);
  await page.goto(`${at}/#/${route}`);
  // If the app was running, the previous page stays in front for a moment.
  await page.waitForFunction(() => history.state?.key && !document.querySelector('.opening'));
  await expect(top(page)).toBeVisible();
  // New pages ignore taps for a moment, and Playwright doesn't know of that.
  await settled(page);
}

/**
 * Waits until a new page or overlay accepts taps. For a moment it ignores them, and "back" as well: the user may have
 * meant what was there before.
 */
export const settled = (page: Page) => page.locator('.settling').waitFor({ state: 'detached' });

/** The page in front; covered ones stay in the document. */
export const top = (page: Page) => page.locator('section[data-route]:not(.covered)');

export const isAt = (page: Page, route: string | RegExp) =>
  expect(top(page)).toHaveAttribute('data-route', route);

/** A button of the page in front, by its whole name. */
export const button = (page: Page, name: string | RegExp) =>
  top(page).getByRole('button', { name, exact: true });
export const tap = (page: Page, name: string | RegExp) => button(page, name).click();
/** Taps a button that may also stand in an overlay: a sheet or a dialog. */
export const tapAnywhere = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

/** Expects an error message under a field of a form. */
export const fault = (page: Page, text: string) =>
  expect(page.getByRole('alert').getByText(text, { exact: true }).filter({ visible: true })).toBeVisible();

/** Expects this text in the clipboard; writing it takes the browser a moment. */
export const copied = (page: Page, text: string) =>
  expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(text);

/** Expects that the app has shown this message since the last tap, if only for a moment. */
export const toast = (page: Page, text: string) =>
  expect
    .poll(() => page.evaluate(() => [...(window.said ?? [])]))
    .toContainEqual(expect.stringContaining(text));

/** Goes from the login prompt to the page for the password. */
export async function toLogin(page: Page) {
  await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '去登录' }).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await isAt(page, 'pages/owner/login/login');
}

/** Ticks the agreement on a page or a sheet. */
export const agree = (where: Locator, what = '同意协议') => where.getByLabel(what).locator('..').click();

export async function loginByPassword(page: Page, phone: string) {
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page).getByPlaceholder('请输入密码').fill(PASSWORD);
  await agree(top(page));
  await tap(page, '登录');
}

/** Waits for the next hour if fewer than 5 minutes of this one are left: seckill sales change on the hour. */
export async function sameHour(page: Page) {
  const left = 3600_000 - (Date.now() % 3600_000);
  if (left < 300_000) await page.waitForTimeout(left + 1000);
}

/** Sends requests to the mall without the app: for the user with the login token `uuid`, or for a visitor. */
export const mallAs =
  (page: Page, uuid = '') =>
  async (route: string, form: Record<string, string | number> = {}) => {
    const answer = await page.request.post(`/web/index.php?r=api/${route}`, {
      headers: { 'X-Access-Token': uuid },
      form: inFull(route, form),
    });
    const { code, msg, data } = await answer.json();
    expect(code, `${route}: ${msg}`).toBe(0);
    return data;
  };
export type Mall = ReturnType<typeof mallAs>;

/** Saves an address of a user in the mall, by a request; `changes` replace values of the usual address. */
export function saveAddress(page: Page, uuid: string, changes: Record<string, string | number> = {}) {
  const usual = { name: '周小满', mobile: '13900001357', district_id: 110101, detail: '和平路36号' };
  return mallAs(page, uuid)('user/address_save', { ...usual, ...changes }) as Promise<{ id: number }>;
}

/**
 * Orders one piece of each line from a shop, by requests. `delivery` can name the delivery (`send_type`) and the shop
 * (`mch_id`). Answers the payment's id.
 */
export async function orderGoods(mall: Mall, lines: object[], delivery: object = {}) {
  const goods_list = lines.map((line) => ({ attrs: [], num: 1, cat_id: 0, ...line }));
  const list = [{ mch_id: 0, send_type: '', ...delivery, goods_list }];
  const form_data = JSON.stringify({ name: '周小满', mobile: '13900001357', list });
  return (await mall('order/pay_data', await mall('order/submit', { form_data }))).id as number;
}

/** Pays in the payment provider's app, which notifies the mall. */
export async function payOutside(page: Page, mall: Mall, id: number) {
  const { body } = await mall('payment/pay_data', { id, pay_type: 'alipay' });
  const no = new URLSearchParams(body).get('out_trade_no');
  await page.request.post('/local/provider/pay', { data: { no, provider: 'alipay' } });
}

/** Buys one piece of each line in the mall and receives the order, by requests. Answers the order's id. */
export async function getGoods(page: Page, uuid: string, lines: object[]) {
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  const id = await orderGoods(mall, lines, { send_type: 'offline' });
  await mall('payment/pay_buy_huodao', { id });
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  // The simulated clerk hands over an order as soon as its buyer has opened the code.
  await mall('order/clerk_qr_code', { id: order.id });
  await expect.poll(async () => (await mall('order/detail', { id: order.id })).detail.is_confirm).toBe(1);
  return order.id as number;
}

/** The buttons that a user without a pay password taps to confirm, by payment method. */
const confirmations = {
  支付宝: ['确认付款'],
  微信支付: ['确认付款'],
  账户余额: ['暂不设置', '确定'],
  货到付款: [],
};
export type PayMethod = keyof typeof confirmations;

/** Chooses a payment method in the mall's panel, without confirming the payment. */
export async function choosePayment(page: Page, method: PayMethod) {
  const panel = page.getByRole('dialog', { name: '支付方式' });
  await panel.getByRole('radio', { name: method }).click();
  await panel.getByRole('button', { name: '提交订单' }).click();
}

/** Chooses a payment method in the mall's panel, and confirms the payment. */
export async function payBy(page: Page, method: PayMethod) {
  await choosePayment(page, method);
  for (const name of confirmations[method]) await tapAnywhere(page, name);
}

/** Swipes over an element with one finger. */
export async function swipe(page: Page, target: Locator, direction: 'left' | 'up' | 'down' = 'left') {
  const box = (await target.boundingBox())!;
  const phone = await page.context().newCDPSession(page);
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const pointAt = (distance: number) =>
    ({
      left: { x: box.x + 300 - distance, y },
      up: { x, y: y - distance },
      down: { x, y: box.y + 40 + distance },
    })[direction];
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', distance?: number) =>
    phone.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: distance === undefined ? [] : [pointAt(distance)],
    });
  // The finger moves on without waiting until the page has handled each step.
  const handled = [touch('touchStart', 0)];
  for (const distance of [50, 100, 150, 200]) {
    await page.waitForTimeout(16);
    handled.push(touch('touchMove', distance));
  }
  await Promise.all([...handled, touch('touchEnd')]);
}

/** Resolves when the user has paid in the provider's app. The app's page gets no answer: it is lost. */
export const paidElsewhere = (page: Page) =>
  new Promise<void>((resolve) => {
    void page.route('**/local/provider/pay', async (route) => void (await route.fetch(), resolve()));
  });

/**
 * Resolves when the user has paid in the provider's app, before the server is notified of it: that only happens when
 * the returned function is called.
 */
export const paidUnheard = (page: Page) =>
  new Promise<() => Promise<unknown>>((resolve) => {
    void page.route('**/local/provider/pay', async (route) => {
      const sent = route.request();
      const { request } = page.context();
      await route.fulfill({ json: { data: null } });
      resolve(() => request.post(sent.url(), { headers: sent.headers(), data: sent.postData()! }));
    });
  });

/** Simulates that the user switches to another app and back. */
export const toFront = (page: Page) =>
  page.evaluate(async () => {
    for (const value of [true, false]) {
      Object.defineProperty(document, 'hidden', { configurable: true, value });
      document.dispatchEvent(new Event('visibilitychange'));
      await new Promise((resolve) => setTimeout(resolve));
    }
  });

/** The dialog about a payment whose page was closed before its result came; it appears over any page. */
export const lostPayment = (page: Page) => page.getByRole('alertdialog').filter({ hasText: '的付款 ¥' });

/** Simulates a browser that has discarded the page, and opens its address in a new one. */
export async function openAnew(page: Page, route: string) {
  const next = await page.context().newPage();
  await page.close();
  await open(next, route);
  return next;
}
