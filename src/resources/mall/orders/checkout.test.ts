import { expect, test } from 'vitest';
import { callsOf } from './checkout';

test.each([
  ['', 'api/order/preview'],
  ['form_order', 'api/order/form_order_preview'],
  ['miaosha', 'api/miaosha/order_preview'],
  // Somebody else's link can name no other call.
  ['payment.pay_buy_balance&id=21&x=', 'api/order/preview'],
  ['order.submit', 'api/order/preview'],
])('the sale %j asks %s', (sale, path) => expect(callsOf(sale).preview.path).toBe(path));
