/*
 * Follows forms from their first question to the answers shown afterwards: a free opinion, a paid
 * booking, a donation with a free price, and goods that carry a form. Paid ones pass through the
 * checkout and `payBy`, and the tests read the sums there as well as on the form. Two tests also
 * look at what is left in a form after sending: the one that was sent is emptied, while another
 * that is still half filled in keeps its input.
 */
import { expect, test, type Page } from '@playwright/test';
import { dayIn, tapDay } from './calendar';
import { fault, openAs, payBy, register, tap, toast, top } from '../app';

const form = (page: number) => `pages/mall-index/mall-index?page_id=${page}`;
const [ROOM, DONATION, CLOSED] = [8, 9, 11];
const panel = (page: Page) => page.getByRole('dialog', { name: '支付方式' });

test('a form scrolls to a missing answer, and the user can read their answers later', async ({ page }) => {
  // Some malls don't answer the page's id with the form.
  await page.route(/tplIndex/, async (route) => {
    // The id is cut out of the raw text together with its comma, so {"page_id":9,"a":1} becomes
    // {"a":1} and remains valid JSON.
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replace(/"page_id":\d+,/g, '') });
  });
  await openAs(page, await register(page), 'pages/mall-index/mall-index');
  await top(page).getByRole('button', { name: '邻里服务台' }).click();
  await tap(page, '给小区提意见');
  await tap(page, '提交');
  // The toast names the first missing answer, while the faults at the fields cover all three.
  await toast(page, '请选择意见类型');
  for (const text of ['请选择意见类型', '请填写您的意见', '请阅读并勾选《意见征集说明》'])
    await fault(page, text);
  await tap(page, '停车');
  // Answering a question removes its own fault at once, before the form is sent again.
  await expect(top(page).getByText('请选择意见类型')).toHaveCount(0);
  // The tags and the emoji must come back as plain text when the answers are read later.
  await top(page).getByLabel('您的意见').fill('<b>地库</b>的灯晚上关得太早🔦');
  await top(page).getByRole('checkbox').check();
  await tap(page, '提交');
  await expect(top(page).getByText('谢谢您，物业会在三天内回复')).toBeVisible();
  // The search is limited to the main area, so a back button elsewhere on the page can't be
  // matched.
  await top(page).getByRole('main').getByRole('button', { name: '返回' }).click();
  // The form is empty again.
  await expect(top(page).getByLabel('您的意见')).toHaveValue('');
  await tap(page, /我提交过的表单|查看全部/);
  await expect(top(page).getByText('已回复')).toBeVisible();
  await tap(page, /给小区提意见/);
  await expect(top(page).getByText('收到您的意见')).toBeVisible();
  await expect(top(page).getByText('<b>地库</b>的灯晚上关得太早🔦')).toBeVisible();
});

test('two rooms for three days are paid later, from the order list', async ({ page }) => {
  await openAs(page, await register(page), form(ROOM));
  await top(page).getByLabel('联系人').fill('周小满');
  await tap(page, '生日聚会');
  await tap(page, /^借用日期/);
  const days = page.getByRole('dialog', { name: '借用日期' });
  // The 12th to the 14th day from today are three days, both ends included. At 150 a day the
  // larger room costs 450.
  for (const day of [12, 14]) await tapDay(days, dayIn(day));
  await days.getByRole('button', { name: '确定' }).click();
  // Prices for all days.
  for (const price of ['450', '240']) await expect(top(page).getByText(price)).toBeVisible();
  // A second room doubles the price for all days: 2 × 450 = 900, and the checkout must show the
  // same sum with ×2.
  await top(page).locator('.van-stepper__plus').click();
  await expect(top(page).getByText('900')).toBeVisible();
  await top(page).getByRole('checkbox').check();
  await tap(page, '提交');
  await expect(top(page).locator('footer .sum')).toContainText('900.00');
  await expect(top(page).getByText('×2')).toBeVisible();
  await tap(page, '提交订单');
  // The order exists before it's paid: closing the panel leads to the list of orders, where the
  // payment is resumed.
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await expect(page).toHaveURL(/order\/index\/index\?status=1/);
  await tap(page, '付款');
  await payBy(page, '支付宝');
  await expect(top(page).getByText('客厅已经给您留好')).toBeVisible();
  await expect(top(page).getByText('50积分')).toBeVisible();
  // The page leads on to the list by itself.
  await expect(page).toHaveURL(/diy\/list\/list/);
  await tap(page, /邻里客厅/);
  await expect(top(page).getByText('到南门服务台取钥匙')).toBeVisible();
});

test('users type their own price, but not after the end', async ({ page }) => {
  await openAs(page, await register(page), form(DONATION));
  await tap(page, '修改价格');
  const dialog = page.getByRole('dialog', { name: '修改价格' });
  const write = async (price: string) => {
    await dialog.getByPlaceholder('请输入修改后价格').fill(price);
    await dialog.getByRole('button', { name: '确定' }).click();
  };
  // A refused price leaves the dialog open, so the next one can be typed straight away.
  await write('0');
  await toast(page, '价格需大于0');
  // The third decimal is dropped rather than rounded: 12.345 becomes 12.34, not 12.35.
  await write('12.345');
  await expect(top(page).getByText('12.34')).toBeVisible();
  await tap(page, '捐助');
  await page.getByRole('alertdialog', { name: '提交' }).getByRole('button', { name: '确定' }).click();
  await expect(top(page).locator('footer .sum')).toContainText('12.34');
  await page.goto(`/#/${form(CLOSED)}`);
  await expect(top(page).getByRole('button', { name: '活动已结束' })).toBeDisabled();
});

test('goods with a form: rules show and hide fields, and the order only has the visible ones', async ({
  page,
}) => {
  // Another form is half filled in on the page below.
  await openAs(page, await register(page), form(ROOM));
  await top(page).getByLabel('联系人').fill('小满');
  // A new hash changes the page within the running app without loading the document again, so the
  // half-filled form below keeps its input.
  await page.evaluate(() => (location.hash = '#/pages/goods/goods?id=8'));
  await tap(page, /^(立即购买|立即预约)$/);
  const picker = page.getByRole('dialog', { name: '选择规格' });
  // The night before a day off costs more.
  await tapDay(picker, /^\d+月\d+日，.*128/);
  await picker.getByRole('button', { name: '下一步' }).click();
  await top(page).getByLabel('领队姓名').fill('周小满');
  await top(page).getByLabel('同行人数').fill('4');
  await expect(top(page).getByText('188.00')).toBeVisible();
  // The set meal brings up further questions, and 羊肉串 answers one of them. Choosing 自己带 hides them
  // again after they have been answered.
  await tap(page, '烧烤套餐');
  await tap(page, '羊肉串');
  await tap(page, '自己带');
  for (const title of ['想烤的', '开饭时间']) await expect(top(page).getByText(title)).toHaveCount(0);
  await tap(page, '去下单');
  // The hidden answers leave the sum at 188.00, as on the form.
  await expect(top(page).locator('footer .sum')).toContainText('188.00');
  await top(page).getByLabel('预订人').fill('周小满');
  await top(page).getByLabel('联系电话').fill('13900001357');
  await tap(page, '提交订单');
  await payBy(page, '支付宝');
  // The order empties only its own form.
  await expect(page.getByLabel('领队姓名')).toHaveValue('');
  await expect(page.getByLabel('联系人')).toHaveValue('小满');
  await tap(page, '查看订单');
  await top(page).getByText('湖边露营位').click();
  await tap(page, '查看填写的信息');
  await expect(top(page).getByRole('heading', { name: '露营信息' })).toBeVisible();
  await expect(top(page).getByText('周小满')).toBeVisible();
  await expect(top(page).getByText('自己带')).toBeVisible();
  // The answer was given before its question was hidden, and must not be part of the order.
  await expect(top(page).getByText('羊肉串')).toHaveCount(0);
});
