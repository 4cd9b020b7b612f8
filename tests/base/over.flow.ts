/*
 * Checks what happens to overlays, loading masks and unfinished requests when the user leaves the
 * page they belong to. Many tests hold a request back with `holdRequests`, leave the page, often
 * with `follow` and the function it returns, and then release the answer. A wait for the response
 * has to start before the release, or the response could be missed. Afterwards the late answer
 * must not disturb the page that is now shown.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, open, openAs, people, register, swipe, toast, top } from '../app';
import { inFull } from '../inFull';

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first().click();

/** Opens another page as a link does. The returned function goes back. */
async function follow(page: Page, route: string) {
  // Remembered so that the returned function can check that going back leads to this very page.
  const before = await top(page).getAttribute('data-route');
  await page.evaluate((route) => (location.hash = `/${route}`), route);
  await isAt(page, route);
  return async () => {
    await page.goBack();
    await isAt(page, before!);
  };
}
const ABOUT = 'pages/about/index/index';

test('overlays close with their page, unanswered', async ({ page }) => {
  await openAs(page, await register(page), 'pages/owner/person/person');
  const name = top(page).getByLabel('名字');
  // The name is loaded from the server. Read too early, `before` would be empty.
  await expect(name).not.toHaveValue('');
  const before = await name.inputValue();
  // Each function brings up one overlay and returns its locator. They run in this order: the
  // question comes first because it needs the profile page that is already open.
  const openOverlay = {
    async question() {
      await name.fill('周小满');
      // The question appears when the field loses the focus, not while typing.
      await name.blur();
      return page.getByRole('alertdialog').getByText('是否修改昵称？');
    },
    async sheet() {
      await open(page, 'pages/setting/index/index');
      await tap(page, '退出登录');
      return page.getByRole('dialog', { name: '请选择' });
    },
    async photo() {
      await open(page, 'pages/goods/goods?id=1');
      await top(page).locator('.slide.shown img').first().click();
      return page.locator('.van-image-preview');
    },
  };
  for (const [what, ask] of Object.entries(openOverlay)) {
    const over = await ask();
    await expect(over).toBeVisible();
    const back = await follow(page, ABOUT);
    await expect(over).toBeHidden();
    await back();
    // The page is shown again, but its overlay must not come back with it.
    await expect(over).toBeHidden();
    // An unanswered question counts as a refusal, so the field returns to the old name.
    if (what === 'question') await expect(name).toHaveValue(before);
  }
});

test("swiping a sheet down doesn't refresh the page below", async ({ page }) => {
  await openAs(page, people.resident, 'pages/integral/index/index');
  await tap(page, '规则');
  const sheet = page.getByRole('dialog', { name: '积分规则' });
  await expect(sheet).toBeVisible();
  await answered(page);
  // Recording starts only after the page's own requests were answered, so what it collects stems
  // from the swipe.
  const sentRequests: string[] = [];
  // Ignores the request for the district, which the app may send at any time.
  page.on(
    'request',
    (request) =>
      request.resourceType() === 'fetch' &&
      !/geocode/.test(request.url()) &&
      sentRequests.push(request.url()),
  );
  await swipe(page, sheet, 'down');
  await answered(page);
  await expect(sheet).toBeInViewport();
  expect(sentRequests).toEqual([]);

  await page.keyboard.press('Escape');
  await expect(sheet).toBeHidden();
  // The counterpart: the same gesture on the page itself does refresh it. Without this, the empty
  // list above could merely mean that the swipe had no effect.
  await swipe(page, top(page).getByRole('main'), 'down');
  await expect.poll(() => sentRequests).not.toEqual([]);
});

test('the login prompt closes with the page that has opened it', async ({ page }) => {
  await open(page, 'pages/index/index');
  await tap(page, '扫一扫');
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  await expect(prompt).toBeVisible();
  const back = await follow(page, ABOUT);
  await expect(prompt).toBeHidden();
  await back();
  await expect(prompt).toBeHidden();
  // Closing the prompt has cancelled the action, so the next tap opens it again.
  await tap(page, '扫一扫');
  await expect(prompt).toBeVisible();
});

/** Holds requests to a path back, until the returned function is called. */
async function holdRequests(page: Page, path: string | RegExp) {
  let release = () => {};
  // A promise runs its function at once, so `release` is already the real one when it is returned.
  // Once called, it also lets all later requests to the path through without delay.
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route(path, (route) => released.then(() => route.continue()));
  return release;
}

test("an action that ends late doesn't remove the loading mask of the next page", async ({ page }) => {
  const { uuid: token } = await openAs(page, await register(page));
  for (const userName of ['周小满', '周大山']) {
    const place = { address: '滨江公园', detailed: '滨江路1号', longitude: 116.397, latitude: 39.909 };
    const data = { userName, phone: '010-12345678', acquiescent: 1, ...place };
    // Creates the addresses directly on the server, with the user's token, instead of through the
    // form.
    await page.request.post('/recycle/addAddress', {
      headers: { token },
      data: inFull('/recycle/addAddress', data),
    });
  }
  // Separate holds, so that the first action can end while the second is still running.
  const setDefault = await holdRequests(page, '**/recycle/tolerant');
  const take = await holdRequests(page, '**/getUserGoodsCoupon');

  await open(page, 'pages/shop/address-list/address-list');
  await top(page).getByRole('radio', { name: '设为默认' }).last().click();
  await expect(page.getByText('设置中...')).toBeVisible();
  await follow(page, 'pages/shop/shop-coupon/shop-coupon');
  await expect(page.getByText('设置中...')).toBeHidden();
  await tap(page, '领取');
  const mask = page.getByText('正在领取');
  await expect(mask).toBeVisible();
  const set = page.waitForResponse('**/recycle/tolerant');
  // Ends the action of the page that was left, while the mask of the coupon page is showing.
  setDefault();
  await (await set).finished();
  // Gives the app time to handle the answer. The mask is visible already, so the next check would
  // otherwise pass before anything could remove it.
  await page.waitForTimeout(300);
  await expect(mask).toBeVisible();
  take();
  await toast(page, '领取成功');
});

const MY = 'pages/my/my';
const STATION = 'pages/recycle-bin/site-management/site-management';

test('a user who goes back while a page finds out that it must redirect stays where they are', async ({
  page,
}) => {
  await openAs(page, await register(page), MY);
  for (const [route, asked] of [
    [STATION, /getRecycleBin/],
    ['plugins/region/update/update', /region(%2F|\/)status/],
  ] as const) {
    const answer = await holdRequests(page, asked);
    const waits = page.waitForRequest(asked);
    const back = await follow(page, route);
    // The page must have asked before the user goes back, or there would be no late answer to
    // test.
    await waits;
    await back();
    const responseReceived = page.waitForResponse(asked);
    answer();
    await (await responseReceived).finished();
    // A redirect that doesn't happen can't be awaited, so the test allows half a second for a
    // wrong one.
    await page.waitForTimeout(500);
    await isAt(page, MY);
  }
});

test('the profile asks about a changed name before it closes', async ({ page }) => {
  await openAs(page, await register(page), MY);
  // The browser's way back and the app's own button must both ask.
  for (const [called, goBack] of [
    ['周小满', () => page.goBack()],
    ['周大山', () => tap(page, '返回')],
  ] as const) {
    await page.evaluate(() => (location.hash = '/pages/owner/person/person'));
    const name = top(page).getByLabel('名字');
    // Waits for the stored name, so that its arrival can't overwrite what is filled in next.
    await expect(name).not.toHaveValue('');
    await name.fill(called);
    await goBack();
    const question = page.getByRole('alertdialog').filter({ hasText: '是否修改昵称？' });
    await expect(question).toBeVisible();
    await isAt(page, 'pages/owner/person/person');
    await question.getByRole('button', { name: /^确/ }).click();
    await isAt(page, MY);
    await expect(top(page)).toContainText(called);
  }
});

/** Sends a new name, which reaches the server once `letGo` is called. */
async function sendNewName(page: Page) {
  await openAs(page, await register(page), MY);
  await page.evaluate(() => (location.hash = '/pages/owner/person/person'));
  const name = top(page).getByLabel('名字');
  await expect(name).not.toHaveValue('');
  const before = await name.inputValue();
  const question = page.getByRole('alertdialog').filter({ hasText: '是否修改昵称？' });
  const agree = () => question.getByRole('button', { name: /^确/ }).click();
  const renameCalls = /updatepersonal/;
  // Set up before the user agrees, since agreeing sends the request.
  const answer = await holdRequests(page, renameCalls);
  await name.fill('周小满');
  await name.blur();
  const first = page.waitForResponse(renameCalls);
  await agree();
  // Returns once the first answer has arrived and the app's requests have been answered. Any later
  // change of name then passes without being held.
  async function letGo() {
    answer();
    await (await first).finished();
    await answered(page);
  }
  return { name, before, question, agree, letGo };
}

test('a name that is being sent is asked about, and sent, only once', async ({ page }) => {
  const { question, letGo } = await sendNewName(page);
  await page.goBack();
  await isAt(page, MY);
  // The field holds the name that is already on its way, so going back has nothing to ask.
  await expect(question).toBeHidden();
  await letGo();
  await expect(top(page)).toContainText('周小满');
});

test('a name that is changed back while another one is being sent is saved', async ({ page }) => {
  const { name, before, agree, letGo } = await sendNewName(page);
  // The field now equals the name that the server still has, but not the one that is about to
  // arrive there.
  await name.fill(before);
  await letGo();
  // The late answer must not replace what the user has typed since.
  await expect(name).toHaveValue(before);
  await page.goBack();
  // The server now has "周小满", so the old name is a change again and needs consent.
  await agree();
  await isAt(page, MY);
  await expect(top(page)).toContainText(before);
});

test('a name that is corrected while another one is being sent is saved, even if the user goes back', async ({
  page,
}) => {
  const { name, agree, letGo } = await sendNewName(page);
  await name.fill('周大山');
  await page.goBack();
  // Agrees while the first name is still held. The second must be saved after it, or "周小满" would
  // win in the end.
  await agree();
  await letGo();
  await isAt(page, MY);
  await expect(top(page)).toContainText('周大山');
});

test('a user who has left a page isn’t asked for its payment', async ({ page }) => {
  await openAs(page, await register(page), MY);
  const asked = /balance_recharge/;
  const back = await follow(page, 'pages/balance/recharge');
  const amount = top(page).getByPlaceholder('手动输入');
  await amount.fill('10');
  // Only the request for the recharge is held; the page itself has already loaded.
  const answer = await holdRequests(page, asked);
  const waits = page.waitForRequest(asked);
  await tap(page, '立即充值');
  await waits;
  await back();
  const responseReceived = page.waitForResponse(asked);
  answer();
  await (await responseReceived).finished();
  // The dialog is hidden anyway at first, so the check only means something after the app has had
  // time to open it.
  await page.waitForTimeout(1000);
  await expect(page.getByRole('dialog', { name: '支付方式' })).toBeHidden();
  await isAt(page, MY);
});
