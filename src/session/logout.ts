import { forgetInfo } from './mallUser';
import { trigger } from '@/core/events';
import type { Page } from '@/core/ownPage';
import { restartPages, stack } from '@/core/pages';
import { ask } from '@/core/request';
import { clearPersonal, getStorageSync, lastPerson, removeStorageSync, setStorageSync } from '@/core/storage';
import { logout, mallLogout, shopLogout } from '@/resources/account/account';
import { forgetPerson, store } from '@/store';

interface Person {
  id?: number;
  /** What they had open. */
  pages: Page[];
  /** Only their login has run out. */
  hasLapsed: boolean;
}
/** Who was here last. */
let last: Person | undefined;

/** What is stored of a login itself: the next one brings its own. */
export const ofTheLogin = ['accessToken', 'ownToken', 'userInfo', 'identity', 'userPhone', 'openID'];

/** What else was stored for somebody whose login has run out: it waits for them, also where the app was closed. */
const LAPSED = 'lapsed';
interface Lapsed {
  id?: number;
  stored: ReturnType<typeof clearPersonal>;
}

/** Nobody is logged in any more. What the person was doing waits for them until somebody else comes. */
export function endLogin() {
  const { hasLogin, userInfo } = store.user;
  const stored = clearPersonal().filter(([key]) => !ofTheLogin.includes(key));
  if (hasLogin) {
    last = { id: userInfo.id, pages: [...stack.pages], hasLapsed: true };
    setStorageSync(LAPSED, { id: userInfo.id, stored } satisfies Lapsed);
  }
  store.user.$reset();
  store.user.hasLapsed = Boolean(last?.hasLapsed);
  forgetInfo();
}

/** The servers had ended the last login, and the phone didn't know. */
function clearBefore() {
  const login = clearPersonal().filter(([key]) => ofTheLogin.includes(key));
  login.forEach(([key, value]) => setStorageSync(key, value));
}

function forgetAll() {
  forgetPerson();
  trigger('loggedOut');
}

/** Somebody has logged in over these pages: they find what they were doing, and nothing of anybody else. */
export function takeUp(id: number | undefined, open: Page[]) {
  const before = last;
  const person = before ? before.id : (lastPerson() ?? id);
  // After a logout others have begun pages of their own; where a login runs out, all are still the same person's.
  const hasLapsed = !before || before.hasLapsed;
  const lapsed = Object(getStorageSync(LAPSED)) as Partial<Lapsed>;
  removeStorageSync(LAPSED);
  last = undefined;
  setStorageSync('lastPerson', id);
  if (person === id) {
    // What has been stored since is newer.
    for (const [key, value] of (lapsed.id === id && lapsed.stored) || [])
      if (getStorageSync(key) === '') setStorageSync(key, value);
  } else {
    if (!before) clearBefore();
    if (hasLapsed) forgetAll();
    restartPages(open.filter((page) => hasLapsed || before.pages.includes(page)));
  }
}

/** Nobody waits for the servers. */
function tellServers() {
  const calls = [logout, mallLogout, ...(getStorageSync('MCH2019') ? [shopLogout] : [])];
  for (const call of calls) ask(call, undefined, { quiet: true }).catch(() => {});
}

/** The person logs out, on both servers as well, and leaves nothing for the next. */
export function userLogout() {
  tellServers();
  endLogin();
  if (last) last.hasLapsed = false;
  removeStorageSync(LAPSED);
  removeStorageSync('lastPerson');
  store.user.hasLapsed = false;
  forgetAll();
}

/** A login has come to no end. */
export function dropLogin() {
  tellServers();
  endLogin();
}
