/*
 * Checks that `saleEndOf` finds the end of a sale from either field, and that its answer stays the
 * same while the clock runs on.
 */
import { expect, test, vi } from 'vitest';
import { saleEndOf, type TimedGoods } from './end';
import { timeChange } from '@/resources/base/format';

const now = new Date(2026, 11, 24, 12).getTime();

test.each<[what: string, goods: TimedGoods, seconds: number]>([
  ['seconds', { end_prepayment_time: 90 }, 90],
  ['the date', { advanceGoods: { end_prepayment_at: '2026-12-24 12:01:30' } }, 90],
  ['both', { end_prepayment_time: -5, advanceGoods: { end_prepayment_at: '2026-12-24 12:01:30' } }, -5],
])('reads the end of a sale from %s', (_, goods, seconds) => {
  vi.useFakeTimers({ now });
  const end = saleEndOf(goods);
  // Half a minute later, a fresh reading of 90 seconds would end at 12:02:00; the remembered end
  // stays 12:01:30.
  vi.advanceTimersByTime(30_000);
  expect([timeChange(end), saleEndOf(goods)]).toEqual([timeChange(now + seconds * 1000), end]);
  vi.useRealTimers();
});
