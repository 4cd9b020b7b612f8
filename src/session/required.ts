import { refuse } from '@/core/actions';
import { LOGIN_FIRST, Refused } from '@/core/request';
import { store } from '@/store';

/** Ends an action for visitors, and asks them to log in. After the login, the action starts again. */
export function requireLogin() {
  // By this message `useAction` recognises that a login is missing.
  if (!store.user.hasLogin) throw new Refused(LOGIN_FIRST);
}

/** Ends an action for users who aren't certified residents, and offers the certification. */
export function requireCertified() {
  requireLogin();
  if (store.user.authentication) return;
  store.user.showAuthenModal = true;
  // Without a message, as the prompt says why.
  refuse('');
}
