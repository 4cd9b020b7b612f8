/*
 * Takes orders through their life on the order pages: paid, delivered, received, cancelled and
 * removed. Orders come from the cart in one test and from a helper that leaves them unpaid in the
 * other. The tests act on the page and ask the server for an order's state where the page alone
 * would not tell enough. Steps lean on the browser's history, so each goBack has to match a page
 * that was opened before.
 */
import { expect, test, type Page } from '@playwright/test';
import { addToCart, newBuyer } from './buyer';
import { button, open, tap, toast, top } from '../app';
import { appName } from '@/resources/base/operator';

const PRODUCT = 'pages/shop/shop-product-detail/shop-product-detail';

/**
 * Leaves out cards that sit inside an element with the status role, so that counts cover the
 * orders alone.
 */
const cards = (page: Page) => top(page).locator('.card:not([role=status] *)');
const card = (page: Page, goods: string) => cards(page).filter({ hasText: goods });
const tab = (page: Page, name: string) => top(page).getByRole('tab', { name, exact: true });
/**
 * Answers the dialog with the given question. The name of the button can differ, as it does when
 * an order is cancelled.
 */
const agree = (page: Page, question: string | RegExp, name = '确定') =>
  page.getByRole('alertdialog').filter({ hasText: question }).getByRole('button', { name }).click();

test('two goods bought together can be tracked until they arrive', async ({ page }) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=1`);
  const apples = await addToCart(page, ['3斤装']);
  await open(page, `${PRODUCT}?goodsId=5`);
  // The prices are added as numbers and then written with two decimals, as in the sum on the card:
  // 12.5 and 7.4 would give 19.90.
  const total = (apples + (await addToCart(page))).toFixed(2);
  await tap(page, '购物车');
  await top(page).getByRole('checkbox', { name: '全选' }).click();
  await tap(page, '结算');
  await tap(page, '提交订单');
  await page.getByRole('button', { name: '确认付款' }).click();
  await tap(page, '查看订单');
  await expect(tab(page, `${appName}商城`)).toHaveAttribute('aria-selected', 'true');
  await expect(tab(page, '全部')).toHaveAttribute('aria-selected', 'true');
  // The assertion needs exactly one card, so both goods must be in the same order.
  await expect(cards(page)).toContainText(`合计：¥${total}`);

  // The order moves on by itself after payment. Waiting for state 2 first makes sure that it is
  // there when the tab for deliveries is opened.
  await expect.poll(async () => (await orders())[0]!.orderState).toBe(2);
  await tab(page, '待收货').click();
  await cards(page).getByText('数量X1').first().click();
  await expect(top(page).getByRole('heading', { name: '待收货' })).toBeVisible();
  // Each round begins by going back, so the order's page must already be open when this starts.
  // The short timeout inside keeps a round brief, and the whole is repeated until the parcel has
  // arrived.
  await expect(async () => {
    // Opens the page again until the delivery has gone on.
    await page.goBack();
    await cards(page).getByText('数量X1').first().click();
    await expect(top(page).getByText('包裹已送到楼下自提点')).toBeVisible({ timeout: 2000 });
  }).toPass();
  // Earlier steps of the delivery stay folded away until the details are asked for.
  await expect(top(page).getByText('揽收')).toBeHidden();
  await tap(page, '点击查看更多物流详情');
  await expect(top(page).getByText('揽收')).toBeVisible();

  await tap(page, '确认收货');
  await agree(page, /等2件是否确认收货？/);
  await expect(top(page).getByRole('heading', { name: '待评价' })).toBeVisible();
  await expect(top(page).getByText('包裹已签收')).toBeVisible();
  await page.goBack();
  // The list still shows the tab for deliveries, which must be empty now that the order was
  // received.
  await expect(top(page).getByText('暂无订单~')).toBeVisible();
  await tab(page, '已完成').click();
  await expect(button(page, '评价')).toBeVisible();
});

test('unpaid orders can be cancelled or paid later, and finished ones can be removed from the list', async ({
  page,
}) => {
  const { orders, order } = await newBuyer(page, 'pages/shop/vorn-mall-user/vorn-mall-user');
  const [milk, corn, paper] = ['鲜牛奶', '水果玉米', '竹浆卷纸'];
  // One order for each of the goods, made in turn, so that each can be found by its name and meet
  // a different end.
  for (const goods of [milk, corn, paper]) await order([goods]);
  await tap(page, '待付款');
  await expect(tab(page, '待付款')).toHaveAttribute('aria-selected', 'true');

  await card(page, milk).getByRole('button', { name: '取消订单' }).click();
  await agree(page, '确认取消订单？', '取消订单');
  await expect(card(page, milk)).toBeHidden();

  await card(page, corn).getByRole('button', { name: '去支付' }).click();
  await expect(page.getByText(/^微信支付：/)).toBeVisible();
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('已成功支付')).toBeVisible();
  await page.goBack();

  // This order is paid from its own page instead of from the list.
  await card(page, paper).getByText(paper).click();
  await expect(top(page).getByText(/^00:\d\d:\d\d关闭$/)).toBeVisible();
  await top(page).getByRole('radio', { name: '支付宝' }).click();
  await tap(page, '去支付');
  await expect(page.getByText(/^支付宝：/)).toBeVisible();
  // A failed payment must leave the order open, with the button to pay still in place.
  await page.getByRole('button', { name: '付款失败' }).click();
  await expect(button(page, '去支付')).toBeVisible();
  await tap(page, '去支付');
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('已成功支付')).toBeVisible();
  // Going back twice leaves the payment's result and then the order's page. The corn was paid from
  // the list, so one step was enough there.
  await page.goBack();
  await page.goBack();
  await expect(top(page).getByText('暂无订单~')).toBeVisible();

  await tab(page, '全部').click();
  await expect(card(page, milk)).toContainText('已关闭');
  await card(page, milk).getByRole('button', { name: '删除订单' }).click();
  await agree(page, '是否删除订单？');
  await toast(page, '删除成功');
  await expect(cards(page)).toHaveCount(2);
  // The page shows two cards, yet the server's list still begins with an order in state -2:
  // removing it hides the order instead of erasing it.
  expect((await orders()).map(({ orderState }) => orderState)[0]).toBe(-2);
});
