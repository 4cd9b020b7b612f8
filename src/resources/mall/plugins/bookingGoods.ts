import { mall } from '../../base/call';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { StoreRecord } from '../goods/store';

/** A service that can be booked. */
export interface BookedGoods extends GoodsDetail {
  /** The stores that offer the service, nearest first. */
  store: StoreRecord[];
}

/** The categories of the services; the first one stands for all. `is_show_cat` 1: users can choose a category. */
export const bookingCategories = mall<void, { cat: { id: number; name: string }[]; is_show_cat: 0 | 1 }>(
  'book.cats',
  { method: 'GET' },
);
export const bookingList = mall<{ cat_id: number; page: number; size?: number }, MallPage<MallGoods>>(
  'book.list',
  { method: 'GET' },
);
/**
 * Loads a service with its stores. In spite of its name, `list` is a single record. The phone's position, in wgs84, is
 * for the distances of the stores.
 */
export const bookingDetail = mall<
  { goods_id: number | string; longitude: number | string; latitude: number | string },
  { list: BookedGoods }
>('book.detail', { gone: { list: '商品不存在' }, method: 'GET' });

/** The QR code that a store's clerk scans to redeem a booking; `id` is the order's id. */
export const bookingCode = mall<{ id: number }, { file_path: string }>('book.clerk_code', { method: 'GET' });
