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
 * Navigation between pages. Screens are loaded on demand, so the user may have moved on before the next one is there:
 *
 * - A navigation by a tap is cancelled by the next one, or by going back (`navigateIfWanted`).
 * - The result of an action, and news such as a payment's, open wherever the user is by then (`navigateAlways`).
 * - A page that navigates by itself, without a tap, checks `page.shown` before it calls `replacePage`: otherwise it
 *   would pull the user away from the next page.
 */
export { answerCaller, addOverlay, stack } from './stack';
export { keepRecord } from './records';

/** The arguments of `openPage`, for a page that is opened later. */
export type Place = [route: string, values?: Values, handover?: Handover];

const addressOf = ({ route, query }: Page) => toAddress(route, query);

/** Runs the move once the screen is loaded, unless another navigation has cancelled this one. */
function navigateIfWanted<T>(address: string, move: () => Promise<T>) {
  const navigation = startNavigation();
  const screen = loadScreen(parseRoute(address).route, navigation.signal).catch(ignoreMissingScreen);
  updateWaitingEntry();
  const moved = queueMove(async () => ((await screen) && !navigation.signal.aborted ? move() : undefined));
  return moved.finally(() => {
    navigation.abort();
    updateWaitingEntry();
  });
}

/** Runs the move once the screen is loaded, wherever the user is by then. Other moves don't wait for it. */
function navigateAlways<T>(address: string, move: () => Promise<T>) {
  const moved = loadScreen(parseRoute(address).route).then(() => queueMove(move), ignoreMissingScreen);
  updateWaitingEntry();
  return moved.finally(updateWaitingEntry);
}

/** Opens a page on top, unless it is in front already. A page may open itself again: then it is `from`. */
async function openOnTop(
  move: typeof navigateIfWanted,
  from: Page | null,
  [route, values, handover = {}]: Place,
) {
  const address = toAddress(route, values);
  if (isTab(parseRoute(address))) return relaunch(route, values);
  return move(address, async () =>
    stack.top !== from && addressOf(stack.top!) === address
      ? undefined
      : putPage(address, handover, depthNow() + 1),
  );
}

/** Opens a page on top, as the user has asked by a tap. */
export const openPage = (...place: Place) => openOnTop(navigateIfWanted, stack.top, place);

/** Opens a page that the user has to see wherever they are by now, such as the result of a payment. */
export const bringPage = (...place: Place) => openOnTop(navigateAlways, null, place);

/** Opens a page and waits for its result; undefined if it closes without one. */
export async function askPage<T>(...place: Place) {
  const theme = stack.top?.theme;
  const key = await openPage(...place);
  const page = stack.pages.find((one) => one.key === key);
  if (!page) return undefined;
  // It wears the colours of the page that has opened it.
  page.theme ??= theme;
  return new Promise<T | undefined>((resolve) => (page.answer = resolve as (value: unknown) => void));
}

/** Closes all pages and opens this one. A tab shows as the user has left it. */
async function openAsOnlyPage(address: string) {
  await step(-depthNow());
  return putPage(address, {}, 0);
}
export function relaunch(route: string, values?: Values) {
  const address = toAddress(route, values);
  // The pages close only once the screen is loaded: if that fails, the user stays where they are.
  return navigateIfWanted(address, () => openAsOnlyPage(address));
}

/**
 * Opens another page in place of this one, or of `count` pages from this one down.
 *
 * | the new page is      | if this page is in front | if the user has left it              |
 * | -------------------- | ------------------------ | ------------------------------------ |
 * | a tab                | all pages close          | only this page closes                |
 * | the page right below | that one opens anew      | only this page closes                |
 * | any other            | it takes the place       | this page closes, the new one on top |
 */
export async function replacePage(
  page: Page,
  route: string,
  values?: Values,
  handover: Handover = {},
  count = 1,
) {
  const address = toAddress(route, values);
  const wanted = parseRoute(address);
  /** One of the user's actions on this page has led here. */
  const isFromAction = page.actions;

  async function replace() {
    const isFront = page === stack.top;
    if (isTab(wanted)) {
      const hasMovedOn = !isFront || (isFromAction && isNavigationPending());
      return hasMovedOn ? endPage(page, count) : openAsOnlyPage(address);
    }
    const depth = Math.max(0, page.depth - count + 1);
    // A page must not lie on itself, and a kept page has only one place in the stack.
    const below = stack.pages.find(
      (one) =>
        one.route === wanted.route &&
        (one.kept ? one.depth < depth : one.depth === depth - 1 && addressOf(one) === address),
    );
    if (isFront) {
      // It may have been told to close before.
      if (below) below.closing = 0;
      await step((below?.depth ?? depth) - page.depth);
      return putPage(address, handover, depthNow());
    }
    await endPage(page, count);
    if (!below || below.kept) return putPage(address, handover, depthNow() + 1);
    if (below === stack.top) await simulateVisit(below);
  }

  // The result of an action also opens if the user has left the page meanwhile.
  return isFromAction ? navigateAlways(address, replace) : navigateIfWanted(address, replace);
}

/**
 * Goes back by `count` pages, with a result for the page that has opened the lowest of them. A double tap counts once.
 */
export function back(count = 1, value?: unknown) {
  cancelNavigation();
  const page = stack.top!;
  const ahead = depthNow() - page.depth;
  // The browser already stands on the next page, whose screen is still loading: leave that one.
  if (ahead > 0) return void history.go(-ahead);
  return queueMove(() => endPage(page, count, value));
}

/** Absorbs "back" for a moment: a user who taps it while a page closes by itself means that page. */
const absorbBack = (page: Page) => (page.depth ? addOverlay(page, () => {}, false) : () => {});

/**
 * Closes a page that has done its job. If the user has moved on, they stay there, and won't find it on their way back.
 */
export const closePage = (page: Page, count = 1, value?: unknown) =>
  queueMove(async () => {
    if (page !== stack.top) return endPage(page, count, value);
    const release = absorbBack(page);
    await endPage(page, count, value).finally(() => setTimeout(release, 50));
    setTimeout(absorbBack(stack.top!), 50);
  });

/** Runs once another page comes to the front. Answers a function that cancels it. */
export function onceCovered(run: () => void) {
  const page = stack.top;
  // A detached scope: the calling widget may be unmounted first.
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

/** Mounts the page in front anew: input is lost. */
export const remountPage = () => void stack.top!.version++;

/** Reloads the app, after all queued moves: a pending step through the history would cancel the reload. */
export const reloadApp = () => queueMove(async () => location.reload());

/** Handles the phone's back key: closes the topmost overlay, else the page. False if only leaving the app is left. */
export function goBack() {
  const { top } = stack;
  const close = top?.overlays.at(-1);
  const isLoading = stack.opening > 0;
  cancelNavigation();
  if (close) close();
  else if (!top || isTab(top)) return isLoading;
  else void back();
  return true;
}

export function startPages(screens: Parameters<typeof registerScreens>[0]) {
  registerScreens(screens);
  listenToHistory();
  return queueMove(showCurrentEntry);
}

// In development: a changed screen list replaces this module, which would lose the page stack.
import.meta.hot?.accept(() => location.reload());
