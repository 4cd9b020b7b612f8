/*
 * Checks how `asTyped` turns loosely written answers into the records that callers expect. Each
 * test pairs a real call with an answer made by hand, so the results depend on the shapes recorded
 * for that call as well as on the reading code. Missing answers, empty lists and records of
 * several kinds have cases of their own.
 */
import { expect, test } from 'vitest';
import { asTyped } from './told';
import { addresses } from '@/resources/account/address';
import { callsOf } from '@/resources/mall/orders/checkout';
import { cartList } from '@/resources/mall/orders/cart';
import { orderList } from '@/resources/mall/orders/order';
import { pageTemplate } from '@/resources/mall/pages/template';
import { addToCart, cart } from '@/resources/storefront/cart';

test('codes and numbers come as texts, prices as numbers, and records as empty lists', () => {
  const line = { id: '7', num: '3', total_price: 25.9, refund: [], attr_list: null };
  const order = { id: '1234567890123456789', status: '1', is_pay: '0', total_pay_price: '05.00', unknown: 4 };
  const told = asTyped(orderList, { list: [{ ...order, detail: [line] }] });
  expect(told).toMatchObject({
    list: [
      {
        // As a number it would be another order.
        id: '1234567890123456789',
        status: 1,
        is_pay: 0,
        total_pay_price: '05.00',
        detail: [{ id: 7, num: 3, total_price: '25.9' }],
      },
    ],
  });
  // `refund` came as an empty list where a record belongs, so `readRecord` drops it.
  // `toMatchObject` wouldn't notice a field too many.
  expect((told as { list: { detail: object[] }[] }).list[0]!.detail[0]).not.toHaveProperty('refund');
});

test.each([
  ['a list', addresses, []],
  ['a record with a list', cartList, { list: [] }],
  ['the same from a call of a sale', callsOf('pick').coupons, { list: [] }],
  ['what can be nothing', cart, null],
  ['a call without an answer', addToCart, null],
])('where nothing comes for %s, it is empty', (_, call, empty) => {
  expect(asTyped(call, undefined)).toEqual(empty);
  // The null cases are left out: a shape that stays as it came would return '' itself.
  if (empty) expect(asTyped(call, '')).toEqual(empty);
});

// '' is read as undefined and null stays null, and `emptyOf` then fills both; {} counts as a list
// by places without entries.
test.each(['', {}, null])('a list without entries can be %j', (none) =>
  expect(asTyped(cartList, { list: [{ mch_id: 0, goods_list: none }] })).toMatchObject({
    list: [{ goods_list: [] }],
  }),
);

test('parts of a page are read by their kind', () => {
  const map = { id: 'map', data: { height: '300' } };
  // No kind is named for `clock`, so its height stays the text '300', while that of `map` becomes
  // 300.
  const other = { id: 'clock', data: { height: '300', on: 1 } };
  const told = asTyped(pageTemplate, {
    type: 'diy',
    home_pages: { id: '4', navs: [{ template: { data: [map, other] } }] },
  });
  expect(told).toMatchObject({
    home_pages: { id: 4, navs: [{ template: { data: [{ id: 'map', data: { height: 300 } }, other] } }] },
  });
});
