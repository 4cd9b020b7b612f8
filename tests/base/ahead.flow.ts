/*
 * Checks what the app loads before the user asks for it, and what the user sees if such a load or
 * a picture fails. Three of the four flows call `page.goto` themselves, because `openAs` turns the
 * data saver on, which stops prefetching. Routes and listeners are set up before the app is
 * opened, as the loading starts by itself.
 */
import { expect, test } from '@playwright/test';
import { openAs, people, tap } from '../app';

test('the tabs and the overlays load before the first tap, and the "我的" tab is already mounted', async ({
  page,
}) => {
  const ahead = new Set<string>();
  page.on('request', (request) => {
    // Takes the script's name from its address: `/assets/tabs-x1.js` gives `tabs`. For other
    // addresses `part` stays undefined.
    const [, part] = /assets\/(mall-index|tabs|preview|Overlays)-[^/]+\.js$/.exec(request.url()) ?? [];
    if (part) ahead.add(part);
  });
  await page.goto('/#/pages/index/index');
  await expect.poll(() => [...ahead].sort()).toEqual(['Overlays', 'mall-index', 'preview', 'tabs']);
  const my = page.locator('[data-route="pages/my/my"]');
  // `toBeHidden` also passes for an element that doesn't exist, so this line is what proves the
  // mounting.
  await expect(my).toBeAttached();
  await expect(my).toBeHidden();
  await tap(page, '我的');
  await expect(my).toBeVisible();
});

test('a new user sees the welcome coupons even if prefetching has failed', async ({ page }) => {
  await page.route(/assets\/ahead-/, (route) => route.abort());
  await page.route(/user(%2F|\/)user_info/, async (route) => {
    const { data, ...rest } = await (await route.fetch()).json();
    const coupon_list = [{ name: '新人专享券', type: 2, sub_price: '10', min_price: '59' }];
    await route.fulfill({ json: { ...rest, data: { ...data, register: { coupon_list } } } });
  });
  await openAs(page, people.resident, 'pages/my/my');
  await expect(page.getByRole('dialog', { name: '新人礼包已到账' })).toContainText('新人专享券');
});

test('a tab that could not be prefetched shows an error only once it is tapped', async ({ page }) => {
  await page.route(/assets\/tabs-/, (route) => route.abort());
  // This file is prefetched after all tabs.
  const later = page.waitForRequest(/assets\/ai-discem-/);
  await page.goto('/#/pages/index/index');
  await later;
  const message = page.getByRole('alertdialog', { name: '网络错误' });
  await expect(message).toHaveCount(0);
  await tap(page, '我的');
  await expect(message).toBeVisible();
});

test('a picture that fails to load has a placeholder, and loads once the network is back', async ({
  page,
}) => {
  const picture = page.locator('[data-route="pages/my/my"] .members img').last();
  // A broken picture is `complete` as well, but its width is 0. Gives `false` until a picture is
  // drawn, then its address.
  const shown = () =>
    picture.evaluate((one: HTMLImageElement) => one.complete && one.naturalWidth > 0 && one.src);
  await page.route('**/add.png', (route) => route.abort());
  await page.goto('/#/pages/index/index');
  await expect.poll(shown).toContain('data:image');
  await page.unroute('**/add.png');
  // Aborting requests doesn't take the browser offline, so it wouldn't fire this event itself.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(shown).toContain('add.png');
});
