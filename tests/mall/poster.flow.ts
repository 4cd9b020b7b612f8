/*
 * Shares goods, sale goods, group buys and a coupon as posters, and checks where the code on a
 * poster leads. savePoster hands back the saved poster together with the meaning of its code, a
 * page path and its data, which the tests compare with the page they started from. A poster comes
 * first from the share sheet, and 换个样式 leads on to the designer, where style, number of pictures
 * and ground can change. Routes replace or trim some of the mall's answers to bring about failures
 * and gaps.
 */
import { expect, test } from '@playwright/test';
import { isAt, onlyFirst, openAs, people, tap, top } from '../app';
import { savePoster } from '../poster';

/**
 * Kept as a number, since toEqual tells 1 from '1' when the data of the code is compared.
 */
const GOODS = 1;

test('a poster that failed is drawn at the second attempt, and each design is saved with its code', async ({
  page,
}) => {
  // Just the first drawing request gets the error, so 重试 reaches the mall. The route has to be in
  // place before the sheet opens, because the sheet asks for a poster by itself.
  await onlyFirst(page, /poster%2Fgoods&/, (route) =>
    route.fulfill({ json: { code: 1, msg: '海报绘制失败' } }),
  );
  const { id } = await openAs(page, people.resident, `pages/goods/goods?id=${GOODS}`);
  await tap(page, '分享');
  const sheet = page.getByRole('dialog', { name: '分享商品' });
  await expect(sheet.getByText('海报绘制失败')).toBeVisible();
  await expect(sheet.getByRole('button', { name: '保存图片' })).toBeDisabled();
  await sheet.getByRole('button', { name: '重试' }).click();
  await expect(sheet.getByRole('img', { name: /的海报$/ })).toBeVisible();
  const drawn = [await savePoster(page)];

  await sheet.getByRole('button', { name: '换个样式' }).click();
  const choose = (name: string) => tap(page, name);
  // 样式四 comes twice, with different counts and grounds. These five posters and the one from the
  // sheet make six.
  for (const [style, count, ground] of [
    ['样式一', '2张图', '纯色'],
    ['样式二', '3张图', '渐变'],
    ['样式三', '4张图', '纯色'],
    ['样式四', '5张图', '渐变'],
    ['样式四', '1张图', '纯色'],
  ] as const) {
    await choose(style);
    await choose(count);
    await choose(ground);
    drawn.push(await savePoster(page));
  }
  // As with a link, the mall is told who has shared the poster.
  const meaning = { path: 'pages/goods/goods', data: { id: GOODS, user_id: id } };
  expect(drawn.map((one) => one.meaning)).toEqual(drawn.map(() => meaning));
  // Six posters must give a set of six. A choice without effect, or a poster saved before it was
  // redrawn, would repeat an earlier one and make the set smaller.
  expect(new Set(drawn.map((one) => one.poster)).size).toBe(drawn.length);
});

test("the code of goods in a sale leads to the sale's page, and the designer uses values of that page", async ({
  page,
}) => {
  // The mall still answers, but four fields are taken out of its answer. Pictures and price in the
  // designer then have to come from the sale's page.
  await page.route(/poster_config/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    for (const field of ['pics', 'price', 'original_price', 'extra_mark']) delete json.data.info[field];
    await route.fulfill({ response, json });
  });
  await openAs(page, people.resident, 'plugins/flash_sale/index/index');
  const card = top(page).getByRole('article').first();
  // The price is read before the card is opened, and serves below as the name by which the drawn
  // poster is found.
  const price = (await card.locator('.price b').textContent())!;
  await card.locator('.open').click();
  await tap(page, '分享');
  const sheet = page.getByRole('dialog', { name: '分享商品' });
  await expect(sheet.getByRole('img', { name: /的海报$/ })).toBeVisible();
  const { meaning } = await savePoster(page);
  expect(meaning.path).toBe('plugins/flash_sale/goods/goods');

  await sheet.getByRole('button', { name: '换个样式' }).click();
  for (const style of ['样式一', '样式二', '样式三', '样式四']) {
    await top(page).getByRole('button', { name: style }).click();
    // Looking the poster up by the price checks the price as well: a poster with another one isn't
    // found. The next line asks for exactly one goods picture in it.
    const poster = top(page).getByRole('img', { name: price });
    await expect(poster.locator('image[href*="/goods/"]')).toHaveCount(1);
  }
});

test('goods for group buys can be shared before a group exists, with their group price and page', async ({
  page,
}) => {
  await openAs(page, people.resident, 'plugins/pt/index/index');
  await top(page).getByRole('article').first().locator('.open').click();
  await isAt(page, 'plugins/pt/goods/goods');
  const price = (await top(page)
    .getByRole('button', { name: /一键开团/ })
    .locator('b')
    .textContent())!;
  await tap(page, '分享');
  // The first poster is from the sheet and the second from the designer. Both must lead to the
  // group buy page, not to the ordinary page of the goods.
  const drawn = [await savePoster(page)];
  await page.getByRole('dialog', { name: '分享商品' }).getByRole('button', { name: '换个样式' }).click();
  await expect(top(page).getByRole('img', { name: price })).toBeVisible();
  drawn.push(await savePoster(page));
  expect(drawn.map(({ meaning }) => meaning.path)).toEqual([
    'plugins/pt/goods/goods',
    'plugins/pt/goods/goods',
  ]);
});

test('a coupon is shared with friends by the code on its poster', async ({ page, browser }) => {
  const { id } = await openAs(page, people.resident, 'pages/coupon/details/details?id=1');
  await tap(page, '分享');
  // Some servers only draw posters that are saved.
  await page.route(/poster(%2F|\/)coupon&/, (route) => route.fulfill({ json: { code: 0, data: {} } }));
  // The answer set up above has no picture in it, so the image expected next has to be drawn by
  // the app.
  await page.getByRole('button', { name: '生成海报' }).click();
  await expect(top(page).getByRole('img', { name: '海报' })).toBeVisible();
  const { meaning } = await savePoster(page);
  expect(meaning).toEqual({ path: 'pages/coupon/give/give', data: { coupon_id: 1, user_id: id } });

  const friend = await browser.newPage();
  // Builds the address that scanning the code stands for, such as coupon_id=1 and the sharer's
  // user_id after the path. A page made by the browser has its own context, so the friend isn't
  // logged in as the resident.
  await openAs(friend, people.recycler, `${meaning.path}?${new URLSearchParams(meaning.data)}`);
  await top(friend).getByRole('button', { name: '立即领取' }).click();
  await top(friend).getByRole('button', { name: '立即使用' }).click();
  await isAt(friend, 'pages/goods/list');
});

test('a designer with invalid addresses sends no requests', async ({ page }) => {
  const sentRequests: string[] = [];
  // Listening starts before the page opens, or requests sent during its start would be missed.
  page.on('request', (request) => sentRequests.push(request.url()));
  // The address has a question mark and ampersands of its own. Unencoded, its r parameter would be
  // read as one of the designer page's parameters.
  const elsewhere = encodeURIComponent(
    'https://elsewhere.example/web/index.php?_mall_id=1&r=api/goods/poster',
  );
  await openAs(
    page,
    people.resident,
    `pages/poster/goods?poster_config=${elsewhere}&poster_generate=${elsewhere}`,
  );
  await expect(top(page).getByText('页面地址有误')).toBeVisible();
  // Checked after the error message has appeared, when the page has already dealt with both
  // addresses.
  expect(sentRequests.filter((url) => url.startsWith('https://elsewhere'))).toEqual([]);
});
