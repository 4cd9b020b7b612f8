import { mall } from '../base/call';

/** A kind of card or coupon that can come with some goods. */
export interface RewardKind {
  id: number;
  name: string;
  /** Empty for coupons. */
  pic_url: string;
  /** What it is good for: "满99减20" */
  text?: string;
  /** How many are left; -1 for no limit. */
  count: number;
}

/** One that comes with some goods, and how many of it. */
export interface GivenReward extends RewardKind {
  num: number;
}

/** What the pickers of cards and coupons are given, as `record`; they go back with the same when it is saved. */
export interface ChosenRewards {
  chosen: GivenReward[];
}

export const cardsToGive = mall<void, { list: RewardKind[] }>('app_admin.card', { method: 'GET' });
export const couponsToGive = mall<void, { list: RewardKind[] }>('app_admin.coupon', { method: 'GET' });

/** Whether there are enough for one more entry beside those that are chosen already. */
export const areEnough = ({ id, count }: RewardKind, num: number, others: GivenReward[]) =>
  count < 0 || others.reduce((sum, one) => (one.id === id ? sum + one.num : sum), num) <= count;
