import type { MallGoods } from '@/resources/mall/goods/goods';

const ends = new WeakMap<object, number>();

/** When the sale of a record ends. A card that is drawn anew doesn't begin again. */
export function endOf(goods: Pick<MallGoods, 'end_prepayment_time'>) {
  if (!ends.has(goods)) ends.set(goods, Date.now() + (goods.end_prepayment_time ?? 0) * 1000);
  return ends.get(goods)!;
}
