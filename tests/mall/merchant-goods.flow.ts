/*
 * Checks how goods of separate shops behave in a mall: in a shared cart, while their shop closes
 * and opens, and under a wrong or unknown shop id. Goods are looked up by name through requests,
 * and the pages are then driven by taps. The second test replaces the server's answer about
 * opening hours through a variable that it changes between steps, so its order of steps matters.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  button,
  isAt,
  mallAs,
  open,
  openAs,
  payBy,
  register,
  saveAddress,
  tap,
  toast,
  top,
} from '../app';

const GOODS = 'plugins/mch/goods/goods';
/**
 * These are the shop ids that the tests put into `mch_id`.
 */
const [GRAIN, FRUIT] = [1, 3];

/**
 * Takes the first hit without a login. If nothing is found, the result is undefined, and taking
 * `id` from it ends the test.
 */
const find = async (page: Page, keyword: string) =>
  (await mallAs(page)('default/goods_list', { keyword, page: 1 })).list[0] as { id: number };

test('goods of two shops and of the mall are in one cart, and become three orders with one payment', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page));
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  for (const name of ['彩虹风筝', '当季新米', '雪花香梨']) {
    const { id } = await find(page, name);
    const { attr } = await mall('goods/attr', { id });
    await mall('cart/add', { goods_id: id, attr: attr[0].id, num: 1 });
  }
  await open(page, 'pages/cart/cart');
  // One tap selects the goods of all the shops, so the checkout shows a region for each of the
  // three.
  await top(page).getByRole('checkbox', { name: '全选' }).click();
  await tap(page, '去结算');
  const shops = top(page).getByRole('region');
  await expect(shops).toHaveCount(3);
  await tap(page, '提交订单');
  await payBy(page, '微信支付');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  const { list } = await mall('order/list', { page: 1, status: 0 });
  // The flags may come as strings, hence the conversion. The comparison also fixes the count: a
  // fourth order or a missing one fails just like an unpaid one.
  expect(list.map(({ is_pay }: { is_pay: number }) => Number(is_pay))).toEqual([1, 1, 1]);
});

test('an older link opens goods with their shop, which closes meanwhile, and opens again', async ({
  page,
}) => {
  // The route below reads this variable at each request. While it is undefined the real server
  // answers; an object is sent in its place.
  let status: object | undefined;
  await page.route(/index%2Fstatus/, (route) =>
    status ? route.fulfill({ json: status }) : route.continue(),
  );
  const { id } = await find(page, '雪花香梨');
  await openAs(page, await register(page), `pages/goods/goods?id=${id}`);
  // The link names the ordinary goods page without a shop, and the app has to move on to the
  // shop's goods page by itself.
  await isAt(page, GOODS);
  await expect(
    top(page)
      .getByText(/距离[\d.]+k?m/)
      .first(),
  ).toBeVisible();
  await tap(page, '立即购买');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await expect(picker).toBeVisible();
  // With the picker open, going back must close only the picker. The goods page stays, as the next
  // taps need it.
  await page.goBack();
  await expect(picker).toBeHidden();
  await answered(page);

  const shop = { mch_id: FRUIT, name: '橙子家果铺', is_open: 2, auto_open_text: '明天07:00开始营业' };
  // The mall itself, with id 0, stays open while the shop is closed, so the page has to pick the
  // entry of the right shop.
  status = { code: 0, data: [{ ...shop, mch_id: 0, name: '商城', is_open: 1 }, shop] };
  await tap(page, '立即购买');
  await expect(top(page).getByText('明天07:00开始营业')).toBeVisible();
  await expect(button(page, '立即购买')).toBeHidden();
  await expect(picker).toBeHidden();

  // The shop opens while a user waits, and then the mall closes it.
  status = undefined;
  // Nothing is tapped or reloaded after the change, so the button returns only if the page asks
  // for the status again on its own.
  await expect(button(page, '立即购买')).toBeVisible();
  // A closed shop has no entry with a time to wait for. The answer is an error, whose message the
  // page has to show.
  status = { code: 1, msg: '橙子家果铺已关闭' };
  await tap(page, '立即购买');
  await toast(page, '橙子家果铺已关闭');
  await expect(button(page, '立即购买')).toBeHidden();
  await expect(picker).toBeHidden();

  status = undefined;
  // Changing only the hash keeps the app and its history, so that going back later reaches the
  // goods page again.
  await page.evaluate((route) => (location.hash = `/${route}`), `plugins/mch/shop/goods?mch_id=${GRAIN}`);
  await isAt(page, 'plugins/mch/shop/goods');
  // The shop's own list sends other calls to buy goods.
  await top(page)
    .getByRole('button', { name: /^购买圆糯米/ })
    .click();
  await picker.getByRole('button', { name: '立即购买' }).click();
  // The address must end in `sale=mch` here, while the purchase from the goods page further down
  // must end without it.
  await expect(page).toHaveURL(/order-submit\?sale=mch$/);
  await expect(top(page).getByRole('region')).toHaveCount(1);
  // The first step back leaves the order page for the shop's list, the second leaves the list for
  // the pears' page.
  await page.goBack();
  await page.goBack();
  await tap(page, '立即购买');
  await picker.getByRole('button', { name: '立即购买' }).click();
  await expect(page).toHaveURL(/order-submit$/);
  await expect(top(page).getByRole('region')).toHaveCount(1);
});

test("goods with the id of another shop aren’t found, and a shop that doesn't exist leads back", async ({
  page,
}) => {
  const { id } = await find(page, '雪花香梨');
  // The pears belong to the fruit shop but are asked for with the grain shop's id.
  await open(page, `${GOODS}?id=${id}&mch_id=${GRAIN}`);
  await expect(top(page).getByText('商品不存在')).toBeVisible();
  // The shop's page is opened first so that there is a page to return to when the dialog is
  // confirmed.
  await open(page, `plugins/mch/shop/goods?mch_id=${FRUIT}`);
  await page.evaluate((route) => (location.hash = `/${route}`), `${GOODS}?id=${id}&mch_id=99`);
  await page.getByRole('alertdialog').filter({ hasText: '店铺不存在' }).getByRole('button').click();
  await isAt(page, 'plugins/mch/shop/goods');
});
