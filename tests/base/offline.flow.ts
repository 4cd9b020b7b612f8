import { expect, test } from '@playwright/test';
import { answered, button, isAt, loginByPassword, open, people, reload, tap, top } from '../app';
import { appName } from '@/resources/base/operator';

/** What the phone app carries within itself; everything else comes over the network. */
const own = ['document', 'script', 'stylesheet', 'font'];

test('cut off at its start, the app says so once, and all of it is there when requests go through', async ({
  page,
  context,
}) => {
  let cut = true;
  await page.route('**/*', (route) =>
    cut && !own.includes(route.request().resourceType()) ? route.abort() : route.continue(),
  );
  const told = page.getByRole('alertdialog', { name: '网络错误' });
  const retry = page.getByRole('button', { name: '重新加载' });
  const start = async () => {
    cut = true;
    await open(page, 'pages/index/index');
    await reload(page);
    await expect(retry).toBeVisible();
    // What fails later says so again, and the phone looks where it is some time after the first page.
    await expect.poll(() => page.evaluate(() => localStorage.getItem('localtions'))).not.toBeNull();
    await answered(page);
    await expect(told).toHaveCount(1);
  };
  const recovers = async () => {
    await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
    await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
    await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
    await expect(page.getByRole('button', { name: '所在地区：滨江街道' })).toBeVisible();
    await expect(told).toBeHidden();
    await expect(top(page).getByRole('img', { name: '图片' })).toHaveCount(0);
    await page.evaluate(() => localStorage.clear());
  };

  await start();
  await told.getByRole('button', { name: '复制错误' }).click();
  await expect(told).toBeHidden();
  cut = false;
  await retry.click();
  await recovers();

  await start();
  cut = false;
  await told.getByRole('button', { name: '刷新页面' }).click();
  await recovers();

  // The phone finds its network again, and nobody has to do anything.
  await start();
  await context.setOffline(true);
  cut = false;
  await context.setOffline(false);
  await recovers();
});

// What lies over a page, and a page.
for (const [tapped, shown] of [
  ['扫一扫', '[role=dialog][aria-label=登录提示]'],
  ['商城', '[data-route="pages/mall-index/mall-index"]'],
] as const)
  test(`what "${tapped}" needs and the network keeps back comes when the app is loaded anew`, async ({
    page,
  }) => {
    // What follows the start by itself is there.
    const last = page.waitForResponse(/assets\/told-/);
    await open(page, 'pages/index/index');
    await last;
    let cut = true;
    await page.route(/assets|\/$/, (route) => (cut ? route.abort() : route.continue()));
    await tap(page, tapped);
    const refresh = page
      .getByRole('alertdialog', { name: '网络错误' })
      .getByRole('button', { name: '刷新页面' });
    // As long as the server doesn't answer, a reload would lose the app.
    const asked = page.waitForEvent('requestfailed');
    await refresh.click();
    await asked;
    await expect(refresh).toBeVisible();
    cut = false;
    const loaded = page.waitForEvent('load');
    await refresh.click();
    await loaded;
    await tap(page, tapped);
    await expect(page.locator(shown).filter({ visible: true })).toBeVisible();
  });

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
  test(`whose ${lacks} is told so after a second try`, async ({ page }) => {
    let tries = 0;
    await page.route('**/assets/index-*.js', (route) => (tries++, route.fulfill(answer)));
    await page.goto('/');
    await expect(page.getByRole('alert')).toContainText(words);
    expect(tries).toBe(2);
    await page.unrouteAll();
    await page.reload();
    await expect(top(page)).toBeVisible();
  });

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
  test(`a browser without ${without} lets people log in all the same`, async ({ page }) => {
    await page.addInitScript(spoil);
    await open(page, 'pages/owner/login/login');
    await loginByPassword(page, people.resident);
    await isAt(page, 'pages/my/my');
    await button(page, '设置').click();
    await expect(top(page).getByText('退出登录')).toBeVisible();
  });
