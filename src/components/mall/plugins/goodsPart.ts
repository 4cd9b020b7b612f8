import type { Component } from 'vue';

const parts = import.meta.glob<Component>('./*/Goods*.vue', { eager: true, import: 'default' });

/**
 * The widget that a sale adds to the page of goods, if it has one for this place. `GoodsPrice` and `GoodsCard` are
 * cards, and get the goods' record: `GoodsPrice` is below the card with price and name, `GoodsCard` below the one with
 * limits and delivery. `GoodsWon` replaces the whole page, for goods that the user has won in the sale.
 */
export const goodsPart = (sale: string, place: 'GoodsPrice' | 'GoodsCard' | 'GoodsWon') =>
  parts[`./${sale}/${place}.vue`];
