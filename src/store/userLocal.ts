import { defineStore } from 'pinia';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { lastPlace, NOT_ALLOWED, NOT_FOUND } from '@/phone/lastPlace';
import { communitiesNear, toCommunity, type Community } from '@/resources/community/community';

/** Where the phone is, and which residential community is the person's. */
export const useUserLocal = defineStore('userLocal', {
  // The last known place holds until the phone is located.
  state: () => ({
    longitude: '' as number | '',
    latitude: '' as number | '',
    ...lastPlace(),
    hasLocal: Boolean(lastPlace()),
    /** The same for the person, once the phone was asked in vain. */
    whyNot: '',
    district: getStorageSync('district') as string,
    viliage: (getStorageSync('viliage') || null) as Community | null,
    /** The person has chosen the community; otherwise it is the nearest. */
    hasChosen: Boolean(getStorageSync('viliage')),
    residentialList: [] as Community[],
    /** How many are waiting for the phone to say where it is. */
    asking: 0,
  }),
  getters: {
    /** The phone may look, and finds nothing, as indoors: that is no refusal. */
    isLost: ({ whyNot }) => whyNot === NOT_FOUND,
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
    /** Locates the phone, or holds to where it was last; answers nothing where that isn't known, or it may not look. */
    async setUserLocal(patience?: number) {
      this.asking++;
      const position = await phone.locate(patience).catch((why) => {
        // Whatever else went wrong, a person who may be located is told nothing of it.
        this.whyNot = why === NOT_ALLOWED ? why : NOT_FOUND;
      });
      this.asking--;
      this.hasLocal = Boolean(position);
      if (!position) return;
      const { longitude, latitude, district, isOld } = position;
      this.$patch({ longitude, latitude, district, whyNot: '' });
      if (isOld) return position;
      setStorageSync('localtions', `${position.longitude}|${position.latitude}`);
      setStorageSync('district', position.district);
      removeStorageSync('rejectLocal');
      trigger('getLocation');
      // Another place has other communities around it.
      if (this.residentialList.length) this.setViliage().catch(() => {});
      return position;
    },
    /**
     * Just after the start nobody knows yet where the phone is. One that may not look says so at once, and who leaves
     * its question open isn't waited for.
     */
    async findLocal() {
      if (this.hasLocal) return;
      await Promise.race([this.setUserLocal(), new Promise((resolve) => setTimeout(resolve, 6000))]);
    },
    /** The person's own community, whatever else is near. */
    choose(community: Community) {
      this.viliage = community;
      this.hasChosen = true;
      setStorageSync('viliage', community);
    },
    /** Finds the communities around; the nearest becomes the person's, unless they have chosen. What is known stays when nobody can say. */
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
