import { mall } from '../../base/call';
import type { MallGoods, MallPage } from './goods';

/** Goods of the mall that are paid with its points, and some money on top. */
export interface PointsGoods extends MallGoods {
  goods_stock: number;
  integralMallGoods: { integral_num: number };
  goodsWarehouse: { video_url: string };
}

/** The category of what neighbours like best. */
export const HOT = 1;

/** `cat_id` 0 asks for all of them. */
export const pointsGoods = mall<{ cat_id?: number; page: number; size?: number }, MallPage<PointsGoods>>(
  'integral_mall.goods',
  { method: 'GET' },
);
