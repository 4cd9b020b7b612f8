/*
 * Checks the ways to log in: the phone's own number, the password, WeChat, Alipay and the native
 * page of the phone app, including attempts that are declined, fail, come late or overlap. Most
 * tests start from a page or action that asks for a login, pass through the dialogs with
 * tapChoice, and then look at the page reached and at localStorage, where a failed login must
 * leave no token. Late and broken answers come from intercepted requests, so a route has to be set
 * before the tap that triggers it. One test calls the services without a page, and the phone app
 * is simulated by objects put on window before the app starts.
 */
import { expect, test, type Page, type Route } from '@playwright/test';
import {
  agree,
  answered,
  button,
  fault,
  isAt,
  loginByPassword,
  newPhone,
  onlyFirst,
  open,
  openAnew,
  register,
  settled,
  smsCode,
  toast,
  toLogin,
  top,
} from '../app';
import { inFull } from '../inFull';

const widgets = 'workshop/widgets/widgets';
/**
 * Covers the whole top page, not just its main part.
 */
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();
/**
 * Fits the login prompt, the login sheet and the consent dialog of the other app, so a test can
 * walk from one to the next without naming each. The click waits until a fitting dialog with that
 * button appears.
 */
const tapChoice = (page: Page, name: string) =>
  page
    .getByRole('dialog', { name: /登录提示|欢迎登录|允许/ })
    .getByRole('button', { name })
    .click();
/**
 * Returns the raw text, or null if the key is missing, which the tests take as logged out.
 */
const storedToken = (page: Page) => page.evaluate(() => localStorage.getItem('accessToken'));

const MY = 'pages/my/my';

/** Sets the phone number that the simulated one-tap login finds; by default it is the demo resident's. */
async function useNumber(page: Page, phone: string) {
  // Changes only the address: /local/operator is sent on as /local/operator?phone=13912345678. It
  // has to be set before the login asks for the number.
  await page.route('**/local/operator', (route) =>
    route.continue({ url: `${route.request().url()}?phone=${phone}` }),
  );
}

test.describe('one-tap login', () => {
  test.beforeEach(({ page }) => open(page, MY));

  test('a new user registers with one tap, once they have agreed', async ({ page }) => {
    const phone = newPhone();
    await useNumber(page, phone);
    await tap(page, '点击登录');
    // The sheet shows the number masked before the user logs in, for example 139****5678.
    await expect(page.getByText(`${phone.slice(0, 3)}****${phone.slice(-4)}`)).toBeVisible();
    await tapChoice(page, '本机号码一键登录');
    await fault(page, '请先同意协议');
    await agree(top(page));
    // The sheet is still open after the refusal, so the same button is tapped again without
    // starting over.
    await tapChoice(page, '本机号码一键登录');
    await toast(page, '登录成功');
    await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
    // The reload drops what the page holds in memory, so the name can only come back if the login
    // was stored.
    await page.reload();
    await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  });

  test('if the user declines, or the operator fails, they stay logged out and can try again', async ({
    page,
  }) => {
    await tap(page, '点击登录');
    await tapChoice(page, '关闭');
    // The masked number of the demo resident stands for the sheet: once it is hidden, the sheet
    // has closed.
    await expect(page.getByText('138****0001')).toBeHidden();
    await tap(page, '点击登录');
    await tapChoice(page, '模拟验证失败');
    await toast(page, '本机号码验证失败，请稍后重试');
    expect(await storedToken(page)).toBeNull();
    await tap(page, '点击登录');
    await tapChoice(page, '账号登录/注册');
    await isAt(page, 'pages/owner/login/login');
  });

  test('an interrupted login stores nothing', async ({ page }) => {
    // Breaks the step that loads the user, so the login stops halfway.
    await page.route('**/phone/user', (route) => route.abort());
    await tap(page, '点击登录');
    await agree(top(page));
    // The wait starts before the tap, since an event that fires earlier would be missed.
    const broken = page.waitForEvent('requestfailed');
    await tapChoice(page, '本机号码一键登录');
    await broken;
    // Polls, because the app may still be clearing up when the failed request is reported.
    await expect.poll(() => storedToken(page)).toBeNull();
  });
});

/** Binds a phone number to a WeChat or Alipay account. */
async function bind(page: Page) {
  // Uses a fresh number, so the binding can't meet an existing user. The function ends with the
  // tap on 完成 and checks no result, as its callers expect different ones: a success, or an error
  // of the server.
  const phone = newPhone();
  await top(page).getByPlaceholder('请输入手机号码').fill(phone);
  await tap(page, '发送验证码');
  // The countdown on the button shows that the app has asked for a code, which is read only after
  // that.
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await top(page)
    .getByPlaceholder('请输入验证码')
    .fill(await smsCode(page, phone));
  await tap(page, '完成');
}

test('actions that wait for a login go on after it, or end if it is declined', async ({ page }) => {
  await open(page, 'pages/result/index/index');
  // Two widgets of the mall need a login at the same time.
  const ask = () =>
    page.evaluate(() => {
      // Turns a rejection into a plain value. Otherwise Promise.all would reject at the first
      // refusal and hide what the second widget got.
      const name = () =>
        window.vorn.getInfo().then(
          ({ nickname }) => nickname,
          (reason) => reason,
        );
      return Promise.all([name(), name()]);
    });

  // Not awaited here: the promise settles only after the taps below, so waiting for it now would
  // block the test.
  const declined = ask();
  await tapChoice(page, '关闭');
  expect(await declined).toEqual(['请先登录', '请先登录']);

  // Giving up later, by going back from the login page, has to end both waiting calls just as
  // closing the prompt does.
  const givenUp = ask();
  await tapChoice(page, '去登录');
  await tapChoice(page, '账号登录/注册');
  await isAt(page, 'pages/owner/login/login');
  await page.goBack();
  expect(await givenUp).toEqual(['请先登录', '请先登录']);

  // In this test the name is a local promise and hides the imported helper. One login has to serve
  // both calls.
  const answered = ask();
  await tapChoice(page, '去登录');
  await agree(top(page));
  await tapChoice(page, '本机号码一键登录');
  expect(await answered).toEqual(['林晓梅', '林晓梅']);
});

test('a new WeChat account binds a phone once, and then logs in at once', async ({ page }) => {
  const login = 'pages/owner/login/login';
  const profile = 'pages/owner/person/person';
  await open(page, 'pages/setting/index/index');
  await tap(page, '个人资料');
  await tapChoice(page, '去登录');
  await tapChoice(page, '账号登录/注册');
  await isAt(page, login);
  await tap(page, '微信登录');
  await fault(page, '请先同意协议');
  await agree(top(page));
  // Real servers have no page that simulates the other app.
  await onlyFirst(page, '**/local/outside');
  await tap(page, '微信登录');
  await toast(page, '这里用不了微信登录，请用手机号登录');
  // Cancelling in the other app and a failure there lead to the same message, and the user can
  // simply try again.
  for (const answer of ['取消', '模拟登录失败']) {
    await tap(page, '微信登录');
    await tapChoice(page, answer);
    await toast(page, '获取微信用户信息失败');
  }
  expect(await storedToken(page)).toBeNull();

  // The account is new, so the login pauses on the page that binds a phone. Leaving that page must
  // drop the unfinished login, token included.
  await tap(page, '微信登录');
  await tapChoice(page, '以“青山”登录');
  await isAt(page, 'pages/owner/binding-phone/binding-phone');
  await page.goBack();
  await isAt(page, login);
  await expect.poll(() => storedToken(page)).toBeNull();

  await tap(page, '微信登录');
  await tapChoice(page, '以“青山”登录');
  await bind(page);
  // The action that needed the login goes on.
  await isAt(page, profile);
  await expect(top(page).getByLabel('名字')).toHaveValue('青山');

  // The same account is bound by now, so this time the login succeeds without the binding page and
  // returns to the profile.
  await open(page, login);
  await agree(top(page));
  await tap(page, '微信登录');
  await tapChoice(page, '以“青山”登录');
  await toast(page, '登录成功');
  await isAt(page, profile);
});

test('a known Alipay account logs in, and a new one binds a phone first', async ({ page }) => {
  await open(page, widgets);
  await tap(page, '支付宝登录');
  await tapChoice(page, '取消');
  await toast(page, '获取支付宝用户信息失败');
  // This account already belongs to a user, so choosing it is enough and no phone is asked for.
  await tap(page, '支付宝登录');
  await tapChoice(page, '以“林晓梅”登录');
  await open(page, MY);
  await isAt(page, MY);
  await expect(top(page).getByText('林晓梅')).toBeVisible();
  await open(page, widgets);
  await tap(page, '支付宝登录');
  await tapChoice(page, '以“青山”登录');
  // The binding page gets what it needs through its address: a non-empty openID, the method zfb
  // and a numeric id at the end.
  await expect(page).toHaveURL(/binding-phone\?openID=[^&]+&methods=zfb&id=\d+$/);
});

test.describe('a new login attempt replaces the last one', () => {
  const article = 'pages/forum/detail/detail?articleId=1';
  const login = 'pages/owner/login/login';
  const binding = 'pages/owner/binding-phone/binding-phone';
  /** All that the phone stores: a failed login must leave nothing that logs a user in at the next start. */
  const stored = (page: Page) => page.evaluate(() => JSON.stringify(localStorage));

  // Stops right after the choice of the account. What follows depends on the account and on the
  // routes set before: the binding page, a finished login or a request that hangs.
  async function byWeixin(page: Page, person: string) {
    await open(page, login);
    await agree(top(page));
    await tap(page, '微信登录');
    await tapChoice(page, person);
  }

  // The late answer either arrives or breaks off, and neither may touch the newer login.
  for (const end of ['continue', 'abort'] as const)
    test(`a password login isn't replaced by a late answer of 微信: ${end}`, async ({ page }) => {
      const phone = await register(page);
      const held: Route[] = [];
      // Keeps the route without answering, so the test decides when the request ends. The void
      // discards the number that push returns.
      await page.route('**/wx/user', (route) => void held.push(route));
      await open(page, MY);
      await byWeixin(page, '以“林晓梅”登录');
      // The request must have arrived before the test goes on, or held[0] would be undefined
      // later.
      await expect.poll(() => held.length).toBe(1);
      await page.goBack();
      await isAt(page, MY);
      await tap(page, '点击登录');
      await tapChoice(page, '账号登录/注册');
      await isAt(page, login);
      await loginByPassword(page, phone);
      const name = top(page).getByText(`居民${phone.slice(-4)}`);
      await expect(name).toBeVisible();
      // The pattern names the request that is still held back.
      await answered(page, /wx.user/);
      // Taken once the password login is complete, so any later difference comes from the old
      // attempt.
      const before = await stored(page);

      // Calls route.continue() or route.abort(), depending on the round.
      await held[0]![end]();
      await answered(page);
      expect(await stored(page)).toBe(before);
      await expect(name).toBeVisible();
      await expect(page.getByRole('alertdialog')).toBeHidden();
    });

  test("a login by 微信 that never answers doesn't block the next attempt", async ({ page }) => {
    const held: Route[] = [];
    // Holds only requests whose body contains "key=". The others, and those without a body, go
    // through, so the dialog of the other app can still open.
    await page.route('**/local/outside', (route, request) =>
      request.postData()?.includes('key=') ? void held.push(route) : route.continue(),
    );
    await open(page, MY);
    await tap(page, '点击登录');
    await agree(top(page));
    await tapChoice(page, '微信登录');
    await tapChoice(page, '以“青山”登录');
    await expect.poll(() => held.length).toBe(1);
    // The first attempt is still waiting here, yet the login has to open again.
    await tap(page, '点击登录');
    await agree(top(page));
    await tapChoice(page, '本机号码一键登录');
    await expect(top(page).getByText('林晓梅')).toBeVisible();
    // The late answer is for an account without a phone, which would normally lead to the binding
    // page. Staying on this page shows that the answer was dropped.
    await held[0]!.continue();
    await answered(page);
    await isAt(page, MY);
  });

  test('if the app is closed before the phone is bound, the user stays logged out', async ({ page }) => {
    await byWeixin(page, '以“青山”登录');
    await isAt(page, binding);
    // The shortened word fits both token and Token, so accessToken and ownToken are both covered.
    expect(await stored(page)).not.toMatch(/oken|userInfo/);
    // From here on the test uses the page returned by openAnew, not the old one.
    const next = await openAnew(page, MY);
    await expect(top(next).getByText('点击登录')).toBeVisible();
    // The page's address alone doesn't log anyone in.
    await open(next, `${binding}?openID=somebody`);
    await expect(button(next, '去登录')).toBeVisible();
    await expect(button(next, '完成')).toBeHidden();
  });

  test('the phone is bound even if the page was reloaded meanwhile', async ({ page }) => {
    await byWeixin(page, '以“青山”登录');
    await isAt(page, binding);
    // The reload clears the page's memory, so the unfinished login has to survive it in some other
    // way, unlike the restart in the test above.
    await page.reload();
    await bind(page);
    await toast(page, '登录成功');
    await isAt(page, MY);
    await expect(top(page).getByText('青山')).toBeVisible();
  });

  test('the phone stays bound if the rest of the login fails', async ({ page }) => {
    // The first request for the user comes after the binding, so the phone is already bound when
    // the error appears.
    await onlyFirst(page, '**/wx/user', (route) =>
      route.fulfill({ status: 500, json: { code: 500, message: '系统繁忙' } }),
    );
    await byWeixin(page, '以“青山”登录');
    await isAt(page, binding);
    await bind(page);
    await toast(page, '系统繁忙');
    expect(await stored(page)).not.toMatch(/oken|userInfo/);
    // Neither the number nor a code is entered again: a second tap on 完成 only has to finish the
    // login.
    await tap(page, '完成');
    await toast(page, '登录成功');
  });

  test('a page that a link opens over the login has a login prompt of its own, and the page below goes on afterwards', async ({
    page,
  }) => {
    const phone = await register(page);
    // The phone number makes the comment unique, so it can be told from those of other runs.
    const comment = `回来再说 ${phone}`;
    // A function, so that the box is looked up in whichever page is on top at the time.
    const say = () => top(page).getByRole('textbox', { name: '写评论' });
    // Changing the hash opens a route over the current pages without a reload, so the login below
    // stays alive.
    const link = (route: string) => page.evaluate((route) => (location.hash = `/${route}`), route);
    const prompt = page.getByRole('dialog', { name: '登录提示' });
    await open(page, article);
    await say().fill(comment);
    await page.keyboard.press('Enter');
    await toLogin(page);

    // A user who declines there can still log in on the page below.
    await link(`${article}&again=1`);
    await isAt(page, 'pages/forum/detail/detail');
    await say().fill('算了');
    await page.keyboard.press('Enter');
    // Declining ends only the comment written on the upper page. The first comment still waits for
    // the login page underneath.
    await prompt.getByRole('button', { name: '关闭' }).click();
    await page.goBack();
    await isAt(page, login);
    await loginByPassword(page, phone);
    // Exactly one: the waiting comment is sent after the login, neither lost nor repeated.
    await expect(top(page).getByRole('article').filter({ hasText: comment })).toHaveCount(1);
  });

  test('a login page closes if the user logs in over it', async ({ page }) => {
    const phone = await register(page);
    await open(page, MY);
    await tap(page, '点击登录');
    await tapChoice(page, '账号登录/注册');
    await isAt(page, login);
    // Puts the article over the open login page, so the second login happens while the first page
    // is still waiting.
    await page.evaluate((route) => (location.hash = `/${route}`), article);
    await isAt(page, 'pages/forum/detail/detail');
    await top(page).getByRole('textbox', { name: '写评论' }).fill(`在这里 ${phone}`);
    await page.keyboard.press('Enter');
    await toLogin(page);
    await loginByPassword(page, phone);
    await expect(top(page).getByRole('article').filter({ hasText: phone })).toHaveCount(1);
    await settled(page);
    // One step back from the article has to reach 我的, which shows that the login page between them
    // has gone.
    await page.goBack();
    await isAt(page, MY);
    await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  });

  test('the page that binds a phone closes if the user logs in over it', async ({ page }) => {
    const phone = await register(page);
    const profile = 'pages/setting/index/index';
    await open(page, profile);
    await tap(page, '个人资料');
    await tapChoice(page, '去登录');
    // The sheet must be open before the article covers it, since the test is about what becomes of
    // it.
    await expect(page.getByRole('button', { name: '本机号码一键登录' })).toBeVisible();
    await page.evaluate((route) => (location.hash = `/${route}`), article);
    await isAt(page, 'pages/forum/detail/detail');
    await top(page).getByRole('textbox', { name: '写评论' }).fill(`先说 ${phone}`);
    await page.keyboard.press('Enter');
    await toLogin(page);
    await loginByPassword(page, phone);
    await expect(top(page).getByRole('article').filter({ hasText: phone })).toHaveCount(1);
    await settled(page);
    await page.goBack();
    await isAt(page, profile);
    await answered(page);
    // The user is logged in by now, so the sheet left open on the lower page must have closed too.
    await expect(page.getByRole('button', { name: '本机号码一键登录' })).toBeHidden();
  });
});

test("naming an account in a request doesn't log in to it", async ({ request }) => {
  // Each pair is a path and a body that merely names an existing account, by its phone number, id
  // or openid, without proof of owning it.
  const attempts: [string, Record<string, string>][] = [
    ['/phone/loginbypt', { accessToken: 'phone.13800000001' }],
    ['/wx/loginbypt', { openid: 'linxiaomei', xcxOpenid: 'linxiaomei', code: 'linxiaomei' }],
    ['/zfb/login', { authCode: 'linxiaomei' }],
    ['/phone/user', { phone: '13800000001', id: '1' }],
    ['/wx/user', { firstloginacc: 'linxiaomei' }],
  ];
  for (const [path, data] of attempts)
    expect((await request.post(path, { data: inFull(path, data) })).ok(), path).toBe(false);

  // A token of the operator proves the number, but only once: the first login with it succeeds and
  // the same request is then refused.
  const { data } = await (await request.get('/local/operator')).json();
  const login = { data: { accessToken: data.token } };
  expect((await request.post('/phone/loginbypt', login)).ok()).toBe(true);
  expect((await request.post('/phone/loginbypt', login)).ok()).toBe(false);
});

test.describe('on an iPhone', () => {
  test.use({ userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) AppleWebKit/605.1.15' });

  test('the login page only offers the password', async ({ page }) => {
    await open(page, 'pages/owner/login/login');
    await expect(button(page, '登录')).toBeVisible();
    await expect(top(page).getByText('其他方式登录')).toBeHidden();
  });
});

/**
 * Describes what the test puts on window in the page and reads from there later.
 */
interface Shell {
  /** The native functions that the app has called, and the listener for the results of the operator's page. */
  calls: string[];
  report: (what: object) => void;
}

test('the phone app opens the operator’s own login page', async ({ page }) => {
  // Runs before the app's own scripts and again at each load, so a reload also empties the list of
  // calls.
  await page.addInitScript(() => {
    const shell = window as never as Shell & Record<string, unknown>;
    const plugins = {
      'AliCloud-NirvanaPns': ['setAuthSDKInfo', 'getVersion', 'accelerateLoginPage', 'quitLoginPage'],
      Toast: ['show'],
      SplashScreen: ['hide'],
    };
    shell.calls = [];
    // Capacitor takes this object as the sign that it runs on Android.
    shell.androidBridge = {};
    shell.Capacitor = {
      // Capacitor looks up a plugin's methods in these headers. Those marked promise go to
      // nativePromise, while getLoginToken goes to nativeCallback, so it can report more than
      // once.
      getPlatform: () => 'android',
      PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
        name,
        methods: [
          ...methods.map((method) => ({ name: method, rtype: 'promise' })),
          { name: 'getLoginToken', rtype: 'callback' },
        ],
      })),
      nativePromise: async (_: string, method: string, options: { text?: string }) => {
        // A toast is recorded by its text and other calls by their method name, so one list shows
        // both in order.
        shell.calls.push(options?.text ?? method);
        return { resultCode: '600000' };
      },
      nativeCallback: (_: string, method: string, _options: object, report: Shell['report']) => {
        shell.calls.push(method);
        // Keeps the latest listener only. Calling report before getLoginToken was called would
        // fail.
        shell.report = report;
      },
    };
  });
  await open(page, MY);
  // Leaves out the hiding of the splash screen, which isn't part of the login and would disturb
  // the exact comparison.
  const calls = () => page.evaluate(() => (window as never as Shell).calls.filter((call) => call !== 'hide'));
  const report = (what: object) => page.evaluate((what) => (window as never as Shell).report(what), what);

  await tap(page, '点击登录');
  const opened = ['setAuthSDKInfo', 'getVersion', 'accelerateLoginPage', 'getLoginToken'];
  await expect.poll(calls).toEqual(opened);
  // Of these three reports the first adds no call, and the other two each add a toast. After
  // 600001 the code 600008 just shows a message, whereas as the first report, further below, it
  // leads to the password login.
  await report({ token: { resultCode: '600001' } });
  await report({ widget: { widgetId: 'weixin' } });
  await report({ token: { resultCode: '600008' } });
  await expect.poll(calls).toEqual([...opened, '请同意协议', '移动网络未开启，请开启']);

  // Fetches a valid token from the simulated operator, because the server checks it.
  const { data } = await (await page.request.get('/local/operator')).json();
  await report({ token: { resultCode: '600000', token: data.token } });
  await toast(page, '登录成功');
  // The native page isn't part of the web page, so the app has to close it by a call of its own.
  expect((await calls()).at(-1)).toBe('quitLoginPage');
  await expect(top(page).getByText('林晓梅')).toBeVisible();

  await page.evaluate(() => ['accessToken', 'ownToken'].forEach((key) => localStorage.removeItem(key)));
  // The user wants to log in by password, or the operator's page can't open: mobile data is off, or its service fails.
  const reasons = [
    { event: { resultCode: '700001' } },
    { token: { resultCode: '600008' } },
    { token: { resultCode: '600011' } },
  ];
  for (const reason of reasons) {
    await open(page, MY);
    // Starts the app without the removed tokens and with an empty list, so the getLoginToken
    // awaited below belongs to this round.
    await page.reload();
    await tap(page, '点击登录');
    await expect.poll(async () => (await calls()).at(-1)).toBe('getLoginToken');
    await report(reason);
    await isAt(page, 'pages/owner/login/login');
  }
});

test('a phone app without the operator’s service asks for the password', async ({ page }) => {
  await page.addInitScript(() => {
    // The platform is Android, but no plugin is announced, so the app must not wait for a native
    // page.
    const Capacitor = { getPlatform: () => 'android', PluginHeaders: [] };
    Object.assign(window, { androidBridge: {}, Capacitor });
  });
  await open(page, MY);
  await tap(page, '点击登录');
  await isAt(page, 'pages/owner/login/login');
});
