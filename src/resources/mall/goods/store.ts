import { mall } from '../../base/call';

/** A shop of the mall that one can walk into. */
export interface StoreRecord {
  id: number;
  name: string;
  cover_url: string;
  pic_url: { pic_url: string }[];
  /** Stars, 0 to 5. */
  score: number;
  business_hours: string;
  mobile: string;
  address: string;
  latitude: string;
  longitude: string;
  /** Rich text. */
  description: string;
  /** "350.00m"; empty where nobody knows where the person is. */
  distance: string;
}

export const storeDetail = mall<{ id: number | string }, { list: StoreRecord }>('store.detail', {
  gone: { list: '门店不存在' },
  method: 'GET',
});
