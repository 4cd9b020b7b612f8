import type { CouponRecord } from './coupon';
import type { MallGoods } from '../goods/goods';
import { mall } from '../../base/call';
import { moneyText } from '../../base/format';

/** A benefit of a member level. */
export interface MemberRight {
  id: number;
  pic_url: string;
  title: string;
  /** The description. */
  content: string;
}

/** A member level of the mall, which users reach by their spending. */
export interface MemberLevel {
  id: number;
  /** 1 is the lowest; users without a level have 0. */
  level: number;
  name: string;
  /** The price for members, in tenths of the usual price: "9.5". The mall chooses the goods that have such a price. */
  discount: string;
  /** The spending that is needed, in yuan. */
  money: string;
  /** The level's badge, and the background of its card. */
  pic_url: string;
  bg_pic_url: string;
  rules: string;
  rights: MemberRight[];
}

/**
 * The levels of the local mall server: name, picture, price for members in tenths of the usual one, and the spending
 * needed, in yuan.
 */
export const MEMBER_LEVELS = [
  ['银卡会员', 'silver', 9.8, 500],
  ['金卡会员', 'gold', 9.5, 1000],
  ['铂金会员', 'platinum', 9.2, 3000],
  ['钻石会员', 'diamond', 9, 8000],
  ['黑金会员', 'black', 8.8, 20_000],
] as const;

/** The highest level that a user reaches by spending `spent` cents; 0 for none. */
export const levelFor = (levels: MemberLevel[], spent: number) =>
  Math.max(0, ...levels.filter(({ money }) => spent >= Number(money) * 100).map(({ level }) => level));

/** The price for members of a level, from the usual price in cents. */
export const memberPrice = (cents: number, { discount }: Pick<MemberLevel, 'discount'>) =>
  Math.round((cents * Number(discount)) / 10);

/** The progress towards a level in percent, 100 only once it is reached; `spent` is in yuan. */
export const progressTo = ({ money }: Pick<MemberLevel, 'money'>, spent: string) =>
  Math.min(100, Math.floor((Number(spent) * 100) / Number(money)));

/** The amount that a user still has to spend to reach a level; both amounts are in yuan. */
export const missingFor = ({ money }: Pick<MemberLevel, 'money'>, spent: string) =>
  moneyText(Math.max(0, Number(money) - Number(spent)));

/**
 * A coupon for members of a level. `status` 0 means that the user can still take it. Some servers send `user_count`
 * instead: how many of these coupons the user has taken.
 */
export type LevelCoupon = Omit<CouponRecord, 'status'> &
  Partial<Pick<CouponRecord, 'status'>> & { user_count?: string };
export const isTaken = ({ status, user_count }: LevelCoupon) => Number(status ?? user_count ?? 0) > 0;

/** The user's membership, with everything that its page shows. */
export interface MemberCenter {
  /** 0 for users without a level. */
  member_level: number;
  /** If it is missing, the name is in `list`. */
  level_name?: string;
  member_pic_url: string;
  /** The user's spending on completed orders. */
  consumption_money: string;
  /** All levels, the lowest first. */
  list: MemberLevel[];
  /** 1: the mall has a balance for its users; `balance` is this user's. */
  recharge: number;
  balance: string;
  /** The coupons that members can take. */
  coupon: LevelCoupon[];
  /** Some goods that are cheaper for members. */
  goods: MallGoods[];
}

export const memberCenter = mall<void, MemberCenter>('member.index', { method: 'GET' });
