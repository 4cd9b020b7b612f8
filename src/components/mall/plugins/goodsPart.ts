import type { Component } from 'vue';

const parts = import.meta.glob<Component>('./*/Goods*.vue', { eager: true, import: 'default' });

/**
 * What a sale shows on the page of some goods, whose record it is given: below the price, as a card after the facts, or
 * in place of the foot.
 */
export const goodsPart = (sale: string, place: 'GoodsPrice' | 'GoodsCard' | 'GoodsFoot') =>
  parts[`./${sale}/${place}.vue`];
