/*
 * Follows one user's coupons from the seeded offer to their expiry. The steps build on each other:
 * the lists count what was taken before, and the jump in time near the end makes all of it expire.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import './coupon';
import './goods';
import { sleep } from '../../tests/buyer';
import { person } from '../../tests/person';
import { openDatabase } from '../base/database';
import { DAY } from '@/resources/base/time';
import type { GoodsCoupon } from '@/resources/storefront/coupon';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

test('a coupon can be taken only up to its limit and before it expires', async () => {
  // Logs in for each request, as a login expires before the coupons do.
  const ask = (path: string, data: object) => person('13700000001').ask(path, data);
  const centre = async (): Promise<GoodsCoupon[]> =>
    (await ask('/coupon/getGoodsCoupon/1/20', { type: 1 })).list;
  const held = async (state: string) =>
    (await ask('/coupon/getCurrentGoodsCoupon/1/100', { state })).list.map(([{ id }]: GoodsCoupon[]) => id);
  const offered = await centre();
  const twice = offered.find(({ limitNum }) => limitNum === 2)!;
  const untilADay = offered.find(({ endTime }) => endTime)!;
  const take = ({ id }: GoodsCoupon) => ask('/coupon/getUserGoodsCoupon', { id });

  const answers = await Promise.all(Array.from({ length: 5 }, () => take(twice)));
  expect(answers.filter((said) => said === '您已领取过该优惠券')).toHaveLength(3);
  await take(untilADay);
  expect(await held('1')).toEqual([untilADay.id, twice.id, twice.id]);
  // Both coupons have now reached their limits, 2 of 2 and 1 of 1, so the centre leaves them out.
  expect((await centre()).length).toBe(offered.length - 2);

  // 100 days outlast both the 30 days of the first coupon and the latest seeded `endTime`, 52 days
  // ahead.
  sleep(100 * DAY);
  expect([await held('1'), (await held('0')).length]).toEqual([[], 3]);
  expect((await centre()).some(({ endTime }) => endTime)).toBe(false);
  // Its limit is reached too, but expiry is checked first and decides the message.
  expect(await take(untilADay)).toBe('优惠券已失效');
});
