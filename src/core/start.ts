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
