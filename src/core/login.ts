import { hideLoading } from './dialogs';
import { trigger } from './events';
import type { Page } from './ownPage';
import { stack } from './pages';
import { LOGIN_FIRST, needsLogin } from './request';

/** Lets actions wait for a login that they need, and go on after it. The login itself is in `src/session`. */

/**
 * Runs the job. If it fails for want of a login, offers the login, and then runs the job again. `jobPage`: see
 * `awaitLogin`.
 */
export async function withLogin<T>(job: () => T | Promise<T>, jobPage?: Page): Promise<T> {
  try {
    return await job();
  } catch (error) {
    if (!needsLogin(error)) throw error;
  }
  await awaitLogin(jobPage);
  return withLogin(job, jobPage);
}

/** The actions that wait for a login, each with the page on which the login was offered. */
let waitingActions: { page: Page | null; resolve: (isBack: boolean | Promise<boolean>) => void }[] = [];

/**
 * Offers the login on the page in front, and resolves once the user has logged in and is back there. Throws if the user
 * declines or opens another page, or if another user than before logs in.
 *
 * `jobPage` is only for jobs that go on while the user is on another page, such as uploads: it is the page that has
 * started the job. If the login is already offered there, for another job, both jobs wait for the same login.
 */
export async function awaitLogin(jobPage?: Page) {
  const isOffered = waitingActions.some(({ page }) => page === jobPage);
  const page = isOffered ? jobPage! : stack.top;
  // For another user the page is mounted anew, with a new version.
  const version = page?.version;
  if (!isOffered) {
    // A message such as "加载中..." would cover the login prompt.
    hideLoading();
    trigger('loginNeeded');
  }
  const isBack = await new Promise<boolean>((resolve) => waitingActions.push({ page, resolve }));
  // As a text, and not a `Refused`, this ends the action without a message, and without offering the login again.
  if (!isBack || page !== stack.top || version !== page?.version) throw LOGIN_FIRST;
}

/**
 * Ends the wait of actions for a login. `isBack` tells them whether the user has logged in and is back on their page:
 * then they go on, otherwise they end. With a promise, they wait until the login pages have closed. If the user has
 * declined the login on the page `declinedOn`, this only concerns the actions that wait there.
 */
export function resumeAfterLogin(isBack: boolean | Promise<boolean>, declinedOn?: Page | null) {
  const informedActions = waitingActions.filter(({ page }) => !declinedOn || page === declinedOn);
  waitingActions = waitingActions.filter((action) => !informedActions.includes(action));
  informedActions.forEach(({ resolve }) => resolve(isBack));
}
