import { shallowReactive, watch } from 'vue';
import { listen, trigger } from './events';
import { onPageShow } from './ownPage';
import { refusalText, Refused, isRefusal } from './request';
import { getStorageSync, setStorageSync } from './storage';
import { ignoreTapsOnMoved } from './taps';

/** Loads the data of pages: `useData` for one answer of a server, `useList` for a list that comes in pages. */

export type LoadState = 'loading' | 'ready' | 'failed';

/** Data from a server, and the state of loading them. */
export interface Source<T> {
  state: LoadState;
  data: T | undefined;
  reload: () => unknown;
}

/**
 * Data from a server that a page shows; `<app-loader>` draws them.
 *
 * - `renew`: when the user comes back to the page, the old data show at once, and are reloaded in the background. With
 *   `renew: false` the data are loaded when the page opens, and by themselves again only after a logout.
 * - `stored`: a key under which the data are stored, to show at once at the app's next start, too.
 * - `age`: for this time in milliseconds stored data aren't reloaded, unless another user has logged in. With 0 they
 *   always are.
 */
export function useData<T>(load: () => Promise<T>, { renew = true, stored = '', age = 0 } = {}) {
  /** The number of the latest request: answers to earlier ones are ignored. */
  let latestRequest = 0;
  const storedData: T | undefined = (stored && getStorageSync(stored)) || undefined;
  const source = shallowReactive({
    state: (storedData ? 'ready' : 'loading') as LoadState,
    data: storedData,
    /** The server's message, if loading failed. */
    reason: '',
    /** The server has refused the request, and wasn't just busy. */
    isRefused: false,
    /** A retry can't succeed. */
    forGood: false,
    async reload(): Promise<void> {
      const request = ++latestRequest;
      const user = currentUserId();
      const dataBefore = source.data;
      if (source.state === 'failed') source.state = 'loading';
      try {
        const data = await load();
        if (request !== latestRequest) return;
        // The page has changed the data meanwhile: this answer is outdated.
        if (source.data !== dataBefore) return source.reload();
        source.data = data;
        source.state = 'ready';
        store(data, { stored, age }, user);
        reportOutcome(true);
      } catch (error) {
        if (request !== latestRequest) return;
        reportOutcome(false);
        // Keep showing the old data.
        if (source.state === 'ready') return;
        Object.assign(source, failure(error));
      }
    },
  });
  // New data can move buttons right before the user taps them.
  watch(() => source.data, ignoreTapsOnMoved, { flush: 'sync' });
  const reportOutcome = retryTogether(source.reload);
  function forget() {
    // Ignores the answer to a pending request.
    latestRequest++;
    Object.assign(source, { state: 'loading', data: undefined });
  }
  const needsReload = () => source.data === undefined || !isFresh(stored, age);
  // With `renew`, this also loads the data when the page opens. Without `renew`, they are only reloaded after a logout.
  onEachShow(forget, (isForgotten) => (renew ? needsReload() : isForgotten) && source.reload());
  if (!renew) void source.reload();
  return source;
}

/**
 * Loads the data of a page that the user is likely to open next, and stores them for its `useData`, which has the same
 * `stored` and `age`. Fresh stored data are just returned.
 */
export async function fetchAhead<T>(load: () => Promise<T>, keep: { stored: string; age: number }) {
  const by = currentUserId();
  if (isFresh(keep.stored, keep.age)) return getStorageSync(keep.stored) as T;
  const data = await load();
  store(data, keep, by);
  return data;
}

/**
 * Waits for a change of a list's records, and reloads the list. A failed change reloads it, too: maybe only the answer
 * was lost, and the server has made the change.
 */
export async function renewAfter(change: Promise<unknown>, { reload }: Pick<Source<unknown>, 'reload'>) {
  await change.catch((error: unknown) => {
    void reload();
    throw error;
  });
  await reload();
}

/** Waits until the data are loaded, or loading has failed: for an action that the user may start before. */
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

/**
 * The answer to a request for a list: an array is the whole list, a record is one page of it. Servers differ in how
 * they tell where the list ends: by the number of pages (`lastPage`, `page_count`), by the size of a full page, or not
 * at all.
 */
export type ListAnswer<T> =
  T[] | { list: T[]; lastPage?: number; pagination?: { page_count?: number; pageSize?: number } };

/**
 * A list that is loaded page by page, from page 1; `<app-list>` draws it.
 *
 * - `renew`: the list loads when the user opens the page. Each time that they come back, all loaded rows are reloaded
 *   in the background: in few large requests if the server allows any size, otherwise in one request for each page of
 *   the list. The next page can be loaded meanwhile. With `renew: false` nothing is loaded until `restart`, `refresh`
 *   or `more` is called.
 * - `size`: the number of rows to request for a page.
 * - `grouped`: rows are groups of records, so that a page may have fewer rows than `size` without being the last.
 */
export function useList<T>(
  load: (page: number, size: number) => Promise<ListAnswer<T>>,
  { renew = true, size = 10, grouped = false } = {},
) {
  /** The number of loaded pages. */
  let pages = 0;
  /** The number of restarts. Answers to requests that were sent before the latest restart are ignored. */
  let restarts = 0;
  /** The number of refreshes. Only the answers to the latest refresh are used. */
  let refreshes = 0;
  /** Whether the server sends pages of any requested size; undefined until `more` has loaded a page. */
  let allowsAnySize: boolean | undefined;
  let latestAnswer: T[] = [];
  const list = shallowReactive({
    rows: [] as T[],
    state: 'loading' as LoadState,
    /** The next page is being loaded. */
    busy: false,
    /** There are no more pages. */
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
    /** Like `restart`, but shows the `known` rows until the new ones come. */
    restartFrom(known: T[] = []) {
      empty();
      if (known.length) Object.assign(list, { rows: known, state: 'ready' });
      return refresh();
    },
  });

  function empty() {
    Object.assign(list, { rows: [], state: 'loading', busy: false, ended: false });
    pages = 0;
    latestAnswer = [];
    restarts++;
  }

  function show(loaded: Loaded<T>) {
    latestAnswer = loaded.latestAnswer;
    Object.assign(list, { rows: withoutDuplicates(loaded.rows), ended: loaded.ended, state: 'ready' });
    reportOutcome(true);
  }

  function fail(error: unknown) {
    Object.assign(list, failure(error));
    reportOutcome(false);
  }

  /** Loads the next page. */
  async function more() {
    if (list.busy || list.ended) return;
    const [restartsBefore, page] = [restarts, pages + 1];
    list.busy = true;
    try {
      const found = await load(page, size);
      // A refresh may have loaded this page meanwhile.
      if (restartsBefore !== restarts || page <= pages) return;
      pages = page;
      allowsAnySize ??= usesRequestedSize(found);
      show(appendPage({ rows: list.rows, latestAnswer, ended: false }, found, page, grouped));
    } catch (error) {
      if (restartsBefore === restarts) fail(error);
    } finally {
      if (restartsBefore === restarts) list.busy = false;
    }
  }

  /**
   * Reloads all loaded pages, or loads the first one:
   *
   * 1. Requests these pages at the same time, in as few requests as the server allows.
   * 2. Ignores the answers if the list was restarted or refreshed again meanwhile. If the page has changed rows, starts
   *    over.
   * 3. Joins the answers. If the server only sends pages of its own size, starts over, with one request for each page.
   * 4. Shows the rows, and after them those that `more` has loaded meanwhile.
   */
  async function refresh() {
    const [restartsBefore, refreshNumber] = [restarts, ++refreshes];
    const isOutdated = () => restartsBefore !== restarts || refreshNumber !== refreshes;
    const [pagesToLoad, rowsBefore] = [Math.max(pages, 1), list.rows];
    if (list.state === 'failed' && !rowsBefore.length) list.state = 'loading';
    // A `load` without the parameter `size` can't request larger pages.
    const canLoadSeveralPages = load.length > 1 && allowsAnySize;
    const maxPagesPerRequest = canLoadSeveralPages ? Math.floor(MAX_ROWS / size) : 1;
    const requests = Math.ceil(pagesToLoad / maxPagesPerRequest);
    // All requests have the same size, as the server counts pages of that size.
    const pagesPerRequest = Math.ceil(pagesToLoad / requests);
    const requestedRows = pagesPerRequest * size;
    try {
      const answers = await Promise.all(
        Array.from({ length: requests }, (_, index) => load(index + 1, requestedRows)),
      );
      if (isOutdated()) return;
      // The page has changed rows meanwhile: these answers are outdated.
      if (rowsBefore.some((row, index) => row !== list.rows[index])) return refresh();
      const loaded = joinAnswers(answers, requestedRows, rowsBefore.length);
      if (!loaded) {
        allowsAnySize = false;
        return refresh();
      }
      // Rows of pages that `more` has loaded meanwhile.
      const newerRows = list.rows.slice(rowsBefore.length);
      // `more` may have loaded further pages meanwhile. The answers may also hold more pages than were loaded before,
      // as all requests have the same size.
      pages = Math.max(pages, requests * pagesPerRequest);
      show(
        newerRows.length ? { rows: [...loaded.rows, ...newerRows], latestAnswer, ended: list.ended } : loaded,
      );
    } catch (error) {
      if (isOutdated()) return;
      // Keep the rows that are shown.
      if (rowsBefore.length) reportOutcome(false);
      else fail(error);
    }
  }

  /**
   * Joins the answers of a refresh. Returns undefined if the list goes on, but the server has sent fewer rows than
   * requested, or than were shown before: then it only sends pages of its own size.
   */
  function joinAnswers(answers: ListAnswer<T>[], requestedRows: number, minRows: number) {
    const hasLargePages = requestedRows > size;
    let loaded: Loaded<T> = { rows: [], latestAnswer: [], ended: false };
    for (const [index, found] of answers.entries()) {
      loaded = appendPage(loaded, found, index + 1, grouped);
      if (hasLargePages && !loaded.ended && loaded.latestAnswer.length < requestedRows) return undefined;
    }
    return hasLargePages && !loaded.ended && loaded.rows.length < minRows ? undefined : loaded;
  }

  // New rows can move buttons right before the user taps them.
  watch(() => list.rows, ignoreTapsOnMoved, { flush: 'sync' });
  const reportOutcome = retryTogether(() =>
    // Rows and a failure: only the next page is missing.
    list.rows.length && list.state === 'failed' ? more() : refresh(),
  );
  if (renew) onEachShow(empty, refresh);
  return list;
}

/**
 * Splits a list that comes in one answer into pages for `useList`, so that the first rows are drawn before the others.
 */
export function paginate<T>(load: () => Promise<T[]>) {
  let wholeList: Promise<T[]>;
  return async (page: number, size: number) => {
    if (page === 1) wholeList = load();
    const rows = await wholeList;
    return { list: rows.slice((page - 1) * size, page * size), lastPage: Math.ceil(rows.length / size) };
  };
}

/** Completes the answer of a server that sends only rows: a page with fewer than `pageSize` is the last one. */
export const inPagesOf = <T>(pageSize: number, { list }: { list: T[] }) => ({
  list,
  pagination: { pageSize },
});

/** Whether a list has rows or is still loading: its space is reserved, so that nothing below it jumps. */
export const mayHaveRows = ({ state, data }: { state: LoadState; data?: unknown[] }) =>
  state === 'loading' || Boolean(data?.length);

/** What identifies a row: its id, or its position in the list if it has no id. */
export const rowId = (row: unknown, index: number): string | number => Object(row).id || `at ${index}`;

/** The number of failed attempts to load data since the app's start, by which `<app-pull>` notices a failed reload. */
export let failures = 0;

/**
 * Repeats a failed request by `reload` once the network may be back (the event `retry`). Returns a function to call
 * with the outcome of each request: a success after a failure triggers the retry of all other failed requests.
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
    if (failed) failures++;
    if (recovered) trigger('retry');
  };
}

/** The fields of `useData` and `useList` that describe a failure to the page. */
const failure = (error: unknown) => ({
  state: 'failed' as const,
  reason: refusalText(error),
  isRefused: isRefusal(error),
  forGood: error instanceof Refused && error.forGood,
});

const currentUserId = () => Object(getStorageSync('userInfo')).id as number | undefined;

/** The number of logouts since the app's start: data that were loaded before the last one belonged to another user. */
let logoutCount = 0;
listen('loggedOut', () => logoutCount++);

/**
 * Calls `load` each time that the page comes to the front. If the user has logged out since the last time, it calls
 * `forget` first, and passes true to `load`.
 */
function onEachShow(forget: () => void, load: (isForgotten: boolean) => unknown) {
  let countAtLastShow = logoutCount;
  onPageShow(() => {
    const hasLoggedOut = countAtLastShow !== logoutCount;
    countAtLastShow = logoutCount;
    if (hasLoggedOut) forget();
    return load(hasLoggedOut);
  });
}

/**
 * Whether the data under the storage key `stored` are younger than `age` milliseconds, and belong to the current user.
 * Their time and user are under a key of their own.
 */
function isFresh(stored: string, age: number) {
  const { at, by } = Object(getStorageSync(`${stored}Stamp`)) as { at?: number; by?: number };
  return by === currentUserId() && Math.abs(Date.now() - (at ?? 0)) < age;
}

/** Stores the data that the user `by` has loaded, unless another user has logged in meanwhile. */
function store(data: unknown, { stored = '', age = 0 }, by?: number) {
  if (by !== currentUserId()) return;
  if (stored) setStorageSync(stored, data);
  if (age) setStorageSync(`${stored}Stamp`, { at: Date.now(), by });
}

/**
 * Whether the server sends pages of the requested size: servers that tell the `lastPage` do, the mall always uses its
 * own size.
 */
const usesRequestedSize = (found: ListAnswer<unknown>) => 'lastPage' in found;

/** The most rows that servers send in one answer. */
const MAX_ROWS = 1000;

/** The part of a list that is loaded. */
interface Loaded<T> {
  rows: T[];
  /** The rows of the server's latest answer: one page, or several if `refresh` has requested them together. */
  latestAnswer: T[];
  /** There are no more pages. */
  ended: boolean;
}

/**
 * Whether an answer has new rows. If not, the list has ended: beyond the end, some servers repeat their last page. Rows
 * without an id always look new: so the answer is also compared with the previous one.
 */
function hasNewRows<T>(answer: T[], { rows, latestAnswer: previousAnswer }: Loaded<T>) {
  const known = new Set(rows.map(rowId));
  return (
    JSON.stringify(answer) !== JSON.stringify(previousAnswer) &&
    answer.some((row, index) => !known.has(rowId(row, rows.length + index)))
  );
}

/** Adds the answer for the next `page` to the rows that were loaded before. `grouped`: as in `useList`. */
function appendPage<T>(before: Loaded<T>, found: ListAnswer<T>, page: number, grouped: boolean): Loaded<T> {
  const latestAnswer = Array.isArray(found) ? found : found.list;
  const rows = [...before.rows, ...latestAnswer];
  if (Array.isArray(found)) return { rows, latestAnswer, ended: true };
  if (found.lastPage) return { rows, latestAnswer, ended: page >= found.lastPage };
  if (!hasNewRows(latestAnswer, before)) return { rows: before.rows, latestAnswer, ended: true };
  const { page_count, pageSize = 0 } = found.pagination ?? {};
  const isLast = page_count ? page >= page_count : !grouped && latestAnswer.length < pageSize;
  return { rows, latestAnswer, ended: isLast };
}

/** Drops rows that came twice: a row may move to the next page between two requests. */
const withoutDuplicates = <T>(rows: T[]) => [
  ...new Map(rows.map((row, index) => [rowId(row, index), row])).values(),
];
