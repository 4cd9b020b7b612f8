import { own, mall } from '../base/call';

/** A resident's account, as the own server answers it. */
export interface Account {
  id: number;
  name: string;
  phone: string;
  /** The path of the user's picture. */
  headerimg: string | null;
  /** The user's role, one of `roles`. */
  userpower: number;
  /** The login token, in the answer of a password login. */
  uuid?: string;
  /** The time of the latest login on another device, if the server tells it. */
  time?: string;
  /** The app adds these two: the address of the user's picture, and their name, or else their phone number. */
  avatarUrl?: string;
  nickName?: string;
}

/** The name of a newly registered user, until they choose one. */
export const newcomerName = (phone: string) => `居民${phone.slice(-4)}`;
/** The maximum length of a user's name. */
export const NAME_LENGTH = 20;

/** A user's roles in the community, by the own server's codes. */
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

/** The roles' names on the screens. */
export const identities = {
  [roles.none]: '未认证',
  [roles.owner]: '业主',
  [roles.member]: '成员',
  [roles.landlord]: '房东',
  [roles.tenant]: '租户',
  [roles.repairman]: '维修员',
  [roles.cleaner]: '清理员',
} satisfies Record<Role, string>;

/** The role with this Chinese name; `roles.none` for an unknown name. */
export const roleNamed = (identity: string) =>
  Number(Object.entries(identities).find(([, name]) => name === identity)?.[0] ?? 0) as Role;

/** A role's Chinese name; empty for codes that the app doesn't know. */
export function identityText(userpower?: number | string | null): string {
  return identities[(Number(userpower) || 0) as keyof typeof identities] ?? '';
}

/** The answer to a login with a WeChat or Alipay account. */
export interface OutsideAccount {
  token: string;
  phone?: string;
  /** The own server's id of the WeChat or Alipay account. */
  useruuid: string;
  /** The id of the user's account at the own server. */
  id: number;
}

/**
 * Whether a phone number is bound to the account; if not, the user has to bind one first. Servers send "0", "default"
 * or nothing for a missing number.
 */
export const hasPhone = ({ phone }: Pick<OutsideAccount, 'phone'>) =>
  Boolean(phone) && phone !== '0' && phone !== 'default';

/** Logs in with phone number and password (`pws`). */
export const passwordLogin = own<{ phone: string; pws: string }, Account & { uuid: string }>('/phone/login', {
  bare: true,
  login: true,
  changes: false,
});

/** The one-tap login: `accessToken` comes from the phone operator, who vouches for the phone number. */
export const phoneLogin = own<{ accessToken: string }, { token: string; phone: string; id: number }>(
  '/phone/loginbypt',
  { sends: 'form', login: true, changes: false },
);

/** Loads the user's account after a one-tap login. */
export const phoneUpdate = own<{ phone: string; id: number }, Account>('/phone/user', { sends: 'form' });

/**
 * Logs in with WeChat. The server verifies `code` with WeChat, as an account's ids alone prove nothing. `openid` is the
 * account's id for all apps of the operator; the other two fields are its id for this app alone, under the names that
 * different servers read.
 */
export const wxLogin = own<
  { openid: string; xcxOpenid: string; xcxOpenId: string; code: string },
  OutsideAccount
>('/wx/loginbypt', { login: true, changes: false });

/** Logs in with Alipay, with which the server verifies `authCode`. */
export const zfbLogin = own<{ authCode: string }, OutsideAccount>('/zfb/login', {
  sends: 'form',
  login: true,
  changes: false,
});

/** The user's profile at WeChat or Alipay; fields that it doesn't tell are empty. */
export interface OutsideProfile {
  name: string;
  sex: string | number;
  headerimg: string;
  country: string;
  city: string;
  province: string;
}

/** Stores the user's WeChat profile; `firstloginacc` is the id of the WeChat account (`openid`). */
export const wxUserInsert = own<OutsideProfile & { firstloginacc: string }, Account>('/wx/user', {
  sends: 'form',
});

/**
 * Stores the user's Alipay profile; `zfbuserid` is the id of the Alipay account, and `id` that of the user's account on
 * the own server.
 */
export const zfbUserInsert = own<
  OutsideProfile & { id: number | string; phone: string; zfbuserid: string },
  Account
>('/zfb/updatebypt', { sends: 'form' });

/** Exchanges the own server's login token for one of the mall. */
export const exchangeToken = mall<{ access_token: string }, { access_token: string }>('passport.loginr', {
  login: true,
});

/** A user's state as a merchant. */
export interface Merchant {
  /** The id of the merchant's shop; 0 until there is one. */
  id: number;
  name: string;
  /** The merchant's application: 0 is pending, 1 accepted, 2 refused. */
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
 * The user's state as a merchant. With `is_review_status` the answer also has the token for the office of the user's
 * shop. Refused with "请先登录" if the mall's login has expired.
 */
export const merchantStatus = mall<
  { is_review_status: 1 } | undefined,
  { mch: Merchant | null; token?: string }
>('mch.mch_status', { method: 'GET' });

/** The server's message if the phone number has an account already. */
export const REGISTERED = '账户已存在';

/** Registers an account with the password `pws` and an SMS code, and answers the server's message. */
export const register = own<{ phone: string; pws: string; code: string }, string>('/phone/register', {
  worded: true,
  login: true,
  // An existing account isn't shown as a failure: the app handles it.
  accepts: (answer) => Object(answer).message === REGISTERED,
});

/** Replaces a forgotten password by `pws`, which `newPws` repeats; `code` is the SMS code. */
export const resetPassword = own<{ phone: string; pws: string; newPws: string; code: string }>(
  '/phone/forget',
  { login: true },
);

/**
 * Binds a phone number to the WeChat account (`openid`) or Alipay account (`zfbuserid`) of this login, and answers the
 * id of that WeChat or Alipay account. `id`, only sent with an Alipay account, is the id of the user's account on the
 * own server. `code` is the SMS code.
 */
export const bindPhone = own<
  { phone: string; code: string; openid?: string; zfbuserid?: string; id?: string },
  string
>('/wx/phonebinding');

/**
 * Sends a verification code by text message. Servers answer a success in different ways, and a failure with code 500.
 */
export const sendSmsCode = own<{ phone: string }>('/send/:phone', {
  method: 'GET',
  changes: true,
  login: true,
  accepts: (answer) => Object(answer).code !== 500,
});

/** Both servers have to be told of a logout. */
export const logout = own('/phone/logout', { login: true });
export const mallLogout = mall('passport.logout', { login: true });
/** Logs out of a shop's office that was opened with the merchant's own login. */
export const shopLogout = mall('mch.logout', { merchant: true, login: true });
