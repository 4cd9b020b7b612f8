import { shallowReactive, watch } from 'vue';
import { listen, trigger } from './events';
import { onPageShow } from './ownPage';
import { refusalText, Refused, isRefusal } from './request';
import { getStorageSync, setStorageSync } from './storage';
import { ignoreTapsOnMoved } from './taps';

export type LoadState = 'loading' | 'ready' | 'failed';

/** Data from a server, and how loading it stands. */
export interface Source<T> {
  state: LoadState;
  data: T | undefined;
  reload: () => unknown;
}

/**
 * Answers a function that is told how each request has ended. Once one succeeds after a failure, all other failed ones
 * are retried.
 */
function retryTogether(reload: () => unknown) {
  let failed = false;
  listen('retry', () => {
    if (!failed) return;
    failed = false;
    void reload();
  });
  return (isSuccess: boolean) => {
    const recovered = failed && isSuccess;
    failed = !isSuccess;
    if (recovered) trigger('retry');
  };
}

/** The fields that describe a failure to the page. */
const failure = (error: unknown) => ({
  state: 'failed' as const,
  reason: refusalText(error),
  saidNo: isRefusal(error),
  forGood: error instanceof Refused && error.forGood,
});

const currentUserId = () => Object(getStorageSync('userInfo')).id as number | undefined;

/** Grows with each logout: data loaded before that belonged to another user. */
let logoutCount = 0;
listen('loggedOut', () => logoutCount++);

/** Runs `renew` each time that the page comes to the front, and `forget` before it if the user has logged out since. */
function onEachShow(forget: () => void, renew: (forgotten: boolean) => unknown) {
  let known = logoutCount;
  onPageShow(() => {
    const isOutdated = known !== logoutCount;
    known = logoutCount;
    if (isOutdated) forget();
    return renew(isOutdated);
  });
}

/** Whether the stored data are younger than `age` milliseconds, and belong to the current user. */
function isFresh(stored: string, age: number) {
  const { at, by } = Object(getStorageSync(`${stored}Stamp`)) as { at?: number; by?: number };
  return by === currentUserId() && Math.abs(Date.now() - (at ?? 0)) < age;
}

function store(data: unknown, { stored = '', age = 0 }, by?: number) {
  if (by !== currentUserId()) return;
  if (stored) setStorageSync(stored, data);
  if (age) setStorageSync(`${stored}Stamp`, { at: Date.now(), by });
}

/** Loads and stores the data of a page that the user is likely to open next, unless they are fresh. */
export async function fetchAhead<T>(load: () => Promise<T>, keep: { stored: string; age: number }) {
  const by = currentUserId();
  if (isFresh(keep.stored, keep.age)) return getStorageSync(keep.stored) as T;
  const data = await load();
  store(data, keep, by);
  return data;
}

/**
 * Data that a page shows from a server. When the user comes back to the page they show at once, and are reloaded in the
 * background (`renew`). With a storage key in `stored` they also show at the app's next start; then they aren't
 * reloaded for `age` milliseconds, unless another user has logged in.
 */
export function useData<T>(load: () => Promise<T>, { renew = true, stored = '', age = 0 } = {}) {
  let latestRequest = 0;
  const last: T | undefined = (stored && getStorageSync(stored)) || undefined;
  const source = shallowReactive({
    state: (last ? 'ready' : 'loading') as LoadState,
    data: last,
    /** The server's message, if loading failed. */
    reason: '',
    /** The server has refused the request, and wasn't just busy. */
    saidNo: false,
    /** A retry can't succeed. */
    forGood: false,
    async reload(): Promise<void> {
      const request = ++latestRequest;
      const user = currentUserId();
      const before = source.data;
      if (source.state === 'failed') source.state = 'loading';
      try {
        const data = await load();
        if (request !== latestRequest) return;
        // The page has changed the data meanwhile: this answer is outdated.
        if (source.data !== before) return source.reload();
        source.data = data;
        source.state = 'ready';
        store(data, { stored, age }, user);
        reportOutcome(true);
      } catch (error) {
        if (request !== latestRequest) return;
        reportOutcome(false);
        if (source.state === 'ready') return;
        Object.assign(source, failure(error));
      }
    },
  });
  watch(() => source.data, ignoreTapsOnMoved, { flush: 'sync' });
  const reportOutcome = retryTogether(source.reload);
  onEachShow(
    () => {
      latestRequest++;
      Object.assign(source, { state: 'loading', data: undefined });
    },
    (isForgotten) =>
      (renew ? source.data === undefined || !isFresh(stored, age) : isForgotten) && source.reload(),
  );
  if (!renew) void source.reload();
  return source;
}

/**
 * Reloads a list after a change, also after a failed one: if its answer was lost, it may have been made all the same.
 */
export async function renewAfter(change: Promise<unknown>, { reload }: Pick<Source<unknown>, 'reload'>) {
  await change.catch((error: unknown) => {
    void reload();
    throw error;
  });
  await reload();
}

/** Waits until the first loading has ended, for a tap that comes before. */
export const whenLoaded = (source: { state: LoadState }) =>
  new Promise<void>((resolve) => {
    if (source.state !== 'loading') return resolve();
    const stop = watch(
      () => source.state,
      () => {
        stop();
        resolve();
      },
    );
  });

/** Whether a list has rows or is still loading: its space is reserved, so that nothing below it jumps. */
export const mayHaveRows = ({ state, data }: { state: LoadState; data?: unknown[] }) =>
  state === 'loading' || Boolean(data?.length);

/**
 * The answer to a request for a list: an array is the whole list, a record one page of it. Servers tell the number of
 * pages, or the size of a full one, in different ways, or not at all.
 */
export type Found<T> =
  T[] | { list: T[]; lastPage?: number; pagination?: { page_count?: number; pageSize?: number } };

/** For servers that only send rows: a page with fewer than `pageSize` is the last. */
export const inPagesOf = <T>(pageSize: number, { list }: { list: T[] }) => ({
  list,
  pagination: { pageSize },
});

/** Servers that tell the last page use the requested page size; the mall always uses its own. */
const knowsPageSize = (found: Found<unknown>) => 'lastPage' in found;

/** The key of a row: its id, or its position where it has none. */
export const rowId = (row: unknown, index: number): string | number => Object(row).id || `at ${index}`;

/** All rows read so far, and the latest page as the server sent it. */
interface Read<T> {
  rows: T[];
  last: T[];
  ended: boolean;
}

/** Whether a page has rows that are new: beyond the end some servers repeat their last page. */
function hasNewRows<T>(page: T[], { rows, last }: Read<T>) {
  const known = new Set(rows.map(rowId));
  return (
    JSON.stringify(page) !== JSON.stringify(last) &&
    page.some((row, index) => !known.has(rowId(row, rows.length + index)))
  );
}

function readOn<T>(before: Read<T>, found: Found<T>, page: number, grouped: boolean): Read<T> {
  const last = Array.isArray(found) ? found : found.list;
  const rows = [...before.rows, ...last];
  if (Array.isArray(found)) return { rows, last, ended: true };
  if (found.lastPage) return { rows, last, ended: page >= found.lastPage };
  if (!hasNewRows(last, before)) return { rows: before.rows, last, ended: true };
  const { page_count, pageSize = 0 } = found.pagination ?? {};
  return { rows, last, ended: page_count ? page >= page_count : !grouped && last.length < pageSize };
}

/** A row may move to the next page between two requests, and then comes twice. */
const withoutDuplicates = <T>(rows: T[]) => [
  ...new Map(rows.map((row, index) => [rowId(row, index), row])).values(),
];

/** Splits a list that comes in one answer into pages for `useList`, which then draws the visible rows first. */
export function paginate<T>(load: () => Promise<T[]>) {
  let all: Promise<T[]>;
  return async (page: number, size: number) => {
    if (page === 1) all = load();
    const rows = await all;
    return { list: rows.slice((page - 1) * size, page * size), lastPage: Math.ceil(rows.length / size) };
  };
}

/** Servers send no more rows than that in one answer. */
const MAX_ROWS = 1000;

/**
 * A list that is loaded page by page, from page 1. Each time that the screen comes to the front, all rows shown are
 * reloaded in the background: in few large pages where the server allows any size, else in parallel. The next page can
 * be loaded meanwhile. `grouped` rows: a full page may have fewer rows than `size`.
 */
export function useList<T>(
  load: (page: number, size: number) => Promise<Found<T>>,
  { renew = true, size = 10, grouped = false } = {},
) {
  let pages = 0;
  /** Counts restarts: answers to requests before the latest one are dropped. */
  let round = 0;
  let renewals = 0;
  let anySize: boolean | undefined;
  let last: T[] = [];
  const list = shallowReactive({
    rows: [] as T[],
    state: 'loading' as LoadState,
    /** The next page is being loaded. */
    busy: false,
    ended: false,
    /** The server's message, if loading failed. */
    reason: '',
    /** A retry can't succeed. */
    forGood: false,
    more,
    refresh,
    /** Empties the list and loads it anew, as with other filters. */
    restart() {
      empty();
      return refresh();
    },
    /** The same, but shows the `known` rows until the new ones come. */
    restartFrom(known: T[] = []) {
      empty();
      if (known.length) Object.assign(list, { rows: known, state: 'ready' });
      return refresh();
    },
  });

  function empty() {
    Object.assign(list, { rows: [], state: 'loading', busy: false, ended: false });
    pages = 0;
    last = [];
    round++;
  }

  function take(read: Read<T>) {
    last = read.last;
    Object.assign(list, { rows: withoutDuplicates(read.rows), ended: read.ended, state: 'ready' });
    gotThrough(true);
  }

  function fail(error: unknown) {
    Object.assign(list, failure(error));
    gotThrough(false);
  }

  async function more() {
    if (list.busy || list.ended) return;
    const [mine, page] = [round, pages + 1];
    list.busy = true;
    try {
      const found = await load(page, size);
      // A refresh may have loaded this page meanwhile.
      if (mine !== round || page <= pages) return;
      pages = page;
      anySize ??= knowsPageSize(found);
      take(readOn({ rows: list.rows, last, ended: false }, found, page, grouped));
    } catch (error) {
      if (mine === round) fail(error);
    } finally {
      if (mine === round) list.busy = false;
    }
  }

  async function refresh() {
    const [mine, latest] = [round, ++renewals];
    const [shown, before] = [Math.max(pages, 1), list.rows];
    if (list.state === 'failed' && !before.length) list.state = 'loading';
    const requests = Math.ceil(shown / (load.length > 1 && anySize ? Math.floor(MAX_ROWS / size) : 1));
    /** The number of pages that one request loads. */
    const pagesEach = Math.ceil(shown / requests);
    try {
      const found = await Promise.all(
        Array.from({ length: requests }, (_, page) => load(page + 1, pagesEach * size)),
      );
      if (mine !== round || latest !== renewals) return;
      if (before.some((row, at) => row !== list.rows[at])) return refresh();
      let read: Read<T> = { rows: [], last: [], ended: false };
      for (const [at, one] of found.entries()) {
        read = readOn(read, one, at + 1, grouped);
        const isWhole = at < requests - 1 || read.rows.length >= before.length;
        if (pagesEach > 1 && !read.ended && !(isWhole && read.last.length >= pagesEach * size)) {
          // The server has ignored the requested page size.
          anySize = false;
          return refresh();
        }
      }
      const since = list.rows.slice(before.length);
      pages = Math.max(pages, requests * pagesEach);
      take(since.length ? { rows: [...read.rows, ...since], last, ended: list.ended } : read);
    } catch (error) {
      if (mine !== round || latest !== renewals) return;
      // Keep the rows that are shown.
      if (before.length) gotThrough(false);
      else fail(error);
    }
  }

  watch(() => list.rows, ignoreTapsOnMoved, { flush: 'sync' });
  const gotThrough = retryTogether(() => (list.rows.length && list.state === 'failed' ? more() : refresh()));
  if (renew) onEachShow(empty, refresh);
  return list;
}
