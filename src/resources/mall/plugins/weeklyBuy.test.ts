/*
 * Checks which delivery of an order counts as the next one, and what stands in for it when none is
 * left.
 */
import { expect, test } from 'vitest';
import { weeklyBuy, type Period } from './weeklyBuy';
import type { MallOrder } from '../orders/order';

const periods: Partial<Period>[] = [
  { week_number: 1, is_send: 1, is_delay: 0, send_time: '2026-12-04' },
  { week_number: 2, is_send: 0, is_delay: 1, send_time: '2026-12-11' },
  { week_number: 3, is_send: 0, is_delay: 0, send_time: '2026-12-18' },
];

// The first row skips number 1 as sent and number 2 as postponed. In the second, no delivery
// matches, so the number is 0 and the day is the order's own `send_time`.
test.each([
  ['is the first that was neither sent nor put off', periods, [3, '2026-12-18']],
  ['has no number once all have left', periods.slice(0, 1), [0, '2026-12-04']],
])('the next delivery %s, whatever day is in the order', (_, express_list, next) => {
  const weekly_buy = { week_number: 3, send_time: '2026-12-04', express_list };
  const order = { id: 1, sign: 'weekly_buy', plugin_data: { extra: { weekly_buy } } } as MallOrder;
  const deliveries = weeklyBuy.orders!.deliveries!(order)!;
  expect([deliveries.nextNumber, deliveries.next]).toEqual(next);
});
