import { effectScope, watch } from 'vue';
import { depthNow, moveByPages } from './history';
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
  queueExtraEntryUpdate,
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
 * Navigation between pages, for all screens. A screen is loaded when it is first opened, so the user may have moved on
 * before it is there:
 *
 * - A navigation by a tap is cancelled by the next navigation, or by going back (`navigateIfWanted`).
 * - The result of an action, and news such as that of a payment, open wherever the user is by then (`navigateAlways`).
 * - A page that navigates by itself, without a tap, checks `page.shown` before it calls `replacePage`: otherwise it
 *   would pull the user away from the next page.
 *
 * All these changes of the page stack run one after the other (`queueMove`).
 */
export { answerCaller, addOverlay, stack } from './stack';
export { keepRecord } from './records';

/**
 * A page to open: the arguments of `openPage`. `values` are the parameters in its address, `handover` has a whole
 * record or personal data for it.
 */
export type PageToOpen = [route: string, values?: Values, handover?: Handover];

/**
 * Opens a page that the user has asked for by a tap. Resolves with the page's key once it shows, or with undefined if
 * it doesn't open, as after another navigation.
 */
export const openPage = (...pageToOpen: PageToOpen) => openOnTop(navigateIfWanted, stack.top, pageToOpen);

/** Opens a page that the user has to see wherever they are by now, such as the result of a payment. */
export const bringPage = (...pageToOpen: PageToOpen) => openOnTop(navigateAlways, null, pageToOpen);

/** Opens a page and waits for its result; undefined if it closes without one. */
export async function askPage<T>(...pageToOpen: PageToOpen) {
  const theme = stack.top?.theme;
  const key = await openPage(...pageToOpen);
  const page = stack.pages.find((one) => one.key === key);
  // The page wasn't opened.
  if (!page) return undefined;
  // By default the new page has the colours of the page that has opened it.
  page.theme ??= theme;
  return new Promise<T | undefined>((resolve) => (page.answer = resolve as (value: unknown) => void));
}

/** Closes all pages and opens this one, whose screen is loaded. A tab shows as the user has left it. */
async function openAsOnlyPage(address: string) {
  await moveByPages(-depthNow());
  return putPage(address, {}, 0);
}

/** Loads a page's screen, then closes all pages and opens this one. */
export function relaunch(route: string, values?: Values) {
  const address = toAddress(route, values);
  // The pages close only once the screen is loaded: if that fails, the user stays where they are.
  return navigateIfWanted(address, () => openAsOnlyPage(address));
}

/**
 * Opens another page in place of `page`, or of `count` pages from that one down.
 *
 * | the new page is      | if `page` is in front          | if the user has left `page`          |
 * | -------------------- | ------------------------------ | ------------------------------------ |
 * | a tab                | all pages close                | only `page` closes                   |
 * | a kept page below    | all pages above that one close | `page` closes, that one moves to top |
 * | the page right below | that one opens anew            | only `page` closes                   |
 * | any other            | it takes the place of `page`   | `page` closes, the new one is on top |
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
  /** If an action is running on the page, such as "submit", that action has called `replacePage`. */
  const isFromAction = Boolean(page.actions);

  async function replace() {
    const isFront = page === stack.top;
    if (isTab(wanted)) {
      // The user has opened another page, or is about to: leave them there.
      const hasMovedOn = !isFront || (isFromAction && isNavigationPending());
      return hasMovedOn ? endPage(page, count) : openAsOnlyPage(address);
    }
    /** The depth of the lowest page to replace. */
    const depth = Math.max(0, page.depth - count + 1);
    /**
     * The wanted page, if it is open right below. A `kept` page, such as one of the storefront's tabs, stays mounted
     * when the user leaves it, and is never open twice: that one may also be further down.
     */
    const alreadyOpen = stack.pages.find(
      (one) =>
        one.route === wanted.route &&
        (one.kept ? one.depth < depth : one.depth === depth - 1 && addressOf(one) === address),
    );
    if (isFront) {
      // The page below may have been told to close before, but is wanted again now.
      if (alreadyOpen) alreadyOpen.closing = 0;
      await moveByPages((alreadyOpen?.depth ?? depth) - page.depth);
      return putPage(address, handover, depthNow());
    }
    // The user has left this page: it closes, and the new one opens on top of the page in front.
    await endPage(page, count);
    // An open kept page moves to the top.
    if (!alreadyOpen || alreadyOpen.kept) return putPage(address, handover, depthNow() + 1);
    // The wanted page is in front already: refresh it. Otherwise the user finds it on the way back.
    if (alreadyOpen === stack.top) await simulateVisit(alreadyOpen);
  }

  // The result of an action also opens if the user has left the page while the screen was loading.
  return isFromAction ? navigateAlways(address, replace) : navigateIfWanted(address, replace);
}

/**
 * Goes back by `count` pages from the one in front. A double tap counts once, as both taps close the same page. `value`
 * is the result for the page that has opened the lowest of the closing pages. The pages close even if a sheet is open,
 * or a form has unsaved input; for a back button, see `goBack`.
 */
export function back(count = 1, value?: unknown) {
  cancelNavigation();
  const page = stack.top!;
  // After the browser's "forward", the history is already at the next page, whose screen is still loading: leave that
  // one.
  const ahead = depthNow() - page.depth;
  if (ahead > 0) return void history.go(-ahead);
  return queueMove(() => endPage(page, count, value));
}

/**
 * For the phone's back key, and the back button in the header: closes the topmost sheet or dialog, otherwise the page.
 * Returns false if there is nothing to close, so that the key leaves the app.
 */
export function goBack() {
  const { top } = stack;
  const closeOverlay = top?.overlays.at(-1);
  const isLoading = stack.opening > 0;
  cancelNavigation();
  if (closeOverlay) closeOverlay();
  // On a tab, the key only cancels the next page while it is loading.
  else if (!top || isTab(top)) return isLoading;
  else void back();
  return true;
}

/**
 * Makes "back" do nothing on this page until the returned function is called: a user who taps "back" while a page
 * closes by itself means that page, not the next one. The lowest page has no "back".
 *
 * The page gets an invisible overlay (`false`): "back" calls its empty function instead of closing the page.
 */
const absorbBack = (page: Page) => (page.depth ? addOverlay(page, () => {}, false) : () => {});

/**
 * Closes a page that has done its job. If the user has opened another page meanwhile, they stay there, and this page is
 * skipped on their way back.
 */
export const closePage = (page: Page, count = 1, value?: unknown) =>
  queueMove(async () => {
    if (page !== stack.top) return endPage(page, count, value);
    const allowBack = absorbBack(page);
    await endPage(page, count, value).finally(() => setTimeout(allowBack, 50));
    // Also on the page below, for the first 50 ms.
    const allowBackBelow = absorbBack(stack.top!);
    setTimeout(allowBackBelow, 50);
  });

/** Calls `run` once, when another page comes to the front. Returns a function that cancels this. */
export function onceCovered(run: () => void) {
  const page = stack.top;
  // A detached scope, as the calling widget may be unmounted before the other page comes.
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

/** Shows the first page, at the app's start. */
export function startPages(screens: Parameters<typeof registerScreens>[0]) {
  registerScreens(screens);
  listenToHistory();
  return queueMove(showCurrentEntry);
}

/**
 * Opens a page on top. Does nothing if a page with this address has come to the front meanwhile, as after a double tap.
 * `from` is the page on which the user has tapped. If that page itself has this address, a second one opens. With null,
 * as for news that come without a tap, there are never two.
 */
async function openOnTop(
  navigate: typeof navigateIfWanted,
  from: Page | null,
  [route, values, handover = {}]: PageToOpen,
) {
  const address = toAddress(route, values);
  if (isTab(parseRoute(address))) return relaunch(route, values);
  return navigate(address, async () => {
    const isInFront = stack.top !== from && addressOf(stack.top!) === address;
    return isInFront ? undefined : putPage(address, handover, depthNow() + 1);
  });
}

/** Runs `move` once the screen is loaded, unless another navigation has cancelled this one. */
function navigateIfWanted<T>(address: string, move: () => Promise<T>) {
  const navigation = startNavigation();
  const screen = loadScreen(parseRoute(address).route, navigation.signal).catch(ignoreMissingScreen);
  // While the screen is loading, the browser's history has an extra entry, which the new page takes over.
  queueExtraEntryUpdate();
  const moved = queueMove(async () => ((await screen) && !navigation.signal.aborted ? move() : undefined));
  return moved.finally(() => {
    // The navigation has ended, and no longer counts as pending.
    navigation.abort();
    // Removes the extra entry if the page wasn't opened.
    queueExtraEntryUpdate();
  });
}

/** Runs `move` once the screen is loaded, wherever the user is by then. Other navigations don't wait for the screen. */
function navigateAlways<T>(address: string, move: () => Promise<T>) {
  const moved = loadScreen(parseRoute(address).route).then(() => queueMove(move), ignoreMissingScreen);
  queueExtraEntryUpdate();
  return moved.finally(queueExtraEntryUpdate);
}

const addressOf = ({ route, query }: Page) => toAddress(route, query);

// In development: a changed screen list replaces this module, which would lose the page stack.
import.meta.hot?.accept(() => location.reload());
