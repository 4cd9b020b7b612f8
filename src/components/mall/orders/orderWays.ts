import { inject, provide, type InjectionKey } from 'vue';
import { openPage } from '@/core/pages';
import type { Way } from '@/resources/mall/orders/order';

type Lead = (way: Way) => Way;
const key: InjectionKey<Lead> = Symbol('order ways');

/** Has what an order shows lead to pages of their own for whoever isn't its buyer. */
export const leadOrders = (lead: Lead) => provide(key, lead);

/** Opens a page behind an order, for whoever reads it; `isOwn` says that this is its buyer. */
export function useOrderWays() {
  const led = inject(key, undefined);
  const lead: Lead = led ?? ((way) => way);
  return { lead, open: (way: Way) => openPage(...lead(way)), isOwn: !led };
}
