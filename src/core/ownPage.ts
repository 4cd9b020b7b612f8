import { inject, onBeforeUnmount } from 'vue';
import type { Component, InjectionKey } from 'vue';
import type { Query } from './routes';

type Hook = 'show' | 'hide' | 'refresh';

export interface Page {
  key: string;
  depth: number;
  route: string;
  query: Query;
  /** The data that the page was opened with, and state that it adds. Survives a reload. */
  record: unknown;
  /** The record has personal data, and doesn't survive a reload. */
  isSecret?: boolean;
  /** Fields of the record that aren't written into the history entry yet. */
  unwrittenRecord?: object;
  /** Will write them. */
  writeTimer?: ReturnType<typeof setTimeout>;
  screen: Component;
  /** By default the text of its heading. */
  title?: string;
  /** Uses the mall's colours. */
  mall?: boolean;
  /** CSS class for colours of its own, also used by pages that it opens. */
  theme?: string;
  /** A new number mounts the screen anew. */
  version: number;
  /** The page is the visible one. `inFront` also needs the app to be visible. */
  shown: boolean;
  /** Stays mounted when it is left, like the app's tabs. */
  kept?: boolean;
  /** The page is in front, and its `show` hooks have started. */
  inFront?: boolean;
  /** Settles once the `show` hooks have finished: the page is up to date. */
  renewed?: Promise<unknown>;
  hooks: Record<Hook, Set<() => unknown>>;
  /** Answers what the share button shares; undefined while there is nothing. */
  shares?: () => Shared | undefined;
  /** The number of running actions that the user has started here. */
  actions?: number;
  /**
   * The number of those that haven't sent anything yet: they wait for uploads, or for the latest version of a record.
   */
  waiting?: number;
  /** Resolves the promise of the page that waits for this one's result. */
  answer?: (value: unknown) => void;
  /** The result to pass to that page when this one closes. */
  result?: unknown;
  /** The number of pages to close, from this one down, as soon as it is in front. */
  closing?: number;
  /** The page was removed from the stack. */
  hasClosed?: true;
  /** The page to which the user went back from this one. */
  returnedTo?: Page;
  /** The result of a page that this one had opened before a reload, when no promise waits for it any more. */
  lateResult?: Pick<Page, 'route' | 'query'> & { value: unknown };
  /** Functions that close the open sheets and dialogs, the topmost last. */
  overlays: (() => void)[];
}

/** A link to share: to the page itself, or to the page at `path`. */
export interface Shared {
  /** By default the page's own title. */
  title?: string;
  path?: string;
  imageUrl?: string;
  desc?: string;
  /** The query of `path`. */
  params?: Record<string, unknown>;
  /** The name of the parameter that tells the page who has shared it. */
  sharerAs?: string;
}

export const pageKey: InjectionKey<Page> = Symbol('page');

/** The page of the current screen or widget. */
export function usePage() {
  const page = inject(pageKey);
  if (!page) throw new Error('Only a page and its widgets have a page');
  return page;
}

function hook(name: Hook, run: () => unknown) {
  const hooks = usePage().hooks[name];
  hooks.add(run);
  onBeforeUnmount(() => hooks.delete(run));
}

/**
 * Runs each time that the page comes to the front: when it opens, when the user comes back to it, and when the app
 * returns from the background. If the page is in front already, it runs at once.
 */
export function onPageShow(run: () => unknown) {
  hook('show', run);
  if (usePage().inFront) void run();
}
/** Runs when another page covers this one, or the app goes to the background. */
export const onPageHide = (run: () => unknown) => hook('hide', run);
/**
 * Runs when the user pulls the page down; the spinner stays until the promise settles. Call it in the screen's setup.
 * If a widget that mounts later calls it, the frame needs the prop `pulls`.
 */
export const onPullDownRefresh = (run: () => unknown) => hook('refresh', run);

/** Reloads the page's data, as pulling it down does. */
export const refreshPage = ({ hooks }: Page) => Promise.all([...hooks.refresh].map((run) => run()));

/**
 * Shows a share button in the page's header while `shares` answers something. A page with a button of its own calls
 * `share` of `links/share` instead.
 */
export const onShare = (shares: Page['shares']) => void (usePage().shares = shares);
