import { nextTick, reactive, shallowReactive } from 'vue';
import {
  addressNow,
  depthNow,
  entry,
  followHistory,
  ownEntry,
  pushEntry,
  putEntry,
  step,
  travel,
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
 * The page stack. Every page on it stays mounted and keeps its scroll position; only the top one is visible.
 *
 * - The stack follows the browser's history: `showCurrentEntry` makes it match the current history entry.
 * - All moves run one after the other (`queueMove`). Before each, the stack catches up with the browser's own back and
 *   forward. A move must not wait for another one, which would wait for it.
 * - A page may be told to close while another covers it: then it closes as soon as it comes to the front (`endPage`).
 * - Sheets and dialogs are overlays of their page. "Back" closes them before the page (`addOverlay`).
 */
export const stack = reactive({
  pages: shallowReactive([]) as Page[],
  /** The page in front. It is set before the page is visible: what the user does from then on belongs to it. */
  top: null as Page | null,
  opening,
});

providePageKey(() => stack.top?.key);

/** Aborted when the user navigates by the browser's own means; the reason is true for a link or a typed address. */
let historyMove = new AbortController();

async function followBrowser(): Promise<void> {
  const { aborted, reason: isTyped } = historyMove.signal;
  if (!aborted) return;
  historyMove = new AbortController();
  const { top } = stack;
  const now = ownEntry();
  const close = top?.overlays.at(-1);
  const wentBack = top && (now.depth < top.depth || !(top.depth || now.over));
  // "Back" closes an open sheet, and then returns to its page's entry; a typed address opens the new page.
  if (close && !isTyped && wentBack) {
    close();
    await nextTick();
    await step(top.depth - now.depth);
  } else if (now.over && !top?.overlays.length) await step(0);
  await showCurrentEntry(isTyped);
  // The user may have navigated again meanwhile.
  return followBrowser();
}

/** If a screen can't be loaded, the user has been told, and the page in front stays. */
export const ignoreMissingScreen = (error: unknown) => {
  if (!(error instanceof ScreenUnavailable)) throw error;
  return undefined;
};
let moves: Promise<unknown> = Promise.resolve();
/** Writes the record of the page in front, before a move or when the user leaves the app. */
const writeNow = () => stack.top && writeRecord(stack.top);
export function queueMove<T>(move: () => Promise<T>) {
  const done = moves
    .then(followBrowser)
    .catch(ignoreMissingScreen)
    .then(writeNow)
    .then(move)
    .catch(ignoreMissingScreen);
  moves = done.catch(() => {});
  return done;
}

export function listenToHistory() {
  addEventListener('click', filterTap, true);
  followHistory((isTyped) => {
    cancelNavigation();
    ownEntry();
    historyMove.abort(isTyped);
    void queueMove(async () => {});
  });
  // Chromium loses what is written on `pagehide` during a reload, and phones kill hidden apps without an event.
  for (const leaving of ['beforeunload', 'pagehide', 'visibilitychange']) addEventListener(leaving, writeNow);
}

export function addPage(known: Pick<Page, 'key' | 'depth' | 'route' | 'query' | 'record' | 'screen'>) {
  const page = shallowReactive<Page>({
    ...known,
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
  const { signal } = historyMove;
  try {
    return await loadScreen(route, signal);
  } catch (error) {
    // Go back to the entry of the page that is still in front.
    if (stack.top && !signal.aborted) await travel(isTyped ? -1 : stack.top.depth - depth);
    throw error;
  }
}

/** Shows the page of the current history entry, and closes the pages above it. */
export async function showCurrentEntry(isTyped = false): Promise<unknown> {
  const now = ownEntry();
  const { depth } = now;
  const { route, query } = addressNow();
  const key = isTab({ route, query }) ? route : now.key;
  const known = stack.pages.find((one) => one.key === key || (one.kept && one.route === route));
  const screen = known?.screen ?? (await loadCurrentScreen(route, depth, isTyped));
  // The user has navigated on: the next move shows that page.
  if (!screen) return undefined;
  // Phones open the keyboard for a field with autofocus only if the page shows without further awaits.
  const page = known ?? addPage({ key, depth, route, query, screen, ...recordFor(key, now) });
  // A kept page may have been told to close, and then opened again at another depth: that is ignored.
  const closing = page.depth === depth && page.closing;
  Object.assign(page, { depth, closing: 0 });
  if (closing) return closePages(page, closing);
  const before = stack.top;
  // Hidden tabs and kept pages have the depth Infinity.
  const above = stack.pages.filter((one) => one !== page && one.depth >= depth && one.depth < Infinity);
  stack.top = page;
  for (const one of above) deliverResult(one, page);
  // The page that has waited for the result handles it before it refreshes.
  if (known && above.length) await new Promise((goOn) => setTimeout(goOn));
  for (const one of above) hideOrRemove(one, known);
  if (before && before !== page) {
    before.shown = false;
    void ignoreEarlyTaps();
  }
  // Opening the same address again refreshes the page.
  if (isTyped && before === page) await simulateVisit(page);
  // Screens react to a changed query only while they are shown.
  Object.assign(page, { query, shown: true });
  writeRecord(page);
  await nextTick();
  return updateOverlayEntry();
}

/** Refreshes a page as if the user had come back to it. */
export async function simulateVisit(page: Page) {
  page.shown = false;
  await nextTick();
  page.shown = true;
}

/**
 * Passes the result of a closing page to the page that has asked for it. After a reload no promise waits: the page
 * below finds it in `lateResult`.
 */
function deliverResult(page: Page, below: Page) {
  const { route, query, answer, result: value, depth } = page;
  if (value !== undefined && !answer && depth === below.depth + 1) below.lateResult = { route, query, value };
  answerCaller(page, value);
  page.result = undefined;
}

/** Resolves the promise of the page that has opened this one, also before this one closes. */
export function answerCaller(page: Page, value: unknown) {
  page.answer?.(value);
  page.answer = undefined;
}

/** Hides a tab or a kept page until the next visit, and removes any other page. */
function hideOrRemove(page: Page, returnedTo?: Page) {
  const stays = isTab(page) || page.kept;
  page.shown = false;
  markPageLeft(page.key, !stays);
  // It has no history entry any more.
  if (stays) return void (page.depth = Infinity);
  Object.assign(page, { hasClosed: true, returnedTo });
  // The browser's "forward" may open it again: keep the latest changes.
  if (page.unwrittenRecord) keepRecord(page, {});
  stack.pages.splice(stack.pages.indexOf(page), 1);
}

/** Closes `count` pages: this one, which is in front, and those right below it. */
async function closePages(page: Page, count: number): Promise<unknown> {
  const { depth } = page;
  // A page that was opened by a link has none below it: go home.
  if (!depth) return putPage(`#/${HOME}`, {}, 0);
  const target = Math.max(0, depth - count);
  const lowest = stack.pages.find((one) => one.depth === target + 1);
  // The lowest of the closing pages passes the result on.
  if (lowest && lowest !== page) [lowest.result, page.result] = [page.result ?? lowest.result, undefined];
  await step(target - depth);
  const below = stack.pages.find((one) => one.depth === target);
  // Browsers keep 50 entries: the lower pages may have none left, and after a reload the stack doesn't know them.
  if (depthNow() > target) {
    if (!below) return putPage(`#/${HOME}`, {}, 0);
    putEntry('replace', { depth: target, key: below.key }, toAddress(below.route, below.query));
  }
  await showCurrentEntry().finally(() => {
    // The page below couldn't be loaded, or the user has navigated on: this page closes later.
    if (page === stack.top && page.depth === depth) page.closing = count;
  });
}

/** Closes `count` pages from this one down: now if it is in front, else as soon as it is. A covered tab stays. */
export async function endPage(page: Page, count = 1, value?: unknown) {
  const { returnedTo } = page;
  // The user went back before this page was told to close: close those of the `count` pages that are still open.
  const stillToClose = returnedTo && !isTab(returnedTo) ? count - page.depth + returnedTo.depth : 0;
  if (stillToClose > 0) return endPage(returnedTo!, stillToClose, value);
  const isFront = page === stack.top;
  if (isTab(page) && !isFront) return;
  Object.assign(page, { closing: count, result: value ?? page.result });
  if (isFront) await showCurrentEntry();
}

/** Data that a page is opened with, besides the plain values in its address. */
export interface Handover {
  /** A whole record. The history entry keeps it for a reload. */
  record?: unknown;
  /** Personal data: only kept in memory, and lost with a reload. */
  secret?: unknown;
}

/** Opens a page at this depth: on top of the page in front, or in its place. */
export async function putPage(address: string, { record, secret }: Handover, depth: number) {
  const key = randomKey();
  if (secret !== undefined) memoryRecords.set(key, { record: secret, isSecret: true });
  const state: Entry = { depth, key, record: record && JSON.parse(JSON.stringify(record)), by: lastUserId() };
  if (depth > depthNow()) await pushEntry(state, address);
  else {
    await step(0);
    putEntry('replace', state, address);
  }
  await showCurrentEntry();
  return key;
}

/**
 * Adds or removes the extra history entry (`over`) that "back" consumes instead of leaving the page: while a sheet is
 * open over the lowest page, and while the next page is loading.
 */
async function updateOverlayEntry() {
  const now = entry();
  const { top } = stack;
  if (!top || now?.depth !== top.depth) return;
  // For a loading page the entry is pushed at the tap: Safari's "back" skips entries that were pushed long after the
  // last tap.
  if (stack.opening || (!top.depth && top.overlays.length)) {
    if (!now.over) await pushEntry({ ...now, over: true });
    return;
  }
  await step(0);
  writeRecord(top);
}

/** Updates the extra entry after the moves in the queue: called when a page starts or stops loading. */
export const updateWaitingEntry = () => void queueMove(updateOverlayEntry);

/**
 * Registers a sheet or dialog over a page: "back" calls `close` before it closes the page. Answers a function that
 * removes it again. `isSeen` is false for invisible guards, such as a form's question before it is left.
 */
export function addOverlay({ overlays }: Page, close: () => void, isSeen = true) {
  if (isSeen) {
    cancelEarlierNavigation();
    void ignoreEarlyTaps();
  }
  overlays.push(close);
  void queueMove(updateOverlayEntry);
  return () => {
    if (!overlays.includes(close)) return;
    if (isSeen) void ignoreEarlyTaps(false);
    overlays.splice(overlays.indexOf(close), 1);
    void queueMove(updateOverlayEntry);
  };
}
