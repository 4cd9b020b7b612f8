/*
 * Checks the page of goods as visitors, members and users who may not buy see it. Most tests look
 * for goods in a wanted state through the mall's requests and then open them by id, so no test
 * hangs on a fixed number. Some situations are staged by rewriting, replacing or holding back the
 * mall's answers on their way to the browser. What the page has understood shows above all in the
 * buttons of its action bar, which stay away until the goods have loaded.
 */
import { expect, test, type Page } from '@playwright/test';
import { agree, button, isAt, mallAs, open, openAs, people, register, reload, tap, toast, top } from '../app';
import { timeChange } from '@/resources/base/format';
import type { GoodsDetail } from '@/resources/mall/goods/goods';
import { appName } from '@/resources/base/operator';

/** The first of the mall's goods for which `state` is true, as this user sees them. */
async function find(page: Page, state: (goods: GoodsDetail) => unknown, uuid?: string) {
  // Ids are tried one by one from 1, so the lowest match wins. The loop has no upper end, so a
  // condition has to match something in the mall.
  for (let id = 1; ; id++) {
    const { goods } = await mallAs(page, uuid)('goods/detail', { id });
    if (state(goods)) return goods as GoodsDetail;
  }
}
const show = (page: Page, { id }: GoodsDetail, more = '') => open(page, `pages/goods/goods?id=${id}${more}`);

const buttons = (page: Page) => top(page).locator('.action-bar > .button');
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name });
/** Accepts the login prompt, with the phone's own number. */
async function logIn(page: Page) {
  await page.getByRole('button', { name: '去登录' }).click();
  const login = sheet(page, `欢迎登录${appName}`);
  await agree(login);
  await login.getByRole('button', { name: '本机号码一键登录' }).click();
}

/**
 * Goods that can go straight into the cart: more than one piece in stock, a fixed price, and no
 * later start of sale. Tests that take two pieces or expect both buttons rely on this.
 */
const isPlain = (goods: GoodsDetail) =>
  goods.type === 'goods' && goods.goods_num! > 1 && !goods.is_negotiable && !goods.sell_time;

test('cart, favourite and coupon survive a reload', async ({ page }) => {
  await openAs(page, await register(page));
  await show(page, await find(page, (goods) => isPlain(goods) && goods.attr.length === 1));

  await tap(page, '领券');
  // A locator is looked up anew at each use, which is why this one still works after the reload.
  const ticket = sheet(page, '优惠券').getByRole('listitem').filter({ hasText: '满99元可用' });
  await ticket.getByRole('button', { name: '领取' }).click();
  await toast(page, '领取成功');
  await expect(ticket).toContainText('已领取');
  await sheet(page, '优惠券').getByRole('button', { name: '关闭' }).click();

  await tap(page, '加入购物车');
  const picker = sheet(page, '选择规格');
  // One tap raises the count from 1 to 2, the number expected at the cart after the reload.
  await picker.locator('.van-stepper__plus').click();
  await picker.getByRole('button', { name: '加入购物车' }).click();
  await tap(page, '收藏');
  await expect(button(page, '收藏')).toHaveAttribute('aria-pressed', 'true');

  await reload(page);
  await expect(button(page, '收藏')).toHaveAttribute('aria-pressed', 'true');
  await expect(top(page).locator('.bar-icon b')).toHaveText('2');
  await tap(page, '领券');
  await expect(ticket).toContainText('已领取');
});

test('chosen options are kept when the user returns', async ({ page }) => {
  await openAs(page, await register(page));
  const goods = await find(page, (one) => isPlain(one) && one.attr_groups.length > 1);
  // The names come from the first combination in stock, so that it can be chosen. The exact match
  // below keeps a name from also finding a longer one that contains it.
  const names = goods.attr.find(({ stock }) => stock)!.attr_list.map(({ attr_name }) => attr_name);
  await show(page, goods);
  await tap(page, '立即购买');
  const picker = sheet(page, '选择规格');
  for (const name of names) await picker.getByRole('button', { name, exact: true }).click();
  await picker.getByRole('button', { name: '关闭' }).click();
  const row = top(page).getByRole('button', { name: `选择 ${names.join('、')}` });
  await expect(row).toBeVisible();
  await tap(page, '查看更多');
  await isAt(page, 'pages/comments/comments');
  // Returning loads the goods again. The wait makes sure that the row is checked after that
  // answer, when a reset of the choice could show.
  const renewed = page.waitForResponse(/goods.*detail/);
  await page.goBack();
  await renewed;
  await expect(row).toBeVisible();
});

test('a visitor is reminded when goods go on sale, after a login and for good', async ({ page }) => {
  await show(page, await find(page, (goods) => goods.sell_time));
  await tap(page, '开售提醒');
  await logIn(page);
  await toast(page, '订阅成功');
  await page.reload();
  await expect(button(page, '已设置提醒')).toBeDisabled();
});

test('a refused favourite is shown as it was', async ({ page }) => {
  await openAs(page, await register(page));
  await show(page, await find(page, isPlain));
  // The refusal is an ordinary response whose code is 1 and not a failed request, so the page has
  // to read the body to know that the favourite wasn't saved.
  await page.route(/favorite_add/, (route) => route.fulfill({ json: { code: 1, msg: '收藏夹已满' } }));
  await tap(page, '收藏');
  await toast(page, '收藏夹已满');
  await expect(button(page, '收藏')).toHaveAttribute('aria-pressed', 'false');
});

test('a visitor who takes a coupon gets it after the login', async ({ page }) => {
  await show(page, await find(page, isPlain));
  await tap(page, '领券');
  await logIn(page);
  await expect(sheet(page, '优惠券')).toBeVisible();
});

test('a member and a neighbour see their own prices', async ({ browser }) => {
  const seen = async (phone?: string) => {
    const page = await (await browser.newContext()).newPage();
    await openAs(page, phone ?? (await register(page)));
    // Equal lowest and highest prices let the page show one figure and not a range. The checks
    // below compare across the two users, so both searches have to stop at the same goods.
    const goods = await find(page, (one) => one.level_show && one.price_min === one.price_max);
    await show(page, goods);
    await expect(top(page).locator('.price b').first()).not.toBeEmpty();
    return { goods, price: await top(page).locator('.price b').first().textContent() };
  };
  const [member, neighbour] = [await seen(people.recycler), await seen()];
  expect(neighbour.price).toBe(`¥${neighbour.goods.price_min}`);
  expect(member.price).toBe(`¥${neighbour.goods.price_member_min}`);
  expect(member.price).not.toBe(neighbour.price);
});

test('a user who may not buy the goods is told so', async ({ page }) => {
  const { uuid } = await openAs(page, people.owner);
  // The right to buy depends on the user, so the search asks with the owner's uuid. Without it,
  // the goods found might be ones that the owner may buy.
  await show(page, await find(page, (goods) => !goods.buy_goods_auth, uuid));
  await tap(page, '仅限居民购买');
  await toast(page, '您暂无权限购买该商品');
  await expect(buttons(page)).toHaveCount(1);
});

test('if a mall requires a login to buy, a visitor sees the buttons after it', async ({ page }) => {
  await page.route(/goods(\/|%2F)detail/, async (route, request) => {
    const response = await route.fetch();
    // The header is missing until the login. A visitor therefore gets an answer that forbids
    // buying, and the same person gets the unchanged one afterwards, which has to bring both
    // buttons.
    const isVisitor = !request.headers()['x-access-token'];
    const body = await response.text();
    await route.fulfill({
      response,
      body: isVisitor ? body.replace(/"buy_goods_auth":true/, '"buy_goods_auth":false') : body,
    });
  });
  await show(page, await find(page, isPlain));
  await tap(page, '仅限居民购买');
  await logIn(page);
  await expect(buttons(page)).toHaveText(['加入购物车', '立即购买']);
  await expect(page.getByText('您暂无权限购买该商品')).toHaveCount(0);
});

/**
 * Each row holds a state, the condition that finds goods in it, and the labels in their order.
 * Given an array, toHaveText also checks the count, so an extra button fails the test.
 */
const states: [string, (goods: GoodsDetail) => unknown, string[]][] = [
  ['on sale', isPlain, ['加入购物车', '立即购买']],
  ['sold out', (goods) => !goods.goods_num && !goods.is_finish_sell, ['已售罄']],
  ['off the shelf', (goods) => goods.is_finish_sell, ['商品已下架']],
  ['price on request', (goods) => goods.is_negotiable, ['联系电话', '客服']],
  ['not yet on sale', (goods) => goods.sell_time, ['加入购物车', '开售提醒']],
  ['nothing to send', (goods) => goods.type === 'ecard', ['立即购买']],
  ['booked by the day', (goods) => goods.type === 'form-goods', ['立即购买']],
];
for (const [name, state, expected] of states)
  test(`the buttons of goods: ${name}`, async ({ page }) => {
    await show(page, await find(page, state));
    await expect(buttons(page)).toHaveText(expected);
  });

test("a closed mall says so and sells nothing, and one that doesn't tell sells", async ({ page }) => {
  const goods = await find(page, isPlain);
  const mall = { mch_id: 0, name: '商城', is_open: 2, auto_open_text: '明早8点开门' };
  // The handler reads this variable at each request, so a new value before the reload is enough to
  // turn a closed mall into one that answers with an error.
  let json: object = { code: 0, data: [mall] };
  await page.route(/index\/status/, (route) => route.fulfill({ json }));
  await show(page, goods);
  await expect(top(page).getByText('明早8点开门')).toBeVisible();
  await expect(buttons(page)).toHaveCount(0);
  json = { code: 1, msg: '' };
  await page.reload();
  await expect(buttons(page)).toHaveCount(2);
});

test('the reward of a scanned code is claimed once, and the code disappears from the address', async ({
  page,
}) => {
  await openAs(page, await register(page));
  const goods = await find(page, isPlain);
  // Both visits carry the same code and differ in exchange alone: with 1 the reward counts as
  // claimed, with 0 it can be claimed. The pattern at the end leaves no room for the code and
  // token in the address.
  const won = `&attr_id=${goods.attr[0]!.id}&goods_num=1&code=A1B2&token=C3D4`;
  await show(page, goods, `&exchange=1${won}`);
  await expect(button(page, '已领取')).toBeDisabled();
  await show(page, goods, `&exchange=0${won}`);
  await expect(top(page).getByText('选择', { exact: true })).toBeHidden();
  await tap(page, '立即领取');
  await expect(page).toHaveURL(/order-submit\?sale=exchange_claim$/);
});

test('until goods have loaded, their page shows what the list knew of them', async ({ page }) => {
  await openAs(page, people.resident);
  const lists = ['pages/goods/list', 'pages/favorite/favorite', 'plugins/flash_sale/index/index'];
  for (const list of lists) {
    await open(page, list);
    const card = top(page).getByRole('article').first();
    // The last child node alone is read, so anything that stands before the name in the same
    // element stays out of it.
    const name = await card.locator('button b').evaluate((told) => told.lastChild!.textContent!);
    const price = (await card.locator('.price b').textContent())!;
    let come = () => {};
    // The promise holds back the requests to the mall until come is called. What is checked in
    // between has to come from what the list knew, and the missing buttons show that the goods
    // haven't loaded.
    const released = new Promise<void>((resolve) => (come = resolve));
    await page.route(/index\.php/, async (route) => {
      await released;
      await route.fallback();
    });
    await card.getByRole('button', { name }).first().click();

    const first = top(page).locator('.cards > .card').first();
    await expect(first.getByRole('heading')).toHaveText(name);
    await expect(first).toContainText(price);
    await expect(top(page).locator('.pictures img').first()).toBeVisible();
    await expect(buttons(page)).toHaveCount(0);
    come();
    await expect(buttons(page).first()).toBeVisible();
    await page.unroute(/index\.php/);
  }
});

test('without a network the page shows what the list knew, until the goods load', async ({ page }) => {
  await openAs(page, people.resident, 'pages/goods/list');
  const card = top(page).getByRole('article').first();
  const name = await card.locator('button b').evaluate((told) => told.lastChild!.textContent!);
  await page.route(/goods%2Fdetail/, (route) => route.abort());
  await card.getByRole('button', { name }).first().click();
  const failure = page.getByRole('alertdialog', { name: '网络错误' });
  await expect(failure).toBeVisible();
  await expect(top(page).getByRole('heading', { name })).toBeVisible();
  await expect(top(page).locator('.pictures img').first()).toBeVisible();
  // The block has to go before the tap, or the retry would fail as well.
  await page.unroute(/goods%2Fdetail/);
  await failure.getByRole('button', { name: '刷新页面' }).click();
  await expect(buttons(page).first()).toBeVisible();
});

test('a sale without a countdown uses the clock, and sends no requests meanwhile', async ({ page }) => {
  const at = (hours: number) => timeChange(Date.now() + hours * 3_600_000);
  const sale = { min_discount: '8.5', cover: '', url: '/plugins/flash_sale/index/index' };
  let flash_sale = { ...sale, time_status: 1, start_at: at(2), end_at: at(26) };
  let asked = 0;
  await page.route(/goods%2Fdetail/, async (route) => {
    asked++;
    const response = await route.fetch();
    const json = await response.json();
    json.data.goods.plugin_extra = { flash_sale };
    json.data.goods.goods_activity = { full_reduce: { name: '满减' } };
    await route.fulfill({ response, json });
  });
  const goods = await find(page, isPlain);
  // Hours from now for start and end, with the text they should give. A sale from -2 to 22 ends in
  // just under 22 hours, so it reads 21 and 59. From -26 to -2 it is over, and the anchored
  // pattern allows no countdown. The time_status stays 1 in all rows, so the text has to follow
  // from the clock.
  for (const [start, end, says] of [
    [2, 26, /距开始.*01.*59/],
    [-2, 22, /距结束.*21.*59/],
    [-26, -2, /^去限时抢购$/],
  ] as const) {
    flash_sale = { ...flash_sale, start_at: at(start), end_at: at(end) };
    // Another value of from makes each address a new one, so that the page opens again with the
    // changed times.
    await show(page, goods, `&from=${start}`);
    await expect(button(page, /^去限时抢购/)).toHaveText(says);
    await expect(top(page).getByText('送至', { exact: true })).toBeVisible();
  }
  // Counting starts again once the page has loaded, so the 2.5 seconds show whether an open page
  // asks for the goods by itself.
  asked = 0;
  await page.waitForTimeout(2500);
  expect(asked).toBe(0);
});
