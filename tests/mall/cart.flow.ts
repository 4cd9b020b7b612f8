/*
 * Drives the cart through its page and compares the result with what the mall has stored, which is
 * asked for by separate requests. Each test starts with `openCart`, which registers a new user, so
 * no test meets the cart of another. Changed numbers may reach the server after the tap, hence the
 * polling of `counts`. Several tests alter, delay or fail answers by routes, which have to be in
 * place before the requests they are meant for.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  answered,
  button,
  isAt,
  loginByPassword,
  mallAs,
  onlyFirst,
  open,
  openAs,
  orderGoods,
  register,
  tap,
  toast,
  toLogin,
  top,
} from '../app';
import type { CartLine, CartShop } from '@/resources/mall/orders/cart';

const CART = 'pages/cart/cart';
/**
 * These names have to match what the page shows, since locators are built from them. Those of
 * goods also serve as search words in `put`.
 */
const [OURS, GRAIN, FRUIT] = ['邻里商城', '邻里粮油', '橙子家果铺'];
const [chilli, rice, pears] = ['三楼陈姨的剁椒酱', '当季新米', '雪花香梨'];
/** No way of delivery fits all three, but the first two can be picked up together. */
const [honey, eggs, chair] = ['枣花蜂蜜', '散养鸡蛋', '榉木餐椅'];

const tick = (page: Page, name: string) => top(page).getByRole('checkbox', { name });
/**
 * For 邻里粮油 this looks for 选择邻里粮油的全部商品, which no single line of goods is called.
 */
const wholeShop = (page: Page, shop: string) => tick(page, `选择${shop}的全部商品`);
const line = (page: Page, name: string) => top(page).getByRole('listitem').filter({ hasText: name });
const pieces = (page: Page, name: string) => line(page, name).getByRole('spinbutton');
const plus = (page: Page, name: string) => line(page, name).locator('.van-stepper__plus');
const badge = (page: Page) =>
  top(page).getByRole('navigation').getByRole('button', { name: '购物车' }).locator('b');
const expectSum = (page: Page, yuan: string) =>
  expect(top(page).getByText(`总计: ¥${yuan}`, { exact: true })).toBeVisible();

/** Sends requests to the mall for this user. */
function mallAccess(page: Page, uuid: string) {
  const mall = mallAs(page, uuid);
  // Asks the server at each call and joins the lines of all shops into one list.
  const lines = async () =>
    ((await mall('cart/list')).list as CartShop[]).flatMap(({ goods_list }): CartLine[] => goods_list);
  // `counts` cuts a name at the first Chinese comma or white space, so a line 当季新米 5公斤 with two
  // pieces becomes { 当季新米: 2 }. Two lines with the same first word would share one key, and the
  // later one would win.
  return {
    mall,
    lines,
    async put(keyword: string, num = 1) {
      const { list } = await mall('default/goods_list', { keyword, page: 1 });
      const { attr } = await mall('goods/attr', { id: list[0].id });
      // Takes the first kind with enough stock: with stocks of 0, 2 and 8, a `num` of 3 picks the
      // third. If none has enough, reading `kind.id` throws, and the test ends here.
      const kind = attr.find(({ stock }: { stock: number }) => stock >= num);
      await mall('cart/add', { goods_id: list[0].id, attr: kind.id, num });
    },
    /** The pieces in the cart, by the first word of the goods' name. */
    counts: async () =>
      Object.fromEntries((await lines()).map(({ name, num }) => [name.split(/[，\s]/)[0], num])),
  };
}

/** Registers a user with one piece of each of these goods in the cart, and opens the cart. */
async function openCart(page: Page, ...goods: string[]) {
  const phone = await register(page);
  const { uuid } = await openAs(page, phone);
  const person = mallAccess(page, uuid);
  // The goods are added one after another, and before the cart is opened, so the page's first list
  // has them all.
  for (const name of goods) await person.put(name);
  await open(page, CART);
  // At least one name has to be given, as the first line is the sign that the cart has loaded.
  await expect(line(page, goods[0]!)).toBeVisible();
  return { ...person, phone };
}

/** Closes the fruit shop in the answers for this phone only. */
const closeFruit = (page: Page) =>
  page.route(/cart(%2F|\/)list/, async (asked) => {
    const response = await asked.fetch();
    const json = await response.json();
    // If the cart has nothing from this shop, `shop` is undefined and the answer goes on
    // unchanged.
    const shop = (json.data.list as CartShop[]).find(({ name }) => name === FRUIT);
    if (shop) shop.is_open = 2;
    for (const line of shop?.goods_list ?? []) line.invalid = `${FRUIT}已打烊，暂时不能购买`;
    await asked.fulfill({ response, json });
  });

test("lines, shops and the whole cart can be selected; a refresh keeps the selection, without goods that can't be bought", async ({
  page,
}) => {
  await closeFruit(page);
  const { put } = await openCart(page, chilli, honey, rice, pears);
  await expect(badge(page)).toHaveText('4');
  await expect(button(page, '去结算')).toBeDisabled();
  await expect(line(page, pears)).toContainText('打烊');
  await expect(tick(page, pears)).toBeDisabled();
  await expect(wholeShop(page, FRUIT)).toBeDisabled();

  await tick(page, chilli).click();
  await expectSum(page, '18.80');
  await wholeShop(page, OURS).click();
  await expect(tick(page, honey)).toBeChecked();
  await expect(tick(page, '全选')).not.toBeChecked();
  await wholeShop(page, GRAIN).click();
  // The pears aren't selected, yet the box for the whole cart is ticked: goods that can't be
  // bought don't count.
  await expect(tick(page, '全选')).toBeChecked();
  await tick(page, honey).click();
  // Without the honey, 18.80 for the first goods and 45.90 for the rice remain.
  await expectSum(page, '64.70');

  // The eggs are added by request, so the page learns of them only from a refresh. They have to
  // arrive unselected and leave the sum as it was.
  await put(eggs);
  await tap(page, '我的');
  await expect(badge(page)).toHaveText('5');
  await button(page, '购物车').last().click();
  await expect(line(page, eggs)).toBeVisible();
  await expect(tick(page, eggs)).not.toBeChecked();
  await expectSum(page, '64.70');

  await tap(page, '去结算');
  await expect(top(page).getByRole('heading', { name: '确认订单' })).toBeVisible();
  await expect(top(page).getByText(chilli)).toBeVisible();
  await expect(top(page).getByText(rice)).toBeVisible();
  await expect(top(page).getByText(honey)).toHaveCount(0);
});

test('goods of a closed shop can be bought once it opens', async ({ page }) => {
  await page.clock.install();
  await closeFruit(page);
  await openCart(page, pears);
  await expect(line(page, pears)).toContainText('已打烊');
  // The first refresh fails, as the network is down.
  await page.route(/cart(%2F|\/)list/, (asked) => asked.abort());
  // The newest route runs first, so the refresh is aborted before the one from `closeFruit` sees
  // it. The wait starts before the clock moves, so that the failure can't be missed.
  const lost = page.waitForEvent('requestfailed');
  await page.clock.fastForward(15_000);
  await lost;
  await answered(page);
  // Both routes have the same pattern, so the one from `closeFruit` goes too, and the next answer
  // shows the shop as it really is. The failed refresh mustn't have stopped the later ones.
  await page.unroute(/cart(%2F|\/)list/);
  await page.clock.fastForward(15_000);
  await tick(page, pears).click();
  await expect(tick(page, pears)).toBeChecked();
});

test('changed numbers reach the server, even if the user leaves the cart at once', async ({ page }) => {
  const { counts } = await openCart(page, chilli, rice);
  await tick(page, chilli).click();
  // Three taps turn one piece into four, and 4 × 18.80 is 75.20.
  for (let taps = 0; taps < 3; taps++) await plus(page, chilli).click();
  await expectSum(page, '75.20');
  // No Enter follows, so leaving the page has to be enough for the typed number to be sent.
  await pieces(page, rice).fill('5');
  await tap(page, '我的');
  await expect.poll(counts).toEqual({ [chilli]: 4, [rice]: 5 });
  // The badge counts pieces, not lines: 4 + 5.
  await expect(badge(page)).toHaveText('9');

  await open(page, CART);
  await plus(page, chilli).click();
  // This unloads the whole app, not just the cart's page, so the change has to be sent even as the
  // document goes away.
  await page.goto('about:blank');
  await expect.poll(counts).toEqual({ [chilli]: 5, [rice]: 5 });

  // The order has the new number, even if it is placed right after a tap.
  await open(page, CART);
  await tick(page, chilli).click();
  await plus(page, chilli).click();
  await tap(page, '去结算');
  await expect(top(page).getByText('×6')).toBeVisible();
  // There is no polling here: the number has to be stored by the time the order is shown.
  expect(await counts()).toEqual({ [chilli]: 6, [rice]: 5 });

  // The number can't exceed the stock.
  await page.goBack();
  await pieces(page, chilli).fill('9999');
  await pieces(page, chilli).press('Enter');
  await toast(page, '最多可买');
  await expect(pieces(page, chilli)).not.toHaveValue('9999');
});

test('a number by which the mall crashes is sent again, and holds no other changes up', async ({ page }) => {
  const { counts } = await openCart(page, chilli, rice, honey);
  const edits = /cart(%2F|\/)edit/;
  // The first edit never reaches the mall, while the later ones do.
  await onlyFirst(page, edits, (route) => route.fulfill({ status: 500, body: '' }));
  await plus(page, honey).click();
  await toast(page, '系统繁忙');
  await plus(page, rice).click();
  // The honey is not tapped again, so its 2 proves that the failed number was sent once more, and
  // the rice that it didn't have to wait for good.
  await expect.poll(counts).toEqual({ [chilli]: 1, [rice]: 2, [honey]: 2 });

  // If it fails again, the cart shows the number that the mall has.
  await page.route(edits, (route) => route.fulfill({ status: 500, body: '' }));
  // Waiting starts before the tap, or a quick answer could be missed.
  const answer = page.waitForResponse(edits);
  await plus(page, chilli).click();
  await answer;
  // After one failure the cart still shows the number that the user wants.
  await expect(pieces(page, chilli)).toHaveValue('2');
  await tick(page, chilli).click();
  await tap(page, '去结算');
  await toast(page, '系统繁忙');
  // The checkout tries the number again. This second failure gives the wish up, and the line
  // returns to the one piece that the mall has.
  await expect(pieces(page, chilli)).toHaveValue('1');
  // Edits would still fail, but none is left to send, so the order opens.
  await tap(page, '去结算');
  await expect(top(page).getByRole('heading', { name: '确认订单' })).toBeVisible();
});

test('the number of goods in a sale is changed by a request of its own', async ({ page }) => {
  await page.route(/cart\/list/, async (route) => {
    const answer = await (await route.fetch()).json();
    // Marks the only line as part of a sale in the page's copy; the mall's own cart stays as it
    // is.
    answer.data.list[0].goods_list[0].sign = 'miaosha';
    await route.fulfill({ json: answer });
  });
  const { counts } = await openCart(page, chilli);
  const edited = page.waitForRequest(/cart\/edit/);
  await plus(page, chilli).click();
  await plus(page, chilli).click();
  // Two quick taps are gathered into one request: the first one sent already has 3, not 2.
  expect((await edited).postData()).toContain('num=3');
  await expect.poll(counts).toEqual({ [chilli]: 3 });
  await expect(pieces(page, chilli)).toHaveValue('3');
  // A refresh may still be in a route's handler when the test ends; its error is of no interest
  // then.
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('another kind replaces the one in the cart, also after a new login, and stays selected', async ({
  page,
}) => {
  const { lines, phone } = await openCart(page, rice);
  const [before] = await lines();
  await tick(page, rice).click();
  // The stored value is JSON, hence the quotes inside the string.
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  // Both requests have to be refused, so that the page can't go on without the user logging in.
  await page.route(/goods%2Fattr|loginr/, (route) => route.fulfill({ json: { code: -1, msg: '请先登录' } }));
  await tap(page, '选择规格：5公斤');
  await toLogin(page);
  await page.unroute(/goods%2Fattr|loginr/);
  await loginByPassword(page, phone);
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '10公斤' }).click();
  await picker.getByRole('button', { name: '确定' }).click();
  await expect(button(page, '选择规格：10公斤')).toBeVisible();
  await expect(tick(page, rice)).toBeChecked();
  // The same id shows that the line was changed in place. Matching an array also compares its
  // length, so no second line may exist.
  expect(await lines()).toMatchObject([{ id: before!.id, num: 1 }]);
});

test("selected goods can be deleted, also those that can't be bought", async ({ page }) => {
  await closeFruit(page);
  const { counts } = await openCart(page, chilli, honey, pears);
  await tap(page, '编辑');
  await expect(button(page, '删除')).toBeDisabled();
  const question = page.getByRole('alertdialog', { name: '是否删除商品' });
  // While the cart is edited, goods that can't be bought can be selected too.
  await tick(page, pears).click();
  // A line that is selected after the question, while a number is still being sent, isn't deleted.
  let arrive = () => {};
  // The promise's function runs at once, so `arrive` is already the real one when the route is
  // set.
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  // Holds the first edit back until `arrive` is called, then passes it on to the server.
  await onlyFirst(page, /cart(%2F|\/)edit/, async (route) => void (await arrival, await route.fallback()));
  await plus(page, chilli).click();
  await tap(page, '删除');
  await expect(question).toContainText(pears);
  await question.getByRole('button', { name: '确定' }).click();
  await tick(page, honey).click();
  arrive();
  await toast(page, '删除成功');
  // The pears are gone, the held edit has arrived, and the honey is still there although it was
  // selected before the deletion was done.
  expect(await counts()).toEqual({ [chilli]: 2, [honey]: 1 });
  await expect(badge(page)).toHaveText('3');
  await tick(page, '全选').click();
  await tap(page, '删除');
  await question.getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByText('购物车还是空的哦')).toBeVisible();
  // An empty cart has no badge at all, rather than one with a 0.
  await expect(badge(page)).toHaveCount(0);
  await tap(page, '去逛逛');
  await isAt(page, 'pages/mall-index/mall-index');
});

test('the question names the number of goods, however long the first name is', async ({ page }) => {
  await page.route(/cart(%2F|\/)list/, async (asked) => {
    const response = await asked.fetch();
    const body = await response.text();
    // Both names are made 80 characters long, as either of them may come first in the question.
    await asked.fulfill({ response, body: body.replace(/枣花蜂蜜|当季新米/g, (name) => name.repeat(20)) });
  });
  await openCart(page, rice, honey);
  await tap(page, '编辑');
  await tick(page, '全选').click();
  await tap(page, '删除');
  const subject = page.getByRole('alertdialog').getByText(/等2件$/);
  // Text that is cut off makes the scroll height exceed the visible height, so 0 means that the
  // number at the end can be seen.
  expect(await subject.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0);
});

test('goods are only ordered separately if no way of delivery fits them all', async ({ page }) => {
  await openCart(page, honey, eggs, chair);
  const apart = page.getByRole('dialog', { name: '选择结算商品' });
  // Two chairs make it visible below whether pieces or kinds of goods are counted.
  await plus(page, chair).click();
  await tick(page, '全选').click();
  await tap(page, '去结算');
  await expect(apart.getByRole('region', { name: '快递' })).toContainText('共1件');
  // Of the four pieces, 3 can only be the two chairs and one other, so the dialog counts pieces.
  await expect(apart.getByRole('region', { name: '同城配送' })).toContainText('共3件');
  await apart.getByRole('region', { name: '到店自提' }).getByRole('button', { name: '结算' }).click();
  await expect(top(page).getByRole('heading', { name: '确认订单' })).toBeVisible();
  await expect(top(page).getByText(eggs)).toBeVisible();
  await expect(top(page).getByText(honey)).toBeVisible();
  await expect(top(page).getByText(chair)).toHaveCount(0);

  await page.goBack();
  // Without the chair, pickup fits everything that is left, so the order opens with no dialog
  // between.
  await tick(page, chair).click();
  await tap(page, '去结算');
  await expect(top(page).getByRole('heading', { name: '确认订单' })).toBeVisible();
});

/**
 * Opens the cart of the same user in a separate context, which keeps its own selection. The caller
 * has to close that context.
 */
async function anotherPhone(browser: Browser, phone: string) {
  const page = await (await browser.newContext()).newPage();
  await openAs(page, phone, CART);
  return page;
}

test('the cart is updated after an order on another phone', async ({ page, browser }) => {
  const { mall, lines, phone } = await openCart(page, chilli, honey);
  const other = await anotherPhone(browser, phone);
  // Everything is selected before the order is placed, so this phone goes on showing a cart that
  // is out of date.
  await tick(other, '全选').click();

  const [sold] = (await lines()).filter(({ name }) => name.includes(chilli));
  // The ids come from the mall's cart, and `cart_id` ties the order to the line that it uses up.
  const item = { id: sold!.goods_id, goods_attr_id: sold!.goods_attr_id, cart_id: sold!.id };
  await orderGoods(mall, [item], { send_type: 'offline' });

  await tap(other, '去结算');
  await expect(other.getByText('购物车有变动，请查看购物车或订单').first()).toBeVisible();
  await other.goBack();
  await expect(line(other, chilli)).toHaveCount(0);
  // The update drops only the line that was sold, and the other one keeps its selection.
  await expect(tick(other, honey)).toBeChecked();
  await expect(badge(other)).toHaveText('1');
  await other.context().close();
});
