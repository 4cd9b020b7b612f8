/*
 * Checks what becomes of a form's input when the user reloads, leaves, or goes on to other pages
 * before or during sending. The tests hold chosen requests back with holdRequests, act while the
 * form is waiting, then release the requests and look at the page, the messages and the calls that
 * were made. Pages are opened by openRoute, which keeps the app running and builds up a history,
 * so that going back shows which forms are still open and which have closed.
 */
import { expect, test, type Page, type Route } from '@playwright/test';
import {
  answered,
  button,
  isAt,
  onlyFirst,
  openAs,
  openOfficeAs,
  people,
  register,
  reload,
  saveAddress,
  tap,
  tapAnywhere,
  toast,
  top,
} from '../app';
import { inFull } from '../inFull';

const my = 'pages/my/my';
const result = 'pages/result/index/index';
const pickup = 'pages/recycled-goods/recycle-form/recycle-form';
const photo = 'server/images/avatars/1.png';

const openRoute = async (page: Page, route: string) => {
  // Changes the hash instead of loading the address, so the pages opened before stay in the app
  // and in the history. The check then compares the route without its query.
  await page.evaluate((route) => (location.hash = `/${route}`), route);
  await isAt(page, route.replace(/\?.*/, ''));
};
/** The question before the user leaves a form that wasn't sent. */
const NOT_SENT = '填写的内容不会保留，确定离开吗？';
const field = (page: Page, name: string) => top(page).getByLabel(name, { exact: true });
/**
 * Works for forms with unsent input: it answers the question that "back" raises there, and would
 * wait in vain for the button on an untouched form.
 */
const leaveForm = async (page: Page) => {
  await page.goBack();
  await page.getByRole('button', { name: '离开' }).click();
};

/** Holds requests to `calls` back, until the returned function is called. */
async function holdRequests(
  page: Page,
  calls: string | RegExp,
  answer: (route: Route) => Promise<void> = (route) => route.continue(),
) {
  // The promise runs its function at once, so release is already the real one when holdRequests
  // returns. Calling it lets all waiting requests go, and later ones pass without a stop. By
  // default they go straight to the server. With `answer` a test can decide otherwise, such as by
  // refuse.
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route(calls, (route) => released.then(() => answer(route)));
  return () => release();
}

const refuse = (route: Route) => route.fulfill({ status: 500, json: { code: 500, message: '系统繁忙' } });

async function addAddress(page: Page, token: string, userName: string, detailed: string) {
  const place = { address: detailed, longitude: '116.395', latitude: '39.91' };
  const data = inFull('/recycle/addAddress', { userName, detailed, phone: '13912345678', ...place });
  await page.request.post('/recycle/addAddress', { headers: { token }, data });
  const { data: book } = await (
    await page.request.post('/recycle/address', { headers: { token }, data: {} })
  ).json();
  // The id is read from the last entry of the address book, so the list has to end with the newest
  // address.
  return book.at(-1).id as number;
}

test("a certification's input survives a reload, except for secrets, and is deleted with its page", async ({
  page,
}) => {
  const certification = 'pages/owner/certification/certification';
  await openAs(page, await register(page), my);
  await openRoute(page, `${certification}?identy=owner&single=false`);
  const answers = { 姓名: '周小满', 手机号: '13912345678', 楼号: '3', 房号: '02' };
  const secret = { 身份证号: '11010119900307002X', 验证码: '000999' };
  await tap(page, /^身份/);
  await page.getByRole('option', { name: '租户' }).click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /确[定认]/ })
    .click();
  await tap(page, /^小区/);
  await button(page, /滨江花园 距离/).click();
  await tap(page, '返回');
  // Secrets are typed in together with the other answers, so that the draft is stored from a form
  // that contains both.
  for (const [name, text] of Object.entries({ ...answers, ...secret })) await field(page, name).fill(text);

  // The second reload restores the draft without any new input.
  for (let times = 0; times < 2; times++) {
    await reload(page);
    for (const [name, text] of Object.entries(answers)) await expect(field(page, name)).toHaveValue(text);
    // The secret fields must come back empty, and the check of the storage below shows that their
    // texts weren't written there in the first place.
    for (const name of Object.keys(secret)) await expect(field(page, name)).toHaveValue('');
    await expect(button(page, /^小区/)).toContainText('滨江花园');
    await expect(button(page, /^身份/)).toContainText('租户');
  }
  const stored = () => page.evaluate(() => sessionStorage.getItem('written'));
  for (const text of Object.values(secret)) expect(await stored()).not.toContain(text);

  // Reloads another page that lies over the form.
  await openRoute(page, 'pages/about/index/index');
  await reload(page);
  await page.goBack();
  await expect(field(page, '姓名')).toHaveValue('周小满');

  // Leaving on purpose deletes the draft: the name is gone from the storage, and going forward
  // opens an empty form.
  await leaveForm(page);
  await isAt(page, my);
  expect(await stored()).not.toContain('周小满');
  await page.goForward();
  await expect(field(page, '姓名')).toHaveValue('');
});

test("a pickup isn't booked if the user leaves while its photos are uploading", async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), my);
  const id = await addAddress(page, uuid, '周梅', '和平里小区5号楼301室');
  await page.request.post('/recycle/tolerant', { headers: { token: uuid }, data: { id } });
  let booked = 0;
  // Counts the orders that are really sent. void discards the result of the expression, as the
  // listener has nothing to return.
  page.on('request', (request) => void (request.url().endsWith('/recycleOrder/addOrder') && booked++));

  async function fillIn(photos = [photo]) {
    await openRoute(page, pickup);
    await tap(page, /添加物品/);
    await tap(page, '旧报纸');
    await tap(page, '5-10kg');
    await tap(page, '添加');
    await tap(page, /预约时间/);
    await tap(page, '明天');
    await tap(page, '关闭');
    // Starts waiting before the tap that opens the file chooser, since the event could otherwise
    // pass unnoticed.
    const chooser = page.waitForEvent('filechooser');
    await tap(page, '添加照片');
    await (await chooser).setFiles(photos);
  }
  const release = await holdRequests(page, '**/facility/upload');
  await onlyFirst(page, '**/facility/upload');
  await fillIn([photo, photo]);
  // The message about a failed photo doesn't wait for the other photos.
  await tap(page, '提交订单');
  await toast(page, '有照片上传失败，请重试或删除');
  await tap(page, /^重新上传照片/);
  await tap(page, '提交订单');
  // The order was submitted, but the button stays busy, because the repeated upload is still held
  // back. This is the moment at which the user leaves.
  await expect(top(page).locator('footer [aria-busy=true]')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('alertdialog')).toContainText(NOT_SENT);
  await tapAnywhere(page, '离开');
  await isAt(page, my);
  // The upload may finish now, but the form has been left: no order may follow it.
  release();
  await answered(page);
  expect(booked).toBe(0);

  // Photos and order are held separately this time. Playwright asks the newest handler first, so
  // these uploads wait again although the first hold has been released.
  const [letPhoto, letOrder] = [
    await holdRequests(page, '**/facility/upload'),
    await holdRequests(page, '**/addOrder'),
  ];
  await fillIn();
  await tap(page, '提交订单');
  await page.goBack();
  await expect(page.getByRole('alertdialog')).toContainText(NOT_SENT);
  // Once the photos are through, the order itself is sent while the question is still open. The
  // text of the question must change with it, as leaving can no longer stop the order reliably.
  letPhoto();
  await expect(page.getByRole('alertdialog')).toContainText('正在提交，离开后仍可能提交成功');
  // The user stays, the order gets its answer, and the form leads on to the result after exactly
  // one order.
  await tapAnywhere(page, '继续编辑');
  letOrder();
  await isAt(page, result);
  expect(booked).toBe(1);
});

test("settings aren't saved if the user leaves while the latest version is loading", async ({ page }) => {
  const { mch_id } = await openOfficeAs(page, people.merchant);
  await openRoute(page, `plugins/mch/mch/config/config?mch_id=${mch_id}`);
  await field(page, '微信号').fill('orange-tree');
  await answered(page);
  // The slash may appear encoded or plain in the address. The listener starts after the page has
  // loaded, so sent holds just the calls that saving causes.
  const [calls, sent] = [/mch(%2F|\/)config/, [] as string[]];
  page.on('request', (request) => void (calls.test(request.url()) && sent.push(request.method())));
  const release = await holdRequests(page, calls);
  await tap(page, '保存');
  await page.goBack();
  await expect(page.getByRole('alertdialog')).toContainText(NOT_SENT);
  await tapAnywhere(page, '离开');
  await isAt(page, 'plugins/mch/mch/myshop/myshop');
  release();
  await answered(page);
  // Saving begins by fetching the latest version. That one GET was already on its way, and nothing
  // may be written after it.
  expect(sent).toEqual(['GET']);
});

test("goods aren't saved if the user leaves while their pictures are uploading, and a message says so", async ({
  page,
}) => {
  await openAs(page, people.admin, my);
  await openRoute(page, 'pages/goods-edit/goods-form/goods-form');
  const release = await holdRequests(page, /upload/);
  const chooser = page.waitForEvent('filechooser');
  await tap(page, '添加照片');
  await (await chooser).setFiles(photo);
  await tap(page, '保存');
  // Here "back" leads away without a question. That is why a message must tell the user afterwards
  // that the goods weren't saved.
  await page.goBack();
  await isAt(page, my);
  release();
  await toast(page, '商品尚未保存');
});

test('an address that was chosen after a reload is used, also after the next reload', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), my);
  for (const [userName, detailed] of [
    ['周梅', '和平里小区5号楼301室'],
    ['周姨', '翠竹苑2号楼101室'],
  ] as const) {
    await addAddress(page, uuid, userName, detailed);
    // Each address is saved in two books: one is used by the pickup form, the other by shop
    // orders. Both are tried below.
    await saveAddress(page, uuid, { name: userName, detail: detailed });
  }
  // Reloads while the address book is open, so the page below has to receive the choice without
  // having opened the book itself. The choice is then checked three times: at once, and after each
  // of two reloads.
  const afterReload = async (book: string) => {
    await isAt(page, book);
    await reload(page);
    await button(page, /^周姨/).click();
    for (let times = 0; times < 2; times++) {
      await expect(top(page).getByText('翠竹苑2号楼101室')).toBeVisible();
      await reload(page);
    }
    await expect(top(page).getByText('翠竹苑2号楼101室')).toBeVisible();
  };
  await openRoute(page, pickup);
  await tap(page, /地址簿$/);
  await afterReload('pages/shop/address-list/address-list');

  const goods = { id: 12, goods_attr_id: 41, attrs: [], num: 1, cat_id: 0 as const };
  // Opens an order directly with one piece of one product, which spares the way through the shop.
  // void keeps evaluate from handing a result back to the test.
  await page.evaluate(
    (goods) => void window.vorn.openOrder([{ mch_id: 0, goods_list: [goods] }] as never),
    goods,
  );
  // The order starts with the first address. Tapping it opens the book, where the second one is
  // chosen.
  await tap(page, /和平里小区/);
  await afterReload('pages/order-submit/address-pick');
});

test('a sent form closes even if another page lies over it', async ({ page }) => {
  await openAs(page, await register(page), my);
  await openRoute(page, 'pages/advice/advice');
  await top(page).getByRole('textbox').fill('楼道的灯坏了');
  const release = await holdRequests(page, '**/opinion/**');
  await tap(page, '提交');
  // Covers the form with another page while its request is still waiting.
  await openRoute(page, 'pages/about/index/index');
  release();
  await isAt(page, result);
  // Back from the result comes the page that covered the form, and then the start: the form
  // between them has left the history.
  await page.goBack();
  await isAt(page, 'pages/about/index/index');
  await page.goBack();
  await isAt(page, my);
});

test('a refused form is still open, with its input, after the user has gone on to other pages', async ({
  page,
}) => {
  await openAs(page, await register(page), my);
  await openRoute(page, 'pages/advice/advice');
  await top(page).getByRole('textbox').fill('楼道的灯坏了');
  const release = await holdRequests(page, '**/opinion/**', refuse);
  await tap(page, '提交');
  await openRoute(page, 'pages/foot/index/index');
  // Going on to the summary changes the history further while the form waits for its answer. One
  // step back must still find the form after the refusal.
  await top(page).getByText('账单总结').click();
  await isAt(page, 'pages/foot/summary/summary');
  release();
  await toast(page, '系统繁忙');
  // The summary has replaced the page of footprints.
  await page.goBack();
  await isAt(page, 'pages/advice/advice');
  await expect(top(page).getByRole('textbox')).toHaveValue('楼道的灯坏了');
});

test('if two forms are being sent, only the one that succeeds closes', async ({ page }) => {
  await openAs(page, await register(page), my);
  await openRoute(page, 'pages/advice/advice');
  await top(page).getByRole('textbox').fill('楼道的灯坏了');
  const arrives = await holdRequests(page, '**/opinion/**');
  await tap(page, '提交');
  await openRoute(page, 'pages/household/add/add');
  await field(page, '房间号').fill('301');
  // Waits until the community is filled in, so that the form is complete when it is sent.
  await expect(button(page, /^小区名称/)).not.toContainText('请添加');
  const fails = await holdRequests(page, '**/creatorbuilding', refuse);
  await tap(page, '添加');
  // The first form succeeds while the second lies over it and is still waiting. After that the
  // second is refused, while the result is on top.
  arrives();
  await isAt(page, result);
  fails();
  await toast(page, '系统繁忙');
  await page.goBack();
  await isAt(page, 'pages/household/add/add');
  await expect(field(page, '房间号')).toHaveValue('301');
  // The next page below is the start: the first form has closed, although it wasn't on top when
  // its answer came.
  await leaveForm(page);
  await isAt(page, my);
});

test('changes of a record survive several reloads before the record has loaded', async ({ page }) => {
  await openAs(page, people.admin, my);
  await openRoute(page, 'pages/goods-edit/cat-edit/cat-edit');
  await field(page, '分类名称').fill('早餐');
  // The record can't arrive until release is called, so both reloads hit a form that has its draft
  // but not yet its record. When the record comes at last, it must not overwrite the changed name.
  const release = await holdRequests(page, /index\.php/);
  for (let times = 0; times < 2; times++) {
    await page.reload();
    await isAt(page, 'pages/goods-edit/cat-edit/cat-edit');
  }
  release();
  await expect(field(page, '分类名称')).toHaveValue('早餐');
});
