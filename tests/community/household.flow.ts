/*
 * Tests how certified users are bound to each other: a member to an owner's family, and a tenant
 * to a landlord's house. `openAsCertified` prepares each user by requests, in a separate context,
 * so that two of them can act in turn. `sendRequest` then works on the sender's page and
 * `answerRequest` on the receiver's, in this order. The receiver has to be on a page with the '消息'
 * button, such as `pages/my/my`, where the preparation ends.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import { button, logIn, newPhone, open, openAs, register, smsCode, toast, top } from '../app';
import { inFull } from '../inFull';

const FAMILY = 'pages/owner/owner-member/owner-member';
const HOUSES = 'pages/household/index/index';

/**
 * Without `first()`, the click throws if several buttons match, so a name given here must fit just
 * one button on the page.
 */
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();

/**
 * The pattern fits confirming labels such as 确定 and 确认. The dialog is sought in the whole page,
 * not within `top(page)`.
 */
const agree = (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: /^确/ }).click();

/** Chooses the found user, and sends the request. */
async function sendRequest(page: Page, name: string) {
  await top(page).getByText(name).click();
  await agree(page);
  await expect(top(page).getByText('已提交申请，待同意')).toBeVisible();
  await expect(top(page).getByText('请对方点“我的”右上角的铃铛，同意邀请')).toBeVisible();
}

/** Registers a user in a browser of their own, certified in a role: 2 owner, 3 member, 4 landlord, 5 tenant. */
async function openAsCertified(browser: Browser, name: string, status: number, room = newPhone()) {
  const page = await (await browser.newContext()).newPage();
  const phone = await register(page);
  const { uuid: token } = await logIn(page, phone);
  // The requests carry the login in a `token` header. Their answers aren't checked here; the wait
  // for the name below shows whether it was stored.
  const post = (path: string, data: object) =>
    page.request.post(path, { headers: { token }, data: inFull(path, data) });
  // The papers get a number other than the account's, because a second SMS code for the same
  // number would have to wait.
  const contact = newPhone();
  await page.request.get(`/send/${contact}`);
  const papers = { userName: name, identity: '110101199003070021', phone: contact };
  // Unless a room is given, it is a new number, so that users don't share a home by accident.
  const home = { status, housingName: '翠竹苑', element: '1-', room };
  await post('/attestation/insert', { ...papers, ...home, code: await smsCode(page, contact) });
  await post('/attestation/updatepersonal', { name });
  await openAs(page, phone, 'pages/my/my');
  await expect(top(page).getByText(name)).toBeVisible();
  return { page, phone, room };
}

/** Opens the request in the message centre, and answers it. */
async function answerRequest(page: Page, sender: string, choice: '同意' | '拒绝') {
  await tap(page, '消息');
  await top(page)
    .getByRole('button', { name: /绑定通知/ })
    .first()
    .click();
  // The first binding notice was opened, so this makes sure that it comes from the expected sender
  // before it is answered.
  await expect(top(page).getByRole('heading', { name: sender })).toBeVisible();
  await tap(page, choice);
  // Only accepting asks back. The question has a button with the same name, so it is sought inside
  // the dialog.
  if (choice === '同意') {
    const question = page.getByRole('alertdialog').filter({ hasText: sender });
    await question.getByRole('button', { name: '同意' }).click();
  }
  // Expects `已同意` or `已拒绝`, depending on the choice.
  await expect(top(page).getByText(`已${choice}`)).toBeVisible();
}

test('an owner invites a member, who sees the family, and leaves it again', async ({ browser }) => {
  const [owner, guest] = [
    await openAsCertified(browser, '许静怡', 2),
    await openAsCertified(browser, '马小乐', 3),
  ];
  await tap(owner.page, '我的成员');
  await expect(top(owner.page).getByText('许静怡的家庭（1人）')).toBeVisible();
  await tap(owner.page, '添加');
  // No account has this new number, so the search must find nobody.
  await top(owner.page).getByRole('textbox', { name: '手机号' }).fill(newPhone());
  await tap(owner.page, '搜索');
  await expect(top(owner.page).getByText('该用户没认证或无此用户')).toBeVisible();
  await expect(top(owner.page).getByText('请对方先注册')).toBeVisible();
  await tap(owner.page, '返回');
  // The refusal comes first: it must not prevent a second request, while after an acceptance the
  // guest would already belong to the family.
  for (const choice of ['拒绝', '同意'] as const) {
    await tap(owner.page, '添加');
    await top(owner.page).getByRole('textbox', { name: '手机号' }).fill(guest.phone);
    await tap(owner.page, '搜索');
    await sendRequest(owner.page, '马小乐');
    // The next round starts with '添加' on the family page.
    await open(owner.page, FAMILY);
    await answerRequest(guest.page, '许静怡', choice);
    // `answerRequest` begins at the '消息' button, so the guest goes back to where it is.
    await open(guest.page, 'pages/my/my');
  }

  await owner.page.reload();
  // The refusal added nobody and the acceptance one: 1 + 0 + 1 = 2.
  await expect(top(owner.page).getByText('许静怡的家庭（2人）')).toBeVisible();
  await top(owner.page).getByRole('button', { name: '投放记录' }).last().click();
  await expect(top(owner.page).getByRole('heading', { name: '投放记录' })).toBeVisible();

  await tap(guest.page, '消息');
  await tap(guest.page, /系统通知/);
  await top(guest.page).getByRole('link', { name: '查看家庭成员' }).click();
  await expect(top(guest.page).getByText('许静怡的家庭（2人）')).toBeVisible();
  const leaves = /\/room$/;
  // The made-up error never reaches the server, so the binding remains and the guest can try
  // again. Requests with other methods pass through.
  await guest.page.route(leaves, (route) =>
    route.request().method() === 'DELETE' ? route.fulfill({ status: 500 }) : route.fallback(),
  );
  await tap(guest.page, '解绑');
  await agree(guest.page);
  await toast(guest.page, '系统繁忙');
  await expect(guest.page.getByRole('alertdialog')).toHaveCount(0);
  // The answer is lost, and the page finds out the result itself.
  await guest.page.route(leaves, async (route) => {
    // Playwright asks the route added last first, so a DELETE is handled here and no longer gets
    // the 500. Other methods fall back to the earlier route, and from there to the network.
    if (route.request().method() !== 'DELETE') return route.fallback();
    // The server really carries out the unbinding before the connection is dropped; with only
    // `abort`, there would be no success to find out.
    await route.fetch();
    await route.abort();
  });
  await tap(guest.page, '解绑');
  await agree(guest.page);
  await toast(guest.page, '解除绑定成功');
  await expect(guest.page.getByRole('alertdialog')).toHaveCount(0);

  await open(owner.page, FAMILY);
  // Back from 2 to 1: the success shown to the guest is true for the owner too.
  await expect(top(owner.page).getByText('许静怡的家庭（1人）')).toBeVisible();
  await open(owner.page, 'pages/notice/index/index?type=notice');
  await expect(top(owner.page).getByText(/马小乐同意了您的邀请/)).toBeVisible();
  await expect(top(owner.page).getByText(/马小乐已解除绑定/)).toBeVisible();
});

test('a landlord adds a house and a tenant to it', async ({ browser }) => {
  const [landlord, tenant] = [
    await openAsCertified(browser, '高峰', 4),
    await openAsCertified(browser, '苏晴', 5),
  ];
  const { page } = landlord;
  await open(page, HOUSES);
  await tap(page, '添加');
  await tap(page, /小区名称/);
  await tap(page, /^翠竹苑 距离/);
  await tap(page, '完成');
  await top(page).getByRole('textbox', { name: '单元' }).fill('1');
  await top(page).getByRole('textbox', { name: '房间号' }).fill('101');
  await tap(page, '添加');
  await tap(page, '返回房子信息');
  await expect(top(page).getByRole('heading', { name: /^单元/ })).toBeVisible();

  // The Enter key that ends the typing must not confirm the question.
  await tap(page, '修改房间号');
  await top(page).getByRole('textbox', { name: '房间号' }).fill('102');
  await page.keyboard.press('Enter');
  // The question still names the home by its old number 101, although 102 has been typed.
  await expect(page.getByRole('alertdialog')).toContainText('翠竹苑 1单元101');
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click();
  // Going back with a changed number asks as well.
  await tap(page, '修改房间号');
  await top(page).getByRole('textbox', { name: '房间号' }).fill('103');
  await button(page, '返回').tap();
  // Both changes are cancelled, so the room stays 101, and the button '101的租户' keeps its name.
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click();
  await tap(page, '101的租户');
  await tap(page, '去添加');
  await top(page).getByRole('textbox', { name: '手机号' }).fill(tenant.phone);
  await tap(page, '添加');
  await sendRequest(page, '苏晴');
  // The tenant's page still shows `pages/my/my` from the preparation, where `answerRequest` can
  // start.
  await answerRequest(tenant.page, '高峰', '同意');
  await open(page, HOUSES);
  await tap(page, '101的租户');
  await expect(top(page).getByText('姓名：苏晴')).toBeVisible();
});
