import { mall, type PageAsked } from '../../base/call';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { StoreRecord } from '../goods/store';
import type { StoreFace } from './storePage';

/** A merchant's store, as pages about its goods tell of it. */
export interface MerchantRecord {
  id: number;
  name?: string;
  description?: string;
  /** Whom one calls. */
  mobile: string;
  /** Where one finds it: the first of its places. */
  store: Pick<StoreFace, 'name' | 'cover_url' | 'address' | 'latitude' | 'longitude' | 'mobile' | 'hours'> &
    Partial<Pick<StoreRecord, 'pic_url'>>;
  goods_count?: number;
  /** Pieces. */
  order_goods_count?: number;
  favorite_count: number;
  /** 1: the caller follows it. */
  is_favorite: 0 | 1;
  /** "350m"; missing where nobody knows where the person is. */
  distance?: string;
}

/** How one asks a merchant: 0 not at all, 1 in a chat on the web, 2 by phone. */
export interface MerchantSetting {
  service_type: 0 | 1 | 2;
  web_service_url: string;
  /** In place of the usual icon. */
  web_service_pic: string;
}

export interface MerchantInFull {
  detail: MerchantRecord;
  mchSetting: MerchantSetting;
}

/** The position is in wgs84; 0 and 0 stand for none. */
export const merchantDetail = mall<
  { id: number | string; latitude: number | string; longitude: number | string },
  MerchantInFull
>('mch.detail', { gone: '店铺不存在', method: 'GET' });

/** Goods of this merchant alone. */
export const merchantGoodsDetail = mall<
  { id: number | string; mch_id: number | string },
  { detail: GoodsDetail }
>('mch.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/** All that a merchant offers, the newest first. */
export const ALL_GOODS = { sort: 2, mch_status: 2, cat_id: 0, sort_type: 0 } as const;
export const merchantGoods = mall<
  typeof ALL_GOODS & PageAsked & { mch_id: number | string },
  MallPage<MallGoods>
>('mch.goods', { method: 'GET' });

/** How a store's own words about itself look; sizes are layout units. */
export interface AboutLook {
  /** Behind the top of the page; with `has_bg` 1 the picture fills it. */
  bg_color: string;
  has_bg: 0 | 1;
  bg_pic: string;
  bg_style: string;
  basic_style: number;
  shop_logo_size: number;
  shop_logo_radius: number;
  card_top: number;
  card_left_right: number;
  card_radius: number;
  info_title_color: string;
  info_title_font: number;
  info_content_color: string;
  info_content_font: number;
  customer_top: number;
  customer_left_right: number;
  customer_height: number;
}

/** The ground ends in a short arch; otherwise it reaches down the whole page. */
export const isArch = ({ bg_style, basic_style, has_bg }: AboutLook) =>
  bg_style === 'top' || basic_style === 2 || has_bg === 0;

export const merchantAbout = mall<{ mch_id: number | string }, AboutLook & { mch: StoreFace }>(
  'mch.store_reflection',
  { gone: { mch: '店铺不存在' }, method: 'GET' },
);
