/*
 * Checks the cleaning of typed or pasted numbers, including what must stay unchanged.
 */
import { expect, test } from 'vitest';
import { cleanAmount, cleanMobile, cleanPhone } from './readings';

test.each([
  ['+86 138 0000 0001', '13800000001'],
  ['0086-13800000001', '13800000001'],
  ['138-0000-0001 2', '13800000001'],
  ['１３８００００٠٠۰۱', '13800000001'],
  // An unfinished number.
  ['+86 13', '13'],
])('of %s the mobile number is %s', (text, digits) => expect(cleanMobile(text)).toBe(digits));

// The last has 15 digits, not the 11 of a mobile number, so it keeps its hyphen and extension.
test.each([
  ['86 138 0000 0001', '13800000001'],
  ['010-８６１２3456', '010-86123456'],
  ['010—86123456', '010-86123456'],
  ['138-00', '138-00'],
  ['13800000001-1234', '13800000001-1234'],
])('the phone number %s is %s', (text, number) => expect(cleanPhone(text)).toBe(number));

// A comma before one or two final digits becomes a point; "0,200" fits neither that nor thousands
// groups, which can't start with 0.
test.each([
  ['¥1,200', '1200'],
  ['￥ 1,234,567.80 ', '1234567.80'],
  ['１００．５', '100.5'],
  ['1，200', '1200'],
  ['1,5', '1.5'],
  ['1 200,50', '1200.50'],
  ['12.', '12.'],
  // Ambiguous or invalid: stays unchanged.
  ['1,2000', '1,2000'],
  ['0,200', '0,200'],
  ['1,000,00', '1,000,00'],
  ['1.200,50', '1.200,50'],
  ['-5', '-5'],
  ['50元', '50元'],
])('the amount %s is %s', (text, amount) => expect(cleanAmount(text)).toBe(amount));
