import { centsOf } from '../../base/format';
import type { CartLine } from './cart';
import { minQuantity } from '../goods/goods';
import { saleEntry } from '../sale';

// The prices of lines in the cart, which depend on the lines that the user has selected, and the limits for quantities.

/** Whether two lines have the same goods in the same sale; their variants may differ. */
const areSameGoods = (one: CartLine, other: CartLine) =>
  one.goods_id === other.goods_id && one.sign === other.sign;
/** The number of pieces in these lines. */
export const piecesOf = (lines: CartLine[]) => lines.reduce((sum, { num }) => sum + num, 0);
/** The price of a piece that is ordered alone, in cents. In some sales pieces get cheaper if more are ordered. */
const singlePriceOf = ({ alone, price }: CartLine) => centsOf(alone ?? price);

/** The price of the lines that are ordered together, in cents; discounts on the whole order aren't included. */
export const costOf = (lines: CartLine[]) =>
  lines.reduce((cost, line, index) => {
    const { quantityPrice } = saleEntry(line.sign) ?? {};
    // `quantityPrice` takes off the sale's discount for large quantities. Most sales have none.
    if (!quantityPrice) return cost + centsOf(line.price) * line.num;
    // All variants of the same goods are priced together: the first of their lines adds the price of them all.
    const isFirstOfGoods = lines.findIndex((other) => areSameGoods(other, line)) === index;
    if (!isFirstOfGoods) return cost;
    const sameGoods = lines.filter((other) => areSameGoods(other, line));
    const centsWithoutDiscount = sameGoods.reduce((sum, other) => sum + singlePriceOf(other) * other.num, 0);
    return cost + quantityPrice(line, centsWithoutDiscount, piecesOf(sameGoods));
  }, 0);

/**
 * The price per piece of a line, in cents, if all the `ordered` lines are ordered together. They include `line`, unless
 * it is invalid.
 */
export function pieceCost(line: CartLine, ordered: CartLine[]) {
  const { quantityPrice } = saleEntry(line.sign) ?? {};
  if (!quantityPrice) return centsOf(line.price);
  const allPieces = piecesOf(ordered.filter((one) => areSameGoods(one, line)));
  // The price of 1 piece, with the discount for the quantity `allPieces`.
  return quantityPrice(line, singlePriceOf(line), 1, allPieces);
}

/**
 * The lines whose quantities decide the price of `line`. `selectedIds` are the ids of the selected lines.
 *
 * - If lines of the same goods are selected: these, and `line` itself.
 * - If none of them is selected: all lines of the same goods, as in the `price` that the mall has answered.
 */
export function linesPricedWith(line: CartLine, lines: CartLine[], selectedIds: number[]) {
  const sameGoods = lines.filter((other) => areSameGoods(other, line) && !other.invalid);
  const isSelected = ({ id }: CartLine) => selectedIds.includes(id);
  return sameGoods.some(isSelected)
    ? sameGoods.filter((other) => other === line || isSelected(other))
    : sameGoods;
}

export const maxQuantityText = ({ stock, unit = '' }: CartLine) => `最多可买${stock}${unit}`;
export const isTooMany = ({ stock = Infinity }: CartLine, num: number) => num > stock;

/**
 * The message if a line can't be ordered with its quantity; empty if it can. `ordered` are the lines that are ordered
 * together, with `line` itself: the minimum quantity counts for all variants of the same goods together.
 */
export function whyCannotOrder(line: CartLine, ordered: CartLine[]) {
  if (isTooMany(line, line.num)) return maxQuantityText(line);
  if (piecesOf(ordered.filter((one) => areSameGoods(one, line))) >= minQuantity(line)) return '';
  const minText = `${minQuantity(line)}${line.unit ?? ''}`;
  // Some sales have a message of their own.
  return saleEntry(line.sign)?.minQuantityText?.(minText) ?? `${minText}起售`;
}
