import type { PointGoods } from './goods';
import { own, type Found, type PageAsked } from '../base/call';

/** Whether the caller likes some goods. The real server reads the id in the address as well. */
export const isFavourite = own<{ id: number | string }, boolean>('/collection/judgeGoodsCollection?id=:id');
export const addFavourite = own<{ goodsId: number; type: string }>('/collection/addGoodsCollection');
export const dropFavourites = own<{ id?: number; goodsId: number }[]>('/collection/delGoodsCollection');

export interface Favourite {
  id: number;
  /** A list of one. `collect` says how many people like it. */
  pointGoodsEntityList: (PointGoods & { collect: number })[];
}
export const favourites = own<PageAsked, Found<Favourite>>(
  '/collection/getGoodsCollection?page=:page&size=:size',
);

/** What the caller has looked at, by day: "2026-12-23". Null when there is nothing. */
export const footprint = own<void, Record<string, PointGoods[]> | null>('/pointGoods/footprint', {
  sends: 'form',
});
