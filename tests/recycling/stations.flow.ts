/*
 * Walks recycling stations through the browser, from an owner's application over types, hours and
 * prices to the card and details that a resident sees. Tests that create or price a station
 * register their own user, while the tests on saved hours, the refused switch and several stations
 * share `people.owner` and rely on that owner's existing stations. Where a test needs a failure or
 * odd data, it sets a route before the step that sends the request. Lookups mostly go through
 * `top(page)`, because earlier pages can stay in the document behind the current one.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  fault,
  isAt,
  loginByPassword,
  onlyFirst,
  open,
  openAs,
  people,
  register,
  tap,
  toast,
  top,
} from '../app';

const MAP = 'pages/recycled-goods/recycle-map/recycle-map';
const DETAIL = 'pages/recycled-goods/recycle-site-detail/recycle-site-detail';
const MANAGEMENT = 'pages/recycle-bin/site-management/site-management';

/**
 * A string name matches any part of a label, ignoring case, so it has to fit just one text box of
 * the page; with two matches a strict action such as `fill` fails.
 */
const field = (page: Page, name: string) => top(page).getByRole('textbox', { name });

test('a visitor who logs in on the form for a station becomes its owner', async ({ page }) => {
  const phone = await register(page);
  await open(page, 'pages/recycle-bin/site-apply/site-apply');
  await tap(page, '去登录');
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await loginByPassword(page, phone);
  // Seeing the end of the phone number shows that the login has reached the form; filling it
  // earlier could race with the return from the login.
  await expect(top(page).getByText(phone.slice(-4))).toBeVisible();
  await field(page, '站点名称').fill('第一站');
  await tap(page, '在地图上选择');
  await tap(page, '完成');
  // The wait starts before the tap and is awaited after it, otherwise a fast request could pass
  // before anyone listens.
  const sent = page.waitForRequest('**/addRecycleBin');
  await tap(page, '申请');
  // The form was opened before the login, so this proves that it sends the identity gained
  // meanwhile and not the empty one it started with.
  expect((await sent).postDataJSON()).toMatchObject({ phone, userId: expect.any(Number) });
  await isAt(page, MANAGEMENT);
  await expect(top(page).getByRole('heading', { name: '第一站' })).toBeVisible();
});

test("an owner's new station is found by a resident", async ({ page, browser }) => {
  // Two characters and at most five digits make seven, the length that the field accepts: a clock
  // ending in 12345 gives 新站12345. The changing digits keep stations of different runs apart.
  const name = `新站${Date.now() % 100000}`;
  await openAs(page, await register(page), 'pages/my/my');
  await tap(page, '站点管理');
  await tap(page, '申请');
  await fault(page, '请填写回收站名称');
  // Typing key by key lets the field's limit act as it does for a user. 新站12345号 has 8 characters,
  // is padded to 9, and must be cut to 新站12345. The padding exceeds the limit also when the number
  // is short.
  await field(page, '站点名称').pressSequentially(`${name}号`.padEnd(9, '多'));
  await expect(field(page, '站点名称')).toHaveValue(`${name}号`.padEnd(9, '多').slice(0, 7));
  // With a short number the cut text still holds 号 and 多, so the plain name is put back; the
  // headings and the resident's card are looked up by it.
  await field(page, '站点名称').fill(name);
  await tap(page, '申请');
  await fault(page, '请在地图上选择站点位置');
  await tap(page, '在地图上选择');
  await tap(page, '完成');
  await expect(field(page, '站点地址')).toHaveValue(/滨江街道/);
  await tap(page, '申请');

  await isAt(page, MANAGEMENT);
  await expect(top(page).getByRole('heading', { name })).toBeVisible();
  await top(page).getByRole('switch').click();
  await toast(page, '修改成功');

  // Prices need types: before any type is added, saving here must be refused with a hint.
  await tap(page, '今日价格');
  await tap(page, '完成');
  await toast(page, '请先前往添加回收类型');
  await page.goBack();
  await tap(page, '回收类型');
  await tap(page, '编辑');
  await tap(page, '添加废纸');
  await tap(page, '添加塑料');
  await tap(page, '添加玻璃');
  // Glass is added and taken away again, so only paper and plastic remain for the price form and
  // for the resident.
  await tap(page, '减少玻璃');
  await expect(top(page).getByRole('button', { name: '添加玻璃' })).toBeVisible();
  await tap(page, '完成');
  await page.goBack();

  await tap(page, '营业时间');
  await tap(page, '完成');
  await toast(page, '请选择营业天数');
  await tap(page, /营业天数/);
  const wheels = page.getByRole('dialog', { name: '选择营业天数' });
  // The first and last 周三 are the beginning and the end of the range. Equal days must be shown as
  // the single day 每周三, which the anchored pattern below checks. The choice has to survive closing
  // with Escape.
  await wheels.getByRole('option', { name: '周三' }).first().click();
  await wheels.getByRole('option', { name: '周三' }).last().click();
  await page.keyboard.press('Escape');
  await expect(top(page).getByRole('button', { name: '营业天数' })).toHaveText(/^营业天数\s*每周三$/);
  await tap(page, /^结束营业/);
  const times = page.getByRole('dialog', { name: '选择营业时间' });
  // Only the hour of the closing time changes, and the opening time is left alone, so the resident
  // later reads 00:00——02:00.
  await times.getByRole('option', { name: '02' }).first().click();
  await times.getByRole('button', { name: '确定' }).click();
  await tap(page, '完成');
  await toast(page, '修改成功');
  await page.goBack();

  await tap(page, '今日价格');
  await field(page, '废纸/kg').fill('很多');
  await tap(page, '完成');
  await toast(page, '请输入正确的废纸价格');
  // Three decimals are one too many, though the text is a valid number.
  await field(page, '废纸/kg').fill('0.004');
  await tap(page, '完成');
  await toast(page, '最多两位小数');
  await answered(page);
  // Refused input mustn't use up the day's only change.
  await expect(top(page).getByText('还可修改1次')).toBeVisible();
  const question = page.getByRole('alertdialog').filter({ hasText: '今天只能修改一次' });
  // The question lists just the prices that differ. Plastic is untouched, so it mustn't appear.
  // Cancelling leaves the form open for another value.
  await field(page, '废纸/kg').fill('15');
  await tap(page, '完成');
  await expect(question).toContainText('废纸 面议 → 15.00元/kg');
  await expect(question).not.toContainText('塑料');
  await question.getByRole('button', { name: '取消' }).click();
  await field(page, '废纸/kg').fill('1.5');
  await onlyFirst(page, '**/updateRecycleClassifyPrice', (route) => route.fulfill({ status: 502 }));
  await tap(page, '完成');
  await question.getByRole('button', { name: '确定' }).click();
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button').first().click();
  // The prices haven't reached the server, and are still in the form.
  await expect(field(page, '废纸/kg')).toHaveValue('1.5');
  // Now the prices arrive, and only the answer is lost.
  await onlyFirst(page, '**/updateRecycleClassifyPrice', async (route) => {
    // `fetch` passes the request on to the server, and `abort` then hides the answer from the
    // page. As a day allows one change, the page must still end with 修改完成.
    await route.fetch();
    await route.abort();
  });
  await tap(page, '完成');
  await question.getByRole('button', { name: '确定' }).click();
  await expect(page.getByText('修改完成')).toBeVisible();
  await tap(page, '返回站点');
  await expect(top(page).getByRole('heading', { name })).toBeVisible();
  await tap(page, '今日价格');
  await expect(top(page).getByText('已修改，明天可以再改')).toBeVisible();
  await expect(field(page, '废纸/kg')).toBeDisabled();
  await page.goBack();

  // A page from `browser.newPage` has its own context, so the resident shares no login or storage
  // with the owner.
  const resident = await browser.newPage();
  await open(resident, MAP);
  await resident.getByRole('button', { name: '列表模式' }).last().click();
  const card = top(resident).getByRole('button', { name });
  await expect(card).toContainText(/营业查看详情.*[\d.]+k?m/);
  await card.click();
  await isAt(resident, DETAIL);
  // These texts follow from the owner's steps: one weekday, closing at 02:00, paper at 1.5, and
  // plastic at 0 because its price was never filled in.
  for (const text of [
    /^距离：[\d.]+k?m$/,
    '营业中',
    /服务时间：每周三 +00:00——02:00/,
    '废纸/1.5元',
    '塑料/0元',
  ])
    await expect(top(resident).getByText(text)).toBeVisible();
  await resident.close();
});

test('a station without opening hours gets those that its form shows, once they are saved', async ({
  page,
}) => {
  // Set before the page opens, so that its first load already gets a station without hours.
  await page.route('**/getRecycleBin', async (route) => {
    const { data, ...rest } = await (await route.fetch()).json();
    const stations = data.map((station: object) => ({ ...station, openTime: null, closeTime: null }));
    await route.fulfill({ json: { ...rest, data: stations } });
  });
  await openAs(page, people.owner, 'pages/recycle-bin/business-time/business-time');
  // The update is answered here and never reaches the server, which leaves the shared owner's
  // station unchanged.
  await page.route('**/updateRecycleBin', (route) => route.fulfill({ json: { code: 200 } }));
  const sent = page.waitForRequest('**/updateRecycleBin');
  await tap(page, '完成');
  // Nothing was picked, yet the times that the form displays must be sent as real values.
  expect((await sent).postDataJSON()).toMatchObject({ openTime: '00:00', closeTime: '00:00' });
  await toast(page, '修改成功');
});

test('changes of opening hours aren’t lost, neither here nor on another phone', async ({ page }) => {
  const { uuid: token } = await openAs(page, people.owner, MANAGEMENT);
  await tap(page, '营业时间');
  const change = async (which: RegExp, hour: string) => {
    await top(page).getByRole('button', { name: which }).click();
    const times = page.getByRole('dialog', { name: '选择营业时间' });
    await times.getByRole('option', { name: hour }).first().click();
    await times.getByRole('button', { name: '确定' }).click();
  };
  await change(/^开始营业/, '06');
  const question = page.getByRole('alertdialog').filter({ hasText: '确定离开吗' });
  // Both ways out, the page's own button and the browser's history, have to ask first, and staying
  // must keep the chosen 06.
  for (const leave of [() => tap(page, '返回'), () => page.goBack()]) {
    await leave();
    await question.getByRole('button', { name: '继续编辑' }).click();
  }
  await expect(top(page).getByRole('button', { name: /^开始营业/ })).toHaveText(/^06:/);

  const headers = { token };
  const [{ id }] = (await (await page.request.post('/recycle/getRecycleBin', { headers })).json()).data;
  // The minutes come from the clock, so a value left by an earlier run rarely equals this one: a
  // remainder of 7 gives 21:07.
  const closeTime = `21:${String(Date.now() % 60).padStart(2, '0')}`;
  // Plays the other phone: the closing time changes on the server while this page still holds the
  // old one. Saving the new opening time mustn't write that old value back.
  await page.request.post('/recycle/updateRecycleBin', { headers, data: { id, closeTime } });
  await tap(page, '完成');
  await toast(page, '修改成功');
  await expect(top(page).getByRole('button', { name: /^结束营业/ })).toHaveText(closeTime);
  await tap(page, '返回');
  await isAt(page, MANAGEMENT);
});

test('a refused switch returns to its old position, and the reason is shown', async ({ page }) => {
  await openAs(page, people.owner, MANAGEMENT);
  await page.route('**/recycle/updateRecycleBin', (route) =>
    route.fulfill({ status: 409, json: { status: 500, message: '站点正在审核' } }),
  );
  const state = top(page).getByRole('switch');
  await expect(state).toBeChecked();
  await state.click();
  await toast(page, '站点正在审核');
  // Checked after the message, since before the answer the switch might not have moved back yet.
  await expect(state).toBeChecked();
});

test('the owner of several stations chooses the one to manage', async ({ page }) => {
  await openAs(page, people.owner, MANAGEMENT);
  await tap(page, '切换站点');
  await expect(top(page).getByRole('article').filter({ hasText: '当前站点' })).toContainText('滨江花园站');
  await tap(page, /^和平里站/);
  await isAt(page, MANAGEMENT);
  await expect(top(page).getByRole('heading', { name: '和平里站' })).toBeVisible();
  // The page reached by going back was opened under the former station, and has to follow the new
  // choice.
  await page.goBack();
  await expect(top(page).getByRole('heading', { name: '和平里站' })).toBeVisible();

  // The last choice applies to all pages, also to those that are open already.
  for (const name of ['滨江花园站', '和平里站']) {
    await tap(page, '切换站点');
    await tap(page, new RegExp(`^${name}`));
    await expect(top(page).getByRole('heading', { name })).toBeVisible();
  }
  await page.goBack();
  await expect(page.locator(`[data-route="${MANAGEMENT}"]`)).toHaveCount(2);
  await expect(top(page).getByRole('heading', { name: '和平里站' })).toBeVisible();
});

test('a station shows its details', async ({ page }) => {
  // Phone, hours and prices are left out on purpose, to see what the page puts in their place.
  const station = { recycleName: '老站', detailedAddress: '和平路1号', state: '0' };
  await page.route('**/recycle/getDetails*', (route) =>
    route.fulfill({ json: { code: 200, data: [station] } }),
  );
  // A station that was found by a search has no distance.
  await open(page, `${DETAIL}?stationId=1`);
  // The match is exact because 暂无 is also a part of 暂无信息 and 暂无联系电话.
  for (const text of ['休息', '暂无', '暂无信息'])
    await expect(top(page).getByText(text, { exact: true })).toBeVisible();
  await expect(top(page)).not.toContainText(/NaN|undefined|距离/);
  await tap(page, '电话');
  await toast(page, '暂无联系电话');
});

test('the station map leads to the search and back to the recycling home', async ({ page }) => {
  await open(page, MAP);
  await tap(page, '搜索站点名称');
  await isAt(page, 'pages/base-search/index/index');
  await page.goBack();
  // This test never visited the recycling home, so the button has to lead there without an earlier
  // page to return to.
  await tap(page, '返回');
  await isAt(page, 'pages/recycle-index/recycle-index');
});
