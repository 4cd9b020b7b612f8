import { markRaw, ref } from 'vue';
import type { Component } from 'vue';
import { reportNetworkFailure } from './request';
import { isRoute, parseRoute } from './routes';
import { savesData } from './start';
import { lastTap } from './taps';

interface Screens {
  /** Loaded screens by route. The app starts with a few; others are added once fetched. */
  atHand: Record<string, Component>;
  fetch: (route: string) => Promise<Component>;
  has: (route: string) => Promise<boolean>;
}
let screens: Screens;
export function registerScreens(all: Screens) {
  screens = all;
  // Anybody can type an address: "constructor" must not be found as a screen.
  Object.setPrototypeOf(all.atHand, null);
}

/** The number of screens that are being loaded. */
export const opening = ref(0);

/**
 * The navigation that the user has tapped last, while its screen is loading. The next navigation cancels it, and so
 * does going back: a screen that arrives later isn't opened. It is also aborted when it has ended.
 */
let pendingNavigation: AbortController | undefined;
/** The tap that has started it. */
let navigationTap: typeof lastTap;
export const isNavigationPending = () => pendingNavigation?.signal.aborted === false;
export const cancelNavigation = () => pendingNavigation?.abort();
/** Cancels it unless it was started by the latest tap: one tap may open a dialog and a page. */
export const cancelEarlierNavigation = () => void (navigationTap !== lastTap && cancelNavigation());
export function startNavigation() {
  cancelNavigation();
  navigationTap = lastTap;
  return (pendingNavigation = new AbortController());
}

export class ScreenUnavailable extends Error {}
/** Counts the screens that couldn't be loaded. */
export let failedScreens = 0;

/** Loads a screen once: importing it again would cost a slow phone a few frames. */
export const fetchScreen = async (route: string) =>
  (screens.atHand[route] ??= markRaw(await screens.fetch(route)));

/** Loads a page's screen; undefined once the signal aborts. If loading fails, the user is told. */
export async function loadScreen(route: string, signal?: AbortSignal) {
  if (signal?.aborted) return undefined;
  if (screens.atHand[route]) return markRaw(screens.atHand[route]);
  const cancelled = new Promise<undefined>((resolve) =>
    signal?.addEventListener('abort', () => resolve(undefined)),
  );
  opening.value++;
  try {
    return await Promise.race([fetchScreen(route), cancelled]);
  } catch (error) {
    failedScreens++;
    reportNetworkFailure(error);
    throw new ScreenUnavailable();
  } finally {
    opening.value--;
  }
}

/** Whether the app has a screen for an address from outside, such as a scanned one. */
export const screenExists = async (address: string) =>
  isRoute(address) && (await screens.has(parseRoute(address).route));

/** Loads screens that the user is likely to open next. */
export async function prefetch(...addresses: string[]) {
  if (!savesData())
    await Promise.allSettled(addresses.map((address) => fetchScreen(parseRoute(address).route)));
}
