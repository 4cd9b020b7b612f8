/*
 * Checks how much can be cashed out at once, and how days that are split between pages are joined.
 */
import { expect, test } from 'vitest';
import { joinDays, mostNow, type CashDay } from './cashOut';

// An empty `surplusCash` leaves `cash_max_day` to decide, so the fourth row gives 60, while a zero
// in it blocks everything.
test.each([
  ['80.00', '50.00', '100.00', '50.00'],
  ['80.00', '100.00', '100.00', '80'],
  ['80.00', '', '-1', '80'],
  ['80.00', '', '60', '60'],
  // Nothing is left: that isn't the same as no limit.
  ['80.00', '0.00', '100.00', ''],
  ['80.00', 0, '100.00', ''],
  ['0.00', '', '-1', ''],
])('of %s yuan, with %j left for today of %s: %s', (free, surplusCash, cash_max_day, most) =>
  expect(mostNow(free, { surplusCash: surplusCash as string, cash_max_day })).toBe(most),
);

test('a day that goes on with the next page stands there once', () => {
  const day = (date: string, ...ids: number[]) => ({ date, list: ids.map((id) => ({ id })) }) as CashDay;
  // Id 6 ends one page and starts the next, so it must be kept once.
  const pages = [day('12-24', 9, 8), day('12-23', 7, 6), day('12-23', 6, 5), day('12-22', 4)];
  expect(joinDays(pages)).toEqual([day('12-24', 9, 8), day('12-23', 7, 6, 5), day('12-22', 4)]);
});
