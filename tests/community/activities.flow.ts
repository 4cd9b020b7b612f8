/*
 * Plays an activity's life through the interface in three separate sessions: its publisher, a
 * visitor without a login, and a neighbour with an account. The activity's name, which ends in a
 * number from `newPhone()`, ties them together: the visitor searches for it, and the address of
 * the page reached that way becomes the route for the other two. The order matters at the end,
 * since the visitor logs in as the neighbour and the publisher looks for the notice only after the
 * sign-up is done.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, loginByPassword, newPhone, open, openAs, register, settled, toLogin, top } from '../app';

const CENTRE = 'pages/activity/index/index';
/**
 * A string name matches as a substring, so '报名' would also fit '增加报名人数'. `first()` takes the first
 * match in the document, where a plain click would throw on several.
 */
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first().click();
const type = (page: Page, field: string, text: string) =>
  top(page).getByRole('textbox', { name: field }).fill(text);

/** Opens the picker of a row, turns a wheel to `day`, and confirms. */
async function chooseTime(page: Page, row: string, day: string) {
  // Only the start is anchored, so that text after the label, such as a chosen value, doesn't
  // matter.
  await tap(page, new RegExp(`^${row}`));
  const sheet = page.getByRole('dialog', { name: `请选择${row}` });
  await sheet.getByRole('option', { name: day, exact: true }).click();
  await sheet.getByRole('button', { name: '确定' }).click();
  // Waits for the sheet to go, or it could still cover the row that is tapped next.
  await expect(sheet).toBeHidden();
}

test('a resident publishes an activity, and a neighbour finds it and signs up', async ({ browser }) => {
  // `browser.newPage()` gives each page a context of its own, so the publisher's login doesn't
  // reach the visitor.
  const [mine, theirs] = [await browser.newPage(), await browser.newPage()];
  await openAs(mine, await register(mine), 'pages/activity/create-activity/create-activity');
  const name = `天台观星${newPhone()}`;
  // The form is still empty here: publishing must stop at the missing name.
  await tap(mine, '发布');
  await expect(top(mine).getByText('活动名称不为空')).toBeVisible();

  await type(mine, '姓名', '许静怡');
  await type(mine, '身份证', '110101199003070021');
  await type(mine, '手机号码', '13900139000');
  // The tag must stay plain text: the visitor later looks for it literally, which fails if the
  // page renders it as HTML.
  await type(mine, '添加活动介绍', '带上毯子。\n<img src=x onerror=alert(1)>');
  // The wait starts before the tap and is awaited after it; started later, it could miss the
  // event.
  const chooser = mine.waitForEvent('filechooser');
  await tap(mine, '添加照片');
  await (await chooser).setFiles(['server/images/activities/tea.png', 'server/images/activities/party.png']);
  await expect(top(mine).getByRole('button', { name: /^更换照片/ })).toHaveCount(2);
  await type(mine, '活动名称', name);
  await tap(mine, /^活动类型/);
  const types = mine.getByRole('dialog', { name: '请选择活动类型' });
  await types.getByRole('option', { name: '热门' }).click();
  await types.getByRole('button', { name: '确定' }).click();
  // Next year keeps both times ahead on whatever day the test runs: in 2030 this picks `2031年`.
  const year = `${new Date().getFullYear() + 1}年`;
  await chooseTime(mine, '开始时间', year);
  await chooseTime(mine, '结束时间', year);
  // One place must remain after the neighbour's sign-up, for the check of the enabled button at
  // the end.
  await tap(mine, '增加报名人数');
  await tap(mine, /^地址\s*选择地址/);
  await tap(mine, /滨江公园/);
  await tap(mine, '完成');
  await expect(top(mine).getByText(/滨江公园$/)).toBeVisible();
  await tap(mine, '发布');
  await expect(mine.getByRole('status').getByText('创建成功')).toBeVisible();

  // Visitors can read all of the activity; the form needs a login.
  await open(theirs, CENTRE);
  const field = top(theirs).getByRole('searchbox', { name: '搜索活动' });
  const hits = top(theirs).getByRole('region', { name: '搜索结果' });
  await field.fill(name);
  await field.press('Enter');
  await expect(hits.getByText(name)).toBeVisible();
  // A tap beside the search results only closes them.
  await settled(theirs);
  // `force` skips the check that the button itself would receive the click, so the click lands on
  // whatever lies over it.
  await top(theirs).getByRole('button', { name: '查看更多' }).click({ force: true });
  await expect(hits).toBeHidden();
  await field.press('Enter');
  await hits.getByText(name).click();
  await expect(top(theirs).getByText('<img src=x onerror=alert(1)>')).toBeVisible();
  await tap(theirs, '报名');
  await expect(theirs.getByRole('dialog', { name: '登录提示' })).toBeVisible();

  // Cuts off the leading `#/`: `#/pages/a?id=7` becomes `pages/a?id=7`, the form that `open` and
  // `openAs` are given.
  const route = new URL(theirs.url()).hash.slice(2);
  const neighbour = await (await browser.newContext()).newPage();
  const { phone } = await openAs(neighbour, await register(neighbour), route);
  await tap(neighbour, '报名');
  await expect(top(neighbour).getByRole('heading', { name: '活动报名' })).toBeVisible();
  await expect(top(neighbour).getByRole('heading', { name })).toBeVisible();
  // After a reload the page has nothing left in memory, so it must find the activity by its
  // address alone.
  await neighbour.reload();
  await expect(top(neighbour).getByRole('heading', { name })).toBeVisible();
  await type(neighbour, '请输入姓名', '周小满');
  await type(neighbour, '请输入手机号', '13900139001');
  await tap(neighbour, '下一步');
  await expect(top(neighbour).getByRole('button', { name })).toBeVisible();
  await top(neighbour).getByRole('tab', { name: '已参加' }).click();
  await tap(neighbour, '去活动中心');
  await expect(top(neighbour).getByRole('heading', { name: '活动中心' })).toBeVisible();
  await open(neighbour, route);
  await expect(top(neighbour).getByRole('button', { name: '已报名' })).toBeDisabled();
  // A user who logs in on the form sees that they have signed up already.
  await toLogin(theirs);
  // This is the neighbour's number: this session has sent no sign-up itself, so the disabled
  // button must come from the account.
  await loginByPassword(theirs, phone);
  await isAt(theirs, 'subpack/Registration-activities/Registration-activities');
  await expect(top(theirs).getByRole('button', { name: '已报名' })).toBeDisabled();

  // There are places left.
  await open(mine, route);
  await expect(top(mine).getByRole('button', { name: '报名' })).toBeEnabled();
  await open(mine, 'pages/notice/index/index?type=notice');
  // The notice has the name typed into the form.
  await expect(top(mine).getByText(`周小满报名了您的活动“${name}”`)).toBeVisible();
});
