import { defineStore } from 'pinia';

/** A mall home template. */
export const useIndex = defineStore('index', {
  state: () => ({ type: '', home_pages: {} as Record<string, unknown> }),
});
