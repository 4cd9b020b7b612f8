import { mall } from '../../base/call';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { StoreRecord } from '../goods/store';

/** Some goods that can be booked. */
export interface BookedGoods extends GoodsDetail {
  /** Where they are had, the nearest first. */
  store: StoreRecord[];
}

/** The first one stands for all of them. `is_show_cat` 1: one can choose. */
export const bookingCategories = mall<void, { cat: { id: number; name: string }[]; is_show_cat: 0 | 1 }>(
  'book.cats',
  { method: 'GET' },
);
export const bookingList = mall<{ cat_id: number; page: number; size?: number }, MallPage<MallGoods>>(
  'book.list',
  { method: 'GET' },
);
/** Asked from where the phone is, in wgs84. */
export const bookingDetail = mall<
  { goods_id: number | string; longitude: number | string; latitude: number | string },
  { list: BookedGoods }
>('book.detail', { gone: { list: '商品不存在' }, method: 'GET' });

/** The code for which a store hands an order over. */
export const bookingCode = mall<{ id: number }, { file_path: string }>('book.clerk_code', { method: 'GET' });
