import type { CouponRecord } from './coupon';
import type { MallGoods } from '../goods/goods';
import { mall } from '../../base/call';
import { moneyText } from '../../base/format';

/** What somebody has from one of the mall's levels. */
export interface MemberRight {
  id: number;
  pic_url: string;
  title: string;
  /** In words. */
  content: string;
}

/** A level of the mall: whoever has bought for enough reaches it. */
export interface MemberLevel {
  id: number;
  /** From 1 on; people without one are at 0. */
  level: number;
  name: string;
  /** Tenths of the price that members pay for goods that are marked: "9.5". */
  discount: string;
  /** From how much on, in yuan. */
  money: string;
  /** Its badge, and the scene on its card. */
  pic_url: string;
  bg_pic_url: string;
  rules: string;
  rights: MemberRight[];
}

/** The mall's levels: what members pay, in tenths of the price, and for how much one has to buy, in yuan. */
export const LEVELS = [
  ['银卡会员', 'silver', 9.8, 500],
  ['金卡会员', 'gold', 9.5, 1000],
  ['铂金会员', 'platinum', 9.2, 3000],
  ['钻石会员', 'diamond', 9, 8000],
  ['黑金会员', 'black', 8.8, 20_000],
] as const;

/** The highest level that one reaches by buying for so many cents; 0 for none. */
export const levelFor = (levels: MemberLevel[], spent: number) =>
  Math.max(0, ...levels.filter(({ money }) => spent >= Number(money) * 100).map(({ level }) => level));

/** What members of a level pay for marked goods, in cents. */
export const memberPrice = (cents: number, { discount }: Pick<MemberLevel, 'discount'>) =>
  Math.round((cents * Number(discount)) / 10);

/** How much of the way to a level is done, in percent: 100 only once it is reached. */
export const progressTo = ({ money }: Pick<MemberLevel, 'money'>, spent: string) =>
  Math.min(100, Math.floor((Number(spent) * 100) / Number(money)));

/** What somebody who has spent so much has to spend on top, in yuan. */
export const missingFor = ({ money }: Pick<MemberLevel, 'money'>, spent: string) =>
  moneyText(Math.max(0, Number(money) - Number(spent)));

/** A coupon for people of a level. Some servers say just how many of it the caller has taken. */
export type LevelCoupon = Omit<CouponRecord, 'status'> &
  Partial<Pick<CouponRecord, 'status'>> & { user_count?: string };
export const isTaken = ({ status, user_count }: LevelCoupon) => Number(status ?? user_count ?? 0) > 0;

/** What somebody has to do with the mall's levels. */
export interface MemberCenter {
  /** 0 for those without one. */
  member_level: number;
  /** Else the level says its name, or the record of who has none. */
  level_name?: string;
  member_pic_url: string;
  /** What they have paid for finished orders. */
  consumption_money: string;
  /** All that there are, the lowest first. */
  list: MemberLevel[];
  /** 1: the mall has a balance, and this is theirs. */
  recharge: number;
  balance: string;
  coupon: LevelCoupon[];
  /** Some of what members get cheaper. */
  goods: MallGoods[];
}

export const memberCenter = mall<void, MemberCenter>('member.index', { method: 'GET' });
