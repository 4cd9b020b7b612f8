import { shallowReactive, watch } from 'vue';
import { listen, trigger } from './events';
import { onPageShow } from './ownPage';
import { refusalText, Refused, saysNo } from './request';
import { getStorageSync, setStorageSync } from './storage';
import { restMoved } from './taps';

export type LoadState = 'loading' | 'ready' | 'failed';

/** Something that comes from a server. */
export interface Source<T> {
  state: LoadState;
  data: T | undefined;
  reload: () => unknown;
}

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

/** What a page tells of something that didn't come. */
const failure = (error: unknown) => ({
  state: 'failed' as const,
  reason: refusalText(error),
  saidNo: saysNo(error),
  forGood: error instanceof Refused && error.forGood,
});

/** Whom the servers answer. */
const caller = () => Object(getStorageSync('userInfo')).id as number | undefined;

/** Counts the people who have logged out. */
let gone = 0;
listen('loggedOut', () => gone++);

/** Each time that the page is seen. What it holds was somebody's: who has logged out since leaves it to nobody. */
function onSeen(forget: () => void, renew: (forgotten: boolean) => unknown) {
  let before = gone;
  onPageShow(() => {
    const isTheirs = before !== gone;
    before = gone;
    if (isTheirs) forget();
    return renew(isTheirs);
  });
}

/** Whether what is stored came less than `age` milliseconds ago, and for the same person. */
function isYoung(stored: string, age: number) {
  const { at, by } = Object(getStorageSync(`${stored}Stamp`)) as { at?: number; by?: number };
  return by === caller() && Math.abs(Date.now() - (at ?? 0)) < age;
}

function store(data: unknown, { stored = '', age = 0 }, by?: number) {
  if (by !== caller()) return;
  if (stored) setStorageSync(stored, data);
  if (age) setStorageSync(`${stored}Stamp`, { at: Date.now(), by });
}

/** Stores what a page will show that somebody is likely to open, and tells it. */
export async function fetchAhead<T>(load: () => Promise<T>, keep: { stored: string; age: number }) {
  const by = caller();
  if (isYoung(keep.stored, keep.age)) return getStorageSync(keep.stored) as T;
  const data = await load();
  store(data, keep, by);
  return data;
}

/**
 * What a page shows from a server. It is there at once when the page is come back to, and quietly renewed.
 * With a storage key in `stored` it is there at the app's next start, too; for `age` milliseconds it is not renewed
 * then, unless somebody else looks at it.
 */
export function useData<T>(load: () => Promise<T>, { renew = true, stored = '', age = 0 } = {}) {
  let asked = 0;
  const last: T | undefined = (stored && getStorageSync(stored)) || undefined;
  const source = shallowReactive({
    state: (last ? 'ready' : 'loading') as LoadState,
    data: last,
    /** Why it failed, in the server's words. */
    reason: '',
    /** They are a no, and those of one that is busy aren't. */
    saidNo: false,
    /** Loading again can't help. */
    forGood: false,
    async reload(): Promise<void> {
      const mine = ++asked;
      const by = caller();
      const before = source.data;
      if (source.state === 'failed') source.state = 'loading';
      try {
        const data = await load();
        if (mine !== asked) return;
        // What somebody has changed meanwhile isn't in this answer.
        if (source.data !== before) return source.reload();
        source.data = data;
        source.state = 'ready';
        store(data, { stored, age }, by);
        gotThrough(true);
      } catch (error) {
        if (mine !== asked) return;
        gotThrough(false);
        if (source.state === 'ready') return;
        Object.assign(source, failure(error));
      }
    },
  });
  watch(() => source.data, restMoved, { flush: 'sync' });
  const gotThrough = retryTogether(source.reload);
  onSeen(
    () => {
      asked++;
      Object.assign(source, { state: 'loading', data: undefined });
    },
    (forgotten) =>
      (renew ? source.data === undefined || !isYoung(stored, age) : forgotten) && source.reload(),
  );
  if (!renew) void source.reload();
  return source;
}

/**
 * Shows what a change has made of a list. An answer that got lost may have been a yes: then it is renewed as well, while
 * the person hears of that.
 */
export async function renewAfter(change: Promise<unknown>, { reload }: Pick<Source<unknown>, 'reload'>) {
  await change.catch((error: unknown) => {
    void reload();
    throw error;
  });
  await reload();
}

/** For whoever taps before something has come: it is on its way. */
export const arrival = (source: { state: LoadState }) =>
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

/** Whether a list has rows or may still get some: its place is kept free, and what stands below doesn't jump. */
export const hasRoom = ({ state, data }: { state: LoadState; data?: unknown[] }) =>
  state === 'loading' || Boolean(data?.length);

/**
 * An answer of a list: all of it, or one page. Which is the last, or how many rows a full one has, servers say in their own
 * ways, or not at all.
 */
export type Found<T> =
  T[] | { list: T[]; lastPage?: number; pagination?: { page_count?: number; pageSize?: number } };

/** Pages of so many rows from a server that tells no more of them: one with fewer is the last. */
export const fullAt = <T>(pageSize: number, { list }: { list: T[] }) => ({ list, pagination: { pageSize } });

/** Whoever says which page is the last hands out pages of the size that is asked for; those of the mall have its own. */
const isSized = (found: Found<unknown>) => 'lastPage' in found;

/** By which a row is known when it comes again; rows without an id by their place. */
export const rowId = (row: unknown, index: number): string | number => Object(row).id || `at ${index}`;

/** What a list has read: its rows, and the last page as it came. */
interface Read<T> {
  rows: T[];
  last: T[];
  ended: boolean;
}

/** Whether a page says anything that wasn't there: some servers repeat their last one, or know no pages. */
function bringsNews<T>(page: T[], { rows, last }: Read<T>) {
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
  if (!bringsNews(last, before)) return { rows: before.rows, last, ended: true };
  const { page_count, pageSize = 0 } = found.pagination ?? {};
  return { rows, last, ended: page_count ? page >= page_count : !grouped && last.length < pageSize };
}

/** A row that has moved to the next page while the list was read stands there once. */
const onlyOnce = <T>(rows: T[]) => [...new Map(rows.map((row, index) => [rowId(row, index), row])).values()];

/**
 * For a list that comes in one answer, however long: `useList` draws it a page at a time, what is in sight first.
 */
export function allAtOnce<T>(load: () => Promise<T[]>) {
  let all: Promise<T[]>;
  return async (page: number, size: number) => {
    if (page === 1) all = load();
    const rows = await all;
    return { list: rows.slice((page - 1) * size, page * size), lastPage: Math.ceil(rows.length / size) };
  };
}

/** As many rows as a server hands out at once. */
const MOST = 1000;

/**
 * A list that comes page by page, counted from 1. Each time the page comes to the front, all that is shown is
 * quietly renewed: with few questions where pages can have any size, else with all of them side by side. It can go on
 * to the next page meanwhile. Where rows are `grouped`, a page with few of them can be a full one.
 */
export function useList<T>(
  load: (page: number, size: number) => Promise<Found<T>>,
  { renew = true, size = 10, grouped = false } = {},
) {
  let pages = 0;
  /** Each restart begins a round; answers of earlier ones count no more. */
  let round = 0;
  let renewals = 0;
  let anySize: boolean | undefined;
  let last: T[] = [];
  const list = shallowReactive({
    rows: [] as T[],
    state: 'loading' as LoadState,
    /** The next page is on its way. */
    busy: false,
    ended: false,
    /** Why it failed, in the server's words. */
    reason: '',
    /** Loading again can't help. */
    forGood: false,
    more,
    refresh,
    /** Starts over with nothing shown: the rows to come are others. */
    restart() {
      empty();
      return refresh();
    },
    /** The same with what was shown of them before, until they come. */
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
    Object.assign(list, { rows: onlyOnce(read.rows), ended: read.ended, state: 'ready' });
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
      // A renewal may have brought it meanwhile.
      if (mine !== round || page <= pages) return;
      pages = page;
      anySize ??= isSized(found);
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
    const questions = Math.ceil(shown / (load.length > 1 && anySize ? Math.floor(MOST / size) : 1));
    /** So many pages come with one question: hardly more than there are. */
    const together = Math.ceil(shown / questions);
    try {
      const found = await Promise.all(
        Array.from({ length: questions }, (_, page) => load(page + 1, together * size)),
      );
      if (mine !== round || latest !== renewals) return;
      if (before.some((row, at) => row !== list.rows[at])) return refresh();
      let read: Read<T> = { rows: [], last: [], ended: false };
      for (const [at, one] of found.entries()) {
        read = readOn(read, one, at + 1, grouped);
        const isWhole = at < questions - 1 || read.rows.length >= before.length;
        if (together > 1 && !read.ended && !(isWhole && read.last.length >= together * size)) {
          // The server has a limit of its own, or always the same number.
          anySize = false;
          return refresh();
        }
      }
      const since = list.rows.slice(before.length);
      pages = Math.max(pages, questions * together);
      take(since.length ? { rows: [...read.rows, ...since], last, ended: list.ended } : read);
    } catch (error) {
      if (mine !== round || latest !== renewals) return;
      // What is shown already stays.
      if (before.length) gotThrough(false);
      else fail(error);
    }
  }

  watch(() => list.rows, restMoved, { flush: 'sync' });
  const gotThrough = retryTogether(() => (list.rows.length && list.state === 'failed' ? more() : refresh()));
  if (renew) onSeen(empty, refresh);
  return list;
}
