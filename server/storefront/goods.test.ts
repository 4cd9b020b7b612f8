/*
 * Lists goods for money and for points together, once from the lowest price and once from the
 * highest, and checks each group on its own.
 */
import { beforeAll, expect, test } from 'vitest';
import './goods';
import { person } from '../../tests/person';
import { openDatabase } from '../base/database';
import { costsPoints, type StorefrontGoods } from '@/resources/storefront/goods';

beforeAll(openDatabase);

test.each([
  ['-3', 1],
  ['3', -1],
])('sorted by price (%s), goods for points come after goods for money', async (likeName, way) => {
  // A title brings goods for points into a list that names no way to pay.
  const asked = { title: '装', likeName, page: 1, size: 100 };
  const { list } = await person('13700000002').ask('/pointGoods/getGood', asked);
  const goods = list as StorefrontGoods[];
  const first = goods.findIndex(costsPoints);
  expect(first).toBeGreaterThan(1);
  for (const some of [goods.slice(0, first), goods.slice(first)]) {
    expect(new Set(some.map(({ payWay }) => payWay)).size).toBe(1);
    // Negated prices let one ascending check cover the descending list too.
    const prices = some.map(({ activityPrice }) => way * activityPrice);
    expect(prices).toEqual([...prices].sort((one, other) => one - other));
  }
});
