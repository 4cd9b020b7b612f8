import {
  defineAsyncComponent,
  hasInjectionContext,
  inject,
  reactive,
  shallowReactive,
  type AsyncComponentLoader,
  type Component,
} from 'vue';
import { hideLoading, showLoading, showToast } from './dialogs';
import { listen, on, trigger } from './events';
import { acting, onPageShow, pageKey } from './pages';
import { isLoginExpired, isNetworkError, refusalText, reportFailure } from './request';
import { getStorageSync, setStorageSync } from './storage';
import { TO_RECHARGE } from '@/store/payment';
import { useUser } from '@/store/user';

/** Ends a person's action with the reason why it can't go on: "请输入手机号码". */
export function refuse(reason: string): never {
  throw reason;
}

/** Tells a person why something was refused. */
export function showRefusal(error: unknown) {
  if (isNetworkError(error)) return void reportFailure(error);
  const title = refusalText(error);
  // Who leaves a payment to recharge knows why it isn't paid.
  if (title && title !== TO_RECHARGE) showToast({ title, icon: 'none' });
}

/**
 * A person's own action: `run` does nothing while it still runs, shows what it is doing when it has words
 * for it, and tells why it failed. Buttons show `busy`.
 */
export function useAction<A extends unknown[]>(job: (...input: A) => unknown, doing?: string) {
  const page = hasInjectionContext() ? inject(pageKey, undefined) : undefined;
  const action = reactive({
    busy: false,
    async run(...input: A) {
      if (action.busy) return;
      action.busy = true;
      if (page) acting.push(page);
      if (doing) showLoading({ title: doing, mask: true });
      try {
        await job(...input);
      } catch (error) {
        showRefusal(error);
        if (isLoginExpired(error)) useUser().showLoginModal = true;
      } finally {
        if (doing) hideLoading();
        if (page) acting.splice(acting.indexOf(page), 1);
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

export type LoadState = 'loading' | 'ready' | 'failed';

/** Hears how each question ended. Once one that had failed gets through, the others that did are asked again. */
function retryTogether(reload: () => unknown) {
  let failed = false;
  listen('retry', () => {
    if (!failed) return;
    failed = false;
    void reload();
  });
  return (through: boolean) => {
    const recovered = failed && through;
    failed = !through;
    if (recovered) trigger('retry');
  };
}

/**
 * What a page shows from a server. It is there at once when the page is come back to, and quietly renewed.
 * With a storage key in `stored` it is there at the app's next start, too.
 */
export function useData<T>(load: () => Promise<T>, { renew = true, stored = '' } = {}) {
  let asked = 0;
  const last: T | undefined = (stored && getStorageSync(stored)) || undefined;
  const source = shallowReactive({
    state: (last ? 'ready' : 'loading') as LoadState,
    data: last,
    /** Why it failed, in the server's words. */
    reason: '',
    async reload() {
      const mine = ++asked;
      if (source.state === 'failed') source.state = 'loading';
      try {
        const data = await load();
        if (mine !== asked) return;
        source.data = data;
        source.state = 'ready';
        if (stored) setStorageSync(stored, data);
        gotThrough(true);
      } catch (error) {
        if (mine !== asked) return;
        gotThrough(false);
        if (source.state === 'ready') return;
        source.reason = refusalText(error);
        source.state = 'failed';
      }
    },
  });
  const gotThrough = retryTogether(source.reload);
  if (renew) onPageShow(source.reload);
  else void source.reload();
  return source;
}

type Found<T> = T[] | { rows: T[]; last: boolean };

/**
 * A list that comes page by page, counted from 1. `load` answers the rows, and whether they are the last;
 * without saying so an empty page ends the list. Each time the page comes to the front, what is shown is
 * quietly renewed.
 */
export function useList<T>(load: (page: number) => Promise<Found<T>>, { renew = true } = {}) {
  let pages = 0;
  let asked = 0;
  const list = shallowReactive({
    rows: [] as T[],
    state: 'loading' as LoadState,
    /** Rows are on their way. */
    busy: false,
    ended: false,
    /** Why it failed, in the server's words. */
    reason: '',
    /** The next page, unless one is on its way or there is none. */
    more: () => (list.busy || list.ended ? undefined : fetchPages(pages + 1, pages + 1)),
    /** All shown pages again; they stay until the answers are there. */
    refresh: () => fetchPages(1, Math.max(pages, 1)),
    /** Starts over with nothing shown: the rows to come are others. */
    restart() {
      list.rows = [];
      list.state = 'loading';
      pages = 0;
      return list.refresh();
    },
  });

  async function fetchPages(from: number, to: number) {
    const mine = ++asked;
    list.busy = true;
    if (list.state === 'failed') list.state = 'loading';
    try {
      let rows = from === 1 ? [] : list.rows;
      let ended = false;
      let page = from - 1;
      while (page < to && !ended) {
        const found = await load(++page);
        // A later question has its own answer.
        if (mine !== asked) return;
        rows = [...rows, ...(Array.isArray(found) ? found : found.rows)];
        ended = Array.isArray(found) ? !found.length : found.last;
      }
      pages = page;
      Object.assign(list, { rows, ended, state: 'ready' });
      gotThrough(true);
    } catch (error) {
      if (mine !== asked) return;
      Object.assign(list, { reason: refusalText(error), state: 'failed' });
      gotThrough(false);
    } finally {
      if (mine === asked) list.busy = false;
    }
  }

  const gotThrough = retryTogether(list.refresh);
  if (renew) onPageShow(list.refresh);
  return list;
}
