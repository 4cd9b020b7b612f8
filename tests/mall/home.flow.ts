/*
 * Drives the mall's home page and the pages it leads to in a real browser, through shared helpers
 * that log in and open routes. The tests follow links out and back, enter by poster codes and
 * shared links, and reload to see which state outlives a page load. Some let the mall answer,
 * others intercept its `tplIndex` request to count it, cut it off or replace its data. A test that
 * needs a second person opens a new browser context, as logins and storage are kept per context.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, open, openAs, people, register, toast, top } from '../app';

const MALL = 'pages/mall-index/mall-index';
const [SEASON, HOTPOT] = [1, 3];

/**
 * Takes the first match, because Playwright refuses to click a locator that matches several
 * elements.
 */
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first();
const scroller = (page: Page) => top(page).locator('main');
/**
 * `scrollTop` can be a fraction, so it is rounded before positions are compared for equality.
 */
const offset = (page: Page) => scroller(page).evaluate((main) => Math.round(main.scrollTop));
/**
 * The navigation may be in the document more than once. The filter keeps the shown one, as a click
 * on two matches would fail.
 */
const tap = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: '主导航' })
    .filter({ visible: true })
    .getByRole('button', { name })
    .click();

test('from the home page through a page and a topic to goods, "back" returns to the old positions', async ({
  page,
}) => {
  await openAs(page, people.resident, MALL);
  // The offsets at which pages were left, oldest first. `on` appends one for each link followed.
  const left: number[] = [];
  const on = async (link: ReturnType<typeof button>, to: string | RegExp) => {
    // A page that is still loading may be too short to scroll, and its offset stays 0. The block
    // is then repeated, scrolling up to 120 pixels further each time, until the page has moved.
    await expect(async () => {
      await scroller(page).evaluate((main) => main.scrollBy(0, 120));
      expect(await offset(page)).toBeGreaterThan(0);
    }).toPass();
    // Hovering scrolls the link into view before the offset is read. Otherwise the click could do
    // so afterwards, and the noted offset would be too old to compare with.
    await link.hover();
    left.push(await offset(page));
    await link.click();
    await isAt(page, to);
  };
  await on(button(page, '冬日暖锅'), MALL);
  await expect(top(page).getByRole('heading', { name: '冬日暖锅' })).toBeVisible();
  await on(top(page).locator('article.topic .title').last(), 'pages/topic/topic');
  await on(top(page).locator('article.goods .open').first(), /^pages\/goods\//);
  // The page left last comes back first. With offsets 120, 480 and 300 noted, the steps back
  // expect 300, 480 and 120. Polling leaves the page time to restore its position.
  for (const at of left.reverse()) {
    await page.goBack();
    await expect.poll(() => offset(page)).toBe(at);
  }
  await expect(button(page, '今日特惠')).toBeVisible();

  // A tap on the tab of the page already shown scrolls it to its start.
  await tap(page, '商城');
  await expect.poll(() => offset(page)).toBe(0);

  await button(page, '今日特惠').click();
  await top(page).getByRole('navigation').getByRole('button', { name: '整点秒杀' }).click();
  await isAt(page, 'plugins/miaosha/advance/advance');
});

test('two pages of the mall can lie over each other, and stay separate after a reload', async ({ page }) => {
  // The click waits for the dialog, so it has to be called exactly where one comes up: after the
  // second page opens, and again after the reload.
  const close = () => page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await openAs(page, people.resident, MALL);
  await button(page, /冬日暖锅/).click();
  await expect(top(page).getByRole('heading', { name: '冬日暖锅' })).toBeVisible();
  // The route is the same as that of the page below, and only `page_id` differs. A mix-up of the
  // two would show in the headings and tabs checked later.
  await open(page, `${MALL}?page_id=${SEASON}`);
  await close();
  await top(page).getByRole('tab', { name: '今日特惠' }).click();
  await expect(top(page).getByRole('timer').first()).toBeVisible();
  await page.reload();
  await close();
  await expect(top(page).getByRole('tab', { name: '年货专场' })).toBeVisible();
  await button(page, '返回').click();
  await expect(top(page).getByRole('heading', { name: '冬日暖锅' })).toBeVisible();
  // The `$` makes the id the end of the address, so that 30 wouldn't pass for 3.
  await expect(page).toHaveURL(new RegExp(`page_id=${HOTPOT}$`));
  await button(page, '返回').click();
  await expect(button(page, '邻里商城')).toBeVisible();
});

test('a poster’s code opens its goods for a new user, and "back" leads to the home page', async ({
  page,
  browser,
}) => {
  const { uuid } = await openAs(page, people.resident);
  const { info } = await mallAs(page, uuid)('goods/poster', { goods_id: 2 });
  // Takes the word characters after `scene=`, so the match ends at an `&` or `%`. Without a match
  // the destructuring throws, and the test stops here.
  const [, scene] = /scene=(\w+)/.exec(info.qrcode_url)!;

  const fresh = await (await browser.newContext()).newPage();
  await fresh.goto(`/#/${MALL}?scene=${scene}`);
  await isAt(fresh, 'pages/goods/goods');
  await expect(fresh).toHaveURL(/goods\?id=2$/);
  // The link led straight to the goods, yet the home page must lie below them. The reload then
  // shows that the code doesn't open the goods a second time.
  await fresh.goBack();
  await isAt(fresh, MALL);
  await fresh.reload();
  await expect(button(fresh, '邻里商城')).toBeVisible();
  await isAt(fresh, MALL);
});

test('links shared by friends open, and the mall is told who has shared them', async ({ page }) => {
  // `said` is spread last, so a path in it would replace the default. The JSON has to be encoded,
  // since its quotes and braces would break the query.
  const share = (said: object) =>
    `${MALL}?scene=share&params=${encodeURIComponent(JSON.stringify({ path: `/${MALL}`, ...said }))}`;
  await open(page, share({ page_id: HOTPOT, user_id: 12 }));
  await expect(top(page).getByRole('heading', { name: '冬日暖锅' })).toBeVisible();
  // Starts to wait before the reload, as the request could otherwise be over already. The sharer's
  // id 12 must therefore outlast a page load.
  const renewed = page.waitForRequest(/tplIndex/);
  await page.reload();
  expect((await renewed).headers()['x-user-id']).toBe('12');
});

test('invalid links open the home page', async ({ page }) => {
  // Broken JSON, a list instead of an object, foreign addresses, a script, an unknown route, a
  // negative id, and objects in place of plain values.
  const said = [
    '{"path":',
    '[]',
    '{"path":"https://elsewhere.example/pages/a"}',
    '{"path":"//elsewhere.example/pages/a"}',
    '{"path":"javascript:alert(1)"}',
    '{"path":"/pages/none/none","id":1}',
    '{"path":"/pages/mall-index/mall-index","page_id":"-1"}',
    '{"path":{"a":1},"user_id":{"b":2}}',
  ];
  // `1e3` would pass as the number 1000 if converted loosely, but it isn't written as a plain id.
  const links = said.map((params) => `scene=share&params=${encodeURIComponent(params)}&user_id=1e3`);
  for (const query of [...links, 'scene=nothing', 'scene=share', 'page_id=abc', 'page_id=0&user_id=-5']) {
    // The links differ only after the `#`, which wouldn't load the app anew. The blank page in
    // between makes each one a first visit.
    await page.goto('about:blank');
    await open(page, `${MALL}?${query}`);
    await expect(button(page, '邻里商城'), query).toBeVisible();
    // Links with a scene must also lose their query. For a bad `page_id` alone, just the content
    // is checked. The second argument names the link in a failure.
    if (query.includes('scene')) await expect(page, query).toHaveURL(/mall-index$/);
    await isAt(page, MALL);
  }
  // One look after the loop is enough to cover the links together, since local storage is kept
  // between the loads.
  expect(await page.evaluate(() => localStorage.getItem('tempParentId'))).toBeNull();
});

test('the stored home page is shown at once: for ten minutes without a request, and then without a network', async ({
  page,
}) => {
  let asked = 0;
  // `asked++` yields the count before the increase: 0 lets the first request through, and later
  // ones are cut off. It has to be in place before the page opens, or the first request would be
  // missed.
  await page.route(/tplIndex/, (request) => (asked++ ? request.abort() : request.fallback()));
  await openAs(page, people.resident, MALL);
  // Waits until the first answer is on the page, as a reload before that would find nothing
  // stored.
  await expect(button(page, /冬日暖锅/)).toBeVisible();
  await page.reload();
  await expect(button(page, /冬日暖锅/)).toBeVisible();
  expect(asked).toBe(1);
  // Moves the page's clock 11 minutes ahead, one more than the stored page may be shown without a
  // request.
  await page.clock.install({ time: Date.now() + 11 * 60_000 });
  // The page before the reload may have sent a request as well.
  asked = 1;
  await page.reload();
  await expect(page.getByText('网络错误')).toBeVisible();
  await expect(button(page, /冬日暖锅/)).toBeVisible();
  expect(asked).toBe(2);
});

test("after a logout the next user doesn't see the last one's prices", async ({ page }) => {
  await openAs(page, people.recycler, MALL);
  const own = top(page).getByText('会员价');
  // Proves that this user does get member prices. Without it, their absence at the end would say
  // nothing.
  await expect(own.first()).toBeAttached();
  // Changing the hash keeps the app running, so that prices held in memory would survive until the
  // logout too.
  await page.evaluate(() => (location.hash = '/pages/setting/index/index'));
  await button(page, '退出登录').click();
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await toast(page, '退出登录');
  // A removed entry counts as empty text and passes as well.
  expect(await page.evaluate(() => localStorage.getItem('INDEX_MALL') ?? '')).not.toContain('"is_level":1');
  await open(page, MALL);
  // Has to come before the count, which would also be 0 on a page that hasn't loaded.
  await expect(button(page, /冬日暖锅/)).toBeVisible();
  await expect(top(page).getByText('会员价')).toHaveCount(0);
});

test('a coupon on the home page is taken once, and a visitor gets the login prompt', async ({
  page,
  browser,
}) => {
  const visitor = await (await browser.newContext()).newPage();
  await open(visitor, MALL);
  await button(visitor, /满99元可用/).click();
  await expect(visitor.getByRole('button', { name: '去登录' })).toBeVisible();

  // A newly registered user can't have taken the coupon in an earlier run.
  await openAs(page, await register(page), MALL);
  const coupon = button(page, /满99元可用/);
  await coupon.click();
  await toast(page, '领取成功');
  await expect(coupon).toBeDisabled();
  await page.reload();
  await expect(coupon).toBeDisabled();
});

test('an operator’s page shows prices beside categories, and sales, and opens the picker in place', async ({
  page,
}) => {
  const goods = (id: number, more = {}) => ({ id, name: `${id}号商品`, cover_pic: '', price: 1288, ...more });
  const look = { listStyle: -1, showBuyBtn: 1, c_border_top: 16, buyBtn: 'text', buyBtnText: '立即购买' };
  const list = [goods(1, { sign: 'mch', is_level: 1, level_price: 25.9 })];
  const data = [
    { id: 'goods', data: { ...look, showCat: true, catList: [{ menuName: '水果', goodsList: list }], list } },
    { id: 'bargain', data: { listStyle: 2, list: [goods(2, { sign: 'bargain' })] } },
  ];
  // Replaces the mall's answer, so the layout depends on the data above alone.
  await page.route(/tplIndex/, (route) => {
    const home_pages = { id: 9, title: '专场', navs: [{ template: { data } }] };
    return route.fulfill({ json: { code: 0, data: { type: 'diy', time: '', home_pages } } });
  });
  await openAs(page, people.resident, `${MALL}?page_id=9`);
  const [beside, sale] = [top(page).getByRole('article').first(), top(page).getByRole('article').last()];
  await expect(beside).toContainText('会员价 ¥25.90');
  const price = beside.locator('.price b');
  // The figures may not be wider than the space for the price. One pixel is allowed for fractions
  // in the measured widths.
  const [figures, room] = await Promise.all([price.boundingBox(), beside.locator('.price').boundingBox()]);
  expect(figures!.width).toBeLessThanOrEqual(room!.width + 1);
  await expect(sale).toContainText('砍价');
  await beside.getByRole('button', { name: '立即购买' }).click();
  await expect(page.getByRole('dialog', { name: '选择规格' })).toBeVisible();
});
