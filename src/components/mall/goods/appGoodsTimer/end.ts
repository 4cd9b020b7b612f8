import { timeOf } from '@/resources/base/format';
import type { MallGoods } from '@/resources/mall/goods/goods';

const ends = new WeakMap<object, number>();

export type Ending = Pick<MallGoods, 'end_prepayment_time' | 'advanceGoods'>;

/** Some records tell the seconds until then, others the time itself. */
function read({ end_prepayment_time: seconds, advanceGoods }: Ending) {
  if (seconds === undefined && advanceGoods) return timeOf(advanceGoods.end_prepayment_at);
  return Date.now() + (seconds ?? 0) * 1000;
}

/** When the sale of a record ends. A card that is drawn anew doesn't begin again. */
export function endOf(goods: Ending) {
  if (!ends.has(goods)) ends.set(goods, read(goods));
  return ends.get(goods)!;
}
