/*
 * Passes cards between users in a real browser, and looks at their codes, states and posters.
 * `shareCard` turns a card in the list into a link through the clipboard, and other contexts open
 * that link as friends or visitors. The tests then compare the views of giver and receiver,
 * including pages that were loaded before the card changed hands. The remaining ones check what is
 * left visible after a logout and what an empty list offers.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import { agree, isAt, open, openAs, people, register, settled, toast, top } from '../app';
import { shownToKeep } from '../poster';
import { appName } from '@/resources/base/operator';

const LIST = 'pages/card/index/index';
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
/**
 * Finds a card by any text in its row, so a state such as 已转赠 works as well as a name.
 */
const row = (page: Page, name: string) => top(page).getByRole('article').filter({ hasText: name });
/**
 * Clicks at once and answers a promise, unlike the two helpers above, which answer locators.
 */
const tab = (page: Page, name: string) => top(page).getByRole('tab', { name }).click();

async function newUser(browser: Browser) {
  // `shareCard` reads the link from the clipboard, which the browser allows only with these
  // permissions.
  const context = await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'] });
  return context.newPage();
}

/** Shares a card from the list, and answers its link. */
async function shareCard(page: Page, card: string) {
  // Has to start from the list. It closes the sharing dialog but stays on the page of the card,
  // where the caller goes on.
  await button(page, card).click();
  await button(page, '送给好友').click();
  await page.getByRole('button', { name: '复制链接' }).click();
  await toast(page, '链接已复制');
  await page.getByRole('button', { name: '关闭' }).click();
  return page.evaluate(() => navigator.clipboard.readText());
}

test('a card is passed on, and only one of two users who tap at the same time gets it', async ({
  browser,
}) => {
  const [giver, one, other, visitor] = await Promise.all([1, 2, 3, 4].map(() => newUser(browser)));
  await openAs(giver!, people.recycler, LIST);
  const link = await shareCard(giver!, '每周一束鲜花卡');

  const friends = [one!, other!];
  // Both friends are logged in and see the card before either taps, so that the two requests below
  // start together.
  for (const friend of friends) {
    await openAs(friend, await register(friend));
    await friend.goto(link);
    await expect(top(friend).getByRole('heading', { name: '领取卡券' })).toBeVisible();
  }
  await Promise.all(friends.map((friend) => button(friend, '立即领取').click()));
  const states = friends.map((friend) =>
    top(friend).getByRole('heading', { name: /这是您的卡券|来晚了一步/ }),
  );
  // Both answers must be there before a heading is read, as it decides who is who.
  for (const state of states) await expect(state).toBeVisible();
  // If `one` got the card, the order stays. Otherwise the pair is turned round, and `first` is the
  // new holder in both cases.
  const [first, second] = (await states[0]!.textContent()) === '这是您的卡券' ? friends : [other!, one!];
  await expect(top(second!).getByText('该卡券已被领取')).toBeVisible();

  // The giver's page still shows the card.
  await button(giver!, '二维码').click();
  await toast(giver!, '该卡券已被领取');
  await expect(button(giver!, '送给好友')).toBeHidden();
  await giver!.goBack();
  await expect(row(giver!, '每周一束鲜花卡')).toContainText('已转赠');
  await expect(button(giver!, '二维码')).toBeHidden();

  await button(first!, '查看我的卡券').click();
  // The new holder passes the card on a second time, now to someone who isn't logged in.
  await visitor!.goto(await shareCard(first!, '每周一束鲜花卡'));
  // Some servers also answer the user who has just taken the card that it is gone.
  let isTaken = false;
  await visitor!.route(/card(%2F|\/)give/, async (route) => {
    if (isTaken) return route.fulfill({ json: { code: 1, msg: '该卡券已被领取' } });
    const response = await route.fetch();
    // Turns true after the first successful receipt, and later requests end at the check above.
    // The real answer is passed on unchanged.
    isTaken = route.request().url().includes('receive=1') && (await response.json()).code === 0;
    await route.fulfill({ response });
  });
  await button(visitor!, '立即领取').click();
  await visitor!.getByRole('button', { name: '去登录' }).click();
  const login = visitor!.getByRole('dialog', { name: `欢迎登录${appName}` });
  // The terms have to be accepted before the login button is used. The card is then received
  // without another tap.
  await agree(login);
  await login.getByRole('button', { name: '本机号码一键登录' }).click();
  await toast(visitor!, '领取成功');
  await expect(top(visitor!).getByRole('heading', { name: '这是您的卡券' })).toBeVisible();
  // Lets the server answer for itself again. The giver's old link must stay used up after the card
  // has moved on twice.
  await visitor!.unrouteAll();
  await visitor!.goto(link);
  await expect(top(visitor!).getByText('该卡券已被领取')).toBeVisible();
});

test("cards are listed by state, and a card's code can be shown to the store, and saved", async ({
  page,
}) => {
  // Installed before the page opens, so that its timers run on the test's clock and two minutes
  // can pass at once below.
  await page.clock.install();
  await openAs(page, people.resident, LIST);
  // Parallel tests may have given this user another such card.
  await expect(row(page, '已转赠')).toContainText(/每周一束鲜花卡.*剩余4次/);
  await row(page, '洗剪吹卡').getByRole('button', { name: '二维码' }).click();
  const code = page.getByRole('dialog', { name: '卡券二维码' });
  const picture = code.getByRole('img', { name: '二维码' });
  // Waits for a source that isn't empty, as the picture may appear before its code is ready.
  await expect(picture).toHaveAttribute('src', /./);
  const first = (await picture.getAttribute('src'))!;
  await page.clock.runFor('02:00');
  // A code shown for two minutes must have been renewed.
  await expect(picture).not.toHaveAttribute('src', first);
  await code.getByRole('button', { name: '保存图片' }).click();
  expect(await shownToKeep(page)).not.toHaveLength(0);
  // A click by coordinates doesn't wait for movement to end, so the page has to come to rest
  // first. The spot lies beside the dialog and closes it.
  await settled(page);
  await page.mouse.click(20, 100);
  await expect(code).toBeHidden();
  await isAt(page, LIST);

  await button(page, '邻里自习室单日卡').click();
  // This card may be used by its holder alone, so it has no button for giving it away.
  await expect(top(page).getByText('请本人使用')).toBeVisible();
  await expect(button(page, '送给好友')).toBeHidden();
  await page.goBack();
  await tab(page, '已使用');
  await expect(row(page, '羽毛球场')).toContainText('剩余0次');
  await expect(row(page, '洗剪吹卡')).toBeHidden();
  await tab(page, '已过期');
  await expect(row(page, '早餐卡')).toContainText('未核销2次');
});

test("the poster of a card isn't visible after its holder’s logout", async ({ page }) => {
  await openAs(page, people.resident, LIST);
  await button(page, '洗剪吹卡').click();
  await button(page, '送给好友').click();
  await page.getByRole('button', { name: '生成海报' }).click();
  const poster = button(page, '查看海报');
  await expect(poster).toBeVisible();
  await open(page, 'pages/setting/index/index');
  await button(page, '退出登录').click();
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  // The logout leads back to the poster's page, which still lay below the settings.
  await isAt(page, 'pages/poster/poster');
  // Waits for the login hint first, since the poster would also count as hidden on a page not yet
  // drawn.
  await expect(top(page).getByText('请先登录')).toBeVisible();
  await expect(poster).toBeHidden();
});

test('a user without cards is shown the way to the mall', async ({ page }) => {
  await openAs(page, await register(page), LIST);
  await expect(top(page).getByText('暂无未使用卡券~')).toBeVisible();
  await button(page, '去逛逛').click();
  await isAt(page, 'pages/mall-index/mall-index');
});
