import type { Page } from './ownPage';
import { back, relaunch, stack } from './pages';

/**
 * Counts the matching pages on top of the page stack, down to the first that doesn't match. After a reload, pages to
 * which the user hasn't gone back yet are unknown, and end the count.
 */
export function countOnTop(matches: (page: Page) => boolean) {
  const { depth } = stack.top!;
  // `stack.pages` isn't sorted by position in the stack: the `depth` of each page tells that.
  const matchingDepths = new Set(stack.pages.filter(matches).map((page) => page.depth));
  let count = 0;
  while (matchingDepths.has(depth - count)) count++;
  return count;
}

/** Goes back to the nearest lower page with this route. If there is none, closes all pages and opens a new one. */
export function backTo(route: string) {
  const { depth } = stack.top!;
  const page = stack.pages.findLast((one) => one.route === route && one.depth < depth);
  return page ? back(depth - page.depth) : relaunch(route);
}

/** The current page's address, as links and tab bars of the mall write it. The names are fixed from outside. */
export const platDiff = {
  /** "/pages/goods/goods" */
  route: () => `/${stack.top?.route ?? ''}`,
  /** With parameters: "/pages/goods/goods?id=1" */
  routeWithOption: () => location.hash.slice(1),
  /** The same as `routeWithOption`, for tab bars, which compare it with their links. Arguments are ignored. */
  tabBarUrl: (..._: unknown[]) => location.hash.slice(1),
};
