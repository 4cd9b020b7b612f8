import { refuse } from '@/core/actions';
import { LOGIN_FIRST, Refused } from '@/core/request';
import { store } from '@/store';

/** For people who are logged in: others are offered the login, and the action goes on after it. */
export function requireLogin() {
  if (!store.user.hasLogin) throw new Refused(LOGIN_FIRST);
}

/** Ends an action for certified residents, and offers the certification. */
export function requireCertified() {
  requireLogin();
  if (store.user.authentication) return;
  store.user.showAuthenModal = true;
  refuse('');
}
