import { trigger } from '@/core/events';
import { openPage, restartPages } from '@/core/pages';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { isAnother } from './logout';
import { loginStored } from './mallUser';
import { identities, identityText, type Account, type Role } from '@/resources/account/account';
import { askForRole, certificationOf } from '@/resources/account/role';
import { store } from '@/store';
import { nobody } from '@/store/user';
import { pictureUrl } from '@/core/settings';
import { refuse } from '@/core/actions';

export function keepToken(token: string) {
  store.user.accessToken = token;
  setStorageSync('accessToken', token);
}

export function keepIdentity(userpower?: number | string | null) {
  const identity = identityText(userpower);
  const authentication = identity !== identities[0];
  store.user.$patch({ identity, authentication });
  setStorageSync('identity', identity);
  if (authentication) trigger('getUserOtherData');
}

/**
 * Acts in another role from now on, and answers what the server says of it. Who doesn't hold the role yet is
 * taken to its certification instead.
 */
export async function switchRole(role: Role) {
  const held = await ask(askForRole, { status: role });
  if (!held.userpower) return void openPage('pages/owner/certification/certification', certificationOf(role));
  keepIdentity(role);
  return held;
}

/** What the app shows of the person who is logged in: a picture and a name, too. */
export function keepUserInfo(account: Partial<Account>) {
  const { headerimg, name, phone } = account;
  const avatarUrl = headerimg ? pictureUrl(headerimg) : nobody.avatarUrl;
  store.user.userInfo = { ...account, avatarUrl, nickName: name || phone };
  setStorageSync('userInfo', store.user.userInfo);
}

/** Every login road ends here, with the person's record from the own server. */
export function completeLogin(account: Partial<Account>) {
  if (isAnother(account.id)) restartPages();
  store.user.$patch({ hasLogin: true, userId: account.id ?? '' });
  keepUserInfo(account);
  keepIdentity(account.userpower);
  loginStored();
}

/** Ends an action for people who are logged in, and offers the login. */
export function requireLogin() {
  if (store.user.hasLogin) return;
  store.user.showLoginModal = true;
  refuse('');
}

/** Ends an action for certified residents, and offers the certification. */
export function requireCertified() {
  requireLogin();
  if (store.user.authentication) return;
  store.user.showAuthenModal = true;
  refuse('');
}
