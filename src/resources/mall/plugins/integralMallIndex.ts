import { mall } from '../../base/call';
import { isPercentage, type CouponRecord } from '../people/coupon';
import type { GoodsAttr, GoodsDetail, MallPage } from '../goods/goods';

// The points mall ("integral_mall"), where users exchange the mall's points for goods and coupons.

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** The design of the top of the start page: URLs of pictures (`_bg`, `_icon`), and colours of texts (`_text`). */
interface HeadLook {
  top_bg: string;
  integral_text: string;
  integral_num_text: string;
  about_icon: string;
  exchange_icon: string;
  exchange_text: string;
  log_icon: string;
  log_text: string;
}

/** The start page of the points mall. */
export interface PointsIndex {
  banners: { pic_url: string; page_url: string; open_type?: string }[];
  setting: {
    customize: Partial<HeadLook>;
    /** Rich text. */
    rule: string;
  };
  /** The user's points; missing for visitors. */
  userInfo?: { integral: number | string };
}

const read = { method: 'GET' } as const;

export const pointsIndex = mall<void, PointsIndex>('integral_mall.index', read);

/** A coupon that can be bought with points. */
export interface PointsCoupon {
  id: number;
  /** The price in points. */
  integral_num: number;
  /** The price in yuan, in addition to the points. */
  price: Yuan;
  coupon: Pick<CouponRecord, 'type' | 'discount' | 'sub_price' | 'min_price'>;
}
export const pointsCoupons = mall<void, { list: PointsCoupon[] }>('integral_mall.coupon', read);
export const pointsCoupon = mall<
  { id: number | string },
  { detail: PointsCoupon & { coupon: CouponRecord } }
>('integral_mall.coupon_detail', { ...read, gone: { detail: '优惠券不存在' } });

/**
 * Exchanges points for a coupon. If the coupon also costs money, the answer's `id` is the payment that the user has to
 * make first. If it is 0, the user has got the coupon.
 */
export const exchangeCoupon = mall<{ id: number }, { id: number }>('integral_mall.coupon_exchange', {
  once: true,
  about: ({ id }) => id,
});

export const pointsCategories = mall<void, { list: { id: number; name: string }[] }>(
  'integral_mall.cats',
  read,
);

/** Goods with their price in points. */
export interface PointsGoodsDetail extends GoodsDetail {
  integralMallGoods: { integral_num: number };
  /** `extra` is the price of a variant in points, and the word for points: 360 积分. */
  attr: (GoodsAttr & { extra: { value: number; name: string } })[];
}
export const pointsGoodsDetail = mall<{ id: number | string }, { detail: PointsGoodsDetail }>(
  'integral_mall.goods_detail',
  { ...read, gone: { detail: '商品不存在' } },
);

/** A coupon that the user has got for points. */
export interface CouponExchange {
  id: number;
  created_at?: string;
  integralCoupon: Pick<PointsCoupon, 'integral_num' | 'price' | 'coupon'>;
}
/** An order of goods that were paid with points. */
export interface GoodsExchange {
  /** The id of the order. */
  id: number;
  order_no?: string;
  detail: {
    num?: number;
    goods_info: {
      name: string;
      /** The price of one piece. */
      goods_attr: { pic_url?: string; price: Yuan; extra: { integral_num: number } };
    };
    goods: { goodsWarehouse: { cover_pic: string } };
  }[];
}

/** The user's exchanges of points: for coupons (`type` 0), or for goods (1). */
export const pointsExchanges = mall<
  { type: number; page: number; size?: number },
  MallPage<CouponExchange | GoodsExchange>
>('integral_mall.exchange_list', read);

/** The name of a coupon: "10元优惠券" */
export const couponName = (coupon: PointsCoupon['coupon']) =>
  isPercentage(coupon) ? `${Number(coupon.discount)}折优惠券` : `${Number(coupon.sub_price)}元优惠券`;
