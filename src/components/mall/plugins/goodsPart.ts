import type { Component } from 'vue';

const parts = import.meta.glob<Component>('./*/Goods*.vue', { eager: true, import: 'default' });

/**
 * The widget that a sale adds to the page of goods: below the price, or as a card after the facts. `GoodsWon` replaces
 * the whole page, for goods that the user has won in the sale. The widget gets the record of the goods.
 */
export const goodsPart = (sale: string, place: 'GoodsPrice' | 'GoodsCard' | 'GoodsWon') =>
  parts[`./${sale}/${place}.vue`];
