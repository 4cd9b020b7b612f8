import { discardInfo } from './mallUser';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { clearUserData, setStorageSync } from '@/core/storage';
import { store } from '@/store';

interface LastUser {
  id?: number;
  /** The pages that the user had open. */
  pages: Page[];
  /** The login has expired; the user hasn't logged out. */
  hasLapsed: boolean;
}
export const sessionState: {
  /** The last user of this window, after their login has ended. */
  lastUser?: LastUser;
} = {};

/** The storage keys of a login itself. They are never kept for the next login, which has its own values. */
export const LOGIN_KEYS = ['accessToken', 'ownToken', 'userInfo', 'identity', 'userPhone', 'openID'];

/** The storage key for the other data of a user whose login has expired: restored when the same user logs in again. */
export const LAPSED = 'lapsed';
export interface LapsedData {
  id?: number;
  stored: ReturnType<typeof clearUserData>;
}

/**
 * Ends a login that has expired. The user's pages and data are kept until the next login: the same user gets them back.
 * `userLogout` calls this as well, and then deletes the data.
 */
export function endLogin() {
  const { hasLogin, userInfo } = store.user;
  const stored = clearUserData().filter(([key]) => !LOGIN_KEYS.includes(key));
  if (hasLogin) {
    sessionState.lastUser = { id: userInfo.id, pages: [...stack.pages], hasLapsed: true };
    setStorageSync(LAPSED, { id: userInfo.id, stored } satisfies LapsedData);
  }
  store.user.$reset();
  store.user.hasLapsed = Boolean(sessionState.lastUser?.hasLapsed);
  // The mall's record of the user.
  discardInfo();
}
