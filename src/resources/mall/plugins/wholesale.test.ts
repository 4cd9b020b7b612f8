/*
 * Checks `costInQuantity` with a table of terms; the price is in cents per piece, and the test
 * passes the undiscounted total for `num` pieces.
 */
import { expect, test } from 'vitest';
import { costInQuantity, type Wholesale } from './wholesale';

const terms = (type: 0 | 1, ...steps: [num: number, discount: number][]): Wholesale => ({
  rise_num: 10,
  type,
  wholesale_rules: steps.map(([num, discount]) => ({ num, discount })),
});
const rates = terms(0, [10, 9], [50, 8]);

test.each<[string, Wholesale, number, number, number]>([
  ['no step is reached', rates, 200, 5, 10_00],
  ['the last step that is reached counts', rates, 200, 60, 96_00],
  ['it is rounded once', rates, 115, 30, 31_05],
  ['a half cent goes up', terms(0, [1, 8.7]), 50, 1, 44],
  ['an amount comes off each piece', terms(1, [10, 0.5]), 300, 20, 50_00],
  ['more than the price doesn’t', terms(1, [10, 5]), 300, 20, 0],
  ['a step without a discount', terms(0, [10, 0]), 200, 20, 40_00],
])('%s', (_, terms, price, num, cost) => expect(costInQuantity(terms, price * num, num)).toBe(cost));
