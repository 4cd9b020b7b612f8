/*
 * Buys goods in the storefront and disturbs the purchase at its weak moments: lost answers, going
 * back, closed pages, late payments and changed prices. Most tests take a new buyer from
 * `newBuyer`, go through the specs sheet and the confirmation to the provider's sheet, and then
 * compare the page with what `orders` reads from the server. Routes bend only the page's own
 * traffic; requests sent through `page.request`, and so through `ask`, pass them by. Order matters
 * throughout: routes and waits are set up before the tap that triggers the request.
 */
import { expect, test, type Page } from '@playwright/test';
import { addToCart, newBuyer, sheet } from './buyer';
import {
  answered,
  button,
  isAt,
  lostPayment,
  onlyFirst,
  open,
  openAnew,
  paidElsewhere,
  paidUnheard,
  sameHour,
  settled,
  tap,
  toast,
  toFront,
  top,
} from '../app';

const PRODUCT = 'pages/shop/shop-product-detail/shop-product-detail';

test('goods with two specs are found and bought once, even if the answer is lost', async ({ page }) => {
  // Without a default address the buyer has to choose one in a sheet during the purchase, which is
  // tested further down.
  const { stock, orders } = await newBuyer(page, 'pages/shop/vorn-mall-index/vorn-mall-index', false);
  const before = await stock('手编藤篮');
  await tap(page, '搜你所想');
  await top(page).getByRole('searchbox').fill('藤篮');
  await page.keyboard.press('Enter');
  await top(page)
    .getByRole('button', { name: /^手编藤篮/ })
    .click();
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  await specs.getByRole('button', { name: '确定' }).click();
  await toast(page, '请选择规格');
  // The stock is smaller, which the sheet shows before the user taps.
  const pieces = specs.getByRole('spinbutton');
  // Compares the quantity in the field with the stock that the sheet states: a field of 12
  // requires 库存：12件.
  const areAll = async () => expect(specs).toContainText(`库存：${await pieces.inputValue()}件`);
  const [, ofAllKinds] = /库存：(\d+)/.exec(await specs.innerText())!;
  // Before any spec is chosen, the sheet states the stock of all kinds together. Filling in that
  // sum makes the later choice of one kind exceed its own stock, so the quantity must be lowered
  // to it.
  await pieces.fill(ofAllKinds!);
  await specs.getByRole('button', { name: '蜜糖色' }).click();
  await specs.getByRole('button', { name: '中号' }).click();
  await toast(page, '库存不足');
  await expect(pieces).not.toHaveValue(ofAllKinds!);
  await areAll();
  await pieces.fill('9999');
  await expect(pieces).not.toHaveValue('9999');
  await areAll();
  await pieces.fill('1');
  await specs.getByRole('button', { name: '确定' }).click();

  await sheet(page, '选择地址')
    .getByRole('radio', { name: /周小满/ })
    .click();
  await expect(top(page).getByText('蜜糖色/中号')).toBeVisible();
  await top(page).getByRole('radio', { name: '支付宝' }).click();
  // The server makes the order, but the page sees a network error. The next attempt has to end
  // with this same order and not with a second one.
  await onlyFirst(page, /addOrders/, async (route) => void (await route.fetch(), await route.abort()));
  // A double click stands for an impatient user, who must not order twice either.
  await button(page, '提交订单').dblclick();
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button').first().click();
  await button(page, '提交订单').dblclick();
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('已成功支付')).toBeVisible();

  // Paid once. The simulated office may have shipped the order already.
  expect(await orders()).toMatchObject([{ address: '滨江花园 1号楼101室' }]);
  expect((await orders())[0]!.orderState).toBeGreaterThan(0);
  // `orders` knows only those whose answers arrived, so it can't reveal a duplicate from the lost
  // request. The stock can: a second order would have lowered it by 2.
  expect(await stock('手编藤篮')).toBe(before - 1);
});

test('a user who goes back while an order is being sent, and forward again, finds that order', async ({
  page,
}) => {
  // The address is the default here, so no address sheet comes between the specs and the order.
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=1`);
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  for (const group of await specs.locator('.values').all()) await group.getByRole('button').first().click();
  await specs.getByRole('button', { name: '确定' }).click();
  let answer = () => {};
  // The promise's callback runs at once, so `answer` is already the resolving function when the
  // route is set.
  const released = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/pointOrder/addOrders', async (route) => {
    // The server has the order right away, while the page waits for its answer until `answer()` is
    // called.
    const response = await route.fetch();
    await released;
    await route.fulfill({ response });
  });
  const requestSent = page.waitForRequest('**/pointOrder/addOrders');
  await tap(page, '提交订单');
  // Going back before the request has left would test another case, in which no order exists.
  await requestSent;
  await page.goBack();
  await expect(button(page, '立即购买')).toBeVisible();
  answer();
  await toast(page, '订单已提交，请到我的订单支付');
  // The history entry of the confirmation must now lead to the order, where a second submission
  // isn't possible.
  await page.goForward();
  await isAt(page, /pay-succeed-order-detail/);
  expect(await orders()).toHaveLength(1);
});

/** Chooses the first option of each kind, and orders. */
async function orderFirst(page: Page) {
  // Counts on a default address, as it never chooses one.
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  for (const group of await specs.locator('.values').all()) await group.getByRole('button').first().click();
  await specs.getByRole('button', { name: '确定' }).click();
  await tap(page, '提交订单');
}
/** Orders, and goes on to the payment provider's sheet. */
async function toProvider(page: Page) {
  await orderFirst(page);
  await expect(page.getByRole('button', { name: '确认付款' })).toBeVisible();
}

test('a user who goes back before the payment opens is told that the order is unpaid', async ({ page }) => {
  await newBuyer(page, `${PRODUCT}?goodsId=1`);
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  await specs.getByRole('button', { name: '3斤装' }).click();
  await specs.getByRole('button', { name: '确定' }).click();
  await top(page).getByRole('radio', { name: '支付宝' }).click();
  // Resolves at the next navigation, which is the user's step back. The payment request is held
  // until then, so its answer can't come while the user is still on the confirmation.
  const left = new Promise<void>((go) => page.once('framenavigated', () => go()));
  await onlyFirst(page, /zfbMallPay/, async (route) => (await left, await route.continue()));
  const requestSent = page.waitForRequest(/zfbMallPay/);
  await tap(page, '提交订单');
  await requestSent;
  await page.goBack();
  await toast(page, '订单已提交，请到我的订单支付');
  // The late answer mustn't open the payment or move the user away from the goods.
  await isAt(page, PRODUCT);
});

test("an order whose answer was lost isn't mistaken for the next one", async ({ page }) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=1`);
  // The first order exists on the server, but neither the page nor `orders` has seen its answer.
  await onlyFirst(page, /addOrders/, async (route) => void (await route.fetch(), await route.abort()));
  await orderFirst(page);
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  // Different goods follow, so that a mix-up with the pending order would matter.
  await open(page, `${PRODUCT}?goodsId=2`);
  await orderFirst(page);
  const message = page.getByRole('alertdialog').filter({ hasText: '上次已提交成功' });
  await message.getByRole('button', { name: '确定' }).click();
  // The lost order isn't in this list, so 0 means that nothing has been ordered yet for the new
  // goods. The user is first told about the earlier order, and has to submit again.
  expect(await orders()).toHaveLength(0);
  await tap(page, '提交订单');
  await expect(page.getByRole('button', { name: '确认付款' })).toBeVisible();
  expect(await orders()).toHaveLength(1);
});

test('a paid order shows its success once the server knows of the payment', async ({ page }) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=5`);
  // The provider answers at once, but the payment reaches the server two seconds later. The page
  // has to keep checking in between and mustn't take the first unpaid state as final.
  await page.route('**/local/provider/pay', async (route) => {
    const sent = route.request();
    await route.fulfill({ json: { data: null } });
    await page.waitForTimeout(2000);
    // Sent through `page.request`, which this route doesn't catch, so the handler doesn't call
    // itself.
    await page.request.post(sent.url(), { headers: sent.headers(), data: sent.postData()! });
  });
  await toProvider(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('已成功支付')).toBeVisible();
  expect((await orders())[0]!.orderState).toBeGreaterThan(0);
});

test('a user who has paid in another app, and returns to a new page, is told the result and finds the order', async ({
  page,
}) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await toProvider(page);
  // Started before the tap and awaited after it, like the waits for requests.
  const paid = paidElsewhere(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  await paid;

  // A new page knows nothing of the goods being bought, so the confirmation has to find out what
  // became of the purchase.
  const comeBack = (from: Page) => openAnew(from, 'pages/shop/order/shop-order-confirmation');
  const back = await comeBack(page);
  // Matches a line such as 今天09:05的付款 ¥12.80：已到账.
  await expect(lostPayment(back)).toContainText(/今天\d\d:\d\d的付款 ¥[\d.]+：已到账/);
  await lostPayment(back).getByRole('button', { name: '查看' }).click();
  await expect(top(back).getByText('已成功支付')).toBeVisible();
  expect(await orders()).toHaveLength(1);

  // The result has been viewed by now, so on the second return the page has nothing to submit and
  // points to the orders.
  const again = await comeBack(back);
  await expect(top(again)).toContainText('没有要提交的商品，提交过的在订单里');
  await tap(again, '查看订单');
  await isAt(again, 'pages/shop/order/order');
  // `toBeHidden` passes at once for a message that hasn't come yet, so this wait must stand before
  // it.
  await answered(again);
  await expect(lostPayment(again)).toBeHidden();
});

test('a user who may have paid already is asked before they pay in the storefront again', async ({
  page,
}) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await toProvider(page);
  const paid = paidUnheard(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  // `arrive` is kept for the end of the test; until it is called, the payment counts as
  // unconfirmed.
  const arrive = await paid;
  // Remembered now, because the first order has to be opened by its id after the second one is
  // closed.
  const [first] = await orders();
  const back = await openAnew(page, `${PRODUCT}?goodsId=5`);
  // Places a second order while the first payment is undecided, which must bring up a question
  // before the provider's sheet.
  await orderFirst(back);
  await expect(lostPayment(back)).toContainText('结果确认中，可能已经付过。仍要付款吗？');
  await back.getByRole('button', { name: '再想想' }).click();
  await toast(back, '支付取消');
  await isAt(back, /pay-succeed-order-detail/);
  await expect(back.getByRole('button', { name: '确认付款' })).toBeHidden();
  // This order isn't paid; the first one may be.
  const cancel = async () => {
    // Cancels whichever order is open in `back`; it is used for the second order and then for the
    // first.
    await tap(back, '取消订单');
    await back.getByRole('alertdialog').getByRole('button', { name: '取消订单' }).click();
  };
  await cancel();
  await expect(top(back)).toContainText('已关闭');
  await open(back, `pages/shop/order/pay-succeed-order-detail?orderId=${first!.id}`);
  await cancel();
  // The second order closed without this extra question. The first one needs it, as its money may
  // be on the way.
  await expect(lostPayment(back)).toContainText('仍要取消吗？');
  await back.getByRole('button', { name: '再想想' }).click();
  await answered(back);
  // Declining must leave the order as it was, still open for payment.
  await expect(button(back, '去支付')).toBeVisible();
  // Once the payment is confirmed, the page doesn't ask for money any more.
  await arrive();
  await toFront(back);
  await expect(lostPayment(back)).toContainText('已到账');
  await expect(button(back, '去支付')).toBeHidden();
});

test('a user who goes back while a payment is being checked stays there, and is told the result', async ({
  page,
}) => {
  await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await toProvider(page);
  const paid = paidUnheard(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  const arrive = await paid;
  await expect(page.getByText('确认支付结果...')).toBeVisible();
  // Leaves while the page is still asking for the result, so the answer comes when the user is
  // elsewhere.
  await page.goBack();
  await isAt(page, PRODUCT);
  await arrive();
  await lostPayment(page).getByRole('button', { name: '知道了' }).click();
  await answered(page);
  // Checked once more after the message is closed, since a late result could still carry the user
  // off to the order.
  await isAt(page, PRODUCT);
});

test('an order is never paid at another price than the page has shown', async ({ page }) => {
  const { orders } = await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await page.route('**/pointOrder/addOrders', async (route) => {
    // The order is made at its real price, and only the answer claims 999. The page has to compare
    // that with the amount it showed, and stop before the payment.
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    // `response` supplies the status and headers, and `json` replaces the body.
    await route.fulfill({ response, json: { ...rest, data: [{ ...data[0], payAble: 999 }] } });
  });
  await orderFirst(page);
  await toast(page, '价格有变动，现在是¥999.00，请确认订单后再支付');
  await isAt(page, /pay-succeed-order-detail/);
  await expect(page.getByRole('button', { name: '确认付款' })).toBeHidden();
  // The order stays in place with state 0, unpaid, so the user can decide at the new price.
  expect(await orders()).toMatchObject([{ orderState: 0 }]);
});

test('if a sale begins or ends meanwhile, the new price and the best coupon for it are shown before the order', async ({
  page,
}) => {
  const { ask, orders } = await newBuyer(page, 'pages/about/index/index');
  // The buyer takes a coupon first. `withAmount` is the price from which it is valid, and
  // `usedAmount` is what it takes off.
  await ask('/coupon/getUserGoodsCoupon', { id: 1, type: 1, shopId: 1 });
  const [{ withAmount, usedAmount }] = await ask('/coupon/getOrderAllGoodsCoupon', [{ id: 4 }]);
  // The previous page has loaded its coupons at the higher price, for which this coupon was valid.
  let asked = withAmount;
  await page.route('**/pointGoods/getGoodOne', async (route) => {
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    // While `asked` is set, goods and variants cost exactly the coupon's threshold, the lowest
    // price at which it still applies. With 0 the spreads add nothing, and the real prices pass
    // through.
    const prices = asked && { activityPrice: asked, killPrice: asked };
    const skuEntityList = data.skuEntityList.map((sku: object) => ({ ...sku, ...prices }));
    await route.fulfill({ response, json: { ...rest, data: { ...data, ...prices, skuEntityList } } });
  });
  await open(page, `${PRODUCT}?goodsId=4`);
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  for (const group of await specs.locator('.values').all()) await group.getByRole('button').first().click();
  await specs.getByRole('button', { name: '确定' }).click();
  const bar = top(page).locator('.action-bar');
  // With a threshold of 30 and a discount of 5, for example, the bar would have to show 25.00.
  await expect(bar).toContainText((withAmount - usedAmount).toFixed(2));

  // From here on the server's real, lower price is answered, as if the sale had begun while the
  // confirmation was open.
  asked = 0;
  await tap(page, '提交订单');
  const no = page.getByRole('alertdialog').filter({ hasText: '商品价格有变动，请确认后再提交' });
  await no.getByRole('button', { name: '确定' }).click();
  await expect(top(page)).toContainText('无可用');
  // The price must be noticed before the order is sent, and not only in its answer.
  expect(await orders()).toHaveLength(0);
  // Takes the first amount with two decimals from the bar. It has to lie below the threshold,
  // which is why no coupon is left to use.
  const [now] = /\d+\.\d\d/.exec((await bar.textContent())!)!;
  expect(Number(now)).toBeLessThan(withAmount);
  await tap(page, '提交订单');
  await page.getByRole('button', { name: '付款失败' }).click();
  // The order must cost what the bar showed after the change, with no coupon deducted.
  expect(await orders()).toMatchObject([{ payAble: Number(now), coupon: 0 }]);
});

test('a user who follows a link during a payment stays there, and finds the order on the way back', async ({
  page,
}) => {
  await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await toProvider(page);
  // Changing the hash leaves the page as a followed link would, without a reload, so the running
  // payment code stays alive.
  await page.evaluate(() => void (location.hash = '#/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  await answered(page);
  await expect(page.getByText('已取消付款')).toBeHidden();
  // Repeated after the wait, because the abandoned payment could still report a cancellation or
  // redirect late.
  await isAt(page, 'pages/about/index/index');
  // The way back must lead to the order that was made, and not to a confirmation that could submit
  // it again.
  await page.goBack();
  await isAt(page, /pay-succeed-order-detail/);
  await expect(button(page, '去支付')).toBeVisible();
});

test('a goods page opens once, even if the server doesn’t tell whether the goods cost money or points', async ({
  page,
}) => {
  let asked = 0;
  await page.route('**/pointGoods/getGoodOne', async (route) => {
    asked++;
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    // A key with the value `undefined` is dropped when the answer is written as JSON, so the page
    // finds no `payWay` at all.
    await route.fulfill({ response, json: { ...rest, data: { ...data, payWay: undefined } } });
  });
  const { ask } = await newBuyer(page, `${PRODUCT}?goodsId=5`);
  await expect(button(page, '立即购买')).toBeVisible();
  // Asked past the route, so this request isn't counted. Goods with `payWay` 2 cost points, as the
  // text checked below shows.
  const { list } = await ask('/pointGoods/getGood', { payWay: '2', page: 1, size: 1 });
  await open(page, `pages/shop/integral-product/integral-product?goodsId=${list[0].id}`);
  await expect(top(page)).toContainText(`${list[0].activityPrice}积分`);
  await answered(page);
  // One load for each of the two goods pages. A page that reopened itself because of the missing
  // field would raise the count.
  expect(asked).toBe(2);
});

test('a list loads more goods at its end', async ({ page }) => {
  for (const route of ['find-goods/find-goods', 'brand-purchase/brand-purchase']) {
    await open(page, `pages/shop/${route}`);
    const goods = top(page).locator('.list article');
    await expect(goods).toHaveCount(10);
    await goods.last().scrollIntoViewIfNeeded();
    // Any growth is enough, since the size of the next batch isn't fixed here; polling gives the
    // request time.
    await expect.poll(() => goods.count()).toBeGreaterThan(10);
  }
});

test('after a logout the first tab is selected, if visitors don’t have the tab that was', async ({
  page,
}) => {
  await newBuyer(page, 'pages/shop/vorn-mall-index/vorn-mall-index', false);
  const kinds = top(page).locator('.types').getByRole('tab');
  await kinds.nth(1).click();
  // The name is remembered because the route below removes this tab by its name.
  const chosen = await kinds.nth(1).innerText();
  await expect(kinds.nth(1)).toHaveAttribute('aria-selected', 'true');
  await page.evaluate(() => (location.hash = '/pages/setting/index/index'));
  // Set after the tab was chosen, so the list loses it only when it is loaded again.
  await page.route('**/type/getIndex', async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    json.data = json.data.filter(({ typeName }: { typeName: string }) => typeName !== chosen);
    await route.fulfill({ response, json });
  });
  await tap(page, '退出登录');
  // Waits for a request with `choiceness` in its body, which shows that the goods are loaded anew
  // after the logout. Requests without a body have `null` there, hence the fallback.
  const listed = page.waitForRequest((request) => /choiceness/.test(request.postData() ?? ''));
  await sheet(page, '请选择').getByRole('button', { name: '退出登录' }).click();
  await listed;
  await expect(kinds.first()).toHaveAttribute('aria-selected', 'true');
});

test('a seckill sells at its price, and an aborted payment leaves the order unpaid', async ({ page }) => {
  await sameHour(page);
  const { ask, orders } = await newBuyer(page, 'pages/shop/limited-seckill/limited-seckill');
  // Asks for the first goods of the sale, so the page and the order can be compared with the
  // server's own title and price.
  const { goods } = await ask('/pointGoods/getGoodsIndex', { size: 1 });
  await top(page).getByRole('button', { name: goods[0].title }).click();
  await expect(top(page).getByText('距结束时间')).toBeVisible();
  await tap(page, '立即购买');
  const specs = sheet(page, '选择规格');
  for (const group of await specs.locator('.values').all()) await group.getByRole('button').first().click();
  await specs.getByRole('button', { name: '确定' }).click();
  await tap(page, '提交订单');
  await page.getByRole('button', { name: '付款失败' }).click();
  await isAt(page, /pay-succeed-order-detail/);
  // A failed payment keeps the order with state 0, and its amount is the sale price.
  expect(await orders()).toMatchObject([{ orderState: 0, payAble: goods[0].killPrice }]);
});

test('the best coupon comes off a cart with two shops, and a reload leaves the confirmation as it is', async ({
  page,
}) => {
  const { ask, orders } = await newBuyer(page, `${PRODUCT}?goodsId=1`);
  await top(page)
    .getByRole('button', { name: /^优惠券/ })
    .click();
  const coupons = sheet(page, '我的优惠卷');
  for (const [threshold, goods] of [
    ['满30元可用', '仅限时令果蔬'],
    ['满50元可用', '全场通用'],
  ]) {
    const ticket = coupons.getByRole('listitem').filter({ hasText: threshold }).filter({ hasText: goods });
    await ticket.getByRole('button', { name: '领取' }).click();
    await toast(page, '领取成功');
    // The first message has to vanish, or it would pass for the answer to the second coupon.
    await expect(page.getByRole('status').getByText('领取成功')).toBeHidden();
  }
  await coupons.getByRole('button', { name: '关闭' }).click();
  const apples = await addToCart(page, ['3斤装']);
  await open(page, `${PRODUCT}?goodsId=4`);
  const strawberries = await addToCart(page);

  await tap(page, '购物车');
  await top(page).getByRole('checkbox', { name: '全选' }).click();
  await tap(page, '结算');
  // Both goods together are worth enough for the coupon from 50, which takes off 10 and so is the
  // one chosen: 32.50 and 28.00 would give 50.50.
  const total = (apples + strawberries - 10).toFixed(2);
  await expect(top(page).getByText('-¥10.00')).toBeVisible();
  // A tap anywhere on a coupon selects it, or deselects it.
  await top(page)
    .getByRole('button', { name: /^优惠券/ })
    .click();
  const ticket = coupons.getByRole('listitem').filter({ hasText: '满50元可用' });
  await settled(page);
  // The coupon is already selected, so the first tap must clear it and the second must set it
  // again, as the total below includes it.
  for (const checked of [false, true]) {
    await ticket.click({ position: { x: 30, y: 30 } });
    await expect(ticket.getByRole('checkbox')).toBeChecked({ checked });
  }
  await coupons.getByRole('button', { name: '关闭' }).click();
  await top(page).getByRole('radio', { name: '支付宝' }).click();
  await page.reload();
  // The total after the reload proves that goods and coupon were kept, and the radio button proves
  // it for the way to pay.
  await expect(top(page).locator('.action-bar')).toContainText(total);
  await expect(top(page).getByRole('radio', { name: '支付宝' })).toBeChecked();
  // Some servers only answer the orders' numbers.
  await page.route('**/pointOrder/addOrders', async (route) => {
    // Cuts every order down to its `id`, so the page has no price in the answer and must still go
    // on to the payment.
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    await route.fulfill({
      response,
      json: { ...rest, data: data.map(({ id }: { id: number }) => ({ id })) },
    });
  });
  await tap(page, '提交订单');
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('已成功支付')).toBeVisible();

  const paid = await orders();
  const sum = paid.reduce((all, { payAble }) => all + Number(payAble), 0);
  // Two shops make two orders. Their amounts must add up to the total shown, so the discount is
  // counted once over both and no cent is lost.
  expect([paid.length, sum.toFixed(2)]).toEqual([2, total]);
  expect(await ask('/car/getCar', {})).toEqual([]);
  // The coupon from 50 is used up, and the one from 30 is still there.
  expect(await ask('/coupon/getOrderAllGoodsCoupon', [{ id: 1 }])).toMatchObject([{ withAmount: 30 }]);

  // Each shop has its own order: after a closed page the user finds both.
  for (const [id, ...values] of [['1', '3斤装'], ['4']]) {
    await open(page, `${PRODUCT}?goodsId=${id}`);
    // For goods 4 the list holds no values, so the sheet is confirmed without choosing a spec.
    await addToCart(page, values);
  }
  await tap(page, '购物车');
  await top(page).getByRole('checkbox', { name: '全选' }).click();
  await tap(page, '结算');
  await tap(page, '提交订单');
  await expect(page.getByRole('button', { name: '确认付款' })).toBeVisible();
  // Reloads while the provider's sheet is open, which leaves both orders unpaid.
  await page.reload();
  await toast(page, '已按店铺分成2个订单');
  // One unpaid order is listed here and the other under 周边订单, so both tabs are checked.
  await expect(button(page, '去支付')).toHaveCount(1);
  await top(page).getByRole('tab', { name: '周边订单' }).click();
  await expect(top(page)).toContainText('草莓');
  await expect(button(page, '去支付')).toHaveCount(1);
});
