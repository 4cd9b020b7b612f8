import { expect, test } from 'vitest';
import { callsOf, totalDue, type OrderPreview } from './checkout';

test.each([
  ['', 'api/order/preview'],
  ['form_order', 'api/order/form_order_preview'],
  ['miaosha', 'api/miaosha/order_preview'],
  // Somebody else's link can name no other call.
  ['payment.pay_buy_balance&id=21&x=', 'api/order/preview'],
  ['order.submit', 'api/order/preview'],
])('the sale %j asks %s', (sale, path) => expect(callsOf(sale).preview.path).toBe(path));

test('what is to be paid is added up where the mall leaves that to the page', () => {
  const line = (total_original_price: string, ...off: number[]) => ({
    total_original_price,
    discounts: off.map((value) => ({ name: '会员价', value })),
  });
  const shops = [
    { goods_list: [line('29.90', -2.5), line('10.10')], express_price: '8.00' },
    { goods_list: [line('5.00', 0.5)] },
  ];
  const preview = { mch_list: shops } as unknown as OrderPreview;
  expect(totalDue(preview)).toBe('51.00');
  expect(totalDue(preview, true)).toBe('8.00');
  expect(totalDue({ ...preview, total_price: '49.00' })).toBe('49.00');
});
