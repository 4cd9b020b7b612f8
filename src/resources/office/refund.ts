import { officeCall } from './call';
import type { MallOrder, OrderLine, Parcel } from '../mall/orders/order';
import {
  APPROVED,
  EXCHANGE,
  PENDING,
  REFUND_ONLY,
  type RefundRecord,
  type RefundType,
} from '../mall/orders/refund';
import { moneyText } from '../base/format';

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/**
 * Fields that are the same as in the buyer's record of the request. `is_send` 1: the buyer has sent the goods back, or
 * doesn't have to. `is_confirm` 1: the shop has received them, and in an exchange has also given the replacement.
 */
type SharedField =
  | ('id' | 'order_id' | 'order_no' | 'type' | 'refund_type_text' | 'refund_price')
  | ('status' | 'is_send' | 'is_confirm' | 'is_refund' | 'send_type');
/** Details of the request and its result, which some servers leave out for offices. */
type OptionalField =
  | ('refund_data' | 'remark' | 'mobile' | 'pic_list')
  | ('reality_refund_price' | 'merchant_remark' | 'platform' | 'sign');

/** A buyer's refund request, as the office sees it that has to handle it. */
export interface OfficeRefund
  extends Pick<RefundRecord, SharedField>, Partial<Pick<RefundRecord, OptionalField>> {
  /** The id of the shop that has sold the goods; 0 for the mall. */
  mch_id?: number;
  /** The request's state: "待审核" */
  refund_status_cn: string;
  /** Whether the buyer or the seller has to act next. */
  status_cn: string;
  /** 1: the request is closed. The app doesn't read this, but calls `isClosed` below. */
  is_over?: 0 | 1;
  /** The maximum amount of the refund. */
  max_refund_price?: Yuan;
  /** The receiver of the order, and its delivery method. */
  order: Pick<MallOrder, 'name' | 'mobile' | 'send_type'>;
  /** The fields that the order's sale adds. */
  plugin_data: MallOrder['plugin_data'];
  /** The day that the order is booked for. */
  select_date?: { day?: string };
  /** The only entry is the line of the order that the request is about. */
  detail: OrderLine[];
  /** The returned parcel (`is_back` is 1), then the one with the replacement. */
  detailExpress: (Parcel & { is_back?: 0 | 1 })[];
}

/** The buttons that an office has for a refund request. */
export type RefundStep = '拒绝' | '取消售后' | '查看物流' | '同意' | '确认收货' | '发货' | '退款';

/** Whether the request is closed: it was refused or withdrawn, the money is refunded, or the exchange is completed. */
const isClosed = ({ status, type, is_refund, is_confirm }: OfficeRefund) =>
  (status !== PENDING && status !== APPROVED) || is_refund || (type === EXCHANGE && is_confirm);

/** The available buttons in their order: the next step comes last. */
export function refundSteps(refund: OfficeRefund): RefundStep[] {
  const { status, type, is_send, is_confirm, order, detailExpress } = refund;
  const tracking: RefundStep[] = status === APPROVED && detailExpress.length ? ['查看物流'] : [];
  if (isClosed(refund)) return tracking;
  if (status === PENDING) return ['拒绝', '同意'];
  if (type === REFUND_ONLY || is_confirm) return ['取消售后', ...tracking, '退款'];
  // The buyer may have sent the goods back without reporting it.
  if (!is_send) return ['取消售后', '确认收货'];
  // A replacement is sent by courier if the order was (`send_type` 0), and that also confirms the return. Goods that were
  // picked up or came by a rider are exchanged on the spot, so there is nothing to send.
  const isReplacementSent = type === EXCHANGE && !order.send_type;
  return ['取消售后', ...tracking, isReplacementSent ? '发货' : '确认收货'];
}

/**
 * The dialog for accepting a request.
 *
 * - refundOnly: nothing is returned, and the office enters the amount
 * - cityRefund: the buyer brings the goods to the store, or a rider collects them
 * - openAddress: the office chooses the address to which the buyer sends the goods
 * - noAddress: the office first has to add such an address
 */
export type Agreement = 'refundOnly' | 'cityRefund' | 'openAddress' | 'noAddress';
/** `addresses` is the number of addresses that the office has for returned goods. */
export function agreementFor({ type, order }: OfficeRefund, addresses: number): Agreement {
  if (type === REFUND_ONLY) return 'refundOnly';
  // 1: picked up at a store, 2: delivered by a rider.
  if (order.send_type) return 'cityRefund';
  return addresses ? 'openAddress' : 'noAddress';
}

/** The error message for the amount of a refund: `asked` is the buyer's request, `maxPrice` the maximum. */
export function refundFault(price: Yuan, asked: Yuan, maxPrice?: Yuan) {
  if (Number(price) < 0) return '退款金额不得为负数';
  if (!/^\d+(\.\d{1,2})?$/.test(price)) return '请填写退款金额，最多两位小数';
  // The buyer would read that the refund is done, and couldn't request another one.
  if (Number(asked) && !Number(price)) return '退款金额不能为0元。不退款请取消售后，并说明原因';
  return maxPrice !== undefined && Number(price) > Number(maxPrice) && `最多可退款${moneyText(maxPrice)}元`;
}

/** Messages for an office that gives no reason: for a refusal (`is_agree` 0), and for ending a request (2). */
export const noReason = { 0: '请填写拒绝原因，买家会看到', 2: '请填写取消原因，买家会看到' };

interface RefundHandled {
  order_refund_id: number;
  /** 1: return for a refund, 2: exchange, 3: refund only. */
  type: RefundType;
  /** 0: refuses the request, 1: accepts it or takes its next step, 2: ends a request that was accepted. */
  is_agree: 0 | 1 | 2;
  /** The reason, which the buyer sees. */
  merchant_remark: string;
}
/** The office's answer to a request, or its next step. */
export interface RefundAnswer extends RefundHandled {
  refund_price: Yuan;
  /** The id of the address for the returned goods. */
  address_id?: number;
  /** 1: refunds the money now. */
  refund?: 1;
}
/** A replacement for returned goods. */
export interface Replacement extends RefundHandled {
  /** 1: sent with a courier company, 2: in another way, which `express_content` describes. */
  is_express: 1 | 2;
  express: string;
  express_no: string;
  express_content?: string;
}
export const handleRefund = officeCall<RefundAnswer | Replacement, string>('refund_handle', { worded: true });

/** Confirms that the returned goods have arrived; `refund_order_id` is the id of the request. */
export const receiveReturn = officeCall<{ refund_order_id: number }, string>('shou_huo', { worded: true });

/** The search in the list of refund requests. */
export interface RefundSearch {
  /** "-1": all, "0": to be accepted or refused. Accepted ones: "1" if the buyer has to act, "2" if the office has to. */
  num: string;
  /** An order number, goods or a receiver. */
  keyword: string;
  /** Begin and end, such as "2026-12-24 00:00"; both are empty for requests of any time. */
  date_start: string;
  date_end: string;
  page: number;
}
