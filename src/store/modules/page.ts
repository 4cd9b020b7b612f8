/*
 * Keeps coupons, a query and a scroll offset, each replaced whole by its own action. Nothing here
 * clears them after reading: a value stays until the next call overwrites it.
 */
import { defineStore } from 'pinia';

/** What one mall page leaves for the next. */
export const usePage = defineStore('page', {
  state: () => ({
    coupon: { list: [] as unknown[], type: '' },
    query: null as Record<string, unknown> | null,
    scrollTop: 0,
  }),
  actions: {
    actionSetCoupon(coupon: { list: unknown[]; type: string }) {
      this.coupon = coupon;
    },
    actionSetQeury(query: Record<string, unknown> | null) {
      this.query = query;
    },
    actionSetScrollTop(offset: number) {
      this.scrollTop = offset;
    },
  },
});
