import { defineStore } from 'pinia';

export const useOrder = defineStore('order', {
  state: () => ({
    /** The courier's record for the mall's page about a parcel. */
    orderesInfo: '' as unknown,
    /** The id of the address that was chosen for the last pickup: the default for the next one. */
    pickupAddress: undefined as number | undefined,
  }),
});
