/*
 * Plays one bargain through on three phones: the buyer makes the first cut and copies a link, a
 * new user registers from that link, and a registered user opens it directly. Each cut is read
 * from the success dialog into one list of cents, which gives the price expected at the purchase.
 * The order of steps matters: both helpers need the copied link, and the last visit needs the
 * finished order.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  agree,
  copied,
  isAt,
  newPhone,
  openAs,
  PASSWORD,
  payBy,
  register,
  smsCode,
  tap,
  toast,
  toLogin,
  top,
} from '../app';

const fill = (page: Page, field: string, text: string) => top(page).getByPlaceholder(field).fill(text);
const successDialog = (page: Page) => page.getByRole('dialog', { name: '砍价成功' });
/**
 * Each phone gets a context of its own, with separate storage, so that its user isn't logged in as
 * the buyer.
 */
const phoneOf = async (browser: Browser) => (await browser.newContext()).newPage();

/** The amount that a neighbour has just cut off the price, in cents. */
async function readCut(page: Page, whose: string) {
  await expect(successDialog(page)).toContainText(whose);
  // Rounding is needed as 19.99 * 100 gives 1998.9999999999998 in floating point.
  return Math.round(parseFloat(await successDialog(page).locator('b').innerText()) * 100);
}

test('one shares a bargain, one registers for it, one lands on the floor: all cuts come off what is paid', async ({
  page,
  browser,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const phone = await register(page);
  await openAs(page, phone, 'plugins/bargain/index/index');
  await top(page)
    .getByRole('article')
    .filter({ hasText: '触屏针织手套' })
    .getByRole('button')
    .first()
    .click();
  await tap(page, '发起砍价');
  const cuts = [await readCut(page, '帮自己砍掉了')];
  // In some apps' browsers sharing fails as if the user had closed the sheet, and in others it never ends.
  await page.evaluate(() => {
    const words = 'Internal error: could not connect to Web Share interface.';
    navigator.share = () => Promise.reject(new DOMException(words, 'AbortError'));
  });
  await successDialog(page).getByRole('button', { name: '找人砍价' }).click();
  await toast(page, '链接已复制');
  const link = await page.evaluate(() => navigator.clipboard.readText());
  await page.evaluate(async () => {
    // Without emptying the clipboard, the link from the first share would still be there and
    // satisfy the check below.
    await navigator.clipboard.writeText('');
    navigator.share = () => new Promise(() => {});
  });
  await tap(page, '找人砍价');
  // The second tap comes while the share of the first is still pending.
  await tap(page, '找人砍价');
  await copied(page, link);
  // Friends help while the buyer is on another page.
  await tap(page, '活动规则');
  await expect(top(page)).toContainText('每位邻居只能帮忙砍一刀');

  const second = await phoneOf(browser);
  await second.goto(link);
  await expect(top(second)).toContainText('我发现一件好货');
  await toLogin(second);
  await tap(second, '新用户注册');
  await isAt(second, 'pages/owner/register/register');
  const newcomer = newPhone();
  await fill(second, '请输入手机号', newcomer);
  await tap(second, '发送验证码');
  await expect(top(second).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await fill(second, '请输入验证码', await smsCode(second, newcomer));
  await fill(second, '请输入密码', PASSWORD);
  await fill(second, '确认新密码', PASSWORD);
  await agree(top(second));
  await tap(second, '完成');
  cuts.push(await readCut(second, `帮居民${phone.slice(-4)}砍了`));
  await second.reload();
  // The same user opens the bargain again and is refused, so this visit adds nothing to `cuts`.
  await toast(second, '用户已参与本次砍价');

  const third = await phoneOf(browser);
  await openAs(third, await register(third));
  await third.goto(link);
  cuts.push(await readCut(third, '砍了'));
  await successDialog(third).getByRole('button', { name: '我也要砍价' }).click();
  await expect(top(third).getByRole('button', { name: '发起砍价' })).toBeVisible();

  await page.goBack();
  await expect(top(page)).toContainText('已完成');
  await expect(top(page).getByRole('listitem')).toHaveCount(3);
  await tap(page, '优惠购买');
  // The three cuts have to add up to 2000 cents: 1200, 500 and 300, for example, leave 990, which
  // is 9.9. Summing whole cents keeps the result exact enough for `toBe`.
  const paid = (2990 - cuts.reduce((sum, cut) => sum + cut)) / 100;
  expect(paid).toBe(9.9);
  await tap(page, '到店自提');
  await expect(top(page).locator('footer .sum')).toContainText('9.90');
  await fill(page, '请输入姓名', '周小满');
  await fill(page, '提货时核对', '13900001357');
  // Some servers don't preselect a store.
  await top(page).getByRole('button', { name: '自提门店' }).click();
  await top(page).locator('button.store').first().click();
  await tap(page, '提交订单');
  await expect(page.getByRole('dialog', { name: '支付方式' })).toContainText('9.90');
  await payBy(page, '支付宝');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();

  await third.goto(link);
  // The link still works after the order, but offers the goods instead of another cut.
  await expect(top(third).getByRole('button', { name: '查看商品' })).toBeVisible();
  await expect(top(third)).toContainText('已下单');
});
