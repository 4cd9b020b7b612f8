/*
 * Checks the calendar's date arithmetic where months of different lengths and years meet.
 */
import { expect, test } from 'vitest';
import { addMonths, weeksOf } from './month';

test('a month is whole weeks from Sunday on', () => {
  const weeks = weeksOf('2026-12-24');
  expect(weeks.map(([sunday]) => sunday)).toEqual([
    '2026-11-29',
    '2026-12-06',
    '2026-12-13',
    '2026-12-20',
    '2026-12-27',
  ]);
  expect(weeks.at(-1)!.at(-1)).toBe('2027-01-02');
  expect(new Set(weeks.flat()).size).toBe(35);
});

test('a month has as many weeks as it needs', () => {
  expect(weeksOf('2026-02-01')).toHaveLength(4);
  // August 2026 begins on a Saturday: 6 days before it plus its 31 make 37, which takes 6 weeks.
  expect(weeksOf('2026-08-31')).toHaveLength(6);
  expect(weeksOf('2028-02-10').flat()).toContain('2028-02-29');
});

test('a day keeps its date in other months as far as they have it', () => {
  expect(addMonths('2026-12-24', 1)).toBe('2027-01-24');
  expect(addMonths('2026-01-15', -1)).toBe('2025-12-15');
  expect(addMonths('2026-03-31', -1)).toBe('2026-02-28');
  // 13 months on is February of the next year, whose 28 days cap the 31.
  expect(addMonths('2026-01-31', 13)).toBe('2027-02-28');
});
