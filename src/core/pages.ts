import { effectScope, watch } from 'vue';
import { depthNow, step } from './history';
import type { Page } from './ownPage';
import { isTab, parseRoute, toAddress, type Values } from './routes';
import {
  cancelNavigation,
  registerScreens,
  isNavigationPending,
  startNavigation,
  loadScreen,
} from './screens';
import {
  updateWaitingEntry,
  endPage,
  putPage,
  listenToHistory,
  queueMove,
  addOverlay,
  simulateVisit,
  showCurrentEntry,
  stack,
  ignoreMissingScreen,
  type Handover,
} from './stack';

/**
 * Where people go, and what is still wanted when it comes late.
 *
 * - A tap is a wish, and there is one at a time: the next tap, or going back, ends it at once (`wishFor`).
 * - What has to be seen comes wherever its person has gone meanwhile (`bring`): news, and what an action leads to.
 * - A page that leads on by itself asks `page.shown` before it calls `replacePage`: else it takes away whoever has gone on.
 */
export { answerCaller, addOverlay, stack } from './stack';
export { keepRecord } from './records';

/** Where somebody is led, and what comes along. */
export type Place = [route: string, values?: Values, luggage?: Handover];

const addressOf = ({ route, query }: Page) => toAddress(route, query);

/** Moves once the screen is there, unless its person wants something else by then. */
function navigateIfWanted<T>(address: string, move: () => Promise<T>) {
  const wish = startNavigation();
  const screen = loadScreen(parseRoute(address).route, wish.signal).catch(ignoreMissingScreen);
  updateWaitingEntry();
  const moved = queueMove(async () => ((await screen) && !wish.signal.aborted ? move() : undefined));
  return moved.finally(() => {
    wish.abort();
    updateWaitingEntry();
  });
}

/** Moves wherever its person is once the screen is there; until then nobody is held up. */
function navigateAlways<T>(address: string, move: () => Promise<T>) {
  const moved = loadScreen(parseRoute(address).route).then(() => queueMove(move), ignoreMissingScreen);
  updateWaitingEntry();
  return moved.finally(updateWaitingEntry);
}

/** What is in front already opens no second time, unless it was opened `from` itself. */
async function openOnTop(
  move: typeof navigateIfWanted,
  from: Page | null,
  [route, values, luggage = {}]: Place,
) {
  const address = toAddress(route, values);
  if (isTab(parseRoute(address))) return relaunch(route, values);
  return move(address, async () =>
    stack.top !== from && addressOf(stack.top!) === address
      ? undefined
      : putPage(address, luggage, depthNow() + 1),
  );
}

/** Opens a page on top. */
export const openPage = (...place: Place) => openOnTop(navigateIfWanted, stack.top, place);

/** Opens what a person has to see wherever they have gone meanwhile, such as how a payment has ended. */
export const bringPage = (...place: Place) => openOnTop(navigateAlways, null, place);

/** Opens a page and waits for what it goes back with; undefined when it just closes. */
export async function askPage<T>(...place: Place) {
  const theme = stack.top?.theme;
  const key = await openPage(...place);
  const page = stack.pages.find((one) => one.key === key);
  if (!page) return undefined;
  // It belongs to what asks.
  page.theme ??= theme;
  return new Promise<T | undefined>((resolve) => (page.answer = resolve as (value: unknown) => void));
}

/** Closes every page and opens this one; a tab comes back as it was left. */
async function openAsOnlyPage(address: string) {
  await step(-depthNow());
  return putPage(address, {}, 0);
}
export function relaunch(route: string, values?: Values) {
  const address = toAddress(route, values);
  // Nothing closes before the screen is there: without it the person stays where they are.
  return navigateIfWanted(address, () => openAsOnlyPage(address));
}

/**
 * Opens a page in place of one that has come to its end, and of those right below it where `count` says so.
 *
 * | it leads to          | the page is in front | its person has gone on, or back  |
 * | -------------------- | -------------------- | -------------------------------- |
 * | a tab                | all others close     | the page ends                    |
 * | the page right below | that begins anew     | the page ends                    |
 * | any other page       | that takes its place | the page ends, that opens on top |
 */
export async function replacePage(
  page: Page,
  route: string,
  values?: Values,
  luggage: Handover = {},
  count = 1,
) {
  const address = toAddress(route, values);
  const wanted = parseRoute(address);
  const isActing = page.actions;

  async function replace() {
    const isFront = page === stack.top;
    if (isTab(wanted)) {
      const haveGoneOn = !isFront || (isActing && isNavigationPending());
      return haveGoneOn ? endPage(page, count) : openAsOnlyPage(address);
    }
    const depth = Math.max(0, page.depth - count + 1);
    // There is no way back from a page to itself: one that is kept stands in one place.
    const below = stack.pages.find(
      (one) =>
        one.route === wanted.route &&
        (one.kept ? one.depth < depth : one.depth === depth - 1 && addressOf(one) === address),
    );
    if (isFront) {
      // It may have ended there before.
      if (below) below.closing = 0;
      await step((below?.depth ?? depth) - page.depth);
      return putPage(address, luggage, depthNow());
    }
    await endPage(page, count);
    if (!below || below.kept) return putPage(address, luggage, depthNow() + 1);
    if (below === stack.top) await simulateVisit(below);
  }

  // What an action ends with also comes to whoever has left before it was there.
  return isActing ? navigateAlways(address, replace) : navigateIfWanted(address, replace);
}

/** Closes pages from the top; whoever asked the lowest of them gets the answer. A second tap closes no more. */
export function back(count = 1, value?: unknown) {
  cancelNavigation();
  const page = stack.top!;
  const ahead = depthNow() - page.depth;
  // The browser is further on, and its page still on the way: it is that one which nobody wants.
  if (ahead > 0) return void history.go(-ahead);
  return queueMove(() => endPage(page, count, value));
}

/** Whoever goes back in the moment in which a page closes by itself means that page. */
const absorbBack = (page: Page) => (page.depth ? addOverlay(page, () => {}, false) : () => {});

/** Closes a page that is at its end; whoever has gone on meanwhile stays where they are, and won't find it below. */
export const closePage = (page: Page, count = 1, value?: unknown) =>
  queueMove(async () => {
    if (page !== stack.top) return endPage(page, count, value);
    const give = absorbBack(page);
    await endPage(page, count, value).finally(() => setTimeout(give, 50));
    setTimeout(absorbBack(stack.top!), 50);
  });

/** Runs once another page comes to the front, unless the answer calls it off. */
export function onceCovered(run: () => void) {
  const page = stack.top;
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

/** Mounts the current page anew, which forgets what was typed. */
export const remountPage = () => void stack.top!.version++;

/** Loads the whole app afresh, once no step through the history is left that would call it off. */
export const reloadApp = () => queueMove(async () => location.reload());

/** The phone's back key: it closes what lies open, then leads back. False when only leaving the app is left. */
export function goBack() {
  const { top } = stack;
  const close = top?.overlays.at(-1);
  const isWaiting = stack.opening > 0;
  cancelNavigation();
  if (close) close();
  else if (!top || isTab(top)) return isWaiting;
  else void back();
  return true;
}

export function startPages(screens: Parameters<typeof registerScreens>[0]) {
  registerScreens(screens);
  listenToHistory();
  return queueMove(showCurrentEntry);
}

// A new screen file changes this module, and half an app with an old page stack is none.
import.meta.hot?.accept(() => location.reload());
