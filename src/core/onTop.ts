import type { Page } from './ownPage';
import { stack } from './pages';

/** How many pages lie on top of each other that are such, from the one in front down. */
export function countOnTop(isSuch: (page: Page) => boolean) {
  const { depth } = stack.top!;
  const such = new Set(stack.pages.filter(isSuch).map((page) => page.depth));
  let count = 0;
  while (such.has(depth - count)) count++;
  return count;
}
