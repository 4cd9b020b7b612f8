/*
 * Checks the rules that each split must keep, not the exact shares, so rounding may favour any
 * line.
 */
import { expect, test } from 'vitest';
import { splitByCost } from './shares';

test.each([
  [10_00, [66_66, 19_90]],
  [2, [1, 1, 1]],
  [1, [33, 33, 33]],
  [0, [5_00]],
  [9_99, [10_00, 0, 1]],
])('a discount of %i on %j is split exactly, and no share exceeds its line', (off, costs) => {
  const parts = splitByCost(off, costs);
  expect(parts.reduce((sum, part) => sum + part, 0)).toBe(off);
  // For a line that costs 0, both bounds together allow only 0.
  parts.forEach((part, at) => expect(part >= 0 && part <= costs[at]!).toBe(true));
});
