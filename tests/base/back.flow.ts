import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, open, openAs, people, register, tap, top } from '../app';
import { appName } from '@/resources/base/operator';

const home = 'pages/index/index';
const my = 'pages/my/my';
const login = (page: Page) => page.getByRole('dialog', { name: '登录提示' });

test('on a tab the back key closes what lies open, and only then leaves', async ({ page }) => {
  await page.goto('/local/bins');
  await open(page, home);
  for (let times = 0; times < 2; times++) {
    await tap(page, '扫一扫');
    await expect(login(page)).toBeVisible();
    await page.goBack();
    await expect(login(page)).toBeHidden();
    await isAt(page, home);
  }
  // Closed by hand, it leaves nothing behind to go back through.
  await tap(page, '扫一扫');
  await login(page).getByRole('button', { name: '关闭' }).click();
  await expect(login(page)).toBeHidden();
  await expect.poll(() => page.evaluate(() => history.state.over)).toBeUndefined();
  await page.goBack();
  await expect(page).toHaveURL(/local\/bins/);
});

test('a page that is opened out of a popup leads back to its tab, and that one out', async ({ page }) => {
  await page.goto('/local/bins');
  await openAs(page, people.resident, my);
  await tap(page, '临时码');
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeVisible();
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  await tap(page, '返回');
  await isAt(page, my);
  await page.goBack();
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeHidden();
  await isAt(page, my);
  await page.goBack();
  await expect(page).toHaveURL(/local\/bins/);
});

interface Shell {
  left: number;
  press: () => void;
}

test('in the phone app the back key closes, goes back, and then leaves', async ({ page }) => {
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
  expect(await left()).toBe(0);
  await press();
  expect(await left()).toBe(1);
  await isAt(page, home);
});

/** Keeps all pieces of the app back that it asks for from now on, until they are let go. */
async function holdPieces(page: Page, end: 'continue' | 'abort' = 'continue') {
  let letGo = () => {};
  const held = new Promise<void>((resolve) => (letGo = resolve));
  await page.route('**/assets/*.js', (route) => held.then(() => route[end]()));
  return async () => {
    letGo();
    await expect(page.locator('.opening')).toHaveCount(0);
    await page.unrouteAll({ behavior: 'wait' });
    await page.waitForTimeout(500);
  };
}

const settings = 'pages/setting/index/index';

for (const way of ['the browser', 'the page'])
  test(`whoever goes back by ${way} before the next page has come doesn’t get it`, async ({ page }) => {
    await openAs(page, people.resident, my);
    await tap(page, '设置');
    await isAt(page, settings);
    const letGo = await holdPieces(page);
    await tap(page, `关于${appName}`);
    await expect(page.locator('.opening')).toHaveCount(1);
    await (way === 'the page' ? tap(page, '返回') : page.goBack());
    await isAt(page, my);
    await letGo();
    await isAt(page, my);
    // The way back has no gap.
    await tap(page, '设置');
    await tap(page, `关于${appName}`);
    await isAt(page, 'pages/about/index/index');
    await tap(page, '返回');
    await isAt(page, settings);
    await page.goBack();
    await isAt(page, my);
  });

test('of two pages that are tapped the second one comes, and none to whoever goes back, who stays in the app', async ({
  page,
}) => {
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
    letGo = await holdPieces(page);
    await tap(page, first);
    await isOpening(1);
    await tap(page, second);
    await letGo();
    await isAt(page, where);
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

  // An address whose page doesn't come leaves no gap below the next one.
  const type = (route: string) => page.evaluate((route) => (location.hash = `/${route}`), route);
  await type(settings);
  await isAt(page, settings);
  letGo = await holdPieces(page, 'abort');
  await type('pages/advice/advice');
  await isOpening(1);
  await letGo();
  await type('pages/about/index/index');
  await isAt(page, 'pages/about/index/index');
  expect(await page.evaluate(() => history.state.depth)).toBe(2);
});

test('where the page below doesn’t come after a reload, the person stays, and no page is left out', async ({
  page,
}) => {
  await openAs(page, people.resident, my);
  await tap(page, '设置');
  await tap(page, `关于${appName}`);
  const about = 'pages/about/index/index';
  await isAt(page, about);
  await page.reload();
  await isAt(page, about);
  const letGo = await holdPieces(page, 'abort');
  await page.goBack();
  await letGo();
  // Older browsers ask for a piece that has failed only once the page is loaded anew.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: '刷新页面' }).click()]);
  await isAt(page, about);
  await tap(page, '返回');
  await isAt(page, settings);
  await page.goBack();
  await isAt(page, my);
});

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

test('long forms ask whoever has written something, and nobody else', async ({ page }) => {
  await openAs(page, await register(page), my);
  const question = page.getByRole('alertdialog').getByText('填写的内容不会保留，确定离开吗？');
  for (const form of longForms)
    await test.step(form, async () => {
      await page.evaluate((route) => (location.hash = `/${route}`), form);
      const field = top(page).locator('input[placeholder], textarea').first();
      await expect(field).toBeVisible();
      await answered(page);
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

test('a form asks before it is thrown away, and its result comes to whoever has gone back', async ({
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
  // Until it has arrived it can still be lost.
  const opinion = '**/opinion/**';
  let fail = () => {};
  const failed = new Promise<void>((resolve) => (fail = resolve));
  await page.route(opinion, (route) => failed.then(() => route.fulfill({ status: 500 })));
  await tap(page, '提交');
  await page.goBack();
  await expect(page.getByText('正在提交，离开后仍可能提交成功，确定离开吗？')).toBeVisible();
  fail();
  await expect(question).toBeVisible();
  await page.getByRole('button', { name: '继续编辑' }).click();
  await expect(field).toHaveValue('楼道的灯坏了');
  await page.unroute(opinion);
  // What is as it was asks nothing.
  await field.fill('');
  await page.goBack();
  await isAt(page, settings);

  await page.goForward();
  await field.fill('楼道的灯坏了');
  const letGo = await holdPieces(page);
  await tap(page, '提交');
  await expect(page.locator('.opening')).toHaveCount(1);
  await page.goBack();
  await isAt(page, settings);
  await letGo();
  await isAt(page, 'pages/result/index/index');
  await page.goBack();
  await isAt(page, settings);
});
