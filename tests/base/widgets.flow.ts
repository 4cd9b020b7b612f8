import { expect, test, type Page } from '@playwright/test';
import { open, people, openAs, toast, top } from '../app';

const SHEET = 'workshop/widgets/widgets';
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

test('the frame lays over the page what any part of the app asks for', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await open(page, SHEET);
  const frame = top(page).locator('.frame');

  await tap(page, '错误报告');
  const report = page.getByRole('alertdialog', { name: '出错了' });
  await report.getByRole('button', { name: '复制错误' }).click();
  await expect(report).toBeHidden();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('找不到这件商品（404）');

  await tap(page, '优惠券');
  const coupons = page.getByRole('dialog', { name: '新人礼包已到账' });
  await expect(coupons).toContainText('满59元可用');
  await coupons.getByRole('button', { name: '知道了' }).click();
  await expect(coupons).toBeHidden();

  // Leaving the page takes its loading overlay along.
  await tap(page, '全屏加载');
  await expect(frame.getByText('加载中...')).toBeVisible();
  await page.evaluate(() => (location.hash = '#/pages/guide/guide'));
  await expect(top(page)).toHaveAttribute('data-route', 'pages/guide/guide');
  await expect(page.getByText('加载中...')).toBeHidden();
});

test('a popup takes the keyboard and gives it back', async ({ page }) => {
  await open(page, SHEET);
  const row = page.getByRole('button', { name: /^所在小区/ });
  await row.focus();
  await page.keyboard.press('Enter');
  const sheet = page.getByRole('dialog', { name: '选择小区' });
  await expect(sheet).toBeFocused();
  await page.keyboard.press('Shift+Tab');
  await expect(sheet.locator(':focus')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(sheet).toBeHidden();
  await expect(row).toBeFocused();
});

test('a popup closes before its page, but a typed address leaves both', async ({ page }) => {
  await open(page, 'pages/index/index');
  await page.evaluate((route) => (location.hash = `/${route}`), SHEET);
  const row = page.getByRole('button', { name: /^所在小区/ });
  const sheet = page.getByRole('dialog', { name: '选择小区' });
  await row.click();
  await expect(sheet).toBeFocused();
  await page.goBack();
  await expect(sheet).toBeHidden();
  await expect(top(page)).toHaveAttribute('data-route', SHEET);
  await row.click();
  await expect(sheet).toBeFocused();
  await page.evaluate(() => (location.hash = '/pages/owner/login/login'));
  await expect(top(page)).toHaveAttribute('data-route', 'pages/owner/login/login');
});

test('rows ask for a text or a time', async ({ page }) => {
  await open(page, SHEET);
  await page.getByRole('button', { name: /^活动类型/ }).click();
  const kinds = page.getByRole('dialog', { name: '请选择活动类型' });
  await kinds.getByRole('button', { name: '热门' }).click();
  await kinds.getByRole('button', { name: '确定' }).click();
  await expect(page.getByRole('button', { name: '活动类型 热门' })).toBeVisible();

  await page.getByRole('button', { name: /^开始时间/ }).click();
  await page.getByRole('dialog', { name: '请选择开始时间' }).getByRole('button', { name: '确定' }).click();
  await expect(page.getByRole('button', { name: /^开始时间 \d{4}-\d\d-\d\d \d\d:\d\d$/ })).toBeVisible();
});

test('the host of a bottom bar decides where its entries lead', async ({ page }) => {
  await open(page, SHEET);
  const bars = page.getByRole('navigation', { name: '主导航' });
  await bars.nth(1).getByRole('button', { name: '首页' }).click();
  await expect(top(page)).toHaveAttribute('data-route', SHEET);
  await bars.nth(0).getByRole('button', { name: '商城' }).click();
  await expect(top(page)).toHaveAttribute('data-route', 'pages/mall-index/mall-index');
});

test('pictures tell of a tap, banners follow their links', async ({ page }) => {
  await openAs(page, people.resident, SHEET);
  await page.locator('.strip .shown').getByRole('button').click();
  await toast(page, '打开活动');
  const banner = page.locator('.banner').first();
  await expect(banner).toContainText('/3');
  await banner.locator('.shown').getByRole('button').click();
  await expect(top(page)).toHaveAttribute('data-route', 'pages/cats/cats');
});
