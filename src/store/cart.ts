/*
 * Registers a Pinia store with empty state under the id `cart`.
 */
import { defineStore } from 'pinia';

export const useCart = defineStore('cart', { state: () => ({}) });
