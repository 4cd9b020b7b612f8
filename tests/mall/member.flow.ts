/*
 * Drives the member centre in a browser, from a new user's first level to the prompts for expired
 * logins and visitors. The first test starts with a fresh account and spends through requests,
 * because only then are the sums on the page known from zero. The other tests use a prepared user
 * or nobody, and follow the page's buttons to the upgrade, recharge and mall pages and back.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, open, openAs, orderGoods, payOutside, people, register, toast, top } from '../app';

const CENTER = 'pages/member/index/index';
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first();

/** Buys cinema tickets for 507 yuan by requests. Their codes come with the payment, so they can't be returned. */
async function buyTickets(page: Page, uuid: string) {
  // Search, kinds, order and payment run one after the other, as each request needs an id from the
  // answer before it. Both the goods and the kind are the first ones listed.
  const mall = mallAs(page, uuid);
  const [{ id }] = (await mall('default/goods_list', { keyword: '观影券', page: 1 })).list;
  const [{ id: goods_attr_id }] = (await mall('goods/attr', { id })).attr;
  // Thirteen tickets at 39 yuan make 507, just above the 500 that the first level asks for; twelve
  // would make 468 and leave the level as it was.
  await payOutside(page, mall, await orderGoods(mall, [{ id, goods_attr_id, num: 13 }]));
  const [{ order_no: no }] = (await mall('order/list', { status: 0, page: 1 })).list;
  // The request is repeated until the server accepts it, so the level is only looked at once the
  // order is finished.
  await expect.poll(async () => (await page.request.post('/local/finish', { data: { no } })).ok()).toBe(true);
}

test('a purchase raises the member level, which brings a coupon and lower prices', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), CENTER);
  await expect(top(page)).toContainText('普通会员');
  await expect(top(page)).toContainText('消费￥0.00/￥500.00');
  await expect(top(page).getByAltText('购物就能升级')).toBeVisible();

  await buyTickets(page, uuid);
  await page.reload();
  await expect(top(page)).toContainText('消费￥507.00/￥1000.00');
  await expect(top(page)).toContainText('银卡会员特权');

  await button(page, '立即领取').click();
  await toast(page, '领取成功');
  await expect(top(page).getByText('已领取')).toBeVisible();

  const goods = top(page).locator('.goods').first();
  // The price has to be read before the tap, which leaves this page.
  const price = await goods.locator('.asked').textContent();
  await goods.getByRole('button').click();
  await isAt(page, 'pages/goods/goods');
  // Only the number is compared, so the two pages may write the currency sign differently.
  await expect(top(page).locator('.price').first()).toContainText(price!.replace('¥', ''));
});

test('the next level shows its benefits, what is missing, and how to buy it', async ({ page }) => {
  await openAs(page, people.recycler, CENTER);
  await button(page, '立即升级').click();
  await isAt(page, 'pages/member/upgrade/upgrade');
  await expect(top(page).getByRole('progressbar')).toHaveCount(1);
  await expect(top(page)).toContainText('再消费￥1000.00升级');
  await button(page, '新品试吃').click();
  await expect(top(page)).toContainText('每月新品到店');
  await page.goBack();
  await button(page, /充值￥500/).click();
  await isAt(page, 'pages/balance/recharge');
  await expect(top(page).getByRole('button', { pressed: true })).toContainText('金卡会员');
  await page.goBack();
  await button(page, '去购物').click();
  await isAt(page, 'pages/mall-index/mall-index');
});

test('after an expired login its prompt can be tapped, and no coupon is shown as taken', async ({ page }) => {
  await openAs(page, people.recycler, CENTER);
  const ended = { json: { code: 1, msg: '登录已过期，请重新登录', data: null } };
  // The pattern matches the slash both plain and encoded as %2F, since the route may stand inside
  // a query.
  await page.route(/member(%2F|\/)receive/, (route) => route.fulfill(ended));
  await button(page, '立即领取').click();
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  await prompt.getByRole('button', { name: '关闭' }).click();
  await expect(prompt).toBeHidden();
  // This also passes when the text isn't in the page at all, which is the expected case.
  await expect(page.getByText('领取成功')).toBeHidden();
});

test('a visitor gets the login prompt', async ({ page }) => {
  await open(page, CENTER);
  await expect(top(page).getByRole('button', { name: '去登录' })).toBeVisible();
});
