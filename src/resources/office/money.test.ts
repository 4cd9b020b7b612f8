/*
 * Checks that an empty code counts as 0, and that `transfer_status` matters only once `status` is
 * "1".
 */
import { expect, test } from 'vitest';
import { stateOf } from './money';

test.each([
  ['', '', '待审核'],
  ['0', '1', '待审核'],
  ['1', '', '待打款'],
  ['1', '0', '待打款'],
  ['1', '1', '已打款'],
  ['1', '2', '打款被拒'],
  ['2', '', '已驳回'],
])('a cash-out with the codes "%s" and "%s": %s', (status, transfer_status, text) => {
  expect(stateOf({ status, transfer_status }).text).toBe(text);
});
