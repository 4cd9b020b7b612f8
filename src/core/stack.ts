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
 * Which page lies on which. Every page of the stack stays mounted and scrolls by itself; only the top one shows.
 *
 * - The stack follows the browser's history: `show` makes it match the entry on which the browser stands.
 * - All moves wait in one line, `inTurn`. Each begins by following its person, who may have gone through the history by
 *   themselves. Inside a move, never wait for another one: that one waits for this.
 * - A page that has come to its end closes once it is in front, which may be now (`end`).
 * - What lies open over a page closes before the page does (`layOver`).
 */
export const stack = reactive({
  pages: shallowReactive([]) as Page[],
  /** The page in front, also while it is on its way back there: what somebody does now belongs to it. */
  top: null as Page | null,
  opening,
});

providePageKey(() => stack.top?.key);

/** Aborted once the person has gone through the history by themselves, with whether they have typed an address. */
let historyMove = new AbortController();

async function followBrowser(): Promise<void> {
  const { aborted, reason: isTyped } = historyMove.signal;
  if (!aborted) return;
  historyMove = new AbortController();
  const { top } = stack;
  const now = ownEntry();
  const close = top?.overlays.at(-1);
  // A typed address leads on.
  if (close && !isTyped && (now.depth < top!.depth || !(top!.depth || now.over))) {
    close();
    await nextTick();
    await step(top!.depth - now.depth);
  } else if (now.over && !top?.overlays.length) await step(0);
  await showCurrentEntry(isTyped);
  // They may have gone on before that page was there.
  return followBrowser();
}

/** Where a screen can't be fetched, that has been reported, and the person stays where they are. */
export const ignoreMissingScreen = (error: unknown) => {
  if (!(error instanceof ScreenUnavailable)) throw error;
  return undefined;
};
let moves: Promise<unknown> = Promise.resolve();
/** What the page in front keeps is written before anything moves, or the app is left. */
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
  // Chromium keeps nothing of a reload's last moment, and phones end what is hidden without a word.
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

/** The screen of the page on which the browser stands, unless the person goes elsewhere before it is there. */
async function loadCurrentScreen(route: string, depth: number, isTyped: boolean) {
  const { signal } = historyMove;
  try {
    return await loadScreen(route, signal);
  } catch (error) {
    // The address is that of the page in front again.
    if (stack.top && !signal.aborted) await travel(isTyped ? -1 : stack.top.depth - depth);
    throw error;
  }
}

/** Makes the stack match the entry on which the browser stands, however it got there. */
export async function showCurrentEntry(isTyped = false): Promise<unknown> {
  const now = ownEntry();
  const { depth } = now;
  const { route, query } = addressNow();
  const key = isTab({ route, query }) ? route : now.key;
  const known = stack.pages.find((one) => one.key === key || (one.kept && one.route === route));
  const screen = known?.screen ?? (await loadCurrentScreen(route, depth, isTyped));
  // They have gone elsewhere meanwhile, which is next.
  if (!screen) return undefined;
  // Some fields take the keyboard as they come: from here on nothing is waited for until it shows.
  const page = known ?? addPage({ key, depth, route, query, screen, ...recordFor(key, now) });
  // One that is kept may have been opened anew since it has ended.
  const ends = page.depth === depth && page.closing;
  Object.assign(page, { depth, closing: 0 });
  if (ends) return closePages(page, ends);
  const before = stack.top;
  const above = stack.pages.filter((one) => one !== page && one.depth >= depth && one.depth < Infinity);
  stack.top = page;
  for (const one of above) deliverResult(one, page);
  // Whoever has asked goes on before their page renews.
  if (known && above.length) await new Promise((goOn) => setTimeout(goOn));
  for (const one of above) hideOrRemove(one, known);
  if (before && before !== page) {
    before.shown = false;
    void ignoreEarlyTaps();
  }
  // Whoever opens its address again wants to see how it stands now.
  if (isTyped && before === page) await simulateVisit(page);
  // A page heeds a new address only while it shows.
  Object.assign(page, { query, shown: true });
  writeRecord(page);
  await nextTick();
  return updateOverlayEntry();
}

/** The page is seen anew, as if its person had come back to it. */
export async function simulateVisit(page: Page) {
  page.shown = false;
  await nextTick();
  page.shown = true;
}

/** Whoever waits for what a page brings hears it as that closes. After a reload nobody waits: it is kept for the page below. */
function deliverResult(page: Page, below: Page) {
  const { route, query, answer, result: value, depth } = page;
  if (value !== undefined && !answer && depth === below.depth + 1) below.lateResult = { route, query, value };
  answerCaller(page, value);
  page.result = undefined;
}

/** Answers whoever has asked with a page, which still stays a while. */
export function answerCaller(page: Page, value: unknown) {
  page.answer?.(value);
  page.answer = undefined;
}

/** A tab waits for the next visit; any other page is gone. */
function hideOrRemove(page: Page, returnedTo?: Page) {
  const stays = isTab(page) || page.kept;
  page.shown = false;
  markPageLeft(page.key, !stays);
  // It stands nowhere, and there is no way back to it.
  if (stays) return void (page.depth = Infinity);
  Object.assign(page, { hasClosed: true, returnedTo });
  // Whoever goes forward to it finds what was changed last, too.
  if (page.unwrittenRecord) keepRecord(page, {});
  stack.pages.splice(stack.pages.indexOf(page), 1);
}

/** Closes a page that has come to its end, and those right below it where there are more to close. */
async function closePages(page: Page, count: number): Promise<unknown> {
  const { depth } = page;
  // Opened by a link there is nothing below, and home is where a person expects to land.
  if (!depth) return putPage(`#/${HOME}`, {}, 0);
  const target = Math.max(0, depth - count);
  const lowest = stack.pages.find((one) => one.depth === target + 1);
  if (lowest && lowest !== page) [lowest.result, page.result] = [page.result ?? lowest.result, undefined];
  await step(target - depth);
  const below = stack.pages.find((one) => one.depth === target);
  // Of very many pages the browser has forgotten the way to the lowest, and after a reload nobody knows them.
  if (depthNow() > target) {
    if (!below) return putPage(`#/${HOME}`, {}, 0);
    putEntry('replace', { depth: target, key: below.key }, toAddress(below.route, below.query));
  }
  await showCurrentEntry().finally(() => {
    // The one below can't be fetched, or its person has gone elsewhere before it was there.
    if (page === stack.top && page.depth === depth) page.closing = count;
  });
}

/** A page has come to its end, and so many in all; a tab that is covered waits for the next visit. */
export async function endPage(page: Page, count = 1, value?: unknown) {
  const { returnedTo: returnedTo } = page;
  // Its person has left it before its answer came, and perhaps not all that ends with it.
  const more = returnedTo && !isTab(returnedTo) ? count - page.depth + returnedTo.depth : 0;
  if (more > 0) return endPage(returnedTo!, more, value);
  const isFront = page === stack.top;
  if (isTab(page) && !isFront) return;
  Object.assign(page, { closing: count, result: value ?? page.result });
  if (isFront) await showCurrentEntry();
}

/** What rides along with a page besides its plain values. */
export interface Handover {
  /** A whole record; kept in the history entry, so that a reload has it too. */
  record?: unknown;
  /** Personal data: stays in memory, and is gone after a reload. */
  secret?: unknown;
}

/** Puts a page onto the one in front, or in its place, by its depth. */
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

/** Over the lowest page, an entry of its own is there to go back from. */
async function updateOverlayEntry() {
  const now = entry();
  const { top } = stack;
  if (!top || now?.depth !== top.depth) return;
  // A page that is on its way has one over each: iPhones pass over an entry that comes only with the page.
  if (stack.opening || (!top.depth && top.overlays.length)) {
    if (!now.over) await pushEntry({ ...now, over: true });
    return;
  }
  await step(0);
  writeRecord(top);
}

/** A page is on its way, or no longer is: puts that entry there, or takes it away. */
export const updateWaitingEntry = () => void queueMove(updateOverlayEntry);

/** Lies over a page until the answer is called: the back key closes it first. It may be nothing that anybody sees. */
export function addOverlay({ overlays: popups }: Page, close: () => void, isSeen = true) {
  if (isSeen) {
    cancelEarlierNavigation();
    void ignoreEarlyTaps();
  }
  popups.push(close);
  void queueMove(updateOverlayEntry);
  return () => {
    if (!popups.includes(close)) return;
    if (isSeen) void ignoreEarlyTaps(false);
    popups.splice(popups.indexOf(close), 1);
    void queueMove(updateOverlayEntry);
  };
}
