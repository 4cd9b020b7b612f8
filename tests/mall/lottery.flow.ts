/*
 * Plays prize draws in a real browser, with several users in separate contexts. `callOperator`
 * starts a draw that lasts long enough for everyone to enter, and later shortens it so that it
 * ends during the test. The users enter through `openBox`, which expects the dialog that follows a
 * successful entry. Other tests make requests fail, or use a new user without points, to see what
 * the page says and whether the entry counts.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  isAt,
  logIn,
  loginByPassword,
  onlyFirst,
  open,
  openAs,
  register,
  saveAddress,
  tap,
  toast,
  toLogin,
  top,
} from '../app';
import { savePoster } from '../poster';

const dialogOf = (page: Page, name: string) => page.getByRole('dialog', { name });
const pageOf = (draw: number) => `plugins/lottery/goods/goods?lottery_id=${draw}`;

/** Lets the mall's operator start a draw, or end it. */
async function callOperator(page: Page, data: object) {
  const answer = await page.request.post('/local/lottery', { data });
  return (await answer.json()).data?.id as number;
}

/** Registers a user with an address. */
async function neighbour(page: Page) {
  const phone = await register(page);
  await saveAddress(page, (await logIn(page, phone)).uuid);
  return phone;
}

/**
 * Call it right after an entry, while the dialog is open. It leaves the lucky code open, which has
 * at least eight digits.
 */
async function openBox(page: Page) {
  await dialogOf(page, '参与成功').getByRole('button', { name: '打开幸运盒' }).click();
  await expect(dialogOf(page, '您的幸运码')).toContainText(/\d{8}/);
}

test('three users enter a draw, one by a link; it ends while they look, and the winner orders the prize for free', async ({
  browser,
}) => {
  // Each phone has its own context, as pages in one context would share a login.
  const phones = await Promise.all([1, 2, 3, 4].map(async () => (await browser.newContext()).newPage()));
  const [first, friend, third, visitor] = phones as [Page, Page, Page, Page];
  await first.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  // 3000 seconds are more than the entries need, so the draw can't end before all three users are
  // in.
  const draw = await callOperator(first, { seconds: 3000, goods: '双层便当盒' });

  await openAs(first, await neighbour(first), pageOf(draw));
  await tap(first, '立即抽奖');
  await openBox(first);
  await dialogOf(first, '您的幸运码').getByRole('button', { name: '邀请好友' }).click();
  await toast(first, '链接已复制，快去发给好友吧');
  const link = await first.evaluate(() => navigator.clipboard.readText());

  // The account exists before the link is opened, but the page still asks for a login. The entry
  // then goes on without a second tap on the button.
  const phone = await neighbour(friend);
  await friend.goto(link);
  await tap(friend, '立即抽奖');
  await toLogin(friend);
  await loginByPassword(friend, phone);
  await openBox(friend);
  await openAs(third, await neighbour(third), pageOf(draw));
  await tap(third, '立即抽奖');
  await openBox(third);

  // The same draw now ends in 12 seconds. The reloads let the three pages count down to the new
  // end, and the visitor's page opens with it.
  await callOperator(first, { id: draw, seconds: 12 });
  const people = [first, friend, third];
  for (const page of people) await page.reload();
  await open(visitor, pageOf(draw));
  // Each click waits until its button says that the draw is over, so no fixed pause is needed.
  await Promise.all([...people, visitor].map((page) => tap(page, '已开奖')));
  await expect(top(visitor).getByText('中奖幸运码')).toBeVisible();
  const results = await Promise.all(
    people.map((page) =>
      top(page)
        .getByRole('heading', { name: /中奖了|未中奖/ })
        .textContent(),
    ),
  );
  // The results are in the order of `people`, so an index finds the page that belongs to a
  // heading.
  const winners = people.filter((_, at) => results[at]!.includes('恭喜'));
  // Chance decides who wins, so the test asks just for one winner among three. The cast below
  // relies on this.
  expect(winners).toHaveLength(1);

  const [winner] = winners as [Page];
  await tap(winner, '领取奖品');
  // The order already has an address because `neighbour` saved one for each entrant.
  await expect(top(winner)).toContainText('和平路36号');
  await expect(top(winner).locator('footer .sum')).toContainText('0.00');
  await tap(winner, '提交订单');
  await expect(top(winner).getByText('订单提交成功')).toBeVisible();
  // Holds whoever has won, since the friend entered by the link of the first user.
  await open(first, `plugins/lottery/lucky-code/lucky-code?lottery_id=${draw}`);
  await expect(top(first).getByRole('heading', { name: '好友带来的幸运码' })).toBeVisible();
});

test('a friend who scans a draw’s poster with the app brings its sharer another code', async ({
  page,
  browser,
}) => {
  // A poster leads to the latest draw of its goods; no parallel test uses these goods.
  const draw = await callOperator(page, { seconds: 3000, goods: '抗风长柄伞' });
  await openAs(page, await register(page), pageOf(draw));
  await tap(page, '立即抽奖');
  await openBox(page);
  await page.goBack();
  await tap(page, '分享');
  // The poster is saved only once its picture is visible.
  await expect(page.getByRole('img', { name: /的海报$/ })).toBeVisible();
  const { link } = await savePoster(page);

  const friend = await (await browser.newContext()).newPage();
  await openAs(friend, await register(friend));
  await friend.getByRole('button', { name: '关闭' }).click();
  await tap(friend, '扫一扫');
  // The code's content is typed in, as the test has no camera to scan it with.
  await top(friend).getByPlaceholder('输入二维码').fill(link);
  await friend.keyboard.press('Enter');
  await tap(friend, '立即抽奖');
  await openBox(friend);

  await open(page, `plugins/lottery/lucky-code/lucky-code?lottery_id=${draw}`);
  await expect(top(page).getByRole('heading', { name: '好友带来的幸运码' })).toBeVisible();
});

test('the page of a draw stays open if the mall is busy, and then unreachable, when the draw ends', async ({
  page,
}) => {
  const draw = await callOperator(page, { seconds: 3000, goods: '双层便当盒' });
  await openAs(page, await register(page), pageOf(draw));
  await tap(page, '立即抽奖');
  await openBox(page);
  await callOperator(page, { id: draw, seconds: 12 });
  const DETAIL = 'plugins/lottery/detail/detail';
  await open(page, `${DETAIL}?lottery_id=${draw}`);
  // The page has to be complete before requests fail, as the test is about the end of the draw and
  // not about the first load.
  await expect(top(page).getByRole('heading', { name: '等待开奖' })).toBeVisible();
  // Counts by full address, so each different request fails twice: first with status 500, then
  // without a connection. The third attempt goes through.
  const asked = new Map<string, number>();
  let told = 0;
  await page.route(/index\.php/, async (route, request) => {
    const before = asked.get(request.url()) ?? 0;
    asked.set(request.url(), before + 1);
    if (!before) return route.fulfill({ status: 500 });
    if (before === 1) return route.abort();
    // Looks for an error message just after two failures, before the good answer could replace it.
    told += await page.getByText('网络错误').count();
    return route.fallback();
  });
  // Without an intercepted request, `told` would stay 0 and prove nothing.
  await expect.poll(() => asked.size).toBeGreaterThan(0);
  await expect(top(page).getByRole('heading', { name: /中奖了|未中奖/ })).toBeVisible();
  expect(told).toBe(0);
  await isAt(page, DETAIL);
});

test('a user with too few points sees how many are missing', async ({ page }) => {
  const draw = await callOperator(page, { seconds: 3000, points: 20, goods: '双层便当盒' });
  await openAs(page, await register(page), pageOf(draw));
  await tap(page, '立即抽奖');
  await expect(dialogOf(page, '参与抽奖')).toContainText('20积分');
  await dialogOf(page, '参与抽奖').getByRole('button', { name: '确定参与' }).click();
  // The new user has no points, so the whole price of 20 is missing. The button stays enabled for
  // another try.
  await toast(page, '商城积分不足，还差20积分');
  await expect(button(page, '立即抽奖')).toBeEnabled();
});

test('a user has entered a draw even if the answer was lost', async ({ page }) => {
  const draw = await callOperator(page, { seconds: 3000, goods: '双层便当盒' });
  await openAs(page, await register(page), pageOf(draw));
  await onlyFirst(page, /lottery.join/, async (route) => {
    // The request does reach the mall, which notes the entry. Aborting afterwards drops the
    // answer, so the page sees a network error.
    await route.fetch();
    await route.abort();
  });
  await tap(page, '立即抽奖');
  // The page has to find out by itself that the entry counts. The dialog of a normal entry doesn't
  // appear.
  await expect(button(page, '邀请好友提高中奖率')).toBeVisible();
  await expect(dialogOf(page, '参与成功')).toBeHidden();
});
