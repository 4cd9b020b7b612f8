/*
 * Opens a shop's category page in each of its layouts and follows a category to its goods, then
 * checks the messages for a failed and for an empty answer. The layout and the failures come from
 * replaced answers, while the goods come from the server. A table says which category to click in
 * each layout, and the loop goes through it.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, onlyFirst, open, tap, top } from '../app';

const CAT = 'plugins/mch/cat/cat?mch_id=3';
const EMPTY = '该分类下无相关内容哦~';

/** Simulates another layout for the fruit shop. */
const setLayout = (page: Page, cat_style: string) =>
  page.route(/cat_style/, (route) =>
    route.fulfill({ json: { code: 0, msg: '', data: { setting: { cat_style } } } }),
  );
const column = (page: Page) => top(page).getByRole('navigation', { name: '商品分类' });

/** The category to open in each layout: "有机蔬菜" itself, or one below it. Layout 5 shows no categories. */
const categoryByLayout: Record<string, string | undefined> = {
  1: '有机蔬菜',
  2: '叶菜瓜茄',
  3: '有机蔬菜',
  4: '叶菜瓜茄',
  5: undefined,
  6: '青菜',
  7: '青菜',
};

test('a shop has the layout that its merchant has chosen, and each category leads to its goods', async ({
  page,
}) => {
  for (const [style, name] of Object.entries(categoryByLayout)) {
    // Each pass adds one more route, and Playwright asks the newest match first, so the latest
    // style wins.
    await setLayout(page, style);
    await open(page, 'pages/mall-index/mall-index');
    // The wait starts before the page opens, or a quick answer could be missed. Layout 5 needs it,
    // since things are also hidden on a page that hasn't loaded.
    const answered = page.waitForResponse(/cats_list/);
    await open(page, CAT);
    if (!name) {
      await answered;
      await expect(top(page).getByText(EMPTY)).toBeHidden();
      await expect(column(page)).toBeHidden();
      continue;
    }
    // A category below this one is reached by opening it first: in layout 6, "有机蔬菜" and then "青菜".
    if (name !== '有机蔬菜') await column(page).getByRole('button', { name: '有机蔬菜' }).click();
    await button(page, name).last().click();
    await expect(top(page).getByRole('article').filter({ hasText: '本地小青菜' })).toBeVisible();
    await expect(top(page).getByText('水果玉米')).toBeHidden();
  }
});

test('a failure shows its reason, and a shop without categories says so', async ({ page }) => {
  // Only the first request fails, so that the button to load again gets the real list.
  await onlyFirst(page, /cats_list/, (route) => route.fulfill({ json: { code: 1, msg: '稍后再试' } }));
  await open(page, CAT);
  await expect(top(page).getByText('稍后再试')).toBeVisible();
  await expect(top(page).getByText(EMPTY)).toBeHidden();
  await tap(page, '重新加载');
  await expect(column(page).getByRole('button')).toHaveCount(7);

  // Code 0 with an empty list is a success, which must read differently from the failure above.
  await page.route(/cats_list/, (route) => route.fulfill({ json: { code: 0, msg: '', data: { list: [] } } }));
  await page.reload();
  await expect(top(page).getByText(EMPTY)).toBeVisible();
});
