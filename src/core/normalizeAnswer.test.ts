/*
 * Feeds `normalizeAnswer` with answers in the differing forms that servers send, and compares the
 * result with the declared types. The calls are real ones, so the expectations depend on the
 * generated types: a field that becomes optional or changes its type there can fail a test here.
 * Most checks use `toMatchObject`, which ignores additional fields; where a field has to be
 * absent, a separate `not.toHaveProperty` says so.
 */
import { beforeAll, expect, test } from 'vitest';
import { asReceived } from './receivedRecord';
import { normalizeAnswer, fetchAnswerTypes } from './normalizeAnswer';
import { addresses } from '@/resources/account/address';
import { onlineActivities } from '@/resources/community/activity';
import { callsOf } from '@/resources/mall/orders/checkout';
import { forumArticles } from '@/resources/community/forum';
import { cartList } from '@/resources/mall/orders/cart';
import { orderDetail, orderList } from '@/resources/mall/orders/order';
import { pageTemplate } from '@/resources/mall/pages/template';
import { wonGift } from '@/resources/mall/plugins/gift';
import { afterSales, type AfterSales } from '@/resources/storefront/afterSales';
import { heldCoupons } from '@/resources/storefront/coupon';
import { addToCart, cart } from '@/resources/storefront/cart';

// The types loaded at the start are just those of the home tab. An answer without a loaded type
// would come back unconverted.
beforeAll(fetchAnswerTypes);

test('codes and numbers come as texts, prices as numbers, and records as empty lists', () => {
  const line = { id: '7', num: '3', total_price: 25.9, refund: [], attr_list: null };
  const order = { id: '1234567890123456789', status: '1', is_pay: '0', total_pay_price: '05.00', unknown: 4 };
  const told = normalizeAnswer(orderList, { list: [{ ...order, detail: [line] }] });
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
  // `[]` for a missing record reads as undefined, and `readRecord` then removes the field
  // altogether. As the field is optional, nothing is filled in.
  expect((told as { list: { detail: object[] }[] }).list[0]!.detail[0]).not.toHaveProperty('refund');
});

test.each([
  ['a list', addresses, []],
  ['a record with a list', cartList, { list: [] }],
  ['the same from a call of a sale', callsOf('pick').coupons, { list: [] }],
  ['what can be nothing', cart, null],
  ['a call without an answer', addToCart, null],
])('where nothing comes for %s, it is empty', (_, call, empty) => {
  // `read` gives undefined here, so the call's key decides: with a "?" at its end, or without any
  // type, the answer is null, otherwise the empty value of its type.
  expect(normalizeAnswer(call, undefined)).toEqual(empty);
  // Left out where null is expected, as an answer without a declared type would give '' back
  // unchanged.
  if (empty) expect(normalizeAnswer(call, '')).toEqual(empty);
});

// The three take different ways to the same result: '' reads as undefined and null stays null, so
// both are filled in by `emptyOf`, while {} counts as a list by index without entries.
test.each(['', {}, null])('a list without entries can be %j', (none) =>
  expect(normalizeAnswer(cartList, { list: [{ mch_id: 0, goods_list: none }] })).toMatchObject({
    list: [{ goods_list: [] }],
  }),
);

test('times that count seconds become texts, also those that are none', () => {
  const told = { created_at: new Date(2026, 0, 2, 3, 4, 5).getTime() / 1000, remark: '1766000000' };
  // `created_at` is converted because its name ends in "_at". `remark` looks like seconds as well,
  // but its name doesn't say that it holds a time.
  const { list } = normalizeAnswer(orderList, { list: [told] }) as { list: object[] };
  expect(list[0]).toMatchObject({ created_at: '2026-01-02 03:04:05', remark: '1766000000' });
});

test('a text that has to be there is empty where none came, and no other is', () => {
  const [order] = (
    normalizeAnswer(orderList, { list: [{ id: 1, detail: [{ id: 2 }] }] }) as { list: object[] }
  ).list;
  expect(order).toMatchObject({ remark: '', detail: [{ id: 2 }] });
  // This price is optional in its type, so it stays missing: an empty text would look like a price
  // that the server has sent.
  expect(order).not.toHaveProperty('total_goods_price');
});

test('a number that has to be there is 0 where none came, unless it is an id or says how long a list is', () => {
  const told = normalizeAnswer(orderList, { list: [{ detail: [{}] }], pagination: {} });
  expect(told).toMatchObject({ list: [{ status: 0, detail: [{ num: 0 }] }] });
  // A filled-in 0 would pass for the id of a real order.
  expect((told as { list: object[] }).list[0]).not.toHaveProperty('id');
  expect(told).toHaveProperty('pagination', {});
  expect(normalizeAnswer(forumArticles, { list: [{}] })).toMatchObject({ list: [{ isPraise: false }] });
  // Typed as a number or a text, since servers write both.
  expect(normalizeAnswer(onlineActivities, { list: [{ id: 1 }] })).toMatchObject({ list: [{ price: 0 }] });
});

test('what is handed back is written as it came, with what came empty', () => {
  const [line] = (
    normalizeAnswer(afterSales, { list: [{ id: '7', downId: '0055' }] }) as { list: AfterSales[] }
  ).list;
  // As a number, '0055' loses its leading zeros, so the converted record can't serve for sending
  // the value back.
  expect(line).toMatchObject({ id: 7, downId: 55, originalState: 0 });
  // `asReceived` restores the texts as they came, but keeps the 0 of `originalState`, which the
  // server hasn't sent.
  expect(asReceived(line!)).toMatchObject({ id: '7', downId: '0055', originalState: 0 });
});

test('what no type names stays as it came', () => {
  const more = { times: 3, code: '0055', on: '0' };
  // Fields that the type doesn't list are read as `AS_IT_CAME`: '0055' keeps its zeros, and the
  // record in `more` isn't entered.
  expect(normalizeAnswer(orderList, { list: [{ more, ...more }] })).toMatchObject({
    list: [{ more, ...more }],
  });
});

test('what has another shape than its type is read as what it stands for', () => {
  const told = normalizeAnswer(orderList, {
    list: { 1: { id: '', is_pay: true, is_send: false, detail: '', store: '', composition_list: {} } },
  });
  expect(told).toMatchObject({ list: [{ is_pay: 1, is_send: 0, detail: [], composition_list: [] }] });
  expect((told as { list: object[] }).list[0]).not.toHaveProperty('store');
  // Both fields are required: the '' is replaced by an empty record, and the list that didn't come
  // by [].
  expect(normalizeAnswer(orderDetail, { detail: { action_status: '' } })).toMatchObject({
    detail: { action_status: {}, detailExpress: [] },
  });
  expect(normalizeAnswer(addresses, {})).toEqual([]);
  // These entries are lists themselves, so null becomes [] instead of being dropped, and the
  // second list keeps its position.
  expect(normalizeAnswer(heldCoupons, { list: [null, [{ id: '1' }]] })).toMatchObject({
    list: [[], [{ id: 1 }]],
  });
  // What is gone leaves no hole in a list that it stood in.
  expect(normalizeAnswer(addresses, [null, { id: '1' }, []])).toMatchObject([{ id: 1 }]);
});

test('a gift is read alike with all that its list tells, and without', () =>
  expect(normalizeAnswer(wonGift, { detail: { status_num: '1', notPayOrder: '0' } })).toMatchObject({
    detail: { status_num: 1, notPayOrder: false, detail: [] },
  }));

test('parts of a page are read by their kind', () => {
  // The `id` picks the variant by which the part is read, so the same field can have another type
  // in another part: `height` becomes a number here, but stays a text in the clock below.
  const map = { id: 'map', data: { height: '300' } };
  const ground = { id: 'background', data: { backgroundHeight: '0' } };
  // No variant matches this `id`, so its data has to come back unchanged.
  const other = { id: 'clock', data: { height: '300', on: 1 } };
  const told = normalizeAnswer(pageTemplate, {
    type: 'diy',
    home_pages: { id: '4', navs: [{ template: { data: [map, ground, other] } }] },
  });
  expect(told).toMatchObject({
    home_pages: {
      id: 4,
      navs: [
        {
          template: {
            data: [
              { id: 'map', data: { height: 300 } },
              // As a text it would be a height, and hide the picture.
              { id: 'background', data: { backgroundHeight: 0 } },
              other,
            ],
          },
        },
      ],
    },
  });
});
