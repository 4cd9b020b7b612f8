import { defineStore } from 'pinia';
import type { Station } from '@/resources/recycling/station';

/** The recycling station that its owner has opened last. */
export const useRecycleSite = defineStore('recycleSite', {
  state: () => ({ currentSite: {} as Partial<Station> }),
});
