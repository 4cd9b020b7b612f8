/*
 * Browser tests fill in the withdrawal forms of a resident, send the request and then look for it
 * in the list of records. The first follows a request until it is paid, the second replaces the
 * settings and checks how wrong entries are reported, and the third drops the answers to requests
 * and counts the resulting records. The tests share one user, so each payout has an amount of its
 * own. Routes that change an answer are set before the tap that causes the call, since a route
 * doesn't affect requests already sent.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, onlyFirst, open, openAs, people, tap, toast, top } from '../app';

const pick = (page: Page, name: string) => page.getByRole('radio', { name, exact: true }).click();
const amount = (page: Page) => top(page).getByLabel('提现金额', { exact: true });
const newest = (page: Page) => top(page).getByRole('article').first();

test('a distributor has commission paid out by a payment code, and sees the state of the request', async ({
  page,
}) => {
  await openAs(page, people.resident, 'pages/share/cash/cash?type=share&money=128.60');
  // This is one cent above the 128.60 in the address, the smallest amount over the limit.
  await amount(page).fill('128.61');
  await expect(top(page).getByRole('alert')).toHaveText('最多可提现128.60元');
  await tap(page, '全部提现');
  // The field drops the trailing zero of 128.60, while the alert above keeps two decimals.
  await expect(amount(page)).toHaveValue('128.6');
  await amount(page).fill('1.23');
  await tap(page, '申请提现');
  await toast(page, '请选择提现方式');

  await tap(page, '提现方式 请选择');
  await pick(page, '支付宝线下打款');
  await expect(top(page).getByLabel('支付宝姓名')).toHaveValue('林晓梅');
  await expect(top(page)).toContainText('手续费0.00元，实际到账1.23元');
  await tap(page, '收款方式 输入账号');
  await pick(page, '上传收款码');
  await tap(page, '申请提现');
  await toast(page, '请上传收款码');
  // The wait starts before the tap, because the event comes with the tap and a later wait could
  // miss it.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, '添加照片');
  await (await chooser).setFiles('server/images/mall/service.png');
  await tap(page, '申请提现');

  await isAt(page, 'pages/share/cash-detail/cash-detail');
  // Parallel tests request payouts for the same user, so this one has an amount of its own.
  const mine = top(page).getByRole('article').filter({ hasText: '1.23' });
  await expect(mine).toBeVisible();
  // The payout may not be paid at the first look. Going to another tab and back shows the list
  // anew, and the timeout of 500 ms ends a vain look soon, so that toPass can repeat the taps.
  await expect(async () => {
    await top(page).getByRole('tab', { name: '全部' }).click();
    await top(page).getByRole('tab', { name: '已打款' }).click();
    await expect(mine).toBeVisible({ timeout: 500 });
  }).toPass();
  await expect(mine).toContainText('提现至支付宝已打款');
});

test('a captain sees errors in the form at once, and in the records why a bank card was refused', async ({
  page,
}) => {
  const list = { pay_type: ['wx', 'bank'], surplusCash: '', cash_max_day: '-1' };
  const data = { list, captain: { total_bonus: '50.00' } };
  // One body answers both calls, so it holds list and captain side by side. The slash in the route
  // may be encoded as %2F.
  await page.route(/bonus(%2F|\/)(setting|status)/, (route) => route.fulfill({ json: { code: 0, data } }));
  await openAs(page, people.resident, 'plugins/bonus/cash/cash');
  await tap(page, '提现方式 请选择');
  // The form only knows the method "wechat", not "wx".
  await expect(page.getByRole('radio')).toHaveText(['银联线下打款']);
  await pick(page, '银联线下打款');
  // The card number has only eight digits. The form accepts it, and the refusal for not having 16
  // to 19 digits shows up later in the records.
  for (const [label, text] of [
    ['开户人', '林晓梅'],
    ['银行卡号', '6222 0212'],
    ['开户行', '工商银行'],
  ] as const)
    await top(page).getByLabel(label).fill(text);
  await tap(page, '申请提现');
  await toast(page, '请输入提现金额');
  await amount(page).fill('-5');
  await tap(page, '申请提现');
  await expect(top(page).getByRole('alert')).toHaveText('提现金额应大于0，最多两位小数');
  await amount(page).fill('0.87');
  await tap(page, '申请提现');
  await expect(top(page).getByText('提现申请已提交')).toBeVisible();
  await tap(page, '查看提现记录');
  await expect(async () => {
    await top(page).getByRole('tab', { name: '全部' }).click();
    await top(page).getByRole('tab', { name: '无效' }).click();
    await expect(newest(page)).toContainText('驳回理由：银行卡号应为16到19位数字', { timeout: 500 });
  }).toPass();
});

test("a payout whose answer was lost is listed once, and one that was never made isn't", async ({ page }) => {
  const FORM = 'pages/share/cash/cash?type=share&money=128.60';
  const RECORDS = 'pages/share/cash-detail/cash-detail';
  await openAs(page, people.resident, FORM);
  // The ending lets the pattern match only if the route stops after cash, so share/cash-detail
  // isn't caught.
  const answers = /share(%2F|\/)cash(&|$)/;
  const send = async (sum: string) => {
    await amount(page).fill(sum);
    await tap(page, '提现方式 请选择');
    await pick(page, '商城余额');
    await tap(page, '申请提现');
  };
  await onlyFirst(page, answers);
  await send('1.31');
  await toast(page, '没有查到刚才的申请，请核对金额后再试');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  // The fetch lets the server carry out the request, and the abort keeps its answer from the page.
  // The payout exists, though the page sees a network failure.
  await onlyFirst(page, answers, async (route) => void (await route.fetch(), await route.abort()));
  await tap(page, '申请提现');
  await toast(page, '提现申请已提交');
  await isAt(page, RECORDS);
  await expect(top(page).getByText('1.31', { exact: true })).toHaveCount(1);

  // The network stays down, and the form is opened again.
  await open(page, FORM);
  await onlyFirst(page, answers, async (route) => void (await route.fetch(), await route.abort()));
  // With this call failing too, the form can't find out whether 1.32 arrived and shows the error.
  // The route must go before the reload, after which the page is expected to find the payout by
  // itself.
  await page.route('**/sent', (route) => route.abort());
  await send('1.32');
  await expect(page.getByRole('alertdialog', { name: '网络错误' })).toBeVisible();
  await page.unroute('**/sent');
  await page.reload();
  await toast(page, '提现申请已提交');
  await isAt(page, RECORDS);
  await expect(top(page).getByText('1.32', { exact: true })).toHaveCount(1);

  // The server can't tell about earlier requests, and the last known list may be out of date.
  await open(page, FORM);
  await page.route('**/sent', (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  // Seeing the old sum first gives the last check its meaning: otherwise that could pass before
  // the sum was ever shown.
  await expect(top(page)).toContainText('128.60');
  await onlyFirst(page, answers, async (route) => void (await route.fetch(), await route.abort()));
  await send('1.33');
  await toast(page, '刚才的申请可能已经提交，请核对金额后再试');
  await expect(top(page)).not.toContainText('128.60');
});
