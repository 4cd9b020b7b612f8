import { defineStore } from 'pinia';
import type { Station } from '@/resources/recycling/station';

/** The station that its owner worked on last. */
export const useRecycleSite = defineStore('recycleSite', {
  state: () => ({ currentSite: {} as Partial<Station> }),
});
