/*
 * Registers a Pinia store under the id `pagination`; `year` starts at 1.
 */
import { defineStore } from 'pinia';

export const usePagination = defineStore('pagination', { state: () => ({ year: 1 }) });
