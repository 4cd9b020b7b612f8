import { randomKey } from './idempotency';
import { isTab, parseRoute } from './routes';
import { lastUserId } from './storage';

/**
 * The browser's history, which the page stack follows. Each page has one entry, with its depth, its key, and the record
 * that it was opened with.
 *
 * - The lowest page has depth 0: going back from there leaves the app.
 * - Extra entries (`over`) keep "back" inside the app: while a sheet is open over the lowest page, and while the next
 *   page is loading.
 * - Browsers keep some 50 entries and drop the lowest; a step beyond them does nothing.
 */
export interface Entry {
  depth: number;
  key: string;
  record?: unknown;
  /** The user to whom the record belongs; without one, a visitor's, which the next login takes over. */
  by?: number;
  /** An extra entry over a page, without a page of its own. */
  over?: true;
}

/** The route and query in the browser's address; without a route, the app's first page. */
export function addressNow() {
  const parsed = parseRoute(location.hash);
  return parsed.route ? parsed : { ...parsed, route: 'pages/init/init' };
}

/** The latest known entry, and its address. */
let lastEntry: { entry: Entry; href: string } | undefined;
/** The state of the current entry; null after a link or a typed address. */
export function entry() {
  // Browsers clear the state if the same address is opened again.
  if (!history.state && lastEntry?.href === location.href) history.replaceState(lastEntry.entry, '');
  return history.state as Entry | null;
}
/**
 * The state of the current entry, which becomes the latest known one. After a link or a typed address it is created,
 * one level above the last page.
 */
export function ownEntry() {
  if (!entry()) {
    const depth = lastEntry && !isTab(addressNow()) ? lastEntry.entry.depth + 1 : 0;
    history.replaceState({ depth, key: randomKey() } satisfies Entry, '');
  }
  lastEntry = { entry: entry()!, href: location.href };
  return lastEntry.entry;
}
export const depthNow = () => ownEntry().depth;

export function putEntry(put: 'push' | 'replace', state: Entry, address?: string) {
  history[`${put}State`](state, '', address);
  if (put === 'push') hasReusableEntry = false;
  ownEntry();
}

/** The record of an entry, unless it belongs to another user. */
export const recordIn = ({ record, by }: Entry) => (!by || by === lastUserId() ? record : undefined);

export function addToRecord(more: object) {
  const now = ownEntry();
  // The history can't store reactive objects.
  const record = JSON.parse(JSON.stringify({ ...Object(recordIn(now)), ...more }));
  putEntry('replace', { ...now, record, by: lastUserId() });
}

/** The number of entries below the current one. Safari doesn't tell, and some browsers also count dropped entries. */
const entriesBelow = () =>
  (globalThis as { navigation?: { currentEntry?: { index: number } } }).navigation?.currentEntry?.index;

/** Whether the browser may have dropped the lowest entries. */
const mayHaveDroppedEntries = () => history.length >= 50;

/** Whether the next entry belongs to a page that has closed, so that another page can take it over. */
let hasReusableEntry = false;

let resolveTravel: ((isThere: true) => void) | undefined;
/** Moves the browser by `count` entries, at most back to the first, and waits for that. False if it didn't move. */
export async function travel(count: number) {
  count = Math.max(count, -(entriesBelow() ?? (history.length || Infinity) - 1));
  // `history.go(0)` would reload the app.
  if (!count) return false;
  const hasMoved = await new Promise<boolean>((resolve) => {
    resolveTravel = resolve;
    // With a web page in a frame, the event may never come: then assume after 150 ms that the browser has moved.
    const hasFrame = Boolean(document.querySelector('iframe'));
    // Without dropped entries the event surely comes, if late on a busy phone.
    const timeout = mayHaveDroppedEntries() ? 1000 : 5000;
    setTimeout(resolve, hasFrame ? 150 : timeout, hasFrame);
    history.go(count);
  });
  resolveTravel = undefined;
  hasReusableEntry = hasMoved && count < 0;
  ownEntry();
  return hasMoved;
}

/**
 * Adds an entry for a new page, in place of an extra one. Safari's "back" skips entries that were pushed more than 10
 * seconds after the last tap: then the entry of a page that has just closed is reused, such as the scanner's.
 */
export async function pushEntry(state: Entry, address?: string) {
  const before = ownEntry();
  if (hasReusableEntry && !before.over && globalThis.navigator?.userActivation?.isActive === false)
    await travel(1);
  const isOnReusableEntry = entry() !== before;
  putEntry(before.over || isOnReusableEntry ? 'replace' : 'push', state, address);
}

/** Moves the browser by `count` pages; 0 only leaves an extra entry over the current page. */
export async function step(count: number) {
  const depth = depthNow() + count;
  // A web page in a frame may have added entries of its own: then it takes several moves.
  for (let tries = 0; (depthNow() !== depth || entry()?.over) && tries < 20; tries++)
    // At the right depth, but on an extra entry: one step back.
    if (!(await travel(depth - depthNow() || -1))) return;
}

/**
 * Corrects the depth after a reload: a reload during a move can leave the state of another entry. A depth that is too
 * large would let "back" leave the app. If the browser may have dropped entries, the stored depth counts.
 */
function correctEntry() {
  const now = entry();
  if (!now) return;
  const below = entriesBelow() ?? (now.depth && Infinity);
  const over = (now.over && now.depth < below) || undefined;
  const depth = mayHaveDroppedEntries() ? now.depth : Math.min(now.depth, below);
  history.replaceState({ ...now, depth, over } satisfies Entry, '');
}

/** Reports navigation by the browser's own means: back and forward, links and typed addresses (`isTyped`). */
export function followHistory(onTravel: (isTyped: boolean) => void) {
  correctEntry();
  addEventListener('popstate', () => {
    if (resolveTravel) {
      resolveTravel(true);
      resolveTravel = undefined;
      return;
    }
    const from = lastEntry?.entry;
    // "Back" while the next page is loading leaves the visible page, not just the extra entry.
    if (from?.over && from.depth && from.key === history.state?.key) return history.go(-1);
    hasReusableEntry = false;
    onTravel(!history.state);
  });
}
