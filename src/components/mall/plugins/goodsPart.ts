import type { Component } from 'vue';

const parts = import.meta.glob<Component>('./*/Goods*.vue', { eager: true, import: 'default' });

/**
 * What a sale shows on the page of some goods, whose record it is given: below the price, or as a card after the facts.
 * Where it has brought them to somebody, the whole page is its own.
 */
export const goodsPart = (sale: string, place: 'GoodsPrice' | 'GoodsCard' | 'GoodsWon') =>
  parts[`./${sale}/${place}.vue`];
