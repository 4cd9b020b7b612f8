import type { MallGoods, MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';
import { isUsual, saleEntry } from '../sale';
import { mall, type PageAsked } from '../../base/call';

/**
 * Goods that the user has viewed. Some servers send the goods' id in `goods_id`, and name and picture in
 * `goodsWarehouse`.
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

/** A filter by day: the first and the last one; empty for no limit. */
export interface DayRange {
  start: string;
  end: string;
}

/** The goods that the user has viewed, grouped by day, latest first. */
export const footprints = mall<DayRange & PageAsked, MallPage<FootprintDay>>('foot.goods_list', {
  method: 'GET',
});

/** Removes goods from the history of one day; `date` is the `id` of a `FootprintDay`. */
export const removeFootprint = mall<{ date: string; goods_id: number; sign: string }>('foot.remove');

/** Whether goods can be marked as favourites: those of most sales only exist during the sale. */
export const canBeFavourite = ({ sign }: Pick<MallGoods, 'sign'>) =>
  isUsual(sign) || Boolean(saleEntry(sign)?.canBeFavourite);

/** The user's purchases in the mall, summed up; amounts are in yuan. */
export interface ShoppingSummary {
  /** The number of days since the user has joined the mall; the first day is 1. */
  day: number;
  /** The total that the user has spent. */
  pay_price: string;
  /** The number of pieces bought. */
  pay_num: number;
  /** The largest amount that was paid at once. */
  highest_price: string;
  /** The number of orders with a coupon, and the total discounts by coupons and by member prices. */
  coupon_num: number;
  coupon_discount_price: string;
  member_discount_price: string;
  /** The share of the mall's customers who have spent less, from 0 to 1. */
  percentage: number;
}

/** In spite of its name, `foot.list` doesn't answer viewed goods: that is `foot.goods_list`. */
export const shoppingSummary = mall<void, ShoppingSummary>('foot.list', { method: 'GET' });

/** A picture of the summary, for sharing. */
export const summaryPoster = mall<object, Poster>('poster.footprint', { method: 'GET' });
