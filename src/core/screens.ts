import { markRaw, ref } from 'vue';
import type { Component } from 'vue';
import { reportFailure } from './request';
import { isRoute, parseRoute } from './routes';
import { savesData } from './start';

interface Screens {
  /** The screens that the app starts with; all others are fetched, and stay here. */
  atHand: Record<string, Component>;
  fetch: (route: string) => Promise<Component>;
  has: (route: string) => Promise<boolean>;
}
let screens: Screens;
export const haveScreens = (all: Screens) => void (screens = all);

/** A page is on its way. */
export const opening = ref(false);

export const isAtHand = (route: string) => route in screens.atHand;

export class ScreenMissing extends Error {}
export let screensMissed = 0;

/** What has come once is there in the same moment: asking for it again costs a slow phone a few frames. */
export const fetchScreen = async (route: string) =>
  (screens.atHand[route] ??= markRaw(await screens.fetch(route)));

/**
 * The screen of a page that a person opens, unless they have `left` before. They hear of it where it doesn't come.
 */
export async function screenOf<Left = never>(route: string, left?: Promise<Left>) {
  if (screens.atHand[route]) return markRaw(screens.atHand[route]);
  opening.value = true;
  try {
    return await (left ? Promise.race([fetchScreen(route), left]) : fetchScreen(route));
  } catch (error) {
    screensMissed++;
    reportFailure(error);
    throw new ScreenMissing();
  } finally {
    opening.value = false;
  }
}

/** Whether an address that somebody else wrote leads to a screen that the app has. */
export const hasScreen = async (address: string) =>
  isRoute(address) && (await screens.has(parseRoute(address).route));

/** Fetches screens that a person is likely to open next, by their addresses. */
export async function prefetch(...likely: string[]) {
  if (!savesData()) await Promise.allSettled(likely.map((address) => fetchScreen(parseRoute(address).route)));
}
