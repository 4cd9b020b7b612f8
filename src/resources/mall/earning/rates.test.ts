import { expect, test } from 'vitest';
import { merchantIncome } from './rates';

test.each([
  ['the mall has its share of the goods, and none of the freight', 110_00, 10_00, 50, 105_00],
  ['its share is rounded up to a cent', 1_01, 0, 50, 95],
  ['it keeps 2% of cheap goods that cost much to send', 110_00, 100_00, 50, 107_80],
  ['nothing brings nothing', 0, 10_00, 50, 0],
])('%s', (_case, spent, freight, rate, income) => expect(merchantIncome(spent, freight, rate)).toBe(income));
