import { randomKey } from './idempotency';
import { isTab, parseRoute } from './routes';
import { lastUserId } from './storage';

/**
 * The browser's history, which the page stack follows. Each page has one entry. For example, a user has opened a list
 * from the home tab, then some goods, and the next page is loading:
 *
 *     home     list     goods    extra entry
 *     depth 0  depth 1  depth 2  depth 2, over
 *
 * - The lowest page has depth 0: going back from there leaves the app.
 * - Extra entries (`over`) keep "back" inside the app: while a sheet is open over the lowest page, and while the next
 *   page is loading.
 * - Browsers keep some 50 entries and drop the lowest; a move beyond them does nothing.
 */

/** The state that the browser stores with an entry of its history. */
export interface Entry {
  /** The page's position in the page stack. */
  depth: number;
  /** The page's key. */
  key: string;
  /** The record that the page was opened with, and has added to. */
  record?: unknown;
  /** The id of the user to whom the record belongs. Missing for a visitor's record, which the next login takes over. */
  by?: number;
  /** An extra entry over the page's own; it has the page's depth and key. */
  over?: true;
}

/** The route and query in the browser's address; without a route, the app's first page. */
export function addressNow() {
  const parsed = parseRoute(location.hash);
  return parsed.route ? parsed : { ...parsed, route: 'pages/init/init' };
}

/** The latest entry that the app has seen, and its address. */
let lastEntry: { entry: Entry; href: string } | undefined;

/** The current entry; null after a link or a typed address, as the app hasn't written its state yet. */
export function currentEntry() {
  // Browsers clear the state if the same address is opened again.
  if (!history.state && lastEntry?.href === location.href) history.replaceState(lastEntry.entry, '');
  return history.state as Entry | null;
}

/**
 * Returns the current entry, and notes it as the latest. After a link or a typed address the entry has no state yet.
 * Then this writes one: a tab gets depth 0, any other page lies on top of the last one.
 */
export function ensureEntry() {
  if (!currentEntry()) {
    const depth = lastEntry && !isTab(addressNow()) ? lastEntry.entry.depth + 1 : 0;
    history.replaceState({ depth, key: randomKey() } satisfies Entry, '');
  }
  lastEntry = { entry: currentEntry()!, href: location.href };
  return lastEntry.entry;
}

/** The depth of the current entry, to which the browser may have moved before its page is shown. */
export const depthNow = () => ensureEntry().depth;

/** Whether the entry after the current one belongs to a page that has closed: `pushEntry` may overwrite that entry. */
let hasReusableEntry = false;

/** Adds an entry after the current one (`push`), or overwrites the current one. */
export function putEntry(put: 'push' | 'replace', state: Entry, address?: string) {
  history[`${put}State`](state, '', address);
  // The browser drops all later entries when one is added.
  if (put === 'push') hasReusableEntry = false;
  ensureEntry();
}

/** The record of an entry, unless it belongs to another user. */
export const recordOf = ({ record, by }: Entry) => (!by || by === lastUserId() ? record : undefined);

/** Adds fields to the record of the current entry. */
export function addToRecord(more: object) {
  const now = ensureEntry();
  // The history can't store reactive objects.
  const record = JSON.parse(JSON.stringify({ ...Object(recordOf(now)), ...more }));
  putEntry('replace', { ...now, record, by: lastUserId() });
}

/**
 * The number of entries below the current one; undefined in Safari, which doesn't tell. Some browsers also count
 * dropped entries.
 */
const entriesBelow = () =>
  (globalThis as { navigation?: { currentEntry?: { index: number } } }).navigation?.currentEntry?.index;

/** Whether the browser may have dropped the lowest entries. */
const mayHaveDroppedEntries = () => history.length >= 50;

/** Ends the wait in `moveByEntries`. Set only during a move by the app itself. */
let resolveMove: ((hasMoved: true) => void) | undefined;
/**
 * Moves the browser by `count` entries, negative for back, but not beyond the first. Waits for the move, and returns
 * whether the browser has moved.
 */
export async function moveByEntries(count: number) {
  // The simulated history of the tests has no length.
  const maxBack = entriesBelow() ?? (history.length || Infinity) - 1;
  count = Math.max(count, -maxBack);
  // `history.go(0)` would reload the app.
  if (!count) return false;
  const hasMoved = await new Promise<boolean>((resolve) => {
    resolveMove = resolve;
    // The browser reports the move by the event `popstate`, and `followHistory` then resolves this with true. If no
    // event comes, there is no such entry: the move has failed. 1 s is enough to tell if the browser may have dropped
    // entries. Otherwise the event is probably just late, as on a busy phone: wait for 5 s.
    const timeout = mayHaveDroppedEntries() ? 1000 : 5000;
    // A web page in a frame may have added entries of its own. Then the browser may move without an event: after 150 ms
    // the move counts as done.
    const hasFrame = Boolean(document.querySelector('iframe'));
    // The last argument is the result, `hasMoved`.
    setTimeout(resolve, hasFrame ? 150 : timeout, hasFrame);
    history.go(count);
  });
  resolveMove = undefined;
  // After a move back, the next entry is that of the page that was left.
  hasReusableEntry = hasMoved && count < 0;
  ensureEntry();
  return hasMoved;
}

/**
 * Adds an entry after the current page's. An extra entry over that page is overwritten.
 *
 * Safari's "back" skips entries that were added more than 10 seconds after the last tap. If the last tap is older, and
 * a page has just closed, such as the scanner, this overwrites that page's entry instead of adding one.
 */
export async function pushEntry(state: Entry, address?: string) {
  const before = ensureEntry();
  const isTapTooOld = globalThis.navigator?.userActivation?.isActive === false;
  // Go forward to the entry of the closed page, to overwrite that one.
  if (hasReusableEntry && !before.over && isTapTooOld) await moveByEntries(1);
  // A different state: the move forward has succeeded.
  const isOnReusableEntry = currentEntry() !== before;
  putEntry(before.over || isOnReusableEntry ? 'replace' : 'push', state, address);
}

/**
 * Moves the browser by `count` pages, negative for back. With 0 it only leaves an extra entry over the current page.
 */
export async function moveByPages(count: number) {
  const targetDepth = depthNow() + count;
  const hasArrived = () => depthNow() === targetDepth && !currentEntry()?.over;
  // A web page in a frame may have added entries of its own: then it takes several moves.
  for (let tries = 0; !hasArrived() && tries < 20; tries++)
    // -1: at the right depth, but on an extra entry, which lies over the page's own.
    if (!(await moveByEntries(targetDepth - depthNow() || -1))) return;
}

/**
 * Corrects the current entry after a reload: if the app was reloaded during a move, the entry can have the state of
 * another one. With a depth that is too large, "back" would leave the app.
 */
function correctEntry() {
  const now = currentEntry();
  if (!now) return;
  // Safari doesn't tell the number of entries below. On the lowest page (depth 0) the number then counts as 0, which
  // drops `over`: to leave an extra entry, the app goes back, which could lead out of the app. On other pages nothing
  // is corrected (Infinity).
  const below = entriesBelow() ?? (now.depth === 0 ? 0 : Infinity);
  // Below an extra entry lie the entries of `depth` lower pages, and that of its own page. With fewer entries below,
  // this can't be an extra entry.
  const over = (now.over && now.depth < below) || undefined;
  // The depth can't exceed the number of entries below, unless the browser has dropped some of them.
  const depth = mayHaveDroppedEntries() ? now.depth : Math.min(now.depth, below);
  history.replaceState({ ...now, depth, over } satisfies Entry, '');
}

/**
 * Calls `onTravel` when the user navigates by the browser's own means: back and forward, or links and typed addresses
 * (`isTyped`).
 */
export function followHistory(onTravel: (isTyped: boolean) => void) {
  correctEntry();
  addEventListener('popstate', () => {
    // The app itself has moved the browser.
    if (resolveMove) {
      resolveMove(true);
      resolveMove = undefined;
      return;
    }
    const from = lastEntry?.entry;
    // The user has gone back while the next page was loading. That has only left the extra entry, but they want to
    // leave the page that they see: go back once more. Not on the lowest page (depth 0), where that would leave the
    // app.
    if (from?.over && from.depth && from.key === history.state?.key) return history.go(-1);
    hasReusableEntry = false;
    // Only links and typed addresses lead to entries without a state.
    onTravel(!history.state);
  });
}
