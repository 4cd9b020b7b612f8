/*
 * Takes orders through their list: cancelling, paying, tracking, receiving, pickup and search.
 * Most tests register a buyer and place the orders by requests, so that the list holds just these
 * orders; the search uses a prepared user with older ones. Steps on an order go through its card,
 * found by the name of its goods. The tests then follow the order as it moves between the tabs, so
 * each step needs the state left by the one before.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  mallAs,
  openAs,
  orderGoods,
  payBy,
  people,
  register,
  reload,
  saveAddress,
  toast,
  top,
} from '../app';

const LIST = 'pages/order/index/index';
const oranges = { id: 12, goods_attr_id: 41 };
const scarf = { id: 1, goods_attr_id: 1 };

/** Registers a user who orders by requests. */
async function newBuyer(page: Page) {
  const { uuid } = await openAs(page, await register(page), 'pages/mall-index/mall-index');
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  return mall;
}

const card = (page: Page, goods: string) => top(page).locator('.card').filter({ hasText: goods });
const tap = (page: Page, goods: string, step: string) =>
  card(page, goods).getByRole('button', { name: step, exact: true }).click();
const tab = (page: Page, name: string) => top(page).getByRole('tab', { name, exact: true });
/**
 * The question is matched as well as the button, so that a different dialog isn't confirmed by
 * mistake.
 */
const agree = (page: Page, question: string | RegExp, name = '确定') =>
  page.getByRole('alertdialog').filter({ hasText: question }).getByRole('button', { name }).click();

test('unpaid orders are cancelled, or paid and tracked to their review', async ({ page }) => {
  const mall = await newBuyer(page);
  // Two separate calls make two orders, so that one can be cancelled while the other is still
  // paid.
  await orderGoods(mall, [scarf]);
  await orderGoods(mall, [oranges]);
  await page.goto(`/#/${LIST}?status=1`);
  await expect(tab(page, '待付款')).toHaveAttribute('aria-selected', 'true');
  await tap(page, '围巾', '取消');
  await agree(page, /围巾.*确认取消订单？/, '取消订单');
  await expect(card(page, '围巾')).toBeHidden();

  const panel = page.getByRole('dialog', { name: '支付方式' });
  await tap(page, '蜜橘', '付款');
  // Closing the panel must only abandon this attempt. The order stays unpaid and is paid with the
  // next tap.
  await panel.getByRole('button', { name: '关闭' }).click();
  await toast(page, '支付取消');
  await tap(page, '蜜橘', '付款');
  await expect(panel).toContainText(/蜜橘.*37\.90/);
  await payBy(page, '支付宝');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  await page.goBack();
  // One order was cancelled and the other is paid, so the tab for unpaid orders has to be empty
  // now.
  await expect(top(page).getByText('暂无相关订单')).toBeVisible();

  await tab(page, '全部').click();
  await expect(card(page, '围巾')).toContainText('已关闭');
  await expect(async () => {
    // Switches between tabs until the order has moved on.
    await tab(page, '待发货').click();
    await tab(page, '待收货').click();
    await tap(page, '蜜橘', '物流');
  }).toPass();
  await expect(page).toHaveURL(/express-detail.*express_no=/);
  await page.goBack();
  await tap(page, '蜜橘', '确认收货');
  await agree(page, '是否确认收货？');
  // The card leaves this tab once receipt is confirmed, and is then looked for among the finished
  // orders.
  await expect(card(page, '蜜橘')).toBeHidden();
  await tab(page, '已完成').click();
  await tap(page, '蜜橘', '评价');
  await expect(page).toHaveURL(/order\/appraise\/appraise\?id=/);
});

test('a user who has left the list is told the result of a payment', async ({ page }) => {
  const mall = await newBuyer(page);
  await orderGoods(mall, [oranges]);
  await page.goto(`/#/${LIST}?status=1`);
  let arrive = () => {};
  // A promise runs its function at once, so `arrive` already resolves it when the route is set up.
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  await page.route(
    '**/assets/pay-result-*.js',
    async (route) => void (await arrival, await route.continue()),
  );
  const requestSent = page.waitForRequest('**/assets/pay-result-*.js');
  await tap(page, '蜜橘', '付款');
  await payBy(page, '支付宝');
  // Going back must wait until the script has been requested. Otherwise the user might leave
  // before the payment got that far.
  await requestSent;
  await page.goBack();
  await expect(page).toHaveURL(/mall-index/);
  arrive();
  // The user is on the mall's home by now, and the result must still open.
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
});

test("a pickup's code is available until the store has handed the order over", async ({ page }) => {
  const mall = await newBuyer(page);
  const id = await orderGoods(mall, [oranges], { send_type: 'offline' });
  // This demo call adds money to the balance.
  await mall('workshop/payment', { road: 'balance' });
  // The pickup order is paid by requests with the balance added above, so the test can begin with
  // its code.
  await mall('payment/pay_buy_balance', { id, pay_password: '' });
  await page.goto(`/#/${LIST}`);
  await tap(page, '蜜橘', '核销码');
  const code = page.getByRole('dialog', { name: '核销码' });
  const picture = code.getByRole('img', { name: '核销码' });
  // The store may finish the order before the picture is seen, so either sign will do. `first()`
  // is needed because both may be there at once, and a locator for a single element would then
  // fail.
  await expect(picture.or(card(page, '蜜橘').getByText('已完成')).first()).toBeVisible();
  // The test doesn't close the dialog: the page has to do so when it learns that the order is
  // finished.
  await expect(code).toBeHidden();
  await expect(card(page, '蜜橘')).toContainText('已完成');
  await expect(card(page, '蜜橘').getByRole('button', { name: '核销码' })).toBeHidden();
});

test('orders are found by goods and days, in every tab', async ({ page }) => {
  await openAs(page, people.resident, LIST);
  const bar = top(page).locator('header .search-field');
  const word = top(page).getByRole('searchbox');
  const find = () => button(page, '搜索').click();

  await bar.click();
  await word.fill('草莓');
  await find();
  await expect(bar).toHaveText('草莓');
  // The search must survive a reload, so it can't be kept only in the page's memory.
  await reload(page);
  await expect(bar).toHaveText('草莓');
  await expect(top(page).locator('article.card')).toHaveCount(1);
  await expect(card(page, '草莓')).toContainText('(含运费￥8.00)');

  await bar.click();
  for (const name of ['开始日期', '结束日期']) {
    await top(page).getByRole('button', { name }).click();
    // Both dialogs are confirmed without choosing, so each gives its preset day.
    await page.getByRole('dialog', { name }).getByRole('button', { name: '确定' }).click();
  }
  await find();
  // The order is older than today.
  await expect(bar).toHaveText(/^(\d{4}-\d\d-\d\d)至\1,草莓$/);
  await expect(top(page).getByText('暂无您搜索的订单')).toBeVisible();
  await expect(top(page).getByText('您或许喜欢')).toBeVisible();

  await bar.click();
  await top(page).getByRole('button', { name: '清空条件' }).click();
  await word.fill('煎锅');
  await find();
  // Changing the tab keeps the search, so only the matching order with a refund remains.
  await tab(page, '售后').click();
  await expect(top(page).locator('article.card')).toHaveCount(1);
  await expect(card(page, '煎锅')).toContainText('退货退款: ¥99.00');
  await card(page, '煎锅').getByText('不粘煎锅').click();
  await expect(page).toHaveURL(/refund-detail\?id=/);
});
