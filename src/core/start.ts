import { ref } from 'vue';

/** Keeps the network and the processor free for what the user sees: everything else waits for it here. */

/** Whether pages may mount their overlays, which would slow down the first screen. */
export const overlaysAllowed = ref(false);

/** Whether pictures outside the screen may load: true once the screens that the user may open next are loaded. */
export const picturesAllowed = ref(false);

/** Whether the user has asked the browser to save data: then nothing is prefetched. Some browsers don't tell. */
export const savesData = () =>
  Boolean((navigator as { connection?: { saveData?: boolean } }).connection?.saveData);

/** Waits until the browser is idle; Safari can't tell. */
export const whenIdle = () =>
  new Promise<unknown>((resolve) =>
    'requestIdleCallback' in window
      ? requestIdleCallback(resolve, { timeout: 2000 })
      : setTimeout(resolve, 200),
  );

const front = '.page:not(.covered)';
/**
 * Whether the next page (`.opening`), or anything visible on the current one, is still loading; `.blocks` are
 * placeholders.
 */
const isLoading = () =>
  Boolean(document.querySelector(`.opening, ${front} .blocks:not([inert] *)`)) ||
  [...document.querySelectorAll<HTMLImageElement>(`${front} img`)].some((picture) => {
    const { left, top, width } = picture.getBoundingClientRect();
    const inSight = width > 0 && top < innerHeight && left < innerWidth && left + width > 0;
    return inSight && !picture.complete;
  });

/** After this time the app no longer waits: some pictures never load. */
const IDLE_TIMEOUT_MS = 8000;
/**
 * Waits until nothing has been loading for `checks` checks in a row, so that prefetching never slows down what the user
 * sees.
 */
export async function waitUntilLoaded(checks = 1) {
  const end = Date.now() + IDLE_TIMEOUT_MS;
  for (let calm = 0; Date.now() < end;) {
    calm = isLoading() ? 0 : calm + 1;
    if (calm >= checks) return;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

/** Runs once the element scrolls into view. Answers a function that cancels it. */
export function onceVisible(part: Element, run: () => void) {
  const watching = new IntersectionObserver((entries) => {
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
    watching.disconnect();
    run();
  });
  watching.observe(part);
  return () => watching.disconnect();
}
