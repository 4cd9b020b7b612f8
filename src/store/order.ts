import { defineStore } from 'pinia';

export const useOrder = defineStore('order', {
  state: () => ({
    /** The courier's record that the mall's page about a parcel shows. */
    orderesInfo: '' as unknown,
    /** The entry of the address book that was chosen for a pickup: later ones begin with it. */
    pickupAddress: undefined as number | undefined,
  }),
});
