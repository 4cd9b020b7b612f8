import { mall } from '../../base/call';

/** A store of the mall that customers can visit. */
export interface StoreRecord {
  id: number;
  name: string;
  /** The picture in lists of stores. */
  cover_url: string;
  /** The pictures on the store's own page. */
  pic_url: { pic_url: string }[];
  /** The rating in stars, 0 to 5. */
  score: number;
  business_hours: string;
  mobile: string;
  address: string;
  latitude: string;
  longitude: string;
  /** Rich text. */
  description: string;
  /** "350.00m"; empty if the user's position is unknown. */
  distance: string;
}

/** A single store, although the field is named `list`. */
export const storeDetail = mall<{ id: number | string }, { list: StoreRecord }>('store.detail', {
  gone: { list: '门店不存在' },
  method: 'GET',
});
