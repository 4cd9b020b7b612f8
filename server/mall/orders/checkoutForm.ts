import * as v from 'valibot';
import { addressOf } from '../people/address';
import { couponsOf, offBy, type HeldCoupon } from '../people/coupon';
import type { GoodsRow } from '../goods/goods';
import {
  bySale,
  costsOf,
  lineForm,
  linesFor,
  refuseLines,
  shopForm,
  type Cost,
  type Line,
  type ShopForm,
} from './checkoutLines';
import { commonWays, deliveryBySale, freightOf, storesFor } from './freight';
import { sumOf } from '../orderRecords';
import { reductionOn } from '../plugins';
import { saleOf, saleOfCoupons, type Sold } from '../sale';
import { shopOf, type Shop } from '../goods/shops';
import type { AccountRow } from '../../base/accountRecords';
import { emptyOf, Refusal } from '../../base/answer';
import { mallPoints } from '../../base/payments';
import { id, list, maybe, text } from '../../base/shapes';
import { inRange } from '../people/riderRange';
import { calculatePrice, type Priced, type Reduction } from '@/resources/mall/orders/pricing';
import type { StoreRecord } from '@/resources/mall/goods/store';
import { MOST_LINES, type SendType } from '@/resources/mall/orders/checkout';

export const orderForm = v.object({
  address_id: id(),
  list: list(shopForm),
  key: maybe(text(100)),
  total_price: maybe(text(20)),
  total_integral: maybe(text(20)),
  name: v.optional(text(30)),
  mobile: v.optional(text(20)),
  receiver: maybe(text(500)),
  days: maybe(text(500)),
});
export type OrderedForm = v.InferOutput<typeof orderForm>;

/** An order that the server places by itself, such as a demo order; it only names what matters. */
interface OwnOrder {
  list: { goods_list: object[]; [more: string]: unknown }[];
  name?: string | null;
  mobile?: string | null;
  total_price?: string;
}
/** The form of such an order; missing fields are empty. */
export function orderFormOf({ list, ...form }: OwnOrder) {
  const entries = list.map((entry) => ({
    ...emptyOf(shopForm),
    ...entry,
    goods_list: entry.goods_list.map((line) => ({ ...emptyOf(lineForm), ...line })),
  }));
  return v.parse(orderForm, { ...emptyOf(orderForm), ...form, list: entries });
}

/** One shop's part of an order, with prices from the records. */
export interface Part {
  shop: Shop;
  form: ShopForm;
  sold: Sold;
  lines: (Line & Cost)[];
  priced: Priced;
  /** Payments made before the order, such as a deposit, and the cents still `due`. */
  prepaid: { payment: number; cents: number }[];
  due: number;
  /** The checkout page shows the forms of the shop and of the goods. */
  asks: boolean;
  /** The receiver, if the sale has asked for one before the checkout. */
  to?: { name: string; mobile: string };
  coupon?: HeldCoupon;
  /** The points that the user can pay with here, whether or not they choose to. */
  points: number;
  /** The possible ways of delivery, and the chosen one; empty if there is nothing to deliver. */
  ways: SendType[];
  way: SendType | '';
  /** Why this user pays no freight: "会员卡免运费"; undefined if nobody would pay any. */
  free?: string;
  store?: StoreRecord;
  /** All stores where the goods can be picked up. */
  stores: StoreRecord[];
}

/**
 * The promotion for these lines: that of their sale, or else the mall's. Goods of a sale with its own promotion are
 * ordered alone.
 */
function reductionFor(sold: Sold): Reduction | undefined {
  const sales = sold.lines.map(({ sign }) => saleOf(sign));
  const steps = sales[0]!.reduction?.(sold);
  if (steps) return { steps, holds: () => true };
  const mall = reductionOn(sold.lines.map(({ goods }) => goods));
  return mall && { ...mall, holds: (line) => sales[line]!.counts.reduction && mall.holds(line) };
}

const prepaidFor = (sold: Sold) => bySale(sold).flatMap(({ sale, sold: own }) => sale.prepaid?.(own) ?? []);

/** Prices some lines of one shop after promotion, coupon and points, as far as their sales allow these. */
export function priceWith(
  sold: Sold,
  costs: Cost[],
  coupon?: HeldCoupon,
  more: { points?: number; freight?: number } = {},
) {
  const { lines } = sold;
  const goods = lines.map((line) => line.goods);
  const counts = lines.map(({ sign }) => saleOf(sign).counts);
  const off = coupon && offBy(coupon, goods);
  const salesAllowCoupon = lines.map(({ sign }, line) => {
    const { coupon: rule } = counts[line]!;
    return coupon?.sale === saleOfCoupons(sign) && (typeof rule === 'function' ? rule(coupon) : rule);
  });
  return calculatePrice({
    costs: costs.map(({ cents }) => cents),
    reduction: reductionFor(sold),
    coupon: off && { ...off, holds: (line) => Boolean(salesAllowCoupon[line]) && off.holds(line) },
    takesPoints: (line) => counts[line]!.points,
    prepaid: sumOf(prepaidFor(sold), ({ cents }) => cents),
    ...more,
  });
}

/**
 * Prices an order from the records, whatever prices the caller names. Refuses goods that can't be bought, and changes
 * nothing.
 */
export function priceOrder(user: AccountRow, form: OrderedForm, sale: string) {
  if (!form.list.length) throw new Refusal('您还没有选择商品哦~');
  const shops = new Set(form.list.map(({ mch_id }) => mch_id));
  if (shops.size < form.list.length) throw new Refusal('填写的内容有误');
  if (sumOf(form.list, ({ goods_list }) => goods_list.length) > MOST_LINES)
    throw new Refusal(`一次最多购买${MOST_LINES}种商品，请分开下单`);
  const sold = form.list.map((entry): Sold => ({ user, entry, lines: linesFor(user, entry, sale) }));
  const all = sold.flatMap(({ lines }) => lines);
  const carts = all.flatMap(({ cart }) => cart || []);
  if (new Set(carts).size < carts.length) throw new Refusal('购物车有变动，请查看购物车或订单');
  for (const ofShop of sold) refuseLines(ofShop, all);

  const costs = sold.map(costsOf);
  let points = mallPoints.balance(user.id) - sumOf(costs.flat(), ({ integral }) => integral);
  if (points < 0) throw new Refusal('商城积分不足');
  const coupons = couponsOf(user.id);

  const ways = sold.map(commonWays);
  const wayOf = (at: number) => {
    const { send_type } = form.list[at]!;
    return send_type && ways[at]!.includes(send_type) ? send_type : (ways[at]![0] ?? '');
  };
  const byRider = sold.find((_, at) => wayOf(at) === 'city')?.lines[0]!.goods;
  // Riders need an address with a position. The user chooses one for all shops; it comes with the first shop's entry.
  const address = addressOf(user.id, (byRider && form.list[0]!.address_id) || form.address_id);

  const parts = sold.map((ofShop, at): Part => {
    const [entry, way, cost] = [form.list[at]!, wayOf(at), costs[at]!];
    const shop = shopOf(entry.mch_id);
    // A coupon can be used for one shop only.
    const couponIndex = coupons.findIndex(({ id }) => id === entry.user_coupon_id);
    const [coupon] = couponIndex < 0 ? [] : coupons.splice(couponIndex, 1);
    const { freight, free } = freightOf(ofShop, shop, way, cost);
    const withPoints = priceWith(ofShop, cost, coupon, { points, freight });
    if (entry.user_coupon_id && !withPoints.coupon) throw new Refusal('优惠券不可用，请重新选择');
    if (entry.use_integral) points -= withPoints.points;
    const stores = way === 'offline' ? storesFor(ofShop) : [];
    const prepaid = prepaidFor(ofShop);
    const priced = entry.use_integral ? withPoints : priceWith(ofShop, cost, coupon, { freight });
    return {
      shop,
      form: entry,
      sold: ofShop,
      coupon,
      ways: ways[at]!,
      way,
      free,
      points: withPoints.points,
      lines: ofShop.lines.map((line, index) => ({ ...line, ...cost[index]! })),
      priced,
      prepaid,
      due: priced.total - sumOf(prepaid, ({ cents }) => cents),
      asks: deliveryBySale(ofShop).every(({ asks }) => asks !== false),
      to: deliveryBySale(ofShop).find(({ to }) => to)?.to,
      stores,
      store: stores.find((store) => store.id === entry.store_id) ?? stores[0],
    };
  });
  return {
    parts,
    address,
    city: riderFault(byRider, address),
    total: sumOf(parts, ({ due }) => due),
  };
}

/** The error codes if no rider can deliver to the address. */
const WITHOUT_POSITION = 2;
export const OUT_OF_RANGE = 3;

/** Why no rider can deliver to the address; the user can choose another. 0: a rider can, or isn't needed. */
function riderFault(goods: GoodsRow | undefined, address: ReturnType<typeof addressOf>) {
  if (!goods) return { errorCode: 0, error: '' };
  // Type 1: the address was chosen on the map.
  if (address?.type !== 1) return { errorCode: WITHOUT_POSITION, error: '请在地图上点出您的小区' };
  if (inRange(address)) return { errorCode: 0, error: '' };
  const isBooked = goods.type === 'form-goods';
  return {
    errorCode: OUT_OF_RANGE,
    error: isBooked ? '不在服务范围内' : '收货地址不在配送范围内，请重新选择',
  };
}
