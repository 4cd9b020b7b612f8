import { centsOf } from '../base/format';
import { appName } from '../base/operator';
import type { Tone } from '../base/status';
import { own, type Found, type PageAsked } from '../base/call';
import type { GoodsCoupon } from './coupon';

/**
 * The storefront has two shops: the estate's own, and "the shop next door", whose orders are listed apart. This is the
 * `shopId` of the second one.
 */
export const NEXT_DOOR = -1;

/** The seller's name, as the buyer sees it. */
export const sellerOf = ({ shopId, shopName }: { shopId: number | string; shopName: string }) =>
  Number(shopId) === NEXT_DOOR ? shopName : `${appName}商城自营`;

/** Some pieces of a SKU that the user is about to order. */
export interface OrderLine {
  goodsId: number;
  skuId: number;
  title: string;
  /** The chosen specs. */
  specify: string;
  selectImg: string;
  /** The price per piece, in yuan or points. */
  selectPrice: number;
  buyNum: number;
}

/** The goods that are bought from one shop. */
export interface ShopGroup {
  /** The id of the shop's owner. */
  shopUser: number;
  shopId: number;
  goods: OrderLine[];
}

/** The data that open the page where an order is confirmed; the address is only a suggestion. */
export interface Purchase {
  groups: ShopGroup[];
  /** "1": paid with money, "2": with points. */
  payWay: '1' | '2';
  /** The goods come from the cart, and are removed from it once they are ordered. */
  cart: boolean;
  addressId?: number;
}

/** The total price of the goods in cents, as sums of yuan would have rounding errors. */
export const goodsCents = (lines: Pick<OrderLine, 'selectPrice' | 'buyNum'>[]) =>
  lines.reduce((sum, { selectPrice, buyNum }) => sum + centsOf(selectPrice) * buyNum, 0);

/** The amount to pay, in cents: the price of the goods minus the coupon. */
export const toPayCents = (priceCents: number, coupon?: Pick<GoodsCoupon, 'usedAmount'>) =>
  priceCents - (coupon ? centsOf(coupon.usedAmount) : 0);

/** A new order, as it is sent. */
export interface OrderEntry {
  addressId: number;
  /** The address as it was shown. If it was changed on another phone meanwhile, the server refuses the order. */
  receiver?: string;
  /** The coupon, which is the same for all orders that are sent together; empty for none. */
  couponId: number | '';
  /** The id of the shop's owner. */
  shopUser: number;
  shopId: number;
  /**
   * The price of the goods in all orders that are sent together, before the coupon's discount: in yuan or points, as
   * the page shows it. If prices have changed since, the server refuses the orders.
   */
  total?: number;
  /** The number of pieces by the SKU's id. */
  skuIdMap: Record<string, number>;
  remark: string;
  /** Removes the goods from the cart. */
  cart: boolean;
}

/**
 * The states of an order. "received": the buyer can still review some goods, "done": all are reviewed. "refunding": all
 * lines are refunded or in a refund, and at least one refund is pending.
 */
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

/** The buttons that a buyer has for an order; the next step comes first. */
export type OrderStep = '去支付' | '取消订单' | '确认收货' | '评价' | '删除订单';

/** How an order's state is shown. */
interface OrderLook {
  /** The state's name in lists, and in the banner of the order's page. */
  text: string;
  banner: string;
  tone: Tone;
  steps: OrderStep[];
}

const looks: Record<number, OrderLook> = {
  [orderStates.unpaid]: { text: '未支付', banner: '待付款', tone: 'waiting', steps: ['去支付', '取消订单'] },
  [orderStates.paid]: { text: '待发货', banner: '待发货', tone: 'waiting', steps: [] },
  [orderStates.shipped]: { text: '待收货', banner: '待收货', tone: 'moving', steps: ['确认收货'] },
  [orderStates.received]: { text: '已完成', banner: '待评价', tone: 'done', steps: ['评价'] },
  [orderStates.done]: { text: '已完成', banner: '已完成', tone: 'done', steps: ['删除订单'] },
  [orderStates.refunding]: { text: '申请退款', banner: '申请退款', tone: 'waiting', steps: [] },
  [orderStates.closed]: { text: '已关闭', banner: '已关闭', tone: 'ended', steps: ['删除订单'] },
  [orderStates.refunded]: { text: '退款成功', banner: '退款成功', tone: 'done', steps: ['删除订单'] },
};
export const orderLook = ({ orderState }: Pick<StorefrontOrder, 'orderState'>) => looks[orderState]!;

/**
 * Whether refunds can be requested: the order is paid, and neither closed nor refunded. It is false, too, while refunds
 * of all lines are pending.
 */
export const isRefundable = ({ orderState }: Pick<StorefrontOrder, 'orderState'>) =>
  orderState >= orderStates.paid;
/** Whether the order has ever been paid, even if it was refunded since. */
export const wasPaid = ({ orderState }: Pick<StorefrontOrder, 'orderState'>) =>
  orderState !== orderStates.unpaid && orderState !== orderStates.closed;
/** Whether the shop hasn't sent the goods yet: then a refund needs no return. */
export const isUnsent = ({ orderState }: Pick<StorefrontOrder, 'orderState'>) =>
  orderState === orderStates.paid;

/** An order of the storefront, paid with money or with points. */
export interface StorefrontOrder {
  id: number;
  /** One of `orderStates`. */
  orderState: number;
  /** 1: money, 2: points. */
  payWay: 1 | 2;
  shopId: number;
  shopName: string;
  /** The amount to pay, in yuan or points. */
  payAble: number | string;
  freight?: number | string | null;
  /** The coupon's discount. */
  coupon?: number | string | null;
  remark?: string | null;
  createTime: string;
  /** Milliseconds until the order is closed for want of payment. */
  closeNums?: number | null;
  consignee: string;
  phone: string;
  address: string;
  orderGoodsEntities: StorefrontOrderLine[];
}

export interface StorefrontOrderLine {
  id: number;
  goodsId: number;
  orderId: number;
  goodsName: string;
  /** The picture and the chosen specs as JSON texts, which `pictureOf` and `specifyText` (`cart.ts`) read. */
  goodsImg: string;
  goodsProperties: string;
  /** Both are the price at which one piece was ordered, in yuan or points. */
  goodsPrice: number | string;
  goodsActivityPrice: number | string;
  goodsNum: number;
  /** The amount paid for all pieces of the line, after the coupon, in yuan or points. */
  paid?: number;
  /** The courier's code and the waybill number, once the goods are sent. */
  logisticsCode?: string | null;
  logisticsId?: string | null;
  /**
   * The state and the id of the line's application for a refund (`AfterSales`); null without an application, or if it
   * was refused or withdrawn.
   */
  state?: number | null;
  saleId?: number | null;
  /** The buyer has reviewed the goods. */
  commented?: boolean;
}

/** The amount of a line that can be refunded, in yuan or points. */
export const paidFor = ({ paid, goodsActivityPrice, goodsNum }: StorefrontOrderLine) =>
  paid ?? (centsOf(goodsActivityPrice) * goodsNum) / 100;

/** A new order, as the server answers it; some servers only tell its id. */
export type MadeOrder = Pick<StorefrontOrder, 'id'> & Partial<Pick<StorefrontOrder, 'payAble'>>;

/** Creates either all of these orders, or none. */
export const makeOrders = own<OrderEntry[], MadeOrder[]>('/pointOrder/addOrders', { once: true });

/** Pays an order with points. */
export const payWithPoints = own<{ id: number }>('/pointOrder/payOrder');

/**
 * These two calls start one payment for several orders, whose ids are joined by commas. The answer is for the payment
 * provider's app.
 */
export const orderForWeixin = own<{ orderIds: string }, object>('/pay/mallPay', {
  sends: 'form',
  bare: true,
});
export const orderForAlipay = own<{ orderIds: string }, string>('/pay/zfbMallPay', { sends: 'form' });

/**
 * The order with this `id`, or the user's orders, newest first: those that are paid with money or points (`payWay`), or
 * those of the shop next door (`shopId`). With the `orderState` 3 reviewed orders (4) are included. `userHide` 1 finds
 * only orders that the user hasn't deleted; `hideOrder` sets it to 2.
 */
export const orders = own<
  {
    id?: number | string;
    payWay?: 1 | 2;
    shopId?: -1;
    orderState?: number | null;
    userHide?: 1;
  } & Partial<PageAsked>,
  Found<StorefrontOrder>
>('/pointOrder/getOrderh');

/** Cancels an unpaid order. */
export const closeOrder = own<{ id: number }>('/pointOrder/closeOrder');
/** Confirms the receipt of an order. `orderState` is always "1", which isn't the order's new state. */
export const receiveOrder = own<{ id: number; orderState: '1' }>('/pointOrder/receiving');
/** Deletes an order from the buyer's lists (`userHide` 2); the server keeps the record. */
export const hideOrder = own<{ id: number; userHide: 2 }>('/pointOrder/updateHide');

/** A tracking event of a parcel. */
export interface ParcelStep {
  /** "揽收", "在途", "派件" or "签收". */
  status: string;
  /** "2026-12-23 08:12:00" */
  ftime: string;
  context: string;
}

/** A parcel's tracking events, newest first; `com` is the courier's code, `num` the waybill number. */
export const parcelSteps = own<{ com: string; num: string }, { message: string; data: ParcelStep[] }>(
  '/expressage/data',
);
