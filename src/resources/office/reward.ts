/** A kind of card or coupon that comes with some goods. */
export interface GivenReward {
  id: number;
  name: string;
  pic_url: string;
  /** How many are left; -1 for no limit. */
  count: number;
  /** How many one gets. */
  num: number;
}

/** What the pickers of cards and coupons are given, as `record`; they go back with the same when it is saved. */
export interface ChosenRewards {
  chosen: GivenReward[];
}
