import { inject, onBeforeUnmount } from 'vue';
import type { Component, InjectionKey } from 'vue';
import type { Query } from './routes';

/** Moments at which a screen runs functions: see `onPageShow`, `onPageHide` and `onPullDownRefresh` below. */
type Hook = 'show' | 'hide' | 'refresh';

/** An open page: the state that the page stack, the page's screen and its widgets share. */
export interface Page {
  /** Identifies the page, also after a reload; for a tab its route. */
  key: string;
  /** The position in the page stack, from 0 for the lowest page; Infinity while a tab or a `kept` page is hidden. */
  depth: number;
  route: string;
  query: Query;
  /** The data that the page was opened with, and state that it adds (`core/records.ts`). Survives a reload. */
  record: unknown;
  /** The record has personal data, and doesn't survive a reload. */
  isSecret?: boolean;
  /** Fields of the record that aren't written into the browser's history yet. */
  unwrittenRecord?: object;
  /** The timer that will write `unwrittenRecord`. */
  writeTimer?: ReturnType<typeof setTimeout>;
  screen: Component;
  /** The name in the browser's tab and for screen readers; by default the text of the page's heading. */
  title?: string;
  /** The page uses the mall's colours, not the app's. */
  mall?: boolean;
  /** A CSS class with colours for this page of the mall. `askPage` passes it on to the page that it opens. */
  theme?: string;
  /** Increased to mount the screen anew. */
  version: number;
  /** No other page covers this one. True also while the whole app is in the background; see `inFront`. */
  shown: boolean;
  /** The user can see the page: it is `shown`, the app is visible, and the `show` hooks have started. */
  inFront?: boolean;
  /** The page stays mounted when it is left, like the app's tabs. */
  kept?: boolean;
  /** Settles once the last `show` or `hide` hooks have finished. After a `show` the page's data are then up to date. */
  renewed?: Promise<unknown>;
  hooks: Record<Hook, Set<() => unknown>>;
  /** Returns what the share button shares; undefined while there is nothing to share. */
  shares?: () => LinkToShare | undefined;
  /**
   * The number of running actions that the user has started here. While there are any, the question before the user
   * leaves a form warns that the form is being sent (`components/base/unsaved.ts`).
   */
  actions?: number;
  /**
   * The number of running actions that haven't sent anything yet: they wait for uploads, or for the latest version of a
   * record. While there are any, the question has no such warning.
   */
  waiting?: number;
  /** Set if another page has opened this one by `askPage` and waits: passes a result to that page. */
  answer?: (value: unknown) => void;
  /** This page's result, until the page closes: then `answer` is called with it. */
  result?: unknown;
  /**
   * This page has opened another one for a result, and then the app was reloaded: no promise waits for the result any
   * more. So it is put here, with the other page's address, and `useChoice` takes it.
   */
  lateResult?: Pick<Page, 'route' | 'query'> & { value: unknown };
  /**
   * Set if this page was told to close while another one covers it: the number of pages to close, from this one down,
   * as soon as it is in front.
   */
  closing?: number;
  /** The page was removed from the stack. */
  hasClosed?: true;
  /** Set with `hasClosed`: the page to which the user went back from this one. */
  returnedTo?: Page;
  /** Functions that close the open sheets and dialogs, the topmost last. */
  overlays: (() => void)[];
}

/** A link to share: to the current page, or to the mall's page at `path`. */
export interface LinkToShare {
  /** By default the current page's title. */
  title?: string;
  path?: string;
  imageUrl?: string;
  /** A text that is sent with the link. */
  desc?: string;
  /** The query of `path`. */
  params?: Record<string, unknown>;
  /** The name of the parameter that holds the id of the user who shares the link; `user_id` by default. */
  sharerAs?: string;
}

/** The key by which Vue's `inject` finds the page of a component; not the `key` of a page. */
export const pageKey: InjectionKey<Page> = Symbol('page');

/** The page of the current screen or widget. */
export function usePage() {
  const page = inject(pageKey);
  if (!page) throw new Error('Only a page and its widgets have a page');
  return page;
}

/** Adds a function to a hook of the current page, until the component unmounts. */
function addHook(name: Hook, run: () => unknown) {
  const hooks = usePage().hooks[name];
  hooks.add(run);
  onBeforeUnmount(() => hooks.delete(run));
}

/**
 * Calls `run` each time that the page comes to the front: when it opens, when the user comes back to it, and when the
 * app returns from the background. If the page is in front already, as for a widget that mounts later, `run` is also
 * called at once.
 *
 * Two events concern the data of the page in front, and call `run` as well: a login, and the news that a payment has
 * succeeded after its page had closed.
 */
export function onPageShow(run: () => unknown) {
  addHook('show', run);
  if (usePage().inFront) void run();
}

/** Calls `run` when another page covers this one, or the app goes to the background. */
export const onPageHide = (run: () => unknown) => addHook('hide', run);

/**
 * Calls `run` when the user pulls the page down to reload it; the spinner stays until the returned promise settles.
 * Call this in the screen's setup. If only a widget that mounts later calls it, the screen's `<app-layout>` needs the
 * prop `pulls`.
 */
export const onPullDownRefresh = (run: () => unknown) => addHook('refresh', run);

/** Reloads the page's data, as pulling it down does. */
export const refreshPage = ({ hooks }: Page) => Promise.all([...hooks.refresh].map((run) => run()));

/**
 * Shows a share button in the page's header while `shares` returns something. A page with a share button of its own
 * calls `share` of `links/share` instead.
 */
export const onShare = (shares: Page['shares']) => void (usePage().shares = shares);
