import { defineAsyncComponent, hasInjectionContext, inject, reactive } from 'vue';
import type { AsyncComponentLoader, Component } from 'vue';
import { showLoading, showToast } from './dialogs';
import { on, trigger } from './events';
import { withLogin } from './login';
import { forgetSubmissionsSince, submissionCount } from './idempotency';
import { pageKey } from './ownPage';
import { cancelEarlierNavigation, failedScreens } from './screens';
import {
  isNetworkError,
  LOGIN_FIRST,
  mayBeProcessed,
  needsLogin,
  refusalText,
  Refused,
  reportNetworkFailure,
  Unreachable,
} from './request';

/** Ends the user's action with a message: "请输入手机号码". `forGood`: a retry can't succeed: "文章不存在". */
export function refuse(reason: string, forGood = false): never {
  throw new Refused(reason, {}, forGood);
}

/** Message of an action that the user has cancelled. It isn't shown, and is random so that no server can send it. */
export const ABANDONED = '7d1b0c64e29f4a83b5f6028ce19a37d4';

/** Shows the user why something failed. */
export function showRefusal(error: unknown) {
  if (isNetworkError(error)) return void reportNetworkFailure(error);
  const title = refusalText(error);
  if (title && title !== ABANDONED) showToast({ title });
}

/** Shows the user why their action failed, or offers the login if only that was missing. */
export function reportActionError(error: unknown) {
  // The login prompt says enough. If the login has just expired, the message is another one, and is shown.
  if (refusalText(error) !== LOGIN_FIRST) showRefusal(error);
  if (needsLogin(error)) trigger('loginNeeded');
  if (error instanceof Unreachable || isNetworkError(error)) trigger('unsent', mayBeProcessed(error));
}

/**
 * An action that the user starts by a tap. `run` ignores further taps while it is running, shows the text `doing`
 * meanwhile, and shows why it failed. If it needs a login, it goes on after that. Buttons show `busy`.
 */
export function useAction<A extends unknown[]>(job: (...input: A) => unknown, doing?: string) {
  const page = hasInjectionContext() ? inject(pageKey, undefined) : undefined;
  const action = reactive({
    busy: false,
    async run(...input: A) {
      if (action.busy) return;
      cancelEarlierNavigation();
      const [submissionsBefore, failuresBefore] = [submissionCount(), failedScreens];
      action.busy = true;
      if (page) page.actions = (page.actions ?? 0) + 1;
      // `withLogin` calls `start` again after a login.
      let hasStarted = false;
      let uncover = () => {};
      const start = async () => {
        if (doing) uncover = showLoading({ title: doing, mask: true, ...(page && { page: page.key }) });
        // After a login the page first loads the user's data: addresses, a cart, prices.
        if (hasStarted) await page?.renewed;
        hasStarted = true;
        return job(...input);
      };
      try {
        // The login's own action has no page, and must not wait for a login.
        await (page ? withLogin(start) : start());
        // If the next page couldn't load, the user will repeat this action: that must not create a second record.
        if (failedScreens === failuresBefore) forgetSubmissionsSince(submissionsBefore);
      } catch (error) {
        reportActionError(error);
      } finally {
        uncover();
        if (page) page.actions!--;
        action.busy = false;
      }
    },
  });
  return action;
}

/**
 * A widget that is loaded when it first shows. If that fails, the user is told, and it is loaded with the next retry.
 */
export const lazyWidget = <T extends Component>(loader: AsyncComponentLoader<T>) =>
  defineAsyncComponent({
    loader,
    onError(error, retry) {
      reportNetworkFailure(error);
      void on('retry').then(retry);
    },
  });
