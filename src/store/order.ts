import { defineStore } from 'pinia';

/** The courier's record that the mall's page about a parcel shows. */
export const useOrder = defineStore('order', { state: () => ({ orderesInfo: '' as unknown }) });
