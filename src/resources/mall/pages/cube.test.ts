/*
 * Checks that places given in per cent or in layout units become CSS percentages that stay within
 * the cube.
 */
import { expect, test } from 'vitest';
import { positionStyles } from './cube';

const at = (left: number, top: number, width: number, height: number) => ({
  left: `${left}%`,
  top: `${top}%`,
  width: `${width}%`,
  height: `${height}%`,
});

// One size above 100 makes all places count as layout units: the small one gets 75 / 750 = 10% and
// 80 / 400 = 20%.
test.each([
  ['per cent', [{ left: 50, top: '0', width: '50%', height: 100 }], [at(50, 0, 50, 100)]],
  [
    'layout units, also of the small ones beside a large one',
    [
      { left: 0, top: 0, width: 75, height: 80 },
      { left: 375, top: 0, width: 375, height: 400 },
    ],
    [at(0, 0, 10, 20), at(50, 0, 50, 100)],
  ],
  ['what would reach out of the cube', [{ left: 80, top: 90, width: 60, height: 60 }], [at(80, 90, 20, 10)]],
])('positions on a cube: %s', (_, places, read) => expect(positionStyles(places, 400)).toEqual(read));
