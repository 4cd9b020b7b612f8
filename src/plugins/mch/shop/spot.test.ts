/*
 * Checks that a square button of 73 pixels is moved only as far as the window requires.
 */
import { expect, test } from 'vitest';
import { keepWithin } from './spot';

const [upright, aslant] = [
  { width: 390, height: 740 },
  { width: 844, height: 330 },
];
// Upright, x ends at 390 - 73 = 317 and y at 740 - 73 = 667.
test.each([
  [{ x: 300, y: 500 }, upright, { x: 300, y: 500 }],
  [{ x: -40, y: -1 }, upright, { x: 0, y: 0 }],
  [{ x: 380, y: 900 }, upright, { x: 317, y: 667 }],
  [{ x: 300, y: 500 }, aslant, { x: 300, y: 257 }],
  // A window smaller than the square.
  [
    { x: 300, y: 500 },
    { width: 50, height: 50 },
    { x: 0, y: 0 },
  ],
])('%o in %o', (spot, window, there) => expect(keepWithin(spot, 73, window)).toEqual(there));
