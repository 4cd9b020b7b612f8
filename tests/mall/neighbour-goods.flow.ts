/*
 * Follows a group buy from a captain's link to the order, and covers sharing, a missing captain
 * and group buys that are over. The helper for adding goods works on the list page, and the one
 * for the total reads the footer, which shows what the cart holds after each step. Sums therefore
 * build on the steps before them, and a changed step changes the ones after it.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, loginByPassword, open, openAs, register, tap, toast, toLogin, top } from '../app';

const picker = (page: Page) => page.getByRole('dialog', { name: '选择规格' });
const total = (page: Page, sum: string) =>
  expect(top(page).locator('footer p').filter({ hasText: '已减' })).toContainText(sum);

/** Adds goods from the group buy's list to its cart. */
async function add(page: Page, name: string, option?: string) {
  await top(page)
    .getByRole('button', { name: `购买${name}` })
    .click();
  // The match is exact, so "5斤装" wouldn't also hit a longer option such as "15斤装". Without an
  // option the picker's preselected kind is taken.
  if (option) await picker(page).getByText(option, { exact: true }).click();
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
}

test('a neighbour follows a captain’s link, logs in to add goods, and orders the cart', async ({
  page,
  browser,
}) => {
  // The account exists before the link is opened, but the browser isn't logged in yet, so adding
  // goods has to lead to the login.
  const phone = await register(page);
  await open(page, 'plugins/community/activity/activity?id=1&middleman_id=1');
  await expect(top(page)).toContainText('林晓梅 团长 13800000001');
  await add(page, '现摘蜜橘');
  await toLogin(page);
  await loginByPassword(page, phone);
  await isAt(page, 'plugins/community/activity/activity');
  // Nothing is tapped again after the login: the goods chosen before it are added when the page
  // returns.
  await toast(page, '添加成功');
  await total(page, '¥26.90');

  await add(page, '红富士苹果', '5斤装');
  await total(page, '¥59.20');
  await tap(page, /^购物车/);
  const cart = page.getByRole('dialog', { name: '已选商品' });
  const pieces = cart.getByLabel(/现摘蜜橘.*的数量/).getByRole('spinbutton');
  // The total changes while the number is typed, and an empty field shows no error.
  await pieces.fill('12');
  // Twelve at 26.90 with the apples at 32.30 would make 355.10. The expected total is 7.00 lower,
  // so the reduction has to follow the typed number at once.
  await total(page, '¥348.10');
  await pieces.fill('');
  await total(page, '¥348.10');
  // The number exceeds the stock: field and total show the stock.
  await pieces.fill('99');
  await toast(page, '最多可买');
  await expect(pieces).not.toHaveValue('99');
  await pieces.fill('2');
  // Two at 26.90 and the apples at 32.30 make 86.10, this time with nothing taken off.
  await total(page, '¥86.10');
  await cart.getByRole('button', { name: '关闭' }).click();

  // The cart is also there on another phone.
  const other = await (await browser.newContext()).newPage();
  await openAs(other, phone, 'plugins/community/activity/activity?id=1&middleman_id=1');
  await total(other, '¥86.10');

  await top(page).getByPlaceholder('请输入备注').fill('下班后来取');
  // Waiting starts before the tap and is awaited after it. Started later, it could miss the
  // request.
  const requestSent = page.waitForRequest(/community\/order_preview/);
  await tap(page, '确认下单');
  // The body is form-encoded, and its field `form_data` holds the order as JSON.
  const said = new URLSearchParams((await requestSent).postData()!).get('form_data')!;
  // Objects may have more fields than listed here, but arrays must have the same length, so
  // exactly two goods are expected: two of the oranges and one of the apples.
  expect(JSON.parse(said).list).toMatchObject([
    {
      activity_id: 1,
      middleman_id: 1,
      mobile: phone,
      remark: '下班后来取',
      goods_list: [{ num: 2 }, { num: 1 }],
    },
  ]);
});

test('goods have a page in the group buy, by which the group can be shared', async ({ page, context }) => {
  // The link is read back from the clipboard, which the browser refuses without permission.
  await context.grantPermissions(['clipboard-read', 'clipboard-write', 'geolocation']);
  await openAs(page, await register(page), 'plugins/community/list/list');
  await tap(page, /^当季鲜货团/);
  await top(page).getByRole('tab', { name: '点心' }).click();
  await expect(top(page).getByRole('button', { name: '购买老字号五仁酥饼' })).toHaveCount(0);
  await tap(page, /^黄油曲奇铁盒/);
  await isAt(page, 'plugins/community/goods/goods');
  await expect(top(page)).toContainText('¥28.80');
  await tap(page, '加入购物车');
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  await toast(page, '添加成功');
  await tap(page, '分享');
  await page.getByRole('button', { name: '复制链接' }).click();
  const link = await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toContain('activity_id')
    .then(() => page.evaluate(() => navigator.clipboard.readText()));
  // The parameters are encoded twice inside the link: the first decoding turns "%2522" into "%22",
  // the second turns that into a quotation mark. The captain may be anyone, so only digits are
  // asked for.
  expect(decodeURIComponent(decodeURIComponent(link))).toMatch(/"activity_id":"1","middleman_id":"\d+"/);
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await tap(page, /^当季鲜货团/);
  await isAt(page, 'plugins/community/activity/activity');
  await total(page, '¥28.80');
});

test('a group buy shows its goods even if no captain is named', async ({ page }) => {
  // The name must be followed by "&" or the end, so that routes which merely begin with it are
  // left alone.
  await page.route(/community(%2F|\/)activity(&|$)/, async (route) => {
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    await route.fulfill({ response, json: { ...rest, data: { ...data, middleman: null } } });
  });
  await open(page, 'plugins/community/activity/activity?id=1');
  await expect(top(page)).toContainText('请选择团长');
  await expect(top(page)).toContainText('现摘蜜橘');
});

test('a user who comes too late is led to the current group buys', async ({ page }) => {
  await open(page, 'plugins/community/activity/activity?id=6&middleman_id=1');
  const others = page.getByRole('dialog', { name: '当前团购已结束' });
  await expect(others).toContainText('个商品正在团购');
  await others.getByRole('button', { name: '去看看' }).click();
  await isAt(page, 'plugins/community/list/list');
  // The goods' own page leads to the list as well, here without a dialog to confirm.
  await open(page, 'plugins/community/goods/goods?goods_id=15&activity_id=1&middleman_id=1');
  await isAt(page, 'plugins/community/list/list');
});
