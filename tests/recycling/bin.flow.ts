/*
 * Drops at a smart bin are played through in the browser: a code is scanned or a bin's page is
 * opened, the app talks to the bin over a WebSocket whose address ends in `/access`, and the user
 * sees a result, a refusal or a request to scan again. Some flows leave that socket to the server,
 * while others answer in its place through `simulateBins`, which has to be set up before the app
 * connects. Where minutes have to pass, the page's clock is installed before the app is opened and
 * then moved forward by hand.
 */
import { expect, test, type Page, type WebSocketRoute } from '@playwright/test';
import { answered, isAt, open, openAs, register, toast, toLogin, top } from '../app';

const HOME = 'pages/index/index';
/**
 * The text in a bin's QR code is JSON with the bin's id. Other texts and unknown ids are refused
 * with different messages.
 */
const BIN = '{"id":"bin-1"}';

/**
 * Opening home brings up something with a "关闭" button, which is closed here. A flow that reaches
 * home again after a reload has to close it once more.
 */
async function openHome(page: Page) {
  await openAs(page, await register(page), HOME);
  await page.getByRole('button', { name: '关闭' }).click();
}

async function openScanner(page: Page) {
  await top(page).getByRole('button', { name: '扫一扫' }).click();
  await isAt(page, 'pages/scan/scan');
}

/**
 * The text field stands in for the camera, and Enter submits what a QR code would contain. Home
 * has to be in front, because the scanner is opened from there.
 */
async function scan(page: Page, text = BIN) {
  await openScanner(page);
  await top(page).getByPlaceholder('输入二维码').fill(text);
  await page.keyboard.press('Enter');
}

/** Simulates the smart bins: each connection gets the next of these lists of answers, and breaks if there is none. */
const simulateBins = (page: Page, answers: (string[] | undefined)[], then = (_: WebSocketRoute) => {}) =>
  page.routeWebSocket(/\/access$/, (bin) => {
    // The caller's own array is used up, one entry per connection, so automatic reconnections
    // count too. Both an `undefined` entry and the end of the array close the connection, while an
    // empty list keeps it open but silent.
    const replies = answers.shift();
    if (!replies) return void bin.close();
    // Nothing is sent before the page's first message. `then` gets the connection after the
    // replies, so that a flow can keep it and break it later.
    bin.onMessage(() => {
      replies.forEach((reply) => bin.send(reply));
      then(bin);
    });
  });
const goAhead = JSON.stringify({ code: 200 });
const report = (object: string, type = 0) => JSON.stringify({ object, aiEntity: { type } });

test('a drop at a smart bin shows its photo and earns two points', async ({ page }) => {
  await openHome(page);
  await scan(page);
  await expect(top(page).getByRole('heading', { name: '投放成功' })).toBeVisible();
  const earned = page.getByRole('dialog', { name: '获得积分' });
  await expect(earned).toContainText('+2');
  await earned.getByRole('button', { name: '关闭' }).click();
  const photo = top(page).getByRole('img', { name: '投放的照片' });
  // A picture that failed to load can be visible too, but its natural width stays 0.
  await expect.poll(() => photo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await page.reload();
  await expect(photo).toBeVisible();
  await earned.getByRole('button', { name: '关闭' }).click();

  await top(page).getByRole('button', { name: '返回' }).click();
  await isAt(page, HOME);
  await page.getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: '我的' }).click();
  // The whole text is compared: 2 and not 4, so the reload above hasn't counted the drop twice.
  await expect(top(page).getByRole('button', { name: '分类积分' })).toHaveText('2 分类积分');
});

test('the compartment is chosen on a page of its own', async ({ page }) => {
  await openAs(page, await register(page), 'pages/garbage-delivery/garbage-delivery?xid=bin-2');
  await top(page).getByRole('button', { name: '投放有害垃圾' }).click();
  await expect(top(page).getByRole('heading', { name: '投放成功' })).toBeVisible();
  await expect(top(page).getByText('有害垃圾').first()).toBeVisible();
});

/** Simulates a camera, which sees nothing until the page sets `seen`. */
const simulateCamera = (code: string) => {
  // This function runs within the page, before the app's scripts. It can't reach the constants of
  // this module, only its argument and the browser's own objects.
  const eye = document.createElement('canvas');
  const picture = new Image();
  const now = window as { seen?: boolean; track?: MediaStreamTrack };
  picture.src = code;
  picture.onload = () => Object.assign(eye, { width: picture.width, height: picture.height });
  // Repainting every 50 ms keeps new frames coming to the captured stream, black ones until `seen`
  // is set.
  setInterval(() => {
    const pen = eye.getContext('2d')!;
    pen.fillRect(0, 0, eye.width, eye.height);
    if (now.seen) pen.drawImage(picture, 0, 0);
  }, 50);
  // Each call makes a new stream and keeps its track on `window`, where the flow can still read
  // the state after the app has stopped it.
  navigator.mediaDevices.getUserMedia = async () => {
    const stream = eye.captureStream();
    now.track = stream.getTracks()[0];
    return stream;
  };
};

test('a code is read from a picture and by the camera, which is switched off afterwards', async ({
  page,
}) => {
  await page.goto('/local/bins');
  const code = await page.locator('figure').first().screenshot();
  // Init scripts work only for pages loaded later, so this has to come before `openHome`. The same
  // screenshot serves as the camera's view and as the picked file.
  await page.addInitScript(simulateCamera, `data:image/png;base64,${code.toString('base64')}`);
  const cameraState = () => page.evaluate(() => (window as { track?: MediaStreamTrack }).track?.readyState);
  const delivering = top(page).getByRole('heading', { name: '投放中' });

  await simulateBins(page, [[goAhead], [goAhead]]);
  await openHome(page);
  await openScanner(page);
  await expect.poll(cameraState).toBe('live');
  const picker = page.waitForEvent('filechooser');
  await top(page).getByRole('button', { name: '选择二维码图片' }).click();
  await (await picker).setFiles({ name: 'code.png', mimeType: 'image/png', buffer: code });
  await expect(delivering).toBeVisible();
  await expect.poll(cameraState).toBe('ended');

  await top(page).getByRole('button', { name: '返回' }).click();
  await openScanner(page);
  await expect.poll(cameraState).toBe('live');
  // `seen` is set only on the second visit to the scanner. The first delivery can therefore have
  // come only from the picked picture.
  await page.evaluate(() => Object.assign(window, { seen: true }));
  await expect(delivering).toBeVisible();
  await expect.poll(cameraState).toBe('ended');
});

test('a code that no bin accepts is refused with a message', async ({ page }) => {
  await openHome(page);
  await scan(page, 'https://example.com');
  await toast(page, '这不是智能回收箱的二维码');
  await scan(page, '{"id":"elsewhere"}');
  await toast(page, '没有找到这个回收箱');
  await isAt(page, HOME);
});

test('scanning another code of the app opens its page', async ({ page }) => {
  await openHome(page);
  const sharer = () => page.evaluate(() => localStorage.getItem('tempParentId'));
  const activity = { path: '/plugins/community/activity/activity', id: 1, middleman_id: 1, user_id: 1 };
  const params = JSON.stringify(activity);
  const query = new URLSearchParams({ scene: 'share', params });
  await scan(page, `https://example.com/#/pages/mall-index/mall-index?${query}`);
  await isAt(page, 'plugins/community/activity/activity');
  await expect(top(page)).toContainText('林晓梅 团长');
  // The sharer comes from `user_id` within `params` here. In the invitation below, `user_id`
  // stands beside `params` and counts as well.
  expect(await sharer()).toBe('1');

  await page.goBack();
  const product = 'pages/shop/shop-product-detail/shop-product-detail';
  await scan(page, `https://example.com/#/${product}?scene=1`);
  await isAt(page, product);
  await expect(top(page)).toContainText('红富士苹果');

  await page.goBack();
  // Old codes have the app's home page in their address, and mean the mall's.
  const invitation = new URLSearchParams({
    user_id: '2',
    scene: 'share',
    params: '{"path":"pages/index/index"}',
  });
  await scan(page, `https://example.com/#/pages/mall-index/mall-index?${invitation}`);
  await isAt(page, 'pages/mall-index/mall-index');
  // Until the new code has been dealt with, the value is still "1" from the first one, so it is
  // polled.
  await expect.poll(sharer).toBe('2');
});

test('if the connection is lost at any stage, the app returns home', async ({ page }) => {
  // The first connection breaks while the code is checked: the app connects again by itself.
  const answers = [undefined, [], [goAhead]];
  const connected: WebSocketRoute[] = [];
  await simulateBins(page, answers, (bin) => connected.push(bin));
  await openHome(page);
  // The first scan uses up `undefined` and the empty list, and so stays at "连接中". The second gets
  // the go-ahead and reaches "投放中".
  for (const seen of ['连接中', '投放中']) {
    await scan(page);
    await expect(page.getByText(seen).first()).toBeVisible();
    // The page shows this text before the simulated bin has received the request.
    await expect.poll(() => connected.length).toBe(1);
    // Taking the connection out of the list makes the check for a length of 1 valid in the next
    // round too.
    await connected.pop()!.close();
    await toast(page, '回收箱连接中断，请重新扫码');
    await isAt(page, HOME);
  }
});

test('a drop counts, even if the phone has lost the connection after the bin had begun', async ({ page }) => {
  await page.routeWebSocket(/\/access$/, (phone) => {
    const bin = phone.connectToServer();
    // With this handler, Playwright no longer forwards the server's messages by itself, so each is
    // passed on by hand. Messages from the phone still go through without help.
    bin.onMessage((text) => {
      phone.send(text);
      if (!String(text).includes('识别成功')) return;
      void phone.close();
      void bin.close();
    });
  });
  await openHome(page);
  await scan(page);
  const messageDialog = page.getByRole('alertdialog').filter({ hasText: '投放结果请看投放记录' });
  await expect(messageDialog).toBeVisible();
  await isAt(page, HOME);
  await messageDialog.getByRole('button', { name: '查看记录' }).click();
  await isAt(page, 'pages/owner/record/record');
  // The record may appear later than the page, so each try reloads it. The short timeout keeps a
  // try from waiting long on an outdated list.
  await expect(async () => {
    await page.reload();
    await expect(top(page)).toContainText('+2', { timeout: 1000 });
  }).toPass();
});

const FORM = 'pages/advice/advice';
/**
 * Changing only the hash moves the app to another page without loading it anew, so a running visit
 * to a bin goes on.
 */
const link = (page: Page, route: string) => page.evaluate((route) => (location.hash = `/${route}`), route);
/**
 * The app asks before it drops a form with text in it, so something must have been written before
 * this is called.
 */
async function leaveForm(page: Page) {
  await page.goBack();
  await page.getByRole('button', { name: '离开' }).click();
}

test('a user who has left the page of a visit to a bin sees its result on the way back', async ({ page }) => {
  await page.clock.install();
  const connected: WebSocketRoute[] = [];
  const photo = report('https://example.com/drop.png');
  await simulateBins(page, [[goAhead], [goAhead], [goAhead, photo]], (bin) => connected.push(bin));
  await openHome(page);
  const words = top(page).getByRole('textbox').first();
  const writeElsewhere = async () => {
    await link(page, FORM);
    await isAt(page, FORM);
    await words.fill('写了一半');
  };
  const stays = async () => {
    await answered(page);
    await isAt(page, FORM);
    await expect(words).toHaveValue('写了一半');
  };

  // A visit fails in two ways: the connection breaks, or three minutes pass without a report.
  // Either way the form stays in front, and the message waits until the user leaves it.
  for (const end of [() => connected.at(-1)!.close(), () => page.clock.fastForward(180_000)]) {
    await scan(page);
    await expect(top(page).getByText('投放中')).toBeVisible();
    await writeElsewhere();
    await end();
    await stays();
    await leaveForm(page);
    await toast(page, '请重新扫码');
    await isAt(page, HOME);
  }

  await scan(page);
  await expect(top(page).getByText('投放成功')).toBeVisible();
  await writeElsewhere();
  // Half an hour is ten times the limit for a running visit, yet a finished one keeps its result.
  await page.clock.fastForward(1_800_000);
  await stays();
  await leaveForm(page);
  await expect(top(page).getByText('投放成功')).toBeVisible();
});

test("the page of a visit opens over the user's current page, and keeps that page as it was", async ({
  page,
}) => {
  let arrive = () => {};
  const released = new Promise<void>((resolve) => (arrive = resolve));
  const requestSent = page.waitForRequest('**/assets/delivering-*.js');
  // The script of the visit's page is held back until `arrive` is called, so the connection can
  // break while that page is still loading.
  await page.route('**/assets/delivering-*.js', (route) => released.then(() => route.continue()));
  const connected: WebSocketRoute[] = [];
  await simulateBins(page, [[goAhead]], (bin) => connected.push(bin));
  await openHome(page);
  await scan(page);
  await requestSent;
  await link(page, FORM);
  await isAt(page, FORM);
  await top(page).getByRole('textbox').first().fill('写了一半');
  await connected[0]!.close();
  arrive();
  await toast(page, '回收箱连接中断，请重新扫码');
  await isAt(page, FORM);
  await expect(top(page).getByRole('textbox').first()).toHaveValue('写了一半');
});

test('the page of a bin doesn’t time out while its user logs in', async ({ page }) => {
  await page.clock.install();
  await open(page, 'pages/garbage-delivery/garbage-delivery?xid=bin-2');
  await top(page).getByRole('button', { name: '投放厨余垃圾' }).click();
  await toLogin(page);
  await page.clock.fastForward(180_000);
  await answered(page);
  await isAt(page, 'pages/owner/login/login');
  await page.goBack();
  await isAt(page, 'pages/garbage-delivery/garbage-delivery');
  // The same three minutes that changed nothing during the login now lead home: the limit applies
  // once the bin's page is in front again.
  await page.clock.fastForward(180_000);
  await isAt(page, HOME);
});

test("the app gives up waiting for a bin that doesn't answer", async ({ page }) => {
  await page.clock.install();
  // The first bin accepts the connection but stays silent, which the app bears for 15 seconds. The
  // second gives the go-ahead without a report, for which the limit is 180 seconds. The third is
  // cut off by a reload.
  await simulateBins(page, [[], [goAhead], [goAhead]]);
  await openHome(page);
  await scan(page);
  await expect(page.getByText('连接中')).toBeVisible();
  await page.clock.fastForward(15_000);
  await toast(page, '回收箱没有响应，请重新扫码');

  await scan(page);
  await expect(top(page).getByText('投放中')).toBeVisible();
  await page.clock.fastForward(180_000);
  await toast(page, '回收箱没有响应，请重新扫码');
  await isAt(page, HOME);

  await scan(page);
  await expect(top(page).getByText('投放中')).toBeVisible();
  await page.reload();
  await toast(page, '回收箱连接中断，请重新扫码');
  await isAt(page, HOME);
});
