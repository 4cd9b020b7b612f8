import { bySale, type Cost } from './checkoutLines';
import type { GoodsRow } from '../goods/goods';
import { storeOf, storesWith } from '../goods/store';
import { waysOf, type Shop } from '../goods/shops';
import { sumOf } from '../orderRecords';
import { freeDeliveryReason } from '../plugins';
import type { Sold } from '../sale';
import { Refusal } from '../../base/answer';
import type { SendType } from '@/resources/mall/orders/checkout';

/** The delivery rules of each sale in which some lines are sold; an empty record for sales without their own rules. */
export const deliveryBySale = (sold: Sold) =>
  bySale(sold).map(({ sale, sold: soldInSale }) => sale.delivery?.(soldInSale) ?? {});

/** The ways of delivery of some goods. Refuses goods that can only be picked up while no store is open. */
function waysFor(goods: GoodsRow) {
  const ways = waysOf(goods);
  if (!ways.length) throw new Refusal(`目前没有门店，暂时不能购买${goods.name}`);
  return ways;
}

/** The ways of delivery that are possible for all lines. Codes (`ecard`) aren't delivered, so they don't matter. */
export function commonWays(sold: Sold) {
  const deliveredLines = sold.lines.filter(({ goods }) => goods.type !== 'ecard');
  /** The possible ways of each line, or of each sale that decides them itself. */
  const options = bySale({ ...sold, lines: deliveredLines }).flatMap(({ sale, sold: soldInSale }) => {
    const waysOfSale = sale.delivery?.(soldInSale).ways;
    return waysOfSale ? [waysOfSale] : soldInSale.lines.map(({ goods }) => waysFor(goods));
  });
  const common = (options[0] ?? []).filter((way) => options.every((ways) => ways.includes(way)));
  // If there are no ways at all, nothing has to be delivered, as with the paid member card.
  if (options.some((ways) => ways.length) && !common.length)
    throw new Refusal('这些商品的配送方式不同，请分开下单');
  return common;
}

/** The stores where all lines can be picked up. Some sales choose them: then the goods' own stores don't matter. */
export function storesFor(sold: Sold) {
  const storesOfSales = deliveryBySale(sold).flatMap(({ stores }) => (stores ? [stores] : []));
  if (!storesOfSales.length) return storesWith(sold.lines.map(({ goods }) => goods));
  const common = storesOfSales[0]!.filter((id) => storesOfSales.every((stores) => stores.includes(id)));
  return common.flatMap((id) => storeOf(id) ?? []);
}

/** The freight in cents. If this user pays none while others would, `freeReason` says why: "会员卡免运费". */
export function freightOf(sold: Sold, { ways }: Shop, way: SendType | '', costs: Cost[]) {
  /** What the shop charges for this way: `freight`, which is waived for goods that cost `free` or more. */
  const rate = way && ways[way];
  const freeReason = freeDeliveryReason(
    sold.user,
    sold.lines.map(({ goods }) => goods),
  );
  let wouldOthersPay = false;
  /** The shop's usual freight for goods that cost `cents`; `undiscounted` is their price without any discount. */
  function usual(cents: number, undiscounted = cents) {
    if (!rate || cents >= rate.free) return 0;
    if (freeReason) wouldOthersPay = true;
    // Delivery is free from a certain price on (`rate.free`), and a discount can take the order below that price. If
    // the freight would then make the order dearer than without the discount, delivery stays free.
    const isDearerByDiscount = undiscounted >= rate.free && cents + rate.freight > undiscounted;
    return freeReason || isDearerByDiscount ? 0 : rate.freight;
  }
  /** The freight that each sale charges itself; undefined for those that charge the usual one. */
  const freightOfSales = deliveryBySale(sold).map(({ freight }) =>
    typeof freight === 'function' ? freight(usual) : freight,
  );
  // If one sale charges the usual freight, the order costs only that, whatever its other sales charge.
  const freight = freightOfSales.every((cents) => cents !== undefined)
    ? sumOf(freightOfSales, (cents) => cents)
    : usual(
        sumOf(costs, ({ cents }) => cents),
        sumOf(sold.lines, (line) => line.usual * line.num),
      );
  return { freight, freeReason: wouldOthersPay ? freeReason : undefined };
}
