import { hideLoading } from './dialogs';
import { trigger } from './events';
import type { Page } from './ownPage';
import { stack } from './pages';
import { LOGIN_FIRST, needsLogin } from './request';

/** Each hears whether somebody has logged in, and is back. */
let waiting: { page: Page | null; hear: (isBack: boolean | Promise<boolean>) => void }[] = [];

/**
 * Offers the login, and goes on once somebody is logged in and back on the page as they left it. It ends for whoever
 * declines or goes elsewhere, and where somebody else logs in: the page begins anew for them.
 */
export async function awaitLogin() {
  const page = stack.top;
  const version = page?.version;
  // It would cover the prompt.
  hideLoading();
  trigger('loginNeeded');
  const isBack = await new Promise<boolean>((hear) => waiting.push({ page, hear }));
  if (!isBack || page !== stack.top || version !== page?.version) throw LOGIN_FIRST;
}

/** Somebody has logged in, or has declined to on one page. */
export function endWaiting(isBack: boolean | Promise<boolean>, on?: Page | null) {
  const ended = waiting.filter(({ page }) => !on || page === on);
  waiting = waiting.filter((one) => !ended.includes(one));
  ended.forEach(({ hear }) => hear(isBack));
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
