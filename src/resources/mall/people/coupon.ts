import { mall, type PageAsked } from '../../base/call';
import { timeChange } from '../../base/format';
import { CLOCK_TOLERANCE } from '../../base/time';

/** 1: the price falls to `discount` tenths, 2: it falls by `sub_price` yuan. Some answers have the code as a text. */
export type CouponType = 1 | 2 | '1' | '2';

/** Whether the coupon takes off a percentage (1), and not a fixed sum (2). */
export const isPercentage = ({ type }: { type: CouponType }) => Number(type) === 1;

/** A coupon for orders in the mall that reach `min_price`. */
export interface MallCoupon {
  id: number;
  name: string;
  type: CouponType;
  discount: string;
  sub_price: string;
  min_price: string;
  /** The period of validity, in words. */
  expire_text?: string;
  /** The goods that it is for, in words. */
  appoint_text?: string;
  /** 1: the user has taken as many as allowed. */
  is_receive: 0 | 1;
}

/** A coupon with all details: either one that can be taken, or one that the user holds. */
export interface CouponRecord {
  /** For a coupon that the user holds, the id of that single coupon. */
  id: number;
  name: string;
  type: CouponType;
  discount: string;
  /** The maximum discount; empty for no limit. */
  discount_limit: string;
  sub_price: string;
  min_price: string;
  /** 1: valid for `expire_day` days after it was taken, 2: from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time?: string;
  end_time?: string;
  /**
   * 1: for goods of the categories in `cat`, 2: for those in `goods`, 3: for all, 4: for payments in a shop, 5: for
   * gift cards.
   */
  appoint_type: 1 | 2 | 3 | 4 | 5;
  cat?: { id: number; name: string }[];
  goods?: { id: number; name: string }[];
  /** The terms of use. */
  rule: string;
  /** The goods or payments that it is for, in words. */
  content?: string;
  /** The member level that is needed to take it; empty for none. */
  level_name?: string;
  /**
   * 0: can be taken, 1: held, and valid now or later, 2: used, 3: expired, 4: taken already, 5: the user's level is too
   * low.
   */
  status: 0 | 1 | 2 | 3 | 4 | 5;
  /** The page where it can be used. */
  page_url: string;
}

/** A coupon in short: "满99减20", "满59打9折" */
export function couponText(coupon: Pick<MallCoupon, 'type' | 'discount' | 'sub_price' | 'min_price'>) {
  const { discount, sub_price, min_price } = coupon;
  const from = Number(min_price) ? `满${Number(min_price)}` : '无门槛';
  return isPercentage(coupon) ? `${from}打${Number(discount)}折` : `${from}减${Number(sub_price)}`;
}

type Fields<K extends keyof CouponRecord> = Pick<CouponRecord, K>;

/** The discount: "¥20", "8.5折" */
export const worthText = (coupon: Fields<'type' | 'discount' | 'sub_price'>) =>
  isPercentage(coupon) ? `${Number(coupon.discount)}折` : `¥${Number(coupon.sub_price)}`;

/** The minimum amount of the order. */
export const thresholdText = ({ min_price }: Fields<'min_price'>) =>
  Number(min_price) ? `满${Number(min_price)}可用` : '无门槛使用';

/** The minimum amount of the order, in the words of the checkout page. */
export const usableFrom = (min_price: string) =>
  Number(min_price) ? `满${Number(min_price)}元可用` : '满任意金额可用';

/** The maximum discount: "优惠上限：¥50". Some answers send 0 for no limit. */
export const limitText = ({ discount_limit }: Fields<'discount_limit'>) =>
  Number(discount_limit) > 0 ? `优惠上限：¥${Number(discount_limit)}` : '';

/** The period of validity. */
export function validityText({
  expire_type,
  expire_day,
  begin_time,
  end_time,
}: Fields<'expire_type' | 'expire_day' | 'begin_time' | 'end_time'>) {
  if (expire_type === 2) return `${begin_time} - ${end_time}`;
  return expire_day > 0 ? `领取后${expire_day}天内有效` : '';
}

/** "2027.01.01" */
const couponDay = (time: string) => time.slice(0, 10).replaceAll('-', '.');

/** Whether a coupon becomes valid only later. The tolerance is for phones whose clock is slow. */
export const isForLater = ({ begin_time = '' }: Fields<'begin_time'>) =>
  begin_time > timeChange(Date.now() + CLOCK_TOLERANCE);

/** The validity of a coupon that the user holds: the whole period if it has expired, else only the next date. */
export function daysText(coupon: Fields<'begin_time' | 'end_time'>, hasExpired: boolean) {
  const [begin = '', end = ''] = [coupon.begin_time, coupon.end_time].map((time) => time && couponDay(time));
  if (hasExpired) return [begin, end].filter(Boolean).join('-');
  if (isForLater(coupon)) return `${begin} 起有效`;
  return end && `${end} 前有效`;
}

/** The reason why the user can neither take nor use the coupon now; empty if they can. */
export function whyNoUse(coupon: Fields<'status' | 'begin_time' | 'level_name'>) {
  const { status, begin_time, level_name } = coupon;
  const notValidYet = isForLater(coupon) ? `${couponDay(begin_time!)}起可用` : '';
  // In the order of the `status` codes.
  return ['', notValidYet, '已使用', '已过期', '已领取', `${level_name}起可领取`][status]!;
}

/** The goods or payments that the coupon is for. */
export function scopeText({ appoint_type, cat, goods }: Fields<'appoint_type' | 'cat' | 'goods'>) {
  const names = ((appoint_type === 1 ? cat : goods) ?? []).map(({ name }) => name).join('、');
  return {
    1: `本券仅限购买${names}分类下的商品。`,
    2: `本券仅限购买${names}。`,
    3: '本券全场通用。',
    4: '本券仅限当面付活动使用。',
    5: '本券仅限礼品卡使用。',
  }[appoint_type];
}

/** `coupon_id` is the id of a kind of coupon, not of a single one that a user holds. */
type Asked = { coupon_id: number };
// All calls about coupons are sent by GET, even those by which a user takes one.
const reading = { method: 'GET' } as const;
const taking = { ...reading, changes: true } as const;

/** Takes a coupon, and answers how many more of them the user may take. */
export const receiveCoupon = mall<Asked, { rest: number }>('coupon.receive', taking);
/** Takes a coupon from one of the operator's pages. */
export const receiveShownCoupon = mall<Asked, { rest: number }>('diy.receive', taking);
/** Takes a coupon that is only for members of a level. */
export const receiveLevelCoupon = mall<Asked, { rest: number }>('member.receive', taking);

/** Loads one coupon that can be taken, in the field `list`. Its `status` is that for this user. */
export const couponDetail = mall<Asked, { list: CouponRecord }>('coupon.detail', {
  ...reading,
  gone: { list: '优惠券不存在' },
});

/** Loads one coupon that the user holds, in the field `list`. */
export const heldCoupon = mall<{ user_coupon_id: number }, { list: CouponRecord }>(
  'coupon.user_coupon_detail',
  { ...reading, gone: { list: '优惠券不存在' } },
);

/** The user's coupons, by `status` 1: valid, 2: used, 3: expired. */
export const couponList = mall<
  PageAsked & { status: number },
  { list: CouponRecord[]; pagination: { page_count: number } }
>('coupon.index', reading);

/** A coupon that another user has shared. */
export interface GivenCoupon extends CouponRecord {
  /** The background until the user has taken the coupon. */
  coupon_bg: string;
  /** The background after that. */
  receive_coupon_bg: string;
  /** The stamp on a coupon that has been taken. */
  img_finish_receiving: string;
}
/**
 * Loads a coupon that the user with `user_id` has shared; `receiveCoupon` then takes the coupon. The local server
 * changes nothing here. This call still counts as one that takes a coupon (`taking`), in case other servers do that.
 */
export const givenCoupon = mall<Asked & { user_id: number }, GivenCoupon>('coupon.give', {
  ...taking,
  gone: '优惠券不存在',
});
