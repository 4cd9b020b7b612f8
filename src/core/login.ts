import { hideLoading } from './dialogs';
import { trigger } from './events';
import type { Page } from './ownPage';
import { stack } from './pages';
import { LOGIN_FIRST, needsLogin } from './request';

/** Actions that wait for a login: each is told whether the user has logged in and is back on its page. */
let waiting: { page: Page | null; resolve: (isBack: boolean | Promise<boolean>) => void }[] = [];

/**
 * Offers the login, and resolves once the user is logged in and back on the page. It throws if the user declines or
 * opens another page, or if somebody else logs in, for whom the page is mounted anew. `of` is the page whose job
 * needs the login: if another job there has already offered it, this one waits as well.
 */
export async function awaitLogin(of?: Page) {
  const isOffered = waiting.some(({ page }) => page === of);
  const page = isOffered ? of! : stack.top;
  const version = page?.version;
  if (!isOffered) {
    // "加载中..." would cover the login prompt.
    hideLoading();
    trigger('loginNeeded');
  }
  const isBack = await new Promise<boolean>((resolve) => waiting.push({ page, resolve }));
  if (!isBack || page !== stack.top || version !== page?.version) throw LOGIN_FIRST;
}

/** Called after a login, or when the user has declined it on the page `on`. */
export function resumeAfterLogin(isBack: boolean | Promise<boolean>, on?: Page | null) {
  const ended = waiting.filter(({ page }) => !on || page === on);
  waiting = waiting.filter((one) => !ended.includes(one));
  ended.forEach(({ resolve }) => resolve(isBack));
}

/** Runs the job; if it needs a login, offers that and runs the job again. */
export async function withLogin<T>(job: () => T | Promise<T>, of?: Page): Promise<T> {
  try {
    return await job();
  } catch (error) {
    if (!needsLogin(error)) throw error;
  }
  await awaitLogin(of);
  return withLogin(job, of);
}
