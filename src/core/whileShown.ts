import { onBeforeUnmount } from 'vue';
import { usePage } from './ownPage';

/** Does something again and again, each time after such a pause, while the page is in front. */
export function whileShown(run: () => unknown, pause: number) {
  const page = usePage();
  const going = setInterval(() => page.shown && run(), pause);
  onBeforeUnmount(() => clearInterval(going));
}
