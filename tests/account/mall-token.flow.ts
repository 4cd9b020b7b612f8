/*
 * Tests how the app deals with the mall's own token, which it gets in a second exchange after the
 * login. `ownMall` stands between app and server, remembers the tokens handed out, and refuses
 * requests that carry others. A test sets its switches, goes through the app and then reads its
 * counters. It has to be installed before the app first contacts the mall, otherwise a token could
 * be issued that it doesn't know.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, loginByPassword, open, openAs, people, register, top } from '../app';

const LOGIN = 'pages/owner/login/login';
const ORDERS = 'pages/order/index/index';
const COUPONS = 'pages/coupon/index/index';

/** Simulates a mall that only accepts tokens which it has issued itself. */
async function ownMall(page: Page) {
  // The handler reads these values anew at each request, so a test can change them at any time.
  // `asked` counts exchanges for a token, `refused` counts other requests that were turned away,
  // and `ready` delays the answers to exchanges.
  const mall = {
    given: new Set<string>(),
    asked: 0,
    refused: 0,
    declines: false,
    isBusy: false,
    ready: Promise.resolve(),
  };
  // A refusal by the mall has status 200 and tells of itself only in the body.
  const no = { json: { code: -1, msg: '请先登录', data: null } };
  await page.route(/index\.php/, async (route, request) => {
    if (request.url().includes('loginr')) {
      // Counted before the wait, so that an exchange still being held is included.
      mall.asked++;
      await mall.ready;
      if (mall.declines) return route.fulfill(no);
      if (mall.isBusy) return route.fulfill({ status: 500, json: { code: 500, msg: '系统繁忙' } });
      // Gets a real token from the server, notes it, and passes the same response on to the app.
      const response = await route.fetch();
      mall.given.add((await response.json()).data.access_token);
      return route.fulfill({ response });
    }
    const token = request.headers()['x-access-token'];
    // Requests without a token, or with one that was handed out here, go on to other handlers or
    // the network.
    if (!token || mall.given.has(token)) return route.fallback();
    mall.refused++;
    return route.fulfill(no);
  });
  return mall;
}
const offer = (page: Page) => top(page).getByRole('button', { name: '去登录' });

test("a login doesn't wait for the mall's token, and the mall is asked once there is one", async ({
  page,
}) => {
  const phone = await register(page);
  const mall = await ownMall(page);
  let arrive!: () => void;
  mall.ready = new Promise((resolve) => (arrive = resolve));
  await open(page, LOGIN);
  await loginByPassword(page, phone);
  await isAt(page, 'pages/my/my');
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  await top(page).getByRole('button', { name: '设置' }).click();
  await isAt(page, 'pages/setting/index/index');
  arrive();
  await open(page, ORDERS);
  await expect(top(page).getByText('暂无相关订单')).toBeVisible();
  // A single exchange and no refusal: the orders were requested only with a valid token.
  expect([mall.asked, mall.refused]).toEqual([1, 0]);
});

test("a user whose phone had no space to store the mall's token is still logged in at the next start", async ({
  page,
}) => {
  const phone = await register(page);
  const mall = await ownMall(page);
  await open(page, LOGIN);
  await loginByPassword(page, phone);
  await isAt(page, 'pages/my/my');
  await answered(page);
  await page.evaluate(() => localStorage.removeItem('accessToken'));
  await page.reload();
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  await open(page, ORDERS);
  await expect(top(page).getByText('暂无相关订单')).toBeVisible();
  // One exchange at the login and one after the restart, when the token was gone from storage.
  expect(mall.asked).toBe(2);
});

test('a token that the mall refuses is renewed once, for all requests that need it', async ({ page }) => {
  const mall = await ownMall(page);
  await openAs(page, people.resident, COUPONS);
  await answered(page);
  await expect(offer(page)).toHaveCount(0);
  expect(mall.asked).toBe(1);
  // Makes the app's token invalid by forgetting it. Several requests are then refused, but `asked`
  // may rise only from 1 to 2: they have to share one renewal.
  mall.given.clear();
  await open(page, 'pages/my/my');
  await answered(page);
  expect(mall.refused).toBeGreaterThan(1);
  expect(mall.asked).toBe(2);
  await expect.poll(() => mall.given.size).toBe(1);
});

test("if the mall refuses a login, the app stays usable, and the mall's pages offer to log in", async ({
  page,
}) => {
  const phone = await register(page);
  const mall = await ownMall(page);
  mall.declines = true;
  await open(page, LOGIN);
  await loginByPassword(page, phone);
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  await page.evaluate((route) => (location.hash = `/${route}`), ORDERS);
  await expect(offer(page)).toBeVisible();
  // Opening the orders must not repeat an exchange that the mall has declined. Only the new login
  // below leads to the second one.
  expect(mall.asked).toBe(1);

  mall.declines = false;
  await offer(page).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await loginByPassword(page, phone);
  await isAt(page, ORDERS);
  await expect(offer(page)).toHaveCount(0);
  await answered(page);
  expect(mall.asked).toBe(2);
});

test("an overloaded mall doesn't count as one that has refused a login", async ({ page }) => {
  const phone = await register(page);
  const mall = await ownMall(page);
  mall.isBusy = true;
  await open(page, LOGIN);
  await loginByPassword(page, phone);
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  await page.evaluate((route) => (location.hash = `/${route}`), ORDERS);
  // An error of the server brings up its message and a way to reload, not the offer to log in, as
  // logging in again wouldn't help.
  await expect(top(page).getByText('系统繁忙')).toBeVisible();
  await expect(offer(page)).toHaveCount(0);
  mall.isBusy = false;
  await top(page).getByRole('button', { name: '重新加载' }).click();
  await expect(top(page).getByText('暂无相关订单')).toBeVisible();
});
