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
