import { defineAsyncComponent, hasInjectionContext, inject, reactive } from 'vue';
import type { AsyncComponentLoader, Component } from 'vue';
import { showLoading, showToast } from './dialogs';
import { nextEvent, trigger } from './events';
import { withLogin } from './login';
import { forgetSubmissionsSince, submissionCount } from './idempotency';
import { pageKey } from './ownPage';
import { cancelEarlierNavigation, screenFailureCount } from './screens';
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

/**
 * An action that the user starts by a tap: `run` calls `job`.
 *
 * - While the job runs, further taps are ignored, and buttons show that they are `busy`. With a text in `doing`, such
 *   as "删除中...", the text covers the page meanwhile.
 * - If the job fails, the user is told why. If it needs a login, the login is offered, and the job starts again after
 *   it.
 */
export function useAction<A extends unknown[]>(job: (...input: A) => unknown, doing?: string) {
  const page = hasInjectionContext() ? inject(pageKey, undefined) : undefined;
  const action = reactive({
    busy: false,
    async run(...input: A) {
      if (action.busy) return;
      // If an earlier tap is still loading a page, that page must not open over this action.
      cancelEarlierNavigation();
      const [submissionsBefore, failuresBefore] = [submissionCount(), screenFailureCount];
      action.busy = true;
      // The number of actions that are running on the page.
      if (page) page.actions = (page.actions ?? 0) + 1;
      let hasStarted = false;
      let hideDoing = () => {};
      // If the job needs a login, `withLogin` hides the text `doing`, offers the login, and then calls `start` again.
      const start = async () => {
        if (doing) hideDoing = showLoading({ title: doing, mask: true, ...(page && { page: page.key }) });
        // After a login the page first loads the user's data, such as addresses and prices, which the job may need.
        if (hasStarted) await page?.renewed;
        hasStarted = true;
        return job(...input);
      };
      try {
        // Outside of a page, there is none to come back to after a login.
        await (page ? withLogin(start) : start());
        // The action has succeeded: if the user sends the same form again, that means a new record. But if the next
        // page couldn't be loaded, the user will repeat this action, which must not create a second record.
        if (screenFailureCount === failuresBefore) forgetSubmissionsSince(submissionsBefore);
      } catch (error) {
        reportActionError(error);
      } finally {
        hideDoing();
        if (page) page.actions!--;
        action.busy = false;
      }
    },
  });
  return action;
}

/**
 * Ends the user's action with a message, such as "请输入手机号码"; an empty text ends it silently. `forGood`: a retry can't
 * succeed, as for "文章不存在".
 */
export function refuse(reason: string, forGood = false): never {
  // `{}`: only a server's refusal has further data.
  throw new Refused(reason, {}, forGood);
}

/**
 * Thrown in place of a message to end an action that the user has cancelled: nothing shows. Unlike an empty text, it
 * tells callers why the action has ended. It is random, so that it differs from all messages of servers.
 */
export const ABANDONED = '7d1b0c64e29f4a83b5f6028ce19a37d4';

/** Shows the user why something failed: a message, or the dialog about the network. */
export function showRefusal(error: unknown) {
  if (isNetworkError(error)) return void reportNetworkFailure(error);
  const title = refusalText(error);
  if (title && title !== ABANDONED) showToast({ title });
}

/** Shows the user why their action failed. If it needs a login, opens the login prompt. */
export function reportActionError(error: unknown) {
  // The login prompt says "log in first" itself. Other messages are shown beside it, such as that the login has
  // expired.
  if (refusalText(error) !== LOGIN_FIRST) showRefusal(error);
  if (needsLogin(error)) trigger('loginNeeded');
  // After a failed request (`Unreachable`), or if a piece of the app's code couldn't be loaded (`isNetworkError`), the
  // dialog about the network also says whether the action may have succeeded.
  if (error instanceof Unreachable || isNetworkError(error)) trigger('unsent', mayBeProcessed(error));
}

/**
 * A widget whose code is loaded when it first shows. If that fails, the user is told, and the code is loaded again with
 * the next retry.
 */
export const lazyWidget = <T extends Component>(loader: AsyncComponentLoader<T>) =>
  defineAsyncComponent({
    loader,
    onError(error, retry) {
      reportNetworkFailure(error);
      void nextEvent('retry').then(retry);
    },
  });
