import { expect, test, type Page, type WebSocketRoute } from '@playwright/test';
import { answered, isAt, open, openAs, register, toast, toLogin, top } from '../app';

const HOME = 'pages/index/index';
const BIN = '{"id":"bin-1"}';

async function openHome(page: Page) {
  await openAs(page, await register(page), HOME);
  await page.getByRole('button', { name: '关闭' }).click();
}

async function openScanner(page: Page) {
  await top(page).getByRole('button', { name: '扫一扫' }).click();
  await isAt(page, 'pages/scan/scan');
}

async function scan(page: Page, text = BIN) {
  await openScanner(page);
  await top(page).getByPlaceholder('输入二维码').fill(text);
  await page.keyboard.press('Enter');
}

/** Speaks in the place of the bins: each connection gets the next of these answers, and without one it breaks. */
const standIn = (page: Page, answers: (string[] | undefined)[], then = (_: WebSocketRoute) => {}) =>
  page.routeWebSocket(/\/access$/, (bin) => {
    const replies = answers.shift();
    if (!replies) return void bin.close();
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
  await expect.poll(() => photo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await page.reload();
  await expect(photo).toBeVisible();
  await earned.getByRole('button', { name: '关闭' }).click();

  await top(page).getByRole('button', { name: '返回' }).click();
  await isAt(page, HOME);
  await page.getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: '我的' }).click();
  await expect(top(page).getByRole('button', { name: '分类积分' })).toHaveText('2 分类积分');
});

test('the compartment is chosen on a page of its own', async ({ page }) => {
  await openAs(page, await register(page), 'pages/garbage-delivery/garbage-delivery?xid=bin-2');
  await top(page).getByRole('button', { name: '投放有害垃圾' }).click();
  await expect(top(page).getByRole('heading', { name: '投放成功' })).toBeVisible();
  await expect(top(page).getByText('有害垃圾').first()).toBeVisible();
});

/** Stands for a camera: it sees nothing until the page sets `seen`. */
const camera = (code: string) => {
  const eye = document.createElement('canvas');
  const picture = new Image();
  const now = window as { seen?: boolean; track?: MediaStreamTrack };
  picture.src = code;
  picture.onload = () => Object.assign(eye, { width: picture.width, height: picture.height });
  setInterval(() => {
    const pen = eye.getContext('2d')!;
    pen.fillRect(0, 0, eye.width, eye.height);
    if (now.seen) pen.drawImage(picture, 0, 0);
  }, 50);
  navigator.mediaDevices.getUserMedia = async () => {
    const stream = eye.captureStream();
    now.track = stream.getTracks()[0];
    return stream;
  };
};

test('a code is read from a picture and by the camera, which goes off after it', async ({ page }) => {
  await page.goto('/local/bins');
  const code = await page.locator('figure').first().screenshot();
  await page.addInitScript(camera, `data:image/png;base64,${code.toString('base64')}`);
  const cameraState = () => page.evaluate(() => (window as { track?: MediaStreamTrack }).track?.readyState);
  const delivering = top(page).getByRole('heading', { name: '投放中' });

  await standIn(page, [[goAhead], [goAhead]]);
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
  await page.evaluate(() => Object.assign(window, { seen: true }));
  await expect(delivering).toBeVisible();
  await expect.poll(cameraState).toBe('ended');
});

test('what no bin takes is refused with a word', async ({ page }) => {
  await openHome(page);
  await scan(page, 'https://example.com');
  await toast(page, '这不是智能回收箱的二维码');
  await scan(page, '{"id":"elsewhere"}');
  await toast(page, '没有找到这个回收箱');
  await isAt(page, HOME);
});

test('another code of the app opens its page', async ({ page }) => {
  await openHome(page);
  const sharer = () => page.evaluate(() => localStorage.getItem('tempParentId'));
  const activity = { path: '/plugins/community/activity/activity', id: 1, middleman_id: 1, user_id: 1 };
  const params = JSON.stringify(activity);
  const query = new URLSearchParams({ scene: 'share', params });
  await scan(page, `https://example.com/#/pages/mall-index/mall-index?${query}`);
  await isAt(page, 'plugins/community/activity/activity');
  await expect(top(page)).toContainText('林晓梅 团长');
  expect(await sharer()).toBe('1');

  await page.goBack();
  const product = 'pages/shop/shop-product-detail/shop-product-detail';
  await scan(page, `https://example.com/#/${product}?scene=1`);
  await isAt(page, product);
  await expect(top(page)).toContainText('红富士苹果');

  await page.goBack();
  // Old codes call the mall's home by the name of the app's.
  const invitation = new URLSearchParams({
    user_id: '2',
    scene: 'share',
    params: '{"path":"pages/index/index"}',
  });
  await scan(page, `https://example.com/#/pages/mall-index/mall-index?${invitation}`);
  await isAt(page, 'pages/mall-index/mall-index');
  await expect.poll(sharer).toBe('2');
});

test('a connection lost at any stage leads back home', async ({ page }) => {
  // The first one breaks while the code is looked for, which costs nothing.
  const answers = [undefined, [], [goAhead]];
  const connected: WebSocketRoute[] = [];
  await standIn(page, answers, (bin) => connected.push(bin));
  await openHome(page);
  for (const seen of ['连接中', '投放中']) {
    await scan(page);
    await expect(page.getByText(seen).first()).toBeVisible();
    // The page says so before the bin has heard of it.
    await expect.poll(() => connected.length).toBe(1);
    await connected.pop()!.close();
    await toast(page, '回收箱连接中断，请重新扫码');
    await isAt(page, HOME);
  }
});

test('what the bin has begun to take counts, though the phone has lost it since', async ({ page }) => {
  await page.routeWebSocket(/\/access$/, (phone) => {
    const bin = phone.connectToServer();
    bin.onMessage((text) => {
      phone.send(text);
      if (!String(text).includes('识别成功')) return;
      void phone.close();
      void bin.close();
    });
  });
  await openHome(page);
  await scan(page);
  const told = page.getByRole('alertdialog').filter({ hasText: '投放结果请看投放记录' });
  await expect(told).toBeVisible();
  await isAt(page, HOME);
  await told.getByRole('button', { name: '查看记录' }).click();
  await isAt(page, 'pages/owner/record/record');
  await expect(async () => {
    await page.reload();
    await expect(top(page)).toContainText('+2', { timeout: 1000 });
  }).toPass();
});

const FORM = 'pages/advice/advice';
const link = (page: Page, route: string) => page.evaluate((route) => (location.hash = `/${route}`), route);
async function leaveForm(page: Page) {
  await page.goBack();
  await page.getByRole('button', { name: '离开' }).click();
}

test('who has gone on from a bin stays there, and hears the end of it on the way back', async ({ page }) => {
  await page.clock.install();
  const connected: WebSocketRoute[] = [];
  const photo = report('https://example.com/drop.png');
  await standIn(page, [[goAhead], [goAhead], [goAhead, photo]], (bin) => connected.push(bin));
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
  await page.clock.fastForward(1_800_000);
  await stays();
  await leaveForm(page);
  await expect(top(page).getByText('投放成功')).toBeVisible();
});

test('the page of a visit comes to wherever its resident is, and leaves that as it was', async ({ page }) => {
  let arrive = () => {};
  const held = new Promise<void>((resolve) => (arrive = resolve));
  const asked = page.waitForRequest('**/assets/delivering-*.js');
  await page.route('**/assets/delivering-*.js', (route) => held.then(() => route.continue()));
  const connected: WebSocketRoute[] = [];
  await standIn(page, [[goAhead]], (bin) => connected.push(bin));
  await openHome(page);
  await scan(page);
  await asked;
  await link(page, FORM);
  await isAt(page, FORM);
  await top(page).getByRole('textbox').first().fill('写了一半');
  await connected[0]!.close();
  arrive();
  await toast(page, '回收箱连接中断，请重新扫码');
  await isAt(page, FORM);
  await expect(top(page).getByRole('textbox').first()).toHaveValue('写了一半');
});

test('who registers to open a compartment has all the time they need', async ({ page }) => {
  await page.clock.install();
  await open(page, 'pages/garbage-delivery/garbage-delivery?xid=bin-2');
  await top(page).getByRole('button', { name: '投放厨余垃圾' }).click();
  await toLogin(page);
  await page.clock.fastForward(180_000);
  await answered(page);
  await isAt(page, 'pages/owner/login/login');
  await page.goBack();
  await isAt(page, 'pages/garbage-delivery/garbage-delivery');
  await page.clock.fastForward(180_000);
  await isAt(page, HOME);
});

test('nobody waits for ever for a bin that has gone silent', async ({ page }) => {
  await page.clock.install();
  await standIn(page, [[], [goAhead], [goAhead]]);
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
