import { defineStore } from 'pinia';
import { nearbyCommunities, type Community } from '@/resources/community/community';
import { trigger } from '@/core/events';
import { removeStorageSync, setStorageSync } from '@/core/storage';
import { phone } from '@/phone';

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
    /** Locates the phone; false when it or the person refuses. */
    async setUserLocal() {
      const position = await phone.locate().catch(() => undefined);
      this.hasLocal = Boolean(position);
      if (!position) return false;
      this.$patch(position);
      setStorageSync('localtions', `${position.longitude}|${position.latitude}`);
      setStorageSync('district', position.district);
      removeStorageSync('rejectLocal');
      trigger('getLocation');
      return true;
    },
    /** Finds the communities around; the nearest becomes the person's. What is known stays when nobody can say. */
    async setViliage() {
      const found = await nearbyCommunities(this.longitude, this.latitude).catch((error) => {
        if (!this.residentialList.length) throw error;
        return [];
      });
      if (!found.length) return;
      this.viliage = found[0]!;
      this.residentialList = found;
    },
  },
});
