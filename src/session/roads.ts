import { hideLoading, showLoading, showToast } from '@/core/dialogs';
import { completeLogin, keepToken } from './login';
import { askPage, type Values } from '@/core/pages';
import { accepted, type Answer } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { loginDeclined } from './mallUser';
import { refuse, useAction } from '@/core/work';
import { phone } from '@/phone';
import type { AlipayProfile, WeixinProfile } from '@/phone/outsideLogin';
import * as account from '@/resources/account/account';
import { store } from '@/store';

/**
 * Logs in with the phone's own number, or in the way that the person chooses instead. It ends when they are
 * logged in or have given up, and whoever waits for the login hears of either.
 */
export const { run: userPhoneLogin } = useAction(async (secret: string) => {
  store.user.showLoginModal = false;
  try {
    const choice = await phone.oneTap(secret);
    if (choice === 'password') await askPage('pages/owner/login/login');
    else if (choice === 'weixin') await userWXLogin();
    else if (choice) await loginByNumber(choice.token);
  } finally {
    loginDeclined();
  }
});

async function loginByNumber(operatorToken: string) {
  const { token, phone: userPhone, id } = await ask(account.phoneLogin(operatorToken));
  keepToken(token);
  const record = await finish(account.phoneUpdate(userPhone, id));
  store.user.$patch({ userPhone, loginMethods: 'phone' });
  setStorageSync('userPhone', userPhone);
  completeLogin(record);
}

/** Logs in with the person's WeChat account. False when it had no phone number, and that was bound first. */
export async function userWXLogin() {
  const { code, profile } = await phone.outsideLogin('weixin').catch(() => refuse('获取微信用户信息失败'));
  const { openId, unionId } = profile;
  const login = await ask(account.wxLogin(profile, code));
  store.user.$patch({ openID: openId, loginMethods: 'wx' });
  setStorageSync('openID', openId);
  keepToken(login.token);
  if (!account.hasPhone(login)) return bindPhone(profile, { openID: unionId });
  await finish(wxLoginUpdate(profile, unionId));
  return true;
}

/** The same with Alipay. */
export async function userZFBLogin() {
  const { code, profile } = await phone.outsideLogin('alipay').catch(() => refuse('获取支付宝用户信息失败'));
  const login = await ask(account.zfbLogin(code));
  const { token, useruuid, phone: bound, id } = login;
  keepToken(token);
  if (!account.hasPhone(login)) return bindPhone(profile, { openID: useruuid, methods: 'zfb', id });
  await finish(zfbLoginUpdate(profile, useruuid, bound!, id));
  return true;
}

/** Hands the profile to the page that binds a phone number, and that ends the login. */
async function bindPhone(profile: WeixinProfile | AlipayProfile, query: Values) {
  const avatarUrl = 'avatar' in profile ? profile.avatar : profile.avatarUrl;
  store.user.$patch({ hasLogin: false });
  store.user.userInfo = { ...profile, avatarUrl };
  setStorageSync('userInfo', store.user.userInfo);
  await askPage('pages/owner/binding-phone/binding-phone', query);
  if (!store.user.hasLogin) store.user.userLogout();
  return false;
}

/** Ends a WeChat login: the own server takes over the profile and answers the person's record. */
export async function wxLoginUpdate(profile: Partial<WeixinProfile>, firstloginacc: string) {
  const answer = await account.wxUserInsert(profile, firstloginacc);
  if (answer.code === 200) completeLogin(answer.data);
  return answer;
}

/** Ends an Alipay login. */
export async function zfbLoginUpdate(
  profile: Partial<AlipayProfile>,
  zfbuserid: string,
  phone: string,
  id: number | string,
) {
  const answer = await account.zfbUserInsert(profile, zfbuserid, phone, id);
  if (answer.code === 200) completeLogin(answer.data);
  return answer;
}

/** What a login asks of the own server; a person sees that it runs. */
async function ask<T>(question: Promise<Answer<T>>) {
  showLoading({ title: '登录中...', mask: true });
  try {
    return accepted(await question);
  } finally {
    hideLoading();
  }
}

/** The last question needs the new token. Without its answer nobody is logged in, and the token goes again. */
async function finish<T>(question: Promise<Answer<T>>) {
  try {
    const answer = await ask(question);
    showToast({ title: '登录成功' });
    return answer;
  } catch (error) {
    store.user.userLogout();
    throw error;
  }
}
