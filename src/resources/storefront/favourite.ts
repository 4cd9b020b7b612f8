import type { ListedGoods } from './goods';
import { own, type Found, type PageAsked } from '../base/call';

/** Whether the caller likes some goods. Here and below some servers know the caller by the token in the body. */
export const isFavourite = own<{ id: number | string; token: string | null }, boolean>(
  '/collection/judgeGoodsCollection?id=:id+',
);
export const addFavourite = own<{ goodsId: number; userId: string | null; type: string }>(
  '/collection/addGoodsCollection',
);
export const dropFavourites = own<{ id?: number; goodsId: number }[]>('/collection/delGoodsCollection');

export interface Favourite {
  id: number;
  /** A list of one. `collect` says how many people like it. */
  pointGoodsEntityList: (ListedGoods & { collect: number })[];
}
export const favourites = own<PageAsked, Found<Favourite>>(
  '/collection/getGoodsCollection?page=:page&size=:size',
);

/** What the caller has looked at, by day: "2026-12-23". Null when there is nothing. */
export const footprint = own<void, Record<string, ListedGoods[]> | null>('/pointGoods/footprint', {
  sends: 'form',
});
