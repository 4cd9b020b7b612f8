/*
 * Checks how counts are shortened for the user center, and which of several minimums decides the
 * height of its user block.
 */
import { expect, test } from 'vitest';
import { handleNumber, userHeight } from './centerBlocks';
import type { UserBlock } from './userCenter';

// Rounding to cents comes first: 999.996 becomes 1000 and gets a comma. Above 10,000 the tenths
// are cut off, not rounded, so 19,999 gives "1.9w".
test.each<[string, unknown[]]>([
  ['0', [0, -5, '', 'many', undefined, 0.004]],
  ['12', [12, '12.00']],
  ['12.50', [12.5]],
  ['999.99', [999.99]],
  ['1,000', [1000, 999.996]],
  ['1,234.50', [1234.5, '1234.5']],
  ['9,999', [9999]],
  ['10000', [10_000, 9999.996]],
  ['1.0w', [10_000.5]],
  ['1.9w', [19_999]],
  ['12.3w', [123_456.78]],
])('%s is written for %j', (text, counts) =>
  expect(counts.map(handleNumber)).toEqual(counts.map(() => text)),
);

const button = { status: 1, mode: 1, top_margin: 300 };
// In the first row the background needs 300 - (176 - 88) = 212, so the minimum 200 + 88 = 288
// wins. The address button needs 300 + 56 + 20 = 376.
test.each<[UserBlock, number, number]>([
  [{ bg_style: 1, bg_height: 300, top_size: 100 }, 88, 288],
  [{ bg_style: 1, bg_height: 300, top_size: 100 }, 0, 200],
  [{ bg_style: '2', bg_height: 300, img_height: '600' }, 0, 424],
  [{ top_style: 2, top_size: 100, top_margin: 60 }, 0, 270],
  [{ top_style: 3, top_size: 200, top_margin: 60 }, 0, 320],
  [{ top_size: 100, address: button }, 20, 376],
  [{ top_size: 100, address: { ...button, mode: 2 } }, 0, 200],
])('the user block %j below a bar of %i has the height %i', (block, nav, height) =>
  expect(userHeight(block, nav)).toBe(height),
);
