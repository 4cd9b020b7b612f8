import type { Page } from './ownPage';
import { back, relaunch, stack } from './pages';

/** How many pages lie on top of each other that are such, from the one in front down. */
export function countOnTop(isSuch: (page: Page) => boolean) {
  const { depth } = stack.top!;
  const such = new Set(stack.pages.filter(isSuch).map((page) => page.depth));
  let count = 0;
  while (such.has(depth - count)) count++;
  return count;
}

/** Goes back to the nearest page of this route; without one it opens alone. */
export function backTo(route: string) {
  const { depth } = stack.top!;
  const page = stack.pages.findLast((one) => one.route === route && one.depth < depth);
  return page ? back(depth - page.depth) : relaunch(route);
}

/** Where the person is, as links write it. */
export const platDiff = {
  route: () => `/${stack.top?.route ?? ''}`,
  routeWithOption: () => location.hash.slice(1),
  tabBarUrl: (..._: unknown[]) => location.hash.slice(1),
};
