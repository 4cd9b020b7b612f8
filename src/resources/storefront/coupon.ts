import { own, type Found, type PageAsked } from '../base/call';

/** A coupon: a discount for orders from a certain amount on. */
export interface GoodsCoupon {
  id: number;
  /** A code of the server, which the app only sends back when the user takes the coupon. */
  type: number | string;
  shopId: number;
  /** "1": it can be used, "2": the user has used it, "0": it has expired. */
  state: string;
  /** The minimum amount of an order, and the discount; in yuan. */
  withAmount: number;
  usedAmount: number;
  /** The goods that the coupon is for, in words. */
  appointText?: string;
  /** How many of these coupons each user may take, and how many the user has taken. */
  limitNum?: number;
  have_Receive: number;
  /** The number of days that it is valid after it was taken; empty if it ends at `endTime`. */
  validDay?: number | string | null;
  endTime?: string | null;
  /** Set if the user holds the coupon. */
  goodsCouponUserEntities?: { createTime: string; overTime: string; userId: number };
}

const dottedDay = (time?: string | null) => (time ?? '').slice(0, 10).replaceAll('-', '.');

/** A coupon's period of validity, as its ticket shows it. */
export function validityText({ validDay, endTime, goodsCouponUserEntities: held }: GoodsCoupon) {
  if (held) return `${dottedDay(held.createTime)}-${dottedDay(held.overTime)}`;
  return Number(validDay) ? `领取后${validDay}天内有效` : `${dottedDay(endTime)}前有效`;
}

/** Whether the user has taken as many of these coupons as allowed; false if the server hasn't sent a limit. */
export const isLimitReached = ({ have_Receive, limitNum }: GoodsCoupon) => have_Receive >= Number(limitNum);

/**
 * Whether a coupon can be used for an order of this amount, in yuan like the coupon's. It never pays the whole order.
 */
export const isCouponUsable = (
  { withAmount, usedAmount }: Pick<GoodsCoupon, 'withAmount' | 'usedAmount'>,
  amount: number,
) => amount >= withAmount && amount > usedAmount;

/** Sorts coupons: those that can be used for this amount first, by the largest discount. */
export const sortCoupons = (coupons: GoodsCoupon[], yuan: number) =>
  [...coupons].sort(
    (one, other) =>
      Number(isCouponUsable(other, yuan)) - Number(isCouponUsable(one, yuan)) ||
      other.usedAmount - one.usedAmount,
  );

export const bestCoupon = (coupons: GoodsCoupon[], yuan: number) =>
  sortCoupons(coupons, yuan).find((one) => isCouponUsable(one, yuan));

/** The coupons for some goods, each with the number that the user has taken. */
export const goodsCoupons = own<{ id: number | string }, GoodsCoupon[]>('/coupon/getAllCurrentGoodsCoupon');

/** Takes a coupon. Some servers identify the user by the `token` in the body. */
export const takeCoupon = own<Pick<GoodsCoupon, 'id' | 'type' | 'shopId'> & { token: string }>(
  '/coupon/getUserGoodsCoupon',
  { once: true, about: ({ id }) => id },
);

/** The user's coupons that can be used for all of these goods. */
export const orderCoupons = own<{ id: number | string }[], GoodsCoupon[]>('/coupon/getOrderAllGoodsCoupon');

/** The coupons that the user can still take; `type` is always 1. */
export const couponCentre = own<{ type: 1 } & PageAsked, Found<GoodsCoupon>>(
  '/coupon/getGoodsCoupon/:page/:size',
);

/**
 * The user's coupons: "1" usable, "2" used, "0" expired. Each coupon comes in a list of its own. The path asks for the
 * first hundred.
 */
export const heldCoupons = own<{ state: '1' | '2' | '0' }, { lastPage: number; list: GoodsCoupon[][] }>(
  '/coupon/getCurrentGoodsCoupon/1/100',
);
