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
import { askForPage, newKey, pageLeft } from './once';
import type { Page } from './ownPage';
import { inMemory, keepRecord, keptFor, writeRecord } from './records';
import { HOME, isTab, toAddress } from './routes';
import { endEarlierWish, endWish, opening, ScreenMissing, screenOf } from './screens';
import { lastPerson } from './storage';
import { heedTap, settle } from './taps';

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

askForPage(() => stack.top?.key);

/** Aborted once the person has gone through the history by themselves, with whether they have typed an address. */
let stillHere = new AbortController();

async function follow(): Promise<void> {
  const { aborted, reason: isTyped } = stillHere.signal;
  if (!aborted) return;
  stillHere = new AbortController();
  const { top } = stack;
  const now = ownEntry();
  const close = top?.popups.at(-1);
  // A typed address leads on.
  if (close && !isTyped && (now.depth < top!.depth || !(top!.depth || now.over))) {
    close();
    await nextTick();
    await step(top!.depth - now.depth);
  } else if (now.over && !top?.popups.length) await step(0);
  await show(isTyped);
  // They may have gone on before that page was there.
  return follow();
}

/** Where a screen can't be fetched, that has been reported, and the person stays where they are. */
export const stay = (error: unknown) => {
  if (!(error instanceof ScreenMissing)) throw error;
  return undefined;
};
let moves: Promise<unknown> = Promise.resolve();
/** What the page in front keeps is written before anything moves, or the app is left. */
const writeNow = () => stack.top && writeRecord(stack.top);
export function inTurn<T>(move: () => Promise<T>) {
  const done = moves.then(follow).catch(stay).then(writeNow).then(move).catch(stay);
  moves = done.catch(() => {});
  return done;
}

export function followPerson() {
  addEventListener('click', heedTap, true);
  followHistory((isTyped) => {
    endWish();
    ownEntry();
    stillHere.abort(isTyped);
    void inTurn(async () => {});
  });
  // Chromium keeps nothing of a reload's last moment, and phones end what is hidden without a word.
  for (const leaving of ['beforeunload', 'pagehide', 'visibilitychange']) addEventListener(leaving, writeNow);
}

export function addPage(known: Pick<Page, 'key' | 'depth' | 'route' | 'query' | 'record' | 'screen'>) {
  const page = shallowReactive<Page>({
    ...known,
    version: 0,
    shown: false,
    popups: [],
    hooks: { show: new Set(), hide: new Set(), refresh: new Set() },
  });
  stack.pages.push(page);
  return page;
}

/** The screen of the page on which the browser stands, unless the person goes elsewhere before it is there. */
async function screenHere(route: string, depth: number, isTyped: boolean) {
  const { signal } = stillHere;
  try {
    return await screenOf(route, signal);
  } catch (error) {
    // The address is that of the page in front again.
    if (stack.top && !signal.aborted) await travel(isTyped ? -1 : stack.top.depth - depth);
    throw error;
  }
}

/** Makes the stack match the entry on which the browser stands, however it got there. */
export async function show(isTyped = false): Promise<unknown> {
  const now = ownEntry();
  const { depth } = now;
  const { route, query } = addressNow();
  const key = isTab({ route, query }) ? route : now.key;
  const known = stack.pages.find((one) => one.key === key || (one.kept && one.route === route));
  const screen = known?.screen ?? (await screenHere(route, depth, isTyped));
  // They have gone elsewhere meanwhile, which is next.
  if (!screen) return undefined;
  // Some fields take the keyboard as they come: from here on nothing is waited for until it shows.
  const page = known ?? addPage({ key, depth, route, query, screen, ...keptFor(key, now) });
  // One that is kept may have been opened anew since it has ended.
  const ends = page.depth === depth && page.ends;
  Object.assign(page, { depth, ends: 0 });
  if (ends) return goDown(page, ends);
  const before = stack.top;
  const above = stack.pages.filter((one) => one !== page && one.depth >= depth && one.depth < Infinity);
  stack.top = page;
  for (const one of above) tellOf(one, page);
  // Whoever has asked goes on before their page renews.
  if (known && above.length) await new Promise((goOn) => setTimeout(goOn));
  for (const one of above) putAway(one, known);
  if (before && before !== page) {
    before.shown = false;
    void settle();
  }
  // Whoever opens its address again wants to see how it stands now.
  if (isTyped && before === page) await renew(page);
  // A page heeds a new address only while it shows.
  Object.assign(page, { query, shown: true });
  writeRecord(page);
  await nextTick();
  return guard();
}

/** The page is seen anew, as if its person had come back to it. */
export async function renew(page: Page) {
  page.shown = false;
  await nextTick();
  page.shown = true;
}

/** Whoever waits for what a page brings hears it as that closes. After a reload nobody waits: it is kept for the page below. */
function tellOf(page: Page, below: Page) {
  const { route, query, answer, brings: value, depth } = page;
  if (value !== undefined && !answer && depth === below.depth + 1) below.late = { route, query, value };
  answerFrom(page, value);
  page.brings = undefined;
}

/** Answers whoever has asked with a page, which still stays a while. */
export function answerFrom(page: Page, value: unknown) {
  page.answer?.(value);
  page.answer = undefined;
}

/** A tab waits for the next visit; any other page is gone. */
function putAway(page: Page, leftFor?: Page) {
  const stays = isTab(page) || page.kept;
  page.shown = false;
  pageLeft(page.key, !stays);
  // It stands nowhere, and there is no way back to it.
  if (stays) return void (page.depth = Infinity);
  Object.assign(page, { hasClosed: true, leftFor });
  // Whoever goes forward to it finds what was changed last, too.
  if (page.unwritten) keepRecord(page, {});
  stack.pages.splice(stack.pages.indexOf(page), 1);
}

/** Closes a page that has come to its end, and those right below it where there are more to close. */
async function goDown(page: Page, count: number): Promise<unknown> {
  const { depth } = page;
  // Opened by a link there is nothing below, and home is where a person expects to land.
  if (!depth) return enter(`#/${HOME}`, {}, 0);
  const target = Math.max(0, depth - count);
  const lowest = stack.pages.find((one) => one.depth === target + 1);
  if (lowest && lowest !== page) [lowest.brings, page.brings] = [page.brings ?? lowest.brings, undefined];
  await step(target - depth);
  const below = stack.pages.find((one) => one.depth === target);
  // Of very many pages the browser has forgotten the way to the lowest, and after a reload nobody knows them.
  if (depthNow() > target) {
    if (!below) return enter(`#/${HOME}`, {}, 0);
    putEntry('replace', { depth: target, key: below.key }, toAddress(below.route, below.query));
  }
  await show().finally(() => {
    // The one below can't be fetched, or its person has gone elsewhere before it was there.
    if (page === stack.top && page.depth === depth) page.ends = count;
  });
}

/** A page has come to its end, and so many in all; a tab that is covered waits for the next visit. */
export async function end(page: Page, count = 1, value?: unknown) {
  const { leftFor } = page;
  // Its person has left it before its answer came, and perhaps not all that ends with it.
  const more = leftFor && !isTab(leftFor) ? count - page.depth + leftFor.depth : 0;
  if (more > 0) return end(leftFor!, more, value);
  const isFront = page === stack.top;
  if (isTab(page) && !isFront) return;
  Object.assign(page, { ends: count, brings: value ?? page.brings });
  if (isFront) await show();
}

/** What rides along with a page besides its plain values. */
export interface Luggage {
  /** A whole record; kept in the history entry, so that a reload has it too. */
  record?: unknown;
  /** Personal data: stays in memory, and is gone after a reload. */
  secret?: unknown;
}

/** Puts a page onto the one in front, or in its place, by its depth. */
export async function enter(address: string, { record, secret }: Luggage, depth: number) {
  const key = newKey();
  if (secret !== undefined) inMemory.set(key, { record: secret, isSecret: true });
  const state: Entry = { depth, key, record: record && JSON.parse(JSON.stringify(record)), by: lastPerson() };
  if (depth > depthNow()) await pushEntry(state, address);
  else {
    await step(0);
    putEntry('replace', state, address);
  }
  await show();
  return key;
}

/** Over the lowest page, an entry of its own is there to go back from. */
async function guard() {
  const now = entry();
  const { top } = stack;
  if (!top || now?.depth !== top.depth) return;
  // A page that is on its way has one over each: iPhones pass over an entry that comes only with the page.
  if (stack.opening || (!top.depth && top.popups.length)) {
    if (!now.over) await pushEntry({ ...now, over: true });
    return;
  }
  await step(0);
  writeRecord(top);
}

/** A page is on its way, or no longer is: puts that entry there, or takes it away. */
export const cover = () => void inTurn(guard);

/** Lies over a page until the answer is called: the back key closes it first. It may be nothing that anybody sees. */
export function layOver({ popups }: Page, close: () => void, isSeen = true) {
  if (isSeen) {
    endEarlierWish();
    void settle();
  }
  popups.push(close);
  void inTurn(guard);
  return () => {
    if (!popups.includes(close)) return;
    if (isSeen) void settle(false);
    popups.splice(popups.indexOf(close), 1);
    void inTurn(guard);
  };
}
