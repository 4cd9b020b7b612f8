import { defineStore } from 'pinia';

export const useOrder = defineStore('order', {
  state: () => ({
    /** Meant for a parcel's tracking data. The app doesn't use this field: the page of a parcel loads them itself. */
    orderesInfo: '' as unknown,
    /** The id of the address that was chosen for the last pickup: the default for the next one. */
    pickupAddress: undefined as number | undefined,
  }),
});
