import { defineStore } from 'pinia';
import type { Station } from '@/resources/recycling/station';

/** The stations of a station owner, and the one at work on. */
export const useRecycleSite = defineStore('recycleSite', {
  state: () => ({ siteList: [] as Station[], currentSite: {} as Partial<Station> }),
  actions: {
    /** The first of an owner's stations is the one at work on until they choose another. */
    hold(stations: Station[]) {
      this.siteList = stations;
      this.currentSite = stations[0]!;
    },
  },
});
