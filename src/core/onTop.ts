import type { Page } from './ownPage';
import { back, relaunch, stack } from './pages';

/** Counts the topmost pages that match, down to the first that doesn't. */
export function countOnTop(matches: (page: Page) => boolean) {
  const { depth } = stack.top!;
  const such = new Set(stack.pages.filter(matches).map((page) => page.depth));
  let count = 0;
  while (such.has(depth - count)) count++;
  return count;
}

/** Goes back to the nearest page of this route. If there is none, closes all pages and opens it. */
export function backTo(route: string) {
  const { depth } = stack.top!;
  const page = stack.pages.findLast((one) => one.route === route && one.depth < depth);
  return page ? back(depth - page.depth) : relaunch(route);
}

/** The current page's address in the forms that links and bars of the mall use. */
export const platDiff = {
  route: () => `/${stack.top?.route ?? ''}`,
  routeWithOption: () => location.hash.slice(1),
  tabBarUrl: (..._: unknown[]) => location.hash.slice(1),
};
