/*
 * Checks how `timeToPay` finds the time left for a payment, from `rest_time` or else from the
 * dates.
 */
import { expect, test, vi } from 'vitest';
import { timeToPay, type AdvanceOrder } from './advance';
import { HOUR } from '../../base/time';

// At 8:00 the time for deposits has 4 hours left; 3 more days for the rest make 4 + 72 = 76.
test.each<[what: string, order: Partial<AdvanceOrder>, hours: number]>([
  ['as the server says', { status_num: 1, rest_time: 7200 }, 2],
  ['a deposit until they end', { status_num: 1 }, 4],
  ['the rest some days longer', { status_num: 3, pay_limit: 3 }, 76],
  ['the rest whenever one likes', { status_num: 3, pay_limit: -1 }, 0],
  ['nothing once it is closed', { status_num: 5, pay_limit: 3 }, 0],
])('%s', (_, order, hours) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 8) });
  const all = { end_prepayment_at: '2026-12-24 12:00:00', pay_limit: 3, ...order } as AdvanceOrder;
  expect(timeToPay(all) / HOUR).toBe(hours);
});
