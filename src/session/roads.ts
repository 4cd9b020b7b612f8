import { completeLogin, keepToken } from './login';
import { dropLogin } from './logout';
import { loginDeclined } from './mallUser';
import { refuse, useAction } from '@/core/actions';
import { showLoading, showToast } from '@/core/dialogs';
import { listen } from '@/core/events';
import { askPage } from '@/core/pages';
import type { Values } from '@/core/routes';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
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
  let isThrough = false;
  const stop = listen('EVENT_USER_LOGIN', () => (isThrough = true));
  try {
    const choice = await phone.oneTap(secret);
    if (choice === 'password') await askPage('pages/owner/login/login');
    else if (choice === 'weixin') await userWXLogin();
    else if (choice) await loginByNumber(choice.token);
  } finally {
    stop();
    if (!isThrough) loginDeclined();
  }
});

async function loginByNumber(accessToken: string) {
  const { token, phone: userPhone, id } = await wait(ask(account.phoneLogin, { accessToken }));
  keepToken(token);
  const record = await finish(ask(account.phoneUpdate, { phone: userPhone, id }));
  store.user.$patch({ userPhone, loginMethods: 'phone' });
  setStorageSync('userPhone', userPhone);
  await completeLogin({ ...record, id: record.id ?? id });
}

const noProfile = (failure: string) => (why: unknown) =>
  refuse(typeof why === 'string' ? `${why}，请用手机号登录` : failure);

/** Logs in with the person's WeChat account; one without a phone number gets it first. */
export async function userWXLogin() {
  const { code, profile } = await phone.outsideLogin('weixin').catch(noProfile('获取微信用户信息失败'));
  const { openId, unionId } = profile;
  // Servers know the second id under either name.
  const ids = { openid: unionId, xcxOpenid: openId, xcxOpenId: openId };
  const login = await wait(ask(account.wxLogin, { ...ids, code }));
  store.user.$patch({ openID: openId, loginMethods: 'wx' });
  setStorageSync('openID', openId);
  keepToken(login.token);
  // The server may know the account by another key than the phone does.
  const openID = login.useruuid || unionId;
  if (!account.hasPhone(login)) return bindPhone(profile, { openID });
  await finish(wxLoginUpdate(profile, openID));
}

/** The same with Alipay. */
export async function userZFBLogin() {
  const { code, profile } = await phone.outsideLogin('alipay').catch(noProfile('获取支付宝用户信息失败'));
  const login = await wait(ask(account.zfbLogin, { authCode: code }));
  const { token, useruuid, phone: bound, id } = login;
  keepToken(token);
  if (!account.hasPhone(login)) return bindPhone(profile, { openID: useruuid, methods: 'zfb', id });
  await finish(zfbLoginUpdate(profile, useruuid, bound!, id));
}

/** Hands the profile to the page that binds a phone number, and that ends the login. */
async function bindPhone(profile: WeixinProfile | AlipayProfile, query: Values) {
  const avatarUrl = 'avatar' in profile ? profile.avatar : profile.avatarUrl;
  store.user.$patch({ hasLogin: false });
  store.user.userInfo = { ...profile, avatarUrl };
  setStorageSync('userInfo', store.user.userInfo);
  await askPage('pages/owner/binding-phone/binding-phone', query);
  if (!store.user.hasLogin) dropLogin();
}

/** Ends a WeChat login: the own server takes over the profile and answers the person's record. */
export async function wxLoginUpdate(profile: Partial<WeixinProfile>, firstloginacc: string) {
  const { nickName: name = '', gender: sex = '', avatarUrl: headerimg = '' } = profile;
  const { country = '', city = '', province = '' } = profile;
  const said = { name, sex, headerimg, country, city, province, firstloginacc };
  await completeLogin(await ask(account.wxUserInsert, said));
}

/** Ends an Alipay login. */
export async function zfbLoginUpdate(
  profile: Partial<AlipayProfile>,
  zfbuserid: string,
  phone: string,
  id: number | string,
) {
  const { nickName: name = '', gender: sex = '', avatar: headerimg = '' } = profile;
  const { countryCode: country = '', city = '', province = '' } = profile;
  const said = { name, sex, headerimg, country, city, province, id, phone, zfbuserid };
  const record = await ask(account.zfbUserInsert, said);
  await completeLogin({ ...record, id: record.id ?? id });
}

/** What a login asks of the own server; a person sees that it runs. */
async function wait<T>(question: Promise<T>) {
  const uncover = showLoading({ title: '登录中...', mask: true });
  try {
    return await question;
  } finally {
    uncover();
  }
}

/** The last question needs the new token. Without its answer nobody is logged in, and the token goes again. */
async function finish<T>(question: Promise<T>) {
  try {
    const told = await wait(question);
    showToast({ title: '登录成功' });
    return told;
  } catch (error) {
    dropLogin();
    throw error;
  }
}
