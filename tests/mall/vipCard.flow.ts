/*
 * Follows the membership card from the goods page to its purchase, the cheaper checkout and a
 * renewal, and shows a visitor its benefits. The long test is one chain: the price read on the
 * goods page after the purchase is compared with the sum at the checkout. Both purchases go
 * through buy, which ends on the card's page, where the new expiry date is checked.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, openAs, payBy, register, saveAddress, toast, top } from '../app';

const CARD = 'plugins/vip_card/index/index';
const SOCKS = 'pages/goods/goods?id=2';
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();

/**
 * A day has 86,400,000 ms. The two-digit parts give a text such as 2031/04/09.
 */
const inDays = (days: number) =>
  new Date(Date.now() + days * 86_400_000).toLocaleDateString('zh-CN', {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
  });

/** Buys from the card's page, and returns there. */
async function buy(page: Page, way: RegExp) {
  await top(page).locator('footer').getByRole('button', { name: way }).click();
  await tap(page, '立即支付');
  await payBy(page, '支付宝');
  await isAt(page, CARD);
  await expect(top(page)).toContainText('支付成功');
}

test('the card makes the next order cheaper, as the goods page says, and a second card extends it', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page), SOCKS);
  await saveAddress(page, uuid);
  await expect(top(page)).toContainText('满59元包邮');
  await tap(page, /开通超级会员卡/);
  await expect(top(page)).toContainText('还未开通');
  await tap(page, /立即开通/);
  // Without the consent the purchase stops with this message, so the box is ticked afterwards.
  await toast(page, '请先查看申请协议并同意');
  await top(page).getByRole('checkbox', { name: '同意协议' }).click();
  await tap(page, /开卡送6张优惠券、2张卡券/);
  await expect(page.getByRole('dialog', { name: '年卡开卡礼' })).toContainText('满79减10 ×4');
  await page.getByRole('button', { name: '关闭' }).click();
  await buy(page, /^¥99.00.*立即开通/);
  await expect(top(page)).toContainText(`${inDays(365)} 到期`);

  await page.goBack();
  const price = top(page).locator('.price').first();
  await expect(top(page)).toContainText('会员卡免运费');
  const [now, before] = [price.locator('b'), price.locator('del')];
  const [pays, others] = (await Promise.all([now, before].map((one) => one.textContent()))).map((text) =>
    Number(text!.replace('¥', '')),
  );
  // The card price is 95% of the other one. One digit of precision allows a difference below 0.05,
  // enough for rounding to cents: 39.90 × 0.95 is 37.905.
  expect(pays).toBeCloseTo(others! * 0.95, 1);
  await tap(page, '立即购买');
  await page.getByRole('dialog', { name: '选择规格' }).getByRole('button', { name: '立即购买' }).click();
  // Waits for the checkout first: the goods' page has "快递", too.
  await isAt(page, 'pages/order-submit/order-submit');
  await tap(page, '快递');
  await expect(top(page)).toContainText('会员卡免运费');
  // toFixed restores a zero that Number dropped, as in 37.9 and 37.90.
  await expect(top(page).locator('footer .sum')).toContainText(pays!.toFixed(2));

  await open(page, CARD);
  await tap(page, /月卡/);
  await top(page).getByRole('checkbox', { name: '同意协议' }).click();
  await buy(page, /^¥15.00.*续费/);
  // The second card adds its 30 days to the first one's 365 instead of starting today.
  await expect(top(page)).toContainText(`${inDays(395)} 到期`);
  await expect(top(page).getByText('已开通')).toHaveCount(2);
});

test("a visitor sees the card's benefits before the login", async ({ page }) => {
  await open(page, CARD);
  await tap(page, '适用商品');
  await expect(top(page)).toContainText('免运费');
  await expect(top(page).locator('.goods').first()).toContainText('9.5折');
});
