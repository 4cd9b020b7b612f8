import type { Wholesale } from './wholesale';
import { mall } from '../../base/call';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';

/** The first category, 0, stands for all. */
export const wholesaleCategories = mall<void, { list: { id: number; name: string }[] }>('wholesale.cats');

/** `banner` is the URL of a picture. */
export const wholesaleList = mall<
  { cat_id: number; page: number; size?: number },
  MallPage<MallGoods> & { banner: string }
>('wholesale.index');

/** Goods with their terms for larger quantities. */
export type WholesaleGoods = GoodsDetail & { wholesaleGoods: Wholesale };
export const wholesaleDetail = mall<{ id: number | string }, { detail: WholesaleGoods }>('wholesale.detail', {
  gone: { detail: '商品不存在' },
});

/**
 * Adds several variants of some goods to the mall's cart: either all of them, or none. `number` is the number of pieces
 * of a variant. The app sends the whole record of each variant, of which the local server only reads the `id`.
 */
export const addToWholesaleCart = mall<
  { attr: (Pick<GoodsAttr, 'id'> & Partial<GoodsAttr> & { number: number })[] },
  string
>('wholesale.cart', { worded: true, once: true, about: ({ attr }) => attr.map(({ id }) => id) });
