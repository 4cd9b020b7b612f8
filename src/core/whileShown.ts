import { onBeforeUnmount } from 'vue';
import { usePage } from './ownPage';

/** Calls `run` every `pause` milliseconds while no other page covers the current one. */
export function whileShown(run: () => unknown, pause: number) {
  const page = usePage();
  const timer = setInterval(() => page.shown && run(), pause);
  onBeforeUnmount(() => clearInterval(timer));
}
