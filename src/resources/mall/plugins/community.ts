import type { SaleEntry } from '../sale';

/** What a neighbourhood buys together, and a captain hands over. */
export const community: SaleEntry = {
  canKeep: true,
  calls: {
    poster: 'community.goods_poster',
    poster_config: 'community.goods_config',
    poster_generate: 'community.goods_generate',
  },
  orders: {
    isHandedOver: true,
    page: '/plugins/community/order/order?is_user=1',
  },
};
