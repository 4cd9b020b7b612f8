/*
 * Checks prices, stock and ids of goods bought as several deliveries, and then the state of a
 * single delivery within its order.
 */
import { expect, test } from 'vitest';
import {
  canReceive,
  isInStockFor,
  isToCome,
  variantsInOffer,
  listPrice,
  idsInOffer,
  periodText,
  subtotal,
  type WeeklyBuyGroup,
} from './weeklyBuyGoods';
import type { GoodsAttr } from '../goods/goods';
import type { PeriodInFull } from '../orders/period';

test.each([
  ['12.50', '12.50'],
  ['10000.00', '10000.00'],
  ['10000.01', '1.00w'],
  ['12000.50', '1.20w'],
])('a list shows the price %s as %s', (price, told) => expect(listPrice(price)).toBe(told));

test('in an offer a variant has the price per delivery, and the stock for all deliveries', () => {
  const kind = { id: 1, stock: 86, price: '14.00', price_member: '13.50' } as GoodsAttr;
  const group = {
    number: 8,
    attr: [{ ...kind, price: '12.50', price_member: '12.00' }],
  } as unknown as WeeklyBuyGroup;
  const [shown] = variantsInOffer({ attr: [kind] }, group);
  // 86 pieces over 8 deliveries leave 10 for each, rounded down.
  expect(shown).toMatchObject({ id: 1, stock: 10, price: '12.50' });
  expect(subtotal({ level_show: 2 }, shown, 4, 2)).toBe('100.00');
  // `level_show` 1 selects the member price: 12.00 * 4 deliveries * 2 pieces = 96.00.
  expect(subtotal({ level_show: 1 }, shown, 4, 2)).toBe('96.00');
  expect(subtotal({ level_show: 0 }, undefined, 4, 2)).toBe('0.00');
});

test('a variant is ordered with its ids from the offer', () => {
  const [small, large] = [1, 2].map((id) => ({ id, stock: 86, price: '14.00', goods_id: 7 }) as GoodsAttr);
  const option = { attr_id: 81, attr_group_id: 8 };
  const own = { id: 21, goods_id: 9, price: '12.50', attr_list: [option] } as GoodsAttr;
  const group = { number: 8, attr: [{ ...own, id: 20 }, own] } as unknown as WeeklyBuyGroup;
  const goods = { attr: [small!, large!] };
  // Variants are matched by position, not by id: the second one takes its price from the second
  // entry of the offer, although their ids are 2 and 21.
  const [, shown] = variantsInOffer(goods, group);
  expect(shown).toMatchObject({ id: 2, price: '12.50' });
  // The stock compared is that of the goods, 86 against 8 deliveries; `shown` only supplies the
  // id, so its already divided stock doesn't matter.
  expect(isInStockFor(goods, group, shown)).toBe(true);
  expect(idsInOffer(goods, shown!, group)).toEqual({ id: 9, goods_attr_id: 21, attrs: [option] });
});

// The last two columns are `canReceive` and `isToCome`. An order with `waits` still reads '待发货',
// yet nothing is to come, as the order isn't open. With `is_sale` the order's state hides that of
// the delivery.
test.each<[Partial<PeriodInFull>, Partial<PeriodInFull['order']>, string, boolean, boolean]>([
  [{}, {}, '待发货', false, true],
  [{ is_send: 1 }, {}, '待收货', true, false],
  [{ is_send: 1, is_confirm: 1 }, {}, '已收货', false, false],
  [{}, { new_status: 2 }, '已关闭', false, false],
  [{}, { waits: 1 }, '待发货', false, false],
  [{ is_delay: 2 }, { is_confirm: 1 }, '已顺延', false, false],
  [{ is_send: 1 }, { is_sale: 1 }, '已完成', false, false],
])('%o in an order %o is %s', (period, order, text, receives, comes) => {
  const one = {
    is_send: 0,
    is_confirm: 0,
    ...period,
    order: { is_sale: 0, new_status: 0, is_confirm: 0, ...order },
  } as PeriodInFull;
  expect([periodText(one), canReceive(one), isToCome(one)]).toEqual([text, receives, comes]);
});
