import { defineStore } from 'pinia';

/** What one mall page leaves for the next. */
export const useMallPage = defineStore('page', {
  state: () => ({
    coupon: { list: [] as unknown[], type: '' },
    query: null as Record<string, unknown> | null,
    scrollTop: 0,
  }),
});
