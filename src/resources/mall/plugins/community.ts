import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** How far the group is in which it was ordered. */
    community?: {
      activity: string;
      /** 1: its time isn't over, and who is in it can still call it off. */
      is_open: 0 | 1;
      /** 1: the goods are at the captain's point. */
      is_arrived: 0 | 1;
      /** Why its group gets nothing, and the money has gone back; else empty. */
      failed: string;
    };
  }
}

/** What a neighbourhood buys together, and a captain hands over. */
export const community: SaleEntry = {
  canKeep: true,
  calls: {
    poster: 'poster.goods',
    poster_config: 'community.goods_config',
    poster_generate: 'community.goods_generate',
  },
  orders: {
    handedOverBy: '团长',
    isSettled: ({ plugin_data }) => plugin_data.community?.is_open === 0,
    closed: ({ plugin_data: { community } = {} }) => community?.failed && `${community.failed}，已退款`,
    isToCome: ({ plugin_data }) => plugin_data.community?.is_arrived === 0,
    facts: ({ plugin_data }) => [['团购活动', plugin_data.community?.activity]],
    page: '/plugins/community/order/order?is_user=1',
  },
};
