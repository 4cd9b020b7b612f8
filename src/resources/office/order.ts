import { eitherCall, officeCall, shopCall } from './call';
import type { OfficeRefund } from './refund';
import { mall } from '../base/call';
import { parsePrice } from '../base/format';
import type { Tone } from '../base/status';
import {
  deliveriesOf,
  isCashUnconfirmed,
  isClosed,
  unsentLines,
  notYetValidText,
  type OrderInFull,
  type OrderLine,
} from '../mall/orders/order';
import { saleEntry } from '../mall/sale';

/**
 * The steps that an office may take with an order, as the server names them: send by a courier company, hand over at
 * the store, send by a rider; change the address, cancel for the buyer, and confirm the receipt for the buyer.
 */
export type OfficeStep =
  | ('is_express_send' | 'is_store_send' | 'is_city_send')
  | ('is_edit_address' | 'is_coerce_cancel' | 'is_confirm_order');

/** An order as the office of its shop sees it. */
export interface OfficeOrder extends OrderInFull {
  /** The id of the shop that has sold it; 0 for the mall. */
  mch_id?: number;
  /** The shop's private note about the order. */
  seller_remark: string | null;
  /** The buyer's nickname, for orders without a receiver's name. */
  nickname: string;
  /** `refund_id` is the id of the line's refund request; 0 if there is none. */
  detail: (Omit<OrderLine, 'refund'> & { refund_id?: number })[];
  /** The clerk who has handed over the order. */
  clerk: { id: number; name?: string } | null;
  /** An order with 1 can't be handed over at the counter; the local server always sends 0. */
  is_recycle: 0 | 1;
  /** 1: the buyer has requested a refund of some goods. */
  have_refund: 0 | 1;
  action_status: OrderInFull['action_status'] & Record<OfficeStep, 0 | 1>;
  total_goods_price: string;
  /** 1: the price includes freight, which is shown in brackets. */
  is_show_express: 0 | 1;
  /** The courier company of the office's latest parcel; lists leave it empty. */
  last_express?: string;
  /** The message for an order that can be picked up at the counter, but only on a later day. */
  why_not?: string;
}

/** The lines that weren't sent yet, if others were. The shop can cancel these lines alone. */
export const remainingLines = (order: OfficeOrder) => (order.is_send ? [] : unsentLines(order));

/** The delivery that the office has to handle next, for goods that are delivered several times. */
export const currentDelivery = (order: OfficeOrder) => deliveriesOf(order)?.forOffice;

/** Whether the next step is to send the goods, or to hand them over at the store. */
const canSend = ({ action_status: can }: OfficeOrder) =>
  can.is_express_send || can.is_store_send || can.is_city_send;

/** An order's state as its office sees it. */
function stateOf(order: OfficeOrder): [text: string, tone: Tone] {
  const { is_pay, pay_type, is_send, is_confirm, is_sale, cancel_status, detailExpress: parcels } = order;
  const delivery = currentDelivery(order);
  if (is_sale && !isClosed(order)) return ['已完成', 'done'];
  // The buyer has asked to cancel the order.
  if (cancel_status === 2) return ['待退款', 'waiting'];
  if (isClosed(order)) return ['已关闭', 'ended'];
  // With cash on delivery (`pay_type` 2) the payment is only due once the buyer has received the goods.
  if (isCashUnconfirmed(order) || (!is_pay && pay_type !== 2)) return ['待付款', 'waiting'];
  if (delivery) {
    const name = `第${delivery.week_number}期`;
    if (delivery.is_confirm) return [`${name}已收货`, 'done'];
    return delivery.is_send ? [`${name}待收货`, 'moving'] : [`${name}待发货`, 'waiting'];
  }
  if (is_confirm) return ['已收货', 'done'];
  if (is_send) return ['待收货', 'moving'];
  if (parcels.length) return ['部分发货', 'moving'];
  // If the office can't send the order now, it waits for the buyer or for its sale: then a text says for what.
  return [canSend(order) ? '待发货' : notYetValidText(order) || order.status_text || '待发货', 'waiting'];
}

/** The tags on an order: its state, and a second one if it was cancelled (`cancel_status` 1). */
export const orderTags = (order: OfficeOrder) =>
  [stateOf(order), ...(order.cancel_status === 1 ? [['已取消', 'ended'] as const] : [])].map(
    ([text, tone]) => ({ text, tone }),
  );

/** The buttons that an office has for an order. */
export type OrderAction =
  | ('取消订单' | '停止配送' | '备注' | '查看售后' | '确认收货' | '顺延' | '取消顺延')
  | ('填写信息' | '修改价格' | '修改地址' | '修改物流' | '查看物流')
  | ('拒绝取消' | '同意取消' | '发货' | '核销');

/**
 * The available buttons in their order: those that can't be undone come first, the next step comes last. Some are only
 * on the order's own page (`isDetail`).
 */
export function orderActions(order: OfficeOrder, isDetail = false): OrderAction[] {
  const { action_status: can, cancel_status, send_type, detailExpress: parcels } = order;
  const { status: isValid, is_pay, pay_type, is_send, is_confirm, is_sale, clerk } = order;
  const delivery = currentDelivery(order);
  const isOpen = !isClosed(order) && !cancel_status;
  // In some sales orders can never be cancelled (`isFinal`), or the goods first have to reach the place where the buyer
  // picks them up (`isToCome`).
  const { isFinal, isToCome } = saleEntry(order.sign)?.orders ?? {};
  const hasArrived = !isToCome?.(order);
  const canBePickedUp =
    isOpen && hasArrived && isValid && send_type === 1 && !order.is_recycle && (is_pay || pay_type === 2);
  // For goods that are delivered several times: `isFirst` if no delivery was sent yet, `isLast` if all were sent. For
  // other orders both are always true, and so rule out no button.
  const isFirst = !delivery || (delivery.week_number === 1 && !delivery.is_send);
  const isLast = !delivery || (delivery.week_number === deliveriesOf(order)!.last && delivery.is_send);
  const isReceiptPending = isOpen && !is_confirm && !is_sale;
  // The rider comes from a delivery service (`send_type` 1 of the parcel), and not from the shop.
  const isSentByService = send_type === 2 && parcels[0]?.send_type === 1;
  const isDeliveryPending = isOpen && is_pay && delivery && !delivery.is_send;
  const isAvailable: Record<OrderAction, unknown> = {
    取消订单: can.is_coerce_cancel && isFirst && !isFinal,
    停止配送: isDetail && isDeliveryPending && !isFirst,
    确认收货: can.is_confirm_order && isLast,
    备注: true,
    查看售后: order.have_refund && !is_sale,
    // Opens the form that the buyer has filled in.
    填写信息: isDetail && order.customization_status,
    顺延: isDetail && isDeliveryPending && !delivery.is_delay,
    取消顺延: isDetail && isDeliveryPending && delivery.is_delay,
    修改价格: isOpen && !is_pay && !is_send && !parcels.length,
    修改地址: can.is_edit_address && order.address && isFirst,
    // Between two deliveries the latest parcel belongs to the previous one.
    // A delivery service can't be changed any more, the shop's own rider can.
    修改物流: isReceiptPending && parcels.length && !isSentByService && (!delivery || is_send),
    查看物流: isReceiptPending && (delivery ? send_type !== 1 && !isFirst : parcels.length),
    拒绝取消: cancel_status === 2,
    同意取消: cancel_status === 2,
    // An order for pickup at a store (`send_type` 1) can be sent instead, but not once a first delivery was picked up.
    发货: isOpen && (delivery ? delivery.is_can_send && (send_type !== 1 || isFirst) : canSend(order)),
    核销: canBePickedUp && !order.why_not && (delivery ? delivery.is_can_send : !clerk && !is_send),
  };
  const actions = (Object.keys(isAvailable) as OrderAction[]).filter((action) => isAvailable[action]);
  // With cash on delivery the office confirms the receipt to record the payment: that is the next step, and comes last.
  const isNext = (action: OrderAction) => action === '确认收货' && pay_type === 2 && !is_pay;
  return actions.sort((one, other) => Number(isNext(one)) - Number(isNext(other)));
}

/**
 * The buttons that are always visible: all of them if they fit, else the last two. The others open from a menu. For
 * orders that are picked up at a counter "发货" is always in the menu, as it is never the next step; it still counts
 * when the function checks whether the buttons fit.
 */
export function visibleActions(actions: OrderAction[], isDetail = false, isPickup = false) {
  // On the order's own page the buttons are larger.
  const [maxCharacters, maxButtons] = isDetail ? [10, 3] : [14, 4];
  const candidates = actions.filter((action) => !isPickup || action !== '发货');
  const areTooMany = actions.join('').length > maxCharacters || actions.length > maxButtons;
  return areTooMany ? candidates.slice(-2) : candidates;
}

/** The error message for a typed price. */
export function priceFault(name: string, typed: string) {
  if (!typed.trim()) return `请填写${name}`;
  if (parsePrice(typed) !== undefined) return;
  return typed.trim().startsWith('-') ? `${name}必须大于等于0` : `${name}有误，最多两位小数`;
}

/** The filter for orders that the office has to send. */
export const TO_SEND = '1';
/** The filters of the list of orders, with the codes that are sent. */
export const orderStates = [
  { id: '-1', name: '全部' },
  { id: '0', name: '待付款' },
  { id: TO_SEND, name: '待发货' },
  { id: '2', name: '待收货' },
  { id: '3', name: '待退款' },
  { id: '4', name: '已完成' },
  { id: '5', name: '已关闭' },
];
/** The filters of the list of refund requests. */
export const refundStates = [
  { id: '-1', name: '全部' },
  { id: '0', name: '待审核' },
  { id: '1', name: '待买家处理' },
  { id: '2', name: '待卖家处理' },
];

/** The search in an office's orders or refund requests. */
export interface OfficeSearch {
  /** 1: orders, 2: refund requests. */
  status: 1 | 2;
  /** The id of the chosen filter: `orderStates`, `refundStates`. */
  num: string;
  /** An order number, goods or a receiver. */
  keyword: string;
  /** "2026-12-24 00:00"; empty for no limit. */
  date_start: string;
  date_end: string;
}
/** The office's orders, newest first. */
export const officeOrders = officeCall<OfficeSearch & { page: number }, { list: OfficeOrder[] }>(
  'order_list',
  { method: 'GET' },
);
/**
 * The office's refund requests: the search has the `status` 2. The path is that of `officeOrders`, whose answer has
 * another type: so `like` names this answer's type in told.json.
 */
export const officeRefunds = officeCall<OfficeSearch & { page: number }, { list: OfficeRefund[] }>(
  'order_list',
  { method: 'GET', like: 'office.refunds' },
);

/** One order, for the mall's office and for a shop's. */
export const orderForMall = mall<{ order_id: number }, { order: OfficeOrder }>('app_admin.detail', {
  gone: { order: '订单不存在' },
});
export const orderForShop = shopCall<{ id: number }, { detail: OfficeOrder }>('order_detail', {
  gone: { detail: '订单不存在' },
  method: 'GET',
});

interface Cancelling {
  order_id: number;
  /** 1 cancels the order, 2 refuses the buyer's request to cancel it. */
  status: 1 | 2;
  /** The reason or a message, which the buyer sees. */
  remark: string;
}
/** Answers the buyer's request to cancel an order. */
export const answerCancelling = officeCall<Cancelling>('cancel');
/** Cancels an order that the buyer hasn't asked to cancel; `status` is 1. */
export const forceCancel = officeCall<Cancelling>('force_cancel');

/** Confirms the receipt of an order in the buyer's name. */
export const confirmForBuyer = officeCall<{ order_id: number }, string>('confirm', { worded: true });

/**
 * Changes the price of the goods (`total_price`) and the freight (`express_price`). `total_pay_price` is the price of
 * the order that the page has shown: if it has changed since, the server refuses.
 */
export const updatePrice = officeCall<
  { order_id: number; total_price: string; express_price: string; total_pay_price?: string },
  string
>('update_price', { worded: true });

/** Stores the shop's private note about an order. */
export const noteOrder = officeCall<{ order_id: number; seller_remark: string }>('sellerRemark');

/** Identifies one delivery of an order whose goods are delivered several times. */
interface DeliveryAsked {
  order_id: number;
  /** The number of the delivery, counted from 1. */
  week_number: number;
}
/** Confirms the receipt of a delivery in the buyer's name. */
export const confirmPeriodForBuyer = eitherCall<DeliveryAsked, string>('weekly_buy.admin_confirm', {
  worded: true,
});
/** Postpones a delivery, or takes that back ("cancel"). */
export const delayForBuyer = eitherCall<DeliveryAsked & { operate: 'delay' | 'cancel' }>(
  'weekly_buy.admin_delay',
);
/** Ends an order whose goods are delivered several times: the remaining deliveries aren't sent. */
export const stopDelivery = eitherCall<{ order_id: number }>('weekly_buy.stop');
