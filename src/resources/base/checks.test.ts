/*
 * Pins which phone formats are accepted and how personal numbers are masked; texts too short to
 * mask must come back unchanged.
 */
import { expect, test } from 'vitest';
import { idNumberHide, phoneHide, phoneReg } from './checks';

test.each([
  ['13800000001', true],
  ['19900000001', true],
  ['12800000001', false],
  ['1380000000', false],
  ['138000000011', false],
  ['010-12345678-123', true],
  ['0571-1234567', true],
  ['01012345678', false],
])('phoneReg %s is %s', (text, good) => expect(phoneReg(text)).toBe(good));

test('personal numbers are masked', () => {
  expect(phoneHide('电话13812345678。')).toBe('电话138****5678。');
  expect(phoneHide('1234')).toBe('1234');
  // Four digits, thirteen stars and the last digit keep the full length of 18.
  expect(idNumberHide('110101199001011234')).toBe('1101*************4');
  expect(idNumberHide('1101')).toBe('1101');
});
