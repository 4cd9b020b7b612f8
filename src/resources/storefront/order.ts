import { centsOf } from '../base/format';
import { appName } from '../base/operator';
import type { Tone } from '../base/status';
import { own, type Found, type PageAsked } from '../base/call';
import type { GoodsCoupon } from './coupon';

/** The shop next door, whose orders stand apart. */
export const NEXT_DOOR = -1;

/** Who has sold something, as its buyer reads it. */
export const sellerOf = ({ shopId, shopName }: { shopId: number | string; shopName: string }) =>
  Number(shopId) === NEXT_DOOR ? shopName : `${appName}商城自营`;

/** Something to buy, on its way to the confirmation. */
export interface OrderLine {
  goodsId: number;
  skuId: number;
  title: string;
  /** The chosen specs. */
  specify: string;
  selectImg: string;
  /** What a piece costs, in yuan or in points. */
  selectPrice: number;
  buyNum: number;
}

/** What is bought of one shop. */
export interface ShopGroup {
  shopUser: number;
  shopId: number;
  goods: OrderLine[];
}

/** What the confirmation is asked for; the address is a proposal. */
export interface Purchase {
  groups: ShopGroup[];
  /** "2": for points. */
  payWay: '1' | '2';
  /** It comes from the cart, and leaves it once it is ordered. */
  cart: boolean;
  addressId?: number;
}

/** What the goods cost together, in cents: sums of yuan would be off by some. */
export const goodsCents = (lines: Pick<OrderLine, 'selectPrice' | 'buyNum'>[]) =>
  lines.reduce((sum, { selectPrice, buyNum }) => sum + centsOf(selectPrice) * buyNum, 0);

/** What there is to pay once the coupon is taken off. */
export const toPayCents = (goods: number, coupon?: Pick<GoodsCoupon, 'usedAmount'>) =>
  goods - (coupon ? centsOf(coupon.usedAmount) : 0);

/** One order to be made. */
export interface OrderEntry {
  addressId: number;
  /** The address as it was shown: it may have been changed on another phone. */
  receiver?: string;
  /** Comes off once for all entries that are made together. */
  couponId: number | '';
  shopUser: number;
  shopId: number;
  /** What the goods of all entries cost as the page shows it, in yuan or points: at another price nothing is ordered. */
  total?: number;
  /** Pieces by the id of their SKU. */
  skuIdMap: Record<string, number>;
  remark: string;
  /** Its lines leave the cart. */
  cart: boolean;
}

/** Where an order stands. "refunding": each of its lines is asked back, or was, and one still is. */
export const orderStates = {
  unpaid: 0,
  paid: 1,
  shipped: 2,
  received: 3,
  done: 4,
  refunding: -1,
  closed: -2,
  refunded: -3,
} as const;

/** What its buyer can do with an order; what moves it on comes first. */
export type OrderStep = '去支付' | '取消订单' | '确认收货' | '评价' | '删除订单';

interface OrderLook {
  /** Its word in the list, and over the order itself. */
  text: string;
  banner: string;
  tone: Tone;
  steps: OrderStep[];
}

const looks: Record<number, OrderLook> = {
  0: { text: '未支付', banner: '待付款', tone: 'waiting', steps: ['去支付', '取消订单'] },
  1: { text: '待发货', banner: '待发货', tone: 'waiting', steps: [] },
  2: { text: '待收货', banner: '待收货', tone: 'moving', steps: ['确认收货'] },
  3: { text: '已完成', banner: '待评价', tone: 'done', steps: ['评价'] },
  4: { text: '已完成', banner: '已完成', tone: 'done', steps: ['删除订单'] },
  [-1]: { text: '申请退款', banner: '申请退款', tone: 'waiting', steps: [] },
  [-2]: { text: '已关闭', banner: '已关闭', tone: 'ended', steps: ['删除订单'] },
  [-3]: { text: '退款成功', banner: '退款成功', tone: 'done', steps: ['删除订单'] },
};
export const orderLook = ({ orderState }: Pick<PointOrder, 'orderState'>) => looks[orderState]!;

/** It is paid, and neither closed nor all of it refunded: each line's money can be asked back. */
export const isPaid = ({ orderState }: Pick<PointOrder, 'orderState'>) => orderState >= orderStates.paid;
/** Money has come for it, whatever has become of it since. */
export const wasPaid = ({ orderState }: Pick<PointOrder, 'orderState'>) =>
  orderState !== orderStates.unpaid && orderState !== orderStates.closed;
/** Nothing has left the shop: there is nothing to send back. */
export const isUnsent = ({ orderState }: Pick<PointOrder, 'orderState'>) => orderState === orderStates.paid;

export interface PointOrder {
  id: number;
  orderState: number;
  /** 1: money, 2: points. */
  payWay: 1 | 2;
  shopId: number;
  shopName: string;
  payAble: number | string;
  freight?: number | string | null;
  coupon?: number | string | null;
  remark?: string | null;
  createTime: string;
  /** Milliseconds until it is closed unless it is paid. */
  closeNums?: number | null;
  consignee: string;
  phone: string;
  address: string;
  orderGoodsEntities: PointOrderLine[];
}

export interface PointOrderLine {
  id: number;
  goodsId: number;
  orderId: number;
  goodsName: string;
  /** JSON texts, as in the cart. */
  goodsImg: string;
  goodsProperties: string;
  goodsPrice: number | string;
  goodsActivityPrice: number | string;
  goodsNum: number;
  /** What all its pieces have cost, once the coupon was off. */
  paid?: number;
  /** The courier and the number of the waybill, once it is on its way. */
  logisticsCode?: string | null;
  logisticsId?: string | null;
  /** Both are there as long as the line has an application for its refund. */
  state?: number | null;
  saleId?: number | null;
  /** It has its comment. */
  commented?: boolean;
}

/** How much of a line can come back. */
export const paidFor = ({ paid, goodsActivityPrice, goodsNum }: PointOrderLine) =>
  paid ?? (centsOf(goodsActivityPrice) * goodsNum) / 100;

/** An order that has just been made; some servers tell no more than its number. */
export type MadeOrder = Pick<PointOrder, 'id'> & Partial<Pick<PointOrder, 'payAble'>>;

/** All of them or none. */
export const makeOrders = own<OrderEntry[], MadeOrder[]>('/pointOrder/addOrders', { once: true });

/** Pays an order with points. */
export const payWithPoints = own<{ id: number }>('/pointOrder/payOrder');

/** What a payment provider's app is handed, for all these orders together: their ids stand between commas. */
export const orderForWeixin = own<{ orderIds: string }, object>('/pay/mallPay', {
  sends: 'form',
  bare: true,
});
export const orderForAlipay = own<{ orderIds: string }, string>('/pay/zfbMallPay', { sends: 'form' });

/**
 * One order by its id, or the caller's that weren't deleted, newest first: by how they are paid, or those of the shop
 * next door. 3 finds those with their comments as well.
 */
export const orders = own<
  {
    id?: number | string;
    payWay?: 1 | 2;
    shopId?: -1;
    orderState?: number | null;
    userHide?: 1;
  } & Partial<PageAsked>,
  Found<PointOrder>
>('/pointOrder/getOrderh');

export const closeOrder = own<{ id: number }>('/pointOrder/closeOrder');
export const receiveOrder = own<{ id: number; orderState: '1' }>('/pointOrder/receiving');
/** Takes it off the buyer's lists; the record stays. */
export const hideOrder = own<{ id: number; userHide: 2 }>('/pointOrder/updateHide');

/** One step of a parcel's way. */
export interface ParcelStep {
  /** "揽收", "在途", "派件" or "签收". */
  status: string;
  /** "2026-12-23 08:12:00" */
  ftime: string;
  context: string;
}

/** Where a parcel is, the newest first, by the courier's code and the number of the waybill. */
export const parcelSteps = own<{ com: string; num: string }, { message: string; data: ParcelStep[] }>(
  '/expressage/data',
);
