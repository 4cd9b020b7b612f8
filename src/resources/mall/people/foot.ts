import type { MallGoods, MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';
import { isUsual, saleEntry } from '../sale';
import { mall, type PageAsked } from '../../base/call';

/**
 * Goods that the user has viewed. Some servers send their id in `goods_id`, and name and picture in `goodsWarehouse`.
 */
export interface Footprint extends MallGoods {
  goods_id?: number;
  goodsWarehouse?: Pick<MallGoods, 'name' | 'cover_pic'>;
}

/** Converts viewed goods to the format of all other lists. */
export const footprintGoods = ({ goods_id, goodsWarehouse, ...goods }: Footprint): MallGoods => ({
  ...goods,
  id: goods_id ?? goods.id,
  name: goodsWarehouse?.name || goods.name,
  cover_pic: goodsWarehouse?.cover_pic || goods.cover_pic,
});

/** The goods that the user has viewed on one day, latest first. */
export interface FootprintDay {
  /** "2026-12-24" */
  id: string;
  /** The heading: "今日", "12月5日" */
  date: string;
  goods: Footprint[];
}

/** The first and the last day; empty for no limit. */
export interface DayRange {
  start: string;
  end: string;
}

export const footprints = mall<DayRange & PageAsked, MallPage<FootprintDay>>('foot.goods_list', {
  method: 'GET',
});

export const removeFootprint = mall<{ date: string; goods_id: number; sign: string }>('foot.remove');

/** Whether goods can be marked as favourites: those of most sales only exist during the sale. */
export const canBeFavourite = ({ sign }: Pick<MallGoods, 'sign'>) =>
  isUsual(sign) || Boolean(saleEntry(sign)?.canKeep);

/** The user's history with the mall; amounts are in yuan. */
export interface ShoppingSummary {
  /** The number of days since the user has joined the mall; the first day is 1. */
  day: number;
  pay_price: string;
  /** The number of pieces bought. */
  pay_num: number;
  highest_price: string;
  coupon_num: number;
  coupon_discount_price: string;
  member_discount_price: string;
  /** The share of the mall's customers who have spent less, from 0 to 1. */
  percentage: number;
}

export const shoppingSummary = mall<void, ShoppingSummary>('foot.list', { method: 'GET' });

export const summaryPoster = mall<object, Poster>('poster.footprint', { method: 'GET' });
