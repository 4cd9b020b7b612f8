/*
 * Checks how `merchantIncome` splits an order, in cents.
 */
import { expect, test } from 'vitest';
import { merchantIncome } from './rates';

// For 1_01 at 50 thousandths the share is 5.05 cents: the mall takes 6, and 95 remain.
test.each([
  ['the mall has its share of the goods, and none of the freight', 110_00, 10_00, 50, 105_00],
  ['the mall’s share is rounded up to a cent', 1_01, 0, 50, 95],
  ['the mall keeps at least 2%, also of cheap goods with expensive freight', 110_00, 100_00, 50, 107_80],
  ['no price, no income', 0, 10_00, 50, 0],
])('%s', (_case, spent, freight, rate, income) => expect(merchantIncome(spent, freight, rate)).toBe(income));
