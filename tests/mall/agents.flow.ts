/*
 * Follows distributors who apply for further roles, as agents of a region or as shareholders, and
 * a captain who looks into the team's earnings. An application runs through the same helpers each
 * time: agree to the terms, tap the button, complete the sheet if one opens, and send it. The mall
 * decides after a while, so the tests wait for the decision before they go on. Most applicants are
 * newly registered, as an application changes what its user sees next.
 */
import { expect, test, type Page } from '@playwright/test';
import { comesLater, isAt, open, openAs, people, register, toast, top } from '../app';

/**
 * Takes the first match, since several buttons on a page can contain the same text.
 */
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first();

/** Registers a distributor by requests. */
async function distributor(page: Page) {
  // The phone number is what `openAs` needs for the login, so it is returned once the request has
  // made its owner a distributor.
  const phone = await register(page);
  await page.request.post('/local/share', { form: { phone, state: 1 } });
  return phone;
}

const apply = (page: Page) => button(page, /立即申请|继续填写/).click();
const agree = (page: Page) => top(page).getByText('我已阅读并同意').click();
const sheet = (page: Page) => page.getByRole('dialog', { name: '填写申请信息' });
const send = (page: Page) => sheet(page).getByRole('button', { name: '提交申请' }).click();

/**
 * The sheet has to be open already. The final check waits until the region has been taken over, so
 * that sending can't come too early.
 */
async function chooseXicheng(page: Page) {
  await sheet(page).getByRole('button', { name: '代理区域' }).click();
  const choice = page.getByRole('dialog', { name: '代理区域' });
  await choice.getByText('西城区').click();
  await choice.getByRole('button', { name: '确定' }).click();
  await expect(sheet(page)).toContainText('北京市西城区');
}

test('a distributor is refused as an agent, applies again, and then applies for the whole city', async ({
  page,
}) => {
  await openAs(page, await distributor(page), 'plugins/region/index/index');
  // Without consent, the tap shows just a message, and the sheet stays closed.
  await apply(page);
  await toast(page, '请先查看协议并同意');
  await agree(page);
  await apply(page);
  // A name of one character passes the sheet but not the mall, which later asks for the real name.
  await sheet(page).getByLabel('姓名').fill('林');
  await send(page);
  await expect(sheet(page).getByRole('alert')).toHaveText('请选择代理区域');
  await chooseXicheng(page);
  await send(page);
  // The refusal may have come before this check runs, so either state is accepted.
  await expect(top(page)).toContainText(/申请正在审核|申请被拒绝/);
  await comesLater(page, '请填写真实姓名');

  await button(page, '再次申请').click();
  // Consent isn't remembered from the refused application.
  await agree(page);
  await apply(page);
  await sheet(page).getByLabel('姓名').fill('林晓梅');
  await chooseXicheng(page);
  await send(page);
  // The form names the region, too.
  await expect(sheet(page)).toBeHidden();
  await comesLater(page, '北京市西城区');

  await button(page, '区域升级').click();
  await button(page, '申请升级').click();
  await isAt(page, 'plugins/region/index/index');
  await agree(page);
  await apply(page);
  // For the upgrade, the sheet is sent as it opens, with neither name nor region entered again.
  await send(page);
  await isAt(page, 'plugins/region/update/update');
  await comesLater(page, '恭喜您成为北京市代理');
});

test('a region agent chooses the region, even if the mall asks for no form', async ({ page }) => {
  await page.route(/region\/setting/, async (route) => {
    const response = await route.fetch();
    // Changes one setting within the mall's real answer. The rest of the answer, with its status
    // and headers, stays as it was.
    const body = (await response.text()).replace('"apply_type":1', '"apply_type":3');
    await route.fulfill({ response, body });
  });
  // Name and phone come with the address, so the region is all that remains to be chosen.
  await openAs(page, await distributor(page), 'plugins/region/index/index?name=林晓梅&mobile=13900002468');
  await agree(page);
  await apply(page);
  await chooseXicheng(page);
});

test('a distributor applies as a shareholder with one tap', async ({ page }) => {
  await openAs(page, await distributor(page), 'plugins/stock/index/index');
  // No sheet is expected here: the tap itself sends the application.
  await agree(page);
  await apply(page);
  await comesLater(page, '普通股东');
  await button(page, '分红明细').click();
  await expect(top(page)).toContainText('暂无任何明细');
});

test("if the known name and phone aren't valid, or were refused, the applicant fills them in", async ({
  page,
}) => {
  // The phone has a zero too many in front, which the sheet has to correct at once. The short name
  // gets through and is refused by the mall, so the second round asks for the name.
  const known = 'name=林&mobile=013900002468';
  await openAs(page, await distributor(page), `plugins/stock/index/index?${known}`);
  await agree(page);
  await apply(page);
  await sheet(page).getByLabel('手机号').fill('13900002468');
  await send(page);
  await comesLater(page, '请填写真实姓名');
  await button(page, '再次申请').click();
  await agree(page);
  await apply(page);
  await sheet(page).getByLabel('姓名').fill('林晓梅');
  await send(page);
  await comesLater(page, '普通股东');
});

test("a captain finds a member of the team, and the member's purchases", async ({ page }) => {
  await openAs(page, people.resident, 'plugins/bonus/index/index');
  await button(page, '我的队员').click();
  const search = top(page).getByRole('searchbox');
  await search.fill('橙子妈妈');
  await search.press('Enter');
  await expect(top(page).locator('.member')).toHaveCount(1);
  // Read before the tap, as the list of members is left for the orders.
  const bonus = await top(page).locator('.member .figure').textContent();
  await top(page).locator('.member').click();
  await isAt(page, 'plugins/bonus/order/order');
  // The orders may still be loading, so the sum is repeated until it fits. Each text loses its
  // first character, the currency sign, and `toFixed` removes the rounding errors of added
  // fractions.
  await expect(async () => {
    const found = await top(page).locator('article .bonus').allTextContents();
    const sum = found.reduce((all, text) => all + Number(text.slice(1)), 0);
    expect(sum.toFixed(2)).toBe(bonus);
  }).toPass();
});

test('visitors see what can be earned, and how', async ({ page }) => {
  await open(page, 'plugins/bonus/index/index');
  await expect(top(page)).toContainText('成为队长');
  await button(page, '等级与分红比例').click();
  await expect(top(page)).toContainText('下线分销商');
});
