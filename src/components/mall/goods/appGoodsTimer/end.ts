import { timeOf } from '@/resources/base/format';
import type { MallGoods } from '@/resources/mall/goods/goods';

/** The times from `readEnd`, by the goods' record. */
const saleEnds = new WeakMap<object, number>();

export type TimedGoods = Pick<MallGoods, 'end_prepayment_time' | 'advanceGoods'>;

/**
 * The time at which the sale ends. Goods have the number of seconds until then (`end_prepayment_time`). In some lists
 * of pre-sales they have the date instead (`advanceGoods`).
 */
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
