import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The state of the group buy that the order belongs to. */
    community?: {
      /** The name of the group buy. */
      activity: string;
      /** 1: the group buy is still running, and its buyers can cancel their orders. */
      is_open: 0 | 1;
      /** 1: the goods have arrived at the captain's place. */
      is_arrived: 0 | 1;
      /** The reason why the group buy has failed, and the order was refunded; else empty. */
      failed: string;
    };
  }
}

/** Group buys of a neighbourhood; a captain hands over the goods. */
export const community: SaleEntry = {
  // The goods still exist after the sale.
  canBeFavourite: true,
  // The calls for posters: one draws the standard poster, the others load the designs and draw the chosen one.
  calls: {
    poster: 'poster.goods',
    poster_config: 'community.goods_config',
    poster_generate: 'community.goods_generate',
  },
  orders: {
    handedOverBy: '团长',
    // Once the group buy is over, its orders can't be cancelled any more.
    isSettled: ({ plugin_data }) => plugin_data.community?.is_open === 0,
    // If the group buy has failed, its orders show the reason as their state.
    closed: ({ plugin_data: { community } = {} }) => community?.failed && `${community.failed}，已退款`,
    // Until the goods have arrived at the captain's place, the buyer can't pick them up.
    isToCome: ({ plugin_data }) => plugin_data.community?.is_arrived === 0,
    detailsRows: ({ plugin_data }) => [['团购活动', plugin_data.community?.activity]],
    // `is_user` 1: the page lists the user's own orders, and not those that the user hands over as a captain.
    page: '/plugins/community/order/order?is_user=1',
  },
};
