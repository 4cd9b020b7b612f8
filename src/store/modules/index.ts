/*
 * Keeps a template's type together with its pages; the one action sets both at once, so they stay
 * a matching pair.
 */
import { defineStore } from 'pinia';

/** A mall home template. */
export const useIndex = defineStore('index', {
  state: () => ({ type: '', home_pages: {} as Record<string, unknown> }),
  actions: {
    getHomePages({ type, home_pages }: { type: string; home_pages: Record<string, unknown> }) {
      Object.assign(this, { type, home_pages });
    },
  },
});
