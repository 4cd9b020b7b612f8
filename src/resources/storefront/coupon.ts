import { own, type Found, type PageAsked } from '../base/call';

/** Takes something off an order that is large enough. */
export interface GoodsCoupon {
  id: number;
  type: number | string;
  shopId: number;
  /** "1" can be used. */
  state: string;
  /** From which amount on, and how much comes off; in yuan. */
  withAmount: number;
  usedAmount: number;
  /** For which goods, in words. */
  appointText?: string;
  /** How many of it one person may have, and how many the caller has had. */
  limitNum?: number;
  have_Receive: number;
  /** How many days it is good once it is taken; empty for one that ends on a day. */
  validDay?: number | string | null;
  endTime?: string | null;
  /** For one that the caller holds. */
  goodsCouponUserEntities?: { createTime: string; overTime: string; userId: number };
}

const day = (time?: string | null) => (time ?? '').slice(0, 10).replaceAll('-', '.');

/** Until when a coupon is good, as its ticket says it. */
export function validityText({ validDay, endTime, goodsCouponUserEntities: held }: GoodsCoupon) {
  if (held) return `${day(held.createTime)}-${day(held.overTime)}`;
  return Number(validDay) ? `领取后${validDay}天内有效` : `${day(endTime)}前有效`;
}

/** Nobody takes more of it. */
export const allTaken = ({ have_Receive, limitNum }: GoodsCoupon) => have_Receive >= Number(limitNum);

/** Whether a coupon counts for an amount in the same unit; it never pays for everything. */
export const couponHolds = (
  { withAmount, usedAmount }: Pick<GoodsCoupon, 'withAmount' | 'usedAmount'>,
  amount: number,
) => amount >= withAmount && amount > usedAmount;

/** Those that hold for an amount come first, and what takes the most off before the others. */
export const byWorth = (coupons: GoodsCoupon[], yuan: number) =>
  [...coupons].sort(
    (one, other) =>
      Number(couponHolds(other, yuan)) - Number(couponHolds(one, yuan)) || other.usedAmount - one.usedAmount,
  );

export const bestCoupon = (coupons: GoodsCoupon[], yuan: number) =>
  byWorth(coupons, yuan).find((one) => couponHolds(one, yuan));

/** The coupons for some goods, with the caller's own count. */
export const goodsCoupons = own<{ id: number | string }, GoodsCoupon[]>('/coupon/getAllCurrentGoodsCoupon');

/** Some servers know the caller by the token in the body. */
export const takeCoupon = own<Pick<GoodsCoupon, 'id' | 'type' | 'shopId'> & { token: string }>(
  '/coupon/getUserGoodsCoupon',
  { once: true, about: ({ id }) => id },
);

/** The caller's coupons that hold for all of these goods. */
export const orderCoupons = own<{ id: number | string }[], GoodsCoupon[]>('/coupon/getOrderAllGoodsCoupon');

/** What the caller can still take. */
export const couponCentre = own<{ type: 1 } & PageAsked, Found<GoodsCoupon>>(
  '/coupon/getGoodsCoupon/:page/:size',
);

/** The caller's own: "1" can be used, "2" were, "0" came to their end. Each stands in a list of its own. */
export const heldCoupons = own<{ state: '1' | '2' | '0' }, { lastPage: number; list: GoodsCoupon[][] }>(
  '/coupon/getCurrentGoodsCoupon/1/100',
);
