import { onBeforeUnmount } from 'vue';
import { usePage } from './ownPage';

/** Runs every `pause` milliseconds while the page is in front. */
export function whileShown(run: () => unknown, pause: number) {
  const page = usePage();
  const going = setInterval(() => page.shown && run(), pause);
  onBeforeUnmount(() => clearInterval(going));
}
