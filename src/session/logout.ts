import { endLogin, sessionState, LAPSED } from './lapse';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync } from '@/core/storage';
import { logout, mallLogout, shopLogout } from '@/resources/account/account';
import { forgetPerson, store } from '@/store';

/** Deletes everything that the app's memory holds of the user. */
export function deleteUserState() {
  forgetPerson();
  trigger('loggedOut');
}

/** Ends the login on all servers, without waiting for their answers. */
function endServerLogins() {
  // "MCH2019" is the storage key of the separate login to a merchant's shop.
  const calls = [logout, mallLogout, ...(getStorageSync('MCH2019') ? [shopLogout] : [])];
  for (const call of calls) ask(call, undefined, { quiet: true }).catch(() => {});
}

/** Logs the user out, and deletes all of their data for the next user. */
export function userLogout() {
  endServerLogins();
  endLogin();
  // `endLogin` has kept the user's data for their return, as after an expired login: deletes these data. `lastUser`
  // stays: if another user logs in, the pages that are still open start anew.
  if (sessionState.lastUser) sessionState.lastUser.hasLapsed = false;
  removeStorageSync(LAPSED);
  removeStorageSync('lastPerson');
  store.user.hasLapsed = false;
  deleteUserState();
}
