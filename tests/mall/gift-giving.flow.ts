/*
 * Drives the giver's side of a gift: goods go into a draft on the packing page, an order is
 * submitted, and the payment panel decides what becomes of both. Leaving the panel unpaid keeps
 * the draft, while a payment that the page learns of, even late, leads to the share page and an
 * empty draft. The tests share a helper that fills the draft, which has to start on the packing
 * page and ends there. Payments are made in the panel or outside the page, and some calls are
 * delayed or aborted to reach the awkward moments.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  agree,
  choosePayment,
  isAt,
  lostPayment,
  mallAs,
  onlyFirst,
  open,
  openAnew,
  openAs,
  paidElsewhere,
  payBy,
  payOutside,
  register,
  toast,
  top,
} from '../app';
import { appName } from '@/resources/base/operator';

/** Simulates a microphone that hears beeps. */
const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
// The arguments replace the recording device and answer its permission prompt, so that a run
// without a microphone can record. If CHROMIUM is unset, the path is undefined and Playwright
// starts its own browser.
test.use({ launchOptions: { executablePath: process.env.CHROMIUM, args } });

const PACKING = 'plugins/gift/index/index';
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
const panel = (page: Page) => page.getByRole('dialog', { name: '支付方式' });

async function newUser(browser: Browser) {
  const permissions = ['clipboard-read', 'clipboard-write', 'microphone'];
  return (await browser.newContext({ permissions })).newPage();
}

/** Searches goods, and puts them into the gift. */
async function addToGift(page: Page, name: string, ...options: string[]) {
  await button(page, '选礼物').click();
  await button(page, '搜索礼物').click();
  await top(page).getByRole('searchbox').fill(name);
  await page.keyboard.press('Enter');
  await button(page, name).click();
  const film = button(page, '查看商品');
  // The button for adding may stand behind another one that has to be tapped first. The wait
  // accepts either, because isVisible answers at once and would say no on a page that is still
  // loading.
  await expect(film.or(button(page, '加入礼包'))).toBeVisible();
  if (await film.isVisible()) await film.click();
  await button(page, '加入礼包').click();
  const picker = page.getByRole('dialog', { name: '选择规格' });
  for (const option of options) await picker.getByRole('button', { name: option }).click();
  await picker.getByRole('button', { name: '加入礼包' }).click();
  await isAt(page, PACKING);
}

test('a gift is packed with a voice message, kept while it is unpaid, and taken by a new user', async ({
  browser,
}) => {
  const [giver, friend] = [await newUser(browser), await newUser(browser)];
  await openAs(giver, await register(giver), PACKING);
  await expect(button(giver, '打包礼物')).toBeDisabled();
  await addToGift(giver, '现摘蜜橘');
  await addToGift(giver, '羊毛围巾手套礼盒', '石榴红', '单条围巾');
  await expect(top(giver)).toContainText('共2件');
  await top(giver).getByRole('textbox').last().fill('八年的好邻居，A&B #1 100%');

  await button(giver, '录语音').click();
  // Waiting for 2″ on the counter sets the length of the recording. It may tick once more before
  // the tap, so the player is allowed to show 2″ or 3″.
  await expect(button(giver, '停止录音')).toContainText('2″');
  await button(giver, '停止录音').click();
  await expect(button(giver, '播放语音祝福')).toContainText(/[23]″/);

  // Stops at the open payment panel, and leaves it to the caller to close it, go elsewhere or pay.
  // The sum is the same in all three calls, because the draft outlives the unpaid orders.
  const order = async () => {
    await button(giver, '打包礼物').click();
    await button(giver, '提交订单').click();
    await expect(panel(giver)).toContainText('118.90');
  };
  await order();
  await panel(giver).getByRole('button', { name: '关闭' }).click();
  await isAt(giver, PACKING);
  // The pattern ends with the route, so a query left behind in the address would fail it.
  await expect(giver).toHaveURL(new RegExp(`${PACKING}$`));
  await open(giver, 'pages/order/index/index?status=1');
  await expect(top(giver)).toContainText('暂无相关订单');
  await open(giver, PACKING);
  await expect(top(giver)).toContainText('共2件');
  await expect(top(giver).getByRole('textbox').last()).toHaveValue('八年的好邻居，A&B #1 100%');
  await expect(button(giver, '播放语音祝福')).toBeVisible();

  // A user who has gone on isn't brought back when the order has been cancelled.
  await onlyFirst(giver, /gift(%2F|\/)cancel/, (route) => setTimeout(() => void route.continue(), 1000));
  await order();
  // Listening starts before the tap, as an answer that came earlier would be missed. The pause
  // after it gives a wrong jump back time to happen before the page is checked again.
  const cancelled = giver.waitForResponse(/gift(%2F|\/)cancel/);
  await panel(giver).getByRole('button', { name: '去充值' }).click();
  await isAt(giver, 'pages/balance/recharge');
  await cancelled;
  await giver.waitForTimeout(500);
  await isAt(giver, 'pages/balance/recharge');
  await giver.goBack();
  await isAt(giver, PACKING);
  await expect(giver).toHaveURL(new RegExp(`${PACKING}$`));

  await order();
  await payBy(giver, '支付宝');
  await isAt(giver, 'plugins/gift/share/share');
  await button(giver, '送给朋友').click();
  await giver.getByRole('button', { name: '复制链接' }).click();
  await toast(giver, '链接已复制');
  const link = await giver.evaluate(() => navigator.clipboard.readText());
  await giver.goBack();
  await button(giver, '再送一份').click();
  await expect(top(giver)).toContainText('还没有礼物');

  // All phones can play MP3, whatever format they record.
  const voice = friend.waitForRequest(/uploads.*\.mp3$/);
  await friend.goto(link);
  await voice;
  const gift = friend.getByRole('dialog', { name: '收到的礼物' });
  await expect(gift).toContainText('八年的好邻居，A&B #1 100%');
  await gift.getByRole('button', { name: '播放语音祝福' }).click();
  await expect(gift.getByRole('button', { name: '停止播放' })).toBeVisible();
  await gift.getByRole('button', { name: '收下礼物' }).click();
  await friend.getByRole('button', { name: '去登录' }).click();
  const login = friend.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(login);
  await login.getByRole('button', { name: '本机号码一键登录' }).click();
  await isAt(friend, 'plugins/gift/receive/receive');
  // Opened again, the link shows the user their gift, and the giver its state.
  await friend.goto(link);
  await isAt(friend, 'plugins/gift/receive/receive');
  await giver.goto(link);
  await isAt(giver, 'plugins/gift/detail/detail');
});

test('a gift is sent even if the phone isn’t told of its payment, and is no longer in the draft', async ({
  page,
}) => {
  const { uuid } = await openAs(page, await register(page), PACKING);
  await addToGift(page, '现摘蜜橘');
  await button(page, '打包礼物').click();
  // An answer counts once it carries an id, so a response from the same address without one is
  // passed over. The payment outside the page needs that id.
  const submitted = page.waitForResponse(async (response) => {
    const isAnswer = response.url().includes('gift/pay_data');
    return isAnswer && Boolean((await response.json()).data?.id);
  });
  await button(page, '提交订单').click();
  const { id } = (await (await submitted).json()).data;
  await payOutside(page, mallAs(page, uuid), id);

  // The page hasn't been told of the payment. Closing the panel, which kept the gift unsent in the
  // test above, now has to discover that the order is paid and go on to sharing.
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await isAt(page, 'plugins/gift/share/share');
  await button(page, '再送一份').click();
  await expect(top(page)).toContainText('还没有礼物');

  // The draft is also deleted if the page was closed meanwhile.
  await addToGift(page, '现摘蜜橘');
  await button(page, '打包礼物').click();
  await button(page, '提交订单').click();
  await choosePayment(page, '支付宝');
  const paid = paidElsewhere(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  await paid;
  const back = await openAnew(page, 'pages/index/index');
  await lostPayment(back).getByRole('button', { name: '查看' }).click();
  await isAt(back, 'plugins/gift/share/share');
  await button(back, '再送一份').click();
  await expect(top(back)).toContainText('还没有礼物');
});

test('if the network fails right after a payment, the gift is sent, and the next payment asks first', async ({
  page,
}) => {
  await openAs(page, await register(page), PACKING);
  const cancelled: string[] = [];
  // Each request to cancel leaves one entry, so the empty array checked below shows that an
  // unknown result didn't cancel the order.
  page.on('request', (request) => void (/gift(%2F|\/)cancel/.test(request.url()) && cancelled.push('')));
  await addToGift(page, '现摘蜜橘');
  await button(page, '打包礼物').click();
  await button(page, '提交订单').click();
  await choosePayment(page, '支付宝');
  // What fails is the question about the payment's state. The payment itself goes through, which
  // is why the order list can offer the gift.
  await page.route(/payment(%2F|\/)state/, (route) => route.abort());
  await page.getByRole('button', { name: '确认付款' }).click();
  await toast(page, '支付结果确认中，请稍后查看订单');
  await isAt(page, 'pages/order/index/index');
  await expect(button(page, '查看礼物')).toBeVisible();
  expect(cancelled).toEqual([]);

  await page.unroute(/payment(%2F|\/)state/);
  await open(page, PACKING);
  // The goods are packed again without being added, so the draft has to outlive a payment whose
  // result was unknown.
  await button(page, '打包礼物').click();
  await button(page, '提交订单').click();
  await expect(lostPayment(page)).toContainText('已到账。仍要付款吗？');
  await page.getByRole('button', { name: '再想想' }).click();
  await toast(page, '支付取消');
});

test('goods that were added to a gift in one window stay there when another window adds some', async ({
  page,
  context,
}) => {
  await openAs(page, await register(page), PACKING);
  await addToGift(page, '现摘蜜橘');
  const other = await context.newPage();
  await open(other, PACKING);
  await addToGift(other, '羊毛围巾手套礼盒', '石榴红', '单条围巾');
  // This window was opened before the scarf came in. One more piece has to give 1 + 1 + 1 = 3 in
  // both windows, whereas saving a stale copy of the draft from here would lose the scarf.
  await button(page, /^增加现摘蜜橘/).click();
  for (const window of [page, other]) await expect(top(window)).toContainText('共3件');
});
