import type { SaleEntry } from '../sale';

/** The terms for goods that are sold in quantity; the pieces of all variants count together. */
export interface Wholesale {
  /** The minimum quantity. */
  rise_num: number;
  /** The meaning of `discount`: 0 the price in tenths of the usual one, 1 the discount per piece in yuan. */
  type: 0 | 1;
  /** The steps, with their minimum quantity `num` in ascending order. */
  wholesale_rules: { num: number; discount: number }[];
}

declare module '../sale' {
  interface SaleMarks {
    /** The terms for larger quantities. */
    wholesaleGoods: Wholesale;
  }
}

/** The step that applies to a quantity: the highest one that it reaches. */
export const stepAt = ({ wholesale_rules }: Wholesale, num: number) =>
  wholesale_rules.findLast((step) => step.num <= num);

/**
 * The price of `num` pieces of a variant in cents. `cents` is their price without a discount, and `allPieces` the
 * quantity that decides the discount: the pieces of all variants that are ordered together. The result is rounded once,
 * and not for each piece.
 */
export function costInQuantity(terms: Wholesale, cents: number, num: number, allPieces = num) {
  // Calculated without fractions: a discount has at most two decimals.
  const hundredths = Math.round((stepAt(terms, allPieces)?.discount ?? 0) * 100);
  // The quantity reaches no step, or its step has no discount.
  if (!hundredths) return cents;
  // Hundredths of a yuan are cents; hundredths of a tenth are thousandths of the price.
  const isInYuan = Boolean(terms.type);
  return isInYuan ? Math.max(0, cents - hundredths * num) : Math.round((cents * hundredths) / 1000);
}

/** The message if the quantity is below the minimum; `pieces` has the number and the unit. */
export const minQuantityText = (pieces: string) => `至少采购${pieces}`;

/** Wholesale: goods that are cheaper in larger quantities. */
export const wholesale: SaleEntry = {
  tag: '商品批发',
  // The goods still exist after the sale.
  canBeFavourite: true,
  // A tap on the goods always opens their page, and never their video first.
  video: false,
  listText: ({ wholesaleGoods: terms, unit = '' }) => (terms ? `${terms.rise_num}${unit}起批` : ''),
  // A cart may contain goods that aren't sold in quantity any more.
  quantityPrice: ({ wholesaleGoods: terms }, cents, num, allPieces) =>
    terms ? costInQuantity(terms, cents, num, allPieces) : cents,
  minQuantityText,
};
