import { api } from '@/core/api';
import { mallApi } from '@/core/mallApi';
import { JSON_BODY, request, type Answer } from '@/core/request';
import { pictureUrl } from '@/core/settings';
import type { AlipayProfile, WeixinProfile } from '@/phone/outsideLogin';

/** A resident's account, as the own server answers it; the app adds `avatarUrl` and `nickName`. */
export interface Account {
  id: number;
  name: string;
  phone: string;
  headerimg: string | null;
  userpower: number;
  /** The login token, in the answer of a password login. */
  uuid?: string;
  /** When somebody logged in on another device, if the server says so. */
  time?: string;
  avatarUrl?: string;
  nickName?: string;
  /** Added by the mall once it has answered. */
  identity?: { is_admin?: number; member_level?: unknown };
}

export const identities = {
  0: '未认证',
  2: '业主',
  3: '成员',
  4: '房东',
  5: '租户',
  6: '维修员',
  7: '清理员',
};

/** What a role code is called. Codes this app doesn't know have no name. */
export function identityText(userpower?: number | string | null): string {
  return identities[(Number(userpower) || 0) as keyof typeof identities] ?? '';
}

/** The account with its picture and name ready to show. */
export function shownAccount<T extends Partial<Account>>(account: T) {
  const { headerimg, name, phone } = account;
  return {
    ...account,
    avatarUrl: headerimg ? pictureUrl(headerimg) : '/static/image/my/my-big-head.png',
    nickName: name || phone,
  };
}

type Id = number | string;
const post = <T = Answer>(url: string, data: unknown) => request<T>({ url, data, header: JSON_BODY });

export const passwordLogin = (phone: string, pws: string) =>
  post<Account & { uuid: string }>(api.login.pwdLogin, { phone, pws });

/** Logs in the phone number that the operator vouches for with a token. */
export const phoneLogin = (accessToken: string) =>
  request<Answer<{ token: string; phone: string; id: number }>>({
    url: api.login.phoneLogin,
    data: { accessToken },
  });

export const phoneUpdate = (phone: string, id: number) =>
  request<Answer<Account>>({ url: api.login.phoneUpdate, data: { phone, id } });

/** What a login with an outside account answers. */
export interface OutsideAccount {
  token: string;
  phone?: string;
  /** The outside account, as the own server knows it. */
  useruuid: string;
  id: number;
}

/** Outside accounts without a phone number have to bind one first. */
export const hasPhone = ({ phone }: Pick<OutsideAccount, 'phone'>) =>
  Boolean(phone) && phone !== '0' && phone !== 'default';

/** The server asks WeChat whose `code` it is: an account's ids alone prove nothing. */
export const wxLogin = ({ unionId, openId }: WeixinProfile, code: string) =>
  post<Answer<OutsideAccount>>(api.login.wxLogin, { openid: unionId, xcxOpenid: openId, code });

export const zfbLogin = (authCode: string) =>
  request<Answer<OutsideAccount>>({ url: api.login.zfbLogin, data: { authCode } });

export const wxUserInsert = (profile: Partial<WeixinProfile>, firstloginacc: string) => {
  const { nickName: name, gender: sex, avatarUrl: headerimg, country, city, province } = profile;
  const data = { name, sex, headerimg, country, city, province, firstloginacc };
  return request<Answer<Account>>({ url: api.login.wxUserInsert, data });
};

export const zfbUserInsert = (profile: Partial<AlipayProfile>, zfbuserid: string, phone: string, id: Id) => {
  const { nickName: name, gender: sex, avatar: headerimg, countryCode: country, city, province } = profile;
  const data = { name, sex, headerimg, country, city, province, id, phone, zfbuserid };
  return request<Answer<Account>>({ url: api.login.zfbUserInsert, data });
};

/** The mall's own token for somebody who is logged in on the own server. */
export const exchangeToken = (access_token: string) =>
  request<Answer<{ access_token: string }>>({ url: mallApi.passport.loginr, data: { access_token } }, 2);

/** Rejects with "请先登录" when the mall no longer takes the login. */
export const checkMallLogin = () => request({ url: mallApi.mch.mch_status, method: 'get', quiet: true }, 2);

export const register = (phone: string, pws: string, code: string) =>
  post(api.login.register, { phone, pws, code });

export const resetPassword = (phone: string, pws: string, newPws: string, code: string) =>
  post(api.login.modifyPwd, { phone, pws, newPws, code });

/** Binds a phone to the outside account of this login; the answer names that account. */
export const bindPhone = (binding: {
  phone: string;
  code: string;
  openid?: string;
  zfbuserid?: string;
  id?: string;
}) => post<Answer<string>>(api.login.bindingPhone, binding);

/** Sends a verification code by text message. */
export const sendSmsCode = (phone: string) =>
  request({ url: `/send/${encodeURIComponent(phone)}`, method: 'get' });
