import { defineStore } from 'pinia';

/** A house on its way from one page to the next. */
export const useHouse = defineStore('house', {
  state: () => ({ gethouse: {} as Record<string, unknown> }),
});
