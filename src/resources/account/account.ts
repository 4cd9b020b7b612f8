import { own, mall } from '../base/call';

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
}

/** What somebody is called who has just registered. */
export const newcomerName = (phone: string) => `居民${phone.slice(-4)}`;
/** How many letters a name can have. */
export const NAME_LENGTH = 20;

/** What people are in the community, by the own server's codes. */
export const roles = {
  none: 0,
  owner: 2,
  member: 3,
  landlord: 4,
  tenant: 5,
  repairman: 6,
  cleaner: 7,
} as const;
export type Role = (typeof roles)[keyof typeof roles];

export const identities = {
  [roles.none]: '未认证',
  [roles.owner]: '业主',
  [roles.member]: '成员',
  [roles.landlord]: '房东',
  [roles.tenant]: '租户',
  [roles.repairman]: '维修员',
  [roles.cleaner]: '清理员',
} satisfies Record<Role, string>;

/** The role behind a stored name. */
export const roleNamed = (identity: string) =>
  Number(Object.entries(identities).find(([, name]) => name === identity)?.[0] ?? 0) as Role;

/** What a role code is called. Codes this app doesn't know have no name. */
export function identityText(userpower?: number | string | null): string {
  return identities[(Number(userpower) || 0) as keyof typeof identities] ?? '';
}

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

export const passwordLogin = own<{ phone: string; pws: string }, Account & { uuid: string }>('/phone/login', {
  bare: true,
  login: true,
  changes: false,
});

/** Logs in the phone number that the operator vouches for with a token. */
export const phoneLogin = own<{ accessToken: string }, { token: string; phone: string; id: number }>(
  '/phone/loginbypt',
  { sends: 'form', login: true, changes: false },
);

export const phoneUpdate = own<{ phone: string; id: number }, Account>('/phone/user', { sends: 'form' });

/** The server asks WeChat whose `code` it is: an account's ids alone prove nothing. */
export const wxLogin = own<
  { openid: string; xcxOpenid: string; xcxOpenId: string; code: string },
  OutsideAccount
>('/wx/loginbypt', { login: true, changes: false });

export const zfbLogin = own<{ authCode: string }, OutsideAccount>('/zfb/login', {
  sends: 'form',
  login: true,
  changes: false,
});

/** What an outside account says of its owner; empty where it says nothing. */
export interface OutsideProfile {
  name: string;
  sex: string | number;
  headerimg: string;
  country: string;
  city: string;
  province: string;
}

export const wxUserInsert = own<OutsideProfile & { firstloginacc: string }, Account>('/wx/user', {
  sends: 'form',
});

export const zfbUserInsert = own<
  OutsideProfile & { id: number | string; phone: string; zfbuserid: string },
  Account
>('/zfb/updatebypt', { sends: 'form' });

/** The mall's own token for somebody who is logged in on the own server. */
export const exchangeToken = mall<{ access_token: string }, { access_token: string }>('passport.loginr', {
  login: true,
});

/** How somebody stands as a merchant. */
export interface Merchant {
  /** Of their shop; 0 until they have one. */
  id: number;
  name: string;
  /** Of their application: 0 waits, 1 has been accepted, 2 refused. */
  review_status: 0 | 1 | 2;
  /** 1: the mall has closed the shop. */
  is_shut: 0 | 1;
}

/** A merchant's login for the office of their shop. */
export interface ShopLogin {
  token: string;
  mch: Merchant;
}

/**
 * What somebody is as a merchant, which with `is_review_status` opens the office of their shop. Refused with "请先登录" when
 * the mall no longer takes the login.
 */
export const mallLogin = mall<{ is_review_status: 1 } | undefined, { mch: Merchant | null; token?: string }>(
  'mch.mch_status',
  { method: 'GET' },
);

/** What the server says in place of "成功" when there is an account already. */
export const REGISTERED = '账户已存在';

/** Answers in the server's words. */
export const register = own<{ phone: string; pws: string; code: string }, string>('/phone/register', {
  worded: true,
  login: true,
  // That is an answer, too.
  accepts: (answer) => Object(answer).message === REGISTERED,
});

export const resetPassword = own<{ phone: string; pws: string; newPws: string; code: string }>(
  '/phone/forget',
  { login: true },
);

/** Binds a phone to the outside account of this login; the answer names that account. */
export const bindPhone = own<
  { phone: string; code: string; openid?: string; zfbuserid?: string; id?: string },
  string
>('/wx/phonebinding');

/** Sends a verification code by text message. Some servers answer anything where they have sent it. */
export const sendSmsCode = own<{ phone: string }>('/send/:phone', {
  method: 'GET',
  changes: true,
  login: true,
  accepts: (answer) => Object(answer).code !== 500,
});

/** Ends this login; each of the two servers has to hear it. */
export const logout = own('/phone/logout', { login: true });
export const mallLogout = mall('passport.logout', { login: true });
/** Ends the office of a shop that was opened without being logged in. */
export const shopLogout = mall('mch.logout', { merchant: true, login: true });
