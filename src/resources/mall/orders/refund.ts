import { mall } from '../../base/call';
import { phoneReg } from '../../base/checks';
import type { Tone } from '../../base/status';
import type { MallOrder, OrderLine, PartialLine } from './order';
import { moneyText } from '../../base/format';

type Yuan = string;

/** The `type` of an application. `RETURN`: the shop gets the goods back, and the buyer the money. */
export const RETURN = 1;
/** The shop gets the goods back, and the buyer another piece. */
export const EXCHANGE = 2;
/** The buyer gets money back, and keeps the goods or never got them. */
export const REFUND_ONLY = 3;
export type RefundType = typeof RETURN | typeof EXCHANGE | typeof REFUND_ONLY;

export const refundTypes: Record<RefundType, string> = { 1: '退货退款', 2: '换货', 3: '仅退款' };
/** The default reasons for a refund, and the default states of the goods; malls may have their own. */
export const causes = ['不想要了', '商品破损', '质量问题', '与描述不符', '发错或少发', '其他'];
export const goodsStates = ['未收到货', '已收到货'];

/** The maximum number of pictures in an application. */
export const REFUND_PICTURES = 3;

/** The `status` of an application. */
export const PENDING = 1;
export const APPROVED = 2;
export const REFUSED = 3;
/** Withdrawn by the buyer, or closed after it was approved: then `merchant_remark` says why. */
export const CLOSED = 4;

/** A buyer's application for the refund or exchange of an order's line. */
export interface RefundRecord {
  id: number;
  order_id: number;
  order_no: string;
  type: RefundType;
  /** `PENDING`, `APPROVED` or `REFUSED`. Any other number, such as `CLOSED`: the buyer or the shop has ended it. */
  status: number;
  status_text: string;
  /** The next step. */
  hint_text: string;
  refund_type_text: string;
  /** 1: the buyer has sent the goods back, or doesn't have to. */
  is_send: 0 | 1;
  /** The parcel with the returned goods; `customer_name` is the sender's customer number at the courier company. */
  express: string;
  express_no: string;
  customer_name: string;
  /** 1: the shop has received the returned goods, and in an exchange has also given the buyer the replacement. */
  is_confirm: 0 | 1;
  /** The parcel with the replacement, or the other way in which it comes. */
  merchant_express: string;
  merchant_express_no: string;
  merchant_express_content: string;
  /** The delivery method of the order. */
  send_type: MallOrder['send_type'];
  /** The amount that the buyer asks for. */
  refund_price: Yuan;
  /** 1: the money is refunded. */
  is_refund: 0 | 1;
  /** The amount that was refunded. */
  reality_refund_price: Yuan;
  /** The shop's address for returned goods, with the shop's remark about it. */
  refund_name: string;
  refund_mobile: string;
  refund_address: string;
  refund_remark: string;
  refund_data: { goods_status: string; cause: string };
  /** The buyer's note, contact number and pictures. */
  remark: string;
  mobile: string;
  pic_list: string[];
  /** The shop's message to the buyer. */
  merchant_remark: string;
  /** 1: if the buyer withdraws this application, they can't send another one. */
  is_last?: 0 | 1;
  /** The name of the shop. */
  platform: string;
  goods_info: OrderLine['goods_info'];
  detail: (Pick<OrderLine, 'id'> & PartialLine)[];
  /** The order's sale, and whether it is paid: 1 for yes. */
  sign: string;
  is_pay: 0 | 1;
}

/** The order's line that the application is about. */
export const lineOf = ({ detail, goods_info }: Pick<RefundRecord, 'detail' | 'goods_info'>): PartialLine => ({
  ...detail[0],
  goods_info,
});

/** Whether the buyer has to send the goods back now. */
export const mustSendBack = ({ status, is_send, type }: RefundRecord) =>
  status === APPROVED && !is_send && type !== REFUND_ONLY;

/** Whether a text can be a waybill number. */
export const isWaybill = (no: string) => /^[a-z\d-]{5,40}$/i.test(no);

/** Whether the buyer can still withdraw the application. */
export const canWithdraw = ({ status }: Pick<RefundRecord, 'status'>) => status === PENDING;

/** The colour for the state of an application. */
export function refundTone({
  status,
  is_send,
  is_refund,
  is_confirm,
  type,
}: Pick<RefundRecord, 'status' | 'is_send' | 'is_refund' | 'is_confirm' | 'type'>): Tone {
  // A refunded application is done, whatever its `status`.
  if (is_refund || (type === EXCHANGE && is_confirm)) return 'done';
  if (status === REFUSED) return 'refused';
  if (status !== PENDING && status !== APPROVED) return 'ended';
  const isParcelOnItsWay = status === APPROVED && is_send && !is_confirm && type !== REFUND_ONLY;
  return isParcelOnItsWay ? 'moving' : 'waiting';
}

/** The error message for the typed amount of a refund. */
export function amountFault(typed: Yuan, maxAmount: Yuan) {
  // If the order was paid with points alone, `maxAmount` is 0, and 0 is a valid amount.
  const isMissing = Number(maxAmount) && !Number(typed);
  if (!/^\d+(\.\d{1,2})?$/.test(typed) || isMissing) return '请填写退款金额';
  return Number(typed) > Number(maxAmount) && `最多可退款${moneyText(maxAmount)}元`;
}

/** The error message for the contact number, which is optional. */
export const mobileFault = (mobile: string) =>
  Boolean(mobile.trim()) && !phoneReg(mobile.trim()) && '请输入正确的联系方式';

/** A line of an order with the maximum refund, and the existing application if there is one. */
export interface Refundable extends Pick<OrderLine, 'id' | 'refund'>, PartialLine {
  /** Whether the buyer can send an application, even if there was one before. */
  is_show_apply_refund?: boolean;
  /** The page of the goods. */
  page_url: string;
  plugin_data: MallOrder['plugin_data'];
  /** The maximum refund: "72.19" */
  refund_price_text: Yuan;
  /** The points that are refunded as well. */
  refund_points?: number;
  /** The states of the goods and the reasons that the buyer can choose from. */
  goods_status_list?: string[];
  cause_list?: string[];
}
/** Loads the line of an order with this `id`. */
export const refundable = mall<{ id: number | string }, { detail: Refundable }>('order.apply_refund', {
  gone: { detail: '订单不存在' },
  method: 'GET',
});

/** The existing application, if it rules out another one. */
export const blockingApplication = ({ refund, is_show_apply_refund }: Refundable) =>
  is_show_apply_refund ? undefined : refund;

/** The form with which a buyer applies. */
export interface RefundForm {
  /** The id of the order's line. */
  id: number;
  type: RefundType;
  /** One of the `goodsStates`; only for refunds without a return (`type` 3). */
  goods_status: string;
  cause: string;
  /** 0 for an exchange. */
  refund_price: Yuan;
  remark: string;
  mobile: string;
  pic_list: string[];
}
export const applyForRefund = mall<RefundForm, { id: number }>('order.refund_submit', {
  once: true,
  about: ({ id }) => id,
});

export const refundDetail = mall<{ id: number | string }, { detail: RefundRecord }>('order.refund_detail', {
  gone: { detail: '售后申请不存在' },
  method: 'GET',
});
export const withdrawRefund = mall<{ id: number }>('order.refund_cancel');

/** The courier companies. */
export const couriers = mall<void, { list: { name: string }[] }>('order.express_list', { method: 'GET' });
/** Reports that the buyer has sent the goods back. */
export const sendBack = mall<{ id: number; express: string; express_no: string }>('order.refund_send');

/** A request to cancel a whole order for a refund, before it is sent. */
export interface CancelRequest {
  cause: string;
  remark: string;
  mobile: string;
  image_list: string[];
}

/** Asks the shop to cancel an order; `pic_list` are the pictures that `CancelRequest` has as `image_list`. */
export const requestCancel = mall<
  { id: number; cause: string; remark: string; mobile: string; pic_list: string[] },
  null
>('order.order_refund');
export const withdrawCancelRequest = mall<{ id: number }>('order.order_refund_cancel');
