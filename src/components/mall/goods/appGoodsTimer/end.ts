import { timeOf } from '@/resources/base/format';
import type { MallGoods } from '@/resources/mall/goods/goods';

const ends = new WeakMap<object, number>();

export type TimedGoods = Pick<MallGoods, 'end_prepayment_time' | 'advanceGoods'>;

/** Some records have the seconds until the end of their sale, others its date. */
function readEnd({ end_prepayment_time: seconds, advanceGoods }: TimedGoods) {
  if (seconds === undefined && advanceGoods) return timeOf(advanceGoods.end_prepayment_at);
  return Date.now() + (seconds ?? 0) * 1000;
}

/**
 * When the sale of these goods ends. It is read once per record: a card that is drawn again must not restart its
 * countdown.
 */
export function saleEndOf(goods: TimedGoods) {
  if (!ends.has(goods)) ends.set(goods, readEnd(goods));
  return ends.get(goods)!;
}
