import { api } from '@/core/api';
import { mallApi } from '@/core/mallApi';
import { JSON_BODY, request, type Answer } from '@/core/request';
import { pictureUrl } from '@/core/settings';

/** A resident's account, as the own server answers it; the app adds `avatarUrl` and `nickName`. */
export interface Account {
  id: number;
  name: string;
  phone: string;
  headerimg: string | null;
  userpower: number;
  /** The login token, in the answer of a password login. */
  uuid?: string;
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
  const { headerimg, name } = account;
  return {
    ...account,
    avatarUrl: headerimg ? pictureUrl(headerimg) : '/static/image/my/my-big-head.png',
    nickName: name,
  };
}

const post = <T = Answer>(url: string, data: unknown) => request<T>({ url, data, header: JSON_BODY });

export const passwordLogin = (phone: string, pws: string) =>
  post<Account & { uuid: string }>(api.login.pwdLogin, { phone, pws });

/** The mall's own token for somebody who is logged in on the own server. */
export const exchangeToken = (access_token: string) =>
  request<Answer<{ access_token: string }>>({ url: mallApi.passport.loginr, data: { access_token } }, 2);

export const register = (phone: string, pws: string, code: string) =>
  post(api.login.register, { phone, pws, code });

export const resetPassword = (phone: string, pws: string, newPws: string, code: string) =>
  post(api.login.modifyPwd, { phone, pws, newPws, code });

/** Sends a verification code by text message. */
export const sendSmsCode = (phone: string) =>
  request({ url: `/send/${encodeURIComponent(phone)}`, method: 'get' });
