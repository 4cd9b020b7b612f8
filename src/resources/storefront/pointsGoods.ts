import { api } from '@/core/api';
import { mallApi } from '@/core/mallApi';
import { accepted, request, type Answer } from '@/core/request';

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

export async function hotGoods() {
  const answer = await request<Answer<{ list: PointsGoods[] }>>(
    { url: mallApi.integral_mall.goods, method: 'get', data: { cat_id: HOT, page: 1 } },
    2,
  );
  return accepted(answer).list;
}

/** The same in the older points shop. */
export interface ShopGoods {
  uuid: string;
  shopname: string;
  shoptype: string;
  shopimg: string;
  jifen: number;
  money: number;
}

export async function findShopGoods(shopname: string) {
  const data = { start: 0, limit: 4, shopname, shoptype: '' };
  return (await request<Answer<ShopGoods[]>>({ url: api.web.getShopMallList, data })).data;
}
