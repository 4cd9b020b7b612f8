/*
 * Registers a Pinia store with empty state under the id `share`.
 */
import { defineStore } from 'pinia';

export const useShare = defineStore('share', { state: () => ({}) });
