import type { SaleEntry } from '../sale';

/** What a neighbourhood buys together, and a captain hands over. */
export const community: SaleEntry = {
  canKeep: true,
  orders: {
    isHandedOver: true,
    page: '/plugins/community/order/order?is_user=1',
  },
};
