import { expect, test, type Page } from '@playwright/test';
import { open, openAs, people, top } from '../app';

const home = 'pages/index/index';
const my = 'pages/my/my';
const login = (page: Page) => page.getByRole('dialog', { name: '登录提示' });
const tap = (page: Page, name: string) => top(page).getByRole('button', { name, exact: true }).click();
const expectPage = (page: Page, route: string) => expect(top(page)).toHaveAttribute('data-route', route);

test('on a tab the back key closes what lies open, and only then leaves', async ({ page }) => {
  await page.goto('/local/bins');
  await open(page, home);
  for (let times = 0; times < 2; times++) {
    await tap(page, '扫一扫');
    await expect(login(page)).toBeVisible();
    await page.goBack();
    await expect(login(page)).toBeHidden();
    await expectPage(page, home);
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
  await expectPage(page, 'pages/about/index/index');
  await tap(page, '返回');
  await expectPage(page, my);
  await page.goBack();
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeHidden();
  await expectPage(page, my);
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
  await expectPage(page, 'pages/web-view/web-view');
  await press();
  await expectPage(page, home);
  await tap(page, '扫一扫');
  await expect(login(page)).toBeVisible();
  await press();
  await expect(login(page)).toBeHidden();
  expect(await left()).toBe(0);
  await press();
  expect(await left()).toBe(1);
  await expectPage(page, home);
});
