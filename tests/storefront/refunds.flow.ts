/*
 * Follows refund requests for one of two goods that were bought together with a coupon. The setup
 * buys by requests, opens the order's page and returns functions that read the latest request's
 * state and the amount paid back, so the tests can act as the buyer and wait for the simulated
 * seller. One request ends in a refund of the right share, while the other is withdrawn and
 * followed by one that is refused. Order states are numbers here and refund states are strings,
 * and toBe tells them apart.
 */
import { expect, test, type Page } from '@playwright/test';
import { newBuyer } from './buyer';
import { button, open, reload, tap, toast, top } from '../app';

/** Registers a user who has bought these goods with a coupon. They are being delivered. */
async function buyTwo(page: Page, ...names: [string, string]) {
  const { ask, buy } = await newBuyer(page, 'pages/index/index');
  const { list: coupons } = await ask('/coupon/getGoodsCoupon/1/20', { type: 1, page: 1, size: 20 });
  const coupon = coupons.find(({ withAmount }: { withAmount: number }) => withAmount === 50);
  // The coupon has to belong to the user before its id can be used in the purchase.
  await ask('/coupon/getUserGoodsCoupon', coupon);
  const { id, no } = await buy(names, coupon.id);

  // Asks the server anew at each call, so it can be polled and also gives the prices afterwards.
  const order = async () => (await ask('/pointOrder/getOrderh', { id })).list[0];
  await expect.poll(async () => (await order()).orderState).toBe(2);
  await open(page, `pages/shop/order/pay-succeed-order-detail?orderId=${id}`);
  return {
    prices: (await order()).orderGoodsEntities.map(
      ({ goodsPrice }: { goodsPrice: number }) => goodsPrice,
    ) as [number, number],
    off: coupon.usedAmount as number,
    /** Waits until the simulated seller has brought the latest refund request to this state. */
    refundReaches: (state: string) =>
      expect
        .poll(async () => (await ask('/afterSales/getAteAfterSales?page=1&size=1', {})).list[0].orderState)
        .toBe(state),
    // Reads what the payment provider has paid back for this order number, independently of what
    // the shop's pages say.
    refunded: async () =>
      Number((await (await page.request.get(`/local/provider/bill?no=${no}`)).json()).data.refunded),
  };
}

/**
 * Requests a refund for the first of the goods that still offers one. On the way it checks that a
 * reason is required and that leaving a started form asks first.
 */
async function apply(page: Page, kind: string, reason: string) {
  await button(page, '申请售后').first().click();
  await top(page).getByRole('radio', { name: kind }).click();
  await tap(page, '提交');
  await toast(page, '请选择退款原因');
  await top(page)
    .getByRole('button', { name: /^退款原因/ })
    .click();
  await page.getByRole('dialog').getByRole('radio', { name: reason }).click();
  // Going back with a started form brings up a question. Continuing must keep the chosen kind and
  // reason, because they are submitted next without being entered again.
  await page.goBack();
  await page.getByRole('button', { name: '继续编辑' }).click();
  await button(page, '提交').dblclick();
  await expect(button(page, '售后详情')).toBeVisible();
}

test('one of two goods is returned, and exactly its share of the payment is refunded', async ({ page }) => {
  const { prices, off, refundReaches, refunded } = await buyTwo(page, '阳光葡萄', '手工水饺');
  // The coupon is spread over the goods by price. With prices of 30 and 20 and 10 off, the first
  // bears 10 × 30 / 50 = 6, so 24.00 is refunded.
  const share = (prices[0] - (off * prices[0]) / (prices[0] + prices[1])).toFixed(2);
  await apply(page, '退款退货', '质量问题');
  // The form for the parcel number is used once the request is in state 2, so the test waits for
  // that before opening it.
  await refundReaches('2');
  await tap(page, '售后详情');
  await expect(top(page).getByText(`¥${share}`)).toBeVisible();
  await tap(page, '确认发货');
  await toast(page, '请填写快递单号');
  await top(page).getByLabel('快递单号').fill('SF1023498761');
  // The number has not been submitted yet and must survive a reload.
  await reload(page);
  await expect(top(page).getByLabel('快递单号')).toHaveValue('SF1023498761');
  await button(page, '确认发货').dblclick();
  await expect(top(page).getByText('已寄回')).toBeVisible();

  await refundReaches('5');
  // The provider must have paid back the share itself, not the full price or the whole payment.
  expect(await refunded()).toBe(Number(share));
  await open(page, 'pages/shop/order/refund-order');
  const card = top(page).getByRole('article').first();
  await expect(card).toContainText('退款成功');
  await expect(card).toContainText(`¥${share}`);
});

test('a refund request is withdrawn, and the next one is refused for lack of details', async ({ page }) => {
  const { refundReaches, refunded } = await buyTwo(page, '阳光葡萄', '手工水饺');
  await apply(page, '退款退货', '质量问题');
  await refundReaches('2');
  await tap(page, '售后详情');
  await tap(page, '撤销申请');
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  // After the withdrawal both goods can be the subject of a request again, which the next call of
  // apply needs.
  await expect(button(page, '申请售后')).toHaveCount(2);

  await apply(page, '仅退款', '其他');
  // The poll reads the newest request, so it follows this one and not the withdrawn one.
  await refundReaches('6');
  await tap(page, '售后详情');
  await expect(top(page).getByText(/^驳回原因：.*没有说明/)).toBeVisible();
  // A refused request is finished and can no longer be withdrawn.
  await expect(button(page, '撤销申请')).toHaveCount(0);
  // Neither the withdrawn nor the refused request may have moved any money.
  expect(await refunded()).toBe(0);
});
