/*
 * Follows goods after their purchase, from the buyer's review to another user who reads and likes
 * it, and separately takes a coupon and goes on to use it. The purchase and its receipt are made
 * by requests, so that the review test begins with goods that are ready for a review. That test
 * also records each review request on its way out, which shows what was sent as well as what the
 * page says.
 */
import { expect, test, type Page } from '@playwright/test';
import { newBuyer } from './buyer';
import { button, isAt, open, openAs, register, tap, toast, top } from '../app';
import type { StorefrontOrder } from '@/resources/storefront/order';

/** Registers a user who has bought and received two goods. Answers the ids of the goods. */
async function receive(page: Page, ...goods: [string, string]) {
  const { ask, buy, orders } = await newBuyer(page, 'pages/index/index');
  const { id } = await buy(goods);
  const [{ orderGoodsEntities }] = (await orders()) as [StorefrontOrder];
  // The receipt is posted again in each round until the order reaches state 3, so a request that
  // comes too early does no harm.
  await expect
    .poll(async () => {
      await ask('/pointOrder/receiving', { id, orderState: '1' });
      return (await orders())[0]!.orderState;
    })
    .toBe(3);
  return orderGoodsEntities.map(({ goodsId }) => goodsId);
}

test('a buyer reviews two goods, although one review is refused at first, and a neighbour reads and likes one', async ({
  page,
  browser,
}) => {
  // The first id is taken to be that of the grapes, which relies on the order listing its goods as
  // they were bought.
  const [grapes] = await receive(page, '阳光葡萄', '手工水饺');
  await open(page, 'pages/shop/user-comment/user-comment');
  await button(page, '评论').first().click();
  const words = top(page).getByRole('textbox', { name: '感谢您的评价' });
  await words.first().fill('串串都甜，孩子抢着吃');
  await words.last().fill('皮薄馅大');
  await top(page)
    .getByRole('radiogroup', { name: /^手工水饺/ })
    .getByRole('radio', { name: '4星' })
    .click();

  const sent: string[] = [];
  // Notes the stars and words of each request and refuses the second, which is the dumplings'
  // review. The grapes' review has already gone through to the server by then.
  await page.route(/addGoodsComment/, (route) => {
    const [{ content, level }] = route.request().postDataJSON();
    sent.push(`${level} ${content}`);
    return sent.length === 2
      ? route.fulfill({ status: 400, json: { status: 500, message: '服务器繁忙' } })
      : route.continue();
  });
  // Nobody writes this fast: right after a page has opened, repeated taps at one place are ignored for a while.
  await page.waitForTimeout(600);
  await button(page, '发表评论').dblclick();
  await toast(page, '服务器繁忙');
  // This assertion needs exactly one matching text box, so it also shows that the accepted review
  // has left the form while the refused one kept its words.
  await expect(words).toHaveValue('皮薄馅大');
  await button(page, '发表评论').dblclick();
  await toast(page, '评价成功');
  await isAt(page, 'pages/index/index');
  // The grapes were sent once, with five stars that nobody clicked, and the dumplings twice
  // because of the refusal. The double clicks must add no further entries.
  expect(sent).toEqual(['5 串串都甜，孩子抢着吃', '4 皮薄馅大', '4 皮薄馅大']);
  await open(page, 'pages/shop/user-comment/user-comment');
  await expect(top(page).getByText('已评论', { exact: true })).toHaveCount(3);

  // A new context has its own storage, so the neighbour's login does not replace the buyer's.
  const neighbour = await (await browser.newContext()).newPage();
  await openAs(neighbour, await register(neighbour));
  await open(neighbour, `pages/shop/shop-product-detail/shop-product-detail?goodsId=${grapes}`);
  const comment = top(neighbour).getByRole('article').filter({ hasText: '串串都甜，孩子抢着吃' });
  await comment.getByRole('button', { name: '点赞，0' }).click();
  await toast(neighbour, '点赞成功');
  await top(neighbour).getByRole('button', { name: /^评价/ }).click();
  await tap(neighbour, '时间排序');
  // The like must still be counted and marked as the neighbour's own after the list has been
  // sorted anew.
  await expect(comment.getByRole('button', { name: '点赞，1', pressed: true })).toBeVisible();
});

test('a coupon taken in the coupon centre can be used', async ({ page }) => {
  await openAs(page, await register(page), 'pages/shop/shop-coupon/shop-coupon');
  // The locator is not tied to one page, so it finds the same coupon again in the user's own list
  // below.
  const ticket = top(page).getByRole('listitem').filter({ hasText: '满59元可用' });
  await ticket.getByRole('button', { name: '领取' }).click();
  await toast(page, '领取成功');
  await expect(ticket).toContainText('已领取');

  await open(page, 'pages/shop/user-coupon/user-coupon');
  await ticket.getByRole('button', { name: '去使用' }).click();
  await isAt(page, /vorn-mall-sort/);
});
