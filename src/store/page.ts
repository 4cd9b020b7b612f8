import { defineStore } from 'pinia';

/** Data that a page of the mall passes to the next. */
export const useMallPage = defineStore('page', {
  state: () => ({
    coupon: { list: [] as unknown[], type: '' },
    query: null as Record<string, unknown> | null,
    scrollTop: 0,
  }),
});
