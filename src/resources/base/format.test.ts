/*
 * Pins how times, money, prices and countdowns are written and read, against a frozen clock so
 * that ages stay the same on every run. Some functions take a text without a zone as UTC and
 * others as China's time, so the same hour means different moments in different tables.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  agoText,
  parsePrice,
  dateOf,
  dateText,
  dayName,
  minuteText,
  moneyText,
  renderTime,
  timeAgo,
  timeChange,
  timeOf,
  normalizeTime,
  saleCountdownText,
} from './format';

// These are local hours: the expected ages hold only if the tests run in China's time zone, where
// this is 04:00 UTC.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 24, 12, 0, 0) }));
afterEach(() => void vi.useRealTimers());

// Times of the server are in UTC: 04:00 is noon in China.
test.each([
  ['2026-12-24 03:59:30', '刚刚'],
  ['2026-12-24 03:00:30', '2026.12.24 11:00:30'],
  ['2026-12-24 03:01:00', ' 59分钟前'],
  ['2026-12-24 02:00:00', ' 2小时前'],
  ['2026-12-22 04:00:00', ' 2天前'],
  ['2026-12-17 04:00:00', '2026.12.17 12:00:00'],
  ['2026-12-24 05:00:00', undefined],
])('timeAgo %s is %s', (text, ago) => expect(timeAgo(text)).toBe(ago));

// Unlike `timeAgo`, this has no gaps: 59.5 minutes are rounded down to 59 instead of showing the
// date.
test.each([
  ['2026-12-24 12:00:05', '刚刚'],
  ['2026-12-24 11:00:30', '59分钟前'],
  ['2026-12-23 12:30:00', '23小时前'],
  ['2026-12-01 12:00:00', '23天前'],
])('agoText %s is %s', (text, ago) => expect(agoText(text)).toBe(ago));

test('the server’s UTC times are shown as China’s', () => {
  expect(renderTime('2023-05-01 01:05:07')).toBe('2023-05-01 9:5:07');
  // Eight hours more pass midnight, so the day and the month change as well.
  expect(renderTime('2023-05-31 17:05:07')).toBe('2023-06-01 1:5:07');
  // With "1" the text is China's time already; read as UTC it would be 18:00 there, in the future,
  // and give undefined.
  expect(timeAgo('2026-12-24 10:00:00', '1')).toBe(' 2小时前');
  expect(timeChange(new Date(2026, 0, 2, 3, 4, 5))).toBe('2026-01-02 03:04:05');
});

/**
 * Without milliseconds, so that dividing by 1000 leaves a whole number, as the digits-only pattern
 * for timestamps needs.
 */
const moment = new Date(2026, 0, 2, 3, 4, 5);
test.each([
  moment.getTime(),
  moment.getTime() / 1000,
  String(moment.getTime()),
  String(moment.getTime() / 1000),
  '2026-01-02 03:04:05',
  '2026-01-02 03:04:05.0',
  '2026-01-02T03:04:05.000',
  moment.toISOString(),
])('the format %s is read as the same moment', (told) => {
  expect(normalizeTime(told)).toBe('2026-01-02 03:04:05');
  expect(minuteText(String(told))).toBe('2026-01-02 03:04');
  expect(timeOf(told)).toBe(moment.getTime());
});

test.each(['Asia/Tokyo', 'UTC', 'America/Los_Angeles'])(
  'on a phone in %s times in texts are China’s',
  (zone) => {
    vi.stubEnv('TZ', zone);
    // The offset is written out, so this is the same moment in whichever zone is stubbed.
    const noon = Date.parse('2026-12-24T12:00+08:00');
    expect([timeOf('2026-12-24 12:00:00'), timeChange(noon), normalizeTime(noon)]).toEqual([
      noon,
      ...Array(2).fill('2026-12-24 12:00:00'),
    ]);
    expect(renderTime('2026-12-24 04:00:00')).toBe('2026-12-24 12:0:00');
    // Days in calendars are in the phone's time zone.
    expect(new Date().getTimezoneOffset()).not.toBe(-480);
    // Reading and writing both use the phone's zone, so the day survives the round trip.
    expect(dateText(dateOf('2026-12-24'))).toBe('2026-12-24');
    vi.unstubAllEnvs();
  },
);

test.each(['0000-00-00 00:00:00', '', '0'])('"%s" is no time', (none) => {
  // An empty text yields no month, which makes the timestamp NaN rather than a date in 1970.
  expect([normalizeTime(none), minuteText(none), timeOf(none)]).toEqual(['', '', NaN]);
  expect([renderTime(none), timeAgo(none)]).toEqual([undefined, undefined]);
});

test.each([
  [11, '11.00'],
  ['12.5', '12.50'],
  ['', '0.00'],
  [undefined, '0.00'],
  ['1.20w', '1.20w'],
  ['5.00-8.00', '5.00-8.00'],
  ['面议', '面议'],
])('%s yuan are written %s', (yuan, text) => expect(moneyText(yuan)).toBe(text));

test('the heading of a day is as short as possible', () => {
  const names = ['2026-10-10', '2026-10-01', '2026-03-02', '2026-03-20', '2025-10-10'].map((day) =>
    dayName(day, '2026-10-10'),
  );
  expect(names).toEqual(['今日', '10月1日', '3月2日', '3月20日', '2025年10月10日']);
});

// 93,784 seconds are 86,400 for the day, and 7,384 for 2:03:04; negative durations count as zero.
test.each([
  [93_784, '1天2:03:04'],
  [59, '0:00:59'],
  [-5, '0:00:00'],
])('a countdown of %i seconds: %s', (seconds, text) => expect(saleCountdownText(seconds * 1000)).toBe(text));

// 0.29 * 100 is slightly below 29 in floating point, so the cents must be rounded, not cut off.
test.each([
  ['', undefined],
  ['0', 0],
  ['12.5', 12_50],
  ['0.29', 29],
  ['-0.005', undefined],
  ['1.005', undefined],
  ['1e3', undefined],
])('a price typed as "%s" is %s cents', (typed, cents) => expect(parsePrice(typed)).toBe(cents));
