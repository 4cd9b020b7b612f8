/*
 * Lets the app start, or load a part of itself, while requests fail or the browser lacks a
 * feature, and checks both the message shown and the recovery. Where the network has to come back,
 * the route handlers read the variable `cut` on each request, so a test restores the connection by
 * assigning it. That must happen before the tap or event that makes the app try again.
 */
import { expect, test } from '@playwright/test';
import { answered, button, isAt, loginByPassword, open, people, reload, tap, top } from '../app';
import { appName } from '@/resources/base/operator';

/** Kinds of files that the phone app contains; everything else comes over the network. */
const appFiles = ['document', 'script', 'stylesheet', 'font'];

test('an app that starts offline shows one message, and loads everything once the network is back', async ({
  page,
  context,
}) => {
  let cut = true;
  // Lets the app's own files through and aborts the rest, such as images and data.
  await page.route('**/*', (route) =>
    cut && !appFiles.includes(route.request().resourceType()) ? route.abort() : route.continue(),
  );
  const messageDialog = page.getByRole('alertdialog', { name: '网络错误' });
  const retry = page.getByRole('button', { name: '重新加载' });
  const startOffline = async () => {
    cut = true;
    await open(page, 'pages/index/index');
    // Makes the app start from the beginning while `cut` is set, also in the later rounds, when it
    // is already running.
    await reload(page);
    await expect(retry).toBeVisible();
    // Later failures would show a further message, such as that of the position, which the app requests after its first
    // page.
    await expect.poll(() => page.evaluate(() => localStorage.getItem('localtions'))).not.toBeNull();
    await answered(page);
    // Many requests have failed by now, yet they must share one dialog.
    await expect(messageDialog).toHaveCount(1);
  };
  const expectRecovery = async () => {
    await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
    await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
    await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
    await expect(page.getByRole('button', { name: '所在地区：滨江街道' })).toBeVisible();
    await expect(messageDialog).toBeHidden();
    await expect(top(page).getByRole('img', { name: '图片' })).toHaveCount(0);
    // Empties the storage for the next round. Otherwise the position stored in this one would end
    // the wait in `startOffline` at once.
    await page.evaluate(() => localStorage.clear());
  };

  await startOffline();
  // Closes the dialog without retrying, so that this round recovers through the button on the
  // page.
  await messageDialog.getByRole('button', { name: '复制错误' }).click();
  await expect(messageDialog).toBeHidden();
  cut = false;
  await retry.click();
  await expectRecovery();

  await startOffline();
  cut = false;
  await messageDialog.getByRole('button', { name: '刷新页面' }).click();
  await expectRecovery();

  // The phone is online again: the app recovers without a tap.
  await startOffline();
  // `cut` only aborts requests; the browser still believes that it is online. It has to go offline
  // first for its return to raise an `online` event, and `cut` must be lifted before that event.
  await context.setOffline(true);
  cut = false;
  await context.setOffline(false);
  await expectRecovery();
});

// An overlay and a page.
for (const [tapped, shown] of [
  ['扫一扫', '[role=dialog][aria-label=登录提示]'],
  ['商城', '[data-route="pages/mall-index/mall-index"]'],
] as const)
  test(`what "${tapped}" needs loads after a reload if the network has failed`, async ({ page }) => {
    // Everything that the start prefetches has loaded.
    const last = page.waitForResponse(/assets\/told-/);
    await open(page, 'pages/index/index');
    await last;
    let cut = true;
    // Matches the app's built files and the start document, whose address ends in a slash. Other
    // requests still pass.
    await page.route(/assets|\/$/, (route) => (cut ? route.abort() : route.continue()));
    await tap(page, tapped);
    const refresh = page
      .getByRole('alertdialog', { name: '网络错误' })
      .getByRole('button', { name: '刷新页面' });
    // While the server doesn't answer, the button must not reload: the app would be lost.
    const asked = page.waitForEvent('requestfailed');
    await refresh.click();
    await asked;
    // The button is still there, so the running app hasn't been replaced by the browser's error
    // page.
    await expect(refresh).toBeVisible();
    cut = false;
    const loaded = page.waitForEvent('load');
    await refresh.click();
    await loaded;
    await tap(page, tapped);
    // Ignores hidden matches, which could belong to pages that remain in the document.
    await expect(page.locator(shown).filter({ visible: true })).toBeVisible();
  });

// The first script is missing, the second doesn't parse because `new` is a reserved word, and the
// third parses but empties the app's element and then throws.
for (const [lacks, answer, words] of [
  ['start script doesn’t come', { status: 404 }, '请检查网络后重新加载'],
  [
    'browser can’t read the app',
    { body: 'const new = 1;', contentType: 'text/javascript' },
    '请换一个浏览器',
  ],
  [
    'browser fails as the app begins',
    {
      body: "document.getElementById('app').textContent = ''; null.begin()",
      contentType: 'text/javascript',
    },
    '请换一个浏览器',
  ],
] as const)
  test(`if the ${lacks}, a message says so after a second try`, async ({ page }) => {
    let tries = 0;
    await page.route('**/assets/index-*.js', (route) => (tries++, route.fulfill(answer)));
    await page.goto('/');
    await expect(page.getByRole('alert')).toContainText(words);
    // The first load and one more try. The message is awaited first, so a third try before it
    // would show here.
    expect(tries).toBe(2);
    // From here on the real script is served, so a plain reload must suffice to recover.
    await page.unrouteAll();
    await page.reload();
    await expect(top(page)).toBeVisible();
  });

// In the first case merely reading `localStorage` throws. In the second, reading works but each
// `setItem` throws, for session storage too, since both share the prototype.
for (const [without, spoil] of [
  [
    'cookies',
    () =>
      Object.defineProperty(window, 'localStorage', {
        get() {
          throw new DOMException('Access is denied for this document.', 'SecurityError');
        },
      }),
  ],
  [
    'room to store anything',
    () => {
      Storage.prototype.setItem = () => {
        throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
      };
    },
  ],
] as const)
  test(`users can log in with a browser without ${without}`, async ({ page }) => {
    // Runs before the page's own scripts in every new document. The function is sent as text, so
    // it can't use variables from this file.
    await page.addInitScript(spoil);
    await open(page, 'pages/owner/login/login');
    await loginByPassword(page, people.resident);
    await isAt(page, 'pages/my/my');
    await button(page, '设置').click();
    // The login must outlast a change of page although it couldn't be stored.
    await expect(top(page).getByText('退出登录')).toBeVisible();
  });
