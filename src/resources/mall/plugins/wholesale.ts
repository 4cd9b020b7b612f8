import type { SaleEntry } from '../sale';

/** How some goods are sold in quantity; pieces of all their kinds count together. */
export interface Wholesale {
  /** The fewest that one can have. */
  rise_num: number;
  /** What a step's `discount` is. 0: the tenths of the price that are left. 1: what comes off each piece, in yuan. */
  type: 0 | 1;
  /** By rising `num`, the pieces that it takes. */
  wholesale_rules: { num: number; discount: number }[];
}

declare module '../sale' {
  interface SaleMarks {
    wholesaleGoods: Wholesale;
  }
}

/** The step that so many pieces reach: the last one counts. */
export const stepAt = ({ wholesale_rules }: Wholesale, num: number) =>
  wholesale_rules.findLast((step) => step.num <= num);

/**
 * What some pieces cost, in cents, that would cost `cents` by themselves, where `all` are taken together. It is rounded
 * once, for all of them.
 */
export function costInQuantity(terms: Wholesale, cents: number, num: number, all = num) {
  const hundredths = Math.round((stepAt(terms, all)?.discount ?? 0) * 100);
  if (!hundredths) return cents;
  return terms.type ? Math.max(0, cents - hundredths * num) : Math.round((cents * hundredths) / 1000);
}

export const leastText = (pieces: string) => `至少采购${pieces}`;

/** The more pieces, the cheaper. */
export const wholesale: SaleEntry = {
  tag: '商品批发',
  canKeep: true,
  video: false,
  says: ({ wholesaleGoods: terms, unit = '' }) => (terms ? `${terms.rise_num}${unit}起批` : ''),
  // What isn't sold in quantity any more still lies in carts.
  together: ({ wholesaleGoods: terms }, cents, num, all) =>
    terms ? costInQuantity(terms, cents, num, all) : cents,
  least: leastText,
};
