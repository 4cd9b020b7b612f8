/*
 * Checks which message a typed refund amount gets against its maximum, and which tone an
 * application gets from its status and flags.
 */
import { expect, test } from 'vitest';
import { amountFault, refundTone } from './refund';

// A maximum of 0.00 turns off the check for a missing amount, so "0.00" passes there but fails
// against 72.19.
test.each([
  ['72.19', '72.19', false],
  ['0.5', '72.19', false],
  ['72.20', '72.19', '最多可退款72.19元'],
  ['', '72.19', '请填写退款金额'],
  ['0.00', '72.19', '请填写退款金额'],
  ['1.001', '72.19', '请填写退款金额'],
  ['-1', '72.19', '请填写退款金额'],
  ['1e1', '72.19', '请填写退款金额'],
  // The order was paid with points alone.
  ['0.00', '0.00', false],
  ['0.01', '0.00', '最多可退款0.00元'],
])('a refund of %s, at most %s yuan: %s', (asked, most, fault) =>
  expect(amountFault(asked, most)).toBe(fault),
);

// `more` overrides the defaults: `is_refund: 1` gives "done" although `status` is still 3.
test.each([
  ['refused', 'refused', {}],
  ['paid back', 'done', { is_refund: 1 }],
  ['exchanged', 'done', { type: 2, is_confirm: 1 }],
] as const)('an application that is closed and was %s', (_, tone, more) =>
  expect(refundTone({ status: 3, type: 1, is_send: 0, is_refund: 0, is_confirm: 0, ...more })).toBe(tone),
);
