/*
 * Checks the text and the countdown's end that `slotOf` gives, with a fixed `now` in place of the
 * clock.
 */
import { expect, test } from 'vitest';
import { slotOf } from './slot';

/**
 * Months count from 0 in `Date`, so 11 is December.
 */
const now = new Date(2026, 11, 24, 10, 30).getTime();
const [end, start] = [{ end_at: '2026-12-25 00:00:00' }, { start_at: '2026-12-25 08:00:00' }];
const ends = new Date(2026, 11, 24, 11).getTime();
/**
 * `date_time` is in seconds: `slotOf` multiplies it by 1000, which gives `ends` again.
 */
const slot = { open_date: '2026-12-24', open_time: 10, date_time: ends / 1000 };

test.each([
  [
    { activity: end, next_activity: start },
    { text: '距结束', until: new Date(2026, 11, 25).getTime() },
  ],
  [{ next_activity: start }, { text: '距开始', until: new Date(2026, 11, 25, 8).getTime() }],
  [{}, { text: '' }],
  [slot, { text: '10点场', until: ends }],
  [{ ...slot, open_time: 12 }, { text: '预告 12点场' }],
  // The same day of another month.
  [{ ...slot, open_date: '2027-01-24' }, { text: '预告 2027-01-24 10点场' }],
])('%j at half past ten', (times, said) => expect(slotOf(times, now)).toEqual(said));
