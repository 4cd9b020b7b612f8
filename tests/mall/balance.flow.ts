/*
 * Moves money through the balance page: recharges by offer or free amount, a late confirmation, an
 * order that needs more money first, and the pay password. Each test registers its own user, whose
 * balance starts at zero, so the expected amounts can be added up step by step. Pages are mostly
 * used by tapping, and answers of the mall are replaced where a state can't be reached that way,
 * such as a payment that stays unconfirmed.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  choosePayment,
  mallAs,
  open,
  openAs,
  payBy,
  type PayMethod,
  register,
  saveAddress,
  toast,
  top,
} from '../app';
import type { Balance } from '@/resources/mall/people/balance';
import { appName } from '@/resources/base/operator';

const BALANCE = 'pages/balance/balance';
/**
 * Searches the whole document, so that dialogs are included, and takes the last visible match: a
 * button in a dialog can have the same name as one on the page beneath, or on an earlier page.
 */
const tap = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
const balance = (page: Page) => top(page).locator('.balance-card');

/** Pays a recharge by this method, and expects its success. */
async function rechargeBy(page: Page, method: PayMethod) {
  // The success message has to be confirmed, too, before the app returns to the page that asked
  // for the recharge.
  await payBy(page, method);
  await expect(page.getByText('充值成功！')).toBeVisible();
  await tap(page, '确定');
}

test('a recharge works with each provider, brings its rewards, and can have any amount', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), BALANCE);
  await expect(balance(page)).toContainText('0.00');
  await expect(top(page).getByText('本月没有收支')).toBeVisible();

  await tap(page, '充值');
  // No offer is selected yet, so this tap has to be refused.
  await tap(page, '立即充值');
  await toast(page, '金额不能为空');
  // Looking at an offer's rewards selects the offer.
  await top(page).getByRole('listitem').filter({ hasText: '100元' }).getByText('充值奖励').click();
  const rewards = page.getByRole('dialog', { name: '充值奖励' });
  await expect(rewards).toContainText('100积分');
  await expect(rewards).toContainText('充值感谢券');
  await rewards.getByRole('button', { name: '立即充值' }).click();
  await rechargeBy(page, '支付宝');
  await expect(balance(page)).toContainText('100.00');

  await tap(page, '充值');
  await top(page).getByRole('button', { name: '200元' }).click();
  await tap(page, '立即充值');
  // Closing the panel pays nothing but keeps the chosen offer, so the next tap can offer the
  // payment again.
  await page.getByRole('dialog', { name: '支付方式' }).getByRole('button', { name: '关闭' }).click();
  await toast(page, '支付取消');
  await tap(page, '立即充值');
  await rechargeBy(page, '微信支付');
  // The offer of 200 yuan adds 4 as a gift: 100 + 200 + 4 = 304. The first offer brought points
  // and a coupon instead of money.
  await expect(balance(page)).toContainText('304.00');

  await tap(page, '充值');
  await top(page).getByRole('button', { name: '500元' }).click();
  // Typing an amount releases the selected offer; otherwise 500 yuan could be charged instead of
  // 12.34.
  await top(page).getByLabel('手动输入充值金额').fill('12.34');
  await expect(top(page).getByRole('button', { pressed: true })).toHaveCount(0);
  await tap(page, '立即充值');
  await rechargeBy(page, '支付宝');
  await expect(balance(page)).toContainText('316.34');

  const changes = top(page)
    .getByRole('button')
    .filter({ hasText: /[+-]\d/ });
  // The latest change comes first, and the gift has an entry of its own above its recharge.
  // Together they make 12.34 + 4 + 200 + 100 = 316.34.
  await expect(changes).toHaveText([
    /余额充值.*\+12.34/,
    /充值赠送.*\+4.00/,
    /余额充值.*\+200.00/,
    /余额充值.*\+100.00/,
  ]);
  await changes.nth(1).click();
  await expect(top(page)).toContainText('交易详情');
  await expect(top(page).getByText('充值赠送')).toBeVisible();
  await page.goBack();
  await tap(page, '上个月');
  await expect(top(page).getByText('本月没有收支')).toBeVisible();

  await open(page, 'pages/user-center/integral-detail/integral-detail');
  await expect(top(page)).toContainText('+100积分');
  await top(page).getByRole('tab', { name: '支出' }).click();
  await expect(top(page).getByText('暂无支出数据')).toBeVisible();
  // Points and coupon come from the first offer alone; neither the second offer nor the typed
  // amount adds to them.
  expect(await mallAs(page, uuid)('user/user_info')).toMatchObject({
    balance: '316.34',
    integral: 100,
    coupon: 1,
  });
});

test("a recharge that the mall confirms late isn't offered for payment again", async ({ page }) => {
  await openAs(page, await register(page), BALANCE);
  await tap(page, '充值');
  await top(page).getByRole('button', { name: '200元' }).click();
  // This answer says that nothing has been paid, however often the page asks.
  const late = { json: { code: 0, msg: '', data: { is_pay: 0 } } };
  await page.route(/payment(%2F|\/)state/, (route) => route.fulfill(late));
  await tap(page, '立即充值');
  await choosePayment(page, '支付宝');
  // The clock is replaced just before the payment is confirmed, so that the waiting which follows
  // can be wound forward.
  await page.clock.install();
  await tap(page, '确认付款');
  // The number of questions before the page gives up isn't fixed here: each round lets one second
  // pass and looks briefly for the message.
  await expect(async () => {
    await page.clock.runFor(1000);
    await expect(page.getByText('支付结果确认中')).toBeVisible({ timeout: 200 });
  }).toPass();
  await tap(page, '确定');
  // The payment itself went through, and just its confirmation was held back, so the balance shows
  // 200 + 4.
  await expect(balance(page)).toContainText('204.00');
});

test('a user whose balance is too low for an order recharges, returns, and pays', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), 'pages/mall-index/mall-index');
  await saveAddress(page, uuid);
  const scarf = { id: 1, goods_attr_id: 1, attrs: [], num: 1, cat_id: 0 };
  // Opens the order form directly with these goods, without a visit to their page.
  await page.evaluate(
    (goods) => void window.vorn.openOrder([{ mch_id: 0, goods_list: [goods] }] as never),
    scarf,
  );
  await tap(page, '提交订单');
  await tap(page, '去充值');
  await expect(balance(page)).toContainText('¥0.00');
  await top(page).getByRole('button', { name: '200元' }).click();
  await tap(page, '立即充值');
  await rechargeBy(page, '微信支付');

  // After the recharge, the user is led to the orders, where the one submitted before is still
  // waiting for its payment.
  await expect(page).toHaveURL(/order\/index\/index\?status=1/);
  await tap(page, '付款');
  await payBy(page, '账户余额');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
});

test('a pay password is set, changed, and reset', async ({ page }) => {
  const phone = await register(page);
  await openAs(page, phone, BALANCE);
  // Fills a form of the password page. The number of fields is awaited first, two for a new
  // password and three for a change, so that nothing is typed into the form that is about to
  // disappear.
  const type = async (...fields: [string, string][]) => {
    await expect(top(page).getByRole('textbox')).toHaveCount(fields.length);
    for (const [name, digits] of fields) await top(page).getByLabel(name).fill(digits);
    await tap(page, '确认');
  };
  const isSet = () => expect(top(page).getByText('余额支付密码设置成功，请务必牢记该密码')).toBeVisible();
  await tap(page, '设置密码');
  await expect(top(page).getByRole('button', { name: '确认' })).toBeDisabled();
  // Letters are dropped while typing, and just the digits remain.
  await top(page).getByLabel('请输入密码').fill('a1b2');
  await expect(top(page).getByLabel('请输入密码')).toHaveValue('12');
  // The two entries differ in their last digit.
  await type(['请输入密码', '135790'], ['请确认密码', '135791']);
  await toast(page, '两次输入的密码不一致');
  await type(['请输入密码', '135790'], ['请确认密码', '135790']);
  await isSet();
  await tap(page, '回商城逛逛');
  await expect(page).toHaveURL(/pages\/index\/index/);

  await open(page, 'pages/balance/password');
  // A wrong old password is refused by a message, and the form stays open for another attempt.
  await type(['请输入旧密码', '000000'], ['请输入新密码', '246802'], ['请确认新密码', '246802']);
  await toast(page, '支付密码错误');
  await type(['请输入旧密码', '135790'], ['请输入新密码', '246802'], ['请确认新密码', '246802']);
  await isSet();

  await open(page, 'pages/balance/balance');
  await tap(page, '设置密码');
  await tap(page, '联系商城客服');
  await expect(top(page)).toContainText(`微信号：${appName}客服`);
  // Stands in for the customer service, which removes the password. Back on the balance page, the
  // form has two fields again and no longer asks for the old password.
  await page.request.get(`/local/pay-password?phone=${phone}`);
  await page.goBack();
  await page.goBack();
  await tap(page, '设置密码');
  await type(['请输入密码', '987654'], ['请确认密码', '987654']);
  await isSet();
});

/** Changes the settings of the balance in the mall's answers. */
const setUp = (page: Page, change: (told: Balance) => void) =>
  page.route(/balance(%2F|\/)index/, async (route) => {
    // The real answer is fetched first and then changed in place, so a test names just the setting
    // that matters to it.
    const body = await (await route.fetch()).json();
    change(body.data);
    await route.fulfill({ json: body });
  });

test('a mall without a balance says so', async ({ page }) => {
  await openAs(page, await register(page), BALANCE);
  // The balance page is already open at this point, so the changed setting arrives with the
  // question that the next tap sends.
  await setUp(page, ({ setting }) => (setting.status = 0));
  await tap(page, '充值');
  await expect(page.getByText('尚未开启余额功能')).toBeVisible();
  await expect(balance(page)).toHaveCount(0);
});
