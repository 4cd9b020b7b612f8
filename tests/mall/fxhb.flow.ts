/*
 * Plays a shared red packet of 20.00 yuan through four browser contexts, so that each neighbour
 * can have a login of their own. The first opens it and copies the link, and the next two follow
 * that link until the money is split. The order matters: the fourth visits the same link after the
 * split, and so meets the end of it.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, loginByPassword, openAs, register, tap, toast, toFront, toLogin, top } from '../app';

const closed = (page: Page) => page.getByRole('dialog', { name: '红包' });
const asking = (page: Page) => page.getByRole('dialog', { name: '邀请好友' });

test('three neighbours open a red packet together, and a fourth is told that it is over, and opens another', async ({
  browser,
}) => {
  const permissions = ['clipboard-read', 'clipboard-write'];
  const [first, second, third, late] = (await Promise.all(
    [1, 2, 3, 4].map(async () => (await browser.newContext({ permissions })).newPage()),
  )) as [Page, Page, Page, Page];

  await openAs(first, await register(first), 'plugins/fxhb/detail/detail');
  await closed(first).getByRole('button', { name: '拆红包' }).click();
  await expect(asking(first)).toContainText('还差2个人即可拆红包');
  await asking(first).getByRole('button', { name: '邀请好友一起拆' }).click();
  await toast(first, '链接已复制');
  await expect(top(first)).toContainText('还差2人即可瓜分20.00元红包');
  const link = await first.evaluate(() => navigator.clipboard.readText());

  // The second user is registered but not yet logged in here, so opening the packet leads to the
  // login, and has to go on afterwards without another tap.
  const phone = await register(second);
  await second.goto(link);
  await closed(second).getByRole('button', { name: '拆红包' }).click();
  await toLogin(second);
  await loginByPassword(second, phone);
  await expect(asking(second)).toContainText('还差1个人即可拆红包');
  await toFront(first);
  await expect(top(first)).toContainText('还差1人');

  await openAs(third, await register(third));
  await third.goto(link);
  await expect(top(third)).toContainText('恭喜您，已成功瓜分红包');
  await toFront(first);
  await expect(top(first)).toContainText('恭喜您，已成功瓜分红包');
  const sums = await top(first).getByRole('listitem').locator('.sum').allTextContents();
  // The shares are parsed from text and added as floats, so the total is compared to within half a
  // hundredth and not exactly.
  expect(sums.reduce((sum, text) => sum + parseFloat(text), 0)).toBeCloseTo(20);
  await tap(first, '立即使用');
  await isAt(first, 'pages/goods/list');

  await openAs(late, await register(late));
  await late.goto(link);
  await expect(top(late)).toContainText('很遗憾，该红包已被瓜分完了');
  await tap(late, '拆一个新红包');
  await closed(late).getByRole('button', { name: '拆红包' }).click();
  await expect(asking(late)).toContainText('还差2个人即可拆红包');
});
