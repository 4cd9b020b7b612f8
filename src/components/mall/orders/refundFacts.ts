import { amountAsSent } from '@/resources/base/format';
import type { FormEntry } from '@/resources/mall/pages/form';
import { EXCHANGE, type RefundRecord } from '@/resources/mall/orders/refund';

type Refund = Pick<RefundRecord, 'type' | 'refund_type_text' | 'refund_price' | 'is_refund'> &
  Partial<
    Pick<
      RefundRecord,
      'refund_data' | 'reality_refund_price' | 'remark' | 'mobile' | 'merchant_remark' | 'pic_list'
    >
  >;

/** The facts about a refund: what the buyer has asked for and why, and how the shop has decided. */
export function refundFacts(data: Refund): FormEntry[] {
  const { type, refund_data, refund_price, is_refund, reality_refund_price, pic_list } = data;
  const isExchange = type === EXCHANGE;
  // `key` is the kind of answer, for `<form-answers>`: pictures ("img_upload") or by default a text.
  const facts: [label: string, value: unknown, key?: string][] = [
    ['售后类型', data.refund_type_text],
    ['货物状态', refund_data?.goods_status],
    [isExchange ? '换货原因' : '退款原因', refund_data?.cause],
    // `amountAsSent`: the amount as the server has written it. "12" doesn't become "12.00".
    ['申请金额', !isExchange && `¥${amountAsSent(refund_price)}`],
    // `is_refund` 1: the money was paid back, `reality_refund_price` in all.
    [
      '退款金额',
      !isExchange && is_refund && reality_refund_price && `¥${amountAsSent(reality_refund_price)}`,
    ],
    ['备注信息', data.remark || '无'],
    ['联系方式', data.mobile],
    ['商家留言', data.merchant_remark],
    ['图片凭证', pic_list?.length && pic_list, 'img_upload'],
  ];
  return facts.filter(([, value]) => value).map(([label, value, key = 'text']) => ({ key, label, value }));
}
