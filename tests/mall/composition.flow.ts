/*
 * Buys a bundle as a newly registered user, from the shared link through the choice of kinds to
 * the checkout, and ends with a search that finds nothing. The price shown before the last
 * confirmation is kept and compared with the sum at the checkout, which ties the two pages
 * together.
 */
import { expect, test } from '@playwright/test';
import { open, openAs, register, tap, toast, top } from '../app';

test('a visitor chooses a bundle, registers, and finds it in the order as one item', async ({ page }) => {
  // Reading the copied link back from the clipboard below needs this permission.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const { id } = await openAs(page, await register(page), 'plugins/composition/index/index');
  const picker = page.getByRole('dialog', { name: '选择规格' });

  await top(page).getByRole('article').filter({ hasText: '雪天出门这样穿' }).getByText('套餐商品').click();
  await expect(page.getByRole('dialog', { name: '套餐商品' }).getByRole('listitem')).toHaveCount(4);
  await page.getByRole('button', { name: '去购买套餐' }).click();
  await tap(page, '分享');
  await toast(page, '链接已复制');
  // The app's route and its query stand behind `#/`, where `searchParams` would find nothing.
  // Without these two characters, `/#/a?params=1` becomes `/a?params=1`, and the query can be
  // read.
  const link = new URL((await page.evaluate(() => navigator.clipboard.readText())).replace('#/', ''));
  expect(JSON.parse(link.searchParams.get('params')!)).toMatchObject({ user_id: id });

  for (const hasText of ['加厚毛圈袜', '防滑短靴'])
    await top(page).getByRole('listitem').filter({ hasText }).getByRole('checkbox').click();
  const bundles = top(page).getByRole('spinbutton', { name: '套餐数量' });
  await bundles.fill('9999');
  await toast(page, '库存不足');
  await expect(bundles).not.toHaveValue('9999');
  await bundles.fill('1');
  await tap(page, '立即购买');
  // Coat and boots have several kinds, which are chosen one after the other.
  for (const name of ['焦糖棕', 'L']) await picker.getByRole('button', { name, exact: true }).click();
  await picker.getByRole('button', { name: '确定' }).click();
  await picker.getByRole('button', { name: '38', exact: true }).click();
  // Must be read before the last confirmation, which leaves this page.
  const sum = await top(page).locator('footer .price').innerText();
  await picker.getByRole('button', { name: '确定' }).click();

  await expect(top(page)).toContainText('搭配套餐');
  // Spaces and the first character are dropped, so "¥ 12.50" would be looked for as "12.50".
  await expect(top(page).locator('footer .sum')).toContainText(sum.replace(/\s/g, '').slice(1));
  await open(page, 'plugins/composition/search/search');
  await top(page).getByPlaceholder('请输入商品名称搜索').fill('没有的东西');
  await page.keyboard.press('Enter');
  await expect(top(page)).toContainText('抱歉，没有相关商品');
});
