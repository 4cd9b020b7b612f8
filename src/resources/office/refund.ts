import { officeCall } from './call';
import type { MallOrder, OrderLine, Parcel } from '../mall/orders/order';
import type { RefundRecord, RefundType } from '../mall/orders/refund';
import { moneyText } from '../base/format';

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

type Named =
  | ('id' | 'order_id' | 'order_no' | 'type' | 'refund_type_text' | 'refund_price')
  | ('status' | 'is_send' | 'is_confirm' | 'is_refund' | 'send_type');
/** What else it says of its reason, and of what has come of it; some servers tell offices less. */
type Told =
  | ('refund_data' | 'remark' | 'mobile' | 'pic_list')
  | ('reality_refund_price' | 'merchant_remark' | 'platform' | 'sign');

/** What a buyer asks back, as the office reads it that has to see to it. */
export interface OfficeRefund extends Pick<RefundRecord, Named>, Partial<Pick<RefundRecord, Told>> {
  /** Whose goods they are: 0 for the mall's own. */
  mch_id?: number;
  /** How it stands: "待审核" */
  refund_status_cn: string;
  /** Whose turn it is. */
  status_cn: string;
  /** 1: nothing more follows. */
  is_over?: 0 | 1;
  /** The most that can go back for it. */
  max_refund_price?: Yuan;
  /** Who has got the goods, and how. */
  order: Pick<MallOrder, 'name' | 'mobile' | 'send_type'>;
  plugin_data: MallOrder['plugin_data'];
  select_date?: { day?: string };
  detail: OrderLine[];
  /** What came back, with `is_back` 1, then what was sent in its place. */
  detailExpress: (Parcel & { is_back?: 0 | 1 })[];
}

/** What an office can do with a request. */
export type RefundStep = '拒绝' | '取消售后' | '查看物流' | '同意' | '确认收货' | '发货' | '退款';

/** Nothing more follows: it has come to nothing, the money is back, or another piece is on its way. */
const isOver = ({ status, type, is_refund, is_confirm }: OfficeRefund) =>
  (status !== 1 && status !== 2) || is_refund || (type === 2 && is_confirm);

/** The steps that are open, in the order of their buttons: the next one comes last. */
export function refundSteps(refund: OfficeRefund): RefundStep[] {
  const { status, type, is_send, is_confirm, order, detailExpress } = refund;
  const tracks: RefundStep[] = status === 2 && detailExpress.length ? ['查看物流'] : [];
  if (isOver(refund)) return tracks;
  if (status === 1) return ['拒绝', '同意'];
  if (type === 3 || is_confirm) return ['取消售后', ...tracks, '退款'];
  // Its buyer may have sent it without saying so.
  if (!is_send) return ['取消售后', '确认收货'];
  return ['取消售后', ...tracks, type === 2 && !order.send_type ? '发货' : '确认收货'];
}

/** What is asked when a request is agreed to; without an address of the office that has to be added first. */
export type Agreement = 'refundOnly' | 'cityRefund' | 'openAddress' | 'noAddress';
export function agreementFor({ type, order }: OfficeRefund, addresses: number): Agreement {
  if (type === 3) return 'refundOnly';
  if (order.send_type) return 'cityRefund';
  return addresses ? 'openAddress' : 'noAddress';
}

/** Why an office can't give back so much of `most` to somebody who has `asked` for some of it. */
export function refundFault(price: Yuan, asked: Yuan, most?: Yuan) {
  if (Number(price) < 0) return '退款金额不得为负数';
  if (!/^\d+(\.\d{1,2})?$/.test(price)) return '请填写退款金额，最多两位小数';
  // A buyer can't ask again, and would read that they have been paid.
  if (Number(asked) && !Number(price)) return '退款金额不能为0元。不退款请取消售后，并说明原因';
  return most !== undefined && Number(price) > Number(most) && `最多可退款${moneyText(most)}元`;
}

/** Whoever refuses a request, or ends it, says why. */
export const noReason = { 0: '请填写拒绝原因，买家会看到', 2: '请填写取消原因，买家会看到' };

interface RefundHandled {
  order_refund_id: number;
  type: RefundType;
  /** 0: it is refused. 1: it goes on. 2: it was agreed to, and ends all the same. */
  is_agree: 0 | 1 | 2;
  /** The buyer reads it. */
  merchant_remark: string;
}
/** An office's answer to a request, and each step after it. */
export interface RefundAnswer extends RefundHandled {
  refund_price: Yuan;
  /** Where the goods go back to. */
  address_id?: number;
  /** 1: the money goes back at once. */
  refund?: 1;
}
/** Another piece, for one that came back. */
export interface Replacement extends RefundHandled {
  /** 1: by a company. 2: in another way, which `express_content` tells. */
  is_express: 1 | 2;
  express: string;
  express_no: string;
  express_content?: string;
}
export const handleRefund = officeCall<RefundAnswer | Replacement, string>('refund_handle', { worded: true });

/** The office has what was sent back. */
export const receiveReturn = officeCall<{ refund_order_id: number }, string>('shou_huo', { worded: true });

/** What the list of requests is asked for. */
export interface RefundSearch {
  /** "-1": all. "0": to be answered. "1": the buyer's turn. "2": the office's turn. */
  num: string;
  /** A number, some goods or a receiver. */
  keyword: string;
  /** Days: "2026-12-24" */
  date_start: string;
  date_end: string;
  page: number;
}
