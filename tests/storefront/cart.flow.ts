/*
 * Drives the shopping cart through the real page while reading the server's copy of it over HTTP.
 * A shared setup registers a user, puts three goods of two shops into the cart and hands back a
 * function that reads the server's cart, so that tests can compare what the page shows with what
 * was stored. One test selects, recounts and orders goods, another deletes them, and the last
 * changes the DOM as a translating browser would and then checks the sum. The expected sums are
 * fixed amounts, so they depend on the prices of the seeded goods.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, openAs, register, tap, toast, top } from '../app';
import { inFull } from '../inFull';
import { appName } from '@/resources/base/operator';

const CART = 'pages/shop/vorn-mall-cart/vorn-mall-cart';
const OURS = `${appName}商城自营`;
const NEXT_DOOR = '江畔邻里小铺';
// These goods are never in a seckill.
const [carrots, banana, strawberries] = ['沙地胡萝卜', '高山香蕉', '奶油草莓'];

/**
 * A string name matches as a substring, so the bare name of the goods is enough to find a checkbox
 * with a longer label.
 */
const tick = (page: Page, name: string | RegExp) => top(page).getByRole('checkbox', { name });
const wholeShop = (page: Page, shop: string) => tick(page, `选择${shop}的全部商品`);
const pieces = (page: Page, goods: string) => top(page).getByRole('group', { name: goods });
const expectSum = (page: Page, yuan: string) =>
  expect(top(page).getByText(`合计：¥${yuan}`, { exact: true })).toBeVisible();

/** Registers a user with one piece of each of these goods in the cart, and opens the cart. */
async function openCart(page: Page) {
  const { uuid: token } = await openAs(page, await register(page));
  // Posts as the registered user, whose uuid serves as the token header, and answers the data
  // field of the JSON body.
  const ask = async (path: string, data: object) =>
    (await (await page.request.post(path, { headers: { token }, data: inFull(path, data) })).json()).data;
  for (const title of [carrots, banana, strawberries]) {
    // Takes the first hit for the title and then the first SKU of those goods, so the prices in
    // the tests belong to that SKU.
    const { list } = await ask('/pointGoods/getGood', { title, page: 1, size: 1 });
    const { skuEntityList } = await ask('/pointGoods/getGoodOne', { id: list[0].id });
    await ask('/car/addCar', { skuId: skuEntityList[0].id, goodsNum: 1 });
  }
  await page.goto(`/#/${CART}`);
  // The shop's checkbox appears once the cart has been drawn, so tests can start clicking straight
  // away.
  await expect(wholeShop(page, OURS)).toBeVisible();
  /** The pieces in the server's cart, by the first word of the goods' name. */
  return async () => {
    const groups: { goods: { title: string; num: number }[] }[] = await ask('/car/getCar', {});
    const lines = groups.flatMap(({ goods }) => goods);
    // Keys are cut at the first space, which is why the goods' constants must be the first word of
    // a title. Two lines with the same first word would collapse into the later one.
    return Object.fromEntries(lines.map(({ title, num }) => [title.split(' ')[0], num]));
  };
}

test('a resident orders the selected goods of a cart with two shops', async ({ page }) => {
  const inCart = await openCart(page);
  await tap(page, '结算');
  await toast(page, '您还没有选择商品哦~');

  await wholeShop(page, OURS).click();
  await expect(tick(page, carrots)).toBeChecked();
  await expect(tick(page, strawberries)).not.toBeChecked();
  // One piece of each: carrots at 6.80 and banana at 12.80 make 19.60. The strawberries belong to
  // the other shop and must not count.
  await expectSum(page, '19.60');
  await tick(page, strawberries).click();
  await expect(tick(page, '全选')).toBeChecked();
  // Takes the strawberries out again, so that later sums and the order contain the first shop's
  // goods alone.
  await tick(page, strawberries).click();

  const more = pieces(page, carrots).getByRole('button').last();
  for (let taps = 0; taps < 3; taps++) await more.click();
  // Three more carrots add 3 × 6.80 = 20.40 to 19.60.
  await expectSum(page, '40.00');
  const typed = pieces(page, banana).getByRole('spinbutton');
  await typed.fill('5');
  await typed.press('Enter');
  // Four more bananas add 4 × 12.80 = 51.20 to 40.00.
  await expectSum(page, '91.20');
  // Polls because the server's cart may lag behind the page. The unselected strawberries must
  // still be there with one piece.
  await expect.poll(inCart).toEqual({ [carrots]: 4, [banana]: 5, [strawberries]: 1 });

  // More than the stock: the cart stays open, and nothing is ordered.
  await typed.fill('9999');
  await tap(page, '结算');
  await toast(page, '商品库存不足');
  // The refused number is dropped and the last accepted one comes back, so the sum of 91.20 still
  // holds below.
  await expect(typed).toHaveValue('5');
  await isAt(page, CART);

  // The cart stays as it was while the user visits another tab.
  await tap(page, '快捷');
  await expect(top(page).getByRole('heading', { name: '快捷' })).toBeVisible();
  await tap(page, '购物车');
  await expectSum(page, '91.20');

  await tap(page, '结算');
  await expect(top(page).getByRole('heading', { name: '确认订单' })).toBeVisible();
  await expect(top(page).getByText(new RegExp(banana))).toBeVisible();
  await expect(top(page).getByText('¥91.20').first()).toBeVisible();
  await expect(top(page).getByText(new RegExp(strawberries))).toHaveCount(0);
});

test('selected goods can be deleted, until the cart is empty', async ({ page }) => {
  const inCart = await openCart(page);
  await tap(page, '编辑');
  await tap(page, '删除');
  await toast(page, '您还没有选择商品哦~');

  await tick(page, banana).click();
  await wholeShop(page, NEXT_DOOR).click();
  await tap(page, '删除');
  // A locator is looked up anew at each use, so this one also serves the dialogs that open later.
  const question = page.getByRole('alertdialog', { name: '是否删除商品' });
  await question.getByRole('button', { name: '取消' }).click();
  // Cancelling must leave all three goods on the server, not just on the page.
  expect(Object.keys(await inCart())).toHaveLength(3);
  await tap(page, '删除');
  await question.getByRole('button', { name: '确定' }).click();
  await toast(page, '删除成功');
  await expect(top(page).getByText(NEXT_DOOR)).toHaveCount(0);
  // Deleting the selected goods must not select what remains.
  await expect(tick(page, carrots)).not.toBeChecked();
  expect(await inCart()).toEqual({ [carrots]: 1 });

  await tick(page, '全选').click();
  await tap(page, '删除');
  await question.getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByText('购物车空空如也')).toBeVisible();
  await tap(page, '编辑');
  await toast(page, '请先添加商品');
});

/** Simulates a browser's translation: it replaces each text, or inserts the translation before it removes the text. */
const translate = (page: Page, steps: number) =>
  page.evaluate((steps) => {
    const walk = document.createTreeWalker(document.getElementById('app')!, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    // The texts are collected before any is changed, because the walker follows the live tree and
    // would otherwise step into the new font elements. Whitespace between elements is skipped.
    while (walk.nextNode()) if (walk.currentNode.nodeValue!.trim()) texts.push(walk.currentNode as Text);
    for (const text of texts) {
      const font = document.createElement('font');
      // The text is copied unchanged, so the tests can go on finding elements by their original
      // words. What changes is the node: a framework that kept a reference to the old text node
      // would now write into one that is no longer on the page.
      font.append(text.data);
      if (steps === 1) text.replaceWith(font);
      else {
        // For a moment both texts are in the tree. A MutationObserver gets two records here, an
        // insertion and a removal, where replaceWith gives it one.
        text.before(font);
        text.remove();
      }
    }
  }, steps);

test('sums are updated on a page that the browser has translated', async ({ page }) => {
  await openCart(page);
  // The same click selects the shop in the first round, giving 19.60, and clears it in the second,
  // giving 0.00. The second round works on the page that the first has already changed, so the sum
  // must survive both kinds of replacement in turn.
  for (const [steps, yuan] of [
    [1, '19.60'],
    [2, '0.00'],
  ] as const) {
    await translate(page, steps);
    await wholeShop(page, OURS).click();
    await expectSum(page, yuan);
  }
});
