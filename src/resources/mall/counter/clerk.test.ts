/*
 * Checks that spaces are dropped before the digits are matched, while a letter or empty text gives
 * undefined.
 */
import { expect, test } from 'vitest';
import { parsePayCode } from './clerk';

test('a pay code consists of any number of digits', () => {
  expect(['2816 0437 9125', '130123456789012345', '28 a', ''].map(parsePayCode)).toEqual([
    '281604379125',
    '130123456789012345',
    undefined,
    undefined,
  ]);
});
