/*
 * Drives the home tab in a browser and checks what the user sees when answers are stored, delayed,
 * refused or replaced. Where a test needs a special answer, it puts a handler in front of the
 * request, and it has to do so before the page opens or reloads, because a request that has
 * already left isn't caught. Two patterns recur: an empty handler leaves a request pending for
 * good, and a handler that awaits a promise holds it until the test resolves that promise. Of
 * several handlers for the same request, the one added last decides, so a later step can replace
 * an earlier answer. The steps within a test build on each other and can't be reordered.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  button,
  isAt,
  loginByPassword,
  open,
  openAs,
  people,
  register,
  tap,
  toLogin,
  top,
} from '../app';
import { appName } from '@/resources/base/operator';

const HOME = 'pages/index/index';

/** Answers requests to a path in place of the server, for this page only. */
const answerWith = (page: Page, path: string | RegExp, json: unknown) =>
  page.route(path, (route) => route.fulfill({ json }));

// The first visit gets real answers and the second gets none, so what is visible after the reload
// can only come from what the app has kept.
test('the home tab shows its last content at once at the next start', async ({ page }) => {
  await open(page, HOME);
  await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
  await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
  await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
  // Without `exact`, a longer amount that contains this text, such as 11200积分, would match as
  // well.
  await expect(page.getByText('1200积分', { exact: true })).toBeVisible();

  // The handler neither answers nor aborts, so the requests stay open. Aborting them would show
  // how the page treats a failure, not how it bridges the wait.
  await page.route(/carousel|notice|integral_mall/, () => {});
  await page.reload();
  await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
  await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
  await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
});

test('the home tab can read its answers before the types of all other answers have loaded', async ({
  page,
}) => {
  // The types of all other answers are still loading.
  await page.route(/assets\/told/, () => {});
  // If the tab waited for the files held back above, none of these texts would appear and the
  // first expectation would time out.
  await openAs(page, people.resident, HOME);
  await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
  await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
  await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
});

// The button below the banner and the notices serves as a gauge: its distance from the top changes
// as soon as anything above it grows or shrinks. It is measured while loading, after the failure
// and after the retry, and has to be the same each time.
test('the home tab reserves the space of content that is loading or missing', async ({ page }) => {
  const height = async () => (await button(page, '扫一扫').boundingBox())!.y;
  let cut = () => {};
  // The function given to a promise runs at once, so `cut` is already the real resolver when the
  // handler is added. Once it has been called, later requests abort without a wait.
  const failing = new Promise<void>((resolve) => (cut = resolve));
  await page.route(/carousel|notice/, (route) => failing.then(() => route.abort()));
  await open(page, HOME);
  const loading = await height();
  cut();
  // Waits until the failure is on the page. Measured right after `cut()`, the height could still
  // be that of the loading state.
  await expect(button(page, '重试公告')).toContainText('–');
  // A failure must not read as "there are no notices".
  await expect(page.getByText('暂无公告')).toBeHidden();
  expect(await height()).toBe(loading);

  // The pattern has to equal the one given to `route`. Otherwise the handler would stay and abort
  // the retry too.
  await page.unroute(/carousel|notice/);
  await tap(page, '重试');
  await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
  await expect(page.getByText(`【${appName}公告】`).first()).toBeVisible();
  expect(await height()).toBe(loading);
});

// Each pair holds a page with banners and the label of a button below them, whose position shows
// how much space they take. The loop declares one test for each pair.
for (const [route, below] of [
  [HOME, '扫一扫'],
  ['pages/activity/index/index', '查看更多 >'],
  ['pages/shop/vorn-mall-index/vorn-mall-index', '时令果蔬'],
] as const)
  test(`${route} reserves no space for banners if there were none the last time`, async ({ page }) => {
    const height = async () => (await button(page, below).boundingBox())!.y;
    await answerWith(page, '**/carousel/get', { code: 200, data: { list: [] } });
    await open(page, route);
    await answered(page);
    const bare = await height();

    // This handler takes precedence over the empty list above. The banner request now stays open,
    // so the page can only go by what it learned the last time.
    await page.route('**/carousel/get', () => {});
    await page.reload();
    // Compared once, without a retry: an expectation that polls would also accept a page that
    // first leaves a gap and closes it later.
    expect(await height()).toBe(bare);
  });

test('the header takes on the colour of the first three banners, and its own colour with all others', async ({
  page,
}) => {
  // The fourth banner has the same picture as the first, so its place in the list is what sets it
  // apart.
  const list = [1, 2, 3, 1].map((n) => ({ imgUrl: `/images/banners/home-${n}.png`, link: '#', linkType: 0 }));
  await answerWith(page, '**/carousel/get', { code: 200, data: { list } });
  // The page records the colours itself: on a busy machine the test would miss some of them.
  await page.addInitScript(() => {
    const colours: string[] = [];
    // The page shares the array itself, not a copy, so a later `evaluate` reads what has been
    // recorded up to then.
    Object.assign(window, { colours });
    new MutationObserver(() => {
      const bar = document.querySelector('header');
      const colour = bar && getComputedStyle(bar).getPropertyValue('--banner');
      // Skips the time before a header exists or has a colour, and records a colour only when it
      // differs from the last one. Two banners in a row with the same colour leave one entry.
      if (colour && colour !== colours.at(-1)) colours.push(colour);
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['style'] });
  });
  await open(page, HOME);
  // The banners go on turning, so the array keeps growing. Only the first four entries can be
  // compared with a fixed list.
  const colours = () => page.evaluate(() => (window as unknown as { colours: string[] }).colours.slice(0, 4));
  const defaultColour = await page.evaluate(() => getComputedStyle(document.body).getPropertyValue('--mark'));
  // Custom properties are read as plain text, so the colours have to match in spelling and case.
  // The run begins with the default colour and has to return to it at the fourth banner.
  await expect.poll(colours).toEqual([defaultColour, '#F49592', '#3775F6', defaultColour]);
  // The banner links to '#', so a click on it must not leave the tab.
  await page.getByRole('button', { name: '第4张' }).click();
  await isAt(page, HOME);
});

test('the banner moves on once its next picture has loaded', async ({ page }) => {
  const list = [1, 2].map((n) => ({ imgUrl: `/images/banners/home-${n}.png`, link: '#', linkType: 0 }));
  await answerWith(page, '**/carousel/get', { code: 200, data: { list } });
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route('**/home-2.png', (route) => released.then(() => route.continue()));
  // The wait begins before the page opens, or the request could pass unnoticed. It ends when the
  // request is sent, while the picture itself is still held back.
  const openUntilAnswered = page.waitForRequest('**/home-2.png');
  await open(page, HOME);
  await openUntilAnswered;
  // A fixed wait is needed because the first banner is visible from the start: without it the next
  // check would pass at once and prove nothing.
  await page.waitForTimeout(2500);
  await expect(page.getByRole('button', { name: '第1张' })).toBeVisible();
  release();
  await expect(page.getByRole('button', { name: '第2张' })).toBeVisible();
});

test('without a login only the government services open', async ({ page }) => {
  await open(page, HOME);
  for (const name of ['扫一扫', '二维码', 'AI识别', '临时码', '积分兑换', '知识竞赛', '周边服务']) {
    await tap(page, name);
    await expect(page.getByText('登录提示')).toBeVisible();
    await page.getByRole('button', { name: '关闭' }).click();
    // The prompt must be gone before the next tap. Otherwise the next service could pass thanks to
    // the prompt of the one before.
    await expect(page.getByText('登录提示')).toBeHidden();
  }
  await tap(page, '政务服务');
  await expect(page.frameLocator('iframe').getByRole('heading', { name: '政务服务' })).toBeVisible();
});

test('a new resident can postpone the certification, and a badge reminds of it', async ({ page }) => {
  await openAs(page, await register(page), HOME);
  const prompt = page.getByText('认证提示');
  await page.getByRole('button', { name: '去认证' }).click();
  await isAt(page, 'pages/owner/certification/certification');
  // Going to the certification doesn't count as postponing it, so the prompt is there again on
  // return. Closing it does count: after a change of tabs it stays away until the badge is tapped.
  await page.goBack();
  await expect(prompt).toBeVisible();
  await page.getByRole('button', { name: '关闭' }).click();

  await page.getByRole('button', { name: '我的' }).click();
  await isAt(page, 'pages/my/my');
  await page.getByRole('button', { name: '首页' }).click();
  await isAt(page, HOME);
  await expect(prompt).toBeHidden();
  await top(page).getByRole('button', { name: '去认证' }).click();
  await expect(prompt).toBeVisible();
});

test('after a login for a code, the code is shown, and then the prompt for the certification', async ({
  page,
}) => {
  const phone = await register(page);
  await open(page, HOME);
  await tap(page, '临时码');
  await toLogin(page);
  await loginByPassword(page, phone);
  await expect(page.getByRole('dialog').getByLabel(/^\d{4}$/)).toBeVisible();
  // Checked while the code is open, so the prompt has to wait its turn instead of lying over or
  // under the code.
  await expect(page.getByText('认证提示')).toBeHidden();
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await expect(page.getByText('认证提示')).toBeVisible();
});

test('after a login for a page, the page opens, and "back" shows the prompt for the certification', async ({
  page,
}) => {
  const phone = await register(page);
  await open(page, HOME);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  // Begins to wait before the tap, since the script of the page may be requested at any moment
  // after it.
  const wanted = page.waitForRequest('**/assets/recognition-*.js');
  await page.route('**/assets/recognition-*.js', (route) => released.then(() => route.continue()));
  await tap(page, 'AI识别');
  await toLogin(page);
  await loginByPassword(page, phone);
  await wanted;
  await answered(page);
  // Here the login is done, but the wanted page can't open yet because its script is held back.
  // The prompt must not use this gap to appear on the home tab.
  await expect(page.getByText('认证提示')).toBeHidden();
  release();
  await isAt(page, 'pages/garbage/recognition/recognition');
  await page.goBack();
  await expect(page.getByText('认证提示')).toBeVisible();
});

test('the back office can switch codes on and off', async ({ page }) => {
  await openAs(page, people.resident, HOME);
  await tap(page, '临时码');
  // Shows that the code opens with the server's own answer, so that the refusal below is due to
  // the replaced one.
  await expect(page.getByRole('dialog').getByLabel(/^\d{4}$/)).toBeVisible();

  await answerWith(page, '**/control/data', { code: 200, data: [{ controlCode: '0' }] });
  await page.reload();
  for (const name of ['临时码', '二维码']) {
    await tap(page, name);
    await expect(page.getByText('该功能暂未开通')).toBeVisible();
    await page.getByRole('button', { name: '返回' }).click();
  }
});

test('a service that waits for the server shows that it is loading, and opens nothing if the user has gone on', async ({
  page,
}) => {
  for (const name of ['二维码', '临时码']) {
    let release = () => {};
    // Each pass needs a new promise. The handler of the first pass stays registered with its
    // promise resolved, but the newer one takes precedence and holds the request again.
    const released = new Promise<void>((resolve) => (release = resolve));
    await page.route('**/control/data', (route) => released.then(() => route.continue()));
    await openAs(page, people.resident, HOME);
    await page.reload();
    await tap(page, name);
    await expect(page.getByText('加载中...')).toBeVisible();
    await tap(page, '搜索关键词');
    await isAt(page, 'pages/base-search/index/index');
    // Set up before `release()`, or the response could arrive before anyone waits for it.
    const responseReceived = page.waitForResponse('**/control/data');
    release();
    // A response counts as received once its headers are there; `finished()` also waits for its
    // body. Only then could the app wrongly open something over the search.
    await (await responseReceived).finished();
    await answered(page);
    await isAt(page, 'pages/base-search/index/index');
    await page.goBack();
    await isAt(page, HOME);
    await expect(page.getByText('加载中...')).toBeHidden();
    await expect(page.getByRole('dialog')).toBeHidden();
  }
  // An entry that only opens a page doesn't block the others.
  await page.route('**/assets/cats-*.js', () => {});
  await tap(page, '周边服务');
  // The script of the first page never arrives, so its entry is still loading when the next one is
  // tapped.
  await expect(page.locator('.opening')).toHaveCount(1);
  await tap(page, '知识竞赛');
  await isAt(page, 'pages/knowledge/index/index');
});

test('the app tells that the mall has ended a login, but only if the mall had accepted it before', async ({
  page,
}) => {
  /** Opens the page, and waits until the mall has answered whether it accepts the login. */
  const asked = async (look: () => Promise<unknown>) => {
    // Waiting has to begin before `look` runs. Answers given by a handler count as responses too,
    // so this works with and without a replaced answer.
    const responseReceived = page.waitForResponse(/mch_status/);
    await look();
    await responseReceived;
    await answered(page);
  };
  await answerWith(page, /mch_status/, { code: -1, msg: '请先登录' });
  await asked(() => openAs(page, people.resident, HOME));
  await expect(page.getByText('在其他设备登录')).toBeHidden();
  // Lets the real answer through, which accepts the login. This is the step that makes the same
  // refusal count as an ended login further below.
  await page.unroute(/mch_status/);
  await asked(() => page.reload());

  // An expired login doesn't mean that another phone has logged in.
  await answerWith(page, /mch_status/, { code: -1, msg: '登录已过期' });
  await asked(() => page.reload());
  await expect(page.getByText('在其他设备登录')).toBeHidden();

  await answerWith(page, /mch_status/, { code: -1, msg: '请先登录' });
  await page.reload();
  await expect(page.getByText('在其他设备登录')).toBeVisible();
  await page.getByRole('button', { name: '重新登录' }).click();
  await expect(page.getByText('在其他设备登录')).toBeHidden();
});

test('pulling the page down refreshes it, and a failure isn’t called a success', async ({ page }) => {
  await open(page, HOME);
  await expect(page.getByText('阳台绿植小盆栽')).toBeVisible();
  // Playwright's own touchscreen only taps, so the drag is sent through the DevTools protocol,
  // which needs a Chromium browser.
  const phone = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 200, y }] });
  const pull = async () => {
    await touch('touchStart', 380);
    // Moves the finger from 380 down to 640 in 13 steps of 20 pixels, so that the page sees a drag
    // and not a jump.
    for (let y = 400; y <= 640; y += 20) await touch('touchMove', y);
    await touch('touchEnd');
  };
  const success = page.getByText('已刷新');

  let isAnswered = false;
  await page.route('**/notice/system', async (route) => {
    // Answers only once the loading sign is visible, which proves that the pull started a refresh
    // and keeps the sign from passing unseen.
    await expect(page.locator('.van-pull-refresh__loading')).toBeVisible();
    await route.fulfill({ status: 500, json: { code: 500, message: '系统繁忙' } });
    isAnswered = true;
  });
  await pull();
  // Without this, the check that the loading sign is hidden could pass before the pull had any
  // effect.
  await expect.poll(() => isAnswered).toBe(true);
  await expect(page.locator('.van-pull-refresh__loading')).toBeHidden();
  // Looks once, on purpose: `toBeHidden` would wait for a wrong success message to fade and then
  // pass.
  expect(await success.isVisible()).toBe(false);

  const list = [{ id: 1, headline: '今晚停水通知', time: '', content: '', haveRead: 0 }];
  await answerWith(page, '**/notice/system', { code: 200, data: { list, lastPage: 1 } });
  await pull();
  await expect(success).toBeVisible();
  await expect(page.getByText('今晚停水通知')).toBeVisible();
  // The refresh has to replace the goods, not add them a second time.
  await expect(page.getByText('阳台绿植小盆栽')).toHaveCount(1);
});

test('the search finds screens, stations, articles and goods', async ({ page }) => {
  const search = async (text: string) => {
    await top(page).getByRole('searchbox').fill(text);
    await page.keyboard.press('Enter');
  };
  const results = () => top(page).locator('main button');

  await open(page, HOME);
  await top(page).getByRole('button', { name: '搜索关键词' }).click();
  await search('业主');
  // An array has to match the buttons in number, order and text, so a further result would fail as
  // well.
  await expect(results()).toHaveText(['认证业主', '关联业主']);
  await search('');
  await expect(results()).toHaveCount(14);
  await search('火箭');
  await expect(page.getByText('这里按名称查找页面')).toBeVisible();
  // A click fails if several buttons match, so it also proves that exactly one way out is offered
  // when nothing is found.
  await results().click();
  await isAt(page, 'pages/garbage/index/index');
  await page.goBack();
  // Some keyboards add a space after a word.
  await search('收藏 ');
  await results().click();
  await expect(page.getByText('暂无收藏')).toBeVisible();

  for (const [type, text, found] of [
    ['2', '茶', '茉莉花茶'],
    ['3', '冰箱', '旧冰箱搬不动？让回收员上门来'],
    ['4', '滨江', '滨江花园站'],
  ] as const) {
    await open(page, `pages/base-search/index/index?type=${type}`);
    await search(text);
    await expect(results().first()).toContainText(found);
  }
  // Uses the results of the last pass, so the row for the stations has to remain the last one.
  await results().first().click();
  await isAt(page, /recycle-site-detail/);
});

test('drop points load once the phone is located', async ({ page, context }) => {
  await context.clearPermissions();
  await open(page, 'pages/drop-point/drop-point');
  await expect(page.getByText('暂无定位服务')).toBeVisible();
  // The app's first request for the position was refused, before the user changes their mind.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('rejectLocal'))).toBeTruthy();
  await context.grantPermissions(['geolocation']);
  await page.getByRole('button', { name: '去开启' }).click();
  await expect(page.getByText('和平里小区')).toBeVisible();
  await page.getByText('和平里小区').click();
  await expect(page.getByRole('button', { name: '在地图中打开' })).toBeVisible();
});
