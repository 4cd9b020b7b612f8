import { forgetInfo } from './mallUser';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { clearPersonal } from '@/core/storage';
import { logout, mallLogout } from '@/resources/account/account';
import { forgetPerson } from '@/store';

/** Leaves nothing of one person for the next. */
export function forgetLogin() {
  clearPersonal();
  forgetPerson();
  forgetInfo();
  trigger('loggedOut');
}

/** The person logs out, on both servers as well; nobody waits for them. */
export function userLogout() {
  for (const call of [logout, mallLogout]) ask(call, undefined, { quiet: true }).catch(() => {});
  forgetLogin();
}
