import * as v from 'valibot';
import { answerOffice, type Officer } from './login';
import { orderFor } from './ownOrder';
import { OF_OFFICE_SQL } from '../mall/goods/shops';
import { shownParcel, orderShownToOthers } from '../mall/orders/order';
import { findOrder, linesOf } from '../mall/orderRecords';
import { OTHERWISE, parcelsForRefund } from '../mall/orders/parcel';
import {
  approveRefund,
  cancelRefund,
  exchangePiece,
  findRefund,
  isAwaitingExchange,
  maxRefundOf,
  payRefund,
  receiveReturn as noteReturn,
  refuseRefund,
  shownRefund,
} from '../mall/orders/refund';
import { type RefundRow } from '../mall/refundRecords';
import { Refusal } from '../base/answer';
import { transaction } from '../base/database';
import { pageOfRows } from '../base/paging';
import { id, maybe, oneOf, text } from '../base/shapes';
import { centsOf, centsText } from '@/resources/base/format';
import { bookedText } from '@/resources/mall/goods/bookedDays';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import {
  APPROVED,
  CLOSED,
  EXCHANGE,
  isWaybill,
  PENDING,
  REFUND_ONLY,
  REFUSED,
} from '@/resources/mall/orders/refund';
import {
  handleRefund,
  noReason,
  receiveReturn,
  refundFault,
  type OfficeRefund,
  type RefundSearch,
} from '@/resources/office/refund';

/** The state of a refund request ("application"), as the office sees it. */
function stateOf(refund: RefundRow) {
  const { type, status, is_send, is_confirm, is_refund, merchant_remark } = refund;
  if (status === PENDING) return '待审核';
  if (status === REFUSED) return '已拒绝';
  // Closed by the office, which has to give a reason, or withdrawn by the buyer, who doesn't.
  if (status === CLOSED) return merchant_remark ? '已取消' : '买家已撤销';
  if (is_refund) return '已退款';
  // `is_confirm`: the shop has the returned goods. In an exchange it has also sent or handed over the replacement.
  if (type === EXCHANGE && is_confirm) return '已换货';
  if (type === REFUND_ONLY || is_confirm) return '待退款';
  // An exchange by post: the shop has the returned goods, and has to send the replacement.
  if (isAwaitingExchange(refund)) return '待发货';
  return is_send ? '待收货' : '待买家寄回';
}

/**
 * Who has to act next. After the approval it is the buyer until the goods are sent back (`is_send`), then the seller.
 * If no goods have to be sent back, `is_send` is 1 from the approval on.
 */
function nextActorOf({ status, ended, is_send }: RefundRow) {
  if (ended) return '已结束';
  if (status === PENDING) return '待审核';
  return is_send ? '待卖家处理' : '待买家处理';
}

/** A refund application with its order, as the office sees it. */
export function shownToOffice(refund: RefundRow): OfficeRefund {
  const orderRow = findOrder(refund.order_id)!;
  const { name, mobile, send_type, plugin_data, ...order } = orderShownToOthers(orderRow);
  const line = linesOf(refund.order_id).find(({ id }) => id === refund.line)!;
  const detail = order.detail.filter(({ id }) => id === refund.line);
  return {
    ...shownRefund(refund),
    mch_id: orderRow.mch,
    ...(refund.is_refund && { refund_price: centsText(refund.refunded) }),
    refund_status_cn: stateOf(refund),
    status_cn: nextActorOf(refund),
    is_over: refund.ended,
    max_refund_price: centsText(maxRefundOf(line)),
    order: { name, mobile, send_type },
    plugin_data,
    detail,
    select_date: { day: bookedText(detail[0]!.goods_info!.goods_attr.select_date) },
    detailExpress: parcelsForRefund(refund.id).map((parcel) => ({
      // Without order lines: the parcels of a refund application don't list their content.
      ...shownParcel(parcel, []),
      // 1: the buyer has sent the goods back in this parcel. 0: it has the replacement.
      is_back: parcel.back,
    })),
  };
}

const PAGE_SIZE = 10;

/**
 * SQL conditions for the list's tabs, by the request's `num`. 0: applications that the office has to approve or refuse.
 * 1: approved ones for which the buyer has to act. 2: approved ones for which the office has to act. Any other `num`
 * shows all applications.
 */
const tabFilters: Record<string, string> = {
  0: `mall_refunds.status = ${PENDING}`,
  1: `mall_refunds.status = ${APPROVED} AND ended = 0 AND mall_refunds.is_send = 0`,
  2: `mall_refunds.status = ${APPROVED} AND ended = 0 AND mall_refunds.is_send = 1`,
};

/**
 * A page of the refund applications to an office, newest first. `date_end` names a minute, such as "2026-12-24 23:59":
 * applications in all its seconds match.
 */
export function refundsFor(
  { mch }: Pick<Officer, 'mch'>,
  { num, keyword, date_start, date_end, page }: RefundSearch,
) {
  const { list, total, lastPage } = pageOfRows<RefundRow>(
    { page, size: PAGE_SIZE },
    `SELECT mall_refunds.* FROM mall_refunds JOIN mall_orders ON mall_orders.id = order_id
     WHERE ${OF_OFFICE_SQL} AND ${tabFilters[num] ?? '1'}
       AND asked_at >= ? AND asked_at <= ? || ':59'
       AND (? = '' OR instr(no, ?) OR instr(name, ?) OR EXISTS (
         SELECT 1 FROM mall_order_lines WHERE id = line AND instr(goods_info ->> 'name', ?)
       ))
     ORDER BY asked_at DESC, mall_refunds.id DESC`,
    mch,
    date_start,
    date_end || '9999',
    keyword,
    keyword,
    keyword,
    keyword,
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
function refuseUnlessDone(done: boolean) {
  if (!done) throw new Refusal('该申请的状态已变化，请刷新后再处理');
}

/** Values of `is_agree`, the office's decision about an application. */
const REFUSE = 0;
/** Approves the application, or takes its next step: the replacement or the refund. */
const AGREE = 1;
/** Closes an application that was approved. */
const CANCEL = 2;

const stepFields = {
  // Required, as a missing value would be read as 0, which means a refusal.
  is_agree: v.pipe(oneOf(['0', '1', '2'], '请选择是否同意'), v.transform(Number)),
  order_refund_id: id(),
  type: id(), // not used: the stored type counts
  merchant_remark: text(200),
};
const decisionForm = v.object({
  ...stepFields,
  refund_price: text(12),
  /** The address to which the buyer sends the goods back. */
  address_id: maybe(id()),
  /** 1: the money is refunded together with the approval. */
  refund: maybe(id()),
});
/** The form for the parcel with the replacement. */
const replacementForm = v.object({
  ...stepFields,
  /** 1: by a courier company, with a waybill number. 2 (`OTHERWISE`): in another way, told in `express_content`. */
  is_express: id(),
  express: text(40),
  express_no: text(40),
  express_content: maybe(text(200)),
});
/** Both forms are sent to the same address; only that of a replacement has `is_express`. */
const stepForm = v.lazy((parameters) =>
  Number((Object(parameters) as { is_express?: unknown }).is_express) ? replacementForm : decisionForm,
);

/** The amount to be refunded, in cents: at most what was paid, and 0 only if the buyer has asked for no money. */
function readPrice(
  { refund_price }: v.InferOutput<typeof decisionForm>,
  { order_id, line: lineId, asked: requestedCents }: RefundRow,
) {
  const line = linesOf(order_id).find(({ id }) => id === lineId)!;
  const fault = refundFault(refund_price, centsText(requestedCents), centsText(maxRefundOf(line)));
  if (fault) throw new Refusal(fault);
  return centsOf(refund_price);
}

/** The parcel with the replacement. */
function readParcel({
  is_express,
  express,
  express_no,
  express_content,
  merchant_remark,
}: v.InferOutput<typeof replacementForm>) {
  if (is_express === OTHERWISE) {
    if (!express_content) throw new Refusal('请填写物流信息');
    return { send_type: OTHERWISE, content: express_content, remark: merchant_remark } as const;
  }
  if (!courierCompanies.includes(express)) throw new Refusal('请选择快递公司');
  if (!express_no) throw new Refusal('快递单号不得为空');
  if (!isWaybill(express_no)) throw new Refusal('快递单号有误');
  return { express, express_no, remark: merchant_remark };
}

/** The office decides about a refund application, or takes its next step. */
answerOffice(handleRefund, stepForm, ({ asked, user }) =>
  transaction(() => {
    const { order_refund_id, is_agree, merchant_remark } = asked;
    const refund = refundFor(user, order_refund_id);
    const { id, status, type } = refund;
    if (is_agree !== AGREE && !merchant_remark)
      throw new Refusal(noReason[is_agree === CANCEL ? CANCEL : REFUSE]);
    if (is_agree === REFUSE) {
      refuseUnlessDone(refuseRefund(id, merchant_remark));
      return '已拒绝';
    }
    if (is_agree === CANCEL) {
      refuseUnlessDone(cancelRefund(id, merchant_remark));
      return '已取消售后';
    }
    if ('is_express' in asked) {
      refuseUnlessDone(exchangePiece(id, readParcel(asked)));
      return '发货成功';
    }
    const { address_id: address } = asked;
    // A form with an address approves a return by post. If another officer has approved the application meanwhile, this
    // form must not refund the money: `approveRefund` answers false then, and the step is refused.
    const isApproval = status === PENDING || address;
    if (isApproval) {
      const isSentBack = type !== REFUND_ONLY && orderFor(user, refund.order_id).send_type === 'express';
      if (isSentBack && !address) throw new Refusal('请选择地址');
      refuseUnlessDone(approveRefund(id, { address, merchant_remark }));
      // If no goods have to come back, the office can approve and refund in one step.
      const isPaidNow = asked.refund && type === REFUND_ONLY;
      if (!isPaidNow) return '已同意';
    }
    refuseUnlessDone(payRefund(id, readPrice(asked, refund), merchant_remark));
    return '退款成功';
  }),
);

/**
 * The office confirms that it has the returned goods. In an exchange the buyer gets the replacement at the same time,
 * unless the order was sent by post: then the office sends the replacement by `handleRefund`. If the buyer hasn't
 * reported the parcel (`is_send` 0), the office first confirms here that it has arrived.
 */
answerOffice(receiveReturn, v.object({ refund_order_id: id() }), ({ asked, user }) => {
  const { id, type, order_id, is_send } = refundFor(user, asked.refund_order_id);
  const isByPost = orderFor(user, order_id).send_type === 'express';
  // Sending the replacement also confirms that the returned parcel has arrived.
  if (type === EXCHANGE && isByPost && is_send) throw new Refusal('请发出换货商品');
  refuseUnlessDone(type === EXCHANGE && !isByPost ? exchangePiece(id) : noteReturn(id));
  return '已确认收货';
});
