import type { ListedGoods } from './goods';
import { own, type Found, type PageAsked } from '../base/call';

/**
 * Whether the user has marked some goods as a favourite. Servers read the goods' id from the URL or from the body, so
 * it is sent in both (":id+"). Some identify the user by the `token` or `userId` in the body.
 */
export const isFavourite = own<{ id: number | string; token: string | null }, boolean>(
  '/collection/judgeGoodsCollection?id=:id+',
);
/** Marks goods as a favourite; `type` is the name of their category. */
export const addFavourite = own<{ goodsId: number; userId: string | null; type: string }>(
  '/collection/addGoodsCollection',
);
/** Removes goods from the favourites; `id` is that of the `Favourite`, if the page knows it. */
export const dropFavourites = own<{ id?: number; goodsId: number }[]>('/collection/delGoodsCollection');

export interface Favourite {
  id: number;
  /** A list with a single entry. `collect` is the number of users who have marked the goods as a favourite. */
  pointGoodsEntityList: (ListedGoods & { collect: number })[];
}
export const favourites = own<PageAsked, Found<Favourite>>(
  '/collection/getGoodsCollection?page=:page&size=:size',
);

/** The goods that the user has viewed, by day: "2026-12-23". Null if there are none. */
export const footprint = own<void, Record<string, ListedGoods[]> | null>('/pointGoods/footprint', {
  sends: 'form',
});
