import { mall } from '../../base/call';
import { phoneReg } from '../../base/checks';
import type { Tone } from '../../base/status';
import type { MallOrder, OrderLine, ToldLine } from './order';
import { moneyText } from '../../base/format';

type Yuan = string;

/** 1: the goods go back for the money. 2: for another piece. 3: only the money is asked for. */
export type RefundType = 1 | 2 | 3;
export const refundTypes: Record<RefundType, string> = { 1: '退货退款', 2: '换货', 3: '仅退款' };
/** Why something is given back, and what has become of the goods, where the mall has no words of its own. */
export const causes = ['不想要了', '商品破损', '质量问题', '与描述不符', '发错或少发', '其他'];
export const goodsStates = ['未收到货', '已收到货'];

/** How many pictures can show why. */
export const REFUND_PICTURES = 3;

/** What somebody asks back for one line of an order. */
export interface RefundRecord {
  id: number;
  order_id: number;
  order_no: string;
  type: RefundType;
  /** 1: the shop hasn't answered yet. 2: it has agreed. Others have come to nothing. */
  status: number;
  status_text: string;
  /** What comes next. */
  hint_text: string;
  refund_type_text: string;
  /** 1: the buyer has sent the goods back, or doesn't need to. */
  is_send: 0 | 1;
  express: string;
  express_no: string;
  customer_name: string;
  /** 1: the shop has them. */
  is_confirm: 0 | 1;
  /** The parcel with the new piece, or how else that comes. */
  merchant_express: string;
  merchant_express_no: string;
  merchant_express_content: string;
  /** As in its order. */
  send_type: MallOrder['send_type'];
  refund_price: Yuan;
  /** 1: the money is back. */
  is_refund: 0 | 1;
  reality_refund_price: Yuan;
  /** Where the goods go back to. */
  refund_name: string;
  refund_mobile: string;
  refund_address: string;
  refund_remark: string;
  refund_data: { goods_status: string; cause: string };
  remark: string;
  mobile: string;
  pic_list: string[];
  merchant_remark: string;
  /** 1: whoever takes it back now can't ask again. */
  is_last?: 0 | 1;
  /** The shop. */
  platform: string;
  goods_info: OrderLine['goods_info'];
  detail: (Pick<OrderLine, 'id'> & ToldLine)[];
  /** Of its order. */
  sign: string;
  is_pay: 0 | 1;
}

/** The line that it is about, with all that is told of it. */
export const lineOf = ({ detail, goods_info }: Pick<RefundRecord, 'detail' | 'goods_info'>): ToldLine => ({
  ...detail[0],
  goods_info,
});

/** The goods have to be sent back now. */
export const waitsForParcel = ({ status, is_send, type }: RefundRecord) =>
  status === 2 && !is_send && type !== 3;

/** What companies print on their parcels. */
export const isWaybill = (no: string) => /^[a-z\d-]{5,40}$/i.test(no);

/** The buyer can still take it back. */
export const canWithdraw = ({ status }: Pick<RefundRecord, 'status'>) => status === 1;

export function refundTone({
  status,
  is_send,
  is_refund,
  is_confirm,
  type,
}: Pick<RefundRecord, 'status' | 'is_send' | 'is_refund' | 'is_confirm' | 'type'>): Tone {
  // Whatever else its status says then.
  if (is_refund || (type === 2 && is_confirm)) return 'done';
  if (status !== 1 && status !== 2) return status === 3 ? 'refused' : 'ended';
  return status === 2 && is_send && !is_confirm && type !== 3 ? 'moving' : 'waiting';
}

/** Why somebody can't ask for so much of `most`. Where only points were paid, there is no money to ask for. */
export function amountFault(asked: Yuan, most: Yuan) {
  if (!/^\d+(\.\d{1,2})?$/.test(asked) || (Number(most) && !Number(asked))) return '请填写退款金额';
  return Number(asked) > Number(most) && `最多可退款${moneyText(most)}元`;
}

/** What is wrong with the number for questions, which nobody has to give. */
export const mobileFault = (mobile: string) =>
  Boolean(mobile.trim()) && !phoneReg(mobile.trim()) && '请输入正确的联系方式';

/** A line of an order, with what can be asked back for it, or what has been asked already. */
export interface Refundable extends Pick<OrderLine, 'id' | 'refund'>, ToldLine {
  /** There can be another application, whatever has become of the last one. */
  is_show_apply_refund?: boolean;
  page_url: string;
  plugin_data: MallOrder['plugin_data'];
  /** The most that can come back: "72.19" */
  refund_price_text: Yuan;
  /** The points that come back besides. */
  refund_points?: number;
  /** What can be said of the goods, and why. */
  goods_status_list?: string[];
  cause_list?: string[];
}
export const refundable = mall<{ id: number | string }, { detail: Refundable }>('order.apply_refund', {
  gone: { detail: '订单不存在' },
  method: 'GET',
});

/** The application that stands in the way of another one. */
export const appliedFor = ({ refund, is_show_apply_refund }: Refundable) =>
  is_show_apply_refund ? undefined : refund;

export interface RefundForm {
  /** The order's line. */
  id: number;
  type: RefundType;
  /** With type 3 alone. */
  goods_status: string;
  cause: string;
  /** Nothing for another piece. */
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

/** The companies that bring parcels. */
export const couriers = mall<void, { list: { name: string }[] }>('order.express_list', { method: 'GET' });
/** The goods are on their way back. */
export const sendBack = mall<{ id: number; express: string; express_no: string }>('order.refund_send');

/** Asking for the money of all that was ordered, before it is sent. */
export interface CallOff {
  cause: string;
  remark: string;
  mobile: string;
  image_list: string[];
}

export const callOff = mall<
  { id: number; cause: string; remark: string; mobile: string; pic_list: string[] },
  null
>('order.order_refund');
export const withdrawCallOff = mall<{ id: number }>('order.order_refund_cancel');
