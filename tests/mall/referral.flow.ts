/*
 * Checks that a newly registered user is credited to the person whose shared link they opened
 * first. linkOf copies a share link through the page's own dialog, and broughtBy asks the mall
 * whom it has stored. The friend opens one link, registers and logs in, then opens a second link,
 * which must change nothing.
 */
import { expect, test, type Page } from '@playwright/test';
import { agree, isAt, mallAs, open, openAs, PASSWORD, people, register, tap, toast, top } from '../app';

/** The link by which this user shares an article of the mall. */
async function linkOf(page: Page, phone: string) {
  // Without these permissions readText would be refused when the copied link is read back.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await openAs(page, phone, 'pages/topic/topic?id=9');
  await tap(page, '分享');
  await page.getByRole('button', { name: '复制链接' }).click();
  await toast(page, '链接已复制');
  return page.evaluate(() => navigator.clipboard.readText());
}

/** The user who has brought the current one, as stored by the mall. */
async function broughtBy(page: Page) {
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('accessToken')!));
  return (await mallAs(page, token)('user/user_info')).identity.parent_name;
}

test('a new user who follows a shared link belongs to its sharer, also after following another one', async ({
  browser,
}) => {
  // Separate contexts keep the three users' storage apart, so no login or remembered sharer leaks
  // between them.
  const [sharer, other, friend] = await Promise.all(
    [1, 2, 3].map(async () => (await browser.newContext()).newPage()),
  );
  const [first, second] = [await linkOf(sharer!, people.resident), await linkOf(other!, people.recycler)];
  const follow = async (link: string) => {
    await friend!.goto(link);
    await isAt(friend!, 'pages/topic/topic');
  };

  await follow(first);
  const phone = await register(friend!);
  await open(friend!, 'pages/owner/login/login');
  await friend!.getByPlaceholder('请输入手机号').fill(phone);
  await friend!.getByPlaceholder('请输入密码').fill(PASSWORD);
  await agree(top(friend!));
  await friend!.getByRole('button', { name: '登录', exact: true }).click();
  await isAt(friend!, 'pages/topic/topic');
  await expect.poll(() => broughtBy(friend!)).toBe('林晓梅');

  await follow(second);
  // The wait is registered before the reload, so a fast answer can't be missed. The stored sharer
  // is read after the page has started afresh with the second link.
  const responseReceived = friend!.waitForResponse(/topic(%2F|\/)detail/);
  await friend!.reload();
  await responseReceived;
  expect(await broughtBy(friend!)).toBe('林晓梅');
});
