import { ref } from 'vue';

/** What may lie over pages has its place in them: the first screen has had its time, or something is wanted there. */
export const settled = ref(false);

/** What a person may want next is here. */
export const started = ref(false);

/** Whoever saves data gets nothing ahead. Not every browser tells. */
export const savesData = () =>
  Boolean((navigator as { connection?: { saveData?: boolean } }).connection?.saveData);

/** A moment in which nothing moves; some browsers can't tell. */
export const quiet = () =>
  new Promise<unknown>((resolve) =>
    'requestIdleCallback' in window
      ? requestIdleCallback(resolve, { timeout: 2000 })
      : setTimeout(resolve, 200),
  );

const front = '.page:not(.covered)';
/** The next page is on its way, or something that the one in front shows. */
const isAwaited = () =>
  Boolean(document.querySelector(`.opening, ${front} .blocks:not([inert] *)`)) ||
  [...document.querySelectorAll<HTMLImageElement>(`${front} img`)].some((picture) => {
    const { left, top, width } = picture.getBoundingClientRect();
    const inSight = width > 0 && top < innerHeight && left < innerWidth && left + width > 0;
    return inSight && !picture.complete;
  });

/** What hasn't come by then may never come. */
const PATIENCE_MS = 8000;
/**
 * Waits until nobody waits for anything, however often one looks: what may be wanted later gives way to what is wanted
 * now.
 */
export async function spare(looks = 1) {
  const end = Date.now() + PATIENCE_MS;
  for (let calm = 0; Date.now() < end;) {
    calm = isAwaited() ? 0 : calm + 1;
    if (calm >= looks) return;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

/** Runs once something comes into sight. */
export function whenSeen(part: Element, run: () => void) {
  const watching = new IntersectionObserver((entries) => {
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
    watching.disconnect();
    run();
  });
  watching.observe(part);
  return () => watching.disconnect();
}
