import { mall, type PageAsked } from '../../base/call';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { StoreRecord } from '../goods/store';
import type { StoreProfile } from './storePage';

/** A merchant's store, as the pages of its goods show it. */
export interface MerchantRecord {
  id: number;
  name?: string;
  description?: string;
  /** The phone number for customers. */
  mobile: string;
  /**
   * The place of business; the first one if there are several. `cover_url` is the store's logo, and `pic_url` has
   * photos of the place.
   */
  store: Pick<
    StoreProfile,
    'name' | 'cover_url' | 'address' | 'latitude' | 'longitude' | 'mobile' | 'hours'
  > &
    Partial<Pick<StoreRecord, 'pic_url'>>;
  goods_count?: number;
  /** The number of pieces sold. */
  order_goods_count?: number;
  favorite_count: number;
  /** 1: the user follows the store. */
  is_favorite: 0 | 1;
  /** "350m"; missing if the user's position is unknown. */
  distance?: string;
}

/** The `service_type` of a merchant: how customers contact them. */
export const WEB_CHAT = 1;
export const PHONE_CALL = 2;

/** How customers contact a merchant. */
export interface MerchantSetting {
  /** 0: not at all, 1: by a chat on the web, 2: by phone. */
  service_type: 0 | 1 | 2;
  web_service_url: string;
  /** Replaces the usual icon. */
  web_service_pic: string;
}

export interface MerchantInFull {
  detail: MerchantRecord;
  mchSetting: MerchantSetting;
}

/** The user's position is in wgs84; 0 and 0 if it is unknown. */
export const merchantDetail = mall<
  { id: number | string; latitude: number | string; longitude: number | string },
  MerchantInFull
>('mch.detail', { gone: '店铺不存在', method: 'GET' });

/** Loads goods of this merchant. */
export const merchantGoodsDetail = mall<
  { id: number | string; mch_id: number | string },
  { detail: GoodsDetail }
>('mch.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/**
 * The filter for all goods of a merchant, in all categories. `sort` 2 and `sort_type` 0 list the newest first.
 * `mch_status` is a fixed value of this call: it has no meaning for the app.
 */
export const ALL_GOODS = { sort: 2, mch_status: 2, cat_id: 0, sort_type: 0 } as const;
export const merchantGoods = mall<
  typeof ALL_GOODS & PageAsked & { mch_id: number | string },
  MallPage<MallGoods>
>('mch.goods', { method: 'GET' });

/** The design of the page about a store; sizes are in `rpx`. */
export interface AboutLook {
  /** The background: a colour, or with `has_bg` 1 the picture `bg_pic`. */
  bg_color: string;
  has_bg: 0 | 1;
  bg_pic: string;
  /** "top": a short arch at the top of the page, "all": the whole page. */
  bg_style: string;
  /** 2: always a short arch. */
  basic_style: number;
  shop_logo_size: number;
  shop_logo_radius: number;
  /** The card with the texts about the store. */
  card_top: number;
  card_left_right: number;
  card_radius: number;
  /** The labels on the card, and their values. */
  info_title_color: string;
  info_title_font: number;
  info_content_color: string;
  info_content_font: number;
  /** The button to contact the store. */
  customer_top: number;
  customer_left_right: number;
  customer_height: number;
}

/**
 * Whether the background is a short arch at the top of the page; otherwise it covers the whole page. Only a picture can
 * do that: a plain colour (`has_bg` 0) is always an arch.
 */
export const isArch = ({ bg_style, basic_style, has_bg }: AboutLook) =>
  bg_style === 'top' || basic_style === 2 || has_bg === 0;

/** The description of a merchant's store, with the page's design. */
export const merchantAbout = mall<{ mch_id: number | string }, AboutLook & { mch: StoreProfile }>(
  'mch.store_reflection',
  { gone: { mch: '店铺不存在' }, method: 'GET' },
);
