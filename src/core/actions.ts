import { defineAsyncComponent, hasInjectionContext, inject, reactive } from 'vue';
import type { AsyncComponentLoader, Component } from 'vue';
import { showLoading, showToast } from './dialogs';
import { on, trigger } from './events';
import { withLogin } from './login';
import { formsDone, formsSoFar } from './once';
import { pageKey } from './ownPage';
import { endEarlierWish, screensMissed } from './screens';
import {
  isNetworkError,
  LOGIN_FIRST,
  mayBeDone,
  needsLogin,
  refusalText,
  Refused,
  reportFailure,
  Unreachable,
} from './request';

/** Ends a person's action with the reason why it can't go on: "请输入手机号码". Some stand `forGood`: "文章不存在". */
export function refuse(reason: string, forGood = false): never {
  throw new Refused(reason, {}, forGood);
}

/** Ends an action that the person has left on purpose: there is nothing to tell. */
export const LEFT = '7d1b0c64e29f4a83b5f6028ce19a37d4';

/** Tells a person why something was refused. */
export function showRefusal(error: unknown) {
  if (isNetworkError(error)) return void reportFailure(error);
  const title = refusalText(error);
  if (title && title !== LEFT) showToast({ title });
}

/** Ends what a person has tapped: they hear why, and are offered the login where that was all that was missing. */
export function endAction(error: unknown) {
  // What opens then says it all, unless a login has just come to its end.
  if (refusalText(error) !== LOGIN_FIRST) showRefusal(error);
  if (needsLogin(error)) trigger('loginNeeded');
  if (error instanceof Unreachable || isNetworkError(error)) trigger('unsent', mayBeDone(error));
}

/**
 * A person's own action: `run` does nothing while it still runs, shows what it is doing when it has words
 * for it, and tells why it failed. Buttons show `busy`. Who has to log in first finds it going on after the login.
 */
export function useAction<A extends unknown[]>(job: (...input: A) => unknown, doing?: string) {
  const page = hasInjectionContext() ? inject(pageKey, undefined) : undefined;
  const action = reactive({
    busy: false,
    async run(...input: A) {
      if (action.busy) return;
      endEarlierWish();
      const [forms, missed] = [formsSoFar(), screensMissed];
      action.busy = true;
      if (page) page.actions = (page.actions ?? 0) + 1;
      let begun = false;
      let uncover = () => {};
      const start = async () => {
        if (doing) uncover = showLoading({ title: doing, mask: true, ...(page && { page: page.key }) });
        // After a login the page shows first what is theirs: addresses, a cart, their prices.
        if (begun) await page?.renewed;
        begun = true;
        return job(...input);
      };
      try {
        // The login is itself an action, without a page.
        await (page ? withLogin(start) : start());
        // Where the next page didn't load, the person will try again.
        if (screensMissed === missed) formsDone(forms);
      } catch (error) {
        endAction(error);
      } finally {
        uncover();
        if (page) page.actions!--;
        action.busy = false;
      }
    },
  });
  return action;
}

/** A widget that is fetched when it first shows. Without a network the person is told, and it follows later. */
export const later = <T extends Component>(loader: AsyncComponentLoader<T>) =>
  defineAsyncComponent({
    loader,
    onError(error, retry) {
      reportFailure(error);
      void on('retry').then(retry);
    },
  });
