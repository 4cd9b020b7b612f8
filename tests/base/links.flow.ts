/*
 * Hands link objects to the app's own `window.vorn.jump` and checks where they lead. Each test
 * starts on the same plain page, and within a test the links follow one another, so "back" returns
 * to the page of the link before.
 */
import { expect, test, type Page } from '@playwright/test';
import { copied, isAt, open, toast, top } from '../app';

/** Follows a link as a screen does that has got it from a server. */
const jump = (page: Page, link: object) =>
  page.evaluate((link) => {
    // Without `void`, `evaluate` would wait for the promise of the jump.
    void window.vorn.jump(link);
  }, link);

test.beforeEach(({ page }) => open(page, 'pages/about/index/index'));

test('links from a server open pages of the app and web pages, and nothing else', async ({ page }) => {
  await jump(page, { open_type: 'navigate', url: '/pages/result/index/index?title=状态&resultTxt=100%25' });
  await expect(page.getByRole('heading', { name: '状态' })).toBeVisible();
  await expect(page.getByText('100%')).toBeVisible();

  // If this were run, it would empty the page and the following steps would fail.
  await jump(page, { open_type: 'redirect', url: 'javascript:document.body.remove()' });
  await jump(page, { open_type: 'customer_service', id: 3 });
  await isAt(page, 'pages/web/web');
  await expect(top(page).locator('iframe')).toHaveAttribute('src', /\/service\/chat\?groupid=3$/);
  await page.getByRole('button', { name: '返回' }).click();
  await expect(page.getByRole('heading', { name: '状态' })).toBeVisible();
});

test.describe('in a browser on a desk', () => {
  test.use({ userAgent: 'Desk', permissions: ['clipboard-read', 'clipboard-write'] });

  test('calls, maps and mini programs have a substitute', async ({ page }) => {
    // The number has to be picked out of the text: only 400-123-4567 may reach the clipboard.
    await jump(page, { open_type: 'tel', number: '客服 400-123-4567' });
    await page.getByRole('button', { name: '复制号码' }).click();
    await copied(page, '400-123-4567');

    await jump(page, { open_type: 'map', latitude: '39.9', longitude: '116.4', address: '中心大街37号' });
    await page.getByRole('button', { name: '复制地址' }).click();
    await toast(page, '已复制');
    await copied(page, '中心大街37号');

    await jump(page, { open_type: 'app', appId: 'wx12' });
    await expect(page.getByText('小程序只能在手机App中打开')).toBeVisible();
  });
});
