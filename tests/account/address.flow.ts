/*
 * Tests the address book in the browser: adding, checking, changing, deleting and choosing
 * addresses, finding a place on the map, and what happens when a login is missing, expired or
 * someone else's. Helpers fill the form and the map's search, while `book` reads the stored
 * addresses from the server, so that a test can compare them with what the screen shows. Tests
 * that save addresses register a user of their own first, so they don't depend on each other's
 * entries.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  fault,
  isAt,
  logIn,
  loginByPassword,
  onlyFirst,
  open,
  openAs,
  people,
  register,
  settled,
  toast,
  toLogin,
  top,
} from '../app';
import { inFull } from '../inFull';
import { appName } from '@/resources/base/operator';

const LIST = 'pages/shop/address-list/address-list';
const FORM = 'pages/shop/receiving-address/receiving-address';

/**
 * Asks the server directly, past the app, for the addresses that belong to `token`. The inner
 * `await` gets the response, the outer one its JSON.
 */
const book = async (page: Page, token: string) =>
  (await (await page.request.post('/recycle/address', { headers: { token }, data: {} })).json()).data;

/**
 * A string matches any part of the accessible name, so a longer label that contains it is found as
 * well. Use a regular expression where the start or the end matters.
 */
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });

/**
 * Starts at the form and ends there, with place and door number filled in. `word` goes into a
 * pattern unescaped, so it must hold no special characters, and just one result may begin with it:
 * Playwright refuses to click when several elements match.
 */
async function findPlace(page: Page, word: string) {
  await button(page, /收货地址/).click();
  await top(page).getByRole('searchbox').fill(word);
  await page.keyboard.press('Enter');
  await button(page, new RegExp(`^${word}`)).click();
  await button(page, '完成').click();
  await top(page).getByLabel('门牌号').fill('3号楼502室');
}

async function fill(page: Page, name: string, phone: string) {
  await top(page).getByLabel('联系人').fill(name);
  await top(page).getByLabel('手机号').fill(phone);
}

test('a resident keeps an address book', async ({ page }) => {
  // `uuid` is what the server takes as this user's token, which `book` needs below.
  const { uuid } = await openAs(page, await register(page), LIST);
  await button(page, '添加').click();

  // Both this number and the one entered after it have eleven digits, so the refusal shows that
  // the form checks more than the length.
  await fill(page, '赵小雨', '12912345678');
  await findPlace(page, '滨江公园');
  await expect(button(page, /收货地址.*滨江公园/)).toBeVisible();
  await button(page, '保存').click();
  await fault(page, '号码错误');
  await fill(page, '赵小雨', '13912345678');
  await button(page, '保存').click();
  await expect(top(page).getByText('13912345678')).toBeVisible();

  await button(page, '新增地址').click();
  // A landline with only six digits after the area code is refused. The next one, with eight,
  // passes: saving then complains about the missing place instead, and the message about the
  // number must be gone.
  await fill(page, '赵大山', '0571-888888');
  await button(page, '保存').click();
  await fault(page, '号码错误');
  await fill(page, '赵大山', '010-12345678');
  await expect(top(page).getByLabel('手机号')).toHaveValue('010-12345678');
  await button(page, '保存').click();
  await fault(page, '请选择收货地址');
  await expect(top(page).getByText('号码错误')).toBeHidden();
  await fill(page, '赵大山', '13712345678');
  // The answer to a request from before the tap comes after it, and must be ignored.
  let release = () => {};
  // A promise runs its function at once, so `release` is already the real resolver here. The empty
  // function above only gives the variable a value that TypeScript accepts.
  const released = new Promise<void>((resolve) => (release = resolve));
  // Holds back the first search for places until `release` is called. Later ones must get through,
  // or the tapped spot couldn't get its address while the first is still waiting.
  await onlyFirst(page, /\/places\?/, (route) => released.then(() => route.continue()));
  await button(page, /收货地址/).click();
  await isAt(page, 'pages/map/place/place');
  await settled(page);
  await top(page)
    .locator('.leaflet-container')
    .click({ position: { x: 90, y: 200 } });
  // A locator is looked up anew at each use. The second check, after the late answer has arrived,
  // therefore shows that the row is still there and still the pressed one.
  const here = top(page).getByRole('button', { name: /\d号/, pressed: true });
  await expect(here).toBeVisible();
  release();
  await answered(page);
  await expect(here).toBeVisible();
  // The user chooses the position although a text is being typed: the text is ignored.
  await top(page).getByRole('searchbox').fill('滨江公园');
  await here.click();
  await button(page, '完成').click();
  await button(page, '保存').click();
  await fault(page, '请输入门牌号');
  await top(page).getByLabel('门牌号').fill('2单元1102室');
  await button(page, '保存').click();

  // Saving an address doesn't make it the default, not even the first. Without `exact`, the text
  // 设为默认 would count as well.
  await expect(top(page).getByText('默认', { exact: true })).toHaveCount(0);
  const defaults = top(page).getByRole('radio', { name: '设为默认' });
  // There are two addresses, so `1 - at` is the other one: 1 when `at` is 0, and 0 when it is 1.
  // Choosing a default must take the mark from the former one.
  for (const at of [0, 1]) {
    await defaults.nth(at).click();
    await expect(defaults.nth(at)).toBeChecked();
    await expect(defaults.nth(1 - at)).not.toBeChecked();
  }

  await button(page, '修改赵大山的地址').click();
  // Skips the first entry and keeps the second as it was before the change.
  const [, before] = await book(page, uuid);
  await fill(page, '赵大山', '13612345678');
  await button(page, '保存').click();
  await expect(top(page).getByText('13612345678')).toBeVisible();
  // Spreading `before` demands the former values of the second entry again, apart from the two
  // fields named after it. The lengths of the arrays are compared too, so a change that was stored
  // as a third address would fail.
  expect(await book(page, uuid)).toMatchObject([
    { userName: '赵小雨', address: '滨江公园', acquiescent: '1' },
    { ...before, phone: '13612345678', acquiescent: '2' },
  ]);

  await button(page, '修改赵小雨的地址').click();
  // The first question is cancelled and must leave the address alone, with its form still open:
  // the second tap needs the same button again.
  await button(page, '删除').click();
  await page.getByRole('button', { name: '取消' }).click();
  await button(page, '删除').click();
  await page.getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByText('赵大山')).toBeVisible();
  await expect(top(page).getByText('赵小雨')).toHaveCount(0);
});

test('the address book returns an address only to a page that asked for one', async ({ page }) => {
  await openAs(page, people.resident, 'pages/result/index/index?resultTxt=下单');
  await open(page, LIST);
  await top(page).getByText('林晓梅').click();
  await isAt(page, LIST);
  // `isChoose=true` in the route makes the difference: now a tap on the same address leaves the
  // list, and the parameter disappears from the URL.
  await open(page, `${LIST}?isChoose=true`);
  await top(page).getByText('林晓梅').click();
  await expect(page).not.toHaveURL(/isChoose/);
});

test('a user who had no address when choosing one gets the first that they add', async ({ page }) => {
  await openAs(page, await register(page), 'pages/my/my');
  // Changes the hash within the running app, so that the page beneath the list remains the one to
  // return to. Saving the first address must then leave both the form and the list, without
  // another tap to choose it.
  await page.evaluate((list) => (location.hash = `/${list}?isChoose=true`), LIST);
  await button(page, '添加').click();
  await fill(page, '赵小雨', '13912345678');
  await findPlace(page, '滨江公园');
  await button(page, '保存').click();
  await isAt(page, 'pages/my/my');
});

test("a user can't read, change or delete another user's addresses", async ({ page }) => {
  const resident = await openAs(page, people.resident);
  // Read with the owner's token. The requests below send this very address with the token of
  // another user.
  const [home] = await book(page, resident.uuid);
  const { uuid: token } = await logIn(page, people.recycler);
  for (const path of ['addAddress', 'tolerant', 'deleteAddress']) {
    const answer = await page.request.post(`/recycle/${path}`, {
      headers: { token },
      data: inFull(`/recycle/${path}`, home),
    });
    // Each path must answer 404, which doesn't confirm to the other user that such an address
    // exists.
    expect(answer.status()).toBe(404);
  }
  // Read once more as the owner: the entry must still be equal in every field.
  expect(await book(page, resident.uuid)).toContainEqual(home);
});

test('without a login the address book shows the login prompt', async ({ page }) => {
  await open(page, LIST);
  await page.getByRole('button', { name: '去登录' }).click();
  await expect(page.getByRole('dialog', { name: `欢迎登录${appName}` })).toBeVisible();
});

test.describe("a user who hasn't allowed the location", () => {
  // An empty list grants nothing, so the tests of this group start without the permission,
  // whatever the project's settings grant.
  test.use({ permissions: [] });

  test('is told so, and gets to the map once it is allowed', async ({ page, context }) => {
    await openAs(page, people.resident, FORM);
    const enable = page.getByRole('button', { name: '去开启' });
    await enable.click();
    await page.getByRole('button', { name: '知道了' }).click();
    // Takes effect in the open page, without a reload, so the app has to cope with a permission
    // that arrives while it runs.
    await context.grantPermissions(['geolocation']);
    // If the position comes late, the app closes this question by itself.
    const row = button(page, /收货地址/);
    const search = top(page).getByRole('searchbox');
    // Repeats the whole block until it passes, because the question may close between the check
    // and the tap. The short timeouts end such an attempt early, and the next one looks again at
    // what is on the screen.
    await expect(async () => {
      if (await enable.isVisible()) await enable.click({ timeout: 1000 });
      else if (!(await search.isVisible())) await row.click({ timeout: 1000 });
      await expect(search).toBeVisible({ timeout: 3000 });
    }).toPass();
  });
});

test('a resident finds their community on the map', async ({ page }) => {
  await openAs(page, people.resident, 'pages/owner/qrcode/qrcode');
  const mine = button(page, /当前所在社区/);
  await mine.click();
  const rows = button(page, /距离你/);
  await expect(rows).toHaveCount(12);
  // An empty word ends the search: the full list of twelve comes back.
  const search = async (word: string) => {
    await top(page).getByRole('searchbox').fill(word);
    await page.keyboard.press('Enter');
  };

  await search('翠竹苑');
  await expect(rows).toHaveCount(1);
  // A single result is selected by itself. Leaving by 返回 must still not apply it, so the form goes
  // on showing the former community; only 完成 takes over the selection.
  await expect(rows).toHaveAttribute('aria-pressed', 'true');
  await button(page, '返回').click();
  await expect(mine).toContainText('和平里小区');
  await mine.click();
  await search('没有的小区');
  await expect(top(page).getByText('没有找到相关小区')).toBeVisible();
  await search('');
  await expect(rows).toHaveCount(12);
  // The map moves the community away from its edge, where a finger couldn't tap it.
  await settled(page);
  // Taps the picture on the map rather than the row, and the list must follow with the same
  // selection.
  await top(page).getByAltText('翠竹苑').click();
  await expect(rows.filter({ hasText: '翠竹苑' })).toHaveAttribute('aria-pressed', 'true');
  await button(page, '完成').click();
  await expect(mine).toContainText('翠竹苑');
  // The form keeps this community, whichever others are nearby.
  await mine.click();
  await search('');
  await button(page, '返回').click();
  await expect(mine).toContainText('翠竹苑');
});

test('an address form whose login has expired is never saved for the next user', async ({ page }) => {
  const { uuid: token } = await openAs(page, await register(page));
  // This address is stored by a request, so that the test can start from a book with one entry.
  const data = {
    userName: '周小满',
    phone: '13900000009',
    address: '滨江花园',
    detailed: '滨江花园 1号楼101室',
  };
  await page.request.post('/recycle/addAddress', {
    headers: { token },
    data: inFull('/recycle/addAddress', data),
  });
  await open(page, LIST);
  const change = button(page, '修改周小满的地址');
  await expect(change).toBeVisible();
  // The stored value is JSON, so the token carries quotation marks of its own.
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  await change.click();
  await button(page, '保存').click();
  await prompt.getByRole('button', { name: '关闭' }).click();
  await page.goBack();
  // Tries to save a second time and leaves the login prompt open, so that the next login follows
  // directly on an unsaved form.
  await change.click();
  await button(page, '保存').click();

  const other = await register(page);
  const saved: string[] = [];
  // Attached before the login, so that it also sees a request sent in the moment after it. `push`
  // runs only for URLs that end in this path.
  page.on('request', (request) => request.url().endsWith('/addAddress') && saved.push(request.url()));
  await toLogin(page);
  await loginByPassword(page, other);
  await isAt(page, FORM);
  // The next user lands on the same form, but must find nothing of what the first one had in it.
  await expect(top(page).getByLabel('联系人')).toHaveValue('');
  await toast(page, '登录成功');
  expect(saved).toEqual([]);
});

test('if the server can’t search places, users write the address of the tapped spot themselves', async ({
  page,
}) => {
  // The answer has status 200 but is a web page, so it fails only when the app tries to read it as
  // JSON.
  await page.route('**/local/places?**', (route) => route.fulfill({ body: '<!doctype html>' }));
  await openAs(page, await register(page), FORM);
  await fill(page, '赵小雨', '13912345678');
  await button(page, /收货地址/).click();
  await expect(top(page).getByText('暂时查不到地点')).toBeVisible();
  // Without a place there is nothing to take over. The field for a description stays disabled,
  // too, until a spot has been tapped.
  await expect(button(page, '完成')).toBeDisabled();
  // The place found by the search isn't the phone's position.
  await top(page).getByRole('searchbox').fill('和平路36号');
  await page.keyboard.press('Enter');
  await expect(top(page).getByPlaceholder('没有找到，请在地图上点出位置')).toBeDisabled();
  await settled(page);
  // This point must lie west and north of the phone's position: the check at the end expects a
  // smaller longitude and a greater latitude.
  await top(page)
    .locator('.leaflet-container')
    .click({ position: { x: 120, y: 160 } });
  await top(page)
    .getByPlaceholder(/图钉处的地址/)
    .fill('和平路36号');
  await button(page, '完成').click();
  await expect(button(page, /收货地址/)).toContainText('和平路36号');
  await top(page).getByLabel('门牌号').fill('502室');
  // Starts waiting before the tap and is awaited after it. Waiting only afterwards could miss the
  // request.
  const saved = page.waitForRequest('**/recycle/addAddress');
  await button(page, '保存').click();
  const { longitude, latitude } = (await saved).postDataJSON();
  // Saves the tapped spot, not the phone's position.
  expect([longitude < 116.397, latitude > 39.909]).toEqual([true, true]);
  // The comparisons above would also hold for strings, as '116.39' < 116.397 is true in
  // JavaScript. This makes sure that numbers are sent.
  expect([typeof longitude, typeof latitude]).toEqual(['number', 'number']);
});
