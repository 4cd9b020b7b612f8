import type { GoodsAttr } from '@/resources/mall/goods/goods';

/** The quantities that the buyer has chosen, by the id of the kind. */
export type Quantities = Map<number, number>;

/** The chosen quantity of a kind, at most its stock. */
export const quantityOf = (quantities: Quantities, { id, stock }: GoodsAttr) =>
  Math.min(quantities.get(id) ?? 0, stock);
