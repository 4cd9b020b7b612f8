import { timeOf } from '@/resources/base/format';
import type { MallGoods } from '@/resources/mall/goods/goods';

/** The ends that were already read, by the goods' record. */
const saleEnds = new WeakMap<object, number>();

export type TimedGoods = Pick<MallGoods, 'end_prepayment_time' | 'advanceGoods'>;

/** Goods have the seconds until the end of their sale, or, in some lists of pre-sales (`advanceGoods`), its date. */
function readEnd({ end_prepayment_time: seconds, advanceGoods }: TimedGoods) {
  if (seconds === undefined && advanceGoods) return timeOf(advanceGoods.end_prepayment_at);
  return Date.now() + (seconds ?? 0) * 1000;
}

/**
 * The time at which the sale of these goods ends, in ms since 1970. It is calculated once per record: a card that is
 * drawn again must not restart its countdown.
 */
export function saleEndOf(goods: TimedGoods) {
  if (!saleEnds.has(goods)) saleEnds.set(goods, readEnd(goods));
  return saleEnds.get(goods)!;
}
