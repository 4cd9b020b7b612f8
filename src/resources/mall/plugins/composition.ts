/** Goods that are sold together for less. */
export interface Composition {
  id: number;
  /** 1: all of them. 2: the first, and what one likes of the others. */
  type: 1 | 2;
  name: string;
  min_composition_price: string;
  /** The most that it saves. */
  max_discount: string;
  cover_pic_list: string[];
}

export const compositionType = ({ type }: Pick<Composition, 'type'>) =>
  type === 1 ? '固定套餐' : '搭配套餐';

/** The least that a bundle costs: all of its goods, or the first with the cheapest of the others. In cents. */
export function leastFor(type: Composition['type'], goods: { price: number; off: number }[]) {
  const [first = 0, ...others] = goods.map(({ price, off }) => price - off);
  return first + (type === 1 ? others.reduce((sum, one) => sum + one, 0) : Math.min(...others));
}
