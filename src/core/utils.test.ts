/*
 * Pins what the helpers in `utils` return for phone numbers, ID numbers, times, rich text and
 * addresses, and when debounced and throttled calls run. The clock is faked for every test and
 * starts at noon on 24 December 2026, local time. Timers fire only where a test advances it, so
 * delays can be checked to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as utils from './utils';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 24, 12, 0, 0) }));
afterEach(() => void vi.useRealTimers());

// Mobile numbers need eleven digits and can't start with 12; a landline number needs the dash
// after its area code.
test.each([
  ['13800000001', true],
  ['19900000001', true],
  ['12800000001', false],
  ['1380000000', false],
  ['138000000011', false],
  ['010-12345678-123', true],
  ['0571-1234567', true],
  ['01012345678', false],
])('phoneReg %s is %s', (text, good) => expect(utils.phoneReg(text)).toBe(good));

test('personal numbers are masked', () => {
  expect(utils.phoneHide('电话13812345678。')).toBe('电话138****5678。');
  expect(utils.phoneHide('1234')).toBe('1234');
  expect(utils.idNumberHide('110101199001011234')).toBe('1101*************4');
  expect(utils.idNumberHide('1101')).toBe('1101');
});

// Server times are eight hours behind: 04:00 there is noon here.
test.each([
  ['2026-12-24 03:59:30', '刚刚'],
  ['2026-12-24 03:00:30', '2026.12.24 11:00:30'],
  ['2026-12-24 03:01:00', ' 59分钟前'],
  ['2026-12-24 02:00:00', ' 2小时前'],
  ['2026-12-22 04:00:00', ' 2天前'],
  ['2026-12-17 04:00:00', '2026.12.17 12:00:00'],
  ['2026-12-24 05:00:00', undefined],
])('timeAgo %s is %s', (text, ago) => expect(utils.timeAgo(text)).toBe(ago));

test('times of the server are shown as local text', () => {
  expect(utils.renderTime('2023-05-01 01:05:07')).toBe('2023-05-01 9:5:07');
  // 17:05 plus eight hours is 1:05 on the next day, here also in the next month.
  expect(utils.renderTime('2023-05-31 17:05:07')).toBe('2023-06-01 1:5:07');
  // With '1' the text counts as local time: from 10:00 to noon it is two hours.
  expect(utils.timeAgo('2026-12-24 10:00:00', '1')).toBe(' 2小时前');
  expect(utils.timeChange(new Date(2026, 0, 2, 3, 4, 5))).toBe('2026-01-02 03:04:05');
});

test('old font tags become blocks of the size they mean', () => {
  expect(utils.richTextConversion('<font size="7">大</font><font color="red">红</font>')).toBe(
    '<div style="font-size:48px">大</div><font color="red">红</div>',
  );
});

test('addresses', () => {
  expect(utils.deleteUrlParam('/a/b?appid=1&id=2', ['appid'])).toBe('/a/b?id=2');
  // When the last parameter goes, so does the question mark.
  expect(utils.deleteUrlParam('/a/b?appid=1', ['appid'])).toBe('/a/b');
  expect(utils.getUrlParamApp('p?a=1&b=%E4%B8%AD', 'b')).toHaveLength(3);
  expect(utils.getUrlParamApp('p', 'b')).toBeNull();
});

test('debounce runs at once and then waits for quiet, whoever calls', () => {
  const calls: string[] = [];
  const call = (name: string) => utils.debounce(() => calls.push(name), 1000);
  call('first');
  vi.advanceTimersByTime(500);
  call('too soon');
  vi.advanceTimersByTime(900);
  // This is 1400 ms after the call that ran, but only 900 ms after the refused one: refused calls
  // restart the wait.
  call('still too soon');
  vi.advanceTimersByTime(1200);
  call('later');
  expect(calls).toEqual(['first', 'later']);
});

test('throttle runs the first call, at the end of its window', () => {
  const calls: string[] = [];
  utils.throttle(() => calls.push('first'), 800);
  vi.advanceTimersByTime(100);
  // Its own window would end at 200 ms, but it falls into the first one, which lasts until 800 ms,
  // and is dropped.
  utils.throttle(() => calls.push('second'), 100);
  vi.advanceTimersByTime(699);
  expect(calls).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(calls).toEqual(['first']);
});
