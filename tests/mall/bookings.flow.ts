/*
 * Checks bookings of services at a store: one reservation from the list to its handover, the list
 * when the categories are hidden, and a phone that withholds its position. The first test follows
 * the name of the chosen store through the order form, a reload and the placed order. The second
 * changes an answer of the server, and the third changes the browser's permissions while the page
 * stays open.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, openAs, payBy, register, toast, top } from '../app';

const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });

test('a reservation at the second-nearest store is handed over by its code', async ({ page }) => {
  await openAs(page, await register(page), 'plugins/book/index/index');
  await button(page, '到店服务').click();
  await expect(top(page).getByRole('article')).toHaveCount(4);
  // The exact text keeps longer labels that contain it, such as 立即预约, from matching.
  await top(page)
    .getByRole('article')
    .filter({ hasText: '洗剪吹' })
    .getByText('预约', { exact: true })
    .click();
  await isAt(page, 'plugins/book/goods/goods');
  const nearest = top(page).getByRole('region', { name: '可预约门店' });
  await expect(nearest).toContainText('滨江花园店');
  await nearest.getByRole('button', { name: '共3家门店可预约' }).click();
  const all = page.getByRole('dialog', { name: '可预约门店' });
  await expect(all.getByRole('listitem')).toHaveCount(3);
  await all.getByRole('button', { name: '关闭' }).click();

  await button(page, '立即预约').click();
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '成人' }).click();
  await picker.getByRole('button', { name: '立即预约' }).click();
  await expect(button(page, /使用门店/)).toContainText('滨江花园店');
  await button(page, /使用门店/).click();
  // `nth` counts from 0, so this is the second store. Its name is read before the tap, while the
  // row is sure to be there.
  const second = top(page).locator('.store').nth(1);
  const name = await second.locator('b').innerText();
  await second.click();
  await expect(button(page, /使用门店/)).toContainText(name);
  // The chosen store has to outlive the page's memory.
  await page.reload();
  await expect(button(page, /使用门店/)).toContainText(name);
  await top(page).getByLabel('预订人').fill('周小满');
  await top(page).getByLabel('联系电话').fill('13900001357');
  await button(page, '提交订单').click();
  await payBy(page, '支付宝');
  await button(page, '查看订单').click();

  await top(page).getByRole('article').filter({ hasText: '洗剪吹' }).getByText('洗剪吹').click();
  await expect(top(page)).toContainText(name);
  await button(page, '核销码').click();
  const code = page.getByRole('dialog', { name: '核销码' });
  const picture = code.getByRole('img', { name: '核销码' });
  // The order may be completed before the picture is seen, so either sign will do. Both can be
  // visible at once, and `first` keeps Playwright from rejecting two matches.
  await expect(picture.or(top(page).getByRole('heading', { name: '已完成' })).first()).toBeVisible();
  // Nothing here closes the dialog; it has to go by itself once the order is completed.
  await expect(code).toBeHidden();
  await expect(top(page)).toContainText('已完成');
  await expect(button(page, '核销码')).toBeHidden();
});

test('if the mall has no categories to choose from, the goods of the first one are shown', async ({
  page,
}) => {
  // The route is set before the page opens, or the first request would get past it.
  await page.route(/book\/cats/, async (route) => {
    const response = await route.fetch();
    const { data } = await response.json();
    const cat = data.cat.filter(({ name }: { name: string }) => name === '到店服务');
    await route.fulfill({ response, json: { code: 0, data: { cat, is_show_cat: 0 } } });
  });
  await openAs(page, await register(page), 'plugins/book/index/index');
  await expect(top(page).getByRole('article')).toHaveCount(4);
  await expect(button(page, '到店服务')).toBeHidden();
});

test.describe('a phone that doesn’t tell its position', () => {
  test.use({ permissions: [] });
  test("can't book, says why, and returns to the list, unless the goods were already shown", async ({
    page,
    context,
  }) => {
    await open(page, 'plugins/book/index/index');
    const toGoods = async () => {
      await top(page).getByRole('article').first().getByText('预约', { exact: true }).click();
      await isAt(page, 'plugins/book/goods/goods');
    };
    await toGoods();
    await toast(page, '请开启位置权限');
    await isAt(page, 'plugins/book/index/index');

    await context.grantPermissions(['geolocation']);
    await toGoods();
    await expect(button(page, '立即预约')).toBeVisible();
    await page.goBack();
    await isAt(page, 'plugins/book/index/index');
    await context.clearPermissions();
    await toGoods();
    // Staying on the page gives no event to wait for. Without the pause, the check would pass
    // before a late return to the list could happen.
    await page.waitForTimeout(2500);
    await expect(button(page, '立即预约')).toBeVisible();
  });
});
