import { afterEach, expect, test, vi } from 'vitest';
import { slotState, untilStart } from './seckill';
import { HOUR, MINUTE } from '../base/time';

afterEach(() => void vi.useRealTimers());

const slots = (...starts: string[]) => starts.map((start) => ({ start, timeNums: 0 }));

test.each([
  ['2024-05-05 10:00:00', 40, 1],
  ['2024-05-05 10:00:00', 60, 1],
  ['2024-05-05 11:00:00', 100, 0],
  ['2024-05-05 23:00:00', 14 * 60 - 20, 0],
  ['2024-05-06 00:00:00', 15 * 60 - 20, 2],
  ['2024-05-06 09:00:00', 24 * 60 - 20, 2],
])('the hour of %s, over in %d minutes, stands at %d on whichever phone', (start, minutes, state) => {
  const hours = slots('2024-05-05 10:00:00', '2024-05-05 11:00:00', '2024-05-06 09:00:00');
  expect(slotState({ start, timeNums: minutes * MINUTE }, hours)).toBe(state);
});

test.each([
  ['2024-05-05 10:00:00', 1, 0],
  ['2024-05-05 12:00:00', 0, HOUR / 2],
  ['2024-05-06 10:00:00', 2, 22.5 * HOUR],
])('among slots of two hours, by the phone’s clock, that of %s stands at %d', (start, state, left) => {
  vi.useFakeTimers({ now: new Date('2024-05-05T11:30:00') });
  const all = slots('2024-05-05 10:00:00', '2024-05-05 12:00:00', '2024-05-06 10:00:00');
  const slot = { start, timeNums: 90 * MINUTE };
  expect([slotState(slot, all), untilStart(slot, all)]).toEqual([state, left]);
});
