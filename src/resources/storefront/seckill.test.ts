/*
 * Checks how seckill slots are matched to the time, with the phone's clock faked. Slots an hour
 * apart must yield the server's time whatever the phone shows; with wider gaps the phone's own
 * time counts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { slotAtTime, slotState, untilStart } from './seckill';
import { HOUR, MINUTE } from '../base/time';

afterEach(() => void vi.useRealTimers());

const starts = ['2024-05-05 10:00:00', '2024-05-05 11:00:00', '2024-05-05 23:00:00', '2024-05-06 00:00:00'];
const clock = (time: string) => new Date(time.replace(' ', 'T')).getTime();

test.each([
  ['its end', HOUR, '10:20'],
  ['its end, and the phone is ahead', HOUR, '10:30'],
  ['its end, and the phone is far ahead', HOUR, '11:05'],
  ['its start', 0, '10:20'],
  ['its start, and the phone is behind', 0, '10:01'],
])('the server’s time is 10:20, if the time of a coming slot counts to %s', (_, length, phone) => {
  vi.useFakeTimers({ now: new Date(`2024-05-05T${phone}:00`) });
  const now = clock('2024-05-05 10:20:00');
  // The first slot, which is running, always counts to its end: 11:00 minus 10:20 leaves 40
  // minutes. Only the coming slots vary by `length`. With the phone at 11:05 the second slot is
  // taken as running, and 12:00 minus its 100 minutes is again 10:20.
  const slots = starts.map((start, at) => ({ start, timeNums: clock(start) + (at ? length : HOUR) - now }));
  expect(slots.map((slot) => slotState(slot, slots))).toEqual([1, 0, 0, 2]);
  expect(untilStart(slots[1]!, slots)).toBe(40 * MINUTE);
});

test('a slot with a wrong day is found by its time', () => {
  const slots = starts.map((start) => ({ start, timeNums: 0 }));
  expect(slotAtTime(slots, '2024-05-06 00:00:00')).toBe(slots[3]);
  // No start equals this text, so the time of day, 11:00, decides.
  expect(slotAtTime(slots, '2020-01-01 11:00:00')).toBe(slots[1]);
});

test.each([
  ['2024-05-05 10:00:00', 1, 0],
  ['2024-05-05 12:00:00', 0, HOUR / 2],
  ['2024-05-06 10:00:00', 2, 22.5 * HOUR],
])(
  'with slots of two hours the phone’s clock decides: the slot of %s has the state %d',
  (start, state, left) => {
    vi.useFakeTimers({ now: new Date('2024-05-05T11:30:00') });
    // No start follows another by one hour, so `timeNums` has no effect here: 12:00 minus the
    // phone's 11:30 leaves half an hour.
    const all = ['2024-05-05 10:00:00', '2024-05-05 12:00:00', '2024-05-06 10:00:00'].map((start) => ({
      start,
      timeNums: 90 * MINUTE,
    }));
    const slot = { start, timeNums: 90 * MINUTE };
    expect([slotState(slot, all), untilStart(slot, all)]).toEqual([state, left]);
  },
);
