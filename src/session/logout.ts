import { endLogin, here, LAPSED } from './lapse';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync } from '@/core/storage';
import { logout, mallLogout, shopLogout } from '@/resources/account/account';
import { forgetPerson, store } from '@/store';

export function forgetAll() {
  forgetPerson();
  trigger('loggedOut');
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
  if (here.last) here.last.hasLapsed = false;
  removeStorageSync(LAPSED);
  removeStorageSync('lastPerson');
  store.user.hasLapsed = false;
  forgetAll();
}
