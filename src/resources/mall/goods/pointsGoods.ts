import { mall } from '../../base/call';
import type { MallGoods, MallPage } from './goods';

/** Goods of the mall's points shop. All of them cost points (`integral_num`), and some also cost money (`price`). */
export interface PointsGoods extends MallGoods {
  goods_stock: number;
  integralMallGoods: { integral_num: number };
  goodsWarehouse: { video_url: string };
}

/** The id of the category with the most popular goods. */
export const HOT_CATEGORY = 1;

/** `cat_id` 0: goods of all categories. */
export const pointsGoods = mall<{ cat_id?: number; page: number; size?: number }, MallPage<PointsGoods>>(
  'integral_mall.goods',
  { method: 'GET' },
);
