import { hideLoading } from './dialogs';
import { trigger } from './events';
import { pageInFront, stack } from './pages';
import { LOGIN_FIRST, needsLogin } from './request';

let waiting: ((loggedIn: boolean) => void)[] = [];

/**
 * Offers the login, and goes on once somebody is logged in and back on the page as they left it. It ends for whoever
 * declines or goes elsewhere, and where somebody else logs in: the page begins anew for them.
 */
export function awaitLogin() {
  const top = pageInFront();
  const version = top?.version;
  // It would cover the prompt.
  hideLoading();
  trigger('loginNeeded');
  return new Promise<void>((resolve, reject) =>
    waiting.push((loggedIn) =>
      loggedIn && top === stack.top && version === top?.version ? resolve() : reject(LOGIN_FIRST),
    ),
  );
}

/** Somebody has logged in, or has declined to. */
export function endWaiting(loggedIn: boolean) {
  const all = waiting;
  waiting = [];
  all.forEach((hear) => hear(loggedIn));
}

/** Does what a person wants; where they have to log in for it, it is done again after the login. */
export async function withLogin<T>(job: () => T | Promise<T>): Promise<T> {
  try {
    return await job();
  } catch (error) {
    if (!needsLogin(error)) throw error;
  }
  await awaitLogin();
  return withLogin(job);
}
