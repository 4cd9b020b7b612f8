import { inject, provide, type InjectionKey } from 'vue';
import { openPage } from '@/core/pages';
import type { PageLink } from '@/resources/mall/orders/order';

/** Answers the page to open in place of another. */
type Redirect = (page: PageLink) => PageLink;
const REDIRECT: InjectionKey<Redirect> = Symbol('order ways');

/**
 * Called by pages that show an order to the staff of a shop: the order's buttons then open the office's pages, which
 * `redirect` names, in place of the buyer's.
 */
export const redirectOrderPages = (redirect: Redirect) => provide(REDIRECT, redirect);

/**
 * For the widgets that show an order: `open` opens a page about the order, such as its tracking; `redirect` only
 * answers which page that is. `isOwn` tells whether the user is the buyer, and not staff of the shop.
 */
export function useOrderWays() {
  const officeRedirect = inject(REDIRECT, undefined);
  const redirect: Redirect = officeRedirect ?? ((page) => page);
  return { redirect, open: (page: PageLink) => openPage(...redirect(page)), isOwn: !officeRedirect };
}
