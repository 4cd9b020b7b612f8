/*
 * Builds the slides from one sample summary, then checks the first encouraging text and the
 * rounded percentage.
 */
import { expect, test } from 'vitest';
import { slidesOf } from './slides';

test('only slides whose figure is 0 encourage the user', () => {
  const sums = { pay_price: '9.00', highest_price: '9.00', coupon_discount_price: '1.00' };
  const counts = { day: 3, pay_num: 1, coupon_num: 1, percentage: 0.756 };
  const slides = slidesOf({ ...sums, ...counts, member_discount_price: '0.00' }, '邻里商城');
  // '0.00' converts to 0, so the member slide, index 6, comes first.
  expect(slides.map(({ comfort }) => Boolean(comfort)).indexOf(true)).toBe(6);
  expect(slides[7]!.lines.flat(2)).toContain('76%');
});
