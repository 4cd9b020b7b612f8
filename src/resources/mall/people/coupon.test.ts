/*
 * Checks the texts that the coupon helpers build from a coupon's fields, and when a coupon counts
 * as valid only later.
 */
import { expect, test } from 'vitest';
import { isForLater, limitText, scopeText, thresholdText, validityText } from './coupon';
import { timeChange } from '../../base/format';
import { MINUTE } from '../../base/time';

const named = (...names: string[]) => names.map((name, id) => ({ id, name }));
const nothing = { cat: [], goods: [] };

test('the conditions of a coupon as texts', () => {
  expect(['0', '0.00', '99.00', '8.50'].map((min_price) => thresholdText({ min_price }))).toEqual([
    '无门槛使用',
    '无门槛使用',
    '满99可用',
    '满8.5可用',
  ]);

  // "0.00" is a truthy string, so only its conversion to a number makes it mean no limit, like
  // "0".
  expect(['', '0', '0.00', '50.00'].map((discount_limit) => limitText({ discount_limit }))).toEqual([
    '',
    '',
    '',
    '优惠上限：¥50',
  ]);

  // The dates are passed each time, but type 1 ignores them, and type 2 ignores the 7 days.
  const times = { begin_time: '2026-12-24', end_time: '2027-01-03' };
  expect(validityText({ expire_type: 1, expire_day: 0, ...times })).toBe('');
  expect(validityText({ expire_type: 1, expire_day: 7, ...times })).toBe('领取后7天内有效');
  expect(validityText({ expire_type: 2, expire_day: 7, ...times })).toBe('2026-12-24 - 2027-01-03');

  const snacks = { ...nothing, cat: named('坚果', '蜜饯') };
  expect(scopeText({ appoint_type: 1, ...snacks })).toBe('本券仅限购买坚果、蜜饯分类下的商品。');
  const gloves = { ...nothing, goods: named('触屏针织手套') };
  expect(scopeText({ appoint_type: 2, ...gloves })).toBe('本券仅限购买触屏针织手套。');
  expect(scopeText({ appoint_type: 3, ...nothing })).toBe('本券全场通用。');
});

test('a coupon that was just taken is valid now, even if the phone’s clock is slow', () => {
  // `CLOCK_TOLERANCE` has to lie between these 3 and 8 minutes, so that only the second coupon
  // counts as later.
  const taken = [3, 8].map((minutes) => ({ begin_time: timeChange(Date.now() + minutes * MINUTE) }));
  expect(taken.map(isForLater)).toEqual([false, true]);
});
