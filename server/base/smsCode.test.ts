/*
 * Checks that a valid code is refused after too many wrong tries, and after its expiry.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from './database';
import { lastCode, sendCode, consumeSmsCode } from './smsCode';
import { SMS_CODE_TTL, MAX_CODE_TRIES } from '@/resources/base/smsCode';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const guess = (phone: string) => {
  // Always a wrong try, as `sendCode` draws its codes from 100000 upwards.
  for (let tried = 0; tried < MAX_CODE_TRIES; tried++) consumeSmsCode(phone, '000000');
};
/**
 * Exactly the lifetime is enough, as a code must be younger than `SMS_CODE_TTL`.
 */
const waitTooLong = () => void vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + SMS_CODE_TTL });

test.each([
  ['too many wrong tries', '13700000001', guess],
  ['its expiry', '13700000002', waitTooLong],
])('a code is no longer accepted after %s', (_what, phone, pass) => {
  sendCode(phone);
  const code = lastCode(phone)!;
  // With `keep` the code stays unused, so that only `pass` can cause the refusal below.
  expect(consumeSmsCode(phone, code, true)).toBeUndefined();
  pass(phone);
  expect(consumeSmsCode(phone, code)).toBe('验证码错误或已过期');
});
