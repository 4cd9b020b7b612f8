/*
 * Plays through a sale in which a fixed number of pieces costs one price: goods go from the list
 * into the sale's own cart, and there the user ticks pieces until they fill whole sets. The
 * helpers prepare a user with an address and add goods, starting and ending on the list page so
 * that calls can follow each other. One test goes as far as the order, the other lets the sale end
 * while the cart is open by changing the mall's answers.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, logIn, open, openAs, register, reload, saveAddress, tap, toast, top } from '../app';

const article = (page: Page, name: string) => top(page).getByRole('article').filter({ hasText: name });

/** Registers a user with an address. */
async function neighbour(page: Page) {
  const phone = await register(page);
  // Logs in separately to get the token that saving the address needs; the caller opens the app
  // with the returned phone number.
  await saveAddress(page, (await logIn(page, phone)).uuid);
  return phone;
}

/** Adds goods from the list to the cart of the set. */
async function add(page: Page, name: string, pieces = 1) {
  await article(page, name).getByRole('button', { name: '去凑单' }).click();
  await tap(page, '加入凑单');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  // The picker starts at one piece, so the loop starts there too: 2 pieces take one click.
  for (let more = 1; more < pieces; more++) await picker.locator('.van-stepper__plus').click();
  await picker.getByRole('button', { name: '加入凑单' }).click();
  await toast(page, '已加入凑单');
  await isAt(page, 'plugins/pick/index/index');
}

test('two and one pieces make a set of three for one price, and four lack two', async ({ page }) => {
  await openAs(page, await neighbour(page), 'plugins/pick/index/index');
  await expect(top(page)).toContainText('49元，任选3件');
  await tap(page, '活动规则');
  await expect(top(page)).toContainText('件数正好凑满整组才能下单');
  await page.goBack();
  await add(page, '加厚毛圈袜', 2);
  await add(page, '软毛牙刷');
  // Counts pieces rather than kinds: 2 + 1 = 3.
  await expect(top(page).locator('.count-badge')).toHaveText('3');

  await top(page)
    .getByRole('button', { name: /^生成凑单/ })
    .click();
  const buy = button(page, '立即购买');
  const tick = (name: string) => top(page).getByRole('checkbox', { name }).last().click();
  await expect(buy).toBeDisabled();
  await tick('加厚毛圈袜');
  await expect(top(page).getByRole('status')).toContainText('再选1件');
  await tick('软毛牙刷');
  await expect(top(page).locator('.tick-bar')).toContainText('¥49.00¥94.60');
  const pieces = top(page)
    .getByLabel(/软毛牙刷.*的数量/)
    .getByRole('spinbutton');
  // Now 2 + 2 = 4 pieces are ticked. The next full number is 6, so two are lacking and the
  // purchase is blocked again.
  await pieces.fill('2');
  await pieces.press('Enter');
  await expect(top(page).getByRole('status')).toContainText('再选2件');
  await expect(buy).toBeDisabled();
  // The changed number has to survive a reload.
  await reload(page);
  await expect(pieces).toHaveValue('2');

  await pieces.fill('1');
  await pieces.press('Enter');
  // Ticks the whole cart at once, 2 + 1 = 3 pieces, which is a full set again.
  await top(page).locator('.tick-bar').getByRole('checkbox').click();
  await buy.click();
  await isAt(page, 'pages/order-submit/order-submit');
  // The price includes freight.
  await expect(top(page)).toContainText('合计 ¥57.00');
  await tap(page, '提交订单');
  await expect(page.getByRole('dialog', { name: '支付方式' })).toBeVisible();
  // The order alone empties the cart, although its payment is still waiting.
  await open(page, 'plugins/pick/pond/pond');
  await expect(top(page)).toContainText('还没有加入凑单的商品');
});

test('if a sale ends while its cart is open, its goods turn grey, and can be removed', async ({ page }) => {
  await openAs(page, await neighbour(page), 'plugins/pick/index/index');
  await add(page, '加厚毛圈袜', 3);
  // The number exceeds the stock: the picker says so, and stays open.
  await article(page, '加厚毛圈袜').getByRole('button', { name: '去凑单' }).click();
  await tap(page, '加入凑单');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('spinbutton').fill('999');
  await picker.getByRole('spinbutton').press('Enter');
  await picker.getByRole('button', { name: '加入凑单' }).click();
  await toast(page, '加厚毛圈袜 5双装：库存不足');
  await expect(picker).toBeVisible();
  // Opens the list again, which leaves the picker behind; the rejected 999 must not stop the cart
  // from working.
  await open(page, 'plugins/pick/index/index');

  let ends = false;
  await page.route(/pick(\/|%2F)list/, async (route) => {
    const response = await route.fetch();
    const body = await response.json();
    // The first answer leaves the running sale a time of 3. From the second on, the mall names
    // another sale, with the id one higher, so the goods in the cart belong to a past one.
    const next = { pick_activity_id: body.data.pick_activity_id + 1, activity_time: 1000 };
    Object.assign(body.data, ends ? next : { activity_time: 3 });
    ends = true;
    await route.fulfill({ response, json: body });
  });
  await top(page)
    .getByRole('button', { name: /^生成凑单/ })
    .click();
  await expect(top(page)).toContainText('往期活动');
  await expect(button(page, '立即购买')).toBeDisabled();
  await expect(top(page).getByRole('spinbutton')).toHaveCount(0);
  // Past goods have lost their number field and can't be bought, but editing still lets the user
  // tick and delete them.
  await tap(page, '编辑');
  await top(page).getByRole('checkbox', { name: '加厚毛圈袜' }).click();
  await tap(page, '删除');
  await page.getByRole('button', { name: '确定' }).click();
  await expect(top(page)).toContainText('还没有加入凑单的商品');
});
