/*
 * Tests the workspace where clerks redeem customers' cards and look up orders. A second browser
 * context plays the customer and supplies a real code, which scan then types in several variants:
 * complete, shortened, expired, during a server error and foreign. After a code was accepted, the
 * test goes back and expects the workspace again, ready for the next one. The other tests search
 * orders and cards, and turn away a user without the right.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, openAs, people, register, tap, toast, top } from '../app';

const WORKSPACE = 'plugins/clerk/index/index';

/** Types the text of a code, as there is no camera. */
async function scan(page: Page, text: string) {
  await top(page).getByRole('button', { name: '扫码核销' }).click();
  await top(page).getByPlaceholder('或输入二维码的内容').fill(text);
  await tap(page, '确定');
}

test("a clerk scans customers' codes, and returns to the scanner each time", async ({ page, browser }) => {
  // A context has its own storage, so the customer and the clerk can be logged in at the same
  // time.
  const customer = await (await browser.newContext()).newPage();
  const { uuid } = await openAs(customer, people.resident);
  const mall = mallAs(customer, uuid);
  const cards = (await mall('card/index', { status: 1, page: 1 })).list as {
    id: number;
    is_may_use: number;
  }[];
  // Takes the first card that can still be used. Without one, the test stops here with an error.
  const { file_path: picture } = await mall('card/qrcode', {
    cardId: cards.find((card) => card.is_may_use)!.id,
  });
  // The picture's path holds the text of its code: with /#/ in place of /local/qr/ it becomes the
  // address a camera would read.
  const code = String(picture).replace('/local/qr/', '/#/');

  await openAs(page, people.clerk, 'pages/user-center/user-center');
  await top(page).getByRole('button', { name: '核销工作台' }).click();
  await isAt(page, WORKSPACE);
  await scan(page, code);
  await isAt(page, 'pages/card/clerk/clerk');
  await page.goBack();
  await isAt(page, WORKSPACE);

  // Other apps of the mall write only a page and its parameters into the code.
  await scan(page, code.replace(/.*\?/, 'pages/index/index?'));
  await isAt(page, 'pages/card/clerk/clerk');
  await page.goBack();
  await isAt(page, WORKSPACE);

  await scan(page, code.replace(/scene=\w+/, 'scene=over'));
  await toast(page, '二维码已失效');
  // Fails a single request with a page that isn't JSON. The route is used up after that, so later
  // scans reach the server again.
  await page.route(/qrcode_parameter/, (route) => route.fulfill({ status: 502, body: '<html>Bad Gateway' }), {
    times: 1,
  });
  await scan(page, code);
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  await scan(page, 'https://example.com/menu');
  const refusal = page
    .getByRole('alertdialog')
    .filter({ hasText: '暂不支持此二维码，请使用应用内扫一扫功能' });
  await refusal.getByRole('button').click();

  await tap(page, '输入付款码');
  const popup = page.getByRole('dialog', { name: '输入付款码' });
  await popup.getByRole('button', { name: '确定' }).click();
  await toast(page, '请输入付款码上的数字');
  // The blanks between the groups of digits must be accepted.
  await popup.getByPlaceholder('付款码').fill('2816 0437 9125');
  await popup.getByRole('button', { name: '确定' }).click();
  await isAt(page, 'plugins/clerk/charge/charge');
  await page.goBack();
  await isAt(page, WORKSPACE);
});

test('a clerk finds an order by its phone number, and cards by their holder', async ({ page }) => {
  await openAs(page, people.clerk, WORKSPACE);
  await tap(page, '订单');
  const rows = top(page).locator('article.card');
  await expect(rows.first()).toContainText('未核销');
  // Takes a mobile number, a 1 followed by ten digits, from the second row. After the search the
  // first row has to contain it.
  const [mobile] = /1\d{10}/.exec(await rows.nth(1).locator('.receiver').innerText())!;

  await tap(page, '请输入订单号、手机号');
  const field = top(page).getByRole('searchbox');
  await field.fill(mobile);
  await field.press('Enter');
  await expect(rows.first()).toContainText(mobile);
  await top(page).getByRole('tab', { name: '已核销' }).click();
  // The search stays in force while the tab changes, and no open order may remain in the list.
  await expect(rows.filter({ hasText: '未核销' })).toHaveCount(0);
  await field.fill('没有这一单');
  await field.press('Enter');
  await expect(top(page)).toContainText('没有任何订单哦~');
  await field.fill('');
  // With the field emptied, the earlier search is offered as a button, and tapping it fills the
  // field again.
  await tap(page, mobile);
  await expect(field).toHaveValue(mobile);
  await tap(page, '取消');

  await top(page).getByRole('tab', { name: '卡券' }).click();
  await expect(rows.first()).toContainText('剩余');
  await rows.first().getByRole('button').first().click();
  await isAt(page, 'plugins/clerk/detail/detail');
  await expect(top(page)).toContainText('总次数');
});

test("a user who isn't a clerk is led to the mall", async ({ page }) => {
  await openAs(page, await register(page), WORKSPACE);
  await page.getByRole('alertdialog').filter({ hasText: '该帐号无核销权限' }).getByRole('button').click();
  await isAt(page, 'pages/mall-index/mall-index');
});
