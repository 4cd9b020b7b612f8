/*
 * Covers searching and listing goods: the remembered searches, the order of answers, sorting, and
 * lists for a coupon or a full reduction. Most checks read the page through the locators goods and
 * history, and search types words and confirms them with Enter. State lives partly in the
 * browser's storage, so some tests reload the page to prove that a change was stored and not
 * merely shown.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, mallAs, open, tap, top } from '../app';

const SEARCH = 'pages/search/search';
const goods = (page: Page) => top(page).getByRole('article');
const history = (page: Page) => top(page).locator('section', { hasText: '历史搜索' }).locator('.text');

async function search(page: Page, words: string) {
  await top(page).getByRole('searchbox').fill(words);
  await top(page).getByRole('searchbox').press('Enter');
}

test('searches are remembered until the user clears them', async ({ page }) => {
  await open(page, SEARCH);
  // Before a search, the page shows ten ranked entries, the fourth beginning with its number.
  // Results take their place.
  await expect(top(page).getByRole('listitem')).toHaveCount(10);
  await expect(top(page).getByRole('listitem').nth(3)).toHaveText(/^4/);
  // The outer spaces are dropped before the words are stored, while the inner one stays: the
  // history shows "煎锅 不粘".
  await search(page, '  煎锅 不粘 ');
  await expect(goods(page)).toHaveText([/不粘煎锅/]);
  await expect(top(page).getByRole('listitem')).toHaveCount(0);
  await search(page, '苹果');
  await expect(goods(page).first()).toContainText('苹果');

  await page.reload();
  // The latest search comes first, so last() below picks the older one.
  await expect(history(page)).toHaveText(['苹果', '煎锅 不粘']);
  await history(page).last().click();
  await expect(goods(page)).toHaveText([/不粘煎锅/]);
  await expect(top(page).getByRole('searchbox')).toHaveValue('煎锅 不粘');
  // A field that kept the focus would leave the keyboard open over the results on a phone.
  await expect(top(page).getByRole('searchbox')).not.toBeFocused();
  await search(page, '');
  // Repeating a search moves it to the front instead of listing it twice, and the empty search
  // isn't added.
  await expect(history(page)).toHaveText(['煎锅 不粘', '苹果']);
  await expect(goods(page)).toHaveCount(0);
  await tap(page, '清空历史');
  // The second reload shows that the history was removed from storage too.
  await page.reload();
  await expect(top(page).getByRole('listitem')).toHaveCount(10);
  await expect(history(page)).toHaveCount(0);
});

test('a long history is folded to two lines', async ({ page }) => {
  const texts = Array.from({ length: 20 }, (_, at) => `第${at + 1}次找的东西`);
  // The script runs before the page's own ones, so the app starts with twenty stored searches.
  await page.addInitScript((all) => localStorage.setItem('GOODS_SEARCH', JSON.stringify(all)), texts);
  await open(page, SEARCH);
  // Measures the box around the entries, because folded ones may still be in the document.
  const height = async () => (await history(page).first().locator('..').boundingBox())!.height;
  const folded = await height();
  await tap(page, '展开');
  expect(await height()).toBeGreaterThan(2 * folded);
  // The first stored text is shown last, so storage runs from old to new and the page the other
  // way round.
  await history(page).last().click();
  await expect(top(page).getByRole('searchbox')).toHaveValue('第1次找的东西');
});

test('a late answer to an earlier search never appears', async ({ page }) => {
  let late = () => {};
  const waits = new Promise<void>((resolve) => (late = resolve));
  // Holds back the request for 苹果 alone, whose word is percent-encoded in the address. The later
  // search for 煎锅 gets its answer first.
  await page.route(/goods_list.*keyword=%E8%8B%B9%E6%9E%9C/, async (route) => {
    await waits;
    await route.continue();
  });
  await open(page, SEARCH);
  await search(page, '苹果');
  await search(page, '煎锅');
  await expect(goods(page)).toHaveText([/煎锅/]);
  // Waiting starts before the release. Checking before the late answer is there would prove
  // nothing.
  const answered = page.waitForResponse(/keyword=%E8%8B%B9%E6%9E%9C/);
  late();
  await answered;
  await expect(goods(page)).toHaveText([/煎锅/]);
});

test("a search without results shows other goods, but not within a merchant's shop", async ({ page }) => {
  // Each row pairs a query with the number of other goods expected: 8 in the mall and in a
  // group-buy search, 0 within a merchant.
  for (const [query, others] of [
    ['', 8],
    ['?sign=pt', 8],
    ['?sign=mch&mch_id=1', 0],
  ] as const) {
    await open(page, SEARCH + query);
    if (query) await expect(top(page).getByText('热门商品')).toBeHidden();
    await search(page, '没有这样的东西');
    await expect(top(page).getByText('抱歉，没有相关商品')).toBeVisible();
    await expect(goods(page)).toHaveCount(others);
    await expect(top(page).getByText('以下是为您推荐的商品')).toBeVisible({ visible: others > 0 });
  }
});

test('a list can be sorted by price, up and down, over all its pages', async ({ page }) => {
  await open(page, 'pages/goods/list');
  const prices = async () => {
    const texts = await goods(page).locator('.foot').allTextContents();
    // Takes the first amount with two decimals from each foot. A text without one becomes NaN,
    // which the filter drops along with 0.
    return texts.map((text) => Number(/\d+\.\d\d/.exec(text)?.[0] ?? NaN)).filter((price) => price);
  };
  // The first tap sorts downwards, the second upwards. With -1 the comparison below becomes b - a.
  for (const way of [-1, 1]) {
    await tap(page, '价格');
    // Scrolling to the last article loads further goods, so this repeats until the end is
    // announced. The short timeout keeps a round from lasting long.
    await expect(async () => {
      await goods(page).last().scrollIntoViewIfNeeded();
      await expect(top(page).getByText('暂无更多商品')).toBeVisible({ timeout: 200 });
    }).toPass({ intervals: [100] });
    const shown = await prices();
    expect(shown.length).toBeGreaterThan(10);
    // sort works in place, so a copy is sorted and compared with the order on the page.
    expect(shown).toEqual([...shown].sort((a, b) => way * (a - b)));
  }
  await tap(page, '回到顶部');
  await expect(button(page, '回到顶部')).toBeHidden();
  await tap(page, '显示为列表');
  await expect(goods(page).first()).toHaveClass(/row/);
});

test("a coupon's list shows the goods that it is for", async ({ page }) => {
  const { list } = await mallAs(page)('default/goods_list', { coupon_id: 5, page: 1 });
  await open(page, 'pages/goods/list?coupon_id=5');
  await expect(goods(page).first()).toContainText(list[0].name);
  await open(page, 'pages/goods/list?coupon_id=999');
  await expect(top(page).getByText('暂无更多商品哦~')).toBeVisible();
});

test('the list for a full reduction shows its goods, and also searches when the user leaves the field', async ({
  page,
}) => {
  const piece = '**/assets/search-*.js';
  // Blocks a script that the page needs, as a lost connection would. The user must get a message
  // and a way back, not an empty page.
  await page.route(piece, (route) => route.abort());
  await open(page, 'pages/full_reduce/index/index');
  await expect(page.getByRole('alertdialog', { name: '网络错误' })).toBeVisible();
  await expect(button(page, '返回')).toBeVisible();
  await page.unroute(piece);
  await page.reload();
  await isAt(page, 'pages/full_reduce/search/search');
  await expect(goods(page).nth(3)).toBeVisible();
  const field = top(page).getByRole('searchbox');
  await field.fill('煎锅');
  // Leaving the field is enough to search, without Enter.
  await field.blur();
  await expect(goods(page)).toHaveText([/煎锅/]);
  await search(page, '苹果');
  await expect(top(page).getByText('暂无满减商品')).toBeVisible();
  await expect(history(page)).toHaveCount(0);

  await field.fill('');
  await expect(goods(page).nth(3)).toBeVisible();
  await field.fill('围巾');
  // The click takes the focus from the field, which by itself would search for 围巾. The clicked
  // entry has to win.
  await history(page).filter({ hasText: '煎锅' }).click();
  await expect(goods(page)).toHaveText([/煎锅/]);
});
