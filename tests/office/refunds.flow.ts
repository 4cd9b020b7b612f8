/*
 * Walks return and refund requests through the merchant's office and the mall's admin, in a
 * browser. A request is found by the reason printed on its card: `find` scrolls until that card
 * shows, `tap` presses one of its buttons, and `questionOf`, `confirmStep` and `expectMessage`
 * handle the dialogs that follow. Route handlers hold back, alter or replace answers of the
 * server, which fixes the order in which a page receives them. Two tests share the request
 * '与描述不符', and neither carries its cancellation through, so it stays usable for both.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, onlyFirst, open, openAs, openOfficeAs, people, settled, toast, top } from '../app';

const tab = (page: Page, name: string) => top(page).getByRole('tab', { name, exact: true }).click();
/** The newest request with this reason. */
const card = (page: Page, why: string) => top(page).getByRole('article').filter({ hasText: why }).first();
/** Scrolls to a request: parallel tests may have added newer ones. */
async function find(page: Page, why: string) {
  // A locator is looked up anew at each use, so it can be made before the card exists.
  const found = card(page, why);
  await expect(async () => {
    // The last card changes as the list grows, so each attempt scrolls further down. The short
    // timeouts end a failed attempt soon, and `toPass` then starts again with the scrolling.
    await top(page).getByRole('article').last().scrollIntoViewIfNeeded({ timeout: 1000 });
    await expect(found).toBeVisible({ timeout: 500 });
  }).toPass();
  return found;
}
/**
 * The card's reason comes before the button's name, unlike in the `tap` that the other office
 * tests import from '../app'.
 */
const tap = async (page: Page, why: string, step: string) =>
  (await find(page, why)).getByRole('button', { name: step, exact: true }).click();
/** The question before a step. */
const questionOf = (page: Page, step: string) => page.getByRole('dialog', { name: step, exact: true });
/**
 * The dialog for '取消售后' repeats the step's name on its confirming button, while the others say
 * '确定': for '退款', this presses '确定' in the dialog '退款'.
 */
const confirmStep = (page: Page, step: string) =>
  questionOf(page, step)
    .getByRole('button', { name: step === '取消售后' ? step : '确定' })
    .click();
/** Expects an answer of the server in a dialog, and closes it. */
async function expectMessage(page: Page, words: string) {
  // Found by role alone, so just one such dialog may be open. Closing it keeps it out of the way
  // of later lookups by the same role.
  const message = page.getByRole('alertdialog');
  await expect(message).toContainText(words);
  await message.getByRole('button', { name: '确定' }).click();
}

test('a merchant agrees to a return, and adds the missing address meanwhile', async ({ page }) => {
  await openOfficeAs(page, people.merchant, 'plugins/mch/mch/order/order');
  await tab(page, '维权订单');
  await tab(page, '待审核');
  const why = '不想要了：家里又买了一份';
  // Choosing another answer doesn't wait for the first one, whose address is still loading, and which must not open.
  let answer = () => {};
  const released = new Promise<void>((resolve) => (answer = resolve));
  // Holds each address request until `answer` is called. The handler stays in place, but once the
  // promise is resolved it lets later requests through at once.
  await page.route(/refund_address/, (route) => released.then(() => route.continue()));
  await tap(page, why, '同意');
  await tap(page, why, '拒绝');
  await expect(questionOf(page, '拒绝')).toBeVisible();
  // The first address arrives while the refusal is open. It must not bring up the question about a
  // missing address, which is checked after the refusal has been cancelled.
  answer();
  await questionOf(page, '拒绝').getByRole('button', { name: '取消', exact: true }).click();
  await expect(questionOf(page, '拒绝')).toBeHidden();
  const missing = page.getByRole('alertdialog');
  await expect(missing).toBeHidden();
  // If two requests are agreed to, the later one's question opens, whichever address loads first.
  const late = new Promise<void>((resolve) => (answer = resolve));
  // `answer` now belongs to the new promise. The first request's address is held while the second
  // one's gets through, so the question about 高山脐橙 is already open when the late address arrives
  // and must remain unchanged.
  await onlyFirst(page, /refund_address/, (route) => late.then(() => route.continue()));
  await tap(page, why, '同意');
  await tap(page, '送来的不是我选的那一种', '同意');
  await expect(missing).toContainText('高山脐橙');
  answer();
  await answered(page);
  await expect(missing).toContainText('高山脐橙');
  await missing.getByRole('button', { name: '取消' }).click();
  await expect(missing).toBeHidden();
  await tap(page, why, '同意');
  await page.getByRole('alertdialog').getByRole('button', { name: '去添加' }).click();
  await isAt(page, 'pages/address/address');
  await top(page).getByRole('button', { name: '手动添加' }).click();
  await top(page).getByLabel('退货收件人').fill('方橙');
  await top(page).getByLabel('联系电话').fill('13800000008');
  await top(page).getByPlaceholder('复制收货信息').fill('北京市东城区滨江街道和平路3号');
  await top(page).getByRole('button', { name: '自动识别' }).click();
  // The region comes from the pasted text, here 东城区 out of '北京市东城区…', so the test waits for it
  // before saving.
  await expect(top(page).getByRole('button', { name: '所在地区' })).toContainText('东城区');
  await top(page).getByRole('button', { name: '保存地址' }).click();
  await expect(top(page).getByRole('article')).toContainText('和平路3号');
  await settled(page);
  // Going back is enough to get the question for the same request, now with the new address: '同意'
  // isn't tapped again.
  await page.goBack();

  // The only address is preselected.
  const address = questionOf(page, '同意').getByRole('radio', { name: /和平路3号/ });
  await expect(address).toBeChecked();
  // Clicking the checked address clears it, unlike a native radio button. Confirming then brings a
  // toast and leaves the question open, so a second click can choose the address again.
  await address.click();
  await confirmStep(page, '同意');
  await toast(page, '请选择地址');
  await address.click();
  await confirmStep(page, '同意');
  await expectMessage(page, '已同意');
  // Uses `card` and not `find`, which would keep scrolling for a request that has to be gone from
  // this tab.
  await expect(card(page, why)).toHaveCount(0);
  await tab(page, '待买家处理');
  await expect(await find(page, why)).toContainText('待买家寄回');

  await open(page, 'plugins/mch/mch/config/config?mch_id=3');
  await top(page).getByRole('button', { name: '退货地址' }).click();
  // The button carries the recipient's name, so this step depends on the address saved above.
  await top(page).getByRole('button', { name: '修改方橙的地址' }).click();
  await top(page).getByLabel('退货收件人').fill('方小橙');
  await top(page).getByRole('button', { name: '保存地址' }).click();
  await expect(top(page).getByRole('article')).toContainText('方小橙');
});

test('the answer to a request closes once its buyer has withdrawn the request', async ({ page }) => {
  const why = '与描述不符';
  await openAs(page, people.admin, 'pages/app_admin/order/order');
  await tab(page, '维权订单');
  await tap(page, why, '取消售后');
  // Set after the question has opened, so the page first sees the request as it is. Lists loaded
  // from now on are the server's own, with each request marked as finished.
  await page.route(/order_list/, async (route) => {
    const answer = await (await route.fetch()).json();
    for (const refund of answer.data.list) Object.assign(refund, { status: 4, is_over: 1 });
    await route.fulfill({ json: answer });
  });
  // Answered here, without the server, so the real request isn't cancelled and the next test can
  // still use it.
  await page.route(/refund_handle/, (route) => route.fulfill({ json: { code: 1, msg: '买家已撤销申请' } }));
  await questionOf(page, '取消售后').getByRole('textbox').fill('请先联系我们');
  await confirmStep(page, '取消售后');
  await toast(page, '买家已撤销申请');
  await expect(questionOf(page, '取消售后')).toBeHidden();
});

test('the mall receives a return, refunds a part of it, and refuses another request', async ({ page }) => {
  await openAs(page, people.admin, 'pages/app_admin/order/order');
  await tab(page, '维权订单');
  await tab(page, '待卖家处理');
  const why = '用了一次就坏了';
  await tap(page, why, '确认收货');
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  await tap(page, why, '退款');
  const amount = questionOf(page, '退款').getByRole('textbox', { name: '退款金额' });
  // 9999 is above what can be refunded and 0 is too little. Both bring a toast and leave the
  // question open, so the next amount goes into the same field.
  await amount.fill('9999');
  await confirmStep(page, '退款');
  await toast(page, '最多可退款');
  await amount.fill('0');
  await confirmStep(page, '退款');
  await toast(page, '退款金额不能为0元');
  await amount.fill('20.5');
  await confirmStep(page, '退款');
  // An amount below the maximum needs a second confirmation, which shows 20.5 as 20.50. Cancelling
  // it returns to the first question with the amount as it was typed.
  const less = page.getByRole('alertdialog').filter({ hasText: '只退20.50元' });
  await less.getByRole('button', { name: '取消' }).click();
  await expect(amount).toHaveValue('20.5');
  await confirmStep(page, '退款');
  let renew = () => {};
  const released = new Promise<void>((resolve) => (renew = resolve));
  // Set just before the refund is confirmed, so that the list loaded after it is held until
  // `renew`, and the question can be checked while the old list is still shown.
  await page.route(/order_list/, (route) => released.then(() => route.continue()));
  await less.getByRole('button', { name: '确定退款' }).click();
  await expectMessage(page, '退款成功');
  // The question stays closed until the new list has loaded.
  await expect(questionOf(page, '退款')).toBeHidden();
  renew();
  await tab(page, '全部');
  await expect(await find(page, why)).toContainText('已退款');

  // Cancelling one request and then refusing another refuses the right one.
  await tap(page, '与描述不符', '取消售后');
  await questionOf(page, '取消售后').getByRole('button', { name: '再想想' }).click();
  const other = '盒子压扁了';
  await tap(page, other, '拒绝');
  await questionOf(page, '拒绝').getByRole('textbox').fill('请补一张外箱的照片');
  await confirmStep(page, '拒绝');
  await expectMessage(page, '已拒绝');
  await expect(card(page, other)).toContainText('已拒绝');
  // The card has a button with the reason in its name. It opens the details, where the explanation
  // typed for the refusal must appear.
  await card(page, other)
    .getByRole('button', { name: /盒子压扁了/ })
    .click();
  await expect(page.getByRole('dialog', { name: '售后详情' })).toContainText('请补一张外箱的照片');
});
