/*
 * Follows a gift after it has been sent, from a draw or a direct link to the delivery, the pickup
 * or the refusal. Users are registered on one page and can act by requests, so the giver's part is
 * set up without a window, and contexts are opened for the people whose screens are checked. The
 * gift's number ties both ways together: the sending helper answers it, and later requests and
 * page addresses carry it. Answers are replaced where a lost response or a refusal has to be
 * staged.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  isAt,
  logIn,
  loginByPassword,
  mallAs,
  onlyFirst,
  open,
  openAs,
  payBy,
  register,
  toast,
  top,
} from '../app';

const ORDERS = 'plugins/gift/order/order';
const SEED = { id: 12, goods_attr_id: 41 };

const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
const card = (page: Page, text: string) => top(page).locator('article.card').filter({ hasText: text });

/** Registers a user who takes part by requests. */
async function newUser(page: Page) {
  // Each call uses the same page for another user, so calls have to run one after the other.
  // Earlier users go on acting through the uuid bound to their own mall.
  const phone = await register(page);
  const { uuid } = await logIn(page, phone);
  return { phone, mall: mallAs(page, uuid) };
}
type Someone = Awaited<ReturnType<typeof newUser>>;

/** Sends one piece as a gift, and answers the gift. */
async function sendGift({ mall }: Someone, choice: object) {
  await mall('workshop/payment', { road: 'balance' });
  const goods_list = [{ ...SEED, attrs: [], num: 1, cat_id: 0 }];
  // The choice is spread last, so it says how the gift is opened and can override the defaults
  // before it.
  const entry = { mch_id: 0, goods_list, open_type: 0, bless_word: '甜一甜', bless_music: '', ...choice };
  const form_data = JSON.stringify({ address_id: 0, list: [entry] });
  // The steps hang on each other: the submitted order answers what pay_data needs, pay_data
  // answers the order's id and the gift's number, and the balance then pays for that id.
  const { id, gift_id } = await mall('gift/pay_data', await mall('gift/order_submit', { form_data }));
  await mall('payment/pay_buy_balance', { id, pay_password: '', is_need_pay_password: 0 });
  return gift_id as number;
}

async function pageOf(browser: Browser, { phone }: Someone, route: string) {
  const permissions = ['clipboard-read', 'clipboard-write', 'geolocation'];
  // A context of its own gives each user separate cookies and storage, so several can be logged in
  // at once.
  const page = await (await browser.newContext({ permissions })).newPage();
  await openAs(page, phone, route);
  return page;
}

test('a draw is followed live, and its prize is passed on and picked up at a store', async ({
  browser,
  page,
}) => {
  const [giver, ann, ben, cat] = [
    await newUser(page),
    await newUser(page),
    await newUser(page),
    await newUser(page),
  ];
  const gift_id = await sendGift(giver, { type: 'num_open', open_num: 3 });
  await ann.mall('gift/join', { gift_id });
  // Cat opens the page with one of three places taken, joins as the second, and is still waiting
  // when Ben joins as the third. The result has to reach the open page, which isn't reloaded.
  const watching = await pageOf(browser, cat, `plugins/gift/index/index?gift_id=${gift_id}`);
  await watching.getByRole('button', { name: '参与抽奖' }).click();
  await expect(top(watching)).toContainText('参与成功，等待开奖');
  await expect(top(watching)).toContainText('满3人开奖');
  await ben.mall('gift/join', { gift_id });
  await expect(top(watching)).toContainText(/恭喜你，中奖了|很遗憾，你未中奖/);

  const people = [ann, ben, cat];
  // One piece was given, so one of the three lists has a length of 1. If Ben won, the array is 0,
  // 1, 0: the index of 1 opens the orders as Ben, and the first 0 makes Ann the one who gets the
  // gift passed on.
  const won = await Promise.all(
    people.map(async ({ mall }) => (await mall('gift/my_win', { page: 1 })).list.length),
  );
  const winner = await pageOf(browser, people[won.indexOf(1)]!, ORDERS);
  await top(winner).getByRole('tab', { name: '我中奖的' }).click();
  await button(winner, '转赠礼物').click();
  await winner.getByRole('button', { name: '复制链接' }).click();
  await toast(winner, '链接已复制');
  const link = await winner.evaluate(() => navigator.clipboard.readText());

  const next = await pageOf(browser, people[won.indexOf(0)]!, 'pages/mall-index/mall-index');
  // Some chats pass the link on with further text.
  await next.goto(`${link}，快来看看`);
  await next.getByRole('button', { name: '收下礼物' }).click();
  await isAt(next, 'plugins/gift/receive/receive');
  await expect(top(next).getByRole('heading', { level: 2 })).toContainText('蜜橘');
  await button(next, '查看我的礼物').click();
  await button(next, '填写地址').click();
  // Screen readers start at the top of the page, although its layout changes when the gift has loaded.
  await expect(button(next, '到店自提')).toBeVisible();
  await expect(top(next).getByRole('heading', { name: '领取礼物' })).toBeFocused();
  await button(next, '到店自提').click();
  await expect(top(next).locator('footer')).toContainText('免运费');
  await expect(top(next)).not.toContainText('¥');
  await top(next).getByLabel('提货人').fill('周小满');
  await top(next).getByLabel('联系电话').fill('13900001357');
  await button(next, '自提门店').click();
  const store = top(next).locator('.store').last();
  // The name is read from the list before the tap, and the form and the gift's page are then held
  // to it, whichever store stands last.
  const name = await store.locator('b').innerText();
  await store.click();
  await expect(button(next, '自提门店')).toContainText(name);
  await button(next, '提交订单').click();
  await isAt(next, 'plugins/gift/detail/detail');
  await expect(top(next)).toContainText('待自提');
  await expect(top(next)).toContainText(name);
  await button(next, '核销码').click();
  await expect(next.getByRole('dialog', { name: '核销码' })).toBeVisible();

  // The user who has passed the gift on has no more actions for it.
  await open(winner, `${ORDERS}?status=2`);
  await expect(card(winner, '已转赠')).toBeVisible();
  await expect(button(winner, '填写地址')).toHaveCount(0);
});

test('a user whose gift was taken without an answer finds it again, also if the mall only says that it is taken', async ({
  browser,
  page,
}) => {
  const [giver, friend] = [await newUser(page), await newUser(page)];
  const gift_id = await sendGift(giver, { type: 'direct_open' });
  const theirs = await pageOf(browser, friend, 'pages/mall-index/mall-index');
  await theirs.route(/gift(%2F|\/)gift&/, async (route) => {
    const body = await (await route.fetch()).json();
    // The mall's own answer is passed on without these three fields, so the page can't learn from
    // them that the gift has been taken. Deleted keys are left out of the JSON altogether, as from
    // a mall that doesn't send them.
    for (const unsaid of ['is_join', 'is_mine', 'is_over']) delete body.data[unsaid];
    await route.fulfill({ json: body });
  });
  await onlyFirst(theirs, /gift(%2F|\/)join/, async (route) => {
    // The first request to join does reach the mall, but the page gets a gateway error with an
    // HTML body instead of the answer. The gift is taken while the page doesn't know it, and the
    // page has to find that out.
    await route.fetch();
    await route.fulfill({ status: 504, body: '<h1>Gateway Time-out</h1>' });
  });
  await open(theirs, `plugins/gift/index/index?gift_id=${gift_id}`);
  await theirs.getByRole('button', { name: '收下礼物' }).click();
  await isAt(theirs, 'plugins/gift/receive/receive');
  await expect(top(theirs)).toContainText('礼物领取成功');

  // The browser in a chat app has forgotten the login.
  const later = await (await browser.newContext()).newPage();
  await open(later, `plugins/gift/index/index?gift_id=${gift_id}`);
  // Without a login the page can't tell whose gift it is, so it shows the gift as gone and offers
  // the login to a user who claims it.
  await expect(later.getByRole('button', { name: '礼物已被抢光' })).toBeVisible();
  await later.getByRole('button', { name: '是我的，登录' }).click();
  await later.getByRole('button', { name: '账号登录/注册' }).click();
  await loginByPassword(later, friend.phone);
  await expect(top(later)).toContainText('礼物领取成功');
});

test('delivery that costs something is paid by the receiver, now or later', async ({ browser, page }) => {
  const [giver, friend] = [await newUser(page), await newUser(page)];
  const gift_id = await sendGift(giver, { type: 'direct_open' });
  await friend.mall('gift/join', { gift_id });
  const theirs = await pageOf(browser, friend, `${ORDERS}?status=2`);
  await button(theirs, '填写地址').click();
  await button(theirs, '添加收货地址').click();
  await button(theirs, '手动添加').click();
  await top(theirs).getByLabel('收货人').fill('周小满');
  await top(theirs).getByLabel('联系电话').fill('13900001357');
  await button(theirs, '所在地区').click();
  await theirs.getByRole('dialog', { name: '所在地区' }).getByRole('button', { name: '确定' }).click();
  await top(theirs).getByLabel('街道、小区、楼栋和门牌号').fill('和平路36号');
  await button(theirs, '保存地址').click();
  await expect(top(theirs).locator('footer')).toContainText('运费 ¥8.00');
  // A refusal shows its reason, and changes nothing.
  const json = { code: 1, msg: '骑手休息了' };
  await onlyFirst(theirs, /gift(%2F|\/)preview/, (route) => route.fulfill({ json }));
  // The tap asks for a new preview. Its refusal has to leave the earlier choice pressed, and the
  // 8.00 yuan for it due in the panel below.
  await button(theirs, '同城配送').click();
  await toast(theirs, '骑手休息了');
  await expect(button(theirs, '快递')).toHaveAttribute('aria-pressed', 'true');
  await button(theirs, '提交订单').click();
  const panel = theirs.getByRole('dialog', { name: '支付方式' });
  await expect(panel).toContainText('8.00');
  await panel.getByRole('button', { name: '关闭' }).click();

  // The list is open once, at the same place in the history.
  await isAt(theirs, ORDERS);
  expect(await theirs.evaluate(() => history.state.depth)).toBe(0);
  await button(theirs, '去支付').click();
  await button(theirs, '付款').click();
  await payBy(theirs, '支付宝');
  await button(theirs, '查看订单').click();
  await isAt(theirs, ORDERS);
  await expect(button(theirs, '确认收货')).toBeVisible();
  await card(theirs, '待收货').getByText('蜜橘').click();
  await expect(top(theirs)).toContainText('和平路36号');
  await expect(button(theirs, '物流')).toBeVisible();
  await button(theirs, '确认收货').click();
  await theirs.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  await expect(top(theirs).getByRole('heading', { name: '已完成' })).toBeVisible();

  const giving = await pageOf(browser, giver, `plugins/gift/detail/detail?gift_id=${gift_id}&status=0`);
  await expect(top(giving)).toContainText('已收到');
  // The giver learns that the gift has arrived, but sees neither the street nor the phone number
  // of the receiver.
  await expect(top(giving)).not.toContainText(/和平路|13900001357/);
});

test("a declined gift also disappears from the page's address", async ({ browser, page }) => {
  const [giver, friend] = [await newUser(page), await newUser(page)];
  const gift_id = await sendGift(giver, { type: 'direct_open' });
  const link = `plugins/gift/index/index?gift_id=${gift_id}`;
  const theirs = await pageOf(browser, friend, 'pages/mall-index/mall-index');
  // Both ways out have to end alike, so the gift is declined once with the dialog's button and
  // once with the browser's way back.
  for (const way of ['关闭', 'back']) {
    // Setting the hash navigates within the running app, and adds the history entry that going
    // back needs.
    await theirs.evaluate((link) => (location.hash = `/${link}`), link);
    const gift = theirs.getByRole('dialog', { name: '收到的礼物' });
    await expect(gift).toContainText('甜一甜');
    await (way === 'back' ? theirs.goBack() : gift.getByRole('button', { name: way }).click());
    await expect(gift).toBeHidden();
    // With the number gone from the end of the address, a reload has nothing left to open the
    // declined gift by.
    await expect(theirs).toHaveURL(/gift\/index\/index$/);
    await button(theirs, '返回').click();
    await isAt(theirs, 'pages/mall-index/mall-index');
  }
});
