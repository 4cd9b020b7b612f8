import { askInTry, completeLogin, giveUpTry, inTry } from './login';
import { reportActionError, ABANDONED, refuse } from '@/core/actions';
import { showLoading, showToast } from '@/core/dialogs';
import { resumeAfterLogin } from '@/core/login';
import type { Page } from '@/core/ownPage';
import { askPage, onceCovered, stack } from '@/core/pages';
import { phone } from '@/phone';
import type { AlipayProfile, WeixinProfile } from '@/phone/outsideLogin';
import * as account from '@/resources/account/account';
import { store } from '@/store';

/** The phone asks on the page in front, or the login page is on its way: another tap there means the same. */
let isAsking = false;
const hasAsked = () => void (isAsking = false);

async function chooseRoad(secret: string, page: Page | null) {
  isAsking = true;
  onceCovered(hasAsked);
  try {
    const choice = await phone.oneTap(secret, page);
    if (choice !== 'password') return choice;
    await askPage('pages/owner/login/login');
  } finally {
    hasAsked();
  }
}

/**
 * Logs in with the phone's own number, or in the way that the person chooses instead. It ends when they are
 * logged in or have given up, and what waits for the login on this page hears of either.
 */
export async function userPhoneLogin(secret: string, page: Page | null) {
  // On a slow line whoever has tapped may have gone on.
  if (page !== stack.top) return;
  store.user.showLoginModal = false;
  if (isAsking) return;
  giveUpTry();
  try {
    const choice = await chooseRoad(secret, page);
    if (choice === 'weixin') await userWXLogin();
    else if (choice) await loginByNumber(choice.token);
  } catch (error) {
    // It waits for the next try, which was begun on the same page.
    if (error === ABANDONED && page === stack.top) return;
    reportActionError(error);
  }
  resumeAfterLogin(false, page);
}

async function loginByNumber(accessToken: string) {
  const { token, phone: userPhone, id } = await wait(askInTry(account.phoneLogin, { accessToken }));
  const record = await wait(askInTry(account.phoneUpdate, { phone: userPhone, id }, token));
  await complete(token, { ...record, id: record.id ?? id }, { userPhone });
}

const noProfile = (failure: string) => (why: unknown) =>
  refuse(typeof why === 'string' ? `${why}，请用手机号登录` : failure);

/** A login with an outside account, as far as it has come. Nobody is logged in by it yet. */
interface Begun<Profile> {
  token: string;
  /** The account's key there. */
  openID: string;
  profile: Profile;
  /** Once one is bound. */
  phone?: string;
}
interface WeixinLogin extends Begun<WeixinProfile> {
  methods?: undefined;
  id?: undefined;
}
interface AlipayLogin extends Begun<AlipayProfile> {
  methods: 'zfb';
  /** How the own server numbers the person. */
  id: number;
}
export type OutsideLogin = WeixinLogin | AlipayLogin;

/** Logs in with the person's WeChat account; one without a phone number gets it first. */
export async function userWXLogin() {
  const page = stack.top;
  const asked = phone.outsideLogin('weixin').catch(noProfile('获取微信用户信息失败'));
  const { code, profile } = await inTry(asked);
  const { openId, unionId } = profile;
  // Servers know the second id under either name.
  const ids = { openid: unionId, xcxOpenid: openId, xcxOpenId: openId };
  const told = await wait(askInTry(account.wxLogin, { ...ids, code }));
  // The server may know the account by another key than the phone does.
  const login = { token: told.token, openID: told.useruuid || unionId, profile };
  await (account.hasPhone(told) ? wxLoginUpdate(login) : bindPhone(login, page));
}

/** The same with Alipay. */
export async function userZFBLogin() {
  const page = stack.top;
  const asked = phone.outsideLogin('alipay').catch(noProfile('获取支付宝用户信息失败'));
  const { code, profile } = await inTry(asked);
  const told = await wait(askInTry(account.zfbLogin, { authCode: code }));
  const { token, useruuid: openID, id } = told;
  const login = { token, openID, methods: 'zfb', id, profile } as const;
  await (account.hasPhone(told) ? zfbLoginUpdate({ ...login, phone: told.phone }) : bindPhone(login, page));
}

/** Hands the login to the page that binds a phone number, and ends it. Whoever has gone on meanwhile stays there. */
async function bindPhone(login: OutsideLogin, page: Page | null) {
  if (page !== stack.top) throw ABANDONED;
  const { openID, methods, id } = login;
  await askPage('pages/owner/binding-phone/binding-phone', { openID, methods, id }, { secret: login });
}

/** Ends a WeChat login: the own server takes over the profile and answers the person's record. */
export async function wxLoginUpdate({ token, openID: firstloginacc, profile }: WeixinLogin) {
  const { nickName: name = '', gender: sex = '', avatarUrl: headerimg = '' } = profile;
  const { country = '', city = '', province = '', openId: openID } = profile;
  const said = { name, sex, headerimg, country, city, province, firstloginacc };
  const record = await wait(askInTry(account.wxUserInsert, said, token));
  await complete(token, record, { openID });
}

/** Ends an Alipay login. */
export async function zfbLoginUpdate({ token, openID: zfbuserid, profile, id, phone = '' }: AlipayLogin) {
  const { nickName: name = '', gender: sex = '', avatar: headerimg = '' } = profile;
  const { countryCode: country = '', city = '', province = '' } = profile;
  const said = { name, sex, headerimg, country, city, province, id, phone, zfbuserid };
  const record = await wait(askInTry(account.zfbUserInsert, said, token));
  await complete(token, { ...record, id: record.id ?? id });
}

/** What a login asks of the own server; a person sees that it runs. */
async function wait<T>(question: Promise<T>) {
  const uncover = showLoading({ title: '登录中...', mask: true });
  return question.finally(uncover);
}

async function complete(...login: Parameters<typeof completeLogin>) {
  await completeLogin(...login);
  showToast({ title: '登录成功' });
}
