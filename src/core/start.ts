import { ref } from 'vue';

/**
 * Keeps the network and the processor free for what the user sees, above all at the app's start: other code waits here
 * until the visible page is loaded.
 */

/** Whether pages may mount their closed sheets and dialogs: not during the app's start, to keep that fast. */
export const overlaysAllowed = ref(false);

/**
 * Whether pictures below the visible part of a page may load: true once the screens that the user may open next are
 * loaded.
 */
export const picturesAllowed = ref(false);

/** Whether the user has set the browser to save data: then nothing is prefetched. False in browsers that don't tell. */
export const savesData = () =>
  Boolean((navigator as { connection?: { saveData?: boolean } }).connection?.saveData);

/** Waits until the browser is idle, for 2 s at most. Safari can't tell, and just waits for 0.2 s. */
export const whenIdle = () =>
  new Promise<unknown>((resolve) =>
    'requestIdleCallback' in window
      ? requestIdleCallback(resolve, { timeout: 2000 })
      : setTimeout(resolve, 200),
  );

/** The CSS selector for the page in front. */
const front = '.page:not(.covered)';
/**
 * Whether the next page, or anything visible on the current one, is still loading. `.opening` is the progress bar for
 * the next page. `.blocks` are placeholders for data; those in `inert` elements, such as hidden slides, don't count.
 */
const isLoading = () =>
  Boolean(document.querySelector(`.opening, ${front} .blocks:not([inert] *)`)) ||
  [...document.querySelectorAll<HTMLImageElement>(`${front} img`)].some((picture) => {
    const { left, top, width } = picture.getBoundingClientRect();
    // Excludes hidden pictures, and those below or beside the visible part of the page.
    const inSight = width > 0 && top < innerHeight && left < innerWidth && left + width > 0;
    return inSight && !picture.complete;
  });

/** The longest time to wait, as some pictures never load. */
const MAX_WAIT_MS = 8000;
/**
 * Waits until the visible page is loaded, so that prefetching doesn't slow it down. The page is checked every 0.1 s,
 * and has to pass `checks` checks in a row: one part of a page may start to load after another.
 */
export async function waitUntilLoaded(checks = 1) {
  const end = Date.now() + MAX_WAIT_MS;
  for (let passedChecks = 0; Date.now() < end;) {
    passedChecks = isLoading() ? 0 : passedChecks + 1;
    if (passedChecks >= checks) return;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

/** Calls `run` once, when the element scrolls into view. Returns a function that cancels this. */
export function onceVisible(element: Element, run: () => void) {
  const observer = new IntersectionObserver((entries) => {
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
    observer.disconnect();
    run();
  });
  observer.observe(element);
  return () => observer.disconnect();
}
