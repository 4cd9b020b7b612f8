/*
 * Follows captains through three stages: an application that is refused and then accepted, a
 * buyer's choice between captains, and a payout of profit. Decisions on applications and payouts
 * come some time after the request, so the tests wait for their results instead of expecting them
 * at once. The choice of captain is checked in the browser's storage as well as on the page.
 */
import { expect, test, type Page } from '@playwright/test';
import { comesLater, fault, isAt, openAs, people, register, toast, top } from '../app';

const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first();

test('a neighbour applies as a captain, is refused, applies again, and has a pickup point', async ({
  page,
}) => {
  await openAs(page, await register(page), 'plugins/community/recruit/recruit');
  await button(page, '申请成为团长').click();
  // The keys are the labels of the fields. The name is too short on purpose, which brings the
  // refusal 姓名不完整 later.
  const form = { 姓名: '林', 联系电话: '13812345678', 门牌号: '1号楼大厅' };
  for (const [label, text] of Object.entries(form)) await top(page).getByLabel(label).fill(text);
  await button(page, '提交申请').click();
  await fault(page, '请在地图上选择定位地址');
  await button(page, '定位地址').click();
  await page.getByPlaceholder('搜索小区、学校、公园').fill('滨江花园');
  await page.keyboard.press('Enter');
  await button(page, /^滨江花园/).click();
  await expect(top(page).getByRole('tooltip')).toHaveText('滨江花园');
  await button(page, '完成').click();
  await button(page, '提交申请').click();
  // Missing entries are reported one at a time: first the place, and the agreement once the place
  // is set.
  await fault(page, '请先查看协议并同意');
  await top(page).getByText('我已阅读并同意').click();
  await button(page, '提交申请').click();
  // The refusal may come before the page is read, so both states are accepted.
  await expect(top(page)).toContainText(/申请正在审核|申请被拒绝/);
  await comesLater(page, '姓名不完整');
  await button(page, '再次申请').click();
  // The refused form keeps its entries, so only the name is replaced, but the agreement has to be
  // ticked again.
  await expect(top(page).getByLabel('门牌号')).toHaveValue('1号楼大厅');
  await top(page).getByLabel('姓名').fill('林晓梅');
  await top(page).getByText('我已阅读并同意').click();
  await button(page, '提交申请').click();
  await comesLater(page, '您已经是团长了');
});

test('if a new choice of captain is refused, the last one stays', async ({ page }) => {
  const phone = await register(page);
  await openAs(page, phone, 'plugins/community/captain/captain?longitude=116.397&latitude=39.909');
  const chosen = () => page.evaluate(() => [localStorage.middleman_info, localStorage.bind]);
  await button(page, /吴桂芳/).click();
  await toast(page, '切换成功');
  const before = await chosen();
  // Proves that a choice was stored; otherwise the comparison at the end could pass with two empty
  // values.
  expect(before[0]).toContain('"is_allow_change":1');
  await openAs(page, phone, 'plugins/community/captain/captain');
  const refused = { code: 1, msg: '这位邻居已不是团长，请重新选择', data: { is_private: false } };
  // The pattern matches the slash both plain and encoded as %2F.
  await page.route(/community(%2F|\/)bind/, (route) => route.fulfill({ json: refused }));
  await button(page, /林晓梅/).click();
  await toast(page, refused.msg);
  await isAt(page, 'plugins/community/captain/captain');
  expect(await chosen()).toEqual(before);
});

test('a captain has their profit paid out to the balance', async ({ page }) => {
  await openAs(page, people.owner, 'plugins/community/mine/mine');
  await button(page, '提现').click();
  await top(page).getByLabel('提现金额', { exact: true }).fill('1.23');
  await button(page, '提现方式').click();
  await page.getByRole('radio', { name: '商城余额' }).click();
  await button(page, '申请提现').click();
  await isAt(page, 'plugins/community/cash-detail/cash-detail');
  // The payout takes a while, so each attempt taps through the tabs again. The short timeout ends
  // a vain attempt after half a second.
  await expect(async () => {
    await top(page).getByRole('tab', { name: '全部' }).click();
    await top(page).getByRole('tab', { name: '已打款' }).click();
    await expect(top(page).getByRole('article').first()).toContainText('1.23', { timeout: 500 });
  }).toPass();
  await expect(top(page).getByRole('article').first()).toContainText('提现至余额已打款');
  await button(page, '返回').click();
  await isAt(page, 'plugins/community/mine/mine');
});
