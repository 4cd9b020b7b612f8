import { own, type Found, type PageAsked } from '../base/call';
import type { GoodsCoupon } from './coupon';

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

/** What the confirmation is asked for; the address and the coupon are proposals. */
export interface Purchase {
  groups: ShopGroup[];
  /** "2": for points. */
  payWay: '1' | '2';
  /** It comes from the cart, and leaves it once it is ordered. */
  cart: boolean;
  addressId?: number;
  couponId?: number;
}

const cents = (yuan: number) => Math.round(yuan * 100);

/** What the goods cost together, in cents: sums of yuan would be off by some. */
export const goodsCents = (lines: Pick<OrderLine, 'selectPrice' | 'buyNum'>[]) =>
  lines.reduce((sum, { selectPrice, buyNum }) => sum + cents(selectPrice) * buyNum, 0);

/** What there is to pay once the coupon is taken off. */
export const toPayCents = (goods: number, coupon?: Pick<GoodsCoupon, 'usedAmount'>) =>
  goods - (coupon ? cents(coupon.usedAmount) : 0);

/** Spreads what comes off over lines by what each costs, to the cent: a refund needs each line's share. */
export function shares(off: number, costs: number[]) {
  const all = costs.reduce((sum, cost) => sum + cost, 0);
  let [spread, passed] = [0, 0];
  return costs.map((cost) => {
    passed += cost;
    const share = (all ? Math.round((off * passed) / all) : 0) - spread;
    spread += share;
    return share;
  });
}

/** One order to be made. */
export interface OrderEntry {
  addressId: number;
  /** Comes off once for all entries that are made together. */
  couponId: number | '';
  shopUser: number;
  shopId: number;
  /** Pieces by the id of their SKU. */
  skuIdMap: Record<string, number>;
  remark: string;
  /** Its lines leave the cart. */
  cart: boolean;
}

/** Where an order stands. */
export const orderStates = { unpaid: 0, paid: 1, closed: -2 } as const;

export interface PointOrder {
  id: number;
  orderState: number;
  /** 1: money, 2: points. */
  payWay: 1 | 2;
  shopId: number;
  shopName: string;
  payAble: number;
  freight: number;
  coupon: number;
  remark: string;
  createTime: string;
  /** Milliseconds until it is closed unless it is paid. */
  closeNums: number;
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
  goodsPrice: number;
  goodsActivityPrice: number;
  goodsNum: number;
  logisticsCode: string | null;
  logisticsId: string | null;
  state: number | null;
  saleId: number | null;
}

/** All of them or none. */
export const makeOrders = own<OrderEntry[], Pick<PointOrder, 'id' | 'payAble'>[]>('/pointOrder/addOrders', {
  once: true,
});

/** Pays an order with points. */
export const payWithPoints = own<{ id: number }>('/pointOrder/payOrder');

/** What a payment provider's app is handed, for all these orders together. */
export const orderForWeixin = own<{ orderIds: number[] }, object>('/pay/mallPay', {
  sends: 'form',
  bare: true,
});
export const orderForAlipay = own<{ orderIds: number[] }, string>('/pay/zfbMallPay', { sends: 'form' });

export const orders = own<
  { id?: number; payWay?: 1 | 2; shopId?: -1; orderState?: number | null; userHide?: 1 } & Partial<PageAsked>,
  Found<PointOrder>
>('/pointOrder/getOrderh');

export const closeOrder = own<{ id: number }>('/pointOrder/closeOrder');
