import { markRaw, ref } from 'vue';
import type { Component } from 'vue';
import { reportNetworkFailure } from './request';
import { isRoute, parseRoute } from './routes';
import { savesData } from './start';
import { lastTap } from './taps';

interface Screens {
  /** The screens that the app starts with; all others are fetched, and stay here. */
  atHand: Record<string, Component>;
  fetch: (route: string) => Promise<Component>;
  has: (route: string) => Promise<boolean>;
}
let screens: Screens;
export function registerScreens(all: Screens) {
  screens = all;
  // Nothing that every object has is a screen: addresses are typed by anybody.
  Object.setPrototypeOf(all.atHand, null);
}

/** So many pages are on their way. */
export const opening = ref(0);

/**
 * What a person has tapped last, and still waits for. The next tap ends it, and so does going back: what they don't wish
 * for any more opens nothing, though its screen has come.
 */
let pendingNavigation: AbortController | undefined;
/** The tap that it was made by. */
let navigationTap: typeof lastTap;
export const isNavigationPending = () => pendingNavigation?.signal.aborted === false;
export const cancelNavigation = () => pendingNavigation?.abort();
/** A later tap wants something else by now; but what comes of the same tap doesn't end it. */
export const cancelEarlierNavigation = () => void (navigationTap !== lastTap && cancelNavigation());
export function startNavigation() {
  cancelNavigation();
  navigationTap = lastTap;
  return (pendingNavigation = new AbortController());
}

export class ScreenUnavailable extends Error {}
export let failedScreens = 0;

/** What has come once is there in the same moment: asking for it again costs a slow phone a few frames. */
export const fetchScreen = async (route: string) =>
  (screens.atHand[route] ??= markRaw(await screens.fetch(route)));

/** The screen of a page, unless nobody waits for it any more. People hear of it where it doesn't come. */
export async function loadScreen(route: string, waiting?: AbortSignal) {
  if (waiting?.aborted) return undefined;
  if (screens.atHand[route]) return markRaw(screens.atHand[route]);
  const left = new Promise<undefined>((resolve) =>
    waiting?.addEventListener('abort', () => resolve(undefined)),
  );
  opening.value++;
  try {
    return await Promise.race([fetchScreen(route), left]);
  } catch (error) {
    failedScreens++;
    reportNetworkFailure(error);
    throw new ScreenUnavailable();
  } finally {
    opening.value--;
  }
}

/** Whether an address that somebody else wrote leads to a screen that the app has. */
export const screenExists = async (address: string) =>
  isRoute(address) && (await screens.has(parseRoute(address).route));

/** Fetches screens that a person is likely to open next, by their addresses. */
export async function prefetch(...likely: string[]) {
  if (!savesData()) await Promise.allSettled(likely.map((address) => fetchScreen(parseRoute(address).route)));
}
