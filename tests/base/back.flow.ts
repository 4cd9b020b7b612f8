/*
 * Checks that "back" does what the user expects, whether it comes from the browser, the page's own
 * button or the phone: it closes overlays, cancels pages that are still loading, and asks before
 * typed input is lost. Most flows go back step by step afterwards, since a missing or surplus
 * entry in the history only shows there. Slow and failing loads are made with `holdPieces`, which
 * has to be called before the tap whose scripts it should hold, and whose returned function has to
 * be called before the next hold.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, open, openAs, people, register, tap, top } from '../app';
import { appName } from '@/resources/base/operator';

const home = 'pages/index/index';
const my = 'pages/my/my';
const login = (page: Page) => page.getByRole('dialog', { name: '登录提示' });

test('on a tab "back" closes the overlay first, and leaves the app only then', async ({ page }) => {
  // Puts a page outside the app into the history first, so that leaving the app can be seen by the
  // address.
  await page.goto('/local/bins');
  await open(page, home);
  for (let times = 0; times < 2; times++) {
    await tap(page, '扫一扫');
    await expect(login(page)).toBeVisible();
    await page.goBack();
    await expect(login(page)).toBeHidden();
    await isAt(page, home);
  }
  // An overlay that the user has closed leaves no entry in the browser's history.
  await tap(page, '扫一扫');
  await login(page).getByRole('button', { name: '关闭' }).click();
  await expect(login(page)).toBeHidden();
  // Waits until the current entry is no longer the overlay's. Going back sooner could use up that
  // entry instead of leaving the app.
  await expect.poll(() => page.evaluate(() => history.state.over)).toBeUndefined();
  await page.goBack();
  await expect(page).toHaveURL(/local\/bins/);
});

test('from a page that was opened over a popup, "back" leads to its tab, and then out of the app', async ({
  page,
}) => {
  await page.goto('/local/bins');
  await openAs(page, people.resident, my);
  await tap(page, '临时码');
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeVisible();
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  await tap(page, '返回');
  await isAt(page, my);
  // One step for the popup still lies between the tab and the page outside, so this "back" stays
  // on the tab and only the next one leaves.
  await page.goBack();
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeHidden();
  await isAt(page, my);
  await page.goBack();
  await expect(page).toHaveURL(/local\/bins/);
});

/**
 * What the simulated phone keeps on `window` for the flow: `left` counts how often the app was
 * minimized, and `press` is the app's own listener for the phone's "back" button.
 */
interface Shell {
  left: number;
  press: () => void;
}

test('in the phone app, "back" closes overlays, then returns to the previous page, and then leaves the app', async ({
  page,
}) => {
  // Runs before the app's scripts, so that Capacitor finds a native bridge as soon as it starts.
  // It calls methods of the type `promise` through `nativePromise`, and those of the type
  // `callback` through `nativeCallback`.
  await page.addInitScript(() => {
    const shell = window as never as Shell & Record<string, unknown>;
    const method = (name: string, rtype = 'promise') => ({ name, rtype });
    shell.left = 0;
    shell.androidBridge = {};
    shell.Capacitor = {
      getPlatform: () => 'android',
      PluginHeaders: [
        { name: 'App', methods: [method('addListener', 'callback'), method('minimizeApp')] },
        { name: 'SplashScreen', methods: [method('hide')] },
      ],
      nativePromise: async (_: string, name: string) => void (name === 'minimizeApp' && shell.left++),
      nativeCallback(_: string, _name: string, { eventName }: { eventName: string }, heard: () => void) {
        if (eventName === 'backButton') shell.press = heard;
      },
    };
  });
  await open(page, home);
  // The app adds its listener some time after the start; until then there is no `press` to call.
  await page.waitForFunction(() => 'press' in window);
  const press = () => page.evaluate(() => (window as never as Shell).press());
  const left = () => page.evaluate(() => (window as never as Shell).left);

  await tap(page, '政务服务');
  await isAt(page, 'pages/web-view/web-view');
  await press();
  await isAt(page, home);
  await tap(page, '扫一扫');
  await expect(login(page)).toBeVisible();
  await press();
  await expect(login(page)).toBeHidden();
  // The "back" that closed the dialog must not have minimized the app too: the count goes from 0
  // to 1 only with the next press.
  expect(await left()).toBe(0);
  await press();
  expect(await left()).toBe(1);
  await isAt(page, home);
});

/** Holds back all scripts that the app requests from now on, until the returned function is called. */
async function holdPieces(page: Page, end: 'continue' | 'abort' = 'continue') {
  // The promise's callback runs at once, so `release` is the real function before anyone can call
  // it.
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/assets/*.js', (route) => released.then(() => route[end]()));
  return async () => {
    release();
    // The order matters: the held scripts must first arrive or fail, and only then are the routes
    // removed, so that later loads are normal again.
    await expect(page.locator('.opening')).toHaveCount(0);
    await page.unrouteAll({ behavior: 'wait' });
    // Leaves time for a cancelled page to open by mistake, which the caller's next check would
    // then notice.
    await page.waitForTimeout(500);
  };
}

const settings = 'pages/setting/index/index';

for (const way of ['the browser', 'the page'])
  test(`going back by ${way} before the next page has loaded cancels that page`, async ({ page }) => {
    await openAs(page, people.resident, my);
    await tap(page, '设置');
    await isAt(page, settings);
    const release = await holdPieces(page);
    await tap(page, `关于${appName}`);
    await expect(page.locator('.opening')).toHaveCount(1);
    await (way === 'the page' ? tap(page, '返回') : page.goBack());
    // Checked while the scripts are still held, and again after their release: first that "back"
    // works without waiting for them, then that their late arrival changes nothing.
    await isAt(page, my);
    await release();
    await isAt(page, my);
    // The history has no gap.
    await tap(page, '设置');
    await tap(page, `关于${appName}`);
    await isAt(page, 'pages/about/index/index');
    await tap(page, '返回');
    await isAt(page, settings);
    await page.goBack();
    await isAt(page, my);
  });

test('of two tapped pages only the second opens, and none if the user goes back', async ({ page }) => {
  await openAs(page, people.resident, my);
  const isOpening = (count: number) => expect(page.locator('.opening')).toHaveCount(count);
  let letGo = await holdPieces(page);
  await tap(page, '设置');
  await isOpening(1);
  await page.goBack();
  await isOpening(0);
  await letGo();
  await isAt(page, my);

  for (const [first, second, where] of [
    [/个人排行/, /分类积分/, 'pages/integral/index/index'],
    ['我的足迹', '我的收藏', 'pages/favorite/favorite'],
  ] as const) {
    // Each round needs pages that haven't been opened before. Scripts that the document has
    // already loaded aren't requested again, so they couldn't be held.
    letGo = await holdPieces(page);
    await tap(page, first);
    await isOpening(1);
    await tap(page, second);
    await letGo();
    await isAt(page, where);
    // A single "back" must reach the tab, which shows that the first of the two pages has left no
    // entry.
    await page.goBack();
    await isAt(page, my);
  }

  await tap(page, '设置');
  await isAt(page, settings);
  letGo = await holdPieces(page);
  await tap(page, `关于${appName}`);
  await isOpening(1);
  await tap(page, '个人资料');
  await letGo();
  await isAt(page, 'pages/owner/person/person');
  await page.goBack();
  await isAt(page, settings);
  await page.goBack();
  await isAt(page, my);

  // An address whose page fails to load leaves no gap in the history.
  const type = (route: string) => page.evaluate((route) => (location.hash = `/${route}`), route);
  await type(settings);
  await isAt(page, settings);
  letGo = await holdPieces(page, 'abort');
  await type('pages/advice/advice');
  await isOpening(1);
  await letGo();
  await type('pages/about/index/index');
  await isAt(page, 'pages/about/index/index');
  // The tab has depth 0, the settings 1 and this page 2. An entry left by the failed page would
  // make it 3.
  expect(await page.evaluate(() => history.state.depth)).toBe(2);
});

test('if the page below fails to load after a reload, the user stays on the page, and the history stays complete', async ({
  page,
}) => {
  await openAs(page, people.resident, my);
  await tap(page, '设置');
  await tap(page, `关于${appName}`);
  const about = 'pages/about/index/index';
  await isAt(page, about);
  // After this only the page in front is loaded again, so going back has to request the scripts of
  // the settings, which can then be made to fail.
  await page.reload();
  await isAt(page, about);
  const release = await holdPieces(page, 'abort');
  await page.goBack();
  await release();
  // Older browsers only request a failed script again after a reload.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: '刷新页面' }).click()]);
  await isAt(page, about);
  await tap(page, '返回');
  await isAt(page, settings);
  await page.goBack();
  await isAt(page, my);
});

/**
 * Routes that a newly registered user can open directly. Each needs an `input` with a placeholder
 * or a `textarea`, as the flow types into the first one.
 */
const longForms = [
  'pages/activity/create-activity/create-activity',
  'plugins/mch/apply/apply',
  'pages/household/add/add',
  'pages/repair/upload-info/upload-info?id=1',
  'pages/recycled-goods/recycle-form/recycle-form',
  'pages/recycle-bin/site-apply/site-apply',
  'pages/user-recycling-func/recycler-apply/recycler-apply',
  'pages/address/address-edit',
  'pages/shop/receiving-address/receiving-address',
  'pages/owner/certification/certification',
  'pages/investment/investment',
  'pages/activity/sign-up/sign-up',
  'pages/share/add/add',
];

test('long forms ask before they are left, but only if something was typed', async ({ page }) => {
  await openAs(page, await register(page), my);
  const question = page.getByRole('alertdialog').getByText('填写的内容不会保留，确定离开吗？');
  for (const form of longForms)
    await test.step(form, async () => {
      await page.evaluate((route) => (location.hash = `/${route}`), form);
      const field = top(page).locator('input[placeholder], textarea').first();
      await expect(field).toBeVisible();
      // Answers that come later could still change the form while the flow leaves it or types.
      await answered(page);
      // Nothing is typed yet, so the tab must appear without a question. Going forward then opens
      // the same form for the second half of the check.
      await page.goBack();
      await isAt(page, my);
      await page.goForward();
      await field.fill('周小满');
      await page.goBack();
      await expect(question).toBeVisible();
      await page.getByRole('button', { name: '离开' }).click();
      await isAt(page, my);
    });
});

test('a form asks before its input is discarded, and a user who has gone back still sees its result', async ({
  page,
}) => {
  await openAs(page, people.resident, my);
  await tap(page, '设置');
  await isAt(page, settings);
  const advice = 'pages/advice/advice';
  await page.evaluate((route) => (location.hash = `/${route}`), advice);
  const field = top(page).getByRole('textbox');
  const question = page.getByRole('alertdialog').getByText('填写的内容不会保留，确定离开吗？');
  for (const goBack of [() => page.goBack(), () => tap(page, '返回')]) {
    await field.fill('楼道的灯坏了');
    await goBack();
    await expect(question).toBeVisible();
    await page.getByRole('button', { name: '继续编辑' }).click();
    await expect(question).toBeHidden();
    await expect(field).toHaveValue('楼道的灯坏了');
  }
  // While the form is being sent, its input can still be lost.
  const opinion = '**/opinion/**';
  let fail = () => {};
  const failed = new Promise<void>((resolve) => (fail = resolve));
  // Keeps the request unanswered until `fail` is called, so that the form is being sent for as
  // long as the flow needs.
  await page.route(opinion, (route) => failed.then(() => route.fulfill({ status: 500 })));
  await tap(page, '提交');
  await page.goBack();
  await expect(page.getByText('正在提交，离开后仍可能提交成功，确定离开吗？')).toBeVisible();
  // The failure arrives while the dialog is open. Its warning about sending must then give way to
  // the usual question, as the input is still there but unsent.
  fail();
  await expect(question).toBeVisible();
  await page.getByRole('button', { name: '继续编辑' }).click();
  await expect(field).toHaveValue('楼道的灯坏了');
  await page.unroute(opinion);
  // Unchanged forms don't ask.
  await field.fill('');
  await page.goBack();
  await isAt(page, settings);

  await page.goForward();
  await field.fill('楼道的灯坏了');
  // Holds the scripts of the result page, so that the user can go back after the form was accepted
  // but before its result is shown.
  const release = await holdPieces(page);
  await tap(page, '提交');
  await expect(page.locator('.opening')).toHaveCount(1);
  await page.goBack();
  await isAt(page, settings);
  await release();
  // Unlike a page that the user has tapped, the result isn't cancelled by going back. It opens
  // above the settings, and the next "back" leads there and not to the sent form.
  await isAt(page, 'pages/result/index/index');
  await page.goBack();
  await isAt(page, settings);
});
