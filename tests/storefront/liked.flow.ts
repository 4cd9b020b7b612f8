/*
 * Checks two lists that fill up while a user looks at goods: the favourites and the goods already
 * seen. Goods are reached through a search, and opening or marking them there is what should make
 * them appear in the lists. New users give empty lists and exact counts, while the calendar test
 * logs in as an existing resident, because it needs a history that reaches far back.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, open, openAs, people, register, tap, toast, top } from '../app';

const LIKED = 'pages/shop/shop-collection/shop-collection';
const SEEN = 'pages/shop/user-trace/user-trace';

/** Opens goods from a search. */
async function openGoods(page: Page, goods: string) {
  await open(page, `pages/shop/search-result-list/search-result-list?searchTxt=${goods}`);
  // The click needs a single match, so the search term must be narrow enough to leave one article
  // with one button.
  await top(page).getByRole('article').filter({ hasText: goods }).getByRole('button').click();
  await expect(button(page, '立即购买')).toBeVisible();
}

test('goods marked on their page are among the favourites until they are deleted there', async ({ page }) => {
  await openAs(page, await register(page));
  await open(page, LIKED);
  await expect(top(page).getByText('目前没有商品收藏哦~')).toBeVisible();
  await tap(page, '编辑');
  await toast(page, '请先添加商品');

  for (const goods of ['手编藤篮', '阳光葡萄']) {
    await openGoods(page, goods);
    // The second click of a double click must not take the mark away again, so the button has to
    // end up pressed.
    await button(page, '收藏').dblclick();
    await expect(button(page, '收藏')).toHaveAttribute('aria-pressed', 'true');
  }
  await open(page, LIKED);
  await expect(
    top(page)
      .getByRole('article')
      .filter({ hasText: /手编藤篮.*人收藏/ }),
  ).toBeVisible();
  await tap(page, '编辑');
  await tap(page, '删除');
  await toast(page, '您还没有选择商品哦~');
  await top(page)
    .getByRole('checkbox', { name: /^手编藤篮/ })
    .click();
  await tap(page, '删除');
  // Points at the confirm button of whichever dialog is open, so it serves both deletions.
  const question = page.getByRole('alertdialog').getByRole('button', { name: '确定' });
  await question.click();
  await toast(page, '删除成功');
  await expect(button(page, /^手编藤篮/)).toHaveCount(0);

  await top(page).getByRole('checkbox', { name: '全选' }).click();
  await tap(page, '删除');
  await question.click();
  await expect(top(page).getByText('目前没有商品收藏哦~')).toBeVisible();
  // The mark must be gone on the goods' own page too, not just from the list.
  await openGoods(page, '手编藤篮');
  await expect(button(page, '收藏')).toHaveAttribute('aria-pressed', 'false');
});

const days = (page: Page) => top(page).getByRole('main').getByRole('region');

test('goods that were looked at are listed under their day', async ({ page }) => {
  await openAs(page, await register(page));
  await openGoods(page, '手编藤篮');
  await open(page, SEEN);
  await expect(days(page)).toContainText('今日');
  // A new user has seen one thing on one day, so a single region with a single button is expected
  // here.
  await expect(days(page).getByRole('button')).toHaveAccessibleName(/^手编藤篮.*¥/);
});

test('the calendar opens a day long ago', async ({ page }) => {
  await openAs(page, people.resident, SEEN);
  const longAgo = days(page).last();
  await longAgo.waitFor();
  // The day must start out of sight, or the check after the calendar would pass without any
  // scrolling.
  await expect(longAgo).not.toBeInViewport();
  // Reads month and day from the heading. Number drops leading zeros, so 03月07日 becomes 3 and 7.
  const [month, date] = (await longAgo.textContent())!
    .match(/(\d+)月(\d+)日/)!
    .slice(1)
    .map(Number);
  await tap(page, '展开日历');
  const calendar = top(page).getByRole('region', { name: /^\d+年\d+月$/ });
  // Goes back month by month until the heading fits. With 年 in front, month 1 matches 年1月 or 年01月
  // but not 年11月. The year is not compared, so the search ends at the nearest such month, and at
  // once if it is already shown.
  while (!(await calendar.getByText(new RegExp(`年0?${month}月`)).count())) await tap(page, '上个月');
  await tap(page, `${month}月${date}日`);
  await expect(longAgo).toBeInViewport();
  await longAgo.getByRole('button').first().click();
  await isAt(page, /pages\/shop\/(shop|integral)-product/);
});
