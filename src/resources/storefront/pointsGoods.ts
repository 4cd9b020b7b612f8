import { points } from '../base/call';

/** Goods of the older points shop. */
export interface ShopGoods {
  uuid: string;
  shopname: string;
  shoptype: string;
  shopimg: string;
  jifen: number;
  money: number;
}

/** Finds goods by a part of their name, from `start` on. */
export const findShopGoods = points<
  { start: number; limit: number; shopname: string; shoptype: string; uuid?: string },
  ShopGoods[]
>('/web/shoppointsmall/get');
