import { bySale, type Cost } from './checkoutLines';
import type { GoodsRow } from '../goods/goods';
import { storeOf, storesWith } from '../goods/store';
import { waysOf, type Shop } from '../goods/shops';
import { sumOf } from '../orderRecords';
import { freeDeliveryReason } from '../plugins';
import type { Sold } from '../sale';
import { Refusal } from '../../base/answer';
import type { SendType } from '@/resources/mall/orders/checkout';

/** The sales' own rules for the delivery of some lines, one for each sale; empty for sales without such rules. */
export const deliveryBySale = (sold: Sold) =>
  bySale(sold).map(({ sale, sold: some }) => sale.delivery?.(some) ?? {});

/** The ways of delivery of some goods. Refuses goods that can only be picked up while no store is open. */
function waysFor(goods: GoodsRow) {
  const ways = waysOf(goods);
  if (!ways.length) throw new Refusal(`目前没有门店，暂时不能购买${goods.name}`);
  return ways;
}

/** The ways of delivery that all lines have in common; codes (`ecard`) need none. */
export function commonWays(sold: Sold) {
  const sent = sold.lines.filter(({ goods }) => goods.type !== 'ecard');
  const ways = bySale({ ...sold, lines: sent }).flatMap(({ sale, sold: some }) => {
    const own = sale.delivery?.(some).ways;
    return own ? [own] : some.lines.map(({ goods }) => waysFor(goods));
  });
  const common = (ways[0] ?? []).filter((way) => ways.every((all) => all.includes(way)));
  if (ways.some((all) => all.length) && !common.length)
    throw new Refusal('这些商品的配送方式不同，请分开下单');
  return common;
}

/** The stores where all lines can be picked up. */
export function storesFor(sold: Sold) {
  const own = deliveryBySale(sold).flatMap(({ stores }) => (stores ? [stores] : []));
  if (!own.length) return storesWith(sold.lines.map(({ goods }) => goods));
  const common = own[0]!.filter((id) => own.every((stores) => stores.includes(id)));
  return common.flatMap((id) => storeOf(id) ?? []);
}

/** The freight in cents. If this user pays none while others would, `free` says why: "会员卡免运费". */
export function freightOf(sold: Sold, { ways }: Shop, way: SendType | '', costs: Cost[]) {
  const rate = way && ways[way];
  const free = freeDeliveryReason(
    sold.user,
    sold.lines.map(({ goods }) => goods),
  );
  let hasSaved = false;
  function usual(cents: number, undiscounted = cents) {
    if (!rate || cents >= rate.free) return 0;
    if (free) hasSaved = true;
    // Delivery is free from a certain price on (`rate.free`). A discount can take an order below it. The order must not
    // cost more then than without the discount: if it would, delivery stays free.
    const isDearerByDiscount = undiscounted >= rate.free && cents + rate.freight > undiscounted;
    return free || isDearerByDiscount ? 0 : rate.freight;
  }
  const own = deliveryBySale(sold).map(({ freight }) =>
    typeof freight === 'function' ? freight(usual) : freight,
  );
  const freight = own.every((one) => one !== undefined)
    ? sumOf(own, (one) => one)
    : usual(
        sumOf(costs, ({ cents }) => cents),
        sumOf(sold.lines, (line) => line.usual * line.num),
      );
  return { freight, free: hasSaved ? free : undefined };
}
