import { markRaw, ref } from 'vue';
import type { Component } from 'vue';
import { reportNetworkFailure } from './request';
import { isRoute, parseRoute } from './routes';
import { savesData } from './start';
import { lastTap } from './taps';

/** The app's screens, whose code is loaded when they are first opened. App.vue provides them. */
interface Screens {
  /** The loaded screens, by route. The app starts with a few; others are added once fetched. */
  atHand: Record<string, Component>;
  fetch: (route: string) => Promise<Component>;
  /** Whether there is a screen with this route. */
  has: (route: string) => Promise<boolean>;
}
let screens: Screens;
export function registerScreens(all: Screens) {
  screens = all;
  // Anybody can type any route: without a prototype, "constructor" isn't found as a screen.
  Object.setPrototypeOf(all.atHand, null);
}

/** The number of screens that are being loaded: the app shows a progress bar meanwhile. */
export const opening = ref(0);

/**
 * The navigation that the user has started last. While the new page's screen is loading, opening another page or going
 * back aborts the navigation: the new page then doesn't open. A navigation that has ended is aborted as well, to mark
 * that it is no longer pending.
 */
let pendingNavigation: AbortController | undefined;
/** The tap that has started `pendingNavigation`. */
let navigationTap: typeof lastTap;
export const isNavigationPending = () => pendingNavigation?.signal.aborted === false;
export const cancelNavigation = () => pendingNavigation?.abort();
/**
 * Called when an action starts, or a sheet or dialog opens: cancels the pending navigation, so that no page opens over
 * them. Does nothing if the latest tap has started the navigation: one tap may open a dialog and a page.
 */
export const cancelEarlierNavigation = () => void (navigationTap !== lastTap && cancelNavigation());
/** Starts a navigation in place of the pending one. Its signal tells whether it was cancelled. */
export function startNavigation() {
  cancelNavigation();
  navigationTap = lastTap;
  return (pendingNavigation = new AbortController());
}

/** A page's screen couldn't be loaded, and the user has been told. */
export class ScreenUnavailable extends Error {}
/**
 * How often a screen couldn't be loaded since the app's start. If this has changed during an action, `useAction` knows
 * that the next page didn't open, and that the user will repeat the action.
 */
export let screenFailureCount = 0;

/** Loads a screen once: importing it again would cost a slow phone a few frames. */
export const fetchScreen = async (route: string) =>
  (screens.atHand[route] ??= markRaw(await screens.fetch(route)));

/**
 * Loads the screen of a page that is about to open. Returns undefined once the signal aborts. If loading fails, the
 * user is told, and `ScreenUnavailable` is thrown.
 */
export async function loadScreen(route: string, signal?: AbortSignal) {
  if (signal?.aborted) return undefined;
  // The screens with which the app starts aren't marked yet.
  if (screens.atHand[route]) return markRaw(screens.atHand[route]);
  const cancelled = new Promise<undefined>((resolve) =>
    signal?.addEventListener('abort', () => resolve(undefined)),
  );
  opening.value++;
  try {
    return await Promise.race([fetchScreen(route), cancelled]);
  } catch (error) {
    screenFailureCount++;
    reportNetworkFailure(error);
    throw new ScreenUnavailable();
  } finally {
    opening.value--;
  }
}

/** Whether the app has a screen for an address from outside, such as a scanned one. */
export const screenExists = async (address: string) =>
  isRoute(address) && (await screens.has(parseRoute(address).route));

/**
 * Loads screens that the user is likely to open next. Does nothing if the browser is set to save data, and shows no
 * message if loading fails.
 */
export async function prefetch(...addresses: string[]) {
  if (!savesData())
    await Promise.allSettled(addresses.map((address) => fetchScreen(parseRoute(address).route)));
}
