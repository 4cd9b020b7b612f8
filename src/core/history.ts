import { randomKey } from './idempotency';
import { isTab, parseRoute } from './routes';
import { lastUserId } from './storage';

/**
 * The browser's history, which the page stack follows. Each page has one entry.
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
 * The current entry, noted as the latest. After a link or a typed address its state is written first, for a page on top
 * of the last one, or for a tab at the bottom.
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

/** Adds an entry behind the current one (`push`), or overwrites the current one. */
export function putEntry(put: 'push' | 'replace', state: Entry, address?: string) {
  history[`${put}State`](state, '', address);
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

/** Whether the entry after the current one belongs to a page that has closed, so that another page can take it over. */
let hasReusableEntry = false;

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
    // `followHistory` resolves this when the browser reports the move by the event `popstate`. If a web page in a frame
    // has added entries, the event may never come: then assume after 150 ms that the browser has moved.
    const hasFrame = Boolean(document.querySelector('iframe'));
    // Without the event, the browser hasn't moved: there is no such entry. That is only likely if the lowest were
    // dropped; otherwise the event is just late, as on a busy phone.
    const timeout = mayHaveDroppedEntries() ? 1000 : 5000;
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
 * Safari's "back" skips entries that were added more than 10 seconds after the last tap. If the last tap is too old,
 * this overwrites the entry of a page that has just closed, such as the scanner's.
 */
export async function pushEntry(state: Entry, address?: string) {
  const before = ensureEntry();
  const isTapTooOld = globalThis.navigator?.userActivation?.isActive === false;
  // Go forward to the entry of the closed page, to overwrite that one.
  if (hasReusableEntry && !before.over && isTapTooOld) await moveByEntries(1);
  const isOnReusableEntry = currentEntry() !== before;
  putEntry(before.over || isOnReusableEntry ? 'replace' : 'push', state, address);
}

/**
 * Moves the browser by `count` pages, negative for back. With 0 it only leaves an extra entry over the current page.
 */
export async function moveByPages(count: number) {
  const depth = depthNow() + count;
  // A web page in a frame may have added entries of its own: then it takes several moves.
  for (let tries = 0; (depthNow() !== depth || currentEntry()?.over) && tries < 20; tries++)
    // At the right depth, but on an extra entry: one step back.
    if (!(await moveByEntries(depth - depthNow() || -1))) return;
}

/**
 * Corrects the current entry after a reload: if the app was reloaded during a move, the entry can have the state of
 * another one. With a depth that is too large, "back" would leave the app.
 */
function correctEntry() {
  const now = currentEntry();
  if (!now) return;
  // Safari doesn't tell the number of entries below. Then the stored state is kept, but for an extra entry over the
  // lowest page (depth 0): that one counts as the page's own.
  const below = entriesBelow() ?? (now.depth && Infinity);
  // An extra entry has at least its page's own entry below it, besides those of the `depth` lower pages.
  const over = (now.over && now.depth < below) || undefined;
  // After dropped entries, the number of those below is too small to compare with.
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
    // "Back" has only left the extra entry over a page while the next one was loading: the user means the visible page.
    // On the lowest page (depth 0) the extra entry is all that "back" may leave.
    if (from?.over && from.depth && from.key === history.state?.key) return history.go(-1);
    hasReusableEntry = false;
    // Only links and typed addresses lead to entries without a state.
    onTravel(!history.state);
  });
}
