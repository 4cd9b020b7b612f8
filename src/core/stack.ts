import { nextTick, reactive, shallowReactive } from 'vue';
import {
  addressNow,
  depthNow,
  currentEntry,
  ensureEntry,
  followHistory,
  moveByEntries,
  moveByPages,
  pushEntry,
  putEntry,
  type Entry,
} from './history';
import { providePageKey, randomKey, markPageLeft } from './idempotency';
import type { Page } from './ownPage';
import { memoryRecords, keepRecord, recordFor, writeRecord } from './records';
import { HOME, isTab, toAddress } from './routes';
import { cancelEarlierNavigation, cancelNavigation, opening, ScreenUnavailable, loadScreen } from './screens';
import { lastUserId } from './storage';
import { filterTap, ignoreEarlyTaps } from './taps';

/**
 * The page stack. Every page on it stays mounted and keeps its scroll position; only the top one is visible. Screens
 * don't use this file, but `pages.ts`.
 *
 * - The stack follows the browser's history: `showCurrentEntry` makes it match the current history entry.
 * - All changes of the stack ("moves") run one after the other (`queueMove`). Before each, the stack catches up with
 *   the browser's own back and forward. A move must not queue another one and wait for it: neither would ever end.
 * - A page may be told to close while another covers it: then it closes as soon as it comes to the front (`endPage`).
 * - Sheets and dialogs are overlays of their page. "Back" closes them before the page (`addOverlay`).
 * - Besides the entries of the pages, the history has at times an extra entry, marked as `over`, which follows that of
 *   the page in front. `updateExtraEntry` tells when, and why.
 */
export const stack = reactive({
  /** All mounted pages, in the order in which they were mounted: their `depth` is their position in the stack. */
  pages: shallowReactive([]) as Page[],
  /** The page in front. It is set shortly before the page is visible. */
  top: null as Page | null,
  /** The number of screens that are being loaded. */
  opening,
});

// `idempotency.ts` notes which page has sent a form, but can't import this file.
providePageKey(() => stack.top?.key);

/** Swallows the error of a screen that can't be loaded: the user has been told, and the page in front stays. */
export const ignoreMissingScreen = (error: unknown) => {
  if (!(error instanceof ScreenUnavailable)) throw error;
  return undefined;
};

/** Writes the record of the page in front, before a move or when the user leaves the app. */
const writeTopRecord = () => stack.top && writeRecord(stack.top);

/** Settles once all queued moves have ended. */
let moves: Promise<unknown> = Promise.resolve();
/** Runs a change of the stack after all earlier ones, and resolves with its result. */
export function queueMove<T>(move: () => Promise<T>) {
  const done = moves
    .then(followBrowser)
    .catch(ignoreMissingScreen)
    .then(writeTopRecord)
    .then(move)
    .catch(ignoreMissingScreen);
  moves = done.catch(() => {});
  return done;
}

/** Adds a page to the stack, which mounts it, still hidden. */
export function addPage(initial: Pick<Page, 'key' | 'depth' | 'route' | 'query' | 'record' | 'screen'>) {
  const page = shallowReactive<Page>({
    ...initial,
    version: 0,
    shown: false,
    overlays: [],
    hooks: { show: new Set(), hide: new Set(), refresh: new Set() },
  });
  stack.pages.push(page);
  return page;
}

/** Loads the screen for the current history entry; undefined if the user navigates on before it is loaded. */
async function loadCurrentScreen(route: string, depth: number, isTyped: boolean) {
  const { signal } = browserNavigation;
  try {
    return await loadScreen(route, signal);
  } catch (error) {
    // Return to the entry of the page that is still in front. A link or a typed address has added one entry after it;
    // back and forward may have led over several pages.
    if (stack.top && !signal.aborted) await moveByEntries(isTyped ? -1 : stack.top.depth - depth);
    throw error;
  }
}

/**
 * Shows the page of the current history entry, and closes the pages above it. `isTyped`: a link or a typed address has
 * led to the entry.
 *
 * 1. Finds the entry's page, or loads its screen and mounts it.
 * 2. If that page was told to close while another covered it, closes it, and shows the page below instead.
 * 3. Passes on the results of the pages above, and hides or removes these pages.
 * 4. Makes the page visible.
 */
export async function showCurrentEntry(isTyped = false): Promise<unknown> {
  const entry = ensureEntry();
  const { depth } = entry;
  const { route, query } = addressNow();
  const key = isTab({ route, query }) ? route : entry.key;
  // A kept page is found by its route: it has a new history entry, and so a new key, each time that it is opened.
  const mounted = stack.pages.find((one) => one.key === key || (one.kept && one.route === route));
  const screen = mounted?.screen ?? (await loadCurrentScreen(route, depth, isTyped));
  // The user has navigated on: the next move shows that page.
  if (!screen) return undefined;
  // From here on, a new page must show without another `await`: otherwise phones don't open the keyboard for a field
  // with autofocus.
  const page = mounted ?? addPage({ key, depth, route, query, screen, ...recordFor(key, entry) });
  // A page that was told to close (`endPage`) closes now that it is in front. But a kept page may have been opened
  // again since, at another depth: then it stays open.
  const closeCount = page.depth === depth && page.closing;
  Object.assign(page, { depth, closing: 0 });
  if (closeCount) return closePages(page, closeCount);
  const formerTop = stack.top;
  // A page at the same depth is one that this page replaces. Hidden tabs and kept pages have the depth Infinity, and
  // stay.
  const above = stack.pages.filter((one) => one !== page && one.depth >= depth && one.depth < Infinity);
  stack.top = page;
  for (const one of above) deliverResult(one, page);
  // Let the page handle the result before it comes to the front and refreshes.
  if (mounted && above.length) await new Promise((goOn) => setTimeout(goOn));
  for (const one of above) hideOrRemove(one, mounted);
  if (formerTop && formerTop !== page) {
    formerTop.shown = false;
    // For a moment, buttons ignore taps: these were meant for the former page.
    void ignoreEarlyTaps();
  }
  // Opening the same address again refreshes the page.
  if (isTyped && formerTop === page) await simulateVisit(page);
  // In one step, as screens react to a changed query only while their page is shown.
  Object.assign(page, { query, shown: true });
  writeRecord(page);
  await nextTick();
  return updateExtraEntry();
}

/** Refreshes a page as if the user had come back to it. */
export async function simulateVisit(page: Page) {
  page.shown = false;
  await nextTick();
  page.shown = true;
}

/**
 * Passes the result of a closing page to the page that waits for it. After a reload no promise (`answer`) waits any
 * more: then the page right below, which had opened this one, finds the result in its `lateResult`.
 */
function deliverResult(page: Page, below: Page) {
  const { route, query, answer, result: value, depth } = page;
  const isRightBelow = depth === below.depth + 1;
  if (value !== undefined && !answer && isRightBelow) below.lateResult = { route, query, value };
  answerCaller(page, value);
  page.result = undefined;
}

/** Passes a result to the page that has opened this one by `askPage`, which no longer waits then. */
export function answerCaller(page: Page, value: unknown) {
  page.answer?.(value);
  page.answer = undefined;
}

/**
 * Hides a tab or a kept page until the next visit, and removes any other page. `returnedTo` is the page to which the
 * user has gone back, if that one was still mounted.
 */
function hideOrRemove(page: Page, returnedTo?: Page) {
  const stays = isTab(page) || page.kept;
  page.shown = false;
  // `idempotency.ts` has to know whether the page closes: that decides whether the same form, sent again, means a new
  // record.
  markPageLeft(page.key, !stays);
  // A hidden page has no history entry any more, and so no place in the stack.
  if (stays) return void (page.depth = Infinity);
  Object.assign(page, { hasClosed: true, returnedTo });
  // The browser's "forward" may open the page again: keeps its record in memory, as some fields aren't in the history
  // yet. `{}`: no further fields.
  if (page.unwrittenRecord) keepRecord(page, {});
  stack.pages.splice(stack.pages.indexOf(page), 1);
}

/** Closes `count` pages: this one, which is in front, and those right below it. */
async function closePages(page: Page, count: number): Promise<unknown> {
  const { depth } = page;
  // A page that was opened by a link has none below it: go home.
  if (!depth) return putPage(`#/${HOME}`, {}, 0);
  const targetDepth = Math.max(0, depth - count);
  // The page below gets the result of the lowest closing page: so hand this page's result to the lowest.
  const lowest = stack.pages.find((one) => one.depth === targetDepth + 1);
  if (lowest && lowest !== page) {
    lowest.result = page.result ?? lowest.result;
    page.result = undefined;
  }
  await moveByPages(targetDepth - depth);
  const below = stack.pages.find((one) => one.depth === targetDepth);
  // The browser couldn't go back that far: it keeps only 50 entries, and has dropped that of the page below. The lowest
  // entry that is left then becomes that page's. If the page isn't mounted, as after a reload, go home.
  if (depthNow() > targetDepth) {
    if (!below) return putPage(`#/${HOME}`, {}, 0);
    putEntry('replace', { depth: targetDepth, key: below.key }, toAddress(below.route, below.query));
  }
  await showCurrentEntry().finally(() => {
    // The page below couldn't be loaded, or the user has navigated on: this page closes later.
    if (page === stack.top && page.depth === depth) page.closing = count;
  });
}

/**
 * Closes `count` pages from this one down: now if this page is in front, otherwise as soon as it comes to the front. A
 * tab that another page covers stays open. `value` is the result for the page below.
 */
export async function endPage(page: Page, count = 1, value?: unknown) {
  const { returnedTo } = page;
  // The user has gone back from this page to `returnedTo` before it was told to close. This has closed some of the
  // `count` pages already: close the others. If the user has come to a tab, they stay there.
  if (returnedTo && !isTab(returnedTo)) {
    const alreadyClosed = page.depth - returnedTo.depth;
    if (count > alreadyClosed) return endPage(returnedTo, count - alreadyClosed, value);
  }
  const isFront = page === stack.top;
  if (isTab(page) && !isFront) return;
  Object.assign(page, { closing: count, result: value ?? page.result });
  // This closes the page in front if its `closing` is set.
  if (isFront) await showCurrentEntry();
}

/** Data that a page is opened with, besides the plain values in its address. */
export interface Handover {
  /** A whole record. The history entry keeps it for a reload. */
  record?: unknown;
  /** Personal data: only kept in memory, and lost with a reload. */
  secret?: unknown;
}

/**
 * Opens a page at this depth: on top of the page in front, or in its place. Its screen must be loaded already. Returns
 * the new page's key.
 */
export async function putPage(address: string, { record, secret }: Handover, depth: number) {
  const key = randomKey();
  if (secret !== undefined) memoryRecords.set(key, { record: secret, isSecret: true });
  // As JSON, because the history can't store reactive objects. `by` is the user to whom the record belongs.
  const state: Entry = { depth, key, record: record && JSON.parse(JSON.stringify(record)), by: lastUserId() };
  if (depth > depthNow()) await pushEntry(state, address);
  else {
    // Leaves the extra entry, if there is one, so that the page's own entry is overwritten.
    await moveByPages(0);
    putEntry('replace', state, address);
  }
  await showCurrentEntry();
  return key;
}

/**
 * Aborted when the user navigates by the browser's own means: back, forward, a link or a typed address. The abort
 * cancels the loading of the screen to which the user had navigated before, and tells `followBrowser` that the stack
 * has to follow. The abort's `reason` is true for a link or a typed address.
 */
let browserNavigation = new AbortController();

/** Makes the stack match the browser if the user has navigated by the browser's own means. */
async function followBrowser(): Promise<void> {
  const { aborted, reason: isTyped } = browserNavigation.signal;
  if (!aborted) return;
  browserNavigation = new AbortController();
  const { top } = stack;
  const entry = ensureEntry();
  const closeOverlay = top?.overlays.at(-1);
  // From the lowest page, "back" only leads from the extra entry to the page's own, and the depth stays 0.
  const wentBack = top && (entry.depth < top.depth || (!top.depth && !entry.over));
  if (closeOverlay && !isTyped && wentBack) {
    // By "back" the user means the open sheet, not its page: close the sheet, and go forward to the page's entry.
    closeOverlay();
    await nextTick();
    await moveByPages(top.depth - entry.depth);
  } else if (entry.over && !top?.overlays.length) {
    // The user has come to an extra entry, as by "forward", but no sheet is open that needs it: leave the entry.
    await moveByPages(0);
  }
  await showCurrentEntry(isTyped);
  // The user may have navigated again meanwhile.
  return followBrowser();
}

/** Called once at the start: follows the browser's back and forward, and filters taps. */
export function listenToHistory() {
  addEventListener('click', filterTap, true);
  followHistory((isTyped) => {
    cancelNavigation();
    // After a link or a typed address, writes the new entry's state.
    ensureEntry();
    browserNavigation.abort(isTyped);
    // An empty move: before it, the stack follows the browser.
    void queueMove(async () => {});
  });
  // Chromium loses what is written on `pagehide` during a reload, and phones kill hidden apps without an event.
  for (const leaving of ['beforeunload', 'pagehide', 'visibilitychange'])
    addEventListener(leaving, writeTopRecord);
}

/**
 * Adds or removes the extra history entry (`over`) over the page in front. It is there while a sheet is open over the
 * lowest page, and while the next page is loading. On the lowest page, "back" then only leaves the extra entry, not the
 * app.
 */
async function updateExtraEntry() {
  const entry = currentEntry();
  const { top } = stack;
  // The user has navigated on: the next move shows that page.
  if (!top || entry?.depth !== top.depth) return;
  // While the next page is loading, the extra entry keeps a place in the history for it: Safari's "back" would skip an
  // entry that is added more than 10 seconds after the last tap.
  if (stack.opening || (!top.depth && top.overlays.length)) {
    if (!entry.over) await pushEntry({ ...entry, over: true });
    return;
  }
  // Leaves the extra entry, if there is one.
  await moveByPages(0);
  writeRecord(top);
}

/** Called when a page starts or stops loading: updates the extra history entry, after the queued moves. */
export const queueExtraEntryUpdate = () => void queueMove(updateExtraEntry);

/**
 * Registers a sheet or dialog over a page: "back" calls `close` instead of closing the page. Returns a function to call
 * once the sheet has closed. `isVisible` is false for a guard that shows nothing yet, such as that of a form which asks
 * before it is left.
 */
export function addOverlay({ overlays }: Page, close: () => void, isVisible = true) {
  if (isVisible) {
    // A page that an earlier tap is still loading must not open over the sheet.
    cancelEarlierNavigation();
    void ignoreEarlyTaps();
  }
  overlays.push(close);
  void queueMove(updateExtraEntry);
  return () => {
    if (!overlays.includes(close)) return;
    // False: a sheet has closed, nothing new has opened.
    if (isVisible) void ignoreEarlyTaps(false);
    overlays.splice(overlays.indexOf(close), 1);
    void queueMove(updateExtraEntry);
  };
}
