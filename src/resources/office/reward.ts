import { mall } from '../base/call';

/** A kind of card or coupon that buyers can get with some goods. */
export interface RewardKind {
  id: number;
  name: string;
  /** Empty for coupons. */
  pic_url: string;
  /** The coupon's value: "满99减20" */
  text?: string;
  /** The number that is left; -1 for no limit. */
  count: number;
}

/** A card or coupon that comes with the goods, and its quantity. */
export interface GivenReward extends RewardKind {
  num: number;
}

/** The record that the pickers of cards and coupons get, and return with the new choice. */
export interface ChosenRewards {
  chosen: GivenReward[];
}

export const cardsToGive = mall<void, { list: RewardKind[] }>('app_admin.card', { method: 'GET' });
export const couponsToGive = mall<void, { list: RewardKind[] }>('app_admin.coupon', { method: 'GET' });

/** Whether `num` of this card or coupon are left, besides those that the goods' other rewards (`others`) give away. */
export const areEnoughLeft = ({ id, count }: RewardKind, num: number, others: GivenReward[]) =>
  count < 0 || others.reduce((sum, one) => (one.id === id ? sum + one.num : sum), num) <= count;
