/*
 * Checks that `byDay` merges steps of one date even with another day between them, and keeps
 * first-seen order.
 */
import { expect, test } from 'vitest';
import { byDay } from './days';

test('steps of one day stand together, wherever they are in the list', () => {
  const steps = ['2021-04-08 09:05:33', '2021-04-07 10:00:00', '2021-04-08 11:00:00'];
  const days = byDay(steps.map((time) => ({ time, lines: [] })));
  expect(days.map(({ date, steps }) => [date, steps.length])).toEqual([
    ['2021-04-08', 2],
    ['2021-04-07', 1],
  ]);
});
