import { centsOf } from '../../base/format';
import type { CartLine } from './cart';
import { minQuantity } from '../goods/goods';
import { saleEntry } from '../sale';

const areSameGoods = (one: CartLine, other: CartLine) =>
  one.goods_id === other.goods_id && one.sign === other.sign;
export const piecesOf = (lines: CartLine[]) => lines.reduce((sum, { num }) => sum + num, 0);
/** The price of a single piece, in cents: in some sales pieces get cheaper if more are ordered. */
const singlePriceOf = ({ alone, price }: CartLine) => centsOf(alone ?? price);

/** The price of the lines that are ordered together, in cents; discounts on the whole order aren't included. */
export const costOf = (lines: CartLine[]) =>
  lines.reduce((cost, line, at) => {
    const { together } = saleEntry(line.sign) ?? {};
    // In most sales the price doesn't depend on the quantity.
    if (!together) return cost + centsOf(line.price) * line.num;
    // All variants of the same goods are priced together, at the first of their lines.
    if (lines.findIndex((one) => areSameGoods(one, line)) < at) return cost;
    const sameGoods = lines.filter((one) => areSameGoods(one, line));
    const cents = sameGoods.reduce((sum, one) => sum + singlePriceOf(one) * one.num, 0);
    return cost + together(line, cents, piecesOf(sameGoods));
  }, 0);

/** The price per piece of a line if all the `ordered` lines are ordered together, in cents. */
export function pieceCost(line: CartLine, ordered: CartLine[]) {
  const allPieces = piecesOf(ordered.filter((one) => areSameGoods(one, line)));
  return saleEntry(line.sign)?.together?.(line, singlePriceOf(line), 1, allPieces) ?? centsOf(line.price);
}

/**
 * The lines that count for a line's price: itself and the selected ones (`ticked`) of the same goods, or if none of
 * these is selected, all of them.
 */
export function linesPricedWith(line: CartLine, lines: CartLine[], ticked: number[]) {
  const same = lines.filter((one) => areSameGoods(one, line) && !one.invalid);
  const chosen = same.filter(({ id }) => ticked.includes(id));
  return chosen.length ? same.filter((one) => one === line || chosen.includes(one)) : same;
}

export const maxQuantityText = ({ stock, unit = '' }: CartLine) => `最多可买${stock}${unit}`;
export const isTooMany = ({ stock = Infinity }: CartLine, num: number) => num > stock;

/**
 * The message if a line can't be ordered with this quantity; empty if it can. The minimum quantity counts for all
 * variants of the same goods together.
 */
export function whyCannotOrder(line: CartLine, ordered: CartLine[]) {
  if (isTooMany(line, line.num)) return maxQuantityText(line);
  if (piecesOf(ordered.filter((one) => areSameGoods(one, line))) >= minQuantity(line)) return '';
  const least = `${minQuantity(line)}${line.unit ?? ''}`;
  return saleEntry(line.sign)?.least?.(least) ?? `${least}起售`;
}
