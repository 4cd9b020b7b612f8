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
  /** Stands at a counter of one of its stores. */
  clerk: '13800000010',
};

const worker = (process.env.TEST_WORKER_INDEX ?? '').padStart(4, '0');
let phones = 0;
/** A number that nobody has registered yet, in no test beside this one either. */
export const newPhone = () => `139${worker}${String(++phones).padStart(4, '0')}`;

export async function smsCode(page: Page, phone: string) {
  const answer = await page.request.get(`/local/sms/${phone}`);
  return answer.text();
}

/** Registers somebody without the screens, for flows that begin later. */
export async function register(page: Page, phone = newPhone()) {
  await page.request.get(`/send/${phone}`);
  const data = { phone, pws: PASSWORD, code: await smsCode(page, phone) };
  expect(await (await page.request.post('/phone/register', { data })).json()).toMatchObject({ code: 200 });
  return phone;
}

/** Logs somebody in without the app. */
export async function logIn(page: Page, phone: string) {
  const data = { phone, pws: PASSWORD };
  return (await page.request.post('/phone/login', { data })).json();
}

/** Opens the app as somebody who has logged in before; `at` is its origin, if that isn't its server's. */
export async function openAs(page: Page, phone: string, route = 'pages/index/index', at?: string) {
  const account = await logIn(page, phone);
  await page.addInitScript(
    ({ identity, ...account }) => {
      // Web pages in a frame run this too.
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

/** Opens a page of the office of somebody's shop, with `mch_id` in its address. */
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

/** Somebody who saves data: the app fetches nothing ahead, of which a flow opens next to nothing. */
const savingData = `Object.defineProperty(NetworkInformation.prototype, 'saveData', { configurable: true, value: true })`;

const contexts = new Map<BrowserContext, string>();
/** Whom a flow has brought in besides its own person stays in the browser, and would slow down all flows after it. */
async function closeEarlier(page: Page) {
  const flow = test.info().testId;
  for (const context of page.context().browser()!.contexts())
    if (!contexts.has(context)) contexts.set(context, flow);
  for (const [context, by] of contexts)
    if (by !== flow) {
      contexts.delete(context);
      await context.close();
    }
}

const questions = new WeakMap<Page, Set<Request>>();
/** What the app still waits for. */
function waitingFor(page: Page) {
  let open = questions.get(page);
  if (!open) {
    questions.set(page, (open = new Set()));
    page.on('request', (request) => request.resourceType() === 'fetch' && open!.add(request));
    for (const end of ['requestfinished', 'requestfailed'] as const)
      page.on(end as 'requestfinished', (request) => open!.delete(request));
  }
  return open;
}

/** What a tap has sent is through, and the page tells it; but for what a flow keeps back. */
export async function answered(page: Page, but?: RegExp) {
  const drawn = () =>
    page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  await drawn();
  await expect
    .poll(() => [...waitingFor(page)].filter((request) => !but?.test(request.url())).length)
    .toBe(0);
  await drawn();
}

/** Looks again once all is said: a reload stops what hasn't been sent yet. */
export async function reload(page: Page) {
  await answered(page);
  await page.reload();
}

/**
 * Only the first of such requests fails, or is answered as told: all others go on. With the browser driver's own
 * `times: 1` those that are on their way at that moment would hang.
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

/** What others do meanwhile stands there for whoever looks again. */
export const comesLater = (page: Page, what: string | Locator) =>
  expect(async () => {
    const shown = (typeof what === 'string' ? top(page).getByText(what) : what).first();
    await answered(page);
    if (!(await shown.isVisible())) await page.reload();
    await expect(shown).toBeVisible({ timeout: 5000 });
  }).toPass();

export async function open(page: Page, route: string, at = '') {
  waitingFor(page);
  await closeEarlier(page);
  const way = ways.find((name) => name === test.info().project.name);
  if (way) await meetPlainServers(page.context(), way);
  await page.addInitScript(savingData);
  await page.goto(`${at}/#/${route}`);
  // In a running app the page before is in front for a moment longer.
  await page.waitForFunction(() => history.state?.key && !document.querySelector('.opening'));
  await expect(top(page)).toBeVisible();
  // Clicks wait by themselves only where a button takes none yet.
  await settled(page);
}

/** What has just come up takes no taps for a moment, and whoever goes back as fast means what has closed by itself. */
export const settled = (page: Page) => page.locator('.settling').waitFor({ state: 'detached' });

/** The page in front; covered ones stay in the document. */
export const top = (page: Page) => page.locator('section[data-route]:not(.covered)');

export const isAt = (page: Page, route: string | RegExp) =>
  expect(top(page)).toHaveAttribute('data-route', route);

/** A button of the page in front, by its whole name. */
export const button = (page: Page, name: string | RegExp) =>
  top(page).getByRole('button', { name, exact: true });
export const tap = (page: Page, name: string | RegExp) => button(page, name).click();
/** The same in what lies over the page: sheets and questions. */
export const tapAnywhere = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

/** What a form says under its fields. */
export const fault = (page: Page, text: string) =>
  expect(page.getByRole('alert').getByText(text, { exact: true }).filter({ visible: true })).toBeVisible();

/** What has just been copied: writing it takes the browser a moment. */
export const copied = (page: Page, text: string) =>
  expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(text);

/** The app has said this since the last tap, if only for a moment. */
export const toast = (page: Page, text: string) =>
  expect
    .poll(() => page.evaluate(() => [...(window.said ?? [])]))
    .toContainEqual(expect.stringContaining(text));

/** From the prompt to the page of the password. */
export async function toLogin(page: Page) {
  await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '去登录' }).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await isAt(page, 'pages/owner/login/login');
}

/** Ticks what a page or a sheet wants to be agreed to. */
export const agree = (where: Locator, what = '同意协议') => where.getByLabel(what).locator('..').click();

export async function loginByPassword(page: Page, phone: string) {
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page).getByPlaceholder('请输入密码').fill(PASSWORD);
  await agree(top(page));
  await tap(page, '登录');
}

/** Sales go by the hour: what begins in one has to end in it. */
export async function sameHour(page: Page) {
  const left = 3600_000 - (Date.now() % 3600_000);
  if (left < 300_000) await page.waitForTimeout(left + 1000);
}

/** Asks the mall without the app: as somebody, by the login that they have, or as a visitor. */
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

/** Gives somebody an address in the mall, without the app: the usual one, but for what is told. */
export function saveAddress(page: Page, uuid: string, told: Record<string, string | number> = {}) {
  const usual = { name: '周小满', mobile: '13900001357', district_id: 110101, detail: '和平路36号' };
  return mallAs(page, uuid)('user/address_save', { ...usual, ...told }) as Promise<{ id: number }>;
}

/**
 * Somebody orders these things of one shop, one of each, without the app; `way` says how they come, and which shop it is.
 * Answers what is to be paid.
 */
export async function orderGoods(mall: Mall, lines: object[], way: object = {}) {
  const goods_list = lines.map((line) => ({ attrs: [], num: 1, cat_id: 0, ...line }));
  const list = [{ mch_id: 0, send_type: '', ...way, goods_list }];
  const form_data = JSON.stringify({ name: '周小满', mobile: '13900001357', list });
  return (await mall('order/pay_data', await mall('order/submit', { form_data }))).id as number;
}

/** Pays in the provider's app, of which the mall hears. */
export async function payOutside(page: Page, mall: Mall, id: number) {
  const { body } = await mall('payment/pay_data', { id, pay_type: 'alipay' });
  const no = new URLSearchParams(body).get('out_trade_no');
  await page.request.post('/local/provider/pay', { data: { no, provider: 'alipay' } });
}

/** Somebody buys these things in the mall, one of each, and gets them, without the app. Answers the order's id. */
export async function getGoods(page: Page, uuid: string, lines: object[]) {
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  const id = await orderGoods(mall, lines, { send_type: 'offline' });
  await mall('payment/pay_buy_huodao', { id });
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  // They are picked up, and whoever shows the code gets them.
  await mall('order/clerk_qr_code', { id: order.id });
  await expect.poll(async () => (await mall('order/detail', { id: order.id })).detail.is_confirm).toBe(1);
  return order.id as number;
}

/** What somebody without a pay password agrees to, by the way to pay. */
const agreements = {
  支付宝: ['确认付款'],
  微信支付: ['确认付款'],
  账户余额: ['暂不设置', '确定'],
  货到付款: [],
};
export type PayMethod = keyof typeof agreements;

/** Chooses a way to pay in the mall's panel, up to what is to be agreed to. */
export async function choosePayment(page: Page, method: PayMethod) {
  const panel = page.getByRole('dialog', { name: '支付方式' });
  await panel.getByRole('radio', { name: method }).click();
  await panel.getByRole('button', { name: '提交订单' }).click();
}

/** Pays for what the mall's panel shows. */
export async function payBy(page: Page, method: PayMethod) {
  await choosePayment(page, method);
  for (const name of agreements[method]) await tapAnywhere(page, name);
}

/** A finger moves over something, from right to left, up or down. */
export async function swipe(page: Page, over: Locator, way: 'left' | 'up' | 'down' = 'left') {
  const box = (await over.boundingBox())!;
  const phone = await page.context().newCDPSession(page);
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const spot = (along: number) =>
    ({
      left: { x: box.x + 300 - along, y },
      up: { x, y: y - along },
      down: { x, y: box.y + 40 + along },
    })[way];
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', along?: number) =>
    phone.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: along === undefined ? [] : [spot(along)],
    });
  // A finger doesn't wait for a slow phone.
  const heard = [touch('touchStart', 0)];
  for (const along of [50, 100, 150, 200]) {
    await page.waitForTimeout(16);
    heard.push(touch('touchMove', along));
  }
  await Promise.all([...heard, touch('touchEnd')]);
}

/** The money arrives at a provider's app, and this page never hears of it. */
export const paidElsewhere = (page: Page) =>
  new Promise<void>((resolve) => {
    void page.route('**/local/provider/pay', async (route) => void (await route.fetch(), resolve()));
  });

/** The provider has taken the money, and the seller hasn't heard of it yet: it does once what this answers is called. */
export const paidUnheard = (page: Page) =>
  new Promise<() => Promise<unknown>>((resolve) => {
    void page.route('**/local/provider/pay', async (route) => {
      const sent = route.request();
      const { request } = page.context();
      await route.fulfill({ json: { data: null } });
      resolve(() => request.post(sent.url(), { headers: sent.headers(), data: sent.postData()! }));
    });
  });

/** The person has looked at another app, and comes back. */
export const toFront = (page: Page) =>
  page.evaluate(async () => {
    for (const value of [true, false]) {
      Object.defineProperty(document, 'hidden', { configurable: true, value });
      document.dispatchEvent(new Event('visibilitychange'));
      await new Promise((resolve) => setTimeout(resolve));
    }
  });

/** What the app says of a payment whose page got lost, over whatever page is open. */
export const lostPayment = (page: Page) => page.getByRole('alertdialog').filter({ hasText: '的付款 ¥' });

/** The program around the page has dropped it, and opens it again by its bare address. */
export async function openAnew(page: Page, route: string) {
  const next = await page.context().newPage();
  await page.close();
  await open(next, route);
  return next;
}
