/*
 * Checks the first delivery day and the two after it for each rhythm, by feeding the result of
 * `firstDelivery` into `deliveryDays`.
 */
import { expect, test } from 'vitest';
import { deliveryDays, firstDelivery, type Rhythm } from './weeklyBuyDays';

// 2026-12-24 is a Thursday.
test.each<[string, Rhythm, number, string, string[]]>([
  [
    'Friday is tomorrow',
    { week_type: 1, month: [] },
    5,
    '2026-12-24',
    ['2027-01-01', '2027-01-08', '2027-01-15'],
  ],
  [
    'Saturday leaves a day',
    { week_type: 2, month: [] },
    6,
    '2026-12-24',
    ['2026-12-26', '2027-01-09', '2027-01-23'],
  ],
  [
    'Sunday is the last',
    { week_type: 1, month: [] },
    7,
    '2026-12-24',
    ['2026-12-27', '2027-01-03', '2027-01-10'],
  ],
  ['short months', { week_type: 3, month: [] }, 31, '2026-12-30', ['2027-01-31', '2027-02-28', '2027-03-31']],
  [
    'the 30th stays it',
    { week_type: 3, month: [] },
    30,
    '2027-02-01',
    ['2027-02-28', '2027-03-30', '2027-04-30'],
  ],
  [
    'fixed days',
    { week_type: 6, month: [5, 15, 25] },
    15,
    '2026-12-24',
    ['2027-01-15', '2027-01-25', '2027-02-05'],
  ],
  [
    'two in a short month',
    { week_type: 6, month: [28, 30] },
    30,
    '2027-01-29',
    ['2027-02-28', '2027-03-28', '2027-03-30'],
  ],
])('%s', (_, rhythm, key, today, days) => {
  // Two days after Thursday the 24th is Saturday, so Friday needs (5 - 6 + 7) % 7 = 6 more days:
  // 2027-01-01. In February the days 28 and 30 both fall on the 28th, which is listed once because
  // the next date must be later than the previous one.
  expect(deliveryDays(rhythm, key, 3, firstDelivery(rhythm, key, today))).toEqual(days);
});
