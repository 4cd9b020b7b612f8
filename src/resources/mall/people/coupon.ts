import { mall, type PageAsked } from '../../base/call';
import { timeChange } from '../../base/format';
import { CLOCKS_DIFFER } from '../../base/time';

/** 1 leaves `discount` tenths of the price, 2 takes `sub_price` off. Some answers write it as a text. */
export type CouponType = 1 | 2 | '1' | '2';

export const isDiscount = ({ type }: { type: CouponType }) => Number(type) === 1;

/** Takes something off an order of the mall that is large enough. */
export interface MallCoupon {
  id: number;
  name: string;
  type: CouponType;
  discount: string;
  sub_price: string;
  min_price: string;
  /** Until when it is good, in words. */
  expire_text?: string;
  /** For which goods, in words. */
  appoint_text?: string;
  /** 1: the caller has taken all that they may. */
  is_receive: 0 | 1;
}

/** A coupon with all that is said of it: one that can be taken, or one that somebody holds. */
export interface CouponRecord {
  /** Of one that is held, the number of the holding. */
  id: number;
  name: string;
  type: CouponType;
  discount: string;
  /** The most that a discount takes off; empty without a limit. */
  discount_limit: string;
  sub_price: string;
  min_price: string;
  /** 1: for `expire_day` days from taking it. 2: from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time?: string;
  end_time?: string;
  /** 1: for goods of the categories in `cat`. 2: for those in `goods`. 3: for all. 4: for paying in a shop. 5: for gift cards. */
  appoint_type: 1 | 2 | 3 | 4 | 5;
  cat?: { id: number; name: string }[];
  goods?: { id: number; name: string }[];
  /** How it is used. */
  rule: string;
  /** What it is for, in words. */
  content?: string;
  /** The mall's level from which on people may take it; empty for everybody. */
  level_name?: string;
  /** 0: can be taken. 1: held, and good now or later. 2: used. 3: over. 4: taken. 5: the caller's level is too low. */
  status: 0 | 1 | 2 | 3 | 4 | 5;
  /** Where it is used. */
  page_url: string;
}

/** "满99减20", "满59打9折" */
export function couponText(coupon: Pick<MallCoupon, 'type' | 'discount' | 'sub_price' | 'min_price'>) {
  const { discount, sub_price, min_price } = coupon;
  const from = Number(min_price) ? `满${Number(min_price)}` : '无门槛';
  return isDiscount(coupon) ? `${from}打${Number(discount)}折` : `${from}减${Number(sub_price)}`;
}

type Shown<K extends keyof CouponRecord> = Pick<CouponRecord, K>;

/** "¥20", "8.5折" */
export const worthText = (coupon: Shown<'type' | 'discount' | 'sub_price'>) =>
  isDiscount(coupon) ? `${Number(coupon.discount)}折` : `¥${Number(coupon.sub_price)}`;

/** From which sum on it can be used. */
export const thresholdText = ({ min_price }: Shown<'min_price'>) =>
  Number(min_price) ? `满${Number(min_price)}可用` : '无门槛使用';

/** The same for whoever is paying. */
export const usableFrom = (min_price: string) =>
  Number(min_price) ? `满${Number(min_price)}元可用` : '满任意金额可用';

/** The most that a discount takes off: "优惠上限：¥50". Where there is no limit, some answers tell 0. */
export const limitText = ({ discount_limit }: Shown<'discount_limit'>) =>
  Number(discount_limit) > 0 ? `优惠上限：¥${Number(discount_limit)}` : '';

/** How long it is good. */
export function validityText({
  expire_type,
  expire_day,
  begin_time,
  end_time,
}: Shown<'expire_type' | 'expire_day' | 'begin_time' | 'end_time'>) {
  if (expire_type === 2) return `${begin_time} - ${end_time}`;
  return expire_day > 0 ? `领取后${expire_day}天内有效` : '';
}

/** "2027.01.01" */
const couponDay = (time: string) => time.slice(0, 10).replaceAll('-', '.');

/** One that is held may be good only later on. */
export const isForLater = ({ begin_time = '' }: Shown<'begin_time'>) =>
  begin_time > timeChange(Date.now() + CLOCKS_DIFFER);

/** The days of one that is held: all of them once it is over, before that only what comes next. */
export function daysText(coupon: Shown<'begin_time' | 'end_time'>, isOver: boolean) {
  const [begin = '', end = ''] = [coupon.begin_time, coupon.end_time].map((time) => time && couponDay(time));
  if (isOver) return [begin, end].filter(Boolean).join('-');
  if (isForLater(coupon)) return `${begin} 起有效`;
  return end && `${end} 前有效`;
}

/** Why somebody can neither take nor use it now; empty where they can. */
export function whyNoUse(coupon: Shown<'status' | 'begin_time' | 'level_name'>) {
  const { status, begin_time, level_name } = coupon;
  const from = isForLater(coupon) ? `${couponDay(begin_time!)}起可用` : '';
  return ['', from, '已使用', '已过期', '已领取', `${level_name}起可领取`][status]!;
}

/** What it can be used for. */
export function scopeText({ appoint_type, cat, goods }: Shown<'appoint_type' | 'cat' | 'goods'>) {
  const names = ((appoint_type === 1 ? cat : goods) ?? []).map(({ name }) => name).join('、');
  return {
    1: `本券仅限购买${names}分类下的商品。`,
    2: `本券仅限购买${names}。`,
    3: '本券全场通用。',
    4: '本券仅限当面付活动使用。',
    5: '本券仅限礼品卡使用。',
  }[appoint_type];
}

type Asked = { coupon_id: number };
const telling = { method: 'GET' } as const;
const taking = { ...telling, changes: true } as const;

/** Answers how many more of it the caller may take. */
export const receiveCoupon = mall<Asked, { rest: number }>('coupon.receive', taking);
/** The same for the coupons of the mall's own pages. */
export const receiveShownCoupon = mall<Asked, { rest: number }>('diy.receive', taking);
/** And for those of the mall's levels, which others can't take. */
export const receiveLevelCoupon = mall<Asked, { rest: number }>('member.receive', taking);

/** One that can be taken, as it stands for the caller. */
export const couponDetail = mall<Asked, { list: CouponRecord }>('coupon.detail', {
  ...telling,
  gone: { list: '优惠券不存在' },
});

/** One that the caller holds. */
export const heldCoupon = mall<{ user_coupon_id: number }, { list: CouponRecord }>(
  'coupon.user_coupon_detail',
  { ...telling, gone: { list: '优惠券不存在' } },
);

/** All that the caller holds. 1: good. 2: used. 3: over. */
export const couponList = mall<
  PageAsked & { status: number },
  { list: CouponRecord[]; pagination: { page_count: number } }
>('coupon.index', telling);

/** A coupon that somebody has shared, and the pictures behind it: before it is taken, and then. */
export interface GivenCoupon extends CouponRecord {
  coupon_bg: string;
  receive_coupon_bg: string;
  /** Stands on one that has been taken. */
  img_finish_receiving: string;
}
export const givenCoupon = mall<Asked & { user_id: number }, GivenCoupon>('coupon.give', {
  ...taking,
  gone: '优惠券不存在',
});
