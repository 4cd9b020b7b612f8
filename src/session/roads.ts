import { askForLogin, completeLogin, abandonLogin, waitInLogin } from './login';
import { reportActionError, ABANDONED, refuse } from '@/core/actions';
import { showLoading, showToast } from '@/core/dialogs';
import { resumeAfterLogin } from '@/core/login';
import type { Page } from '@/core/ownPage';
import { askPage, onceCovered, stack } from '@/core/pages';
import { phone } from '@/phone';
import type { AlipayProfile, WeixinProfile } from '@/phone/outsideLogin';
import * as account from '@/resources/account/account';
import { store } from '@/store';

/**
 * The ways to log in by one tap, with WeChat and with Alipay. `login.ts` has the login by password, and the steps that
 * all logins have in common.
 */

/** The prompt for the one-tap login is open, or the login page is opening: a further tap on "log in" is ignored. */
let isAsking = false;
const endAsking = () => void (isAsking = false);

/**
 * Returns how the user wants to log in; undefined if they chose the login page, or nothing. `secret` is the app's key
 * for the mobile operators' one-tap service.
 */
async function chooseMethod(secret: string, page: Page | null) {
  isAsking = true;
  // Once another page is open, such as the login page, "log in" reacts again. `finally` only runs after the login page
  // has closed.
  onceCovered(endAsking);
  try {
    const choice = await phone.oneTap(secret, page);
    if (choice !== 'password') return choice;
    await askPage('pages/owner/login/login');
  } finally {
    endAsking();
  }
}

/**
 * Logs in with the phone's own number, or by another method that the user chooses. Afterwards, the actions on this page
 * that were waiting for the login go on, or end if the user has given up.
 */
export async function userPhoneLogin(secret: string, page: Page | null) {
  // On a slow network, the user may have left the page by now.
  if (page !== stack.top) return;
  store.user.showLoginModal = false;
  if (isAsking) return;
  abandonLogin();
  try {
    const choice = await chooseMethod(secret, page);
    if (choice === 'weixin') await userWXLogin();
    else if (choice) await loginByNumber(choice.token);
  } catch (error) {
    // Another login was started on the same page: the actions wait for that one.
    if (error === ABANDONED && page === stack.top) return;
    reportActionError(error);
  }
  // A successful login has already resumed the actions. If some still wait, the user has given up: these end (`false`).
  resumeAfterLogin(false, page);
}

async function loginByNumber(accessToken: string) {
  const { token, phone: userPhone, id } = await wait(askForLogin(account.phoneLogin, { accessToken }));
  const record = await wait(askForLogin(account.phoneUpdate, { phone: userPhone, id }, token));
  await complete(token, { ...record, id: record.id ?? id }, { userPhone });
}

const noProfile = (failure: string) => (why: unknown) =>
  refuse(typeof why === 'string' ? `${why}，请用手机号登录` : failure);

/** An unfinished login with an account at WeChat or Alipay. The user isn't logged in yet. */
interface PendingLogin<Profile> {
  token: string;
  /** The id by which the own server knows the WeChat or Alipay account. */
  openID: string;
  profile: Profile;
  /** The phone number; undefined until the user has bound one. */
  phone?: string;
}
interface WeixinLogin extends PendingLogin<WeixinProfile> {
  methods?: undefined;
  id?: undefined;
}
interface AlipayLogin extends PendingLogin<AlipayProfile> {
  methods: 'zfb';
  /** The user's id on the own server. */
  id: number;
}
export type OutsideLogin = WeixinLogin | AlipayLogin;

/** Logs in with the user's WeChat account. An account without a phone number has to bind one first. */
export async function userWXLogin() {
  const page = stack.top;
  const request = phone.outsideLogin('weixin').catch(noProfile('获取微信用户信息失败'));
  const { code, profile } = await waitInLogin(request);
  const { openId, unionId } = profile;
  // `openId` is the account's id for this app alone. Some servers read it as `xcxOpenid`, others as `xcxOpenId`.
  const ids = { openid: unionId, xcxOpenid: openId, xcxOpenId: openId };
  const answer = await wait(askForLogin(account.wxLogin, { ...ids, code }));
  // The server may have another id for the account than the phone.
  const login = { token: answer.token, openID: answer.useruuid || unionId, profile };
  await (account.hasPhone(answer) ? wxLoginUpdate(login) : bindPhone(login, page));
}

/** Logs in with the user's Alipay account. An account without a phone number has to bind one first. */
export async function userZFBLogin() {
  const page = stack.top;
  const request = phone.outsideLogin('alipay').catch(noProfile('获取支付宝用户信息失败'));
  const { code, profile } = await waitInLogin(request);
  const answer = await wait(askForLogin(account.zfbLogin, { authCode: code }));
  const { token, useruuid: openID, id } = answer;
  const login = { token, openID, methods: 'zfb', id, profile } as const;
  await (account.hasPhone(answer)
    ? zfbLoginUpdate({ ...login, phone: answer.phone })
    : bindPhone(login, page));
}

/** Opens the page that binds a phone number and completes the login, unless the user has left the `page`. */
async function bindPhone(login: OutsideLogin, page: Page | null) {
  if (page !== stack.top) throw ABANDONED;
  const { openID, methods, id } = login;
  await askPage('pages/owner/binding-phone/binding-phone', { openID, methods, id }, { secret: login });
}

/** Completes a WeChat login: sends the profile to the own server, which answers with the user's record. */
export async function wxLoginUpdate({ token, openID: firstloginacc, profile }: WeixinLogin) {
  const { nickName: name = '', gender: sex = '', avatarUrl: headerimg = '' } = profile;
  // Another id than that of the `WeixinLogin`: the account's id for this app alone.
  const { country = '', city = '', province = '', openId: openID } = profile;
  const user = { name, sex, headerimg, country, city, province, firstloginacc };
  const record = await wait(askForLogin(account.wxUserInsert, user, token));
  await complete(token, record, { openID });
}

/** Completes an Alipay login in the same way. */
export async function zfbLoginUpdate({ token, openID: zfbuserid, profile, id, phone = '' }: AlipayLogin) {
  const { nickName: name = '', gender: sex = '', avatar: headerimg = '' } = profile;
  const { countryCode: country = '', city = '', province = '' } = profile;
  const user = { name, sex, headerimg, country, city, province, id, phone, zfbuserid };
  const record = await wait(askForLogin(account.zfbUserInsert, user, token));
  await complete(token, { ...record, id: record.id ?? id });
}

/** Shows the user that the login is running until the request is answered. */
async function wait<T>(request: Promise<T>) {
  const uncover = showLoading({ title: '登录中...', mask: true });
  return request.finally(uncover);
}

/**
 * Completes a login, and tells the user. The last argument of `completeLogin` is the phone number or the WeChat id by
 * which the user has logged in.
 */
async function complete(...login: Parameters<typeof completeLogin>) {
  await completeLogin(...login);
  showToast({ title: '登录成功' });
}
