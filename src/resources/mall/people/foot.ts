import type { MallGoods, MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';
import { isUsual, saleEntry } from '../sale';
import { mall, type PageAsked } from '../../base/call';

/** Goods that somebody has looked at. Some servers number them elsewhere, and have name and picture in a record of their own. */
export interface Footprint extends MallGoods {
  goods_id?: number;
  goodsWarehouse?: Pick<MallGoods, 'name' | 'cover_pic'>;
}

/** The same as all lists have them. */
export const footprintGoods = ({ goods_id, goodsWarehouse, ...goods }: Footprint): MallGoods => ({
  ...goods,
  id: goods_id ?? goods.id,
  name: goodsWarehouse?.name || goods.name,
  cover_pic: goodsWarehouse?.cover_pic || goods.cover_pic,
});

/** What somebody has looked at on one day, the latest first. */
export interface FootprintDay {
  /** "2026-12-24" */
  id: string;
  /** What stands above it: "今日", "12月5日" */
  date: string;
  goods: Footprint[];
}

/** The first and the last day; an empty one is no limit. */
export interface DayRange {
  start: string;
  end: string;
}

export const footprints = mall<DayRange & PageAsked, MallPage<FootprintDay>>('foot.goods_list', {
  method: 'GET',
});

export const removeFootprint = mall<{ date: string; goods_id: number; sign: string }>('foot.remove');

/** Goods of other sales are gone with their sale: nobody keeps those. */
export const canKeep = ({ sign }: Pick<MallGoods, 'sign'>) =>
  isUsual(sign) || Boolean(saleEntry(sign)?.canKeep);

/** Somebody's history with the mall; sums are in yuan. */
export interface ShoppingSummary {
  /** Which of their days with the mall this is, counted from 1. */
  day: number;
  pay_price: string;
  /** Pieces. */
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
