import * as v from 'valibot';
import { addressOf } from '../people/address';
import { unusedCouponsOf, couponDiscount, type HeldCoupon } from '../people/coupon';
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
import { MAX_ORDER_LINES, type SendType } from '@/resources/mall/orders/checkout';

/** The schema for the order that the checkout page sends, with a part for each shop (`list`). */
export const orderForm = v.object({
  address_id: id(),
  list: list(shopForm),
  /** The idempotency key. */
  key: maybe(text(100)),
  /** The price and the points that the page has shown: the order is refused if they have changed since. */
  total_price: maybe(text(20)),
  total_integral: maybe(text(20)),
  /** The person who picks the order up; if missing, it is the one of the address. */
  name: v.optional(text(30)),
  mobile: v.optional(text(20)),
  /** The address and the first day of delivery that the page has shown: the order is refused if they have changed. */
  receiver: maybe(text(500)),
  days: maybe(text(500)),
});
export type OrderedForm = v.InferOutput<typeof orderForm>;

/** An order that the server itself places, such as a demo order. It only has the fields that it needs. */
interface ServerOrder {
  list: { goods_list: object[]; [more: string]: unknown }[];
  name?: string | null;
  mobile?: string | null;
  total_price?: string;
}
/** Completes the form of an order that the server itself places: missing fields become empty. */
export function orderFormOf({ list, ...form }: ServerOrder) {
  const entries = list.map((entry) => ({
    ...emptyOf(shopForm),
    ...entry,
    goods_list: entry.goods_list.map((line) => ({ ...emptyOf(lineForm), ...line })),
  }));
  return v.parse(orderForm, { ...emptyOf(orderForm), ...form, list: entries });
}

/** One shop's part of an order that isn't placed yet, with prices from the records. */
export interface ShopPart {
  shop: Shop;
  /** This part as the checkout page has sent it. */
  form: ShopForm;
  /** The lines, their buyer, and the fields that the page has sent with them. */
  sold: Sold;
  /** The lines of `sold` with their prices. */
  lines: (Line & Cost)[];
  priced: Priced;
  /** Payments made before the order, such as a deposit, and the cents still `due`. */
  prepaid: { payment: number; cents: number }[];
  due: number;
  /** Whether the checkout page shows the forms of the shop and of the goods. */
  showsForms: boolean;
  /** The receiver, if the sale has asked for one before the checkout. */
  knownReceiver?: { name: string; mobile: string };
  coupon?: HeldCoupon;
  /** The points that the user can pay with here, whether or not they choose to. */
  points: number;
  /** The possible ways of delivery, and the chosen one; empty if there is nothing to deliver. */
  ways: SendType[];
  way: SendType | '';
  /** If this user pays no freight while others would, the reason: "会员卡免运费". */
  freeReason?: string;
  /** The chosen store, if the order is picked up. */
  store?: StoreRecord;
  /** All stores where the goods can be picked up. */
  stores: StoreRecord[];
}

/**
 * The promotion for large orders (满减) that applies to these lines: that of their sale, or else the mall's. Goods of a
 * sale with its own promotion are never ordered together with others, so the first line's sale decides. `appliesTo` tells
 * whether the promotion applies to the line at an index.
 */
function reductionFor(sold: Sold): Reduction | undefined {
  const sales = sold.lines.map(({ sign }) => saleOf(sign));
  const steps = sales[0]!.reduction?.(sold);
  if (steps) return { steps, appliesTo: () => true };
  const ofMall = reductionOn(sold.lines.map(({ goods }) => goods));
  return (
    ofMall && {
      ...ofMall,
      appliesTo: (line) => sales[line]!.allowedDiscounts.reduction && ofMall.appliesTo(line),
    }
  );
}

/** The payments made before the order, such as a deposit. */
const prepaidFor = (sold: Sold) =>
  bySale(sold).flatMap(({ sale, sold: soldInSale }) => sale.prepaid?.(soldInSale) ?? []);

/**
 * The price of one shop's lines after promotion, coupon and points, as far as their sales allow these discounts.
 * `costs` are the prices before these discounts. `points` is the number of points that the user can spend, `freight` is
 * in cents.
 */
export function priceWith(
  sold: Sold,
  costs: Cost[],
  coupon?: HeldCoupon,
  pointsAndFreight: { points?: number; freight?: number } = {},
) {
  const { lines } = sold;
  const goods = lines.map((line) => line.goods);
  /** The discounts that the sale of each line allows. */
  const allowed = lines.map(({ sign }) => saleOf(sign).allowedDiscounts);
  const discount = coupon && couponDiscount(coupon, goods);
  const salesAllowCoupon = lines.map(({ sign }, line) => {
    // Some sales take only coupons of their own, and these apply nowhere else.
    if (coupon?.sale !== saleOfCoupons(sign)) return false;
    const { coupon: rule } = allowed[line]!;
    return typeof rule === 'function' ? rule(coupon) : rule;
  });
  return calculatePrice({
    costs: costs.map(({ cents }) => cents),
    reduction: reductionFor(sold),
    coupon: discount && {
      ...discount,
      appliesTo: (line) => Boolean(salesAllowCoupon[line]) && discount.appliesTo(line),
    },
    takesPoints: (line) => allowed[line]!.points,
    prepaid: sumOf(prepaidFor(sold), ({ cents }) => cents),
    ...pointsAndFreight,
  });
}

/**
 * Prices an order from the records, whatever prices the caller names. Refuses goods that can't be bought, and changes
 * nothing. `sale` names the sale whose checkout has sent the form; it is empty for the ordinary checkout.
 *
 * 1. Reads the lines of each shop, and refuses those that can't be bought.
 * 2. Finds the way of delivery for each shop, and the address.
 * 3. Prices each shop's part with its freight, coupon and points. What one part uses isn't left for the next.
 */
export function priceOrder(user: AccountRow, form: OrderedForm, sale: string) {
  if (!form.list.length) throw new Refusal('您还没有选择商品哦~');
  // The form may have only one part for each shop.
  const shops = new Set(form.list.map(({ mch_id }) => mch_id));
  if (shops.size < form.list.length) throw new Refusal('填写的内容有误');
  if (sumOf(form.list, ({ goods_list }) => goods_list.length) > MAX_ORDER_LINES)
    throw new Refusal(`一次最多购买${MAX_ORDER_LINES}种商品，请分开下单`);
  /** The lines of each shop. This array and those below have the same order as `form.list`. */
  const sold = form.list.map((entry): Sold => ({ user, entry, lines: linesFor(user, entry, sale) }));
  const allLines = sold.flatMap(({ lines }) => lines);
  // No line of the cart may be ordered twice.
  const cartLineIds = allLines.flatMap(({ cart }) => cart || []);
  if (new Set(cartLineIds).size < cartLineIds.length) throw new Refusal('购物车有变动，请查看购物车或订单');
  for (const soldByShop of sold) refuseLines(soldByShop, allLines);

  const costs = sold.map(costsOf);
  /** The points that the user can still spend on discounts; each shop's part takes its share. */
  let points = mallPoints.balance(user.id) - sumOf(costs.flat(), ({ integral }) => integral);
  if (points < 0) throw new Refusal('商城积分不足');
  const coupons = unusedCouponsOf(user.id);

  const ways = sold.map(commonWays);
  /** The way of delivery that the user has chosen, or else the first possible one; empty if nothing is delivered. */
  const wayOf = (index: number) => {
    const { send_type } = form.list[index]!;
    return send_type && ways[index]!.includes(send_type) ? send_type : (ways[index]![0] ?? '');
  };
  /** The first goods that a rider has to bring, if there are any. */
  const goodsByRider = sold.find((_, index) => wayOf(index) === 'city')?.lines[0]!.goods;
  // Riders need an address with a position. The user chooses one for all shops; it comes with the first shop's entry.
  const address = addressOf(user.id, (goodsByRider && form.list[0]!.address_id) || form.address_id);

  const parts = sold.map((soldByShop, index): ShopPart => {
    const [entry, way, shopCosts] = [form.list[index]!, wayOf(index), costs[index]!];
    const shop = shopOf(entry.mch_id);
    // Each coupon can be used for one shop only, so it is taken out of the list.
    const couponIndex = coupons.findIndex(({ id }) => id === entry.user_coupon_id);
    const [coupon] = couponIndex < 0 ? [] : coupons.splice(couponIndex, 1);
    const { freight, freeReason } = freightOf(soldByShop, shop, way, shopCosts);
    // This price is also needed if the user doesn't pay with points: the page shows how many they could use.
    const withPoints = priceWith(soldByShop, shopCosts, coupon, { points, freight });
    if (entry.user_coupon_id && !withPoints.coupon) throw new Refusal('优惠券不可用，请重新选择');
    if (entry.use_integral) points -= withPoints.points;
    const stores = way === 'offline' ? storesFor(soldByShop) : [];
    const prepaid = prepaidFor(soldByShop);
    const priced = entry.use_integral ? withPoints : priceWith(soldByShop, shopCosts, coupon, { freight });
    return {
      shop,
      form: entry,
      sold: soldByShop,
      coupon,
      ways: ways[index]!,
      way,
      freeReason,
      points: withPoints.points,
      lines: soldByShop.lines.map((line, lineIndex) => ({ ...line, ...shopCosts[lineIndex]! })),
      priced,
      prepaid,
      due: priced.total - sumOf(prepaid, ({ cents }) => cents),
      showsForms: deliveryBySale(soldByShop).every(({ asks }) => asks !== false),
      knownReceiver: deliveryBySale(soldByShop).find(({ to }) => to)?.to,
      stores,
      store: stores.find((store) => store.id === entry.store_id) ?? stores[0],
    };
  });
  return {
    parts,
    address,
    city: riderFault(goodsByRider, address),
    total: sumOf(parts, ({ due }) => due),
  };
}

/** The values of `errorCode` if no rider can deliver to the address. */
const WITHOUT_POSITION = 2;
export const OUT_OF_RANGE = 3;

/**
 * Why no rider can deliver to the address; the user can then choose another one. The `errorCode` is 0 if a rider can,
 * and also without `goods`: then no rider is needed.
 */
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
