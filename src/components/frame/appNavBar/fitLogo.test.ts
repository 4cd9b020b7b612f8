import { expect, test } from 'vitest';
import { fitLogo } from './fitLogo';

test.each([
  [200, 50, 100, 25],
  [50, 80, 33.75, 54],
  [60, 40, 60, 40],
  [400, 400, 54, 54],
])('a logo of %i by %i becomes %f by %f', (width, height, ...fitted) => {
  expect(fitLogo(width, height)).toEqual(fitted);
});
