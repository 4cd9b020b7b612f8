/*
 * Checks how messages are listed, opened, answered and marked as read, and how smart bins credit
 * the user whose QR code is read. `openAsOwner` certifies a user by requests and returns a `post`
 * bound to their login, with which a test can act for them without the interface. Two tests step
 * in between page and server, holding back a script or changing an answer, to fix a moment that
 * would otherwise depend on timing. Such routes have to be in place before the page makes the
 * request.
 */
import { readFileSync } from 'node:fs';
import { expect, test, type Page } from '@playwright/test';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { answered, comesLater, isAt, newPhone, open, openAs, register, smsCode, toast, top } from '../app';
import { inFull } from '../inFull';

const CENTRE = 'pages/notice/index/index?type=notice';

/** Registers a user who is certified as an owner, and opens a page. */
async function openAsOwner(page: Page, name: string, route: string) {
  const phone = await register(page);
  const { id, uuid: token } = await openAs(page, phone);
  const post = async (path: string, data: object) =>
    (await page.request.post(path, { headers: { token }, data: inFull(path, data) })).json();
  // A second SMS code for the same number would have to wait a minute, so the papers have another number.
  const papers = { userName: name, identity: '110101199003070021', phone: newPhone() };
  await page.request.get(`/send/${papers.phone}`);
  const code = await smsCode(page, papers.phone);
  // The account's phone number serves as the room, so each owner has a different home.
  const home = {
    housingName: '翠竹苑',
    address: '',
    longitude: 116.4,
    latitude: 39.9,
    element: '1-',
    room: phone,
  };
  // A refused certification fails here, not later as a missing notice.
  expect(await post('/attestation/insert', { ...papers, code, status: 2, ...home })).toMatchObject({
    code: 200,
  });
  await post('/attestation/updatepersonal', { name });
  // Changing the hash switches the page without loading the document anew. The function runs in
  // the browser, so `route` has to be passed as an argument.
  await page.evaluate((route) => (location.hash = `/${route}`), route);
  return { id, post };
}

test('a request is refused in the message centre, and its sender is notified', async ({ browser }) => {
  const [mine, theirs] = [await browser.newPage(), await browser.newPage()];
  const asked = await openAsOwner(mine, '周桂兰', CENTRE);
  const sender = await openAsOwner(theirs, '陈建国', CENTRE);
  const notice = (page: Page, kind: string) => top(page).getByRole('button', { name: kind });
  // The simulated office needs a moment.
  await comesLater(mine, notice(mine, '认证通知'));

  // Sent with the sender's login and addressed to the other user's id.
  expect(await sender.post('/attestation/binding', { id: asked.id, code: 1, joinsAs: 3 })).toMatchObject({
    code: 200,
  });
  await mine.reload();
  // The certification notice and the new request make 2. Opening the request leaves 1, and '全部已读'
  // leaves none.
  await expect(top(mine).getByLabel('2条未读')).toBeVisible();
  // Requests can't be accepted before their text is readable: the script that cleans its HTML is still loading.
  let arrive = () => {};
  // The executor runs at once, so `arrive` is already the resolver when the script is requested.
  // Until it is called, that request hangs.
  const cleaner = new Promise<void>((resolve) => (arrive = resolve));
  // Has to be set before the notice is opened, or the script might already be there. It fits names
  // such as `/clean-a1b2.js`.
  await mine.route(/\/clean-[^/]*\.js$/, (route) => cleaner.then(() => route.continue()));
  await notice(mine, '绑定通知').click();
  await isAt(mine, 'pages/notice/detail/detail');
  await answered(mine);
  // A count of zero also holds on a page that has loaded nothing yet, hence the wait before it.
  await expect(top(mine).getByRole('button', { name: '同意' })).toHaveCount(0);
  arrive();
  await expect(top(mine).getByRole('heading', { name: '陈建国' })).toBeVisible();
  await top(mine).getByRole('button', { name: '同意' }).click();
  const question = mine.getByRole('alertdialog', { name: '提示' });
  await expect(question).toContainText('陈建国邀请您成为家庭成员');
  // Cancelling must leave the request open, so that it can still be refused.
  await question.getByRole('button', { name: '取消' }).click();
  await top(mine).getByRole('button', { name: '拒绝' }).click();
  await expect(top(mine).getByText('已拒绝')).toBeVisible();
  await expect(top(mine).getByRole('button', { name: '同意' })).toBeHidden();
  await top(mine).getByRole('button', { name: '返回' }).click();
  await expect(top(mine).getByLabel('1条未读')).toBeVisible();
  await top(mine).getByRole('button', { name: '全部已读' }).click();
  await toast(mine, '已读完成');
  // The label matches as a substring, so this covers `1条未读` as well as any other count.
  await expect(top(mine).getByLabel('未读')).toHaveCount(0);
  await mine.reload();
  // Waits for the list first: without it, the absence of unread marks would prove nothing.
  await expect(notice(mine, '绑定通知')).toBeVisible();
  await expect(top(mine).getByLabel('未读')).toHaveCount(0);

  await theirs.reload();
  await expect(notice(theirs, '系统通知')).toContainText('周桂兰拒绝');
});

test('a visitor reads the announcements, and the message centre offers to log in', async ({ page }) => {
  await open(page, 'pages/notice/index/index?type=system');
  await top(page).getByRole('button', { name: '节假日上门回收照常预约' }).click();
  await expect(top(page).getByRole('heading', { name: '系统公告' })).toBeVisible();
  await expect(top(page).getByText('每天八点到二十二点都可以预约')).toBeVisible();
  await open(page, CENTRE);
  await expect(top(page).getByText('暂无消息')).toBeVisible();
  await expect(top(page).getByRole('button', { name: '去登录' })).toBeVisible();
});

test('a smart bin records drops for the user whose QR code is scanned', async ({ page, browser }) => {
  const wasm = readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm');
  // Hands the reader its WebAssembly from the installed package, so that it needn't be fetched.
  // This must happen before the first `readBarcodes`.
  prepareZXingModule({ overrides: { wasmBinary: wasm.buffer as ArrayBuffer } });
  await openAs(page, await register(page), 'pages/owner/qrcode/qrcode');
  const code = top(page).getByRole('img', { name: '我的二维码' });
  // Decodes a screenshot, as a scanner would see the code. Answers undefined while no code is
  // recognized, so the first reading is polled.
  const read = async () => (await readBarcodes(new Uint8Array(await code.screenshot())))[0]?.text;
  await expect.poll(read).toContain('/local/bins');

  // This page has a context without a login: it can know the user only from the scanned address.
  const bins = await browser.newPage();
  await bins.goto((await read())!);
  for (const place of ['滨江花园 3号楼', '翠竹苑 活动室']) {
    const bin = bins.getByRole('figure').filter({ hasText: place });
    await bin.getByRole('button', { name: '投放垃圾' }).click();
    await expect(bin).toContainText('投放成功，+2 积分');
  }
  // Reloading the bins must not record another drop, or the total below would be higher.
  await bins.reload();
  await page.reload();
  await expect(top(page).getByText('账号积分：')).toBeVisible();
  // A new user's two drops of 2 points each make 4.
  await expect(top(page)).toContainText('账号积分：4');
});

test("an opened message stays marked as read, even if the server doesn't know", async ({ page }) => {
  // Passes on the real answer, but with `haveRead` set to 1 in all notices. Despite its name, the
  // page counts 1 as unread: the test expects `1条未读` with it.
  await page.route('**/notice/inform', async (route) => {
    const answer = await (await route.fetch()).json();
    for (const notice of answer.data.list) notice.haveRead = 1;
    await route.fulfill({ json: answer });
  });
  await openAsOwner(page, '周桂兰', CENTRE);
  const notice = top(page).getByRole('button', { name: '认证通知' });
  await comesLater(page, notice);
  await expect(top(page).getByLabel('1条未读')).toBeVisible();
  await notice.click();
  await isAt(page, 'pages/notice/detail/detail');
  // The wait starts before the tap, or a quick answer could be missed.
  const renewed = page.waitForResponse('**/notice/inform');
  await top(page).getByRole('button', { name: '返回' }).click();
  // Only after this answer, which again calls the message unread, does the missing mark show that
  // the page remembers the opening itself.
  await renewed;
  await expect(notice).toBeVisible();
  await expect(top(page).getByLabel('未读')).toHaveCount(0);
});
