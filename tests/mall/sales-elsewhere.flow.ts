/*
 * Runs sales pages against answers that were altered on their way to the browser, to imitate
 * servers that omit fields, demand a login or fail. changeAnswers fetches the real answer and
 * edits its data, while some tests write handlers of their own because the answer depends on the
 * visitor's headers or on the number of requests so far. Handlers are set before the page is
 * opened, so its first request already meets them. The checks then follow what the user sees,
 * through the login where one is needed.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, loginByPassword, mallAs, open, openAs, people, register, toLogin, top } from '../app';
import { queryOf } from '../examples';

/** Sales with simulated servers that answer fewer fields than the local ones, or others. */

const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });

/** Changes the answers of one of the mall's calls, "pick/list", from now on. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- an answer of any call
const changeAnswers = (page: Page, call: string, change: (data: any) => void) =>
  page.route(new RegExp(call.replace('/', '(%2F|/)') + '(&|$)'), async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    change(json.data);
    await route.fulfill({ response, json });
  });

// Each row gives a call to refuse, the page that needs it and a text that appears once the login
// has worked.
for (const [name, call, route, query, shows] of [
  [
    'a bargain',
    'bargain/activity',
    'plugins/bargain/activity/activity',
    'bargain_order_id={bargain_order_id}&user_id=0',
    '当前价',
  ],
  ['a red packet', 'fxhb/index', 'plugins/fxhb/detail/detail', 'user_activity_id=1', '拆红包'],
] as const)
  test(`a friend who has to log in to see ${name} stays on that page`, async ({ page }) => {
    // Registering comes first, so that the account exists before the call is refused to visitors.
    const phone = await register(page);
    const find = { in: 'bargain/list', by: 'resident' } as const;
    // The bargain's query has a placeholder in braces that queryOf fills in from find. The red
    // packet's query has none.
    const address = `${route}?${await queryOf({ query, find }, page, {})}`;
    const refused = { code: 1, msg: '请先登录' };
    await page.route(new RegExp(call.replace('/', '(%2F|/)')), async (route) => {
      // The login may be sent in either header: token steps in when x-access-token is missing.
      // With neither, the request gets the refusal, otherwise it goes on to the server.
      const { token, 'x-access-token': own = token } = route.request().headers();
      await (own ? route.fallback() : route.fulfill({ json: refused }));
    });
    await open(page, address);
    await button(page, '去登录').click();
    await page.getByRole('button', { name: '账号登录/注册' }).click();
    await loginByPassword(page, phone);
    await isAt(page, route);
    await expect(page.getByText(shows).first()).toBeVisible();
  });

// The last two columns are the button that starts buying and the title of what must open after the
// login.
for (const [name, call, route, way, next] of [
  [
    'a bundle',
    'composition/detail',
    'plugins/composition/detail/detail?composition_id=7',
    '立即购买',
    '确认订单',
  ],
  ['a gift', 'gift/goods', 'plugins/gift/goods/goods?id=1', '加入礼包', '选择规格'],
  ['a flash sale', 'flash_sale/(detail|goods)', 'plugins/flash_sale/index/index', '马上抢', '选择规格'],
] as const)
  test(`if a mall requires a login to buy, ${name} can be bought after it`, async ({ page }) => {
    const phone = await register(page);
    // replace changes the first slash only, so the alternatives in "flash_sale/(detail|goods)"
    // still work as a pattern.
    await page.route(new RegExp(call.replace('/', '(%2F|/)')), async (route, request) => {
      const response = await route.fetch();
      const body = await response.text();
      const isVisitor = !request.headers()['x-access-token'];
      await route.fulfill({
        response,
        body: isVisitor ? body.replace(/"buy_goods_auth":true/g, '"buy_goods_auth":false') : body,
      });
    });
    await open(page, route);
    await button(page, way).first().click();
    await toLogin(page);
    await loginByPassword(page, phone);
    // Some sales go on to a page with this heading, others open a dialog of this name, and either
    // one will do.
    const [title, picker] = (['heading', 'dialog'] as const).map((role) =>
      page.getByRole(role, { name: next }),
    );
    await expect(title!.or(picker!)).toBeVisible();
    // The refusal meant for the visitor must not linger on the page after the login.
    await expect(page.getByText('您暂无权限购买该商品')).toHaveCount(0);
  });

test("a set's cart shows the names of its goods, and a set without a price is shown without one", async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page));
  const mall = mallAs(page, uuid);
  const { activity, list } = await mall('pick/goods_list', { page: 1, keyword: '毛圈袜' });
  const [{ id }] = list;
  const { detail } = await mall('pick/goods', { id });
  // The cart is filled by a call, so there is a line in it before its fields are taken away.
  await mall('pick/add', {
    goods_id: id,
    attr: detail.attr[0].id,
    num: 1,
    pick_activity_id: activity.id,
  });
  await changeAnswers(page, 'pick/list', ({ list }) => {
    // Without these fields in the cart's answer, the page must get the name for the button below
    // from elsewhere.
    for (const line of list)
      for (const known of ['name', 'cover_pic', 'page_url', 'unit']) delete line[known];
  });
  await changeAnswers(page, 'pick/goods', (data) => delete data.activity.rule_price);
  await open(page, `plugins/pick/pond/pond?rule_num=3&pick_activity_id=${activity.id}`);
  await button(page, /加厚毛圈袜/)
    .first()
    .click();
  await isAt(page, 'plugins/pick/detail/detail');
  // With rule_price removed, the button names the number of pieces alone.
  await expect(button(page, '任选3件')).toBeVisible();
});

test('a group whose goods are no longer sold offers no new one', async ({ page }) => {
  // The group itself is left as it is. The flag alone has to turn the button into a disabled one.
  await changeAnswers(page, 'pt/goods_detail', ({ detail }) => (detail.is_finish_sell = true));
  await openAs(page, people.resident, 'plugins/pt/order/order');
  await top(page).getByRole('tab', { name: '拼团失败' }).click();
  await button(page, '查看拼团').click();
  await expect(button(page, '商品已下架')).toBeDisabled();
});

test("a user who isn't a captain can become one, also if the mall has no record of them", async ({
  page,
}) => {
  // A new user isn't a captain yet, and here the field about them is missing altogether instead of
  // being empty.
  await changeAnswers(page, 'community/index', (data) => delete data.middleman);
  await openAs(page, await register(page), 'plugins/community/mine/mine');
  await button(page, '了解团长招募').click();
  await button(page, '申请成为团长').click();
  await expect(top(page).getByLabel('联系电话')).toBeVisible();
});

test('goods for points stay visible while coupons that failed to load are requested again', async ({
  page,
}) => {
  let goOn = () => {};
  let asked = 0;
  await page.route(/integral_mall(%2F|\/)coupon(&|$)/, async (route) => {
    // The first request sees 0 and fails at once. The second sees 1 and hangs until goOn is
    // called, which holds the page in the middle of loading.
    if (asked++) await new Promise<void>((resolve) => (goOn = resolve));
    await route.fulfill({ json: { code: 1, msg: '系统繁忙' } });
  });
  await openAs(page, people.resident, 'plugins/integral_mall/index/index');
  const shelf = top(page).getByText('优惠购专区');
  await expect(shelf).toBeVisible();
  await button(page, '我的兑换').click();
  await isAt(page, 'plugins/integral_mall/exchange/exchange');
  await page.goBack();
  // Once the count is 2, the second request is being held and goOn is its release.
  await expect.poll(() => asked).toBe(2);
  // isVisible looks once, without retrying, so a shelf that vanished during the request would be
  // caught.
  expect(await shelf.isVisible()).toBe(true);
  // Lets the held handler finish before the test ends.
  goOn();
});
