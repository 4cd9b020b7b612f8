import { defineStore } from 'pinia';
import type { Station } from '@/resources/station';

/** The stations of a station owner, and the one at work on. */
export const useRecycleSite = defineStore('recycleSite', {
  state: () => ({ siteList: [] as Station[], currentSite: {} as Partial<Station> }),
});
