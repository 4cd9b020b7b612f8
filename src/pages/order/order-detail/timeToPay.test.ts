/*
 * Pins the countdown text around one day: 86400 seconds still read as 24 hours.
 */
import { expect, it } from 'vitest';
import { timeToPay } from './timeToPay';

it.each([
  [58, '00小时00分58秒'],
  [1748, '00小时29分08秒'],
  [86_400, '24小时00分00秒'],
  [86_401, '1天00小时00分'],
  [90_060, '1天01小时01分'],
])('writes %i seconds as %s', (seconds, text) => {
  expect(timeToPay(seconds * 1000)).toBe(text);
});
