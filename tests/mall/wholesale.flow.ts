/*
 * Checks that shirts sold by quantity have the same price in the picker, at the checkout and in
 * the cart. A single user goes through all steps, and the numbers entered early are used later, so
 * the order of the steps matters. The price depends on all pieces together, whatever their size
 * and colour: 9 or 18 pieces cost 25.00 each, 30 or more cost 22.50.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, openAs, register, saveAddress, tap, toast, top } from '../app';

const shirts = '纯棉圆领T恤';
const picker = (page: Page) => page.getByRole('dialog', { name: '选择规格' });
const line = (page: Page, name: string) => top(page).getByRole('listitem').filter({ hasText: name });

/** Registers a user with an address, and opens the shirts. */
async function openShirts(page: Page) {
  const { uuid } = await openAs(page, await register(page), 'plugins/wholesale/index/index');
  await saveAddress(page, uuid);
  await top(page).getByRole('article').filter({ hasText: shirts }).getByText('立即抢购').click();
  await isAt(page, 'plugins/wholesale/goods/goods');
}

/** Sets the pieces of a size, in the chosen colour. */
async function setPieces(page: Page, size: string, num: number | '') {
  // Without exact, L would also match any other size with an L in its name.
  const field = picker(page).getByRole('group', { name: size, exact: true }).getByRole('spinbutton');
  await field.fill(String(num));
  // Enter confirms the number; only then are the sum and the limits checked.
  await field.press('Enter');
}
const expectSum = (page: Page, text: string) => expect(picker(page).locator('.sum')).toHaveText(text);

test('36 green shirts and 24 blue ones, half of them from the cart, have the same price everywhere', async ({
  page,
}) => {
  await openShirts(page);
  await tap(page, '加入购物车');
  await setPieces(page, 'M', 97);
  await toast(page, '数量不得大于库存');
  // 97 is cut down to the stock of 96, and 96 × 22.50 is 2160. A negative number becomes 0 below.
  await expectSum(page, '共96件 合计¥2160.00');
  await setPieces(page, 'M', -3);
  await expectSum(page, '共0件 合计¥0.00');
  await setPieces(page, 'M', 9);
  await expectSum(page, '共9件 合计¥225.00');
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  // 9 pieces can be entered and have a sum, but can't be bought: the minimum is 10.
  await toast(page, '至少采购10件');
  await setPieces(page, 'M', '');
  await expectSum(page, '共0件 合计¥0.00');
  await setPieces(page, 'M', 12);
  await setPieces(page, 'L', 24);
  await expectSum(page, '共36件 合计¥810.00');
  await picker(page).getByRole('button', { name: '天蓝' }).click();
  await setPieces(page, 'L', 24);
  // Changing the colour keeps the green pieces: 12 + 24 green and 24 blue are 60, and 60 × 22.50
  // is 1350.
  await expectSum(page, '共60件 合计¥1350.00');

  await picker(page).getByRole('button', { name: '立即购买' }).click();
  await expect(top(page).locator('footer .sum')).toContainText('1350.00');
  await page.goBack();
  await expect(picker(page)).toBeHidden();

  // The picker keeps the numbers, and half of the pieces go into the cart.
  await tap(page, '加入购物车');
  await expectSum(page, '共60件 合计¥1350.00');
  await setPieces(page, 'L', 12);
  await picker(page).getByRole('button', { name: '草绿' }).click();
  await setPieces(page, 'L', 6);
  // 12 blue, 6 green in L and 12 green in M remain, 30 in all.
  await expectSum(page, '共30件 合计¥675.00');
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  await toast(page, '添加成功');

  await open(page, 'pages/cart/cart');
  const [blue, large, medium] = ['天蓝、L', '草绿、L', '草绿、M'].map((kind) => line(page, kind)) as [
    ReturnType<typeof line>,
    ReturnType<typeof line>,
    ReturnType<typeof line>,
  ];
  await expect(blue).toContainText('¥22.50');
  // Only the ticked lines count together. 6 pieces are below the minimum, 18 cost 25.00 each and
  // make 450, and all 30 fall to 22.50 each and make 675.
  await large.getByRole('checkbox').click();
  await expect(large).toContainText('至少采购10件');
  await expect(large).toContainText('¥25.00');
  await tap(page, '去结算');
  await expect(page.getByRole('status').getByText('至少采购10件', { exact: true })).toBeVisible();
  await medium.getByRole('checkbox').click();
  await expect(top(page).getByText('总计: ¥450.00', { exact: true })).toBeVisible();
  await blue.getByRole('checkbox').click();
  await expect(top(page).getByText('总计: ¥675.00', { exact: true })).toBeVisible();
  await expect(medium).toContainText('¥22.50');
  await tap(page, '去结算');
  await expect(top(page).locator('footer .sum')).toContainText('675.00');
});
