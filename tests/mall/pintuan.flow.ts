/*
 * Plays group purchases through the mall's pages, from opening a group to the state of its orders.
 * In the first test three users with browser contexts of their own meet through one link, which
 * the first copies and the others open. The shared steps split ordering from paying, so a user can
 * be held at the payment sheet while the group fills up. The other tests need no new group: they
 * look at the demo resident's groups, at an id that has none, and at the search.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  choosePayment,
  isAt,
  logIn,
  loginByPassword,
  open,
  openAs,
  type PayMethod,
  people,
  register,
  saveAddress,
  tap,
  toast,
  toFront,
  toLogin,
  top,
} from '../app';

/** Registers a user with an address. */
async function neighbour(page: Page) {
  // The login here is for the uuid that saveAddress takes. The page itself still counts as a
  // visitor afterwards, so the caller gets the phone number to log in with.
  const phone = await register(page);
  await saveAddress(page, (await logIn(page, phone)).uuid);
  return phone;
}

/** Orders, and goes on to the payment provider's sheet. */
async function order(page: Page, text: string, road: PayMethod) {
  await page.getByRole('dialog', { name: '选择规格' }).getByRole('button', { name: text }).click();
  await tap(page, '提交订单');
  const panel = page.getByRole('dialog', { name: '支付方式' });
  // Waiting for the wanted method first proves that the panel has been filled. On an empty panel
  // the check for no cash on delivery would pass at once.
  await expect(panel.getByRole('radio', { name: road })).toBeVisible();
  await expect(panel.getByRole('radio', { name: '货到付款' })).toHaveCount(0);
  await choosePayment(page, road);
  await expect(page.getByRole('button', { name: '确认付款' })).toBeVisible();
}
async function orderAndPay(page: Page, text: string, road: PayMethod) {
  await order(page, text, road);
  await page.getByRole('button', { name: '确认付款' }).click();
  await isAt(page, 'plugins/pt/detail/detail');
}

async function isSent(page: Page) {
  await open(page, 'plugins/pt/order/order');
  await top(page).getByRole('tab', { name: '已成团' }).click();
  // The page is loaded anew on each attempt, which also resets the tab, so the tab is chosen again
  // inside the loop. The short timeout of two seconds lets a failed attempt give way to the next
  // reload.
  await expect(async () => {
    await page.reload();
    await top(page).getByRole('tab', { name: '已成团' }).click();
    await expect(top(page).getByText('待收货')).toBeVisible({ timeout: 2000 });
  }).toPass();
}

test('two users complete a group by a shared link; a third comes too late, and begins another one', async ({
  browser,
}) => {
  // Separate contexts share no login or storage, so the three pages behave like three phones.
  const [first, second, third] = (await Promise.all(
    [1, 2, 3].map(async () => (await browser.newContext()).newPage()),
  )) as [Page, Page, Page];
  await first.context().grantPermissions(['clipboard-read', 'clipboard-write']);

  await openAs(first, await neighbour(first), 'plugins/pt/index/index');
  await tap(first, '孩子和宠物');
  await top(first).getByRole('article').filter({ hasText: '彩虹风筝' }).getByText('去开团').click();
  await top(first)
    .getByRole('button', { name: /一键开团/ })
    .click();
  await orderAndPay(first, '一键开团', '支付宝');
  await expect(top(first)).toContainText('还差1人');
  await tap(first, '邀请好友');
  await first.getByRole('button', { name: '复制链接' }).click();
  await toast(first, '链接已复制');
  const link = await first.evaluate(() => navigator.clipboard.readText());

  // The third user submits an order while one place is still free, and stops before paying.
  // Ordering after the second user has paid would test a group that is already full when it is
  // joined.
  await openAs(third, await neighbour(third), 'pages/index/index');
  await third.goto(link);
  await tap(third, '我要参团');
  await order(third, '确认', '支付宝');

  const phone = await neighbour(second);
  await second.goto(link);
  await isAt(second, 'plugins/pt/detail/detail');
  await expect(top(second)).toContainText('还差1人');
  // Read through a function, because the value is needed both before joining and after login,
  // order and payment.
  const depth = () => second.evaluate(() => history.state.depth);
  const before = await depth();
  await tap(second, '我要参团');
  await toLogin(second);
  await loginByPassword(second, phone);
  await orderAndPay(second, '确认', '微信支付');
  await expect(top(second)).toContainText('已成团');
  await expect(button(second, '分享给好友')).toBeVisible();
  // The user is back on the same page, not on a new one over it.
  expect(await depth()).toBe(before);

  // The user who returns from sharing sees that without a reload.
  await toFront(first);
  await expect(top(first)).toContainText('已成团');
  await isSent(first);
  await isSent(second);

  // By now the second user's payment has taken the last place, so this payment is the one that
  // comes too late.
  await third.getByRole('button', { name: '确认付款' }).click();
  await toast(third, '该团已满员，您可以一键开团');
  await isAt(third, 'plugins/pt/detail/detail');
  await tap(third, '一键开团');
  await isAt(third, 'plugins/pt/goods/goods');
  await expect(top(third)).toContainText('彩虹风筝');
});

test('the demo resident finds an open group, a complete one, and one that has failed', async ({ page }) => {
  await openAs(page, people.resident, 'plugins/pt/order/order');
  // Maps each tab to the button that a group in that state offers: under 拼团失败, for instance, the
  // detail page must show 一键开团.
  const stands = { 拼团中: '邀请好友', 已成团: '分享给好友', 拼团失败: '一键开团' };
  for (const [tab, step] of Object.entries(stands)) {
    await top(page).getByRole('tab', { name: tab }).click();
    await expect(button(page, '查看拼团')).toHaveCount(1);
    await tap(page, '查看拼团');
    await expect(button(page, step)).toBeVisible();
    await page.goBack();
  }
});

test("a group that doesn't exist says so, and the search finds goods for group buys", async ({ page }) => {
  await openAs(page, people.resident, 'plugins/pt/detail/detail?id=999999');
  await expect(top(page)).toContainText('该团不存在');
  await open(page, 'plugins/pt/index/index');
  await tap(page, '搜索拼团商品');
  await top(page).getByRole('searchbox').fill('新米');
  await page.keyboard.press('Enter');
  // A text check on a locator fails if several articles match, so the search also has to leave a
  // single result.
  await expect(top(page).getByRole('article')).toContainText('3人团');
  await top(page)
    .getByRole('button', { name: /当季新米/ })
    .click();
  await isAt(page, 'plugins/pt/goods/goods');
  // Groups for these goods can begin at any time, so there is no countdown.
  await expect(top(page)).toContainText('限时火拼');
  await expect(top(page)).not.toContainText('仅剩');
});
