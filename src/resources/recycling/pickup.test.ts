/*
 * Checks the calculations behind pickups: weight bands and prices, the statuses that residents and
 * recyclers see, and the dates of slots and series. Nothing is requested from a server. Functions
 * that take `now` get a fixed date; for `residentStatus`, which reads the clock itself, the time
 * is faked and restored afterwards.
 */
import { expect, test, vi } from 'vitest';
import {
  bandWeight,
  endOfPickupDay,
  nextWindow,
  bookableDays,
  priceText,
  recyclerStatus,
  residentStatus,
  typedCents,
  type Pickup,
} from './pickup';

// The larger end counts, in whichever order the ends come. They are compared as numbers, since as
// text "5" would beat "10".
test.each([
  ['5-10kg', '10'],
  ['50-30kg', '50'],
  ['20kg以上', '20'],
])('the band %s weighs %s', (kilo, weight) => expect(bandWeight(kilo)).toBe(weight));

test.each([
  ['12.3', 1230],
  ['0', 0],
  ['19.99', 1999],
  ['', undefined],
  ['-1', undefined],
  ['1.999', undefined],
  ['1e3', undefined],
])('%s yuan are %s cents', (text, cents) => expect(typedCents(text)).toBe(cents));

test('a price of 0 is shown as agreed at the door', () => {
  expect([0, '0', '0.00', '12'].map(priceText)).toEqual(['面议', '面议', '面议', '12.00']);
});

test('pickups that a recycler has given back show as cancelled in their own list', () => {
  const waiting = { orderStatus: '0' } as Pickup;
  expect([true, false].map((fromPool) => recyclerStatus(waiting, fromPool).text)).toEqual([
    '待接单',
    '已取消',
  ]);
});

test('the resident isn’t told to wait for a time that has passed', () => {
  vi.useFakeTimers({ now: new Date('2026-12-24T12:30') });
  const noteOf = (end: string) =>
    residentStatus({ orderStatus: '0', subscribeendTime: `2026-12-24 ${end}` } as Pickup).note;
  expect(noteOf('14:00')).toMatch('会在预约的时间上门');
  expect(noteOf('12:00')).toBe('预约的时间已过，还没有回收员接单');
  vi.useRealTimers();
});

test('only future slots are offered, and days without any are left out', () => {
  const slots = ['08:00', '20:00'].map((startTime) => ({ startTime, endTime: '22:00' }));
  const days = (hour: number) =>
    bookableDays(slots, new Date(2026, 11, 31, hour)).map((day) => [day.label, day.slots.length]);
  // A slot must start later than now: at 12:00 only 20:00 is left, and at 20:00 not even that, so
  // today disappears.
  expect(days(7)[0]).toEqual(['今天', 2]);
  expect(days(12)[0]).toEqual(['今天', 1]);
  expect(days(20)).toEqual([
    ['明天', 2],
    ['后天', 2],
  ]);
  expect(bookableDays(slots, new Date(2026, 11, 31, 20))[0]!.date).toBe('2027-01-01');
});

test('the next pickup of a series is in the future, at the same hour', () => {
  const pickup = {
    subscribeTime: '2026-12-01 10:00',
    subscribeendTime: '2026-12-01 12:00',
    subscribeend: '7',
  };
  // Steps of 7 days from 1 December give the 8th, 15th and 22nd; the 15th is already past on the
  // 16th.
  expect(nextWindow(pickup, new Date(2026, 11, 16, 9))).toEqual({
    subscribeTime: '2026-12-22 10:00',
    subscribeendTime: '2026-12-22 12:00',
  });
});

test('a pickup’s day ends by the time in China, wherever the phone is', () => {
  // Midnight in Los Angeles comes 16 hours after midnight in China, so using the phone's zone
  // would fail here.
  vi.stubEnv('TZ', 'America/Los_Angeles');
  const pickup = { subscribeTime: '2026-12-24 08:00' };
  expect(endOfPickupDay(pickup)).toBe(Date.parse('2026-12-25T00:00+08:00'));
  vi.unstubAllEnvs();
});
