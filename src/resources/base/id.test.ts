/*
 * Pins that ids beyond the safe integers stay texts, as rounding would change them.
 */
import { expect, test } from 'vitest';
import { idFrom } from './id';

test.each([
  ['12', 12],
  ['', 0],
  ['1867342190045679617', '1867342190045679617'],
  [undefined, NaN],
])('the id %j is %j', (said, id) => expect(idFrom(said)).toBe(id));
