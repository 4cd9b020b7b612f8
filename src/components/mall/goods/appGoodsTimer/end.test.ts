import { expect, test, vi } from 'vitest';
import { endOf, type Ending } from './end';
import { timeChange } from '@/resources/base/format';

const now = new Date(2026, 11, 24, 12).getTime();

test.each<[what: string, goods: Ending, seconds: number]>([
  ['seconds', { end_prepayment_time: 90 }, 90],
  ['the time itself', { advanceGoods: { end_prepayment_at: '2026-12-24 12:01:30' } }, 90],
  ['both', { end_prepayment_time: -5, advanceGoods: { end_prepayment_at: '2026-12-24 12:01:30' } }, -5],
])('a sale ends when its goods say it, by %s', (_, goods, seconds) => {
  vi.useFakeTimers({ now });
  const end = endOf(goods);
  vi.advanceTimersByTime(30_000);
  expect([timeChange(end), endOf(goods)]).toEqual([timeChange(now + seconds * 1000), end]);
  vi.useRealTimers();
});
