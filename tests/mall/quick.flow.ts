/*
 * Checks that the quick shop's cart on the page and the one on the server end up equal, whatever
 * happens in between. Small locators find a row and its controls by the name of the goods, while
 * inCart asks the server for its total, independently of what the page shows. The tests then
 * disturb the exchange: a second phone changes the same cart, the page is left at once, answers
 * are lost, or numbers are refused. Most begin with a newly registered user, so that the totals
 * can be exact.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import { agree, mallAs, onlyFirst, open, openAs, register, toast, top } from '../app';
import { appName } from '@/resources/base/operator';

const QUICK = 'pages/quick-shop/quick-shop';
const [oranges, corn] = ['现摘蜜橘', '水果玉米'];
/** Parallel tests don't buy these goods. */
const apples = '青苹果';

/**
 * Locators are looked up anew at each use, so these helpers keep working after a reload or a
 * change of category.
 */
const row = (page: Page, name: string) => top(page).getByRole('article').filter({ hasText: name });
const plus = (page: Page, name: string) => row(page, name).locator('.van-stepper__plus');
const minus = (page: Page, name: string) => row(page, name).locator('.van-stepper__minus');
const pieces = (page: Page, name: string) => row(page, name).getByRole('spinbutton');
const badge = (page: Page) => top(page).getByRole('button', { name: '购物车' }).locator('b');

/** The number of pieces in the cart on the server. */
const inCart = (page: Page, uuid: string) => async () => (await mallAs(page, uuid)('cart/nums')).nums;

/**
 * A new context gives the second phone its own storage, although the user is the same. The caller
 * has to close that context.
 */
async function anotherPhone(browser: Browser, phone: string) {
  const page = await (await browser.newContext()).newPage();
  await openAs(page, phone, QUICK);
  return page;
}

test('two phones of one user end with the same cart', async ({ page, browser }) => {
  const phone = await register(page);
  const { uuid } = await openAs(page, phone, QUICK);
  // Opened while the cart is still empty, so this phone knows nothing of the three oranges added
  // next.
  const other = await anotherPhone(browser, phone);
  for (let taps = 0; taps < 3; taps++) await plus(page, oranges).click();
  await expect(pieces(page, oranges)).toHaveValue('3');
  // inCart returns a function that poll can call until the number fits. Where one look is enough,
  // the tests call the result themselves.
  await expect.poll(inCart(page, uuid)).toBe(3);

  // The other phone gets the new number with its next change.
  await plus(other, corn).click();
  await expect(pieces(other, oranges)).toHaveValue('3');
  // Three taps take the oranges from 3 to 0, where the number field disappears. The corn is left,
  // so the server counts 1.
  for (let left = 2; left >= 0; left--) await minus(other, oranges).click();
  await expect(pieces(other, oranges)).toBeHidden();
  await expect.poll(inCart(page, uuid)).toBe(1);

  // A number that was sent earlier isn't sent again with the next change.
  await plus(page, corn).click();
  await expect(pieces(page, oranges)).toBeHidden();
  // The first phone showed no corn, so its tap sets the number to 1 instead of adding to the piece
  // from the other phone. The total stays 1; sending the three oranges again would have made it 4.
  await expect(pieces(page, corn)).toHaveValue('1');
  await expect(badge(page)).toHaveText('1');
  expect(await inCart(page, uuid)()).toBe(1);
  await other.context().close();
});

test('no change is lost if the user goes back, chooses another category or closes the app at once', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page));
  await open(page, QUICK);
  await plus(page, oranges).click();
  // Leaves without waiting for the change to be sent, which is the point of the test. The same
  // holds for the category and the blank page below.
  await page.goBack();
  await expect.poll(inCart(page, uuid)).toBe(1);

  await open(page, QUICK);
  await plus(page, oranges).click();
  await top(page).getByRole('button', { name: '粮油调味' }).click();
  await expect(row(page, oranges)).toHaveCount(0);
  await expect.poll(inCart(page, uuid)).toBe(2);

  await top(page).getByRole('button', { name: '水果生鲜' }).click();
  await expect(pieces(page, oranges)).toHaveValue('2');
  await plus(page, oranges).click();
  // Going to a blank page unloads the app, as closing it would.
  await page.goto('about:blank');
  await expect.poll(inCart(page, uuid)).toBe(3);

  // Changes that couldn't be sent are sent at the next start, on any page.
  await open(page, QUICK);
  await expect(pieces(page, oranges)).toHaveValue('3');
  // From here the app can't send anything. The replacement lives in the window and vanishes with
  // it, so the next start has a working fetch again.
  await page.evaluate(() => (window.fetch = () => Promise.reject(new TypeError('Failed to fetch'))));
  await plus(page, oranges).click();
  await page.goto('about:blank');
  // A total still at 3 proves that the fourth piece didn't get out. It can reach the server later
  // only because the app has kept it beyond the life of the page.
  expect(await inCart(page, uuid)()).toBe(3);
  await open(page, 'pages/index/index');
  await expect.poll(inCart(page, uuid)).toBe(4);

  // Goes back while the number is still being typed.
  await open(page, QUICK);
  // Neither Enter nor a tap elsewhere confirms the number, so going back has to take it over.
  await pieces(page, oranges).fill('12');
  await top(page).getByRole('button', { name: '返回' }).tap();
  await expect.poll(inCart(page, uuid)).toBe(12);
});

test('a lost answer changes nothing later', async ({ page, browser }) => {
  const phone = await register(page);
  const { uuid } = await openAs(page, phone, QUICK);
  // The server makes the change but the page sees a failure, and can't know that its number has
  // arrived.
  await page.route(/quick\/cart/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await plus(page, oranges).click();
  await expect.poll(inCart(page, uuid)).toBe(1);
  const other = await anotherPhone(browser, phone);
  // The other phone takes the piece out again. If the first page sent its 1 once more after the
  // reload, the removed oranges would return.
  await minus(other, oranges).click();
  await expect.poll(inCart(page, uuid)).toBe(0);
  await page.unroute(/quick\/cart/);
  await page.reload();
  // A visible plus shows that the list has loaded. Without this wait the hidden number would prove
  // nothing.
  await expect(plus(page, oranges)).toBeVisible();
  await expect(pieces(page, oranges)).toBeHidden();
  expect(await inCart(page, uuid)()).toBe(0);
  await other.context().close();
});

test("a refused number is shown and taken back, and doesn't block others", async ({ page }) => {
  // The app shows a larger stock than the mall has.
  await page.route(/quick(%2F|\/)goods_list/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    // With the real stock the app would cut the typed number down itself, and the mall would have
    // nothing to refuse.
    for (const goods of json.data.list) goods.goods_num = 9000;
    await route.fulfill({ response, json });
  });
  const { uuid } = await openAs(page, await register(page), QUICK);
  await plus(page, oranges).click();
  await expect.poll(inCart(page, uuid)).toBe(1);
  // The refusal comes after a tap on the next row.
  let refuse = () => {};
  // Hands the promise's resolve to the test, which can thus hold the request back until the corn
  // has been tapped.
  const tapped = new Promise<void>((resolve) => (refuse = resolve));
  await onlyFirst(page, /quick\/cart/, async (route) => {
    await tapped;
    await route.continue();
  });
  await pieces(page, oranges).fill('8999');
  await pieces(page, oranges).press('Enter');
  await plus(page, corn).click();
  refuse();
  await toast(page, '库存不足');
  // The oranges fall back to 1, the last number that the mall accepted. With one corn the badge
  // shows 2.
  await expect(pieces(page, oranges)).toHaveValue('1');
  await expect(pieces(page, corn)).toHaveValue('1');
  await expect(badge(page)).toHaveText('2');
  expect(await inCart(page, uuid)()).toBe(2);
});

test("goods by which the mall crashes don't block others that are sent with them", async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), QUICK);
  let bad = '';
  await page.route(/quick(%2F|\/)cart/, (route) => {
    const said = decodeURIComponent(route.request().postData()!);
    // Remembers the goods named first in the first request, the oranges. The pattern takes one
    // more character after the digits, so that an id of 1 doesn't also match 12.
    bad ||= /attr\D*\d+\D/.exec(said)![0];
    return said.includes(bad) ? route.fulfill({ status: 500, body: '' }) : route.fallback();
  });
  await plus(page, oranges).click();
  await plus(page, corn).click();
  await toast(page, '系统繁忙');
  // One failure doesn't take the oranges back yet. After the next change they are given up, and
  // the two pieces of corn make up the server's total.
  await expect(pieces(page, oranges)).toHaveValue('1');
  await plus(page, corn).click();
  await expect(pieces(page, oranges)).toBeHidden();
  await expect.poll(inCart(page, uuid)).toBe(2);
});

test('a number above the stock becomes the stock, and a typed 0 removes the goods', async ({ page }) => {
  // The wait is set up before the page opens, since the answer could otherwise pass unnoticed. It
  // tells the real stock, so the test needs no fixed number.
  const answer = page.waitForResponse(/quick(%2F|\/)goods_list/);
  const { uuid } = await openAs(page, await register(page), QUICK);
  const { list } = (await (await answer).json()).data;
  const { goods_num } = list.find(({ name }: { name: string }) => name.startsWith(apples));
  await plus(page, apples).click();
  await pieces(page, apples).fill('9999');
  await pieces(page, apples).press('Enter');
  await toast(page, '库存不足');
  await expect(pieces(page, apples)).toHaveValue(String(goods_num));
  // Converted on both sides, for the field holds text while the cart's total is a number.
  await expect.poll(inCart(page, uuid)).toBe(Number(goods_num));
  await pieces(page, apples).fill('0');
  await pieces(page, apples).press('Enter');
  await expect.poll(inCart(page, uuid)).toBe(0);
  await expect(pieces(page, apples)).toBeHidden();
});

test('a visitor can look around, and the first plus counts after the login', async ({ page }) => {
  await open(page, QUICK);
  // This tap isn't repeated after the login: the app has to remember it and add the goods by
  // itself.
  await plus(page, oranges).click();
  await page.getByRole('button', { name: '去登录' }).click();
  const login = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(login);
  await login.getByRole('button', { name: '本机号码一键登录' }).click();
  await toast(page, '加入购物车成功');
  await expect(pieces(page, oranges)).toBeVisible();
  // Parallel tests shop for this user as well, so the badge can show any number.
  await expect(badge(page)).toHaveText(/[1-9]/);
});
