import { trigger } from './events';
import { setStorageSync } from './storage';
import { loginStored } from './user';
import { identities, identityText, shownAccount, type Account } from '@/resources/account';
import { store } from '@/store';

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

/** Every login road ends here, with the person's record from the own server. */
export function completeLogin(account: Partial<Account>) {
  const userInfo = shownAccount(account);
  store.user.$patch({ hasLogin: true, userId: account.id ?? '' });
  store.user.userInfo = userInfo;
  setStorageSync('userInfo', userInfo);
  keepIdentity(account.userpower);
  // The user center's blocks are a nicety: a login is complete without them.
  store.userCenter.load().catch(() => {});
  loginStored();
}
