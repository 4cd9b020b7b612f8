import { inject, provide, type InjectionKey } from 'vue';
import { openPage } from '@/core/pages';
import type { PageLink } from '@/resources/mall/orders/order';

type Redirect = (way: PageLink) => PageLink;
const key: InjectionKey<Redirect> = Symbol('order ways');

/** For pages that show an order to the staff of a shop: `redirect` replaces the pages that the order's buttons open. */
export const redirectOrderPages = (redirect: Redirect) => provide(key, redirect);

/**
 * For the widgets of an order: `open` opens a further page about it, and `isOwn` tells whether the user is its buyer.
 */
export function useOrderWays() {
  const replaced = inject(key, undefined);
  const redirect: Redirect = replaced ?? ((way) => way);
  return { redirect, open: (way: PageLink) => openPage(...redirect(way)), isOwn: !replaced };
}
