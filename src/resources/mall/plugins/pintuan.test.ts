/*
 * Checks that seconds, a date and a Unix time in milliseconds all give the same remaining time.
 */
import { expect, test } from 'vitest';
import { secondsLeft } from './pintuan';
import { timeChange } from '../../base/format';
import { HOUR } from '../../base/time';

// The clock runs on after the table is built, hence the tolerance.
test.each([3600, '3600', timeChange(Date.now() + HOUR), String(Date.now() + HOUR)])(
  'the remaining time %s is an hour',
  (told) => expect(Math.abs(secondsLeft(told) - 3600)).toBeLessThan(60),
);
