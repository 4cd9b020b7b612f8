import type { OrderInFull } from '@/resources/mall/orders/order';
import { sumText } from '@/resources/mall/goods/price';

type CancelledOrder = Pick<
  OrderInFull,
  'cancel_data' | 'refund_price_text' | 'refund_points' | 'total_pay_price'
>;

/** The money and points that are refunded for a cancelled order: by default all that was paid. */
export const refundTextOf = ({
  refund_price_text,
  total_pay_price,
  refund_points,
}: Omit<CancelledOrder, 'cancel_data'>) => sumText(refund_price_text || total_pay_price, refund_points);

/**
 * The answers of a buyer who wants to cancel a paid order, and the refund, for `<form-answers>`. `key` is the kind of
 * answer: a text, or pictures.
 */
export function callOffFacts({ cancel_data, ...order }: CancelledOrder) {
  const { cause = '', remark = '', mobile = '', image_list = [] } = cancel_data ?? {};
  return [
    { key: 'text', label: '退款原因', value: cause },
    { key: 'text', label: '退款金额', value: refundTextOf(order) },
    { key: 'text', label: '备注信息', value: remark },
    { key: 'text', label: '联系方式', value: mobile },
    { key: 'img_upload', label: '图片凭证', value: image_list },
  ].filter(({ value }) => value.length);
}
