import { defineStore } from 'pinia';
import type { Address } from '@/resources/account/address';

/** What the points storefront's pages hand to its checkout. */
export const useOrder = defineStore('order', {
  state: () => ({
    goodsList: [] as unknown[],
    /** The address last chosen in the address book. */
    addressInfo: null as Address | null,
    coupon: {} as Record<string, unknown>,
    orderSubmit: [] as unknown[],
    buyNum: 0,
    orderesInfo: '' as unknown,
  }),
});
