/*
 * Drives the address screens as a user would: typing, pasting, choosing an area on wheels or a
 * place on the map, searching, editing and deleting. The helpers act on the topmost page, apart
 * from the area dialog and the map's search field, which they look up in the whole document. Tests
 * that count or select addresses mostly register a new user, so that the address book starts
 * empty; the others use the demo people. Several tests save an address in one step and rely on it
 * in the next, so the order of their steps matters.
 */
import { expect, test, type Page } from '@playwright/test';
import { fault, isAt, open, openAs, people, register, saveAddress, top } from '../app';
import { inFull } from '../inFull';

/**
 * A text matches any part of the button's name, so patterns with ^ are used where a name or place
 * has to stand at the start.
 */
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
/** The address field for one way of delivery, on the workshop's page of samples. */
const bar = (page: Page, way: string) => top(page).getByRole('region', { name: way });

async function fill(page: Page, fields: Record<string, string>) {
  for (const [label, value] of Object.entries(fields)) await top(page).getByLabel(label).fill(value);
}

/** Opens the form for a new address from this field. */
async function add(page: Page, way: string) {
  await bar(page, way).getByRole('button').click();
  await button(page, '手动添加').click();
  await isAt(page, 'pages/address/address-edit');
}

/**
 * Names go from the larger area to the smaller, because the choice on one wheel decides what the
 * next one offers. Wheels that aren't named stay as they are: with just a district, the province
 * and city remain.
 */
async function chooseArea(page: Page, ...names: string[]) {
  await button(page, '所在地区').click();
  const wheels = page.getByRole('dialog', { name: '所在地区' });
  for (const name of names) {
    const wanted = wheels.getByRole('option', { name, exact: true });
    // The option may lie outside the visible part of the wheel.
    await wanted.dispatchEvent('click');
    // Waiting for the selection keeps the next name from being looked up while the wheels still
    // show the areas of the previous choice.
    await expect(wanted).toHaveClass(/selected/);
    await expect(wanted).toBeInViewport({ ratio: 0.9 });
  }
  await wheels.getByRole('button', { name: '确定' }).click();
}

async function locate(page: Page, place: string) {
  await button(page, '定位地址').click();
  await page.getByPlaceholder('搜索小区、学校、公园').fill(place);
  await page.keyboard.press('Enter');
  // The result has to begin with the place's name; a result that merely mentions it further on
  // doesn't match.
  await button(page, new RegExp(`^${place}`)).click();
  await button(page, '完成').click();
}

test('a first address is typed with its flat number, and the next one is pasted', async ({ page }) => {
  await openAs(page, await register(page), 'workshop/addresses/addresses');
  await add(page, '快递');
  await fill(page, { 收货人: '林晓梅', 联系电话: '13812345678' });
  // Name and phone are filled in already, so this one attempt has to report both remaining gaps,
  // not just the first.
  await button(page, '保存地址').click();
  await fault(page, '请选择所在地区');
  await fault(page, '请输入详细地址');
  // Counties stay readable beside long names of provinces and cities.
  await chooseArea(page, '河南省', '郑州市', '二七区');
  await chooseArea(page, '北京市', '东城区');
  await fill(page, { '街道、小区、楼栋和门牌号': '和平路36号滨江花园3号楼2单元1102室' });
  await button(page, '保存地址').click();
  // A user's first address is selected at once.
  await isAt(page, 'workshop/addresses/addresses');
  await expect(bar(page, '快递')).toContainText('北京市东城区和平路36号滨江花园3号楼2单元1102室');

  await add(page, '快递');
  // The text tests several things at once: a label before the name, a country code and hyphens in
  // the phone number, and a city without its suffix, which the result below shows completed.
  const pasted = '收件人：欧阳娜娜 +86 137-1234-5678 上海浦东新区张江镇碧波路690号2幢301室';
  await fill(page, { 复制收货信息: pasted });
  await button(page, '自动识别').click();
  // Recognition has to be finished before the form is saved, or it could be saved without the
  // pasted values.
  await expect(top(page).getByLabel('收货人')).toHaveValue('欧阳娜娜');
  await button(page, '保存地址').click();
  // These digits occur in the pasted phone number but not in the first address's. That one entry
  // remains also shows that the number was stored without its hyphens.
  await top(page).getByRole('searchbox').fill('137');
  await expect(top(page).getByRole('article')).toHaveCount(1);
  // Unlike the first address, a further one isn't selected by saving it, so the user picks it from
  // the list.
  await button(page, /^欧阳娜娜/).click();
  await expect(bar(page, '快递')).toContainText('上海市浦东新区张江镇碧波路690号2幢301室');
});

test('for a delivery by rider a place is chosen on the map, within the delivery range', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page), 'workshop/addresses/addresses');
  // Saved by a request, this address has no position on the map, and so it stands among those that
  // need editing.
  await saveAddress(page, uuid, { name: '林晓梅', detail: '和平路36弄滨江花园3号1102室' });
  await add(page, '同城配送');
  await fill(page, { 收货人: '林国强', 联系电话: '13912345678' });
  await locate(page, '江南新城');
  // Choosing a place fills in the area as well, but not the door number, which the next attempt to
  // save asks for.
  await expect(button(page, '所在地区')).toContainText('北京市东城区');
  await button(page, '保存地址').click();
  await fault(page, '请输入门牌号');
  await fill(page, { 门牌号: '16号楼801室' });
  await button(page, '保存地址').click();

  // An address out of range can only be edited, not selected.
  await expect(top(page).getByText('以下地址不在配送范围内，请编辑地址进行定位')).toBeVisible();
  const entry = (name: string) => top(page).getByRole('article').filter({ hasText: name });
  // The list of texts demands exactly one button, so an additional one for selecting the address
  // would fail here.
  await expect(entry('林国强').getByRole('button')).toHaveText(['编辑']);
  // Older addresses have no position: only that is missing in the form.
  for (const [name, door] of [
    ['林国强', '16号楼801室'],
    ['林晓梅', '3号1102室'],
  ] as const) {
    // While an entry is out of range, its one button is the one for editing.
    await entry(name).getByRole('button').click();
    await locate(page, '滨江花园');
    await button(page, '保存地址').click();
    await button(page, new RegExp(`^${name}`)).click();
    // For the older address, the door was never typed: the form has taken it from the end of the
    // saved detail, after the name of the housing estate.
    await expect(bar(page, '同城配送')).toContainText(`滨江花园 ${door}`);
    // Opens the list of addresses again, where the next round looks for its entry.
    await bar(page, '同城配送').getByRole('button').click();
  }
});

test('a pasted text replaces name and phone, and the address if it contains one', async ({ page }) => {
  await openAs(page, people.resident, 'pages/address/address-edit?id=0&type=1');
  await fill(page, { 收货人: '林国强', 联系电话: '13912345678', 门牌号: '3号楼1102室' });
  const place = button(page, '定位地址');
  // Each row holds the pasted text, then the name, phone and door expected afterwards, and whether
  // the chosen place stays. The rows build on each other: the last text contains no phone, so the
  // number of the row before is still expected. A text with just a phone empties the name but
  // leaves door and place alone. Naming the same housing estate, or none, keeps the place; a
  // different estate or area clears it.
  for (const [text, name, mobile, door, keepsPlace] of [
    ['13812345678', '', '13812345678', '3号楼1102室', true],
    ['李芳 13812345678 滨江花园5号1102', '李芳', '13812345678', '5号1102', true],
    ['张三 13712345678 7号楼301室', '张三', '13712345678', '7号楼301室', true],
    ['张三 13712345678 翠竹苑8号楼302室', '张三', '13712345678', '8号楼302室', false],
    ['13812345678 北京市东城区和平路', '', '13812345678', '和平路', false],
    ['浙江省杭州市西湖区滨江花园9号楼303室', '', '13812345678', '9号楼303室', false],
  ] as const) {
    // Some rows clear the place, so each round chooses it again; otherwise the next row couldn't
    // show whether its text clears it.
    await locate(page, '滨江花园');
    await expect(place).toContainText('滨江花园');
    await fill(page, { 复制收货信息: text });
    await button(page, '自动识别').click();
    await expect(top(page).getByLabel('联系电话')).toHaveValue(mobile);
    await expect(top(page).getByLabel('收货人')).toHaveValue(name);
    await expect(top(page).getByLabel('门牌号')).toHaveValue(door);
    await expect(place).toContainText(keepsPlace ? '滨江花园' : '点击此处进行定位');
  }

  await locate(page, '滨江花园');
  // Changing the district drops the place chosen just before, so saving has to ask for the map
  // again.
  await chooseArea(page, '朝阳区');
  await button(page, '保存地址').click();
  await fault(page, '请在地图上选择定位地址');
});

const BOOK = 'pages/address/address';
const entries = (page: Page) => top(page).getByRole('article');

test('the address book can be searched and changed, and always has one default', async ({ page }) => {
  await openAs(page, await register(page), BOOK);
  await expect(top(page).getByText('暂无有效地址信息')).toBeVisible();
  for (const [name, phone] of [
    ['林晓梅', '13812345678'],
    ['林国强', '13912345678'],
  ]) {
    await button(page, '手动添加').click();
    await isAt(page, 'pages/address/address-edit');
    await fill(page, { 收货人: name!, 联系电话: phone!, '街道、小区、楼栋和门牌号': '和平路36号' });
    // The district alone is enough, as the province and city are already set; the edited address
    // further down shows which ones.
    await chooseArea(page, '东城区');
    await button(page, '保存地址').click();
    await expect(entries(page).filter({ hasText: name })).toBeVisible();
  }
  const standard = (name: string) => entries(page).filter({ hasText: name }).getByRole('radio');
  // Nobody has chosen a default yet: the first address became it by itself, and adding the second
  // didn't change that.
  await expect(standard('林晓梅')).toBeChecked();
  await standard('林国强').click();
  await expect(standard('林国强')).toBeChecked();
  await expect(standard('林晓梅')).not.toBeChecked();
  await button(page, '修改林国强的地址').click();
  await chooseArea(page, '朝阳区');
  await button(page, '保存地址').click();
  await expect(entries(page).filter({ hasText: '林国强' })).toContainText('北京市朝阳区和平路36号');

  // Phone and name are both searched, by parts. The bracket has to be taken literally, as it would
  // be an invalid pattern. The empty word comes last, so that both entries are back for the
  // deletion.
  const search = top(page).getByRole('searchbox');
  for (const [word, found] of [
    ['138', 1],
    ['国强', 1],
    ['(', 0],
    ['', 2],
  ] as const) {
    await search.fill(word);
    await expect(entries(page)).toHaveCount(found);
  }
  await button(page, '删除林国强的地址').click();
  await expect(page.getByRole('alertdialog')).toContainText('林国强 和平路36号');
  await page.getByRole('button', { name: '确定' }).click();
  await expect(entries(page)).toHaveCount(1);
  // The deleted address was the default, so the remaining one has to take over.
  await expect(standard('林晓梅')).toBeChecked();
});

test("the address for pickups is copied from the recycling's address book, and isn't part of the link", async ({
  page,
}) => {
  const { uuid: token } = await openAs(page, people.admin);
  const detailed = '北京市东城区滨江街道沿江大道1号滨江花园 3号楼2单元1102室';
  const data = { userName: '林晓梅', phone: '13800000001', detailed };
  await page.request.post('/recycle/addAddress', {
    headers: { token },
    data: inFull('/recycle/addAddress', data),
  });
  await open(page, `${BOOK}?is_refund_address=1&is_hide_default_btn=1`);
  await button(page, '自动获取').click();
  await page
    .getByRole('dialog', { name: '选择已有地址' })
    .getByRole('button', { name: /林晓梅/ })
    .click();
  await isAt(page, 'pages/address/address-edit');
  await expect(top(page).getByLabel('退货收件人')).toHaveValue('林晓梅');
  await expect(button(page, '所在地区')).toContainText('北京市东城区');
  // Chinese characters are percent-encoded in an address, so without decoding this check would
  // pass even if the name were there.
  expect(decodeURIComponent(page.url())).not.toContain('林晓梅');
  await button(page, '保存地址').click();
  await expect(entries(page).last()).toContainText(/北京市东城区滨江街道.*滨江花园 3号楼2单元1102室/);
  // The parameter `is_hide_default_btn` in the address removes the choice of a default for these
  // entries.
  await expect(entries(page).getByRole('radio')).toHaveCount(0);
  // The new address belongs to the office, not to the user who has added it.
  await open(page, BOOK);
  await expect(top(page)).toContainText('暂无有效地址信息');
});

test('a user without an address for pickups is told so, and types one', async ({ page }) => {
  await openAs(page, await register(page), BOOK);
  await button(page, '自动获取').click();
  // The message may be shown with either role, and both are accepted.
  const why = page.getByRole('alertdialog').or(page.getByRole('dialog'));
  await expect(why).toContainText('您在上门回收和积分商城还没有地址');
  await why.getByRole('button', { name: '手动添加' }).click();
  await isAt(page, 'pages/address/address-edit');
});

test('a store is found by its name', async ({ page }) => {
  await openAs(page, people.resident, 'pages/order-submit/store-pick?goods_id=1');
  const search = top(page).getByRole('searchbox');
  const shop = button(page, /^邻里商城/).first();
  await expect(shop).toBeVisible();
  let arrive = () => {};
  // A promise runs its function at once, so `arrive` already is the real resolver when the route
  // below is set up.
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  // Holds back answers with stores until `arrive` is called. The route is added once the first
  // list is visible, so that list isn't delayed, and after `arrive` later searches pass without
  // waiting.
  await page.route(/store_list/, async (route) => void (await arrival, await route.fallback()));
  await search.fill('没有这家');
  await button(page, '搜索').click();
  // The stores of the last list can't be selected while the new one is loading.
  await expect(shop).toBeHidden();
  arrive();
  await expect(top(page).getByText('抱歉，没有相关门店')).toBeVisible();
  // Emptying the field brings the stores back without a tap on the search button.
  await search.fill('');
  await expect(shop).toBeVisible();
});
