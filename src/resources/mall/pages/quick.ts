import { mall } from '../../base/call';
import type { GoodsToPick } from '../goods/goods';

/** Goods of the quick shop: none but those that a cart takes. */
export interface QuickGoods extends GoodsToPick {
  /** So many pieces lie in the caller's cart, over all kinds. */
  total_num: number;
  /** 1: there is something to choose; else the first kind is the only one. */
  use_attr: 0 | 1;
}

/** `count` is what lies in the caller's cart. */
export const quickIndex = mall<void, { count: number; cats_list: { id: number; name: string }[] }>(
  'quick.index',
  { method: 'GET' },
);

/** A page that isn't full is the last. */
export const quickGoods = mall<
  { page: number; size?: number; cat_id: number; is_sell_well: 0 },
  { list: QuickGoods[] }
>('quick.goods_list', { sends: 'query' });

/** So many pieces of a kind are to lie in the cart; 0 takes it out. `attr` is the kind's id. */
export interface QuickCartLine {
  attr: number;
  num: number;
  goods_id: number;
}

/** Takes all lines or none. They are kept until they have arrived, and with them their `key`. */
export const quickCart = mall<{ list: QuickCartLine[]; key: string }>('quick.cart', {
  once: true,
  lasting: true,
});
