/*
 * Checks that `left`, if sent, is returned unchanged, and that otherwise an `expiry_date` three
 * minutes past is raised to `MINUTE`.
 */
import { expect, test } from 'vitest';
import { payCodeTimeLeft } from './counterPay';
import { MINUTE } from '../../base/time';

test('a new code is shown for a minute, even if it has expired by the phone’s clock', () => {
  const told = { pay_code: '1', file_path: '', expiry_date: (Date.now() - 3 * MINUTE) / 1000 };
  expect([payCodeTimeLeft(told), payCodeTimeLeft({ ...told, left: 5 * MINUTE })]).toEqual([
    MINUTE,
    5 * MINUTE,
  ]);
});
