import { forgetInfo } from './mallUser';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { clearPersonal } from '@/core/storage';
import { logout, mallLogout } from '@/resources/account/account';
import { forgetPerson, store } from '@/store';

/** Who was here last. */
let last: number | undefined;
/** What is typed on the open pages is that of somebody else. */
export const isAnother = (id?: number) => last !== undefined && last !== id;

/** Leaves nothing of one person for the next. */
export function forgetLogin() {
  last = store.user.userInfo.id ?? last;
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
