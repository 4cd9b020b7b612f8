/*
 * Checks `flashPrice` for both types: 1699.15 cents round to 1699, and discounts above the price
 * give 0.
 */
import { expect, test } from 'vitest';
import { flashPrice } from './flashSale';

test.each([
  [1, '8', 2990, 2392],
  [1, '8.5', 1999, 1699],
  [2, '20.00', 12900, 10900],
  [2, '19.90', 1000, 0],
] as const)('a discount of type %i and %s on %i cents: %i', (discount_type, min_discount, cents, costs) => {
  expect(flashPrice({ discount_type, min_discount }, cents)).toBe(costs);
});
