import * as v from 'valibot';
import { answerOffice, type Officer } from './login';
import { orderFor } from './ownOrder';
import { ofOffice } from '../mall/goods/shops';
import { shownParcel, shownToOthers } from '../mall/orders/order';
import { findOrder, linesOf } from '../mall/orderRecords';
import { parcelsForRefund } from '../mall/orders/parcel';
import {
  agreeToRefund,
  cancelRefund,
  exchangePiece,
  findRefund,
  isTakenIn,
  mostFor,
  payRefund,
  receiveReturn as receive,
  refuseRefund,
  shownRefund,
} from '../mall/orders/refund';
import type { RefundRow } from '../mall/refundRecords';
import { Refusal } from '../base/answer';
import { transaction } from '../base/database';
import { pageOfRows } from '../base/paging';
import { id, maybe, oneOf, text } from '../base/shapes';
import { centsOf, centsText } from '@/resources/base/format';
import { bookedText } from '@/resources/mall/goods/bookedDays';
import { companies } from '@/resources/mall/orders/parcel';
import { isWaybill } from '@/resources/mall/orders/refund';
import {
  handleRefund,
  noReason,
  receiveReturn,
  refundFault,
  type OfficeRefund,
  type RefundSearch,
} from '@/resources/office/refund';

/** The state of a refund application, as the office sees it. */
function stateOf(refund: RefundRow) {
  const { type, status, is_send, is_confirm, is_refund, merchant_remark } = refund;
  if (status === 1) return '待审核';
  if (status === 3) return '已拒绝';
  if (status === 4) return merchant_remark ? '已取消' : '买家已撤销';
  if (is_refund) return '已退款';
  if (type === 2 && is_confirm) return '已换货';
  if (type === 3 || is_confirm) return '待退款';
  if (isTakenIn(refund)) return '待发货';
  return is_send ? '待收货' : '待买家寄回';
}

const turnOf = ({ status, ended, is_send }: RefundRow) =>
  ended ? '已结束' : status === 1 ? '待审核' : is_send ? '待卖家处理' : '待买家处理';

export function shownToOffice(refund: RefundRow): OfficeRefund {
  const found = findOrder(refund.order_id)!;
  const { name, mobile, send_type, plugin_data, ...order } = shownToOthers(found);
  const line = linesOf(refund.order_id).find(({ id }) => id === refund.line)!;
  const detail = order.detail.filter(({ id }) => id === refund.line);
  return {
    ...shownRefund(refund),
    mch_id: found.mch,
    ...(refund.is_refund && { refund_price: centsText(refund.refunded) }),
    refund_status_cn: stateOf(refund),
    status_cn: turnOf(refund),
    is_over: refund.ended,
    max_refund_price: centsText(mostFor(line)),
    order: { name, mobile, send_type },
    plugin_data,
    detail,
    select_date: { day: bookedText(detail[0]!.goods_info!.goods_attr.select_date) },
    detailExpress: parcelsForRefund(refund.id).map((parcel) => ({
      ...shownParcel(parcel, []),
      is_back: parcel.back,
    })),
  };
}

const PAGE_SIZE = 10;

/** SQL conditions for the list's tabs: whose turn it is. */
const turns: Record<string, string> = {
  0: 'mall_refunds.status = 1',
  1: 'mall_refunds.status = 2 AND ended = 0 AND mall_refunds.is_send = 0',
  2: 'mall_refunds.status = 2 AND ended = 0 AND mall_refunds.is_send = 1',
};

/** A page of the refund applications to an office, newest first. */
export function refundsFor(
  { mch }: Pick<Officer, 'mch'>,
  { num, keyword, date_start, date_end, page }: RefundSearch,
) {
  const { list, total, lastPage } = pageOfRows<RefundRow>(
    { page, size: PAGE_SIZE },
    `SELECT mall_refunds.* FROM mall_refunds JOIN mall_orders ON mall_orders.id = order_id
     WHERE ${ofOffice} AND ${turns[num] ?? '1'}
       AND asked_at >= ? AND asked_at <= ? || ':59'
       AND (? = '' OR instr(no, ?) OR instr(name, ?) OR EXISTS (
         SELECT 1 FROM mall_order_lines WHERE id = line AND instr(goods_info ->> 'name', ?)
       ))
     ORDER BY asked_at DESC, mall_refunds.id DESC`,
    mch,
    date_start,
    date_end || '9999',
    ...Array<string>(4).fill(keyword),
  );
  return {
    list: list.map(shownToOffice),
    pagination: { page_count: lastPage, totalCount: total, pageSize: PAGE_SIZE },
  };
}

/** A refund application to the officer's office; those to others are refused as missing. */
function refundFor(user: Officer, id: number) {
  const refund = findRefund(id);
  if (!refund) throw new Refusal('售后申请不存在', 404);
  orderFor(user, refund.order_id);
  return refund;
}

/** Refuses a step that had no effect, because another officer was faster. */
function requireDone(done: boolean) {
  if (!done) throw new Refusal('该申请的状态已变化，请刷新后再处理');
}

const handled = {
  // Required, as a missing value would be read as 0, which means a refusal.
  is_agree: v.pipe(oneOf(['0', '1', '2'], '请选择是否同意'), v.transform(Number)),
  order_refund_id: id(),
  type: id(),
  merchant_remark: text(200),
};
const answered = v.object({
  ...handled,
  refund_price: text(12),
  address_id: maybe(id()),
  refund: maybe(id()),
});
const replacement = v.object({
  ...handled,
  is_express: id(),
  express: text(40),
  express_no: text(40),
  express_content: maybe(text(200)),
});
const handling = v.lazy((said) =>
  Number((Object(said) as { is_express?: unknown }).is_express) ? replacement : answered,
);

/** The amount to be refunded, in cents: at most what was paid, and 0 only if the buyer has asked for no money. */
function priceIn({ refund_price }: v.InferOutput<typeof answered>, { order_id, line: of, asked }: RefundRow) {
  const line = linesOf(order_id).find(({ id }) => id === of)!;
  const fault = refundFault(refund_price, centsText(asked), centsText(mostFor(line)));
  if (fault) throw new Refusal(fault);
  return centsOf(refund_price);
}

function parcelIn({
  is_express,
  express,
  express_no,
  express_content,
  merchant_remark,
}: v.InferOutput<typeof replacement>) {
  if (is_express === 2) {
    if (!express_content) throw new Refusal('请填写物流信息');
    return { send_type: 2, content: express_content, remark: merchant_remark } as const;
  }
  if (!companies.includes(express)) throw new Refusal('请选择快递公司');
  if (!express_no) throw new Refusal('快递单号不得为空');
  if (!isWaybill(express_no)) throw new Refusal('快递单号有误');
  return { express, express_no, remark: merchant_remark };
}

answerOffice(handleRefund, handling, ({ asked, user }) =>
  transaction(() => {
    const { order_refund_id, is_agree, merchant_remark } = asked;
    const refund = refundFor(user, order_refund_id);
    const { id, status, type } = refund;
    if (is_agree !== 1 && !merchant_remark) throw new Refusal(noReason[is_agree ? 2 : 0]);
    if (!is_agree) {
      requireDone(refuseRefund(id, merchant_remark));
      return '已拒绝';
    }
    if (is_agree === 2) {
      requireDone(cancelRefund(id, merchant_remark));
      return '已取消售后';
    }
    if ('is_express' in asked) {
      requireDone(exchangePiece(id, parcelIn(asked)));
      return '发货成功';
    }
    const { address_id: address } = asked;
    if (status === 1 || address) {
      const isSent = type !== 3 && orderFor(user, refund.order_id).send_type === 'express';
      if (isSent && !address) throw new Refusal('请选择地址');
      requireDone(agreeToRefund(id, { address, merchant_remark }));
      if (!asked.refund || type !== 3) return '已同意';
    }
    requireDone(payRefund(id, priceIn(asked, refund), merchant_remark));
    return '退款成功';
  }),
);

answerOffice(receiveReturn, v.object({ refund_order_id: id() }), ({ asked, user }) => {
  const { id, type, order_id, is_send } = refundFor(user, asked.refund_order_id);
  const isSent = orderFor(user, order_id).send_type === 'express';
  if (type === 2 && isSent && is_send) throw new Refusal('请发出换货商品');
  requireDone(type === 2 && !isSent ? exchangePiece(id) : receive(id));
  return '已确认收货';
});
