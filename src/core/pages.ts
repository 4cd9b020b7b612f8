import { effectScope, nextTick, reactive, shallowReactive, watch } from 'vue';
import type { Component } from 'vue';
import {
  addressNow,
  addToRecord,
  depthNow,
  entry,
  followHistory,
  ownEntry,
  putEntry,
  recordIn,
  step,
  travel,
  type Entry,
} from './history';
import { askForPage, newKey, pageLeft } from './once';
import type { Page } from './ownPage';
import { HOME, isTab, parseRoute, toAddress, type Values } from './routes';
import { haveScreens, isAtHand, opening, ScreenMissing, screenOf } from './screens';
import { lastPerson } from './storage';

/**
 * The page stack. Every page of it stays mounted and scrolls by itself; only the top one shows. `sync` makes it match
 * the entry of the history that the browser stands on, however it got there.
 */

export const stack = reactive({
  pages: shallowReactive([]) as Page[],
  top: null as Page | null,
  opening,
});

export const secrets = new Map<string, unknown>();
const answers = new Map<string, (answer: unknown) => void>();

askForPage(() => stack.top?.key);

// One move at a time: the browser answers a step through its history later.
let moves: Promise<unknown> = Promise.resolve();
export function inTurn<T>(move: () => Promise<T>): Promise<T | undefined> {
  const done = moves.then(move).catch((error: unknown) => {
    // A screen that can't be fetched has been reported; the person stays where they are.
    if (!(error instanceof ScreenMissing)) throw error;
    return undefined;
  });
  moves = done.catch(() => {});
  return done;
}
/** Nobody is on their way to another page any more. */
async function haveArrived() {
  let last;
  do await (last = moves);
  while (last !== moves);
}

/**
 * Below the lowest page the back key leaves the app. While something lies open over that page, an entry of its
 * own is there to go back from.
 */
async function guard() {
  const now = entry();
  const { top } = stack;
  // The person may be on their way to another page.
  if (!now || now.depth > 0 || top?.depth !== 0) return;
  if (!top.popups.length) {
    await step(0);
    return writeKept(top);
  }
  if (now.over) return;
  putEntry('push', { ...now, over: true });
}

let settled: ReturnType<typeof setTimeout>;
/** Many people tap twice, and the second tap isn't meant for what the first one has brought up. */
function settle() {
  const { classList } = document.documentElement;
  classList.add('settling');
  clearTimeout(settled);
  settled = setTimeout(() => classList.remove('settling'), 300);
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

let tellElsewhere = () => {};
/** Settles once the person goes elsewhere: they wait for the pages that are on their way no more. */
let wentElsewhere: Promise<void>;
function stopWaiting() {
  tellElsewhere();
  wentElsewhere = new Promise((resolve) => (tellElsewhere = resolve));
}
stopWaiting();

async function sync(isTyped = false) {
  const { route, query } = addressNow();
  const now = ownEntry();
  const { depth } = now;
  const key = isTab({ route, query }) ? route : now.key;
  let page =
    stack.pages.find((one) => one.key === key) ?? stack.pages.find((one) => one.kept && one.route === route);
  if (!page) {
    const isHere = () => entry()?.key === now.key;
    let screen: Component | void;
    do {
      screen = await screenOf(route, wentElsewhere).catch(async (error) => {
        // The address is that of the page in front again.
        if (stack.top && isHere()) await travel(isTyped ? -1 : stack.top.depth - depth);
        throw error;
      });
      // They have gone elsewhere meanwhile, which is next.
      if (!isHere()) return;
    } while (!screen);
    page = addPage({ key, depth, route, query, record: secrets.get(key) ?? recordIn(now), screen });
    // Whoever goes back from here means this page.
    if (closedAt < Infinity) closedAt = 0;
  }
  // One that is kept may have been opened anew since it ended.
  const ends = page.depth === depth && page.ends;
  Object.assign(page, { query, depth, ends: 0 });
  if (ends) return goDown(depth, ends);
  for (const one of [...stack.pages]) if (one !== page && one.depth >= depth) putAway(one);
  if (stack.top && stack.top !== page) {
    stack.top.shown = false;
    settle();
  }
  if (isTyped && stack.top === page) {
    // Whoever opens its address again wants to see how it stands now.
    page.shown = false;
    await nextTick();
  }
  stack.top = page;
  page.shown = true;
  writeKept(page);
  await nextTick();
  await guard();
}

/** Opened by a link there is nothing below, and home is where a person expects to land. */
async function goDown(depth: number, count: number) {
  if (!depth) return void (await enter(`#/${HOME}`, {}, 'replace', 0));
  const target = Math.max(0, depth - count);
  await step(target - depth);
  const below = stack.pages.find((page) => page.depth === target);
  // Of very many pages the browser has forgotten the way to the lowest.
  if (below && depthNow() > target)
    putEntry('replace', { depth: target, key: below.key }, toAddress(below.route, below.query));
  await sync();
}

/** A tab waits for the next visit; any other page is gone. */
function putAway(page: Page) {
  const stays = isTab(page) || page.kept;
  page.shown = false;
  pageLeft(page.key, !stays);
  if (stays) {
    // It stands nowhere, and there is no way back to it.
    page.depth = Infinity;
    return;
  }
  stack.pages.splice(stack.pages.indexOf(page), 1);
  secrets.delete(page.key);
  keptBelow.delete(page.key);
  answer(page.key, page.brings);
}

function answer(key: string, value: unknown) {
  answers.get(key)?.(value);
  answers.delete(key);
}

/** What rides along with a page besides its plain values. */
export interface Luggage {
  /** A whole record; kept in the history entry, so that a reload has it too. */
  record?: unknown;
  /** Personal data: stays in memory, and is gone after a reload. */
  secret?: unknown;
}

/** Where somebody is led, and what comes along. */
export type Place = [route: string, values?: Values, luggage?: Luggage];

async function enter(address: string, { record, secret }: Luggage, put: 'push' | 'replace', depth: number) {
  const key = newKey();
  if (secret !== undefined) secrets.set(key, secret);
  const state: Entry = { depth, key, record: record && JSON.parse(JSON.stringify(record)), by: lastPerson() };
  // The entry for what lies open over the lowest page has no use under another one.
  if (put === 'push' && entry()?.over) put = 'replace';
  else await step(0);
  putEntry(put, state, address);
  await sync();
  return key;
}

/** Waiting for a page lies over the lowest one, too: whoever goes back from that stays in the app. */
async function awaitScreen(route: string, elsewhere: Promise<void>) {
  const { top } = stack;
  if (top?.depth !== 0 || isAtHand(route)) return screenOf(route, elsewhere);
  let screen;
  top.popups.push(stopWaiting);
  try {
    await guard();
    return (screen = await screenOf(route, elsewhere));
  } finally {
    top.popups.splice(top.popups.indexOf(stopWaiting), 1);
    if (!screen) await guard();
  }
}

/**
 * Moves once the screen is there. Who has gone elsewhere before doesn't want that page any more; what `stays` wanted
 * comes to where they are.
 */
async function moveTo<T>(address: string, move: () => Promise<T>, stays = false): Promise<T | undefined> {
  // Of two pages that are tapped one after the other, the second one is wanted.
  if (!stays) stopWaiting();
  const elsewhere = wentElsewhere;
  let isUnwanted = false;
  const moved = await inTurn(async () => {
    isUnwanted = !(await awaitScreen(parseRoute(address).route, elsewhere));
    return isUnwanted ? undefined : move();
  });
  return isUnwanted && stays ? moveTo(address, move, stays) : moved;
}

const onTheWay = new Map<string, Promise<string | undefined>>();

async function openOnTop(stays: boolean, ...[route, values, luggage = {}]: Place) {
  const address = toAddress(route, values);
  if (isTab(parseRoute(address))) return relaunch(route, values);
  const before = onTheWay.get(address);
  // Whoever has tapped it may go elsewhere before it is there.
  if (before && (!stays || (await before))) return;
  const coming = moveTo(address, () => enter(address, luggage, 'push', depthNow() + 1), stays);
  onTheWay.set(address, coming);
  try {
    return await coming;
  } finally {
    onTheWay.delete(address);
  }
}

/**
 * Opens a page on top. A second tap while it is on its way opens nothing, and whoever goes elsewhere before it is there
 * doesn't want it any more.
 */
export const openPage = (...place: Place) => openOnTop(false, ...place);

/** Opens what a person has to see wherever they have gone meanwhile, such as how a payment has ended. */
export const bringPage = (...place: Place) => openOnTop(true, ...place);

/** Opens a page and waits for what it goes back with; undefined when it just closes. */
export async function askPage<T>(...place: Place) {
  const theme = stack.top?.theme;
  const key = await openPage(...place);
  if (!key) return undefined;
  // It belongs to what asks.
  stack.top!.theme ??= theme;
  return new Promise<T | undefined>((resolve) => answers.set(key, resolve as (value: unknown) => void));
}

/** The pages on which a person's actions still run; `useAction` keeps them. */
export const acting: Page[] = [];

/** A page that has come to its end below others closes once it is in front, with so many in all. */
function endBelow(page: Page, count: number) {
  if (!isTab(page) && page.depth < depthNow()) page.ends = count;
}

/**
 * Opens a page in place of one that has come to its end, and of those right below it where `count` says so. Whoever has
 * gone on from there finds it on top, and skips what has ended on their way back; a tab takes nobody away from there.
 */
export async function replacePage(
  page: Page,
  route: string,
  values?: Values,
  luggage: Luggage = {},
  count = 1,
) {
  const address = toAddress(route, values);
  const wanted = parseRoute(address);
  if (isTab(wanted)) {
    if (acting.includes(page)) await haveArrived();
    return isStillHere(page) ? relaunch(route, values) : endBelow(page, count);
  }
  const replace = async () => {
    const now = depthNow();
    if (page !== stack.top) {
      endBelow(page, count);
      return enter(address, luggage, 'push', now + 1);
    }
    const depth = Math.max(0, now - count + 1);
    // There is no way back from a page to itself: one that is kept stands in one place.
    const below = stack.pages.find(
      (one) =>
        one.route === wanted.route &&
        (one.kept
          ? one.depth < depth
          : one.depth === depth - 1 && toAddress(one.route, one.query) === address),
    );
    // It may have ended there before.
    if (below) below.ends = 0;
    await step((below?.depth ?? depth) - now);
    return enter(address, luggage, 'replace', depthNow());
  };
  // What an action ends with also comes to whoever has left before it was there.
  return moveTo(address, replace, acting.includes(page));
}

/** Closes every page and opens this one; a tab comes back as it was left. */
export function relaunch(route: string, values?: Values) {
  const address = toAddress(route, values);
  // Nothing closes before the screen is there: without it the person stays where they are.
  return moveTo(address, async () => {
    await step(-depthNow());
    return enter(address, {}, 'replace', 0);
  });
}

let goingBack: Promise<void> | undefined;
/** The page that is on its way back to the front: who has asked with another one goes on before it is there. */
let returning: Page | undefined;

/** The page that whatever opens now belongs to. */
export const pageInFront = () => returning ?? stack.top;

/**
 * Whether somebody is still where they have tapped. Who has gone on meanwhile does something else: nothing may open in
 * front of them for it.
 */
export const isStillHere = (page: Page) => page === pageInFront();

/** Another page lies over it, and the way back leads there. */
export const isCovered = (page: Page) => page !== pageInFront() && stack.pages.includes(page);

/** Runs once another page comes to the front, unless the answer calls it off. */
export function onceLeft(run: () => void) {
  const page = pageInFront();
  // It outlives the widget that has asked.
  const scope = effectScope(true);
  const stop = () => scope.stop();
  const follow = (top: Page | null) => {
    if (top === page) return;
    stop();
    run();
  };
  scope.run(() => watch(() => stack.top, follow, { flush: 'sync' }));
  return stop;
}

/** Closes pages from the top; whoever asked the lowest of them gets the answer. A second tap closes no more. */
export function back(count = 1, value?: unknown) {
  stopWaiting();
  goingBack ??= inTurn(async () => {
    const depth = depthNow();
    const target = Math.max(0, depth - count);
    const asked = stack.pages.find((page) => page.depth === target + 1 && !isTab(page));
    value ??= asked?.brings;
    const isLate = asked && value !== undefined && !answers.has(asked.key);
    returning = stack.pages.find((page) => page.depth === target);
    if (asked) answer(asked.key, value);
    await goDown(depth, count);
    if (isLate) stack.top!.late = { route: asked.route, query: asked.query, value };
  }).finally(() => (goingBack = returning = undefined));
  return goingBack;
}

/** Answers whoever has asked with a page, which still stays a while. */
export const answerFrom = ({ key }: Page, value: unknown) => answer(key, value);

/** Closes a page that is at its end; whoever has gone on meanwhile stays where they are, and won't find it below. */
export async function closePage(page: Page, count = 1, value?: unknown) {
  // They may be on their way back from it, or on to another one; and what it has asked with still closes.
  await haveArrived();
  if (page === stack.top) {
    closedAt = Infinity;
    closed = { page, to: Math.max(0, page.depth - count) };
    return back(count, value).finally(() => (closedAt = Date.now()));
  }
  endBelow(page, count);
  page.brings = value ?? page.brings;
}

/** When a page has closed by itself last. */
let closedAt = 0;
let closed: { page: Page; to: number } | undefined;
/** Whoever goes back in the moment in which a page closes by itself means that page. */
const justClosed = () => Date.now() - closedAt < 50;

/**
 * Adds to what a page finds again after a reload, or when it has been left and is come back to. What is `open` is no
 * personal data, and outlives a reload also where the rest doesn't.
 */
export function keepRecord(page: Page, more: object, open = !secrets.has(page.key)) {
  const record = { ...Object(page.record), ...more };
  page.record = record;
  if (secrets.has(page.key) || !stack.pages.includes(page)) secrets.set(page.key, record);
  if (!open) return;
  if (page === stack.top) addToRecord(more);
  // The entry that stands for what lies open goes with that.
  if (page !== stack.top || entry()?.over) keptBelow.set(page.key, { ...keptBelow.get(page.key), ...more });
}

/**
 * What pages keep while something lies over them, as when another one answers: it is written once they are back in
 * front.
 */
const keptBelow = new Map<string, object>();
function writeKept({ key }: Page) {
  const kept = keptBelow.get(key);
  if (kept) addToRecord(kept);
  keptBelow.delete(key);
}

/** Mounts the current page anew, which forgets what was typed. */
export const remountPage = () => void stack.top!.version++;

/** Loads the whole app afresh, once no step through the history is left that would call it off. */
export const reloadApp = () => inTurn(async () => location.reload());

/** Lies over a page until the answer is called: the back key closes it first. It may be nothing that anybody sees. */
export function layOver({ popups }: Page, close: () => void, isSeen = true) {
  if (isSeen) settle();
  popups.push(close);
  void inTurn(guard);
  return () => {
    if (!popups.includes(close)) return;
    if (isSeen) settle();
    popups.splice(popups.indexOf(close), 1);
    void inTurn(guard);
  };
}

/** The phone's back key: it closes what lies open, then leads back. False when only leaving the app is left. */
export function goBack() {
  const { top } = stack;
  const close = top?.popups.at(-1);
  stopWaiting();
  if (close) close();
  else if (!top || isTab(top)) return false;
  else if (!justClosed()) void back();
  return true;
}

function onTravel(isTyped: boolean) {
  stopWaiting();
  ownEntry();
  const isMeantBefore = !isTyped && justClosed();
  void inTurn(async () => {
    const top = stack.top;
    const close = top?.popups.at(-1);
    const now = ownEntry();
    if (isMeantBefore) {
      // After a reload the page below it may still be on its way.
      const depth = top === closed!.page ? closed!.to : top!.depth;
      if (now.depth < depth) {
        await step(depth - now.depth);
        return sync();
      }
    }
    // A typed address leads on.
    if (close && !isTyped && (now.depth < top!.depth || !(top!.depth || now.over))) {
      close();
      await nextTick();
      await step(top!.depth - now.depth);
      return guard();
    }
    return sync(isTyped);
  });
}

export function startPages(screens: Parameters<typeof haveScreens>[0]) {
  haveScreens(screens);
  followHistory(onTravel);
  return inTurn(sync);
}

// A new screen file changes this module, and half an app with an old page stack is none.
import.meta.hot?.accept(() => location.reload());
