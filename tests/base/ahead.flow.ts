import { expect, test } from '@playwright/test';
import { top } from '../app';

test('the tabs are fetched before the first tap, and that of the person is already standing', async ({
  page,
}) => {
  const tabs = new Set<string>();
  page.on('request', (request) => {
    const [, tab] = /assets\/(mall-index|cart|my)-[^/]+\.js$/.exec(request.url()) ?? [];
    if (tab) tabs.add(tab);
  });
  await page.goto('/#/pages/index/index');
  await expect.poll(() => [...tabs].sort()).toEqual(['cart', 'mall-index', 'my']);
  const my = page.locator('[data-route="pages/my/my"]');
  await expect(my).toBeAttached();
  await expect(my).toBeHidden();
  await top(page).getByRole('button', { name: '我的', exact: true }).click();
  await expect(my).toBeVisible();
});
