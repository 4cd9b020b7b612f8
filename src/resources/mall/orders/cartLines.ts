import { centsOf } from '../../base/format';
import type { CartLine } from './cart';
import { leastOf } from '../goods/goods';
import { saleEntry } from '../sale';

const isSame = (one: CartLine, other: CartLine) => one.goods_id === other.goods_id && one.sign === other.sign;
export const piecesOf = (lines: CartLine[]) => lines.reduce((sum, { num }) => sum + num, 0);
const aloneOf = ({ alone, price }: CartLine) => centsOf(alone ?? price);

/** What some lines cost that are ordered together, in cents; what comes off the whole order is known with it. */
export const costOf = (lines: CartLine[]) =>
  lines.reduce((cost, line, at) => {
    const { together } = saleEntry(line.sign) ?? {};
    if (!together) return cost + centsOf(line.price) * line.num;
    if (lines.findIndex((one) => isSame(one, line)) < at) return cost;
    const all = lines.filter((one) => isSame(one, line));
    const cents = all.reduce((sum, one) => sum + aloneOf(one) * one.num, 0);
    return cost + together(line, cents, piecesOf(all));
  }, 0);

/** What a piece of a line costs that is ordered with others, in cents. */
export function pieceCost(line: CartLine, ordered: CartLine[]) {
  const all = piecesOf(ordered.filter((one) => isSame(one, line)));
  return saleEntry(line.sign)?.together?.(line, aloneOf(line), 1, all) ?? centsOf(line.price);
}

/** The lines that count for one of them: those that are ticked with it, or all of its goods as long as none is. */
export function orderedWith(line: CartLine, lines: CartLine[], ticked: number[]) {
  const same = lines.filter((one) => isSame(one, line) && !one.invalid);
  const chosen = same.filter(({ id }) => ticked.includes(id));
  return chosen.length ? same.filter((one) => one === line || chosen.includes(one)) : same;
}

export const mostText = ({ stock, unit = '' }: CartLine) => `最多可买${stock}${unit}`;
export const isTooMany = ({ stock = Infinity }: CartLine, num: number) => num > stock;

/**
 * What keeps a line from being ordered as it is; all kinds that are ordered in the same sale have to reach the fewest that
 * are sold.
 */
export function whyNotYet(line: CartLine, ordered: CartLine[]) {
  if (isTooMany(line, line.num)) return mostText(line);
  if (piecesOf(ordered.filter((one) => isSame(one, line))) >= leastOf(line)) return '';
  const least = `${leastOf(line)}${line.unit ?? ''}`;
  return saleEntry(line.sign)?.least?.(least) ?? `${least}起售`;
}
