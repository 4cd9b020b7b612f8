/*
 * Follows purchases in two payments, a deposit now and the rest later, through the goods' page,
 * the payment panel and the list of orders. The first test goes all the way from deposit to
 * refund, and the others cover a lost answer, the search and the states of orders. Requests to the
 * mall prepare coupons and money and read the balance, while calls under /local move the demo data
 * on, such as to the end of the deposits.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  mallAs,
  onlyFirst,
  open,
  openAs,
  payBy,
  payOutside,
  people,
  register,
  saveAddress,
  toast,
  top,
} from '../app';

const BASKET = 35;
const COAT = 4;
const ORDERS = 'plugins/advance/order/order';

const card = (page: Page, goods: string) => top(page).locator('article.card').filter({ hasText: goods });
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();
const panel = (page: Page) => page.getByRole('dialog', { name: '支付方式' });

test('two pieces are bought by a deposit and a later payment, and all of it can be refunded', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page), 'plugins/advance/index/index');
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  await mall('coupon/receive', { coupon_id: 3 });
  // The later payment of 268 yuan is taken from the balance, so 300 are enough.
  const { pay_id } = await mall('recharge/balance_recharge', { id: 0, pay_price: '300' });
  await payOutside(page, mall, pay_id);

  const basket = top(page).locator('article').filter({ hasText: '年货礼篮' });
  await expect(basket).toContainText('定金10抵30');
  // Called twice, the second time with the mall refusing to load the goods: the first visit has to
  // come before the route below, or there would be nothing to show.
  const look = async () => {
    await basket.getByRole('button', { name: '年货礼篮' }).click();
    await expect(top(page)).toContainText('付尾款 ¥138.00');
  };
  await look();
  await expect(top(page)).toContainText('过期定金不退');
  await page.goBack();
  // An open page can be used even if the mall is too busy to load it again.
  await page.route(/advance%2Fdetail/, (route) => route.fulfill({ status: 503, json: { code: 503 } }));
  await look();
  await tap(page, '支付定金 ¥10.00');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.locator('.van-stepper__plus').click();
  // Deposit and remainder both grow with the number of pieces: two make 2 × 10 = 20 now, and 2 ×
  // 138 = 276 later.
  await expect(picker).toContainText('定金¥20.00');
  // Waiting starts before the tap, as the answer could otherwise arrive unnoticed. Its token finds
  // the deposit's bill at the end.
  const submitted = page.waitForResponse(/advance\/order_submit/);
  await picker.getByRole('button', { name: '支付定金' }).click();
  const { data } = await (await submitted).json();
  await expect(panel(page)).toContainText('20.00');
  await payBy(page, '支付宝');
  await expect(page).toHaveURL(new RegExp(`${ORDERS}$`));
  // Going back from the orders has to lead to the goods, not to a step of the payment, and going
  // forward returns to the orders.
  await page.goBack();
  await expect(top(page)).toContainText('付尾款 ¥138.00');
  await page.goForward();
  const order = card(page, '年货礼篮');
  await expect(order).toContainText('已付定金');
  await expect(order).toContainText('¥276.00');

  // The remainder can't be paid while deposits are still being taken. The reload makes the open
  // list ask for the order's new state.
  await page.request.post('/local/deposits-end', { data: { goods: BASKET } });
  await page.reload();
  await order.getByRole('button', { name: '去支付尾款' }).click();
  const total = top(page).locator('footer .sum');
  await expect(total).toContainText('276.00');
  // An order that is picked up isn't shipped, and so can be cancelled.
  await tap(page, '到店自提');
  await tap(page, '优惠券');
  await page.getByRole('checkbox', { name: '新客立减券' }).click();
  await page.getByRole('button', { name: '确定', exact: true }).click();
  // The coupon received at the start takes off 8 yuan: 276 − 8 = 268.
  await expect(total).toContainText('268.00');
  // Read after the recharge and before the payment, this amount is the measure for both the
  // purchase and the refund.
  const before = (await mall('user/user_info')).balance;
  await tap(page, '提交订单');
  await expect(panel(page)).toContainText('268.00');
  await payBy(page, '账户余额');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  await expect(top(page)).toContainText('268.00');
  // The mall rewards this purchase with ten yuan.
  expect(Number(before) - Number((await mall('user/user_info')).balance)).toBeCloseTo(258);

  // `order` is looked up anew at each use, so it also works after the page has changed.
  await page.goto(`/#/${ORDERS}`);
  await expect(order).toContainText('已付尾款');
  await order.getByText('年货礼篮').click();
  await expect(page).toHaveURL(/order-detail\?id=\d+/);
  // The app's route stands behind the #, so the id is taken from the hash and not from the search
  // parameters.
  const order_id = new URL(page.url()).hash.match(/id=(\d+)/)![1]!;
  await mall('order/order_refund', { id: order_id, cause: '不想要了' });
  // The exact old balance means that the 268 yuan are back and that the reward of ten has been
  // taken away again. The deposit was paid through the provider, so its refund appears on the bill
  // instead.
  await expect.poll(async () => (await mall('user/user_info')).balance).toBe(before);
  const bill = await (await page.request.get(`/local/provider/bill?no=${data.token}`)).json();
  expect(bill.data).toMatchObject({ amount: '20.00', refunded: '20.00' });
});

test('a user who orders again after a lost answer is led to the first order', async ({ page }) => {
  await openAs(page, await register(page), `plugins/advance/detail/detail?id=${COAT}`);
  // The mall receives and handles the request, but the page is told that the connection failed.
  await onlyFirst(page, /advance(%2F|\/)order_submit/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  const picker = page.getByRole('dialog', { name: '选择规格' });
  const submit = () => picker.getByRole('button', { name: '支付定金' }).click();
  await tap(page, /^支付定金/);
  await submit();
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  await tap(page, /^支付定金/);
  // The second attempt asks for two pieces instead of one, and even so leads to the first order
  // rather than making another.
  await picker.locator('.van-stepper__plus').click();
  await submit();
  await toast(page, '您的订单已经提交');
  await expect(page).toHaveURL(new RegExp(`${ORDERS}$`));
  await expect(card(page, '羊羔绒短外套')).toHaveCount(1);
  await expect(card(page, '羊羔绒短外套')).toContainText('待付定金');

  // The unpaid deposit is among the orders, and the goods' page opens as usual.
  await open(page, `plugins/advance/detail/detail?id=${COAT}`);
  await tap(page, /^支付定金/);
  // With the goods' page opened anew, ordering again does make a second order, which the count at
  // the end confirms.
  await submit();
  await expect(panel(page)).toBeVisible();
  await page.reload();
  await expect(top(page).getByRole('button', { name: /^支付定金/ })).toBeVisible();
  await expect(panel(page)).toBeHidden();
  await open(page, ORDERS);
  await expect(card(page, '羊羔绒短外套')).toHaveCount(2);
});

test('goods disappear from the search once their deposits are over, and a search for blanks finds nothing', async ({
  page,
}) => {
  // The clock has to be replaced before the page loads, so that the countdowns of the goods run on
  // it.
  await page.clock.install();
  await openAs(page, people.resident, 'plugins/advance/search/search');
  const field = top(page).getByRole('searchbox');
  const found = top(page).getByRole('article');
  for (const words of ['短靴', '短靴']) {
    await field.fill('');
    await field.fill(words);
    await field.press('Enter');
    await expect(found).toContainText('定金10抵30');
  }
  // The history keeps a repeated search twice.
  expect(await page.evaluate(() => localStorage.getItem('ADVANCE_SEARCH'))).toBe('["短靴","短靴"]');
  // The goods vanish without a new search or a reload: the page itself notices that the time is
  // over.
  await page.clock.fastForward('48:00:00');
  await expect(found).toHaveCount(0);
  await field.fill('  ');
  await field.press('Enter');
  await expect(top(page).getByText('没有任何信息哦~')).toBeVisible();
});

test('the demo resident finds an order in each state, by state and by name, and pays an open deposit', async ({
  page,
}) => {
  await openAs(page, people.resident, ORDERS);
  for (const state of ['待付定金', '已付定金', '待付尾款', '已付尾款', '已关闭', '已失效'])
    await expect(top(page).locator('.tag').getByText(state, { exact: true })).toHaveCount(1);
  await top(page).getByRole('searchbox').fill('抱抱熊');
  await page.keyboard.press('Enter');
  await expect(top(page).locator('article.card')).toHaveCount(1);
  await tap(page, '去支付定金');
  // Closing the panel cancels the payment but not the order, so the same button can be used again.
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await toast(page, '支付取消');
  await tap(page, '去支付定金');
  await payBy(page, '支付宝');
  await expect(card(page, '抱抱熊')).toContainText('已付定金');
  await tap(page, '全部');
  // The search for the toy is still active, and its order isn't in this state, so nothing is left.
  // Emptying the search then shows the order that is.
  await top(page).getByRole('option').getByRole('button', { name: '已失效' }).click();
  await expect(top(page).getByText('没有任何订单哦~')).toBeVisible();
  await top(page).getByRole('searchbox').fill('');
  await expect(card(page, '护眼台灯')).toContainText('（定金不退）');
});
