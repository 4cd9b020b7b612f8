/*
 * Browser tests open the category page in its eleven layouts and check which categories and goods
 * it shows, also when answers are empty, late, repeated or failed. Most replace the mall's answers
 * through simulateMall, whose goods are named after the category that was requested, so the text
 * on the page reveals the request behind it. Tests that need other answers add their own route
 * after simulateMall, because Playwright asks the route added last first. The final test uses the
 * categories of the local server instead.
 */
import { expect, test, type Page } from '@playwright/test';
import { onlyFirst, open, top } from '../app';

const CATS = 'pages/cats/cats';
const EMPTY = '该分类下无相关内容哦~';

interface Category {
  id: number;
  name: string;
  child: Category[];
}
/**
 * The ids in the tree spell out the path: 112 is the second child of 11, which is the first child
 * of 1. A failed check therefore shows at once which branch was wrong.
 */
const category = (id: number, name: string, ...child: Category[]) => ({
  id,
  name,
  child,
  active: false,
  page_url: `/pages/goods/list?cat_id=${id}`,
  pic_url: '',
  big_pic_url: '',
  advert_pic: '',
});

/** Categories with three levels, with two and with one. */
const tree = [
  category(
    1,
    '水果',
    category(11, '柑橘', category(111, '蜜橘'), category(112, '脐橙')),
    category(12, '浆果', category(121, '草莓')),
  ),
  category(2, '粮油', category(21, '大米'), category(22, '面粉')),
  category(3, '茶叶'),
];

const goodsOf = (id: number) => ({
  id,
  mch_id: 0,
  type: 'goods',
  sign: '',
  name: `${id}号分类的商品`,
  cover_pic: '',
  video_url: '',
  price: '1.00',
  original_price: '1.00',
  sales: 1,
  unit: '件',
  goods_stock: 1,
  buy_goods_auth: true,
});

/** Simulates a mall with this layout and these categories, each with some goods. */
async function simulateMall(page: Page, style: number, list: Category[] = tree) {
  // Only the layout is replaced in the real answer, so the page still gets the mall's other
  // settings.
  await page.route(/index\/config/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    json.data.cat_style = { cat_style: String(style) };
    await route.fulfill({ response, json });
  });
  // The data is built for each request from its query, which lets one route answer for many
  // categories.
  const answer = (call: RegExp, data: (asked: URLSearchParams) => unknown) =>
    page.route(call, (route) =>
      route.fulfill({ json: { code: 0, msg: '', data: data(new URL(route.request().url()).searchParams) } }),
    );
  await answer(/cat_list/, () => ({ list }));
  // Every category has a single page with a single product, so a list that wants more has to go on
  // to another category.
  await answer(/goods_list/, (asked) => ({
    list: [goodsOf(Number(asked.get('cat_id')))],
    pagination: { page_count: 1 },
  }));
  // Offset 0 yields one product for each requested category: cat_ids [21,22] gives 21号 and 22号.
  // Any other offset yields an empty list, which tells the page that nothing follows.
  await answer(/cat_goods/, (asked) => ({
    list:
      asked.get('offset') === '0'
        ? JSON.parse(asked.get('cat_ids')!).map((id: number) => ({
            id,
            goods_list: [goodsOf(id)],
            offset: 1,
          }))
        : [],
  }));
}

const first = (page: Page) => top(page).getByRole('navigation', { name: '商品分类' });
const chips = (page: Page) => top(page).getByRole('navigation', { name: '子分类' });
const goods = (page: Page) => top(page).getByRole('article');
const entry = (page: Page, name: string) => first(page).getByRole('button', { name, exact: true });

/** What each top category shows: subcategories by name, or goods by the category that was requested. */
const below = { 水果: ['柑橘', '浆果'], 粮油: ['大米', '面粉'], 茶叶: ['茶叶'] };
/**
 * Only 水果 has a third level, so only its entry differs from below. The others show their children,
 * or themselves if they have none.
 */
const lowest = { ...below, 水果: ['蜜橘', '脐橙', '草莓'] };
const own = { 水果: [1], 粮油: [2], 茶叶: [3] };
/**
 * These are the lowest categories under each top category, in the order of the tree, since the
 * goods are checked by position.
 */
const groups = { 水果: [111, 112, 121], 粮油: [21, 22], 茶叶: [3] };
/**
 * Names stand for pictures of categories and numbers for goods. Layouts with undefined have no
 * column to click, and are expected to show just three pictures, one for each top category.
 */
const layouts: [number, Record<string, (string | number)[]> | undefined][] = [
  [1, undefined],
  [2, below],
  [3, undefined],
  [4, below],
  [5, own],
  [6, lowest],
  [7, lowest],
  [8, own],
  [9, own],
  [10, own],
  [11, groups],
];

for (const [style, branches] of layouts)
  test(`layout ${style} shows categories of every depth, and a mall without any`, async ({ page }) => {
    await simulateMall(page, style);
    await open(page, CATS);
    const pictures = top(page).locator('section .pictures').getByRole('button');
    if (!branches) await expect(pictures).toHaveCount(3);
    for (const [name, shown] of Object.entries(branches ?? {})) {
      await entry(page, name).click();
      await expect(entry(page, name)).toHaveAttribute('aria-current', 'true');
      // A list holds either names or numbers, so its first item decides for all of them.
      if (typeof shown[0] === 'string') {
        await expect(pictures).toHaveCount(shown.length);
        for (const one of shown)
          await expect(pictures.and(page.getByRole('button', { name: String(one) }))).toBeVisible();
      } else
        for (const [at, id] of shown.entries()) await expect(goods(page).nth(at)).toContainText(`${id}号`);
      // 茶叶 has no subcategories, so it has no chips even in the layouts that show them.
      const hasChips = [5, 10, 11].includes(style) && name !== '茶叶';
      await expect(chips(page)).toHaveCount(hasChips ? 1 : 0);
    }
    // The new routes take precedence over those from the first call, so the reloaded page gets an
    // empty list of categories.
    await simulateMall(page, style, []);
    // The wait is set up before the reload so that the answer can't slip past it. The checks then
    // run on the new page and not on the old one.
    const responseReceived = page.waitForResponse(/index\/config/);
    await page.reload();
    await responseReceived;
    await expect(top(page).getByText(EMPTY)).toBeVisible();
    await expect(top(page).getByText('搜索商品')).toBeHidden();
  });

test('an address opens its category, and a subcategory shows only its own goods', async ({ page }) => {
  await simulateMall(page, 10);
  // Each row holds the query, the top category and the chip it should mark, and the category of
  // the first product. 112 is on the third level, so its parent 11 gets marked, and the unknown 99
  // leads to the first category.
  for (const [query, name, chip, id] of [
    ['cat_id=2', '粮油', '全部', 2],
    ['first_id=2', '粮油', '全部', 2],
    ['first_id=1&select_cat_id=12', '水果', '浆果', 12],
    ['select_cat_id=112', '水果', '柑橘', 11],
    ['cat_id=99', '水果', '全部', 1],
  ] as const) {
    await open(page, `${CATS}?${query}`);
    await expect(entry(page, name)).toHaveAttribute('aria-current', 'true');
    await expect(chips(page).getByRole('button', { name: chip })).toHaveAttribute('aria-current', 'true');
    await expect(goods(page).first()).toContainText(`${id}号`);
  }
  // The last row left 水果 open, which is the category that has this chip. A list with one pattern
  // also demands that there is exactly one product.
  await chips(page).getByRole('button', { name: '浆果' }).click();
  await expect(goods(page)).toHaveText([/^12号/]);
  await expect(top(page).getByText('暂无更多商品')).toBeVisible();
});

test("an arrow opens the full list of subcategories if they don't fit", async ({ page }) => {
  // Nine chips, with ids 11 to 19, are too many for the row. 粮油 has only two, which fit, so the
  // arrow disappears there.
  const kinds = Array.from({ length: 9 }, (_, at) => category(11 + at, `${at + 1}号水果`));
  await simulateMall(page, 10, [category(1, '水果', ...kinds), tree[1]!]);
  await open(page, CATS);
  const last = chips(page).getByRole('button').last();
  const arrow = top(page).getByRole('button', { name: '全部分类' });
  await expect(last).not.toBeInViewport();
  await arrow.click();
  await expect(last).toBeInViewport();
  await arrow.click();
  await expect(last).not.toBeInViewport();
  await entry(page, '粮油').click();
  await expect(last).toHaveText('面粉');
  await expect(arrow).toBeHidden();
});

test('the end of a category leads on to the next one, also after a failure', async ({ page }) => {
  await simulateMall(page, 9);
  // The route answers for category 2 once with an error, and the retry reaches the simulated
  // goods. Until then the goods of category 1 have to stay on the page.
  await onlyFirst(page, /goods_list.*cat_id=2/, (route) =>
    route.fulfill({ json: { code: 1, msg: '稍后再试' } }),
  );
  await open(page, CATS);
  await expect(top(page).getByText('稍后再试')).toBeVisible();
  await expect(goods(page)).toHaveText([/^1号/]);
  await top(page).getByRole('button', { name: '重新加载' }).click();
  await expect(goods(page)).toHaveText([/^1号/, /^2号/, /^3号/]);
  await expect(top(page).getByRole('heading', { name: '茶叶' })).toBeVisible();
});

test('a last category without goods is the end, and an empty category says so', async ({ page }) => {
  await simulateMall(page, 11);
  // The number of requests is limited at the end, because a page that kept asking for more of an
  // empty category would still show the right texts.
  let asked = 0;
  await page.route(/cat_goods/, (route) => {
    asked++;
    const told = new URL(route.request().url()).searchParams;
    const ids: number[] = JSON.parse(told.get('cat_ids')!);
    // The answer begins at the requested category and leaves out those before it: ids [21,22]
    // asked from 22 give only 22. Only 21 has a product, and only at offset 0.
    const list = ids.slice(ids.indexOf(Number(told.get('cat_id')))).map((id) => ({
      id,
      goods_list: id === 21 && told.get('offset') === '0' ? [goodsOf(id)] : [],
      offset: id === 21 ? 1 : 0,
    }));
    return route.fulfill({ json: { code: 0, msg: '', data: { list } } });
  });
  await open(page, CATS);
  // 粮油 comes last, since its product is checked after the loop.
  for (const [name, shown] of [
    ['水果', EMPTY],
    ['茶叶', EMPTY],
    ['粮油', '暂无更多商品'],
  ] as const) {
    await entry(page, name).click();
    await expect(top(page).getByText(shown)).toBeVisible();
  }
  await expect(goods(page)).toHaveText([/^21号/]);
  expect(asked).toBeLessThan(10);
});

test('the list ends if a mall always answers the same categories', async ({ page }) => {
  await simulateMall(page, 11);
  let asked = 0;
  // The answer ignores the offset and is never empty, so the page can't rely on an empty list to
  // find the end. It must also drop the repeated goods, as each product is expected once.
  await page.route(/cat_goods/, (route) => {
    asked++;
    const ids: number[] = JSON.parse(new URL(route.request().url()).searchParams.get('cat_ids')!);
    const list = ids.map((id) => ({ id, goods_list: [goodsOf(id)], offset: 1 }));
    return route.fulfill({ json: { code: 0, msg: '', data: { list } } });
  });
  await open(page, CATS);
  await expect(top(page).getByText('暂无更多商品')).toBeVisible();
  await expect(goods(page)).toHaveText([111, 112, 121, 21, 22, 3].map((id) => new RegExp(`^${id}号`)));
  expect(asked).toBe(6);
});

test('a late answer never appears in another category', async ({ page }) => {
  await simulateMall(page, 8);
  let late = () => {};
  // A promise runs its function at once, so late can already release the request when the first
  // one arrives.
  const waits = new Promise<void>((resolve) => (late = resolve));
  // The request is held until late is called. It then falls back to the route from simulateMall,
  // which answers with the goods of category 2.
  await page.route(/goods_list.*cat_id=2/, async (route) => {
    await waits;
    await route.fallback();
  });
  await open(page, CATS);
  await entry(page, '粮油').click();
  await entry(page, '茶叶').click();
  await expect(goods(page)).toHaveText([/^3号/]);
  // The same check is made before and after this answer. The first shows that 茶叶 has loaded, the
  // second that the answer for 粮油, which the user has left, changes nothing.
  const answered = page.waitForResponse(/goods_list.*cat_id=2/);
  late();
  await answered;
  await expect(goods(page)).toHaveText([/^3号/]);
});

test('the column marks the category of the goods that are scrolled into view', async ({ page }) => {
  await page.request.post('/local/categories', { form: { style: 10 } });
  await open(page, CATS);
  await expect(entry(page, '水果生鲜')).toHaveAttribute('aria-current', 'true');
  // The last product is looked up again in each attempt, so goods that were loaded in the meantime
  // are scrolled to as well.
  await expect(async () => {
    await goods(page).last().scrollIntoViewIfNeeded();
    await expect(entry(page, '粮油调味')).toHaveAttribute('aria-current', 'true', { timeout: 200 });
  }).toPass();
  await expect(chips(page).getByRole('button', { name: '米面杂粮' })).toBeVisible();
});
