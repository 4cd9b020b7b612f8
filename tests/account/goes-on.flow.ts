/*
 * Tests that a login interrupts a user without losing their work: a comment or form written before
 * it is sent afterwards, and the user is back on their page. The helpers walk through the login
 * and registration pages, and `byPassword` and `byRegistering` take the same arguments, so one
 * test can run with either. The second half lets a login expire in the middle of a form, and
 * checks what the same user keeps and that another user gets none of it.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  agree,
  isAt,
  loginByPassword as byPassword,
  newPhone,
  open,
  openAs,
  PASSWORD,
  register,
  reload,
  settled,
  smsCode,
  tap,
  toast,
  toLogin,
  top,
} from '../app';

const ARTICLE = 'pages/forum/detail/detail?articleId=1';
const FORM = 'pages/user-recycling-func/recycler-apply/recycler-apply';

const fill = (page: Page, field: string, text: string) => top(page).getByPlaceholder(field).fill(text);

/**
 * The countdown on the button shows that the code has been requested. Reading it before that could
 * find none.
 */
async function typeCode(page: Page, phone: string) {
  await tap(page, '发送验证码');
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await fill(page, '请输入验证码', await smsCode(page, phone));
}

async function toRegister(page: Page) {
  await tap(page, '新用户注册');
  await isAt(page, 'pages/owner/register/register');
}

async function registerAs(page: Page, phone: string) {
  await fill(page, '请输入手机号', phone);
  await typeCode(page, phone);
  await fill(page, '请输入密码', PASSWORD);
  await fill(page, '确认新密码', PASSWORD);
  await agree(top(page));
  await tap(page, '完成');
}

/**
 * Expects the login page in front, as `byPassword` does, which lets the loop below exchange the
 * two.
 */
async function byRegistering(page: Page, phone: string) {
  await toRegister(page);
  await registerAs(page, phone);
}

// The key is both part of the title and the switch for the phone: logging in by password needs a
// registered number, registering an unused one.
for (const [road, logIn] of Object.entries({ byPassword, byRegistering }))
  test(`what a visitor has written is sent by itself after the login: ${road}`, async ({ page }) => {
    const phone = road === 'byPassword' ? await register(page) : newPhone();
    // The phone number makes the comment unique, so the count of 1 below can't be upset by
    // comments of other runs, and a comment sent twice would show.
    const comment = `算我一个 ${phone}`;
    await open(page, 'pages/index/index');
    await open(page, ARTICLE);
    await top(page).getByRole('textbox', { name: '写评论' }).fill(comment);
    await page.keyboard.press('Enter');
    await toLogin(page);
    await logIn(page, phone);
    await expect(top(page).getByRole('article').filter({ hasText: comment })).toHaveCount(1);
    await expect(top(page).getByRole('textbox', { name: '写评论' })).toHaveValue('');
    await settled(page);
    // One step back must lead to the page opened before the article, so the login pages may leave
    // no entries in the history.
    await page.goBack();
    await isAt(page, 'pages/index/index');
  });

test('after registering, the user returns to their page, even if the browser has discarded it meanwhile', async ({
  page,
}) => {
  await open(page, ARTICLE);
  await open(page, 'pages/owner/login/login');
  await toRegister(page);
  // Loses all that the app held in memory. The way back to the article has to survive this.
  await page.reload();
  await registerAs(page, newPhone());
  await toast(page, '注册成功');
  await isAt(page, 'pages/forum/detail/detail');
});

test.describe('an expired login', () => {
  let phone: string;
  // Leaves each test below with a filled form that was refused because of the expired token, and
  // with a search word stored on the phone.
  test.beforeEach(async ({ page }) => {
    phone = await register(page);
    await openAs(page, phone, FORM);
    await top(page).getByLabel('姓名').fill('周小满');
    await top(page).getByLabel('手机号').fill('13912345678');
    await top(page).getByLabel('身份证').fill('11010119900307002X');
    await page.evaluate(() => {
      localStorage.setItem('searchTextList', '["周末集市"]');
      localStorage.setItem('accessToken', '"expired"');
    });
    await tap(page, '申请');
    await toast(page, '登录已过期');
  });

  test('is renewed by password, and the form is sent', async ({ page }) => {
    // The server has refused the form, so the app may send it again without a question.
    await page.route('**/sent', (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
    // Closing the prompt keeps the form and its input.
    await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '关闭' }).click();
    await expect(top(page).getByLabel('姓名')).toHaveValue('周小满');
    await tap(page, '申请');
    await toLogin(page);
    await byPassword(page, phone);
    await isAt(page, 'pages/result/index/index');
  });

  for (const isSame of [true, false])
    test(`keeps what was stored on the phone for ${isSame ? 'the same user' : 'no other user'}`, async ({
      page,
    }) => {
      const words = () => page.evaluate(() => localStorage.getItem('searchTextList'));
      const all = () => page.evaluate(() => JSON.stringify(localStorage));
      // Once the login has expired, the word is no longer found under its own key but is still
      // somewhere in the storage, while the token and the user's data are gone.
      expect(await words()).toBeNull();
      expect(await all()).toContain('周末集市');
      expect(await all()).not.toMatch(/accessToken|userInfo/);
      await reload(page);
      // Waits until the closed prompt has removed its history entry: going back would undo a typed address.
      await expect.poll(() => page.evaluate(() => history.state?.over)).toBeUndefined();
      await open(page, 'pages/owner/login/login');
      await byPassword(page, isSame ? phone : await register(page));
      // Stored user data shows that the login is complete. Only then do the next two checks mean
      // anything.
      await expect.poll(all).toContain('userInfo');
      expect(await words()).toBe(isSame ? '["周末集市"]' : null);
      // Splitting at the word gives one piece more than there are occurrences: 2 pieces mean that
      // it is stored exactly once, so it was moved back and not copied, and 1 piece means that it
      // is gone.
      expect((await all()).split('周末集市')).toHaveLength(isSame ? 2 : 1);
    });

  test('leaves no data to another user', async ({ page }) => {
    const sent: string[] = [];
    // Listens from before the login, so that a form sent by itself right after it would be
    // noticed.
    page.on('request', (request) => request.url().endsWith('/wx/recovery') && sent.push(request.url()));
    await toLogin(page);
    await byPassword(page, await register(page));
    await isAt(page, FORM);
    await expect(top(page).getByLabel('姓名')).toHaveValue('');
    await toast(page, '登录成功');
    expect(sent).toEqual([]);
  });
});
