/*
 * Follows a user's role and profile from the forms where they are entered to the pages and
 * services that show them. Most tests register a fresh user, so that earlier runs leave nothing
 * behind, fill in the certification or profile, and check the result in the page, in localStorage
 * or by a direct request. A form is filled by fillApplicant and sent by finish, and the text that
 * follows tells whether the role still awaits approval. Direct requests carry the user's uuid as
 * token, which decides whose data is read or changed.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  agree,
  fault,
  isAt,
  logIn,
  newPhone,
  open,
  openAs,
  people,
  register,
  smsCode,
  tap,
  toast,
  top,
} from '../app';
import { inFull } from '../inFull';

const certification = 'pages/owner/certification/certification';
const idNumber = '11010119900307002X';

/**
 * The filter matches parts of the text, so a short label such as 身份 also fits a row labelled 身份证.
 * A test that needs one row out of several has to pick it.
 */
const row = (page: Page, label: string) => top(page).locator('.row').filter({ hasText: label });
const finish = (page: Page) => top(page).getByRole('button', { name: '完成' }).click();

/**
 * Fills in all that the roles have in common and requests a code for the given number, but doesn't
 * send the form. Fields such as the community are left to the caller.
 */
async function fillApplicant(page: Page, phone: string) {
  await page.getByPlaceholder('请输入姓名').fill('周小满');
  await page.getByPlaceholder('请输入身份证号').fill(idNumber);
  await page.getByPlaceholder('请输入手机号').fill(phone);
  await page.getByRole('button', { name: '发送验证码' }).click();
  await expect(page.getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await page.getByPlaceholder('请输入验证码').fill(await smsCode(page, phone));
}

test('a resident certifies as owner on the map, then takes a second role and switches back', async ({
  page,
}) => {
  const phone = await register(page);
  // The uuid is kept for the request near the end, which acts for this user from outside the page.
  const { uuid: token } = await openAs(page, phone, certification);
  await expect(row(page, '身份').last()).toContainText('业主');

  await page.getByPlaceholder('请输入姓名').fill('周小满');
  await page.getByPlaceholder('请输入身份证号').fill(idNumber);
  // Too short for a phone number, so the form must show the error at the field.
  await page.getByPlaceholder('请输入手机号').fill('138');
  await finish(page);
  await expect(page.getByText('号码错误')).toBeVisible();
  // The contact number may differ from the one the user registered with, and the code goes to the
  // contact.
  const contact = newPhone();
  await fillApplicant(page, contact);
  await finish(page);
  await fault(page, '请输入小区');

  await page.getByRole('button', { name: /^小区/ }).click();
  await page.getByRole('button', { name: /滨江花园 距离/ }).click();
  // Leaving the map by 返回 keeps the choice, just as 完成 does further down.
  await tap(page, '返回');
  await expect(page.getByRole('button', { name: /^小区/ })).toContainText('滨江花园');
  // Opened again, the map shows the chosen community, not the nearest.
  await page.getByRole('button', { name: /^小区/ }).click();
  await expect(top(page).getByRole('button', { pressed: true })).toContainText('滨江花园');
  await finish(page);
  await expect(page.getByRole('button', { name: /^小区/ })).toContainText('滨江花园');
  await page.getByLabel('楼号').fill('3');
  await page.getByLabel('楼层').fill('11');
  await page.getByLabel('房号').fill('02');
  // A wrong code must not spoil the form: after the message is closed, the other fields are still
  // filled in and only the code is replaced.
  await page.getByPlaceholder('请输入验证码').fill('000000');
  await finish(page);
  await expect(page.getByText('验证码错误或已过期')).toBeVisible();
  await page.getByRole('button', { name: '关闭' }).click();
  await page.getByPlaceholder('请输入验证码').fill(await smsCode(page, contact));
  await finish(page);
  await expect(top(page).getByText('认证完成，待审核')).toBeVisible();

  await page.getByRole('button', { name: '返回首页' }).click();
  await page.getByRole('button', { name: '我的', exact: true }).click();
  // The role counts at once, although its approval is still pending.
  await expect(top(page).getByText('业主', { exact: true })).toBeVisible();
  await page.getByRole('button', { name: '编辑资料' }).click();
  await expect(row(page, '认证状态')).toContainText('业主');
  await expect(row(page, '单元')).toHaveText('单元3');
  // Floor 11 and room 02 are joined with a hyphen, and the leading zero is kept.
  await expect(row(page, '房间号')).toHaveText('房间号11-02');
  // Of the 18 characters the first four and the last stay readable, which leaves 13 asterisks.
  await expect(row(page, '身份证')).toHaveText(`身份证1101${'*'.repeat(13)}X`);

  // Choosing a role that the user doesn't have opens its certification.
  await page.goBack();
  await page.getByRole('button', { name: '切换身份' }).click();
  await page.getByRole('button', { name: /清理员/ }).click();
  await expect(page.getByText('负责区域、街道')).toBeVisible();
  await fillApplicant(page, newPhone());
  await finish(page);
  await expect(top(page).getByText('认证完成，待审核')).toBeVisible();
  await tap(page, '返回');
  // The role certified last becomes the current one without a further choice.
  await expect(top(page).getByRole('button', { name: /清理员/ })).toContainText('当前身份');
  await page.getByRole('button', { name: /业主/ }).click();
  // The user already has this role, so choosing it switches to it and no certification opens.
  await isAt(page, 'pages/owner/owner-member/owner-member');
  await open(page, 'pages/my/my');
  await expect(top(page).getByText('业主', { exact: true })).toBeVisible();

  // The user switches the role on another phone.
  await page.request.post('/attestation/switchover', { headers: { token }, data: { status: 7 } });
  // The tab was already open, so another page comes in between to have it shown afresh and pick up
  // the role from the server.
  await open(page, 'pages/index/index');
  await open(page, 'pages/my/my');
  await expect(top(page).getByText('清理员', { exact: true })).toBeVisible();
});

test('a landlord is certified without a community, and a tenant at once', async ({ page }) => {
  await openAs(page, await register(page), `${certification}?identy=owner&single=false`);
  // Selects a role in the wheel, going through 业主 first, and confirms it.
  const choose = async (role: string) => {
    await page.getByRole('button', { name: /^身份/ }).click();
    // The wheel only shows two options above and below the selected one.
    for (const name of ['业主', role]) await page.getByRole('dialog').getByText(name).click();
    await page.getByRole('button', { name: '确定' }).click();
  };
  await choose('房东');
  // A landlord isn't asked for a community, so the form can be sent without one.
  await expect(page.getByRole('button', { name: /^小区/ })).toBeHidden();
  await fillApplicant(page, newPhone());
  await finish(page);
  await expect(top(page).getByText('认证完成，待审核')).toBeVisible();

  await open(page, `${certification}?identy=owner&single=false`);
  await choose('租户');
  await page.getByRole('button', { name: /^小区/ }).click();
  await page.getByRole('button', { name: /滨江花园 距离/ }).click();
  // This 完成 belongs to the map and confirms the community. The one after the applicant's data
  // sends the form.
  await finish(page);
  await fillApplicant(page, newPhone());
  await finish(page);
  // The exact match matters: without it the text would also fit 认证完成，待审核, and a role still
  // awaiting approval would pass.
  await expect(page.getByText('认证完成', { exact: true })).toBeVisible();
});

test('a new name and picture appear everywhere, once the server has accepted them', async ({ page }) => {
  await openAs(page, await register(page), 'pages/owner/person/person');
  const name = page.getByLabel('名字');
  const old = await name.inputValue();
  const stored = () => page.evaluate(() => JSON.parse(localStorage.getItem('userInfo')!));
  // Leaving the field opens a dialog, and its answer decides whether the new name is sent.
  const rename = async (to: string, answer: string) => {
    await name.fill(to);
    await name.blur();
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click();
  };

  await rename('周小满', '取消');
  await expect(name).toHaveValue(old);
  // A name of one space is refused with a message, and the stored name must stay the old one.
  await rename(' ', '确定');
  await toast(page, '昵称为1至20个字');
  expect(await stored()).toMatchObject({ nickName: old });
  await rename('周小满', '确定');
  await expect.poll(stored).toMatchObject({ nickName: '周小满' });

  const upload = async (file: { name: string; mimeType: string; buffer: Buffer }) => {
    // The wait for the file chooser starts before the tap that opens it, or the event could be
    // missed.
    const chooser = page.waitForEvent('filechooser');
    await page.getByRole('button', { name: '头像' }).click();
    await (await chooser).setFiles(file);
  };
  // Has the name and type of a picture but holds text, so the refusal must come from looking at
  // the content.
  const text = { name: 'me.png', mimeType: 'image/png', buffer: Buffer.from('<script>') };
  await upload(text);
  await toast(page, '只能上传图片');
  expect(await stored()).toMatchObject({ nickName: '周小满', headerimg: null });
  // Keeps the name and type and replaces only the bytes, this time with a real picture.
  await upload({ ...text, buffer: await page.screenshot() });
  const avatar = page.getByRole('button', { name: '头像' }).locator('img');
  await expect(avatar).toHaveAttribute('src', /\/uploads\//);
  // Photos are reduced to the size in which the app shows them.
  await expect.poll(() => avatar.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(300);
  expect((await stored()).avatarUrl).toMatch(/\/uploads\//);
  await page.reload();
  await expect(name).toHaveValue('周小满');
});

test('binding the phone of an existing user merges the two accounts', async ({ page }) => {
  const post = async (path: string, data?: object) =>
    (await page.request.post(path, { data: inFull(path, data) })).json();
  // Registers by the one-tap login, so that the number can still be sent an SMS code.
  const phone = newPhone();
  // The operator's token for this number is then used to log in, which creates the user.
  const { data: operator } = await post(`/local/operator?phone=${phone}`);
  await post('/phone/loginbypt', { accessToken: operator.token });
  // Contains the fresh number, so the outside account is new in each run and still has to be
  // bound.
  const key = `binding-${phone}`;

  // Stored before the app starts and as JSON, so that the simulated app answers with this account.
  await page.addInitScript((key) => localStorage.setItem('outsideAccount', JSON.stringify(key)), key);
  await open(page, 'pages/owner/login/login');
  await agree(top(page));
  await page.getByRole('button', { name: '微信登录' }).click();
  await page.getByRole('button', { name: '以“青山”登录' }).click();
  await page.getByPlaceholder('请输入手机号码').fill(phone);
  await page.getByPlaceholder('请输入验证码').fill('000000');
  await finish(page);
  await toast(page, '验证码错误或已过期');
  // Requests the code directly instead of by the button in the form.
  await page.request.get(`/send/${phone}`);
  await page.getByPlaceholder('请输入验证码').fill(await smsCode(page, phone));
  await finish(page);
  await isAt(page, 'pages/my/my');

  await open(page, 'pages/owner/person/person');
  // The name of the phone's user remains, not that of the outside account, so the existing user
  // was kept.
  await expect(page.getByLabel('名字')).toHaveValue(`居民${phone.slice(-4)}`);
  // Logs in to the same outside account once more and must reach the user with this phone.
  const again = await post('/local/outside', { provider: 'weixin', key });
  expect((await post('/wx/loginbypt', { code: again.data.code })).data.phone).toBe(phone);
});

test('users can only see and change their own roles', async ({ page }) => {
  const stranger = await openAs(page, await register(page));
  // Set before the resident logs in, so the requests below still come from the stranger.
  const headers = { token: stranger.uuid };
  const ask = async (path: string, data?: object) =>
    (await (await page.request.post(path, { headers, data: inFull(path, data) })).json()).data;
  const { id } = await logIn(page, people.resident);
  // The body names the resident, but the answer has the stranger's id: the service goes by the
  // token. The role stays 0, as the stranger has no certified role to switch to.
  expect(await ask('/attestation/switchover', { status: 2, id })).toEqual({ id: stranger.id, userpower: 0 });
  expect(await ask('/attestation/personal', { id })).toMatchObject({ id: stranger.id, userpower: 0 });
});

test('a user who waits for approval keeps the new role until the profile shows that it was refused', async ({
  page,
}) => {
  // Each request for the profile is answered with userpower 0, as for a user without a role.
  await page.route('**/attestation/personal', (route) =>
    route.fulfill({ json: { code: 200, data: { id: 1, name: '周小满', userpower: 0 } } }),
  );
  await openAs(page, await register(page), `${certification}?identy=loadlord`);
  await fillApplicant(page, newPhone());
  await finish(page);
  await expect(top(page).getByText('认证完成，待审核')).toBeVisible();

  // The wait is set up before the page opens, since the answer could otherwise arrive unnoticed.
  const responseReceived = page.waitForResponse('**/attestation/personal');
  await open(page, 'pages/my/my');
  await responseReceived;
  // Checked after the answer has come, so the role is still shown although the server reported
  // none.
  const role = top(page).getByText('房东', { exact: true });
  await expect(role).toBeVisible();
  await page.getByRole('button', { name: '编辑资料' }).click();
  // The profile page shows the server's answer, and from then on the tab has to show it as well.
  await expect(row(page, '认证状态')).toContainText('未认证');
  await page.goBack();
  await expect(top(page).getByText('未认证', { exact: true })).toBeVisible();
  await expect(role).toBeHidden();
});
