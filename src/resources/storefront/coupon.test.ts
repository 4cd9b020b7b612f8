/*
 * Checks how coupons are ranked just below and at their minimum amounts, and which is best, if
 * any.
 */
import { expect, test } from 'vitest';
import { bestCoupon, sortCoupons, type GoodsCoupon } from './coupon';

const coupons = [
  { id: 1, withAmount: 30, usedAmount: 5 },
  { id: 2, withAmount: 50, usedAmount: 10 },
  { id: 3, withAmount: 199, usedAmount: 40 },
] as GoodsCoupon[];

// At 50, coupon 2 just reaches its minimum and beats coupon 1; unusable 3 comes last despite its
// larger discount.
test.each([
  [29.9, undefined, '321'],
  [49.9, 1, '132'],
  [50, 2, '213'],
  [200, 3, '321'],
])('for ¥%d the usable coupon with the largest discount comes first', (yuan, best, order) => {
  expect(bestCoupon(coupons, yuan)?.id).toBe(best);
  expect(
    sortCoupons(coupons, yuan)
      .map(({ id }) => id)
      .join(''),
  ).toBe(order);
});
