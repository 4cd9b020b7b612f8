import { forgetInfo } from './mallUser';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { clearUserData, setStorageSync } from '@/core/storage';
import { store } from '@/store';

interface Person {
  id?: number;
  /** What they had open. */
  pages: Page[];
  /** Only their login has run out. */
  hasLapsed: boolean;
}
export const here: {
  /** Who was here last. */
  last?: Person;
} = {};

/** What is stored of a login itself: the next one brings its own. */
export const ofTheLogin = ['accessToken', 'ownToken', 'userInfo', 'identity', 'userPhone', 'openID'];

/** What else was stored for somebody whose login has run out: it waits for them, also where the app was closed. */
export const LAPSED = 'lapsed';
export interface Lapsed {
  id?: number;
  stored: ReturnType<typeof clearUserData>;
}

/** Nobody is logged in any more. What the person was doing waits for them until somebody else comes. */
export function endLogin() {
  const { hasLogin, userInfo } = store.user;
  const stored = clearUserData().filter(([key]) => !ofTheLogin.includes(key));
  if (hasLogin) {
    here.last = { id: userInfo.id, pages: [...stack.pages], hasLapsed: true };
    setStorageSync(LAPSED, { id: userInfo.id, stored } satisfies Lapsed);
  }
  store.user.$reset();
  store.user.hasLapsed = Boolean(here.last?.hasLapsed);
  forgetInfo();
}
