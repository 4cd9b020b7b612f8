/*
 * Runs the app in a browser as if it were installed on a phone. `startApp` installs
 * `simulateShell` ahead of the app's scripts, so that the app finds a Capacitor bridge whose calls
 * and listeners the tests reach through `window.asked` and `window.told`. Another `startApp` on
 * the same page plays a restart: everything on `window` is new, while `localStorage` keeps the
 * login and a form stored under `behindCamera`. The tests about photos rely on this: they leave
 * the app with a camera that never answers, start it again and compare the form.
 */
import { expect, test, type Locator, type Page } from '@playwright/test';
import { HOME } from '@/core/routes';
import { APP, buildApart, keepApart, ORIGIN } from '../apart';
import { getGoods, isAt, logIn, loginByPassword, openAs, payBy, people, register, toast, top } from '../app';
import { appName } from '@/resources/base/operator';

type Platform = 'android' | 'ios';

/**
 * Is passed into the browser, so it may only hold values that can be serialized. An empty object
 * stands for an Android phone on which neither a link nor a photo waits for the app.
 */
interface Start {
  /** The link that has started the app. */
  launched?: string;
  platform?: Platform;
  /** The photo that was taken when Android had ended the app behind the camera. */
  photo?: string;
}

/** Simulates the native part of the app, before the app's scripts run. Records all calls of plugins in `asked`. */
function simulateShell({ launched, platform = 'android', photo }: Start) {
  // Playwright sends this function to the browser as text, so it can use its argument and the
  // browser's globals, but no import or constant from outside. Only the plugins and methods in
  // this table are announced to Capacitor; a further one that the app needs has to be added here.
  const plugins: Record<string, Record<string, (options: never) => unknown>> = {
    App: { minimizeApp: () => {}, getLaunchUrl: () => launched && { url: launched } },
    Camera: {
      // `leaveForPhoto` sets `isShort` to play a camera behind which the app is ended: the promise
      // never settles. Otherwise a picture comes back at once.
      getPhoto: () =>
        'isShort' in window ? new Promise(() => {}) : { webPath: '/static/image/goods/wicker.png' },
      pickImages: () => new Promise(() => {}),
    },
    Filesystem: { rmdir: () => {} },
    SplashScreen: { hide: () => {} },
    Haptics: { impact: () => {}, vibrate: () => {} },
    Media: {
      getAlbumsPath: () => ({ path: '/media' }),
      // Plays a phone on which the album exists already; the app must go on and save the picture
      // in spite of the error.
      createAlbum: () => Promise.reject(new Error('Album already exists')),
      savePhoto: () => ({ filePath: '/media/1.png' }),
    },
  };
  const pluginCalls: unknown[] = [];
  // Keeps one listener per event: a later one for the same event replaces the earlier one.
  const listeners = new Map<string, (event: object) => void>();
  // Capacitor sends methods of the type `promise` to `nativePromise` and those of the type
  // `callback` to `nativeCallback`, which here is only `addListener`.
  const method = (name: string) => ({ name, rtype: 'promise' });
  // Capacitor recognizes the platform by `androidBridge` or by `webkit.messageHandlers.bridge`, so
  // just one of them is set, in line with `getPlatform`.
  Object.assign(window, {
    asked: pluginCalls,
    told: listeners,
    ...(platform === 'ios' ? { webkit: { messageHandlers: { bridge: {} } } } : { androidBridge: {} }),
    Capacitor: {
      getPlatform: () => platform,
      isNativePlatform: () => true,
      PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
        name,
        methods: [
          { name: 'addListener', rtype: 'callback' },
          ...[...Object.keys(methods), 'removeListener'].map(method),
        ],
      })),
      async nativePromise(plugin: string, method: string, options: never) {
        // Records the call before it runs, so that calls which fail or never return are found in
        // `asked` too.
        pluginCalls.push([plugin, method, options]);
        // `removeListener` is announced but not in the table; the optional call lets it resolve to
        // `undefined`.
        return plugins[plugin]![method]?.(options);
      },
      nativeCallback(
        _plugin: string,
        _method: string,
        { eventName }: { eventName: string },
        tell: (event: object) => void,
      ) {
        listeners.set(eventName, tell);
        // The link that has started the app is passed to the first listener.
        if (launched && eventName === 'appUrlOpen') tell({ url: launched });
        // Plays how Android hands the result of the camera to the newly started app: as an event,
        // since the promise of the original call is gone.
        if (photo && eventName === 'appRestoredResult')
          tell({ pluginId: 'Camera', methodName: 'getPhoto', success: true, data: { webPath: photo } });
        return eventName;
      },
    },
  });
}

/**
 * Init scripts run in every new document before its own scripts, so the shell is also there after
 * a reload. They must be added before `goto`.
 */
async function startApp(page: Page, how: Start = {}) {
  await keepApart(page);
  await page.addInitScript(simulateShell, how);
  // Without this flag the app opens its guide, as the test of a new iPhone app shows, which
  // therefore doesn't use `startApp`. Frames leave the flag alone.
  await page.addInitScript(() => parent === window && localStorage.setItem('launchFlag', 'true'));
  await page.goto(`${ORIGIN}/`);
  await expect(top(page)).toBeVisible();
}

const IPHONE = 'capacitor://localhost';
/**
 * Sends requests with the origin of an iPhone's app, to test that the servers allow it. Browsers can't open pages
 * there.
 */
const askAsIPhone = (page: Page, server: string) =>
  page.route(`${server}/**`, async (route) => {
    // A page can't choose its `Origin` header, so the request is sent from outside the browser
    // with the iPhone's origin.
    const response = await route.fetch({ headers: { ...route.request().headers(), origin: IPHONE } });
    const headers = response.headers();
    const allowed = ['*', IPHONE].includes(headers['access-control-allow-origin']!);
    // The browser still compares the answer with the page's real origin. If the server allows `*`
    // or the iPhone, the header therefore becomes `ORIGIN`; any other answer becomes `null`, which
    // the browser refuses, just as the phone would.
    await route.fulfill({
      response,
      headers: { ...headers, 'access-control-allow-origin': allowed ? ORIGIN : 'null' },
    });
  });

/**
 * Plays a link that arrives while the app is running. The app must have registered its listener
 * for `appUrlOpen` before, or the call throws.
 */
const openLink = (page: Page, url: string) =>
  page.evaluate(
    (url) =>
      (window as unknown as { told: Map<string, (event: object) => void> }).told.get('appUrlOpen')!({ url }),
    url,
  );
/**
 * Takes the last match in the document, as pages further down and dialogs can have buttons of the
 * same name. A string also matches a part of a name; a pattern such as `/^滨江公园/` is stricter.
 */
const tapIn = (page: Page) => (name: string | RegExp) => page.getByRole('button', { name }).last().click();

// Browsers ask for this permission if an app on this machine calls a server on it.
test.use({
  permissions: ['geolocation', 'local-network-access', 'microphone'],
  launchOptions: {
    executablePath: process.env.CHROMIUM,
    // Simulates a microphone that hears beeps.
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});
// Runs the tests one after the other in one worker; if one fails, the rest are skipped.
test.describe.configure({ mode: 'serial' });
test.beforeAll(buildApart);

test('a user logs in, pays, and finds a place on the map', async ({ page }) => {
  const phone = await register(page);
  await startApp(page);
  const tap = tapIn(page);

  // The user isn't logged in within the app yet, so the page asks for it first. The taps after the
  // login rely on the app coming back to this page.
  await openLink(page, `${APP}/#/pages/balance/recharge`);
  await tap('去登录');
  await loginByPassword(page, phone);
  await tap('200元');
  await tap('立即充值');
  await payBy(page, '支付宝');
  await expect(page.getByText('充值成功！')).toBeVisible();
  await tap('确定');

  await openLink(page, `${APP}/#/pages/shop/receiving-address/receiving-address`);
  await tap(/收货地址/);
  await top(page).getByRole('searchbox').fill('滨江公园');
  await page.keyboard.press('Enter');
  await tap(/^滨江公园/);
  await expect(top(page).locator('.leaflet-tile-loaded').first()).toBeVisible();
  await tap('完成');
  // The place chosen on the map must have been taken over into the address form.
  await expect(top(page).getByRole('button', { name: /收货地址.*滨江公园/ })).toBeVisible();

  // This phone has no app for maps.
  await openLink(page, `${APP}/#/pages/drop-point/drop-point`);
  await top(page).getByText('和平里小区').click();
  // Without an app for maps, the user is offered to copy the address instead.
  await expect(page.getByRole('button', { name: '复制地址' })).toBeVisible();
});

for (const platform of ['android', 'ios'] as const)
  test(`on ${platform} a user sends a photo and a voice message, and saves a picture and a poster`, async ({
    page,
    baseURL,
  }) => {
    const phone = await register(page);
    // Must come before the start, so that the app's first requests are also sent with the iPhone's
    // origin.
    if (platform === 'ios') await askAsIPhone(page, baseURL!);
    await startApp(page, { platform });
    const tap = tapIn(page);

    await openLink(page, `${APP}/#/pages/owner/person/person`);
    await tap('去登录');
    await loginByPassword(page, phone);
    await tap('头像');
    await tap('从相册选择');
    // An address below `/uploads/` proves that the picture has reached the server and isn't just a
    // local preview.
    await expect(top(page).locator(`img[src^="${baseURL}/uploads/"]`)).toBeVisible();

    await openLink(page, `${APP}/#/plugins/gift/index/index`);
    await tap('录语音');
    // Waits until a second was recorded, so that there is something to play.
    await expect(page.getByRole('button', { name: '停止录音' })).toContainText('1″');
    await tap('停止录音');
    await tap('播放语音祝福');
    await expect(page.getByRole('button', { name: '停止播放' })).toBeVisible();

    // Looks at the latest plugin call only, so it has to run right after the message that the
    // picture was saved, before the app calls another plugin.
    const isSaved = async () => {
      const saved = await page.evaluate(() => (window as unknown as { asked: unknown[][] }).asked.at(-1));
      const path = expect.stringMatching(/^data:image\/\w+;base64,/);
      // On iOS this is `false`, and spreading it adds nothing: `toEqual` then demands a call
      // without an album. On Android the album is the simulated `/media` followed by the app's
      // name.
      const album = platform === 'android' && { albumIdentifier: `/media/${appName}` };
      expect(saved).toEqual(['Media', 'savePhoto', { path, ...album }]);
    };
    await openLink(page, `${APP}/#/pages/balance/forget`);
    await tap('保存客服二维码图片');
    await toast(page, '保存成功');
    await isSaved();

    await openLink(
      page,
      `${APP}/#/pages/shop/shop-share/shop-share?goodsId=1&title=红富士苹果 脆甜多汁，产地直发&activityPrice=29.9&price=42&img=/images/goods/apple.png`,
    );
    await tap('朋友圈');
    await toast(page, '海报已保存，快去发朋友圈吧');
    await isSaved();
  });

/** Opens the camera or the album, which never return. */
async function leaveForPhoto(page: Page, way: '拍照' | '从相册选择', button: Locator) {
  // The mark is on `window`, so it ends with this start of the app; after the next `startApp` the
  // camera answers again.
  await page.evaluate(() => Object.assign(window, { isShort: true }));
  await button.click();
  await page.getByRole('button', { name: way }).click();
  // The app must have stored the form before the test starts it again, or there would be nothing
  // to restore.
  await expect.poll(() => storedForm(page)).toBeTruthy();
}
/**
 * Gives `null` if no form is stored, which the tests also use to check that it was removed.
 */
const storedForm = (page: Page) => page.evaluate(() => localStorage.getItem('behindCamera'));
/** Expects that the photo was moved out of the camera's folder, which other apps can read. */
async function expectMovedPhoto(page: Page, photo: Locator) {
  // A `blob:` address shows that the page holds the picture itself and no longer needs the file,
  // which the recorded `rmdir` deletes.
  await expect(photo.locator('img')).toHaveAttribute('src', /^blob:/);
  const cleared = { path: 'Pictures', directory: 'EXTERNAL', recursive: true };
  expect(await page.evaluate(() => (window as unknown as { asked: unknown[] }).asked)).toContainEqual([
    'Filesystem',
    'rmdir',
    cleared,
  ]);
}
/**
 * Differs from the picture that `getPhoto` returns, as this one is delivered only by a restart.
 */
const ALARM = '/static/image/goods/alarm.png';

test('if Android ends the app behind the camera, a form is restored, with the photo', async ({ page }) => {
  const phone = await register(page);
  await startApp(page, { launched: `${APP}/#/pages/recycled-goods/recycle-form/recycle-form` });
  const tap = tapIn(page);
  await tap('去登录');
  await loginByPassword(page, phone);
  await top(page).getByRole('tab', { name: '定期回收' }).click();
  await tap(/预约时间/);
  await page.getByRole('button', { name: /~/ }).first().click();
  await page.keyboard.press('Escape');
  // The times on offer can vary, so the chosen one is remembered here and compared after the
  // restart.
  const time = await top(page)
    .getByRole('button', { name: /预约时间/ })
    .textContent();
  await top(page).getByLabel('定期天数').fill('14');
  await top(page).getByPlaceholder('选填').fill('请带秤');
  await tap('添加照片');
  await tap('拍照');
  // Waits for the first upload, so that the form already has one finished photo when the app is
  // ended.
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await expectMovedPhoto(page, top(page).getByRole('button', { name: '查看照片1' }));
  await leaveForPhoto(page, '拍照', top(page).getByRole('button', { name: '添加照片' }));

  // The app is started at its root without a link, so only the stored form can lead it back to
  // this page.
  await startApp(page, { photo: ALARM });
  await isAt(page, 'pages/recycled-goods/recycle-form/recycle-form');
  await expect(top(page).getByRole('button', { name: /预约时间/ })).toHaveText(time!);
  await expect(top(page).getByLabel('定期天数')).toHaveValue('14');
  await expect(top(page).getByPlaceholder('选填')).toHaveValue('请带秤');
  // One photo was taken before the restart and one came with it.
  await expect(top(page).getByRole('button', { name: /^查看照片/ })).toHaveCount(2);
  await expect(top(page).getByText(/上传[中失]/)).toHaveCount(0);
  await expectMovedPhoto(page, top(page).getByRole('button', { name: '查看照片2' }));
  // A form must be removed once it was restored, or the next start would open it again.
  expect(await storedForm(page)).toBe(null);

  const { uuid } = await logIn(page, phone);
  // Two goods give the page two sections, so that the test can tell whether the photo and the mark
  // return to the right one.
  const order = await getGoods(page, uuid, [
    { id: 12, goods_attr_id: 41 },
    { id: 16, goods_attr_id: 47 },
  ]);
  await openLink(page, `${APP}/#/pages/order/appraise/appraise?id=${order}`);
  const eggs = top(page).getByRole('region', { name: /鸡蛋/ });
  await eggs.getByText('匿名评价').click();
  await leaveForPhoto(page, '拍照', eggs.getByRole('button', { name: '添加照片' }));
  await startApp(page, { photo: ALARM });
  await expect(eggs.getByRole('button', { name: '查看照片1' })).toBeVisible();
  // Counts on the whole page: the photo must not appear with the other goods as well.
  await expect(top(page).getByRole('button', { name: '查看照片1' })).toHaveCount(1);
  const marks = top(page).getByRole('checkbox');
  await expect(marks).toHaveCount(2);
  await expect(eggs.getByRole('checkbox')).toBeChecked();
  await expect(marks.and(page.getByRole('checkbox', { checked: true }))).toHaveCount(1);

  await openLink(page, `${APP}/#/pages/mall-index/mall-index?page_id=7`);
  const field = (name: string) => top(page).getByRole('textbox', { name });
  const answers = { 姓名: '周小满', 手机号: phone, 验证码: '123456' };
  for (const [name, text] of Object.entries(answers)) await field(name).fill(text);
  await tap('茶杯');
  await leaveForPhoto(page, '拍照', top(page).getByRole('button', { name: '添加照片' }));
  await startApp(page, { photo: ALARM });
  await expect(top(page).getByRole('button', { name: '查看照片1' })).toBeVisible();
  // Codes are never stored on the phone.
  for (const [name, text] of Object.entries({ ...answers, 验证码: '' }))
    await expect(field(name)).toHaveValue(text);
  await expect(top(page).getByRole('button', { name: '茶杯' })).toHaveAttribute('aria-pressed', 'true');

  await openLink(page, `${APP}/#/pages/mall-index/mall-index?page_id=10`);
  // The video is chosen in the browser's file dialog, not through a plugin. The wait has to begin
  // before the tap that opens it.
  const chooser = page.waitForEvent('filechooser');
  await leaveForPhoto(page, '从相册选择', top(page).getByRole('button', { name: '添加视频' }));
  await (await chooser).setFiles('server/images/mall/goods/scarf.mp4');
  // The app was still running when the file came, so the stored form is no longer needed.
  await expect.poll(() => storedForm(page)).toBe(null);

  await leaveForPhoto(page, '从相册选择', top(page).getByRole('button', { name: '添加照片' }));
  // Keeps the stored text for the loop below, before the next start can change it.
  const note = JSON.parse((await storedForm(page))!);
  // A link that starts the app goes before the stored form: its page opens, and "back" leads to
  // the home tab, not to the form.
  await startApp(page, { launched: `${APP}/#/pages/about/index/index` });
  await isAt(page, 'pages/about/index/index');
  await tap('返回');
  await isAt(page, HOME);

  // Input isn't restored after a day, or for another user.
  for (const [change, route] of [
    [{ at: note.at - 25 * 60 * 60 * 1000 }, HOME],
    [{ login: 'another' }, HOME],
    [{}, 'pages/mall-index/mall-index'],
  ] as const) {
    // `note.at` is in milliseconds, and 25 hours are 90,000,000 of them, just beyond the limit of
    // a day. The unchanged note comes last and must be restored, which proves that the other two
    // were refused because of their changes.
    await page.evaluate(
      (text) => localStorage.setItem('behindCamera', text),
      JSON.stringify({ ...note, ...change }),
    );
    await startApp(page);
    // The home tab is there from the beginning, so `isAt` alone would pass before a wrong
    // restoration could show.
    await page.waitForTimeout(1500);
    await isAt(page, route);
  }
});

test("if the app was ended while a photo was chosen, an office's category and a description are restored", async ({
  page,
}) => {
  await keepApart(page);
  // `openAs` starts the app here, as the test needs an administrator's session, so the shell has
  // to be installed without `startApp`.
  await page.addInitScript(simulateShell, {});
  await openAs(page, people.admin, 'pages/goods-edit/cat-edit/cat-edit?id=1', ORIGIN);
  const shown = top(page).getByRole('switch', { name: '对顾客显示' });
  await shown.click();
  await expect(shown).not.toBeChecked();
  const pictures = top(page).getByRole('group', { name: '分类大图' }).getByRole('button');
  await leaveForPhoto(page, '从相册选择', pictures.first());
  // No photo is passed this time: the input must come back even if the system doesn't deliver a
  // picture.
  await startApp(page);
  await isAt(page, 'pages/goods-edit/cat-edit/cat-edit');
  await expect(shown).not.toBeChecked();
  // This switch and the name weren't touched, but must be there again along with the changed one.
  await expect(top(page).getByRole('switch', { name: '可以添加商品' })).toBeChecked();
  await expect(top(page).getByLabel('分类名称')).not.toHaveValue('');

  await openLink(page, `${APP}/#/pages/app_admin/goods-detail/goods-detail`);
  const tap = tapIn(page);
  await tap('快来添加内容');
  await tap('分割线');
  await tap('插入');
  await tap('分割线');
  // With two dividers in place, the first of these buttons inserts between them. The restored
  // photo is therefore expected at index 1 of three blocks.
  await top(page).getByRole('button', { name: '插入' }).first().click();
  await page.evaluate(() => Object.assign(window, { isShort: true }));
  await tap('相机');
  await expect.poll(() => storedForm(page)).toBeTruthy();
  await startApp(page, { photo: ALARM });
  const blocks = top(page).getByRole('article');
  await expect(blocks).toHaveCount(3);
  await expect(blocks.nth(1).locator('img')).toBeVisible();
});

test('on iPhones texts have the size that the user has set', async ({ page }) => {
  await startApp(page, { platform: 'ios' });
  const letters = () =>
    page.evaluate(() => getComputedStyle(document.body).getPropertyValue('-webkit-text-size-adjust'));
  // Simulates the text size that iOS gives to the app's sample.
  await page.addStyleTag({ content: 'body > i { font-size: 23px !important }' });
  // Polls, since the app can only adapt the text size some time after its sample has grown.
  await expect.poll(letters).toBe('135%');
});

test('a new iPhone app, which has no network until its user allows it, shows no error behind the guide', async ({
  page,
  baseURL,
}) => {
  let asked = 0;
  await page.route(`${baseURL}/**`, (route) => {
    asked++;
    return route.abort();
  });
  await keepApart(page);
  await page.addInitScript(simulateShell, { platform: 'ios' } as Start);
  await page.goto(`${ORIGIN}/`);
  await isAt(page, 'pages/guide/guide');
  // Requests by which the app prefetches pages have failed as well.
  await expect(page.locator('[data-route="pages/my/my"]')).toBeAttached();
  // Proves that requests were really made and aborted. Without any, the missing error dialog would
  // mean nothing.
  expect(asked).toBeGreaterThan(0);
  const messageDialog = page.getByRole('alertdialog', { name: '网络错误' });
  await expect(messageDialog).toHaveCount(0);
  // From here on the network works, as if the user had allowed it, and the home tab must load its
  // pictures without a restart.
  await page.unroute(`${baseURL}/**`);
  await askAsIPhone(page, baseURL!);
  await page.getByRole('button', { name: '跳过' }).first().click();
  await expect(top(page).getByRole('button', { name: '第1张' })).toBeVisible();
  await expect(messageDialog).toHaveCount(0);
});

test("the app doesn't start within a frame of a web page", async ({ page }) => {
  await startApp(page);
  await page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    frame.src = '/#/pages/about/index/index';
    return new Promise((resolve) => (frame.onload = resolve));
  });
  const frame = page.frameLocator('iframe');
  // Gives the app time to start by mistake, as the check for missing elements would pass at once
  // in an empty frame. `#app` shows that the document itself did load.
  await page.waitForTimeout(1500);
  await expect(frame.locator('#app')).toBeAttached();
  await expect(frame.locator('button, .page, #first:visible, [role=alert]')).toHaveCount(0);
});

test('a phone with an old WebView shows what to update, and any other goes on to the app', async ({
  page,
}) => {
  await startApp(page);
  await page.goto(`${ORIGIN}/too-old.html`);
  await isAt(page, HOME);
  // Lets the browser appear too old from the next document on; before, the same address led on to
  // the home tab.
  await page.addInitScript(() => (CSS.supports = () => false));
  await page.goto(`${ORIGIN}/too-old.html`);
  await expect(page.getByText('请在应用商店中搜索“WebView”并更新')).toBeVisible();
});

test('links of the app open their pages, also one that has started the app; other links open nothing', async ({
  page,
}) => {
  await startApp(page, { launched: `${APP}/#/pages/goods/list` });
  await isAt(page, 'pages/goods/list');
  // These have a foreign host, another path on the app's own host, an unknown route and no route
  // at all. None may change the current page.
  for (const other of [
    'https://example.com/#/pages/about/index/index',
    `${APP}/service/chat#/pages/about/index/index`,
    `${APP}/#/pages/none/none`,
    `${APP}/`,
  ])
    await openLink(page, other);
  await isAt(page, 'pages/goods/list');
  await openLink(page, `${APP}/#/pages/about/index/index`);
  await isAt(page, 'pages/about/index/index');
  // Links shared from the mall also open over the current page.
  const params = encodeURIComponent(JSON.stringify({ path: '/pages/cats/cats', user_id: 12 }));
  // `params` carries the real target as JSON. That page opens in place of the mall's, so one
  // "back" leads straight to the page before.
  await openLink(page, `${APP}/#/pages/mall-index/mall-index?scene=share&params=${params}`);
  await isAt(page, 'pages/cats/cats');
  await page.goBack();
  await isAt(page, 'pages/about/index/index');
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, 'pages/goods/list');
  // With an empty route after the hash the link does open the home tab, unlike the bare address in
  // the list above.
  await openLink(page, `${APP}/#/`);
  await isAt(page, HOME);
  // If the mall can't read a code, its home page opens, as in a browser.
  await openLink(page, `${APP}/#/pages/mall-index/mall-index?scene=unknown`);
  await isAt(page, 'pages/mall-index/mall-index');
});
