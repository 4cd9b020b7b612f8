/*
 * Checks the begin and end that `periodOf` counts back from a faked clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { periodOf, periods } from './periods';

afterEach(() => void vi.useRealTimers());

test.each([
  ['汇总', '', ''],
  ['今日', '2027-01-03 00:00', '2027-01-03 23:59'],
  ['昨日', '2027-01-02 00:00', '2027-01-02 23:59'],
  ['7日', '2026-12-28 00:00', '2027-01-03 23:59'],
])('%s is from "%s" to "%s"', (name, date_start, date_end) => {
  // Months count from 0, so this is 3 January: six days back crosses the year.
  vi.useFakeTimers({ now: new Date(2027, 0, 3, 0, 30) });
  const time = periods.indexOf(name);
  expect(periodOf(time)).toEqual({ time, date_start, date_end });
});
