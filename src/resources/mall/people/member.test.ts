/*
 * Checks how spending turns into a level, a progress and a missing amount, and how member prices
 * are rounded.
 */
import { expect, test } from 'vitest';
import { levelFor, memberPrice, missingFor, progressTo, type MemberLevel } from './member';

const levels = [500, 1000].map((money, at) => ({ level: at + 1, money: `${money}.00` }) as MemberLevel);

// 499.99 of 1000 yuan is 49.999 percent, which is rounded down to 49.
test.each([
  [0, 0, 0, '1000.00'],
  [499_99, 0, 49, '500.01'],
  [500_00, 1, 50, '500.00'],
  [999_99, 1, 99, '0.01'],
  [1000_00, 2, 100, '0.00'],
  [88_888_00, 2, 100, '0.00'],
])('%i cents spent reach level %i, and %i%% of the second', (cents, level, done, missing) => {
  const [spent, second] = [(cents / 100).toFixed(2), levels[1]!];
  expect([levelFor(levels, cents), progressTo(second, spent), missingFor(second, spent)]).toEqual([
    level,
    done,
    missing,
  ]);
});

test('members pay whole cents', () => {
  // 33_33 * 9.8 / 10 is 3266.34; one cent gives 0.98, which rounds back to 1.
  expect([1, 33_33, 60_00].map((cents) => memberPrice(cents, { discount: '9.8' }))).toEqual([
    1, 32_66, 58_80,
  ]);
});
