import type { OrderedGoods } from '../order';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    composition_id: number;
  }
}

declare module '../goods' {
  interface SaidOfGoods {
    /** The bundles that they are part of, and the page with all of these. */
    composition?: { url: string; list: Composition[] };
  }
}

declare module '../checkout' {
  interface PreviewLine {
    /** What it costs in a bundle. */
    total_price?: string;
  }
  interface PreviewShop {
    /** In place of single goods; `composition_price` is what a bundle saves. */
    composition_list?: (Pick<Composition, 'type'> & {
      goods_list: PreviewLine[];
      total_price: string;
      composition_price: string;
    })[];
  }
}

declare module '../order' {
  interface MallOrder {
    composition_list: OrderedBundle[];
  }
}

/** What was sold together, for less. */
export interface OrderedBundle extends Pick<Composition, 'type'> {
  total_price: string;
  goods_list: OrderedGoods[];
}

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

/** Bundles. */
export const composition: SaleEntry = {
  tag: '套餐组合',
  bundles: ({ composition_list = [] }) =>
    composition_list.map(({ type, goods_list, total_price, composition_price }) => ({
      ...{ name: compositionType({ type }), total: total_price, saved: composition_price },
      // A fixed one has one price.
      isPriced: type === 2,
      lines: goods_list.map((line) => ({
        ...line,
        total_original_price: line.total_price || line.total_original_price,
      })),
    })),
  orders: {
    bundles: ({ composition_list }) =>
      composition_list.map(({ type, goods_list, total_price }) => ({
        ...{ name: compositionType({ type }), total: total_price, lines: goods_list },
      })),
  },
};
