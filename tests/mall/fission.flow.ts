/*
 * Follows an invitation activity from the first packet to the rewards that friends bring. The
 * inviter and two friends have a context each; the friends open the copied link, accept as
 * visitors and log in afterwards. Eight more friends are made by requests alone, which is quicker
 * than driving their pages. The inviter then takes a balance reward and orders a free article, and
 * a second test covers the cash reward, which goes through the customer service.
 */
import { expect, test, type Page } from '@playwright/test';
import { logIn, loginByPassword, mallAs, openAs, register, saveAddress, toast, toLogin, top } from '../app';

const ACTIVITY = 'plugins/fission/index/index';
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name });

const accept = (page: Page) =>
  dialog(page, /见面礼/)
    .getByRole('button', { name: '立即领取' })
    .click();
const expectReward = (page: Page) => expect(top(page).getByText('恭喜您，获得红包')).toBeVisible();

/** Registers friends who have followed the link, by requests. */
async function registerFriends(page: Page, inviter: number, count: number) {
  // The friends are registered one after the other on the same page. Each request is sent as the
  // new user and names the inviter, who gets the credit.
  for (let at = 0; at < count; at++) {
    const { uuid } = await logIn(page, await register(page));
    await mallAs(page, uuid)('fission/activity', { activity_id: 0, is_open: 1, invite_user_id: inviter });
  }
}

test('friends who follow a link bring rewards: one is paid out, another is ordered for free', async ({
  browser,
}) => {
  // The numbers merely set the count. The contexts don't depend on each other, so they can be
  // created at the same time.
  const [me, first, second] = await Promise.all(
    [1, 2, 3].map(async () => (await browser.newContext()).newPage()),
  );
  // Only the inviter's page reads the clipboard, so the friends need no permission.
  await me!.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const { id, uuid } = await openAs(me!, await register(me!), ACTIVITY);
  await accept(me!);
  await expectReward(me!);
  await button(me!, '邀请好友').click();
  // The pattern allows for spaces between the reward's name and its state.
  await expect(button(me!, /现金红包 *已获得/)).toBeVisible();
  await dialog(me!, '邀请好友').getByRole('button', { name: '生成海报' }).click();
  await dialog(me!, '邀请好友').getByRole('button', { name: '复制链接' }).click();
  await toast(me!, '链接已复制');
  const link = await me!.evaluate(() => navigator.clipboard.readText());

  // Visitors see their reward before the login.
  for (const friend of [first!, second!]) {
    // Registering yields a phone number but no session in the page: the friend follows the link as
    // a visitor, and logs in with that number after accepting.
    const phone = await register(friend);
    await friend.goto(link);
    await accept(friend);
    await toLogin(friend);
    await loginByPassword(friend, phone);
    await expectReward(friend);
  }

  // The user who returns from sharing sees the new friends.
  await dialog(me!, '邀请好友').getByRole('button', { name: '关闭' }).click();
  await button(me!, '领取记录').click();
  await expect(top(me!).getByText('未领取')).toHaveCount(1);
  // Together with the two who used the link this makes ten friends. They join while the inviter is
  // on the records page, so going back has to fetch the new state.
  await registerFriends(me!, id, 8);
  await me!.goBack();
  await button(me!, /余额红包 *领取/).click();
  await expect(dialog(me!, '领取成功')).toContainText('10元');
  await dialog(me!, '领取成功').getByRole('button', { name: '立即使用' }).click();
  // The 10元 of the dialog must show up as 10.00 on the page it leads to.
  await expect(top(me!)).toContainText('10.00');
  await me!.goBack();

  await saveAddress(me!, uuid);
  await button(me!, /商品 *领取/).click();
  await dialog(me!, '领取成功').getByRole('button', { name: '免费下单' }).click();
  await button(me!, '到店自提').click();
  // The order goes through the usual checkout, with a sum of zero.
  await expect(top(me!).locator('footer .sum')).toContainText('0.00');
  await button(me!, '提交订单').click();
  await expect(top(me!).getByText('订单提交成功')).toBeVisible();
});

test('a cash reward is paid out after the user has contacted the customer service', async ({ page }) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await openAs(page, await register(page), ACTIVITY);
  await accept(page);
  await expectReward(page);
  // "Back" closes the packet once it has a history entry.
  await page.waitForFunction(() => history.state.over);
  // Without an entry of its own for the packet, this step would leave the activity instead of
  // closing the packet.
  await page.goBack();
  await button(page, '领取记录').click();
  await button(page, /未领取/).click();
  await dialog(page, '添加客服兑换奖品').getByRole('button', { name: '复制微信号' }).click();
  await toast(page, '复制成功');
  await dialog(page, '添加客服兑换奖品').getByRole('button', { name: '关闭' }).click();
  // The record changes its state without a reload, once the number has been copied and the dialog
  // closed.
  await expect(top(page).getByText('已领取')).toBeVisible();
});
