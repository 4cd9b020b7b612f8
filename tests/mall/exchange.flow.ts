/*
 * Takes a gift card from its purchase to its last reward, then tries code entry with an existing
 * account. The buyer and the friend live in separate browser contexts, so a login in one never
 * reaches the other; what passes between them is the link on the buyer's clipboard. The buyer also
 * saves the poster's bytes and feeds them to the scanner as an image file. The friend stays a
 * visitor until redeeming asks for an account. The steps build on each other: the buyer's card
 * counts as used at the end because the friend redeemed it before.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  agree,
  isAt,
  newPhone,
  open,
  openAs,
  PASSWORD,
  payBy,
  people,
  register,
  smsCode,
  toast,
  toLogin,
  top,
} from '../app';

/**
 * A string matches any button whose name contains it, so short words are passed as anchored
 * patterns, such as /^兑换$/.
 */
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
/**
 * A new context has its own cookies and storage. Without the clipboard permissions, reading the
 * copied link back would be refused.
 */
const newBrowser = async (browser: Browser) =>
  (await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'] })).newPage();

/** Registers a user from the login prompt of an action, which then goes on. */
async function registerNow(page: Page) {
  // The same number goes into the form and into the lookup of the code, so it's kept in a
  // variable.
  const phone = newPhone();
  await toLogin(page);
  await button(page, '新用户注册').click();
  await isAt(page, 'pages/owner/register/register');
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await button(page, '发送验证码').click();
  // The countdown shows that the page has reacted to the click; the code is looked up only after
  // that.
  await expect(button(page, /^\d+秒$/)).toBeVisible();
  await top(page)
    .getByPlaceholder('请输入验证码')
    .fill(await smsCode(page, phone));
  for (const field of ['请输入密码', '确认新密码']) await top(page).getByPlaceholder(field).fill(PASSWORD);
  await agree(top(page));
  // Nothing is awaited after this click. The caller's next expectation has to wait for the
  // interrupted action to go on.
  await button(page, /^完成$/).click();
}

test('a gift card is bought and shared, and a visitor redeems it after registering, and claims each reward', async ({
  browser,
}) => {
  const [buyer, friend] = [await newBrowser(browser), await newBrowser(browser)];
  await openAs(buyer, await register(buyer), 'plugins/exchange/list/list');
  await button(buyer, '甜甜下午茶礼品卡').click();
  await expect(button(buyer, '立即购买')).toBeVisible();
  await button(buyer, '立即购买').click();
  await expect(top(buyer)).toContainText('68.00');
  await button(buyer, '提交订单').click();
  await payBy(buyer, '支付宝');
  await button(buyer, '查看订单').click();
  await button(buyer, '查看礼品卡').click();
  // Three groups of four characters, without 0 and 1. A code such as LLSC-8842-6107 wouldn't
  // match, because its last group has both.
  await expect(top(buyer)).toContainText(/[2-9A-Z]{4}(-[2-9A-Z]{4}){2}/);
  await button(buyer, '分享').click();
  await expect(buyer.getByRole('img', { name: /的海报$/ })).toBeVisible();
  await buyer.getByRole('button', { name: '复制链接' }).click();
  await toast(buyer, '链接已复制');
  // The image is fetched while the poster is still on the page; the request shares the cookies of
  // the buyer's context.
  const poster = await buyer.getByRole('img', { name: /的海报$/ }).getAttribute('src');
  const buffer = await (await buyer.request.get(poster!)).body();

  // The poster leads to the card as well.
  await open(buyer, 'plugins/exchange/index/index');
  await button(buyer, '扫一扫').click();
  // The wait starts before the click and isn't awaited yet, as the event could otherwise fire
  // before anyone listens.
  const picker = buyer.waitForEvent('filechooser');
  await button(buyer, '选择二维码图片').click();
  await (await picker).setFiles({ name: 'poster.png', mimeType: 'image/png', buffer });
  await expect(top(buyer)).toContainText('该兑换码包含3种礼品');

  await friend.goto(await buyer.evaluate(() => navigator.clipboard.readText()));
  await isAt(friend, 'plugins/exchange/gift/gift');
  await button(friend, '立即兑换').click();
  await expect(top(friend)).toContainText('该兑换码包含3种礼品，您可以全部兑换');
  await button(friend, '立即兑换').click();
  // The second click on 立即兑换 needs an account. Once registered, the friend isn't asked to click
  // again: the three rewards appear by themselves.
  await registerNow(friend);
  await expect(button(friend, '立即领取')).toHaveCount(3);
  // Three buttons share one name, so each click is limited to the article of its reward. Two of
  // the three are claimed here, which leaves a single 立即领取 for the unscoped click after the loop.
  for (const name of ['街角奶茶', '积分']) {
    const reward = top(friend).getByRole('article').filter({ hasText: name });
    await reward.getByRole('button', { name: '立即领取' }).click();
    await expect(reward.getByRole('button', { name: '已领取' })).toBeDisabled();
  }
  await button(friend, '立即领取').click();
  await isAt(friend, 'pages/goods/goods');
  // The free offer has to survive a reload, so it can't depend on what the previous page held in
  // memory.
  await friend.reload();
  await expect(top(friend)).toContainText(/免费.*×1.*免运费/);
  // These negative checks would also pass on a page that is still empty, so they follow the
  // positive one.
  for (const promise of ['领券', '购买得']) await expect(top(friend)).not.toContainText(promise);
  // Only the recommended goods below the card have prices.
  await expect(top(friend).locator('main .card').first()).not.toContainText('¥');
  await button(friend, '立即领取').click();
  await expect(top(friend)).toContainText('0.00');
  // A user who has gone back can claim the reward later.
  await friend.goBack();
  await button(friend, '立即领取').click();
  await expect(top(friend)).toContainText('0.00');
  await friend.reload();
  await button(friend, '到店自提').click();
  await top(friend).getByPlaceholder('请输入姓名').fill('周小满');
  await top(friend).getByPlaceholder('提货时核对').fill('13900001357');
  await button(friend, '提交订单').click();
  await expect(top(friend).getByText('订单提交成功')).toBeVisible();
  await friend.goBack();
  await isAt(friend, 'pages/goods/goods');
  // Ordering has used up the reward: the same page that offered it twice before now refuses a
  // third claim.
  await expect(button(friend, '已领取')).toBeDisabled();
  await open(friend, 'plugins/exchange/index/index');
  await top(friend).getByText('兑换记录').click();
  await expect(button(friend, '已全部领取')).toBeVisible();

  await open(buyer, 'plugins/exchange/list/list');
  await top(buyer).getByText('我的礼品卡').click();
  await expect(button(buyer, '已使用')).toBeVisible();
});

test('codes can be typed in any notation, or scanned; invalid ones are refused, and redeemed ones are listed', async ({
  page,
}) => {
  await openAs(page, people.resident, 'plugins/exchange/index/index');
  // An empty field keeps the button disabled.
  await expect(button(page, /^兑换$/)).toBeDisabled();
  const field = top(page).getByPlaceholder('请输入兑换码');
  await field.focus();
  await expect(button(page, '使用说明')).toBeHidden();
  // Lower case and a space are accepted as input; the code is refused because it doesn't exist,
  // not for its notation.
  await field.fill('llsc 1234');
  await button(page, /^兑换$/).click();
  const refused = page.getByRole('alert').filter({ hasText: '兑换码不存在' });
  await expect(refused).toBeVisible();
  await page.getByRole('button', { name: '我知道了' }).click();
  // Closing the notice also clears the field, so the next code starts from nothing.
  await expect(field).toHaveValue('');
  await button(page, '使用说明').click();
  await page.getByRole('button', { name: '关闭' }).click();
  // Typed without separators, the code is shown in capitals and groups of four: llsc88426107
  // becomes LLSC-8842-6107. Enter submits it in place of the button.
  await field.fill('llsc88426107');
  await field.press('Enter');
  await expect(top(page)).toContainText('LLSC-8842-6107');
  await expect(button(page, '已领取')).toBeDisabled();
  await page.goBack();
  await top(page).getByText('兑换记录').click();
  // This account isn't registered by the test, so the two records and the unused card below rest
  // on data that it already has.
  await expect(button(page, '2项待领取')).toBeVisible();
  await expect(button(page, '已全部领取')).toBeVisible();
  await open(page, 'plugins/exchange/list/list');
  await top(page).getByText('我的礼品卡').click();
  await expect(button(page, '立即使用')).toBeVisible();
});
