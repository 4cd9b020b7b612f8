import { mall } from '../base/call';

/** Goods of the mall that are paid with points, and some money on top. */
export interface PointsGoods {
  id: number;
  name: string;
  cover_pic: string;
  goods_stock: number;
  price: number;
  sign: string;
  integralMallGoods: { integral_num: number };
  goodsWarehouse: { video_url: string };
}

/** The category of what neighbours like best. */
export const HOT = 1;

export const pointsGoods = mall<{ cat_id?: number; page?: number }, { list: PointsGoods[] }>(
  'integral_mall.goods',
  { method: 'GET' },
);
