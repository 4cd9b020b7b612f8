import * as v from 'valibot';
import { addressOf } from '../people/address';
import { couponsOf, offBy, type Held } from '../people/coupon';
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
import { price, type Priced, type Reduction } from '@/resources/mall/orders/pricing';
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

interface Ordered {
  list: { goods_list: object[]; [more: string]: unknown }[];
  name?: string | null;
  mobile?: string | null;
  total_price?: string;
}
/** An order that the server makes by itself: it names only what isn't empty. */
export function orderFormOf({ list, ...form }: Ordered) {
  const entries = list.map((entry) => ({
    ...emptyOf(shopForm),
    ...entry,
    goods_list: entry.goods_list.map((line) => ({ ...emptyOf(lineForm), ...line })),
  }));
  return v.parse(orderForm, { ...emptyOf(orderForm), ...form, list: entries });
}

/** One shop's part of an order, priced from the records. */
export interface Part {
  shop: Shop;
  form: ShopForm;
  sold: Sold;
  lines: (Line & Cost)[];
  priced: Priced;
  /** What was paid for it before it was ordered, and what is left to pay. */
  prepaid: { payment: number; cents: number }[];
  due: number;
  /** The shop and the goods have their forms filled in. */
  asks: boolean;
  /** Who gets it, where the sale knows. */
  to?: { name: string; mobile: string };
  coupon?: Held;
  /** The points that can take something off here, whether or not they do. */
  points: number;
  ways: SendType[];
  way: SendType | '';
  /** Why this person has it for nothing, where others pay for it. */
  free?: string;
  store?: StoreRecord;
  /** All stores where it can be picked up. */
  stores: StoreRecord[];
}

/** What comes off for whoever buys enough. A sale with a reduction of its own is ordered by itself. */
function reductionFor(sold: Sold): Reduction | undefined {
  const sales = sold.lines.map(({ sign }) => saleOf(sign));
  const steps = sales[0]!.reduction?.(sold);
  if (steps) return { steps, holds: () => true };
  const mall = reductionOn(sold.lines.map(({ goods }) => goods));
  return mall && { ...mall, holds: (line) => sales[line]!.counts.reduction && mall.holds(line) };
}

const prepaidFor = (sold: Sold) => bySale(sold).flatMap(({ sale, sold: own }) => sale.prepaid?.(own) ?? []);

/** What some goods of one shop cost, once the promotion and a coupon are off, as far as these count in their sales. */
export function priceWith(
  sold: Sold,
  costs: Cost[],
  coupon?: Held,
  more: { points?: number; freight?: number } = {},
) {
  const { lines } = sold;
  const goods = lines.map((line) => line.goods);
  const counts = lines.map(({ sign }) => saleOf(sign).counts);
  const off = coupon && offBy(coupon, goods);
  const takes = lines.map(({ sign }, line) => {
    const { coupon: one } = counts[line]!;
    return coupon?.sale === saleOfCoupons(sign) && (typeof one === 'function' ? one(coupon) : one);
  });
  return price({
    costs: costs.map(({ cents }) => cents),
    reduction: reductionFor(sold),
    coupon: off && { ...off, holds: (line) => Boolean(takes[line]) && off.holds(line) },
    takesPoints: (line) => counts[line]!.points,
    prepaid: sumOf(prepaidFor(sold), ({ cents }) => cents),
    ...more,
  });
}

/**
 * Works out an order from the records: only what is wanted comes from the caller. Changes nothing, and refuses what
 * can't be bought.
 */
export function workOut(user: AccountRow, form: OrderedForm, sale: string) {
  if (!form.list.length) throw new Refusal('您还没有选择商品哦~');
  const shops = new Set(form.list.map(({ mch_id }) => mch_id));
  if (shops.size < form.list.length) throw new Refusal('填写的内容有误');
  if (sumOf(form.list, ({ goods_list }) => goods_list.length) > MOST_LINES)
    throw new Refusal(`一次最多购买${MOST_LINES}种商品，请分开下单`);
  const sold = form.list.map((entry): Sold => ({ user, entry, lines: linesFor(user, entry, sale) }));
  const all = sold.flatMap(({ lines }) => lines);
  const carts = all.flatMap(({ cart }) => cart || []);
  if (new Set(carts).size < carts.length) throw new Refusal('购物车有变动，请查看购物车或订单');
  for (const some of sold) refuseLines(some, all);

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
  // A rider needs a place on the map. That address holds for all shops, and stands with the first.
  const address = addressOf(user.id, (byRider && form.list[0]!.address_id) || form.address_id);

  const parts = sold.map((some, at): Part => {
    const [entry, way, cost] = [form.list[at]!, wayOf(at), costs[at]!];
    const shop = shopOf(entry.mch_id);
    // One coupon serves one shop.
    const held = coupons.findIndex(({ id }) => id === entry.user_coupon_id);
    const [coupon] = held < 0 ? [] : coupons.splice(held, 1);
    const { freight, free } = freightOf(some, shop, way, cost);
    const withPoints = priceWith(some, cost, coupon, { points, freight });
    if (entry.user_coupon_id && !withPoints.coupon) throw new Refusal('优惠券不可用，请重新选择');
    if (entry.use_integral) points -= withPoints.points;
    const stores = way === 'offline' ? storesFor(some) : [];
    const prepaid = prepaidFor(some);
    const priced = entry.use_integral ? withPoints : priceWith(some, cost, coupon, { freight });
    return {
      shop,
      form: entry,
      sold: some,
      coupon,
      ways: ways[at]!,
      way,
      free,
      points: withPoints.points,
      lines: some.lines.map((line, index) => ({ ...line, ...cost[index]! })),
      priced,
      prepaid,
      due: priced.total - sumOf(prepaid, ({ cents }) => cents),
      asks: deliveryBySale(some).every(({ asks }) => asks !== false),
      to: deliveryBySale(some).find(({ to }) => to)?.to,
      stores,
      store: stores.find((store) => store.id === entry.store_id) ?? stores[0],
    };
  });
  return {
    parts,
    address,
    city: whyNoRider(byRider, address),
    total: sumOf(parts, ({ due }) => due),
  };
}

/** Why no rider finds the way; another address helps. */
function whyNoRider(goods: GoodsRow | undefined, address: ReturnType<typeof addressOf>) {
  if (!goods) return { errorCode: 0, error: '' };
  if (address?.type !== 1) return { errorCode: 2, error: '请在地图上点出您的小区' };
  if (inRange(address)) return { errorCode: 0, error: '' };
  const booked = goods.type === 'form-goods';
  return { errorCode: 3, error: booked ? '不在服务范围内' : '收货地址不在配送范围内，请重新选择' };
}
