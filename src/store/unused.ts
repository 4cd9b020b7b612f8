import { defineStore } from 'pinia';

/**
 * Modules that the store has by name, and in which nobody keeps anything: pages hand over what the next one needs, and what
 * several know of a record is in `components/AREA`.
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
