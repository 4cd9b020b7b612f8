import { defineStore } from 'pinia';

/** The coupon chosen for a payment by scanned code. */
export const useScanCode = defineStore('scanCode', {
  state: () => ({ userCoupon: null as unknown }),
});
