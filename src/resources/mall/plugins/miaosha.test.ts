/*
 * Checks the rounding of seckill prices, and how an hour's state follows from the server's status
 * and the clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { hourState, seckillPrice } from './miaosha';

afterEach(() => void vi.useRealTimers());

test('a seckill price is rounded down', () => {
  // 101 cents: 707 / 100 is rounded down to 7, times 10 gives 70.
  expect([2990, 12900, 101].map(seckillPrice)).toEqual([2090, 9030, 70]);
});

// Status 1 wins even over an end that has passed; otherwise only the end counts, so 2 with an end
// at 12:00 gives 0.
test.each([
  ['runs', 1, '11:00', 1],
  ['runs, and the phone is ahead', 1, '10:00', 1],
  ['is to come', 0, '12:00', 0],
  ['is to come, and a mall gives it 2', 2, '12:00', 0],
  ['is over', 2, '10:00', 2],
] as const)('an hour that %s', (_, status, ends, state) => {
  vi.useFakeTimers({ now: new Date('2026-12-24T10:20:00') });
  const hour = { open_time: 0, type: 2, status, date_time: `2026-12-24 ${ends}:00` } as const;
  expect(hourState(hour)).toBe(state);
});
