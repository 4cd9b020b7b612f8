/*
 * Checks how the checkout chooses its calls, adds up amounts and finds the delivery address. The
 * previews hold just the fields that each function reads, hence the casts through `unknown`.
 * Amounts go in as texts in yuan, are added in cents and come out as texts with two decimals.
 */
import { expect, test } from 'vitest';
import {
  callsOf,
  shopTotal,
  deliveryAddress,
  piecesIn,
  orderTotal,
  type OrderPreview,
  type PreviewShop,
} from './checkout';

// A name with a dot or `&` isn't refused with an error: it counts as no name, so the ordinary
// preview is called.
test.each([
  ['', 'api/order/preview'],
  ['form_order', 'api/order/form_order_preview'],
  ['miaosha', 'api/miaosha/order_preview'],
  // A link from another user can't call anything else.
  ['payment.pay_buy_balance&id=21&x=', 'api/order/preview'],
  ['order.submit', 'api/order/preview'],
])('the sale %j calls %s', (sale, path) => expect(callsOf(sale).preview.path).toBe(path));

test('the total is calculated if the mall doesn’t send it', () => {
  const line = (total_original_price: string, ...off: number[]) => ({
    total_original_price,
    discounts: off.map((value) => ({ name: '会员价', value })),
  });
  // First shop: 29.90 - 2.50 + 10.10 + 8.00 = 45.50. Second: 5.00 + 0.50 = 5.50, as a positive
  // value raises the price and a missing `express_price` counts as 0. Together 51.00; as a gift,
  // just the 8.00 remains.
  const shops = [
    { goods_list: [line('29.90', -2.5), line('10.10')], express_price: '8.00' },
    { goods_list: [line('5.00', 0.5)] },
  ];
  const preview = { mch_list: shops } as unknown as OrderPreview;
  expect(orderTotal(preview)).toBe('51.00');
  expect(orderTotal(preview, { given: true })).toBe('8.00');
  expect(orderTotal({ ...preview, total_price: '49.00' })).toBe('49.00');
});

test('bundles are counted instead of the goods in them', () => {
  const goods = [
    { num: 2, total_original_price: '20.00' },
    { num: 1, total_original_price: '15.00' },
  ];
  // Its `total_price` counts as it stands: 30.00 + 6.00 = 36.00. The 5.00 isn't taken off again.
  const bundle = { type: 2, goods_list: goods, total_price: '30.00', composition_price: '5.00' };
  const shop = (goods_list: unknown[], composition_list?: unknown[]) =>
    ({ goods_list, composition_list, express_price: '6.00' }) as unknown as PreviewShop;
  for (const one of [shop(goods, [bundle]), shop([], [bundle])])
    expect([piecesIn(one, 'composition'), shopTotal(one, { sale: 'composition' })]).toEqual([3, '36.00']);
  // An empty list of bundles must count as none, so the goods are added up: 20.00 + 15.00 + 6.00 =
  // 41.00.
  const single = shop(goods, []);
  expect([piecesIn(single, 'composition'), shopTotal(single, { sale: 'composition' })]).toEqual([3, '41.00']);
});

const [home, onMap] = [
  { id: 1, name: '苏晴', type: 0 },
  { id: 2, name: '苏妈妈', type: 1 },
];
/**
 * Encodes the UTF-8 bytes, so the Chinese names come back intact only if the reader decodes UTF-8
 * after Base64.
 */
const asText = (address: object) => Buffer.from(JSON.stringify(address)).toString('base64');
test.each<[string, send_type: string, own: unknown, all: unknown, goal: object | undefined]>([
  ['by post', 'express', home, asText(home), home],
  ['by a rider, to the place that stands with the shop', 'city', onMap, asText(home), onMap],
  ['the same as text', 'city', asText(onMap), home, onMap],
  ['to the one that there is', 'city', undefined, onMap, onMap],
  ['nowhere yet: no rider finds it', 'city', undefined, asText(home), undefined],
])('an order goes %s', (_, send_type, address, all, goal) => {
  // The shop's own `address` comes first for a rider; the outer one is the fallback.
  const preview = { address: all, mch_list: [{ delivery: { send_type }, address }] };
  expect(deliveryAddress(preview as unknown as OrderPreview)).toEqual(goal);
});
