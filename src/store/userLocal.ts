import { defineStore } from 'pinia';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { lastPlace, NOT_ALLOWED, NOT_FOUND } from '@/phone/lastPlace';
import { communitiesNear, toCommunity, type Community } from '@/resources/community/community';

/** The phone's position, and the user's residential community. */
export const useUserLocal = defineStore('userLocal', {
  // The last known position is used until the phone is located.
  state: () => ({
    longitude: '' as number | '',
    latitude: '' as number | '',
    ...lastPlace(),
    /** The position may be used. False after a failure, even if `longitude` and `latitude` have an earlier one. */
    hasLocal: Boolean(lastPlace()),
    /** A message for the user: why the phone couldn't be located. */
    whyNot: '',
    district: getStorageSync('district') as string,
    viliage: (getStorageSync('viliage') || null) as Community | null,
    /** The user has chosen the community; otherwise it is the nearest one. */
    hasChosen: Boolean(getStorageSync('viliage')),
    residentialList: [] as Community[],
    /** The number of pending requests to locate the phone. */
    asking: 0,
  }),
  getters: {
    /** The app may locate the phone, but finds no position, as indoors. */
    isLost: ({ whyNot }) => whyNot === NOT_FOUND,
    /** The communities nearby, as markers for `<app-map>`. */
    markers: (state) =>
      state.residentialList.map(({ id, latitude, longitude, housingName }) => ({
        id,
        latitude,
        longitude,
        title: housingName,
        iconPath: '/static/image/map/map.png',
        width: 31,
        height: 49,
      })),
  },
  actions: {
    /**
     * Locates the phone, within `patience` ms if an earlier position is known, which is then used. Returns undefined if
     * there is no position, or the app isn't allowed to locate the phone.
     */
    async setUserLocal(patience?: number) {
      this.asking++;
      const position = await phone.locate(patience).catch((why) => {
        // Any other error counts as "not found".
        this.whyNot = why === NOT_ALLOWED ? why : NOT_FOUND;
      });
      this.asking--;
      this.hasLocal = Boolean(position);
      if (!position) return;
      const { longitude, latitude, district, isOld } = position;
      this.$patch({ longitude, latitude, district, whyNot: '' });
      // The last known position, which is stored already.
      if (isOld) return position;
      // `lastPlace` reads this.
      setStorageSync('localtions', `${position.longitude}|${position.latitude}`);
      setStorageSync('district', position.district);
      // The app may locate the phone now: forget an earlier refusal (`phone/locationRefusal.ts`).
      removeStorageSync('rejectLocal');
      trigger('getLocation');
      // At another position, other communities are near.
      if (this.residentialList.length) this.setViliage().catch(() => {});
      return position;
    },
    /**
     * Waits for the phone's position just after the start, but at most 6 seconds: the user may leave the phone's
     * question for the permission unanswered.
     */
    async findLocal() {
      if (this.hasLocal) return;
      await Promise.race([this.setUserLocal(), new Promise((resolve) => setTimeout(resolve, 6000))]);
    },
    /** Sets the community that the user has chosen, even if others are nearer. */
    choose(community: Community) {
      this.viliage = community;
      this.hasChosen = true;
      setStorageSync('viliage', community);
    },
    /**
     * Loads the communities nearby. The nearest becomes the user's, unless they have chosen one. If the request fails
     * or finds none, the known communities stay.
     */
    async setViliage() {
      const { longitude, latitude } = this;
      const rows = await ask(communitiesNear, { longitude, latitude }).catch((error) => {
        if (!this.residentialList.length) throw error;
        return null;
      });
      if (!rows?.length) return;
      this.residentialList = rows.map(toCommunity);
      if (!this.hasChosen) this.viliage = this.residentialList[0]!;
    },
  },
});
