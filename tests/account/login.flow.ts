/*
 * Tests the ways into an account and out of it: the first start with its guide, registering by SMS
 * code, a forgotten password, refusals, and logging out. Several tests control the timing of the
 * network: they hold a route and continue it later, or let the server act and then drop its
 * answer, to show that a late or lost answer doesn't leave the app in a wrong state. New phone
 * numbers keep the tests apart, since both the accounts and the wait between two codes belong to a
 * number.
 */
import { expect, test, type Route } from '@playwright/test';
import {
  agree,
  answered,
  fault,
  isAt,
  newPhone,
  onlyFirst,
  open,
  PASSWORD,
  register,
  smsCode,
  tap,
  toast,
  top,
} from '../app';

test('a new user sees the guide, registers with an SMS code and stays logged in', async ({ page }) => {
  const phone = newPhone();
  await page.goto('/');
  await expect(page.getByText('为地球减负')).toBeVisible();
  // More than one button with this name can be in the document, and a click needs exactly one.
  await page.getByRole('button', { name: '跳过' }).first().click();
  await expect(page).toHaveURL(/pages\/index\/index/);

  await page.getByRole('button', { name: '我的' }).click();
  await top(page).getByRole('button', { name: '点击登录' }).click();
  await page.getByRole('button', { name: '账号登录/注册' }).click();
  await page.getByRole('button', { name: '新用户注册' }).click();

  await page.getByRole('button', { name: '发送验证码' }).click();
  await expect(page.getByText('号码错误')).toBeVisible();
  // The login page below stays in the document and has a field with the same placeholder, so
  // `last` picks the one of the registration in front.
  await page.getByPlaceholder('请输入手机号').last().fill(phone);
  await page.getByRole('button', { name: '发送验证码' }).click();
  await expect(page.getByRole('button', { name: /^\d+秒$/ })).toBeDisabled();
  // A wrong code, entered on purpose. The first attempt stops at the agreement, and only the
  // second gets as far as having the code refused.
  await page.getByPlaceholder('请输入验证码').fill('000000');
  await page.getByPlaceholder('请输入密码').last().fill(PASSWORD);
  await page.getByPlaceholder('确认新密码').fill(PASSWORD);
  await page.getByRole('button', { name: '完成' }).click();
  await fault(page, '请先同意协议');
  await agree(top(page));
  await page.getByRole('button', { name: '完成' }).click();
  await toast(page, '验证码错误或已过期');
  await page.getByPlaceholder('请输入验证码').fill(await smsCode(page, phone));
  await page.getByRole('button', { name: '完成' }).click();
  await toast(page, '注册成功');
  // The name given to new users ends in the last four digits of the phone: 13912345678 becomes
  // 居民5678.
  const name = `居民${phone.slice(-4)}`;
  await expect(top(page).getByText(name)).toBeVisible();

  // The wait before the next code applies to the number, on every page.
  await page.evaluate(() => (location.hash = '/pages/owner/certification/certification'));
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await expect(top(page).getByRole('button', { name: /^\d+秒后可发送$/ })).toBeDisabled();
  // Another number may be sent a code at once, although the first is still waiting.
  await top(page).getByPlaceholder('请输入手机号').fill(newPhone());
  await expect(top(page).getByRole('button', { name: '发送验证码' })).toBeEnabled();

  await open(page, 'pages/my/my');
  await expect(top(page).getByText(name)).toBeVisible();
});

test('the first start shows no part of the home tab', async ({ page }) => {
  // A handler that neither answers nor continues leaves the request hanging. The app's scripts
  // therefore never run, and the page shows only what its HTML brings along.
  await page.route('**/assets/*.js', () => {});
  const shape = page.getByText('搜索关键词');
  // The first round runs without `launchFlag` and must hide the shape of the home tab. The flag is
  // set at the end of the round, so the second must show it.
  for (const first of [true, false]) {
    // With the scripts hanging, the load event wouldn't come, so this waits only until the
    // navigation is committed. The next line then waits for the element itself.
    await page.goto('/', { waitUntil: 'commit' });
    await page.waitForFunction(() => document.getElementById('first'));
    expect(await shape.isVisible()).toBe(!first);
    await page.evaluate(() => localStorage.setItem('launchFlag', 'true'));
  }
});

test('a user who has forgotten the password sets a new one, and logs in with it', async ({ page }) => {
  const phone = newPhone();
  // Registers a user by the one-tap login, so that the number hasn't been sent a code yet.
  const { data } = await (await page.request.get(`/local/operator?phone=${phone}`)).json();
  await page.request.post('/phone/loginbypt', { form: { accessToken: data.token } });
  await open(page, 'pages/owner/login/login');
  await top(page).getByRole('button', { name: '忘记密码' }).click();
  // Setting a new password uses the same page as registering.
  await isAt(page, 'pages/owner/register/register');
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page).getByRole('button', { name: '发送验证码' }).click();
  // Wait for the countdown before asking for the code, since the tap alone doesn't mean that it
  // has been sent.
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await top(page)
    .getByPlaceholder('请输入验证码')
    .fill(await smsCode(page, phone));
  await top(page).getByPlaceholder('请输入密码').fill('another-1');
  await top(page).getByPlaceholder('确认新密码').fill('another-1');
  await top(page).getByRole('button', { name: '完成' }).click();
  await expect(top(page).getByText('密码修改成功')).toBeVisible();
  await top(page).getByRole('button', { name: '返回登录' }).click();
  await isAt(page, 'pages/owner/login/login');
  // Logs in with the new password from scratch, which proves that the server has stored it and
  // that the message wasn't all.
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page).getByPlaceholder('请输入密码').fill('another-1');
  await agree(top(page));
  await tap(page, '登录');
  await toast(page, '登录成功');
});

test('a wrong password is refused, and registering a known phone is, too', async ({ page }) => {
  const phone = await register(page);
  await open(page, 'pages/owner/login/login');
  await page.getByPlaceholder('请输入手机号').fill(phone);
  await page.getByPlaceholder('请输入密码').fill('wrong-password');
  await agree(top(page));
  await page.getByRole('button', { name: '登录', exact: true }).click();
  await toast(page, '手机号或密码错误');
  // Some servers send refusals with status 200.
  const refusal = { json: { code: 500, message: '账号已停用' } };
  // Replaces only the answer to the next login. The app must judge it by `code` in the body, as
  // the status is 200.
  await onlyFirst(page, '**/phone/login', (route) => route.fulfill(refusal));
  await page.getByRole('button', { name: '登录', exact: true }).click();
  await toast(page, '账号已停用');
  await isAt(page, 'pages/owner/login/login');

  await open(page, 'pages/owner/register/register?type=register');
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page).getByPlaceholder('请输入密码').fill(PASSWORD);
  // The code is still empty and the terms aren't agreed to, yet the two different passwords must
  // be reported.
  await top(page).getByPlaceholder('确认新密码').fill('something else');
  await top(page).getByRole('button', { name: '完成' }).click();
  await fault(page, '密码不一致');
  // This code is made up, but the answer must be that the phone is already registered.
  await top(page).getByPlaceholder('请输入验证码').fill('000000');
  await top(page).getByPlaceholder('确认新密码').fill(PASSWORD);
  await agree(top(page));
  await top(page).getByRole('button', { name: '完成' }).click();
  await expect(top(page).getByText('该手机号已注册')).toBeVisible();
});

test('registering again after a lost answer logs the user in', async ({ page }) => {
  const phone = newPhone();
  // Requests the code straight from the server, so the page itself needs no tap on its button.
  await page.request.get(`/send/${phone}`);
  await open(page, 'pages/owner/register/register?type=register');
  await top(page).getByPlaceholder('请输入手机号').fill(phone);
  await top(page)
    .getByPlaceholder('请输入验证码')
    .fill(await smsCode(page, phone));
  await top(page).getByPlaceholder('请输入密码').fill(PASSWORD);
  await top(page).getByPlaceholder('确认新密码').fill(PASSWORD);
  await agree(top(page));
  // `fetch` lets the server carry out the registration, and `abort` then drops the answer. The
  // account now exists, but the app sees only a network error.
  await onlyFirst(page, '**/phone/register', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await tap(page, '完成');
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  // A different password is refused like any attempt to register a known phone. The password of
  // the lost attempt shows that it is the same user, who is then logged in.
  for (const password of ['another1234', PASSWORD]) {
    await top(page).getByPlaceholder('请输入密码').fill(password);
    await top(page).getByPlaceholder('确认新密码').fill(password);
    await tap(page, '完成');
    if (password !== PASSWORD) await fault(page, '该手机号已注册');
  }
  await toast(page, '注册成功');
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
});

test("a late answer of the mall doesn't log a user in again who has logged out", async ({ page }) => {
  const phone = await register(page);
  const held: Route[] = [];
  // Keeps the mall's login requests unanswered until the test continues them. `void` makes the
  // handler return nothing instead of the new length of the array.
  await page.route(/loginr/, (route) => void held.push(route));
  await open(page, 'pages/owner/login/login');
  await page.getByPlaceholder('请输入手机号').fill(phone);
  await page.getByPlaceholder('请输入密码').fill(PASSWORD);
  await agree(top(page));
  await page.getByRole('button', { name: '登录', exact: true }).click();
  // The user can already use the app and log out while the mall's answer is outstanding.
  await top(page).getByRole('button', { name: '设置' }).click();
  await top(page).getByRole('button', { name: '退出登录' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await expect(top(page).getByRole('button', { name: '点击登录' })).toBeVisible();
  // Must be set up before the request continues, or the response could arrive unnoticed.
  const exchanged = page.waitForResponse(/loginr/);
  await held[0]!.continue();
  // Waits for the whole body, not just the headers, so that the late answer has really reached the
  // browser.
  await (await exchanged).finished();
  // A reload starts from what is stored, so it would reveal a login that the late answer had
  // written back.
  await page.reload();
  await expect(top(page).getByRole('button', { name: '点击登录' })).toBeVisible();
});

test("a login sheet that loads late doesn't open on the next page", async ({ page }) => {
  await open(page, 'pages/my/my');
  const held: Route[] = [];
  // Holds back the script of the login sheet, so that the user can leave the page while it loads.
  await page.route('**/assets/browserOneTap-*.js', (route) => void held.push(route));
  await tap(page, '点击登录');
  // The click returns before the script is requested. Without this wait, `held[0]` could still be
  // undefined below.
  await expect.poll(() => held.length).toBe(1);
  await tap(page, '设置');
  await isAt(page, 'pages/setting/index/index');
  // The sheet's code sends this request once it runs, so its answer marks the moment from which a
  // wrongly opened sheet could appear.
  const responseReceived = page.waitForResponse(/operator/);
  await held[0]!.continue();
  await (await responseReceived).finished();
  await answered(page);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Back on the first page, the sheet must still open: the tap that came to nothing mustn't block
  // the next one.
  await page.goBack();
  await tap(page, '点击登录');
  await expect(page.getByRole('button', { name: '账号登录/注册' })).toBeVisible();
});
