import { expect, test } from '@playwright/test';
import { openAs, people, tap } from '../app';

test('the tabs, and what opens over pages, are fetched before the first tap; that of the person is already standing', async ({
  page,
}) => {
  const ahead = new Set<string>();
  page.on('request', (request) => {
    const [, part] = /assets\/(mall-index|tabs|preview|Overlays)-[^/]+\.js$/.exec(request.url()) ?? [];
    if (part) ahead.add(part);
  });
  await page.goto('/#/pages/index/index');
  await expect.poll(() => [...ahead].sort()).toEqual(['Overlays', 'mall-index', 'preview', 'tabs']);
  const my = page.locator('[data-route="pages/my/my"]');
  await expect(my).toBeAttached();
  await expect(my).toBeHidden();
  await tap(page, '我的');
  await expect(my).toBeVisible();
});

test('a newcomer hears of their coupons also where nothing could be fetched ahead', async ({ page }) => {
  await page.route(/assets\/ahead-/, (route) => route.abort());
  await page.route(/user(%2F|\/)user_info/, async (route) => {
    const { data, ...rest } = await (await route.fetch()).json();
    const coupon_list = [{ name: '新人专享券', type: 2, sub_price: '10', min_price: '59' }];
    await route.fulfill({ json: { ...rest, data: { ...data, register: { coupon_list } } } });
  });
  await openAs(page, people.resident, 'pages/my/my');
  await expect(page.getByRole('dialog', { name: '新人礼包已到账' })).toContainText('新人专享券');
});

test('who does something else hears nothing of tabs that could not be fetched ahead', async ({ page }) => {
  await page.route(/assets\/tabs-/, (route) => route.abort());
  // It is fetched after all tabs.
  const later = page.waitForRequest(/assets\/ai-discem-/);
  await page.goto('/#/pages/index/index');
  await later;
  const told = page.getByRole('alertdialog', { name: '网络错误' });
  await expect(told).toHaveCount(0);
  await tap(page, '我的');
  await expect(told).toBeVisible();
});

test('a picture that does not come has something in its place, and is there once the network is back', async ({
  page,
}) => {
  const picture = page.locator('[data-route="pages/my/my"] .members img').last();
  const shown = () =>
    picture.evaluate((one: HTMLImageElement) => one.complete && one.naturalWidth > 0 && one.src);
  await page.route('**/add.png', (route) => route.abort());
  await page.goto('/#/pages/index/index');
  await expect.poll(shown).toContain('data:image');
  await page.unroute('**/add.png');
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(shown).toContain('add.png');
});
