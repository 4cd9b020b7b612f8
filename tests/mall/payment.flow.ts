/*
 * Drives the payment panel of the running app in a browser and compares what a screen is told
 * about a payment with what the mall itself says. The hook registers a user before a test and
 * keeps their token, which direct requests to the mall send along. The central helper creates an
 * order, starts the payment inside the page without waiting for it, and hands back the pending
 * result together with a check at the mall. A test then taps through the panel, while routes drop,
 * delay or replace answers, and awaits the result at the end.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  isAt,
  lostPayment,
  onlyFirst,
  open,
  openAs,
  paidElsewhere,
  paidUnheard,
  register,
  tapAnywhere,
  toast,
} from '../app';
import { inFull } from '../inFull';

/**
 * Belongs to the user registered for the current test. The page and the direct requests to the
 * mall have to act as the same user, or an order created by one couldn't be paid by the other.
 */
let token: string;
test.beforeEach(async ({ page }) => {
  ({ uuid: token } = await openAs(page, await register(page), 'pages/result/index/index'));
});

/**
 * Sends through page.request, which page.route doesn't intercept and page.on('request') doesn't
 * report. So tests can break the app's own requests and still create orders and learn their true
 * state here.
 */
async function mall(page: Page, route: string, form: Record<string, string | number> = {}) {
  const headers = { 'X-Access-Token': token };
  return (
    await page.request.post(`/web/index.php?r=api/${route}`, { headers, form: inFull(route, form) })
  ).json();
}

/** Pays an order as a screen does, and answers the message of the result; "never" if the page closes before. */
const payOrder = (page: Page, id: number) =>
  page
    .evaluate(async (id) => {
      // A fulfilled and a rejected payment both carry errMsg, so failures and cancellations arrive
      // as plain strings to compare. The catch below only sees a failing evaluate, as when a
      // reload destroys the page's context; without it a result nobody awaits would become an
      // unhandled rejection.
      return window.vorn.pay(id).then(
        ({ errMsg }) => errMsg,
        ({ errMsg }) => errMsg,
      );
    }, id)
    .catch(() => 'never');

/** Creates an order, and pays it as screens do. */
async function pay(page: Page, road: string) {
  // The road tells the demo mall which kind of order to create, such as "balance", "huodao" or
  // "free".
  const { id } = (await mall(page, 'workshop/payment', { road })).data;
  // Not awaited, because the payment settles only after the test has used the panel. It is
  // returned inside an object for the same reason: an async function that returned the bare
  // promise would wait for it.
  const outcome = payOrder(page, id);
  // Asks for the order's payment methods and looks at the refusal: the mall answers with this
  // message once the order is paid. Any other message counts as unpaid.
  const isPaid = async () => (await mall(page, `payment/get_payments&id=${id}`)).msg === '订单已支付';
  return { id: id as number, outcome, isPaid };
}

/**
 * The click waits until the panel shows the method, so callers needn't wait for the panel after
 * creating an order.
 */
async function submit(page: Page, method: string) {
  await page.getByRole('radio', { name: method }).click();
  await tapAnywhere(page, '提交订单');
}

/**
 * Replaces what the field contains, so a second attempt after a wrong password needs no clearing.
 */
const type = (page: Page, title: string, digits: string) => page.getByLabel(title).fill(digits);

test('the balance pays once a pay password is set, and then only with it', async ({ page }) => {
  const first = await pay(page, 'balance');
  // No method is chosen yet, so the panel has to ask for one instead of paying.
  await tapAnywhere(page, '提交订单');
  await expect(page.getByText('请选择支付方式')).toBeVisible();
  await tapAnywhere(page, '确定');
  await submit(page, '账户余额');
  await tapAnywhere(page, '确认');
  await type(page, '请设置余额支付密码', '135790');
  // Differs from the first entry in the last digit only. After the mismatch both fields are filled
  // again.
  await type(page, '请确认余额支付密码', '135799');
  await toast(page, '两次输入的密码不一致');
  await type(page, '请设置余额支付密码', '135790');
  await type(page, '请确认余额支付密码', '135790');
  // The balance equals the price to the cent, which also covers the case where nothing is left
  // over.
  await expect(page.getByRole('alertdialog')).toHaveAccessibleDescription('账户余额：39.90，支付金额：39.90');
  await tapAnywhere(page, '确定');
  expect(await first.outcome).toBe('支付成功');
  expect(await first.isPaid()).toBe(true);

  // The same user now has a password, so the panel asks for it instead of offering to set one.
  const second = await pay(page, 'balance');
  await submit(page, '账户余额');
  await tapAnywhere(page, '确定');
  await type(page, '请输入余额支付密码', '000000');
  await expect(page.getByText('支付密码错误')).toBeVisible();
  await tapAnywhere(page, '确定');
  // A wrong password neither pays nor ends the payment: the same pending result is fulfilled by
  // the correct password below.
  expect(await second.isPaid()).toBe(false);
  await type(page, '请输入余额支付密码', '135790');
  expect(await second.outcome).toBe('支付成功');
  expect(await second.isPaid()).toBe(true);
});

test('a user without a pay password can pay as well, or change their mind', async ({ page }) => {
  const left = await pay(page, 'balance');
  await submit(page, '账户余额');
  await tapAnywhere(page, '暂不设置');
  await tapAnywhere(page, '取消');
  // Declining the app's own confirmation counts as cancelled, while a refusal at a payment
  // provider is reported as 支付失败 further down.
  expect(await left.outcome).toBe('支付取消');
  expect(await left.isPaid()).toBe(false);

  // Putting the password off isn't remembered as a decision: the offer comes again with the next
  // order.
  const paid = await pay(page, 'balance');
  await submit(page, '账户余额');
  await tapAnywhere(page, '暂不设置');
  await tapAnywhere(page, '确定');
  expect(await paid.outcome).toBe('支付成功');
  expect(await paid.isPaid()).toBe(true);
});

test('cash on delivery, and an order that costs nothing', async ({ page }) => {
  const sent: string[] = [];
  // Keeps the action's name from the address, as pay_buy_huodao from "…pay_buy_huodao&…", and an
  // empty string for other requests, which the filter below drops. Requests made through mall()
  // don't appear here.
  page.on('request', (request) => sent.push(/pay_\w+(?=&)/.exec(request.url())?.[0] ?? ''));
  const cash = await pay(page, 'huodao');
  await page.getByRole('radio', { name: '货到付款' }).click();
  // The second click of the double click must not send another payment, so the list below has to
  // contain pay_buy_huodao exactly once.
  await page.getByRole('button', { name: '提交订单' }).dblclick();
  expect(await cash.outcome).toBe('支付成功');
  expect(sent.filter(Boolean)).toEqual(['pay_data', 'pay_buy_huodao']);
  // Some malls leave out fields that are 0.
  await page.route(/payment(%2F|\/)(get_payments|pay_data)/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    // The rest pattern copies the data without the two amounts; everything else stays as the
    // server sent it.
    const { amount: _amount, order_amount: _order, ...data } = json.data;
    await route.fulfill({ response, json: { ...json, data } });
  });
  // Nothing is tapped from here on: an order without a price has to succeed by itself, even if its
  // amounts are missing from the answers.
  const free = await pay(page, 'free');
  expect(await free.outcome).toBe('支付成功');
  expect(await free.isPaid()).toBe(true);
});

test('a user whose balance is too low can leave the payment for a recharge', async ({ page }) => {
  const { outcome } = await pay(page, 'short');
  await expect(page.getByRole('radio', { name: '账户余额不足' })).toBeDisabled();
  await tapAnywhere(page, '去充值');
  // A payment that ends because its page was left yields 32 hexadecimal digits instead of a
  // message for the user. Later tests expect the same for payments that are replaced or cut off by
  // a logout.
  expect(await outcome).toMatch(/^[0-9a-f]{32}$/);
});

for (const [name, road] of Object.entries({ 支付宝: 'alipay', 微信支付: 'wxpay' }))
  test(`${road} pays once the user has agreed`, async ({ page }) => {
    const failed = await pay(page, road);
    await submit(page, name);
    await expect(page.getByText(`${name}：向邻里商城支付 ¥39.90`)).toBeVisible();
    await tapAnywhere(page, '取消');
    // The refusal comes from the provider's sheet, after the panel was submitted, and leaves the
    // order unpaid.
    expect(await failed.outcome).toBe('支付失败');
    expect(await failed.isPaid()).toBe(false);

    const paid = await pay(page, road);
    await submit(page, name);
    await tapAnywhere(page, '确认付款');
    expect(await paid.outcome).toBe('支付成功');
    expect(await paid.isPaid()).toBe(true);
    // The payment opens no page of its own.
    await expect(page).toHaveURL(/pages\/result\/index/);
  });

test('with real servers a browser can’t open payment apps, and shows the alternatives', async ({ page }) => {
  for (const [road, name, words, nothing] of [
    ['alipay', '支付宝', '请在手机App中付款', { status: 404, body: '<!doctype html>' }],
    // This demo call adds money to the balance.
    ['balance', '微信支付', '请在手机App中付款，或使用余额', { json: { code: 200, data: {} } }],
  ] as const) {
    // Playwright asks the newest matching handler first, so the second round's answer takes the
    // place of the first round's without removing it.
    await page.route('**/local/**', (route) => route.fulfill(nothing));
    const { outcome, isPaid } = await pay(page, road);
    await submit(page, name);
    expect(await outcome).toBe(words);
    expect(await isPaid()).toBe(false);
  }
});

/** The server carries the request out, but its answer is lost. */
const loseAnswer = (page: Page, path: RegExp) =>
  onlyFirst(page, path, async (route) => void (await route.fetch(), await route.abort()));

/**
 * The call matches the request whose answer gets lost, and the taps are the buttons that lead from
 * the submitted panel to that request, in order.
 */
const roads = [
  { road: 'balance', name: '账户余额', call: /pay_buy_balance/, taps: ['暂不设置', '确定'] },
  { road: 'huodao', name: '货到付款', call: /pay_buy_huodao/, taps: [] },
];

for (const { road, name, call, taps } of roads)
  test(`${road}: a payment whose answer was lost is made once`, async ({ page }) => {
    const { id, outcome, isPaid } = await pay(page, road);
    // Has to be in place before the submit, since the taps that follow send the request.
    await loseAnswer(page, call);
    // The first request for the payment's state fails as well.
    await onlyFirst(page, /payment(%2F|\/)state/);
    await submit(page, name);
    for (const one of taps) await tapAnywhere(page, one);
    expect(await outcome).toBe('支付成功');
    expect(await isPaid()).toBe(true);
    // Paying the same order again succeeds without a tap on the panel, since the mall already has
    // it as paid.
    expect(await payOrder(page, id)).toBe('支付成功');
  });

test('if the mall can’t tell whether an order is paid, the payment provider’s answer counts', async ({
  page,
}) => {
  // The state stays unknown for the whole test, so the app has only the provider's answer to go
  // by: 取消 has to give a failure and 确认付款 a success.
  await page.route(/payment(%2F|\/)state/, (route) => route.fulfill({ json: { code: 1, msg: '尚未开放' } }));
  for (const [answer, told] of [
    ['取消', '支付失败'],
    ['确认付款', '支付成功'],
  ] as const) {
    const { outcome } = await pay(page, 'alipay');
    await submit(page, '支付宝');
    await tapAnywhere(page, answer);
    expect(await outcome).toBe(told);
  }
  // Cash on delivery has no provider to fall back on. With the answer lost and the state
  // unavailable, the result has to stay open rather than be called a failure.
  const { outcome } = await pay(page, 'huodao');
  await loseAnswer(page, /pay_buy_huodao/);
  await submit(page, '货到付款');
  expect(await outcome).toBe('支付结果确认中，请稍后查看订单');
});

test('a payment that the provider has taken never shows as failed, however late the mall is notified', async ({
  page,
}) => {
  const { outcome } = await pay(page, 'alipay');
  await submit(page, '支付宝');
  await loseAnswer(page, /provider\/pay/);
  // The first question about the state is answered with "not paid" although the money was taken.
  // The app has to ask again instead of believing it; later questions reach the mall.
  await onlyFirst(page, /payment(%2F|\/)state/, (route) =>
    route.fulfill({ json: { code: 0, data: { is_pay: 0 } } }),
  );
  await tapAnywhere(page, '确认付款');
  expect(await outcome).toBe('支付成功');
});

test('a payment stays on its own page while a link has opened another, and closes with it', async ({
  page,
}) => {
  const panel = page.getByRole('dialog', { name: '支付方式' });
  // Changing the hash moves within the running app. A full page load would destroy the pending
  // call and turn its result into "never".
  const follow = (route: string) => page.evaluate((address) => (location.hash = address), `/${route}`);
  const paid = await pay(page, 'huodao');
  await expect(panel).toBeVisible();
  await follow('pages/goods/goods?id=1');
  await isAt(page, 'pages/goods/goods');
  await expect(panel).toBeHidden();
  // Going back shows the panel of the same payment, which can still be completed.
  await page.goBack();
  await submit(page, '货到付款');
  expect(await paid.outcome).toBe('支付成功');

  // A new payment replaces one that is waiting.
  const replaced = await pay(page, 'huodao');
  await expect(panel).toBeVisible();
  const left = await pay(page, 'huodao');
  // The replaced payment settles at once, so a screen that waits for it isn't left hanging.
  expect(await replaced.outcome).toMatch(/^[0-9a-f]{32}$/);
  await expect(panel).toBeVisible();
  // Unlike the goods page above, this route ends the payment, though nobody closed the panel.
  await follow('pages/index/index');
  expect(await left.outcome).toMatch(/^[0-9a-f]{32}$/);
  expect(await left.isPaid()).toBe(false);
});

/** Holds requests to a path back, until the returned function is called. */
async function holdRequests(page: Page, path: RegExp) {
  let release = () => {};
  // The promise's executor runs at once, so release is already the resolver when it is returned.
  // Matching requests share this promise: those held go on together, and later ones pass without
  // delay.
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route(path, (route) => released.then(() => route.continue()));
  return release;
}

test("a user who leaves before a payment is ready isn't asked on another page", async ({ page }) => {
  for (const [road, method] of [
    ['balance', '账户余额'],
    ['alipay', '支付宝'],
  ] as const) {
    // The round before ended on another page, and the payment has to start from this one.
    await open(page, 'pages/result/index/index');
    const left = await pay(page, road);
    const answer = await holdRequests(page, /payment(%2F|\/)pay_data/);
    await submit(page, method);
    if (road === 'balance') await tapAnywhere(page, '暂不设置');
    // Shows that the payment is being prepared, with its request held back, before the user
    // leaves.
    await expect(page.getByText('请求支付...')).toBeVisible();
    await page.evaluate(() => (location.hash = '/pages/my/my'));
    await isAt(page, 'pages/my/my');
    // The answer arrives only now, on the other page, where it must open neither a confirmation
    // nor a provider's choice.
    answer();
    expect(await left.outcome).toMatch(/^[0-9a-f]{32}$/);
    await expect(page.getByRole('alertdialog')).toBeHidden();
    await expect(page.getByRole('dialog', { name: '请选择' })).toBeHidden();
  }
});

test("a user who logs out while a payment is being prepared doesn't have to wait for it", async ({
  page,
}) => {
  const left = await pay(page, 'alipay');
  await expect(page.getByRole('dialog', { name: '支付方式' })).toBeVisible();
  // The release function is dropped on purpose: the request never gets through, so the result
  // below can come only from the logout.
  await holdRequests(page, /payment(%2F|\/)pay_data/);
  await submit(page, '支付宝');
  await page.evaluate(() => (location.hash = '/pages/setting/index/index'));
  await isAt(page, 'pages/setting/index/index');
  await tapAnywhere(page, '退出登录');
  // The page's own button has the same name, so the confirming one is looked up within the dialog.
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  expect(await left.outcome).toMatch(/^[0-9a-f]{32}$/);
});

test("a payment that was replaced while the mall takes the money doesn't block the next one", async ({
  page,
}) => {
  const follow = (route: string) => page.evaluate((address) => (location.hash = address), `/${route}`);
  const replaced = await pay(page, 'balance');
  const answer = await holdRequests(page, /pay_buy_balance/);
  await submit(page, '账户余额');
  await tapAnywhere(page, '暂不设置');
  // Starts listening before the tap that sends the request; the response itself comes after
  // answer() below.
  const taken = page.waitForResponse(/pay_buy_balance/);
  await tapAnywhere(page, '确定');
  await expect(page.getByText('支付中')).toBeVisible();
  const other = await pay(page, 'huodao');
  // Settles while the request is still held, so the next payment doesn't wait for the mall.
  expect(await replaced.outcome).toMatch(/^[0-9a-f]{32}$/);
  await expect(lostPayment(page)).toContainText('结果确认中，可能已经付过。仍要付款吗？');
  await tapAnywhere(page, '仍要付款');
  answer();
  await (await taken).finished();
  // The page waits for the new payment, and shows nothing about the first.
  await expect(lostPayment(page)).toContainText('已到账');
  await tapAnywhere(page, '知道了');
  await submit(page, '货到付款');
  expect(await other.outcome).toBe('支付成功');
  // The money was taken although the caller got only the hexadecimal text: that result doesn't
  // mean the order is unpaid.
  expect(await replaced.isPaid()).toBe(true);

  // Pages can still redirect: a user without a station is led to the application.
  await follow('pages/my/my');
  await isAt(page, 'pages/my/my');
  await follow('pages/recycle-bin/site-management/site-management');
  await isAt(page, 'pages/recycle-bin/site-apply/site-apply');
  // The redirect leaves no entry of its own in the history, so one step back reaches the page
  // before it.
  await page.goBack();
  await isAt(page, 'pages/my/my');
});

test('a stopped video stays stopped while the user reads that their money has arrived', async ({ page }) => {
  await pay(page, 'alipay');
  await submit(page, '支付宝');
  // Started before the tap, so that it is ready for the payment the tap makes, and awaited
  // afterwards. It yields a function that is called once the video is paused.
  const heard = paidUnheard(page);
  await tapAnywhere(page, '确认付款');
  const hear = await heard;
  await page.evaluate(() => (location.hash = '/pages/goods/video?goods_id=1'));
  await tapAnywhere(page, '暂停');
  await expect(page.getByRole('button', { name: '播放' })).toBeVisible();
  await hear();
  await expect(lostPayment(page)).toContainText('已到账');
  await tapAnywhere(page, '知道了');
  await expect(lostPayment(page)).toBeHidden();
  // Opening and closing the message must not resume a video that the user has paused.
  await expect(page.getByRole('button', { name: '播放' })).toBeVisible();
});

test('after a day the app stops waiting for a payment; one that has arrived before is shown with its day', async ({
  page,
}) => {
  /** Opens the app so many minutes after a payment whose page was closed. */
  async function payAndLeave(money: (page: Page) => Promise<unknown>, minutes: number) {
    await pay(page, 'alipay');
    await submit(page, '支付宝');
    // Prepared before the tap and awaited after it, as the payment happens in between.
    const paid = money(page);
    await tapAnywhere(page, '确认付款');
    await paid;
    await page.evaluate((minutes) => {
      // Takes the first noted payment, moves its time back and stores it as the only entry. For
      // 1441 minutes that is 86,460,000 ms, one minute more than a day.
      const [noted] = JSON.parse(localStorage.getItem('payments')!);
      noted.at -= minutes * 60_000;
      localStorage.setItem('payments', JSON.stringify([noted]));
    }, minutes);
    // Closes the page the payment belonged to and starts the app anew, which then has only the
    // changed note to go by.
    await page.reload();
    await isAt(page, 'pages/result/index/index');
  }
  // Polls, since the app clears the note in its own time. It has to remove the whole key: an empty
  // list would not pass.
  const isForgotten = () =>
    expect.poll(() => page.evaluate(() => localStorage.getItem('payments'))).toBe(null);

  await payAndLeave(paidUnheard, 24 * 60 + 1);
  await isForgotten();
  // Going back 1440 minutes puts the payment on the previous day, so the message has to name the
  // date as well as the time.
  await payAndLeave(paidElsewhere, 24 * 60);
  await expect(lostPayment(page)).toHaveAccessibleDescription(/^\d+月\d+日\d\d:\d\d的付款 ¥39.90：已到账$/);
  // The message stays until it is closed, whichever page opens.
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  await tapAnywhere(page, '知道了');
  // Closing the message clears the note and leaves the user on the page they had opened.
  await isForgotten();
  await isAt(page, 'pages/about/index/index');
});

test("a lost answer of a payment app doesn't count as a refusal", async ({ page }) => {
  // Aborts before anything reaches the server, unlike loseAnswer, and does so for repeated
  // requests too. The app can't tell the two cases apart, so it must not report a failure.
  await page.route('**/local/provider/pay', (route) => route.abort());
  const { outcome } = await pay(page, 'alipay');
  await submit(page, '支付宝');
  await tapAnywhere(page, '确认付款');
  expect(await outcome).toBe('支付结果确认中，请稍后查看订单');
  // The open result is remembered, so the next payment warns that the user may already have paid.
  await pay(page, 'alipay');
  await expect(lostPayment(page)).toContainText('可能已经付过。仍要付款吗？');
});
