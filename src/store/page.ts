import { defineStore } from 'pinia';

/** State that pages of the mall share. The app only uses `coupon`. */
export const useMallPage = defineStore('page', {
  state: () => ({
    /**
     * The coupons that the mall has just given to the user, until the dialog with them is closed. `type` is "register"
     * if they are for a new user.
     */
    coupon: { list: [] as unknown[], type: '' },
    query: null as Record<string, unknown> | null,
    scrollTop: 0,
  }),
});
