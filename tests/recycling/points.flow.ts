/*
 * Checks the points page, where a user's own points, the family's and those of a chosen month have
 * separate records, and the community that the ranking asks for. The tests log in before or on the
 * page, switch tabs or months, and look for records that belong to one view and not to another.
 * They rely on records already stored for `people.resident`, so the expected texts and numbers
 * must match those data.
 */
import { expect, test } from '@playwright/test';
import { loginByPassword, open, openAs, people, top } from '../app';

test('the points of a user, of their family and of a month each have their records', async ({ page }) => {
  // Some servers write the points that a family has spent without a minus sign.
  await page.route('**/integralRecode/family?**', async (route) => {
    const answer = await (await route.fetch()).json();
    // Turns a spent -236 into 236. The page must then put the minus sign there itself, as the
    // check for '-236' further down demands.
    for (const record of answer.content) record.num = Math.abs(record.num);
    await route.fulfill({ json: answer });
  });
  await openAs(page, people.resident, 'pages/integral/index/index');
  // A locator is looked up anew at each use, so this one serves whichever tab is open.
  const records = top(page).getByText(/^投放/);
  await expect(records.first()).toBeVisible();
  await top(page).getByRole('tab', { name: '家庭积分' }).click();
  await expect(records.first()).toBeVisible();
  // The oldest records load when the user scrolls.
  await expect(async () => {
    // Scrolling to the last loaded record makes the page fetch older ones, after which another
    // record is the last. The short timeouts let `toPass` repeat this quickly until the oldest
    // record is there.
    await records.last().scrollIntoViewIfNeeded({ timeout: 1000 });
    await expect(top(page).getByText('家庭成员认证奖励')).toBeVisible({ timeout: 500 });
  }).toPass();
  await expect(top(page).getByText('-236')).toBeVisible();
  await top(page).getByRole('tab', { name: '个人积分' }).click();
  await expect(records.first()).toBeVisible();
  // Checked after a record is visible, because an empty list would pass as well.
  await expect(top(page).getByText('家庭成员认证奖励')).toBeHidden();
});

test('a visitor who logs in on the page sees their own points, and their family’s', async ({ page }) => {
  await open(page, 'pages/integral/index/index');
  await top(page).getByRole('button', { name: '去登录' }).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await loginByPassword(page, people.resident);
  // The records must appear after the login without the page being opened again.
  await expect(top(page).getByText(/^投放/).first()).toBeVisible();
  await top(page).getByRole('tab', { name: '家庭积分' }).click();
  await expect(top(page).getByText(/^投放/).first()).toBeVisible();
});

test('the points of a month include purchases', async ({ page }) => {
  await openAs(page, people.resident, 'pages/integral/index/index');
  const bought = top(page).getByText('购买抽纸一提');
  const drops = top(page).getByText(/^投放/);
  await expect(drops.first()).toBeVisible();
  // The demo data have a purchase 52 days before the first start.
  const day = new Date(Date.now() - 52 * 86_400_000);
  // The month is taken in Shanghai time, which can differ from the machine's near midnight. A
  // start on 10 May gives 19 March, hence "3月".
  const month = day.toLocaleDateString('zh-CN', { month: 'numeric', timeZone: 'Asia/Shanghai' });
  await top(page)
    .getByRole('button', { name: /^\d+月$/ })
    .click();
  // Without `exact`, "1月" would also match "11月".
  await top(page).getByRole('button', { name: month, exact: true }).last().click();
  await expect(bought).toBeVisible();
  await expect(drops.first()).toBeVisible();
});

test('a link to the ranking, opened on a new phone, shows the nearest community', async ({ page }) => {
  // Starts listening before the page opens, as the request could otherwise be over before anyone
  // waits for it.
  const requestSent = page.waitForRequest(/getTop/);
  await open(page, 'pages/owner/ranking/ranking');
  const near = await page.request.post('/housing/getHousing', {
    data: { longitude: 116.397, latitude: 39.909 },
  });
  const [{ id }] = (await near.json()).data;
  // Query parameters are strings, so the id is converted before the comparison.
  expect(new URL((await requestSent).url()).searchParams.get('housingId')).toBe(String(id));
});
