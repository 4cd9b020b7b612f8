import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { FormEntry } from '../pages/form';
import { bookedText, type BookedFor } from '../goods/bookedDays';
import { optionNames, type GoodsType, type MallPage } from '../goods/goods';
import type { CancelRequest, RefundRecord } from './refund';
import { saleEntry } from '../sale';
import type { StoreRecord } from '../goods/store';
import { amountAsSent } from '../../base/format';
import { goodsInShort } from '../../base/goodsInShort';

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** The day for which a whole order is booked. */
interface Booked {
  select_date?: { day?: string };
}

/**
 * The goods of an order's line, as they were at the time of the order. Some servers send `attr_list` and `num` only in
 * the `OrderLine`.
 */
export interface OrderedGoods {
  name?: string;
  pic_url: string;
  page_url: string;
  attr_list?: { attr_group_name: string; attr_name: string }[];
  goods_attr: { id?: number; name: string; cover_pic: string; pic_url: string; select_date?: BookedFor };
  num?: number;
  /** The price per piece. */
  price?: Yuan;
  /** Prices in other currencies, in addition to the money: "100积分". */
  custom_currency?: string[];
}

/** A line of an order. */
export interface OrderLine {
  id: number;
  /** The days for which the goods are booked. */
  select_date?: BookedFor;
  /** Some lists leave this out, and only send `goods`. */
  goods_info?: OrderedGoods;
  goods_type: GoodsType;
  num: number;
  total_price: Yuan;
  total_original_price: Yuan;
  attr_list: OrderedGoods['attr_list'];
  /** The id of the form that the buyer has filled in for these goods; 0 for none. */
  form_id: number;
  form_data: FormEntry[];
  /** Whether the buyer can apply for a refund or a replacement. */
  is_show_apply_refund: boolean;
  /** The line's latest application for a refund. */
  refund?: Pick<RefundRecord, 'id' | 'status_text'>;
  /** The current data of the goods. */
  goods?: { goodsWarehouse: { name: string; cover_pic: string } };
}

/** A parcel or a rider's delivery, with some lines of an order. */
export interface Parcel {
  id: number;
  /**
   * For parcels, 1: sent by a company with tracking, 2: in another way, which `express_content` describes. For
   * deliveries by a rider, 1: the rider of a delivery company, which tells the position, 2: the shop's own rider.
   */
  send_type: 1 | 2;
  express: string;
  express_no: string;
  /** The sender's customer number at the company, if it is needed. */
  customer_name: string;
  /** The app doesn't use this field. It only sends it back when an office changes the parcel. */
  code: string;
  /** The shop's remark; in a merchant's office it comes in `words`. */
  merchant_remark: string;
  words?: string;
  express_content: string;
  /** The rider's name. */
  city_name: string;
  city_mobile: string;
  goods_num: number;
  /** The lines in the parcel; offices may only get their ids. */
  expressRelation: { orderDetail?: OrderLine; order_detail_id?: number }[];
}

/** Fields that sales add to their orders. Each sale extends this interface with its own. */
export interface SaleOfOrder {
  /** The price in a second currency, whose name is `price_name`. */
  exchange_count?: number | null;
  /** The part of that price for each line. */
  exchange_list?: { value: number }[];
  price_name?: string;
  /** Discounts in yuan; negative values are surcharges. */
  discount_list?: { id: number; label: string; value: number }[];
}

/** A user's order from one shop. If the order is booked for a day as a whole, its lines don't tell the day. */
export interface MallOrder extends Booked {
  id: number;
  order_no: string;
  created_at: string;
  /** 1: the order is valid, as it is paid or will be paid in cash. */
  status: 0 | 1;
  /** The state, in the server's words. */
  status_text: string;
  /** Above 1: the order is closed. The app makes no difference between lower values. */
  new_status: number;
  /** 1: the order is paid; with cash on delivery, the shop has confirmed the money. */
  is_pay: 0 | 1;
  /** 1: online, 2: on delivery, 3: from the balance, 4: in cash, 5: by card. */
  pay_type: 1 | 2 | 3 | 4 | 5;
  /** 0: by a courier company, 1: picked up at a store, 2: by a rider. */
  send_type: 0 | 1 | 2;
  send_type_text: string;
  /** 1: the page of a sent order shows the delivery method, `send_type_text`. */
  is_show_send_type: 0 | 1;
  /** 1: the whole order is sent or handed over. */
  is_send: 0 | 1;
  /** 1: the buyer has received the goods. */
  is_confirm: 0 | 1;
  /** 1: the order is completed, and can't be refunded any more. */
  is_sale: 0 | 1;
  /** 1: cancelled, 2: the buyer has asked to cancel it, and the shop hasn't answered yet. */
  cancel_status: 0 | 1 | 2;
  /** `is_show_comment` 1: the buyer can review the goods. */
  action_status: { is_show_comment: 0 | 1 };
  /** The sale that the order belongs to; empty for ordinary goods. */
  sign: string;
  /** "scan_code_pay": no goods, but a payment at a counter. */
  goods_type: GoodsType | 'scan_code_pay';
  plugin_data: SaleOfOrder;
  /** The price of the goods; for offices it may come in `total_goods_price`. */
  total_goods_original_price?: Yuan;
  total_goods_price?: Yuan;
  express_price: Yuan;
  member_deduction_price_count: Yuan;
  integral_deduction_price: Yuan;
  coupon_discount_price: Yuan;
  full_reduce_price: Yuan;
  /** The shop's later change of the price; positive if it was reduced. */
  back_price: Yuan;
  total_pay_price: Yuan;
  /** Seconds until an unpaid order is closed. */
  rest_auto_cancel_time: number;
  name: string;
  mobile: string;
  address: string;
  store?: Pick<StoreRecord, 'id' | 'name' | 'address' | 'mobile' | 'latitude' | 'longitude'>;
  /** The rider's name and phone number. */
  city_name: string;
  city_mobile: string;
  /** A note about the delivery by riders. */
  delivery_config?: { explain: string };
  remark: string;
  /** The name of the shop, or "wxapp". */
  platform: string;
  /** 1: the order has a form, which the button `btn_name` opens. */
  customization_status: 0 | 1;
  btn_name: string;
  /** The codes that were bought, each as pairs such as a number and a password. */
  type_data?: { ecard?: { key: string; value: string }[][] };
  order_form?: FormEntry[];
  detail: OrderLine[];
  detailExpress: Parcel[];
  /** Not empty once a line was sent. */
  detailExpressRelation: { order_detail_id: number; order_detail_express_id: number }[];
}

/** An order on its own page, with the fields for cancelling it. */
export interface OrderInFull extends MallOrder {
  /** The refund if the whole order is cancelled; if missing, it is the amount paid. */
  refund_price_text?: Yuan;
  refund_points?: number;
  cause_list?: string[];
  /**
   * The buyer's request to cancel, or the shop's refusal with its `merchant_remark`; missing if there was no request.
   */
  cancel_data?: Partial<CancelRequest> & { merchant_remark?: string };
}

/** The `pay_type` of orders that are paid on delivery or at the store. */
const ON_DELIVERY = 2;
/** The `send_type` of orders that are picked up at a store, or brought by a rider; 0 is a courier company. */
export const PICKUP = 1;
export const RIDER = 2;

/** Whether an order is cancelled, or was closed for another reason, such as a missing payment. */
export const isClosed = ({ new_status }: Pick<MallOrder, 'new_status'>) => new_status > 1;

/** Tells where a refund was paid to. Cash is refunded to the user's balance. */
export const refundDoneText = ({ pay_type }: Pick<MallOrder, 'pay_type'>) =>
  pay_type === ON_DELIVERY ? '款项已退到您的账户余额' : '款项已按原支付方式退回';
/** Tells where a refund will be paid to. */
export const refundPendingText = ({ pay_type }: Pick<MallOrder, 'pay_type'>) =>
  pay_type === ON_DELIVERY ? '款项将退到您的账户余额' : '款项将按原支付方式退回';

/** Whether the buyer has received an order with cash on delivery, and the shop hasn't confirmed the payment yet. */
export const isCashUnconfirmed = ({ is_confirm, is_pay, pay_type }: MallOrder) =>
  Boolean(is_confirm && !is_pay && pay_type === ON_DELIVERY);

/**
 * Whether the buyer pays at the counter, and the payment isn't confirmed yet. Only for orders that are picked up at a
 * store: for others `ON_DELIVERY` means cash at the door.
 */
export const isToPayAtCounter = ({
  is_pay,
  pay_type,
  cancel_status,
}: Pick<MallOrder, 'is_pay' | 'pay_type' | 'cancel_status'>) =>
  !is_pay && pay_type === ON_DELIVERY && !cancel_status;

const payTypes = { 1: '线上支付', 2: '货到付款', 3: '余额支付', 4: '现金', 5: 'pos机' };

/** The name of the payment method. Orders that are picked up are paid at the store. */
export const payName = ({ pay_type, send_type }: Pick<MallOrder, 'pay_type' | 'send_type'>) =>
  pay_type === ON_DELIVERY && send_type === PICKUP ? '到店付款' : payTypes[pay_type];

/** The progress of an order with several deliveries; undefined for all others. */
export const deliveriesOf = (order: MallOrder) => saleEntry(order.sign)?.orders?.deliveries?.(order);

/** The state of an order that isn't valid yet: in some sales it waits for the payment, and then for other buyers. */
export const notYetValidText = (order: Pick<MallOrder, 'sign' | 'is_pay'>) =>
  saleEntry(order.sign)?.orders?.waits?.(order) ?? '';

/** The total price of the order: "200积分+￥49.00" */
export const totalText = ({ plugin_data: { exchange_count, price_name }, total_pay_price }: MallOrder) =>
  `${exchange_count ? `${exchange_count}${price_name}+` : ''}￥${amountAsSent(total_pay_price)}`;

/** The name of the shop. Some servers send "wxapp" instead, the app with which it was ordered. */
export const sellerOf = ({ platform }: Partial<Pick<MallOrder, 'platform'>>) =>
  platform === 'wxapp' ? undefined : platform;

/** The state of an order as text and colour. The text of an unpaid order is empty, as its buttons tell the state. */
export function orderLook(order: MallOrder): { text: string; tone: Tone } {
  const { status, is_pay, is_confirm, is_sale, send_type, status_text } = order;
  if (isClosed(order))
    return { text: saleEntry(order.sign)?.orders?.closed?.(order) || '已关闭', tone: 'ended' };
  if (!status) return { text: notYetValidText(order), tone: 'waiting' };
  // An order with several deliveries counts as sent from the first one on. Not so if the buyer picks them up: between
  // two pickups, the order waits for the buyer.
  const isSent = order.is_send || (send_type !== PICKUP && deliveriesOf(order)?.sent);
  return {
    text: status_text,
    tone: (is_confirm && is_pay) || is_sale ? 'done' : isSent ? 'moving' : 'waiting',
  };
}

/** The buttons that a buyer has for an order in a list. */
export type OrderStep = '取消' | '付款' | '核销码' | '物流' | '确认收货' | '评价';

/** The available buttons, in their order. */
export function orderSteps(order: MallOrder): OrderStep[] {
  const { status, is_pay, pay_type, is_send, is_confirm, cancel_status, send_type, sign } = order;
  const isCashOnDelivery = pay_type === ON_DELIVERY;
  const isValid = Boolean(status && (is_pay || isCashOnDelivery));
  // Whether the buyer has to confirm the receipt, now or once the order is sent. A captain who hands over the goods
  // also confirms the receipt, unless the buyer pays on delivery.
  const isToBeConfirmed =
    isValid && !is_confirm && (isCashOnDelivery || !saleEntry(sign)?.orders?.handedOverBy);
  const isUnpaid = !isCashOnDelivery && !is_pay && !cancel_status;
  const isAvailable: Record<OrderStep, unknown> = {
    取消: isUnpaid,
    付款: isUnpaid,
    核销码:
      isValid &&
      send_type === PICKUP &&
      !is_confirm &&
      // A store takes no cash for an order that the buyer wants to cancel.
      !(isCashOnDelivery && cancel_status) &&
      // In some sales the goods come to the pickup point later.
      !saleEntry(sign)?.orders?.isToCome?.(order),
    物流: isToBeConfirmed && trackingPage(order),
    确认收货: isToBeConfirmed && (deliveriesOf(order)?.awaitsReceipt ?? is_send),
    评价: status && order.action_status.is_show_comment,
  };
  return isClosed(order) ? [] : (Object.keys(isAvailable) as OrderStep[]).filter((step) => isAvailable[step]);
}

/** The route of a page, and its parameters. */
export type PageLink = [page: string, values: Record<string, string | number>];

/** The picture of a parcel: that of its first line. */
export const parcelPicture = ({ expressRelation: [first] }: Parcel) =>
  lineTexts(first?.orderDetail ?? {}).picture;

/** The page with a parcel's tracking. */
export const tracePage = (parcel: Parcel): PageLink => [
  'pages/order/express-detail/express-detail',
  {
    express: parcel.express,
    customer_name: parcel.customer_name,
    express_no: parcel.express_no,
    cover_pic: parcelPicture(parcel),
  },
];

/** The map with a rider's position. Only riders of a delivery company (`send_type` 1) have one, not the shop's own. */
export const riderMap = ({ id, send_type }: Pick<Parcel, 'id' | 'send_type'>): PageLink | undefined =>
  send_type === 1 ? ['pages/order/city-map/city-map', { express_id: id }] : undefined;

/** The page with the form that was filled in for the order. */
export const formPage = ({ detail }: Pick<MallOrder, 'detail'>): PageLink => [
  'plugins/diy/detail/detail',
  { order_detail_id: detail[0]!.id },
];

/**
 * The page that shows the delivery of an order: the tracking of its only parcel, or else the list of parcels. Undefined
 * until there is a parcel.
 */
export function trackingPage({
  id,
  is_send,
  send_type,
  detailExpress: parcels,
}: MallOrder): PageLink | undefined {
  const [parcel] = parcels;
  if (!parcel) return;
  // As long as the order isn't sent completely (`is_send` 0), more parcels may follow. `send_type` 1 of a parcel: it
  // has tracking.
  const hasSingleTrace = is_send && parcels.length === 1 && parcel.send_type === 1;
  if (!hasSingleTrace) return ['pages/order/express-list/express-list', { order_id: id }];
  const isByRider = send_type === RIDER;
  return isByRider ? riderMap(parcel) : tracePage(parcel);
}

/**
 * Whether an order can be cancelled or returned as a whole. With several deliveries this is only possible before the
 * first one is sent, and again once all are sent.
 */
const isWhole = (order: MallOrder) => deliveriesOf(order)?.isWhole ?? true;

/** Whether the whole order can be cancelled for a refund: nothing was sent yet, and its sale allows it. */
export function canCancelForRefund(order: MallOrder) {
  // In some sales orders can never be cancelled (`isFinal`), in others only up to a certain time (`isSettled`).
  const { isFinal, isSettled } = saleEntry(order.sign)?.orders ?? {};
  const isCancelled = order.cancel_status === 1;
  return (
    Boolean(order.is_pay || order.pay_type === ON_DELIVERY) &&
    !order.is_send &&
    order.status === 1 &&
    // Not even a part of the order was sent.
    !order.detailExpressRelation.length &&
    !isCancelled &&
    isWhole(order) &&
    !isFinal &&
    !isSettled?.(order)
  );
}

/** The ids of the lines in a parcel. */
export const lineIdsIn = ({ expressRelation }: Pick<Parcel, 'expressRelation'>) =>
  expressRelation.flatMap(({ orderDetail, order_detail_id = orderDetail?.id }) => order_detail_id || []);

/** If some lines were sent, those that weren't; empty as long as nothing was sent. Codes (`ecard`) need no sending. */
export function unsentLines({ detail, detailExpress }: MallOrder) {
  const sent = new Set(detailExpress.flatMap(lineIdsIn));
  return sent.size ? detail.filter(({ id, goods_type }) => !sent.has(id) && goods_type !== 'ecard') : [];
}

/** The buyer's option for a line of a sent order: to apply for a refund, or to open the existing application. */
export function afterSalesFor(order: MallOrder, line: OrderLine | undefined) {
  if (!order.is_send || !line) return;
  if (line.is_show_apply_refund && order.goods_type !== 'ecard' && isWhole(order)) return 'apply';
  return line.refund && 'details';
}

/** The note for a buyer who wants to cancel an order that is sent: its goods can be returned one by one. */
export const sentNote = (order: MallOrder) =>
  order.detail.some((line) => afterSalesFor(order, line) === 'apply')
    ? '商品已发货，请在订单里申请售后'
    : undefined;

/** The fields of a line that may contain its name, price and options. */
export type PartialLine = Partial<
  Pick<OrderLine, 'goods_info' | 'goods' | 'attr_list' | 'num' | 'total_price' | 'select_date'>
>;

/** The texts of a line for `<app-order-goods-info>`; `day` is the day that the whole order is booked for. */
export function lineTexts({ goods_info, goods, ...line }: PartialLine, day?: string) {
  // Servers put the same texts into different fields: the data at the time of the order come first.
  const { goods_attr, custom_currency = [], ...info }: Partial<OrderedGoods> = goods_info ?? {};
  const { name, cover_pic } = goods?.goodsWarehouse ?? {};
  const num = info.num ?? line.num;
  const pricePerPiece = info.price || (num === 1 ? line.total_price : undefined);
  const moneyPart = Number(pricePerPiece) ? [`${pricePerPiece}元`] : [];
  return {
    name: info.name || goods_attr?.name || name || '',
    picture: goods_attr?.pic_url || info.pic_url || goods_attr?.cover_pic || cover_pic || '',
    options: optionNames({ attr_list: info.attr_list ?? line.attr_list }),
    pieces: num ? `×${num}` : '',
    price: custom_currency.length
      ? [...custom_currency, ...moneyPart].join('+')
      : pricePerPiece && `¥${amountAsSent(pricePerPiece)}`,
    // Some servers only tell the price of all pieces together.
    sum: pricePerPiece || !line.total_price ? undefined : `¥${amountAsSent(line.total_price)}`,
    day: bookedText(goods_attr?.select_date) || bookedText(line.select_date) || day,
  };
}

/** The goods of an order in short: "彩虹风筝等3件" */
export const orderedText = ({ detail }: { detail: OrderLine[] }) =>
  goodsInShort(detail.map((line) => ({ name: lineTexts(line).name, num: line.goods_info?.num ?? line.num })));

/** The tabs of the list of orders. The call `order.list` gets the position of a tab as its `status`. */
export const orderTabs = ['全部', '待付款', '待发货', '待收货', '已完成', '售后'];
/** The position of the tab with the applications for refunds. */
export const AFTER_SALES = orderTabs.indexOf('售后');

export interface OrderSearch {
  /** An order number, goods or a receiver. */
  keyword?: string;
  /** Days such as "2026-12-24". */
  start?: string;
  end?: string;
}

/** A search as a text: "2026-12-01至2026-12-24,草莓" */
export const searchText = ({ keyword, start, end }: OrderSearch) =>
  [[start, end].filter(Boolean).join('至'), keyword].filter(Boolean).join(',');

interface OrdersAsked extends OrderSearch {
  /** The position of a tab in `orderTabs`. */
  status: number;
  page: number;
  size?: number;
}
/** The user's orders, newest first. */
export const orderList = mall<OrdersAsked, MallPage<MallOrder>>('order.list', {
  method: 'GET',
});
/** The user's applications for refunds, from the tab `AFTER_SALES`. */
export const refundList = mall<OrdersAsked, MallPage<RefundRecord> & { pagination: { totalCount: number } }>(
  'order.list',
  // `like` tells the answer's type apart from that of `orderList`, which has the same path.
  { method: 'GET', like: 'order.refunds' },
);

/** Loads one order; some sales have their own call for it. With `action_type` 1 a clerk loads it, to hand it over. */
export const detailOf = (sale?: string) =>
  mall<{ id: number | string; action_type?: 1 }, { detail: OrderInFull }>(
    saleEntry(sale)?.calls?.detail ?? 'order.detail',
    {
      method: 'GET',
      like: 'order.detail',
      gone: { detail: '订单不存在' },
    },
  );
export const orderDetail = detailOf();

/**
 * Creates a payment for one unpaid order, and answers the payment's `id`. `result_page_url` is the page that shows the
 * payment's result, if the sale has its own.
 */
export const payOneOrder = mall<{ id: number }, { id: number; result_page_url?: string }>(
  'order.list_pay_data',
  // The call only prepares the payment.
  { changes: false },
);

export const cancelOrder = mall<{ id: number }>('order.cancel', { method: 'GET', changes: true });
export const confirmOrder = mall<{ id: number }>('order.confirm', { method: 'GET', changes: true });

/** The picture of the code that a store's clerk scans to hand over the order. */
export const pickupCode = mall<{ id: number }, { file_path: string }>('order.clerk_qr_code', {
  method: 'GET',
});

/** Instructions for the codes of an order, as rich text. */
export const ecardGuide = mall<{ order_id: number }, { content: string }>('ecard.index', { method: 'GET' });
