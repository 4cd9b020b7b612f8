import { defineStore } from 'pinia';

/**
 * Modules that belong to the store's fixed interface, like names that come from outside, but that the app doesn't use:
 * pages pass data to the next one directly, and shared state of a record is in `components/AREA`.
 */
export const useShare = defineStore('share', { state: () => ({}) });

export const useCart = defineStore('cart', { state: () => ({}) });

export const useOrderSubmit = defineStore('orderSubmit', {
  state: () => ({ formData: { list: [] as unknown[] }, mchNoCouponStatusList: [] as unknown[] }),
});

export const useIndex = defineStore('index', {
  state: () => ({ type: '', home_pages: {} as Record<string, unknown> }),
});

export const usePagination = defineStore('pagination', { state: () => ({ year: 1 }) });

export const useScanCode = defineStore('scanCode', { state: () => ({ userCoupon: null as unknown }) });

export const useHouse = defineStore('house', {
  state: () => ({ gethouse: {} as Record<string, unknown> }),
});
