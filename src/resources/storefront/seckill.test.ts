import { expect, test } from 'vitest';
import { slotState } from './seckill';
import { MINUTE } from '../base/time';

test.each([
  ['2024-05-05 10:00:00', 40, 1],
  ['2024-05-05 10:00:00', 60, 1],
  ['2024-05-05 11:00:00', 100, 0],
  ['2024-05-05 23:00:00', 14 * 60 - 20, 0],
  ['2024-05-06 00:00:00', 15 * 60 - 20, 2],
  ['2024-05-06 09:00:00', 24 * 60 - 20, 2],
])('the hour of %s, over in %d minutes, stands at %d on whichever phone', (start, minutes, state) => {
  expect(slotState({ start, timeNums: minutes * MINUTE })).toBe(state);
});
