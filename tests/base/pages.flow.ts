/*
 * Drives the app in a browser through hash changes, taps, back, forward and reloads, and checks
 * what a user would notice: route, scroll position, focus, title and dimming, besides the number
 * of requests. The tests open the app with `open` or `openAs`, then navigate by the user's means
 * or through `location.hash` and `window.vorn`. Navigation is asynchronous, so they wait for
 * `isAt` or another visible result before the next step. Where a moment during loading matters,
 * `page.route` holds back the script of the page that opens.
 */
import { expect, test } from '@playwright/test';
import { answered, isAt, open, openAs, people, settled, tap, top } from '../app';
import { appName } from '@/resources/base/operator';

const login = 'pages/owner/login/login';
const register = 'pages/owner/register/register';

// With so little height the login form can be longer than the screen. If it all fitted, scrolling
// to 150 would do nothing and comparing positions would prove nothing.
test.use({ viewport: { width: 390, height: 420 } });

test('pages keep their scroll position over back, forward, reload and a double tap', async ({ page }) => {
  await open(page, 'pages/index/index');
  // A new hash adds a history entry without loading the document again, so the index page stays
  // below the login page; the last step of this test returns to it.
  await page.evaluate((route) => (location.hash = `/${route}`), login);
  await isAt(page, login);

  // Compares the position of a line on the screen, which is more exact than a scroll offset.
  const link = page.getByRole('button', { name: '新用户注册' });
  await page.getByPlaceholder('请输入手机号').fill('13800000001');
  await page.getByPlaceholder('请输入密码').scrollIntoViewIfNeeded();
  await page
    .locator('main')
    .last()
    .evaluate((main) => main.scrollTo(0, 150));
  // Playwright scrolls while it waits for a page that ignores taps.
  await settled(page);
  const before = await link.boundingBox();

  // The second click must not open the page twice: one `goBack` would then still show the
  // registration, and the check for the login page would fail.
  await link.dblclick();
  await isAt(page, register);
  await page.goBack();
  await isAt(page, login);
  // `toEqual` doesn't retry, so the scroll position must already be restored when `isAt` returns.
  expect(await link.boundingBox()).toEqual(before);
  await expect(page.getByPlaceholder('请输入手机号')).toHaveValue('13800000001');

  await page.goForward();
  await isAt(page, register);
  await expect(page.getByText(`欢迎注册${appName}`)).toBeVisible();
  await page.reload();
  await expect(page.getByText(`欢迎注册${appName}`)).toBeVisible();
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, login);
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, 'pages/index/index');
});

test('screen readers are told which page opens, and the focus returns with "back"', async ({ page }) => {
  await open(page, 'pages/index/index');
  await expect(page).toHaveTitle('首页');
  const search = top(page).getByRole('button', { name: '搜索关键词' });
  await search.click();
  // The search field has the focus, so its name is read aloud.
  await expect(top(page).getByRole('searchbox')).toBeFocused();
  await expect(page).toHaveTitle('搜索关键词');
  await page.keyboard.type('金桂');
  await page.goBack();
  await expect(search).toBeFocused();
  // The focus is only outlined for users who move it by keys; typing letters doesn't count.
  await expect(search).toHaveCSS('outline-style', 'none');
  // Leaves the button and comes back to it, so that it now has the focus by keyboard.
  for (const key of ['Tab', 'Shift+Tab']) await page.keyboard.press(key);
  await expect(search).toHaveCSS('outline-style', 'solid');

  await page.evaluate((route) => (location.hash = `/${route}`), login);
  const heading = top(page).getByRole('heading', { name: `欢迎登录${appName}` });
  await expect(heading).toBeFocused();
  await expect(heading).toHaveCSS('outline-style', 'none');
  await expect(page).toHaveTitle(`欢迎登录${appName}`);
  // Takes the focus away from the heading, so that the last check can tell whether going back
  // returns it there instead of to this field.
  await page.getByPlaceholder('请输入手机号').focus();
  await page.evaluate((route) => (location.hash = `/${route}`), 'pages/forum/index/index');
  // This page has no heading.
  await expect(top(page)).toBeFocused();
  await expect(top(page)).toHaveAccessibleName('搜索标题');
  await page.goBack();
  // Focussing the field again would open the keyboard.
  await expect(heading).toBeFocused();
});

test('"back" leads to the home tab from a page that was opened by a link', async ({ page }) => {
  await open(page, 'pages/result/index/index?resultTxt=申请成功&title=状态');
  await expect(page.getByRole('heading', { name: '状态' })).toBeVisible();
  // The same if the history entry has the state of another one, as a reload can leave it.
  await page.evaluate(() => history.replaceState({ ...history.state, depth: 2, over: true }, ''));
  // The state now claims a depth of 2 for a page that was opened directly. The app starts again
  // from that state, and "back" must still find the home tab.
  await page.reload();
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, 'pages/index/index');
});

test('a page that reloads itself sends each request once', async ({ page }) => {
  await openAs(page, people.resident, 'pages/balance/balance');
  await answered(page);
  const requests: string[] = [];
  // Listens only after the first load was answered, so that just the requests of the reload are
  // counted.
  page.on('request', (request) => request.resourceType() === 'fetch' && requests.push(request.url()));
  await page.evaluate(() => void window.vorn.jump({ open_type: 'reload' }));
  await answered(page);
  expect(requests).toHaveLength(2);
  // The length alone would also accept one address sent twice and the other one missing.
  expect(new Set(requests).size).toBe(2);
});

test('a tapped entry stays dimmed until its page has loaded', async ({ page }) => {
  await open(page, 'pages/index/index');
  // The promise's executor runs at once, so `release` already is `resolve` when the test calls it.
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  // Holds the script of the next page until `release()`, because the dimming could otherwise end
  // before it is checked. The route has to be set before the tap.
  await page.route('**/assets/web-view-*.js', (route) => released.then(() => route.continue()));
  const entrance = top(page).getByRole('button', { name: '政务服务' });
  await entrance.click();
  await expect(entrance).toHaveCSS('opacity', '0.4');
  release();
  await isAt(page, 'pages/web-view/web-view');
  await page.goBack();
  await expect(entrance).toHaveCSS('opacity', '1');
});

test('after a reload while another page was loading, "back" leads to the previous page', async ({ page }) => {
  // Older iPhones don't have `navigation`, which tells how many history entries lie below.
  await page.addInitScript(() => Object.defineProperty(window, 'navigation', { value: undefined }));
  await open(page, 'pages/index/index');
  await page.evaluate((route) => (location.hash = `/${route}`), login);
  await isAt(page, login);
  // This handler neither continues nor answers the request, so the registration page keeps loading
  // for good.
  await page.route(/assets\/register-.*js/, () => {});
  await tap(page, '新用户注册');
  // Reloading before the app has set `over` in the entry's state wouldn't test an interrupted
  // navigation.
  await expect.poll(() => page.evaluate(() => history.state.over)).toBe(true);
  await page.reload();
  await isAt(page, login);
  await expect.poll(() => page.evaluate(() => history.state.over)).toBeUndefined();
  await settled(page);
  await page.goBack();
  await isAt(page, 'pages/index/index');
});

test("an address typed during a redirect doesn't block the app", async ({ page }) => {
  await openAs(page, people.resident);
  let go = () => {};
  const typed = new Promise<void>((resolve) => (go = resolve));
  // Starts waiting before the hash changes, as the request could otherwise be over before anyone
  // listens.
  const requestSent = page.waitForRequest(/assets\/login-.*js/);
  await page.route(/assets\/login-.*js/, async (route) => {
    await typed;
    await route.continue();
  });
  // The user may not open this office: its login page comes instead.
  await page.evaluate(() => (location.hash = '/plugins/mch/mch/goods/goods?mch_id=3'));
  await requestSent;
  // The second address arrives while the redirect caused by the first one still waits for its
  // script. After `go()`, a single "back" from the login page must reach the home tab, so neither
  // address may remain in between.
  await page.evaluate(() => (location.hash = '/plugins/mch/mch/order/order?mch_id=3'));
  go();
  await isAt(page, 'plugins/mch/mch/login/login');
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, 'pages/index/index');
});

test('"back" leads through more pages than the browser’s history keeps, and then to the home tab', async ({
  page,
}) => {
  await openAs(page, people.resident);
  // Each page is awaited, so that it gets its own history entry, and `i` tells the pages apart in
  // the address.
  const openMany = () =>
    page.evaluate(async () => {
      for (let i = 1; i <= 55; i++) await window.vorn.openPage('pages/about/index/index', { i });
    });
  await openMany();
  const home = page.getByRole('button', { name: '扫一扫' });
  // Of 55 pages 54 are left after the first tap and none after the last. Counting after each tap
  // proves that it closes exactly one page.
  for (let left = 54; left >= 0; left--) {
    await top(page).getByRole('button', { name: '返回' }).click();
    await expect(page.locator('section[data-route="pages/about/index/index"]')).toHaveCount(left);
  }
  await expect(home).toBeVisible();

  await openMany();
  await page.reload();
  await tap(page, '返回');
  await expect(page).toHaveURL(/i=54$/);
  // The lowest page that the browser still knows.
  await page.evaluate(() => history.go(2 - history.length));
  // A history of 50 entries holds `i=6` to `i=55`. The page shown is `i=54`, so `go(2 - 50)` moves
  // 48 entries down, to `i=6`. Below it the browser knows nothing, and "back" has to open the home
  // tab.
  await expect(page).toHaveURL(/i=6$/);
  await tap(page, '返回');
  await expect(home).toBeVisible();

  await openMany();
  await page.evaluate(() => void window.vorn.openPage('pages/index/index'));
  await expect(home).toBeVisible();
  await tap(page, '扫一扫');
  await isAt(page, 'pages/scan/scan');
});
