/*
 * Takes coupons as a visitor, as a new user and as one who already has some, and checks the lists
 * and buttons that follow. Visitors are asked to log in when they tap, so `logIn` comes after a
 * tap or after opening the list. The first test counts requests, because a repeated one might not
 * show on the page.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, loginByPassword, onlyFirst, open, openAs, people, register, tap, top } from '../app';

const OFFERED = 1;
const LIST = 'pages/coupon/index/index';

/**
 * Matches the route with a plain or an encoded slash.
 */
const TAKING = /coupon(%2F|\/)receive/;

/** Records the requests to take a coupon. */
function countTaking(page: Page) {
  // The returned array keeps growing while the page is in use, so it can be checked several times.
  // Requests sent before the call are missing from it.
  const sentRequests: string[] = [];
  page.on('request', (request) => TAKING.test(request.url()) && sentRequests.push(request.url()));
  return sentRequests;
}
/** Accepts the login prompt, and registers a user. */
async function logIn(page: Page) {
  // The login prompt must already be on the screen, since it is accepted right after the
  // registration.
  const phone = await register(page);
  await page.getByRole('button', { name: '去登录' }).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await loginByPassword(page, phone);
}

test('two taps send one request, and a coupon that was refused isn’t requested after the next login', async ({
  page,
}) => {
  const taking = countTaking(page);
  await open(page, `pages/coupon/give/give?coupon_id=${OFFERED}`);
  await button(page, '立即领取').dblclick();
  await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '关闭' }).click();
  // Counting waits until the button is idle again, when both taps have been dealt with.
  await expect(button(page, '立即领取')).toHaveAttribute('aria-busy', 'false');
  expect(taking).toHaveLength(1);

  const soldOut = { json: { code: 1, msg: '优惠券已领完', data: null } };
  await onlyFirst(page, TAKING, (route) => route.fulfill(soldOut));
  await tap(page, '立即领取');
  await page.getByRole('alertdialog').filter({ hasText: '优惠券已领完' }).getByRole('button').click();

  await open(page, LIST);
  await logIn(page);
  await isAt(page, LIST);
  await expect(top(page).getByText('暂无未使用优惠券')).toBeVisible();
  // The double tap sent one request and the refused tap another. A third would mean that the login
  // had repeated the refused one.
  expect(taking).toHaveLength(2);
});

test('a visitor who logs in for a coupon gets it, sees its conditions, and uses it', async ({ page }) => {
  await open(page, `pages/coupon/details/details?id=${OFFERED}`);
  await tap(page, '立即领取');
  await logIn(page);
  await expect(button(page, '立即使用')).toBeVisible();
  await open(page, LIST);
  await tap(page, '邻里满减券');
  await expect(top(page).getByText('本券全场通用。')).toBeVisible();
  await expect(button(page, '分享')).toBeHidden();
  await tap(page, '立即使用');
  await isAt(page, 'pages/goods/list');
});

test('coupons are listed by state, and a new user is shown the way to the mall', async ({
  page,
  browser,
}) => {
  await openAs(page, people.resident, LIST);
  // Orders of parallel tests use this user's coupons up.
  await expect(button(page, '元旦满减券')).toBeVisible();
  for (const [name, state] of [
    ['已使用', '老邻居感谢券'],
    ['已过期', '秋收尝鲜券'],
  ] as const) {
    await top(page).getByRole('tab', { name }).click();
    // Parallel tests may use more of them up.
    await button(page, state).first().click();
    await expect(button(page, name)).toBeDisabled();
    // The tabs are on the list, so the next round has to start from there.
    await page.goBack();
  }

  // `browser.newPage` opens a context of its own, so the login of the first user isn't shared.
  const newcomer = await browser.newPage();
  await openAs(newcomer, await register(newcomer), LIST);
  await expect(top(newcomer).getByText('暂无未使用优惠券')).toBeVisible();
  await tap(newcomer, '去逛逛');
  await isAt(newcomer, 'pages/mall-index/mall-index');
});
