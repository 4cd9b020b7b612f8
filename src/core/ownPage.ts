import { inject, onBeforeUnmount } from 'vue';
import type { Component, InjectionKey } from 'vue';
import type { Query } from './routes';

type Hook = 'show' | 'hide' | 'refresh';

export interface Page {
  key: string;
  depth: number;
  route: string;
  query: Query;
  /** What the page that opened this one handed over, and what it keeps; it outlives a reload. */
  record: unknown;
  /** It has personal data, which don't. */
  isSecret?: boolean;
  /** What its entry of the history still lacks. */
  unwrittenRecord?: object;
  /** Writes that there soon. */
  writeTimer?: ReturnType<typeof setTimeout>;
  screen: Component;
  /** What it is called. Without one its heading says so, or what else stands at its top. */
  title?: string;
  /** Wears the mall's colours. */
  mall?: boolean;
  /** The class of those that take their place, here and on what opens over the page. */
  theme?: string;
  /** Counts reloads: a new number mounts the screen afresh. */
  version: number;
  shown: boolean;
  /** Waits for the next visit as the app's tabs do, wherever it is opened from. */
  kept?: boolean;
  /** It has come to the front, and what waits for that has run. */
  inFront?: boolean;
  /** Settles once all that it shows is up to date. */
  renewed?: Promise<unknown>;
  hooks: Record<Hook, Set<() => unknown>>;
  /** What the page has to share, once it has something. */
  shares?: () => Shared | undefined;
  /** How many actions of its person still run here. */
  actions?: number;
  /** How many things they wait for before they send anything: photos on their way, or a record as it is by now. */
  waiting?: number;
  /** Whoever has opened it waits for what it brings. */
  answer?: (value: unknown) => void;
  /** What it goes back with, unless it is told otherwise. */
  result?: unknown;
  /** It has come to its end: as soon as it is in front, so many pages close. */
  closing?: number;
  /** Nobody finds it below any more. */
  hasClosed?: true;
  /** Its person has gone back to this one, which may have to end with it. */
  returnedTo?: Page;
  /** What a page brought back that this one had opened before a reload: nobody waited for it any more. */
  lateResult?: Pick<Page, 'route' | 'query'> & { value: unknown };
  /** Ways to close what lies open over the page, the last opened last. */
  overlays: (() => void)[];
}

/** What a page shares: itself as it stands, or the page at `path`. */
export interface Shared {
  /** The page's own title without one. */
  title?: string;
  path?: string;
  imageUrl?: string;
  desc?: string;
  /** Of the page at `path`. */
  params?: Record<string, unknown>;
  /** By which of these that page knows whoever shares it. */
  sharerAs?: string;
}

export const pageKey: InjectionKey<Page> = Symbol('page');

/** The page that a screen or widget stands in. */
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

/** The page has come to the front: first opened, come back to, or the app has. Parts that follow later begin at once. */
export function onPageShow(run: () => unknown) {
  hook('show', run);
  if (usePage().inFront) void run();
}
/** Something covers the page, or the app has gone to the background. */
export const onPageHide = (run: () => unknown) => hook('hide', run);
/**
 * The person pulls the page down; the spinner stays until the promise settles. The screen asks for it before its frame
 * stands, or tells the frame that something in it will (`pulls`).
 */
export const onPullDownRefresh = (run: () => unknown) => hook('refresh', run);

/** Brings what a page shows up to date, as pulling it down does. */
export const refreshPage = ({ hooks }: Page) => Promise.all([...hooks.refresh].map((run) => run()));

/**
 * The page can be shared: its header bar has a button for it while there is something to share. A page with
 * a button of its own calls `share` of `links/share`.
 */
export const onShare = (shares: Page['shares']) => void (usePage().shares = shares);
