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

/** The filters by `status_type`: all, cheaper, nearly sold out, not available any more. */
export const favouriteStates = ['全部状态', '降价', '库存紧张', '已失效'];

/** Filters by category, and by state: `status_type` is an index of `favouriteStates`. 0 stands for all. */
export interface FavouriteFilter {
  cat_id: number;
  status_type: number;
}

/** Goods that the user has marked as a favourite; the price is the one for this user. */
export interface FavouriteGoods extends MallGoods {
  /** The state as an index of `favouriteStates`; 0 if the goods are in none of these states. */
  status_type: 0 | 1 | 2 | 3;
  /** How much cheaper the goods are than when the user marked them, in yuan. */
  low_price: string;
}

/** `cat_list` contains only categories with favourites in them. */
export const favouriteGoods = mall<
  PageAsked & FavouriteFilter,
  MallPage<FavouriteGoods> & { cat_list: { id: number; name: string }[] }
>('user.favorite_goods', { method: 'GET' });
export const favouriteTopics = mall<PageAsked, MallPage<TopicRecord>>('user.favorite_topic', {
  method: 'GET',
});
export const favouriteShops = mall<PageAsked, MallPage<ShopRecord>>('user.favorite_mch', { method: 'GET' });

/** Goods with this number of pieces or fewer count as nearly sold out. */
export const FEW_LEFT = 10;
