/*
 * Spends a resident's points in the older points shop and in the storefront, and checks that each
 * purchase is charged once even when an answer is lost or refused. Most tests read the balance and
 * the rows of past payments beforehand and compare them with the same reading afterwards, so no
 * fixed balance is assumed. Failures are made by intercepting the payment request on its way. The
 * user is shared, so the tests run one after another, and a failure skips those that follow.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, onlyFirst, open, openAs, people, tap, toast, top } from '../app';

// These tests spend the points of the same user.
test.describe.configure({ mode: 'serial' });
test.beforeEach(({ page }) => openAs(page, people.resident));

/** The user's points, and the points that were paid for these goods. */
async function points(page: Page, goods: string) {
  await open(page, 'pages/integral/index/index');
  // The reading of the rows below does not wait for anything, so the list must have been filled
  // first.
  await expect(top(page).getByText(/^投放/).first()).toBeVisible();
  const total = top(page).locator('.money-card b');
  // Waits for a digit, since the text of an element that is still empty would become the number 0.
  await expect(total).toHaveText(/\d/);
  const taken = top(page)
    .locator('.point-row')
    .filter({ hasText: `购买${goods}` });
  return { total: Number(await total.textContent()), taken: await taken.locator('b').allTextContents() };
}

/** Finds goods of the older points shop by the app's search. */
async function find(page: Page, text: string, goods: string) {
  await open(page, 'pages/base-search/index/index?type=2');
  await top(page).getByRole('searchbox').fill(text);
  await page.keyboard.press('Enter');
  await tap(page, goods);
  await expect(button(page, '购买')).toBeVisible();
}

/**
 * Opens the payment dialog from the order's page, checks the cost and confirms with a double
 * click, which must not pay twice.
 */
async function pay(page: Page, cost: string) {
  await isAt(page, /order-detail/);
  await tap(page, '购买');
  const dialog = page.getByRole('dialog', { name: '支付' });
  await expect(dialog).toContainText(cost);
  await dialog.getByRole('button', { name: '购买' }).dblclick();
}

test('goods of the older points shop are found, chosen and paid once, even if the answer is lost', async ({
  page,
}) => {
  const towels = '纯棉毛巾三条装';
  const before = await points(page, towels);
  await find(page, '毛巾', towels);
  await tap(page, '购买');
  await toast(page, '请选择规格');
  await tap(page, '浅蓝');
  // Two pieces for 1000 points in all, so 500 each.
  await top(page).getByRole('spinbutton').fill('2');
  await tap(page, '购买');
  await expect(
    top(page)
      .locator('.row')
      .filter({ hasText: /颜色\s*浅蓝/ }),
  ).toBeVisible();

  // The request is carried out on the server and its answer is then thrown away. The page sees a
  // network error although the points may already be spent, which is the case where a second
  // attempt could charge twice.
  await onlyFirst(page, /integralpay/, async (route) => void (await route.fetch(), await route.abort()));
  await pay(page, '1000积分');
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  await pay(page, '1000积分');
  await expect(page.getByText('支付成功')).toBeVisible();
  // After two attempts the balance has fallen by 1000 once, and a single new row stands at the end
  // of the list.
  expect(await points(page, towels)).toEqual({
    total: before.total - 1000,
    taken: [...before.taken, '-1000'],
  });
});

test('a refused payment shows its reason, and the next attempt pays the same order', async ({ page }) => {
  let orders = 0;
  page.on('request', (request) => {
    // Counts the requests that create an order. Checking for POST leaves out the OPTIONS request
    // that a browser may send ahead to another origin.
    if (request.method() === 'POST' && request.url().includes('shoppointsmallorder/insert')) orders++;
  });
  await find(page, '牙刷', '软毛牙刷四支装');
  await tap(page, '购买');
  // Lets a page from another origin read the made-up answer, and with it the reason for the
  // refusal.
  const headers = { 'access-control-allow-origin': '*' };
  await onlyFirst(page, /integralpay/, (route) =>
    route.fulfill({ status: 400, headers, json: { message: '商品库存不足' } }),
  );
  await pay(page, '200积分');
  await expect(page.getByText('支付失败，商品库存不足')).toBeVisible();
  await tap(page, '返回重试');
  // Some servers only answer this word.
  await page.route(/integralpay/, async (route) =>
    route.fulfill({ response: await route.fetch(), body: '成功' }),
  );
  // This payment does reach the server, but the page gets a bare word where it would otherwise get
  // the server's own body. It must still count that as success.
  await pay(page, '200积分');
  await expect(page.getByText('支付成功')).toBeVisible();
  // The second attempt must reuse the order of the first, so a single creation is seen.
  expect(orders).toBe(1);
});

test('points are exchanged for goods of the storefront, also later if the first attempt was refused', async ({
  page,
}) => {
  const bag = '折叠购物袋';
  const before = await points(page, bag);
  await open(page, 'pages/shop/integral-mall/integral-mall');
  // The mall and the points page must agree on the balance.
  await expect(top(page).getByText(String(before.total))).toBeVisible();
  await top(page).getByRole('button', { name: bag }).click();
  await tap(page, '立即兑换');
  const sheet = page.getByRole('dialog', { name: '选择规格' });
  await sheet.getByRole('button', { name: '确定' }).click();
  await toast(page, '请选择规格');
  // Going back must close the sheet and keep the goods' page, on which the next steps rely.
  await page.goBack();
  await expect(sheet).toBeHidden();
  // Who only chooses a kind stays on the page.
  await top(page).getByRole('button', { name: '规格' }).click();
  await sheet.getByRole('button', { name: '蓝' }).click();
  await sheet.getByRole('button', { name: '确定' }).click();
  await expect(top(page)).toContainText('已选.蓝');
  await isAt(page, 'pages/shop/integral-product/integral-product');
  // The kind chosen before is remembered, so the sheet can be confirmed at once and leads on to
  // the order.
  await tap(page, '立即兑换');
  await sheet.getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByText('120积分').first()).toBeVisible();
  const busy = { status: 400, json: { code: 400, message: '系统繁忙' } };
  // The first payment is answered here and never reaches the server. The order made by then stays
  // payable, and the next request goes through.
  await onlyFirst(page, /payOrder/, (route) => route.fulfill(busy));
  await tap(page, '提交订单');
  await toast(page, '系统繁忙');
  await tap(page, '去支付');
  await page.getByRole('alertdialog', { name: '提示' }).getByRole('button', { name: '确定' }).click();
  await expect(page.getByText('已成功支付')).toBeVisible();
  await tap(page, '查看订单');
  await expect(top(page).getByRole('tab', { name: '积分商城' })).toHaveAttribute('aria-selected', 'true');
  // The refused attempt must cost nothing: a balance of 1000 would end at 880, with one new row.
  expect(await points(page, bag)).toEqual({ total: before.total - 120, taken: [...before.taken, '-120'] });
});

test('the storefront links to the points mall, even if the server has no goods for points', async ({
  page,
}) => {
  await page.route('**/pointGoods/getGood', (route, request) => {
    // Takes payWay out of the query and sends the rest on, so the server answers as if the page
    // had not asked for a way of paying. The link must work with that answer too.
    const { payWay: _payWay, ...asked } = request.postDataJSON();
    return route.continue({ postData: JSON.stringify(asked) });
  });
  await open(page, 'pages/shop/vorn-mall-index/vorn-mall-index');
  await tap(page, '积分兑换');
  await isAt(page, 'pages/shop/integral-mall/integral-mall');
});
