/*
 * Adds goods to the user's favourites or removes them, by `goods_id`.
 */
import { mall } from '../base/call';

type Goods = { goods_id: number };

export const addMallFavourite = mall<Goods>('user.favorite_add', { method: 'GET' });
export const removeMallFavourite = mall<Goods>('user.favorite_remove', { method: 'GET' });
