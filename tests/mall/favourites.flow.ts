/*
 * Checks the list of favourites, and a mall home that consists of shops. The filters are tried on
 * an existing account and change nothing there, while removal uses a new user whose four
 * favourites are added by requests, so the counts after each deletion are known. The home test
 * replaces the template and later the shops' answer, and moves the clock between two loads. Routes
 * are set before the page that needs them is opened or reloaded.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, mallAs, open, openAs, people, register, swipe, tap, toast, top } from '../app';

const FAVOURITES = 'pages/favorite/favorite';
const MALL = 'pages/mall-index/mall-index';

/**
 * Without a name the filter has no effect, and the locator stands for all goods, as the counts
 * need it.
 */
const goods = (page: Page, name?: string) => top(page).locator('article.goods').filter({ hasText: name });
/**
 * The selector is the button's current label, so it changes with the choice: after 库存紧张 has been
 * chosen, the sheet is opened by that name.
 */
const choose = async (page: Page, selector: string, name: string) => {
  await tap(page, selector);
  const sheet = page.getByRole('dialog');
  await sheet.getByRole('button', { name, exact: true }).click();
  await sheet.getByRole('button', { name: '确定' }).click();
};
const agree = (page: Page) =>
  page.getByRole('alertdialog').filter({ hasText: '是否删除' }).getByRole('button', { name: '确定' }).click();

const swipeAside = (page: Page, name: string) => swipe(page, goods(page, name));

test('favourites that have become cheaper are marked, and can be filtered by state and category', async ({
  page,
}) => {
  await openAs(page, people.resident, FAVOURITES);
  await expect(goods(page, '台灯')).toContainText('比收藏时降价20元');
  await expect(goods(page, '蜡烛')).toContainText('宝贝已失效');
  await expect(goods(page, '蜡烛')).not.toContainText('¥');
  await choose(page, '全部状态', '库存紧张');
  await expect(goods(page)).toHaveCount(1);
  // The filters add up: one article is left under the state alone, and none once the category is
  // set too.
  await choose(page, '全部分类', '水果生鲜');
  await expect(top(page).getByText('没有符合条件的商品')).toBeVisible();
  await tap(page, '库存紧张');
  await page.getByRole('dialog').getByRole('button', { name: '重置' }).click();
  await expect(goods(page, '草莓')).toBeVisible();

  await top(page).getByRole('tab', { name: '专题' }).click();
  await top(page).getByText('一锅热汤').click();
  await isAt(page, 'pages/topic/topic');
  await page.goBack();
  await top(page).getByRole('tab', { name: '店铺' }).click();
  await expect(top(page).getByText('江畔花坊')).toBeVisible();
  await goods(page, '新米').getByRole('button').first().click();
  await isAt(page, 'plugins/mch/goods/goods');
});

test('favourites are removed by a swipe, or several at once, and a swipe never opens them', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page));
  for (const goods_id of [12, 39, 47, 20]) await mallAs(page, uuid)('user/favorite_add', { goods_id });
  // Some malls don't answer the categories.
  await page.route(/favorite_goods/, async (route) => {
    // The real answer is fetched and passed on with its status and headers; only the list of
    // categories is emptied.
    const response = await route.fetch();
    const body = await response.json();
    await route.fulfill({ response, json: { ...body, data: { ...body.data, cat_list: [] } } });
  });
  await open(page, FAVOURITES);
  await swipeAside(page, '蜜橘');
  await tap(page, '删除现摘蜜橘 5斤装，皮薄多汁的橘子');
  await agree(page);
  await toast(page, '删除成功');
  await expect(goods(page)).toHaveCount(3);

  await swipeAside(page, '台灯');
  await tap(page, '分享护眼台灯，写作业不刺眼');
  const sheet = page.getByRole('dialog', { name: '分享商品' });
  // The button becomes enabled when there is an image to save. Going back then closes the sheet
  // but stays on the favourites.
  await expect(sheet.getByRole('button', { name: '保存图片' })).toBeEnabled();
  await page.goBack();
  await expect(sheet).toBeHidden();
  await isAt(page, FAVOURITES);

  await tap(page, '显示为两列');
  await tap(page, '管理');
  await expect(button(page, '删除')).toBeDisabled();
  // While the list is being managed, a click selects the goods instead of opening them, which is
  // what enables 删除.
  await goods(page, '台灯').click();
  await tap(page, '删除');
  await agree(page);
  await expect(goods(page)).toHaveCount(2);
  // This one checkbox covers both remaining goods: a single deletion afterwards empties the list.
  await top(page).getByRole('checkbox').last().click();
  await tap(page, '删除');
  await agree(page);
  await expect(top(page).getByText('还没有收藏商品')).toBeVisible();
  await tap(page, '去逛逛');
  await isAt(page, MALL);
});

test('a home without a template shows the open shops, and stays unchanged if they fail to load', async ({
  page,
}) => {
  const data = { type: 'mall', time: '2026-12-24 08:05:00', home_pages: [{ key: 'mch' }] };
  await page.route(/tplIndex/, (route) => route.fulfill({ json: { code: 0, data } }));
  await openAs(page, people.resident, MALL);
  await expect(top(page).getByText('邻里粮油')).toBeVisible();
  await expect(top(page).getByText('江畔花坊')).toBeHidden();

  // The path may be encoded in the address, so both "/" and "%2F" match. The failure is in the
  // JSON's code; the HTTP status stays 200.
  await page.route(/index(%2F|\/)extra/, (route) => route.fulfill({ json: { code: 1, msg: '系统繁忙' } }));
  // The clock goes 660,000 ms ahead, and the reload must then ask for the shops again: `refused`
  // resolves only if that request is made.
  await page.clock.install({ time: Date.now() + 11 * 60_000 });
  const refused = page.waitForResponse(/index(%2F|\/)extra/);
  await page.reload();
  await refused;
  // The goods must still be there on a load after the failed answer.
  await page.reload();
  await expect(goods(page, '新米')).toBeVisible();
});
