import { defineStore } from 'pinia';

/** What the points storefront's pages hand to its checkout. */
export const useOrder = defineStore('order', {
  state: () => ({
    goodsList: [] as unknown[],
    coupon: {} as Record<string, unknown>,
    orderSubmit: [] as unknown[],
    buyNum: 0,
    orderesInfo: '' as unknown,
  }),
});
