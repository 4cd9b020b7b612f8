/*
 * Checks how cards of goods respond to taps, to a user without the right to buy, and to the
 * passing of time. Each test first narrows its search to one named region of the sheet, so that
 * cards elsewhere on it don't match.
 */
import { expect, test } from '@playwright/test';
import { loginByPassword, open, people, toast, toLogin, top } from '../app';

const SHEET = 'workshop/goods/goods';

test('a card opens its goods, and its button opens the picker', async ({ page }) => {
  await open(page, SHEET);
  const columns = top(page).getByRole('region', { name: '两列', exact: true });
  await columns.getByRole('button', { name: '购买现摘蜜橘 5斤装' }).click();
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('dialog')).toBeHidden();

  // A tap beside the name counts as well.
  const card = columns.getByRole('article').filter({ hasText: '现摘蜜橘' });
  // For a moment after a dialog has closed, the page ignores taps.
  await expect(async () => {
    // An ignored tap raises no error, so the route is checked in the same attempt, and both are
    // repeated until it has changed.
    await card.click({ position: { x: 20, y: 20 }, timeout: 2000 });
    await expect(top(page)).toHaveAttribute('data-route', 'pages/goods/goods', { timeout: 3000 });
  }).toPass();
});

test('a user who may not buy is told so in the list, and a visitor after the login', async ({ page }) => {
  await open(page, SHEET);
  const rows = top(page).getByRole('region', { name: '一行一件', exact: true });
  await expect(rows.getByText('只给居民的补贴鸡蛋')).toBeVisible();
  await expect(rows.getByText('您暂无权限购买该商品')).toHaveCount(0);
  await rows.getByRole('button', { name: '购买只给居民的补贴鸡蛋' }).click();
  await toLogin(page);
  await loginByPassword(page, people.owner);
  // The purchase goes on by itself after the login, with no second tap on the button.
  await toast(page, '您暂无权限购买该商品');
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('the countdown of a sale stops at its end', async ({ page }) => {
  // The clock has to be installed before the page opens, so that the countdown runs on it.
  await page.clock.install();
  await open(page, SHEET);
  const card = top(page)
    .getByRole('region', { name: '两列', exact: true })
    .getByRole('article')
    .filter({ hasText: '当季新米' });
  await expect(card.getByRole('timer')).toContainText('距结束');
  // The phone was asleep when the countdown ended.
  await page.clock.fastForward(60_000);
  // Fast-forwarding fires each due timer at most once, so a countdown that took off one second per
  // tick would still be running here.
  await expect(card.getByRole('timer')).toHaveText('已结束');
});
