/*
 * Tracks the phone's position and the communities around it. `setUserLocal` locates the phone and
 * lets `setPosition` fill the state and the storage; `setViliage` then searches with the
 * coordinates in the state, so it needs a position first. The markers follow from the communities
 * found.
 */
import { defineStore } from 'pinia';
import { nearbyCommunities, type Community } from '@/resources/community';
import { removeStorageSync, setStorageSync } from '@/core/storage';
import { phone, type Position } from '@/phone';

/** Where the phone is, and which residential community is the person's. */
export const useUserLocal = defineStore('userLocal', {
  state: () => ({
    longitude: '' as number | '',
    latitude: '' as number | '',
    hasLocal: false,
    district: '',
    viliage: null as Community | null,
    residentialList: [] as Community[],
  }),
  getters: {
    markers: (state) =>
      state.residentialList.map(({ id, latitude, longitude, housingName }) => ({
        ...{ id, latitude, longitude, title: housingName },
        ...{ iconPath: '/static/image/map/map.png', width: 31, height: 49 },
      })),
  },
  actions: {
    setPosition({ longitude, latitude, district }: Position) {
      this.$patch({ hasLocal: true, longitude, latitude, district });
      // Longitude comes first: 116.4 and 39.9 are stored as "116.4|39.9".
      setStorageSync('localtions', `${longitude}|${latitude}`);
      setStorageSync('district', district);
    },
    /** Locates the phone; false when it refuses. */
    async setUserLocal() {
      try {
        this.setPosition(await phone.locate());
        removeStorageSync('rejectLocal');
      } catch {
        // Only the flag changes: coordinates from an earlier success stay in the state.
        this.hasLocal = false;
      }
      return this.hasLocal;
    },
    /** Finds the communities around; the nearest becomes the person's. */
    async setViliage() {
      const found = await nearbyCommunities(this.longitude, this.latitude);
      // An empty answer keeps the previous community and list.
      if (!found.length) return;
      this.viliage = found[0]!;
      this.residentialList = found;
    },
  },
});
