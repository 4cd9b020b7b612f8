/*
 * Gives `refundFacts` a refund that isn't an exchange and keeps only the values with a yen sign,
 * which must stay unpadded: "12.5", not "12.50".
 */
import { expect, test } from 'vitest';
import { refundFacts } from './refundFacts';

test('shows refunded sums as the mall has sent them', () => {
  const refund = {
    refund_type_text: '仅退款',
    is_refund: 1,
    refund_price: '12.5',
    reality_refund_price: '12',
  };
  const sums = refundFacts({ ...refund, type: 3 } as Parameters<typeof refundFacts>[0]);
  expect(sums.flatMap(({ value }) => (/¥/.test(String(value)) ? value : []))).toEqual(['¥12.5', '¥12']);
});
