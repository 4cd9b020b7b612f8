/*
 * Follows payouts from both sides: a merchant requests one and looks through the account's logs,
 * and the mall's office approves, pays or refuses requests. Two tests replace answers of the
 * merchant's calls, one to imitate sparse settings and one to make a log fail. The last test works
 * on the demo requests as the administrator, and depends on its order, since a payout shows up for
 * payment after it was approved.
 */
import { expect, test } from '@playwright/test';
import { button, isAt, openAs, openOfficeAs, people, toast, top } from '../app';

const ACCOUNT = 'plugins/mch/mch/account/account';

test('a merchant requests a payout, and sees its state', async ({ page }) => {
  // Some servers answer empty entries before the first payout, and 0 for no limit.
  await page.route(/mch(%2F|\/)setting/, async (route) => {
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    // These three entries replace the ones in the real settings, and everything else in the answer
    // is kept. The page has to open without a previous payout and hide the daily remainder.
    const open = { last_cash_list: { wechat: [], bank: {} }, surplusCash: 0, cash_max_day: -1 };
    await route.fulfill({
      response,
      json: { ...rest, data: { ...data, setting: { ...data.setting, ...open } } },
    });
  });
  await openOfficeAs(page, people.merchant, ACCOUNT);
  await button(page, '提现').click();
  await expect(top(page).getByText('可提现金额')).toBeVisible();
  await expect(top(page).getByText('今日还可提现')).toBeHidden();
  // The match is exact because other labels may contain the same words.
  await top(page).getByLabel('提现金额', { exact: true }).fill('1.23');
  // The button's name includes the current choice, so this also shows that no way of payment is
  // preselected.
  await button(page, '提现方式 请选择').click();
  await page.getByRole('radio', { name: '商城余额' }).click();
  await button(page, '申请提现').click();

  await isAt(page, 'plugins/mch/mch/cash-log/cash-log');
  await expect(top(page).getByRole('article').first()).toContainText('1.23');
  await button(page, '返回').click();
  await isAt(page, ACCOUNT);
  await button(page, '收支明细').click();
  // The same payout appears in the account's movements as a deduction.
  await expect(top(page).getByText('-1.23')).toBeVisible();
  await button(page, '返回').click();
  await button(page, '已结算金额').click();
  await expect(top(page).getByRole('article').first()).toContainText('订单号');
});

test('a log that fails to load shows the reason, and loads again', async ({ page }) => {
  // An answer with a code other than success and no data: the page must show the message instead
  // of reading the missing list.
  const closed = { json: { code: 1, msg: '商城开小差了，请稍后重试', data: null } };
  await page.route(/mch(%2F|\/)order_close_log/, (answer) => answer.fulfill(closed));
  await openOfficeAs(page, people.merchant, 'plugins/mch/mch/settle-detail/settle-detail?is_transfer=1');
  await expect(top(page).getByText('商城开小差了')).toBeVisible();
  // The pattern has to equal the one given to route, otherwise the failing handler would stay and
  // loading again couldn't succeed.
  await page.unroute(/mch(%2F|\/)order_close_log/);
  await button(page, '重新加载').click();
  await expect(top(page).getByRole('article').first()).toContainText('订单号');
});

test('the mall’s office approves and pays one payout, and refuses another with a reason', async ({
  page,
}) => {
  await openAs(page, people.admin, 'pages/app_admin/cash/cash');
  const card = (name: string) => top(page).getByRole('article').filter({ hasText: name });
  // Confirms the open dialog and waits for the message, so the next step starts after the office's
  // action was answered.
  const answer = async (word: string) => {
    await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
    await toast(page, word);
  };
  await top(page)
    .getByRole('tab', { name: /^入驻商/ })
    .click();
  await top(page).getByRole('searchbox').fill('水饺');
  await top(page).getByRole('searchbox').press('Enter');
  await expect(top(page).getByRole('article')).toHaveCount(1);
  await card('陈秀兰手工水饺').getByRole('button', { name: '提现详情' }).click();
  // The bank details must appear in this order, whatever stands between them.
  await expect(page.getByRole('dialog')).toContainText(/银行线下转账.*开户人.*陈秀兰.*银行卡号/);
  await page.getByRole('button', { name: '我知道了' }).click();

  await card('陈秀兰手工水饺').getByRole('button', { name: '通过' }).click();
  // The dialog repeats name and amount together, so the administrator sees whose money is
  // approved.
  await expect(page.getByRole('dialog')).toContainText('陈秀兰手工水饺¥675.92');
  await answer('已通过');
  await expect(top(page).getByText('没有任何申请哦~')).toBeVisible();
  // Approval alone pays nothing: the request moves to the unpaid tab, and leaves it once the
  // payment is confirmed.
  await top(page).getByRole('tab', { name: '未打款' }).click();
  await card('675.92').getByRole('button', { name: '打款' }).click();
  await expect(page.getByRole('dialog')).toContainText('¥675.92');
  await answer('已打款');
  await expect(card('675.92')).toHaveCount(0);

  await top(page).getByRole('tab', { name: /^队长/ }).click();
  // The earlier search would hide this applicant. Emptying the field has to bring the full list
  // back without Enter.
  await top(page).getByRole('searchbox').fill('');
  await card('梁志远').getByRole('button', { name: '拒绝' }).click();
  await expect(page.getByRole('dialog')).toContainText(/梁志远¥\d/);
  // A refusal without a reason is rejected and the dialog stays open, so the reason can be added
  // and confirmed again.
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await toast(page, '请填写拒绝理由');
  await page.getByPlaceholder('请填写拒绝理由').fill('银行卡号少了一位');
  await answer('已拒绝');
  await expect(card('梁志远')).toHaveCount(0);
});
