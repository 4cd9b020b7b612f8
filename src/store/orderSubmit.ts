import { defineStore } from 'pinia';

/** What the person filled in on the mall's order form, by merchant. */
export const useOrderSubmit = defineStore('orderSubmit', {
  state: () => ({ formData: { list: [] as unknown[] }, mchNoCouponStatusList: [] as unknown[] }),
});
