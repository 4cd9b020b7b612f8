import { mall } from '../../base/call';
import type { GoodsToPick } from '../goods/goods';

/** Goods in the quick shop, which only has goods that can be put into a cart. */
export interface QuickGoods extends GoodsToPick {
  /** The number of pieces in the user's cart, of all variants together. */
  total_num: number;
  /** 1: there are several variants; else the first one is the only one. */
  use_attr: 0 | 1;
}

/** The categories of the quick shop; `count` is the number of pieces in the user's cart. */
export const quickIndex = mall<void, { count: number; cats_list: { id: number; name: string }[] }>(
  'quick.index',
  { method: 'GET' },
);

/** Goods of a category; a page that isn't full is the last one. `is_sell_well` 0: not only bestsellers. */
export const quickGoods = mall<
  { page: number; size?: number; cat_id: number; is_sell_well: 0 },
  { list: QuickGoods[] }
>('quick.goods_list', { sends: 'query' });

/** The new quantity of a variant in the cart; 0 removes it. `attr` is the variant's id. */
export interface QuickCartLine {
  attr: number;
  num: number;
  goods_id: number;
}

/**
 * Changes either all of these lines, or none. `cartChanges.ts` makes the idempotency key (`key`), and stores key and
 * lines until the server has answered.
 */
export const quickCart = mall<{ list: QuickCartLine[]; key: string }>('quick.cart', {
  once: true,
  lasting: true,
});
