/*
 * Drives the 我的 tab and the pages it leads to, as a visitor, as a newly registered user and as
 * known people with a role. The tests tap buttons by their visible text, then check the page
 * reached, the toast or the three figures. Where a test needs a silent service or another phone
 * number, it intercepts the request, and that handler has to be in place before the tap that sends
 * it.
 */
import { expect, test, type Page } from '@playwright/test';
import { agree, copied, isAt, open, openAs, people, register, toast, top } from '../app';
import { appName } from '@/resources/base/operator';

// On a desktop browser, which can't make calls, the phone number is shown.
test.use({ userAgent: 'Desk', permissions: ['clipboard-read', 'clipboard-write'] });

const my = 'pages/my/my';
const settings = 'pages/setting/index/index';

/**
 * Looks only inside the main part of the top page, so buttons of dialogs are out of reach and the
 * tests address those through the dialog itself. A string also matches part of a name, and the
 * click fails if two buttons match.
 */
const tap = (page: Page, name: string | RegExp) =>
  top(page).locator('main').getByRole('button', { name }).click();
/**
 * An array given to toHaveText checks the number of buttons and their order too, so the figures
 * must stay in the order rank, points, deliveries.
 */
const figures = (page: Page) => top(page).locator('.figures').getByRole('button');

/** Logs in with the phone's own number, that of the demo resident. */
async function oneTap(page: Page) {
  const sheet = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  // The agreement comes first, because the login is refused without it.
  await agree(sheet);
  await sheet.getByRole('button', { name: '本机号码一键登录' }).click();
  await toast(page, '登录成功');
}

test('the "我的" tab shows a resident’s name and figures before the mall has answered', async ({ page }) => {
  // A handler that neither answers nor continues leaves the request pending for the whole test, so
  // whatever appears below can't depend on it.
  await page.route('**/web/index.php*', () => {});
  await openAs(page, people.resident, settings);
  await tap(page, '业主认证');
  await isAt(page, my);
  await expect(top(page).getByText('林晓梅')).toBeVisible();
  await expect(top(page).getByText('业主', { exact: true })).toBeVisible();
  await expect(figures(page)).toHaveText([/^\d+\s*个人排行$/, /^\d{4}\s*分类积分$/, /^\d+\s*投放次数$/]);
  await tap(page, '我的成员');
  await isAt(page, 'pages/owner/owner-member/owner-member');
});

test('a visitor finds the login wherever one is needed', async ({ page }) => {
  await open(page, settings);
  await expect(top(page).getByText('退出登录')).toBeHidden();
  await tap(page, '个人资料');
  await page.getByRole('button', { name: '去登录' }).click();
  await page
    .getByRole('dialog', { name: `欢迎登录${appName}` })
    .getByRole('button', { name: '关闭' })
    .click();

  await open(page, my);
  // Without a login the figures show a dash instead of a number.
  await expect(figures(page)).toHaveText([/^-/, /^-/, /^-/]);
  for (const name of [/个人排行/, /分类积分/, '我的成员', '意见反馈', '回收员', '临时码']) {
    await tap(page, name);
    const prompt = page.getByRole('dialog', { name: '登录提示' });
    await prompt.getByRole('button', { name: '关闭' }).click();
    // Waits until the prompt is gone, or the next round could find the old one instead of its own.
    await expect(prompt).toBeHidden();
  }
  await tap(page, '联系我们');
  await page.getByRole('alertdialog', { name: '请用手机拨打' }).getByRole('button', { name: '取消' }).click();
  // Unlike the services above, the cart opens without a login.
  await tap(page, '购物车');
  await isAt(page, 'pages/cart/cart');

  await open(page, my);
  await tap(page, '点击登录');
  await oneTap(page);
  await isAt(page, my);
  await expect(figures(page)).toHaveText([/^\d/, /^\d{4}/, /^\d+\s*投放次数$/]);
});

test('the next user sees no data of the last one', async ({ page }) => {
  await openAs(page, people.resident, my);
  // Waits for the points, so that there is data which the logout has to clear.
  await expect(figures(page).nth(1)).toHaveText(/^\d{4}/);
  await tap(page, '站点管理');
  await isAt(page, 'pages/recycle-bin/site-apply/site-apply');
  await page.goBack();
  await tap(page, '设置');
  await tap(page, '退出登录');
  // The button in the page only opens a dialog, whose button of the same name confirms.
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await toast(page, '退出登录');
  await isAt(page, my);
  await expect(figures(page)).toHaveText([/^-/, /^-/, /^-/]);
  // Searches all of localStorage as one text, so a leftover is found under whatever key it was
  // kept.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(
    /林晓梅|13800000001|accessToken/,
  );

  const phone = await register(page);
  // Adds the new number to the request, so the simulated operator finds this user and not the demo
  // resident.
  await page.route('**/local/operator', (route) =>
    route.continue({ url: `${route.request().url()}?phone=${phone}` }),
  );
  await tap(page, '点击登录');
  await oneTap(page);
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  // A new user has 0 points, while the other two figures keep their dash even after the login.
  await expect(figures(page)).toHaveText([/^-/, /^0\s*分类积分/, /^-/]);
  for (const way of ['未认证', '我的成员']) {
    await tap(page, way);
    await page.getByRole('dialog', { name: '认证提示' }).getByRole('button', { name: '去认证' }).click();
    await isAt(page, 'pages/owner/certification/certification');
    await page.goBack();
    await isAt(page, my);
  }
  // Going back from the certification must not bring the prompt up again.
  await expect(page.getByRole('dialog', { name: '认证提示' })).toBeHidden();
});

test('an expired login is reported', async ({ page }) => {
  await openAs(page, await register(page), my);
  await expect(figures(page).nth(1)).toHaveText(/^0/);
  // The inner quotes are part of the value, which is stored as JSON. The app isn't told of the
  // change and finds out when the tab is shown again.
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  await tap(page, '设置');
  await isAt(page, settings);
  await page.goBack();
  await toast(page, '登录已过期');
  await expect(top(page).getByText('点击登录')).toBeVisible();
});

test('services check the login and the role', async ({ page }) => {
  await openAs(page, people.resident, my);
  await tap(page, '关联房东');
  await toast(page, '租户才能查看');
  await tap(page, '关联业主');
  await toast(page, '成员才能查看');
  await tap(page, '临时码');
  const code = page.getByRole('dialog', { name: '临时码生成' });
  await expect(code.getByLabel(/^\d{4}$/)).toBeVisible();
  // Drops the spaces between the digits, so that "1 2 3 4" is compared with the copied text as
  // "1234".
  const digits = (await code.getByLabel(/^\d{4}$/).innerText()).replace(/\s/g, '');
  await code.getByRole('button', { name: '复制' }).click();
  await toast(page, '复制成功');
  await copied(page, digits);

  await code.getByRole('button', { name: '关闭' }).click();
  // The second request for a code stays unanswered, so the dialog has nothing to copy and must not
  // offer the earlier code.
  await page.route('**/code/getCode', () => {});
  await tap(page, '临时码');
  await expect(code.getByRole('button', { name: '复制' })).toBeDisabled();
});

/**
 * The const assertion keeps the first entries as literal types, which lets them index people
 * below.
 */
const workspaces = [
  ['recycler', '回收员', 'pages/recycler-about/recycle-index/recycle-index'],
  ['owner', '站点管理', 'pages/recycle-bin/site-management/site-management'],
] as const;
for (const [who, service, route] of workspaces)
  test(`the ${who} opens their workspace by ${service}`, async ({ page }) => {
    await openAs(page, people[who], my);
    await tap(page, service);
    await isAt(page, route);
  });

test('a user applies to become a recycler; their number is filled in, but not in the address', async ({
  page,
}) => {
  const phone = await register(page);
  await openAs(page, phone, my);
  await tap(page, '回收员');
  await isAt(page, 'pages/user-recycling-func/recycler-apply/recycler-apply');
  // A number such as 13912345678 has to appear as 139****5678.
  await expect(top(page).getByLabel('手机号')).toHaveValue(`${phone.slice(0, 3)}****${phone.slice(-4)}`);
  expect(page.url()).not.toContain(phone);
});

test("choosing a role that the user doesn't have opens its certification", async ({ page }) => {
  await openAs(page, await register(page), settings);
  await tap(page, '清理员认证');
  await expect(page).toHaveURL(/certification\?identy=cleaner$/);
});
