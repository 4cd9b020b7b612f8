import { expect, test } from 'vitest';
import { leastFor } from './composition';

test('a bundle costs all of its goods, or the first with the cheapest of the others', () => {
  const goods = [7700, 2990, 2890];
  expect([leastFor(1, goods), leastFor(2, goods)]).toEqual([7700 + 2990 + 2890, 7700 + 2890]);
});
