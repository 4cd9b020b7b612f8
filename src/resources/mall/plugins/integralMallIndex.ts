import { mall } from '../../base/call';
import { isDiscount, type CouponRecord } from '../people/coupon';
import type { GoodsAttr, GoodsDetail, MallPage } from '../goods/goods';

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** How an operator dresses the head of the points mall: pictures, and colours of words. */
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

export interface PointsIndex {
  banners: { pic_url: string; page_url: string; open_type?: string }[];
  setting: {
    customize: Partial<HeadLook>;
    /** Rich text. */
    rule: string;
  };
  /** What the caller has; visitors have nothing. */
  userInfo?: { integral: number | string };
}

const telling = { method: 'GET' } as const;

export const pointsIndex = mall<void, PointsIndex>('integral_mall.index', telling);

/** A coupon that can be had for points. */
export interface PointsCoupon {
  id: number;
  integral_num: number;
  /** Money on top of that. */
  price: Yuan;
  coupon: Pick<CouponRecord, 'type' | 'discount' | 'sub_price' | 'min_price'>;
}
export const pointsCoupons = mall<void, { list: PointsCoupon[] }>('integral_mall.coupon', telling);
export const pointsCoupon = mall<
  { id: number | string },
  { detail: PointsCoupon & { coupon: CouponRecord } }
>('integral_mall.coupon_detail', { ...telling, gone: { detail: '优惠券不存在' } });

/** Takes the points and gives the coupon. With money on top both happen once the payment `id` is made. */
export const exchangeCoupon = mall<{ id: number }, { id: number }>('integral_mall.coupon_exchange', {
  once: true,
  about: ({ id }) => id,
});

export const pointsCategories = mall<void, { list: { id: number; name: string }[] }>(
  'integral_mall.cats',
  telling,
);

export interface PointsGoodsDetail extends GoodsDetail {
  integralMallGoods: { integral_num: number };
  /** `extra` is what a kind costs, and the word for that: 360 积分. */
  attr: (GoodsAttr & { extra: { value: number; name: string } })[];
}
export const pointsGoodsDetail = mall<{ id: number | string }, { detail: PointsGoodsDetail }>(
  'integral_mall.goods_detail',
  { ...telling, gone: { detail: '商品不存在' } },
);

export interface CouponExchange {
  id: number;
  created_at?: string;
  integralCoupon: Pick<PointsCoupon, 'integral_num' | 'price' | 'coupon'>;
}
export interface GoodsExchange {
  /** Of the order. */
  id: number;
  order_no?: string;
  detail: {
    num?: number;
    goods_info: {
      name: string;
      /** Of one piece. */
      goods_attr: { pic_url?: string; price: Yuan; extra: { integral_num: number } };
    };
    goods: { goodsWarehouse: { cover_pic: string } };
  }[];
}

/** What the caller has had for points. `type` 0: coupons. 1: goods. */
export const pointsExchanges = mall<
  { type: number; page: number; size?: number },
  MallPage<CouponExchange | GoodsExchange>
>('integral_mall.exchange_list', telling);

/** "10元优惠券" */
export const couponName = (coupon: PointsCoupon['coupon']) =>
  isDiscount(coupon) ? `${Number(coupon.discount)}折优惠券` : `${Number(coupon.sub_price)}元优惠券`;
