import { mall } from '../base/call';

/** Takes something off an order of the mall that is large enough. */
export interface MallCoupon {
  id: number;
  name: string;
  /** "1" leaves `discount` tenths of the price, "2" takes `sub_price` off. */
  type: '1' | '2';
  discount: string;
  sub_price: string;
  min_price: string;
  /** Until when it is good, in words. */
  expire_text: string;
  /** For which goods, in words. */
  appoint_text: string;
  /** 1: the caller has taken all that they may. */
  is_receive: 0 | 1;
}

/** A coupon with all that is said of it: one that can be taken, or one that somebody holds. */
export interface CouponRecord {
  /** Of one that is held, the number of the holding. */
  id: number;
  name: string;
  /** 1 leaves `discount` tenths of the price, 2 takes `sub_price` off. */
  type: 1 | 2;
  discount: string;
  /** The most that a discount takes off; empty without a limit. */
  discount_limit: string;
  sub_price: string;
  min_price: string;
  /** 1: for `expire_day` days from taking it. 2: from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time: string;
  end_time: string;
  /** 1: for goods of the categories in `cat`. 2: for those in `goods`. 3: for all. 4: for paying in a shop. 5: for gift cards. */
  appoint_type: 1 | 2 | 3 | 4 | 5;
  cat: { id: number; name: string }[];
  goods: { id: number; name: string }[];
  /** How it is used. */
  rule: string;
  /** What it is for, in words. */
  content: string;
  /** 0: can be taken. 1: held, and good. 2: used. 3: over. 4: taken. */
  status: 0 | 1 | 2 | 3 | 4;
  /** Where it is used. */
  page_url: string;
}

/** "满99减20", "满59打9折" */
export function couponText({
  type,
  discount,
  sub_price,
  min_price,
}: Pick<MallCoupon, 'type' | 'discount' | 'sub_price' | 'min_price'>) {
  const from = Number(min_price) ? `满${Number(min_price)}` : '无门槛';
  return type === '1' ? `${from}打${Number(discount)}折` : `${from}减${Number(sub_price)}`;
}

/** Answers how many more of it the caller may take. */
export const receiveCoupon = mall<{ coupon_id: number }, { rest: number }>('coupon.receive', {
  method: 'GET',
});
/** The same for the coupons of the mall's own pages. */
export const receiveShownCoupon = mall<{ coupon_id: number }, { rest: number }>('diy.receive', {
  method: 'GET',
});
