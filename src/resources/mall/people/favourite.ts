import { mall, type PageAsked } from '../../base/call';
import type { MallGoods, MallPage } from '../goods/goods';
import type { ShopRecord } from '../pages/shop';
import type { TopicRecord } from '../pages/topic';

export const addMallFavourite = mall<{ goods_id: number }>('user.favorite_add', {
  method: 'GET',
  changes: true,
});
export const removeMallFavourite = mall<{ goods_id: number }>('user.favorite_remove', {
  method: 'GET',
  changes: true,
});

/** What can have become of goods since somebody kept them, by its number. */
export const favouriteStates = ['全部状态', '降价', '库存紧张', '已失效'];

/** By a category and a state; 0 stands for all. */
export interface FavouriteFilter {
  cat_id: number;
  status_type: number;
}

/** Goods that somebody has kept; their price is what this person pays. */
export interface FavouriteGoods extends MallGoods {
  /** See `favouriteStates`; 0 for those that are as they were. */
  status_type: 0 | 1 | 2 | 3;
  /** By how much they are cheaper than on the day when they were kept. */
  low_price: string;
}

/** `cat_list` has the categories in which there is something. */
export const favouriteGoods = mall<
  PageAsked & FavouriteFilter,
  MallPage<FavouriteGoods> & { cat_list: { id: number; name: string }[] }
>('user.favorite_goods', { method: 'GET' });
export const favouriteTopics = mall<PageAsked, MallPage<TopicRecord>>('user.favorite_topic', {
  method: 'GET',
});
export const favouriteShops = mall<PageAsked, MallPage<ShopRecord>>('user.favorite_mch', { method: 'GET' });

/** So many pieces are nearly none. */
export const FEW_LEFT = 10;
