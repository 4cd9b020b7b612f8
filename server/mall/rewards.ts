import { giveCoupon } from './coupon';
import { insert, row, table, transaction } from '../base/database';
import { mallMoney, mallPoints } from '../base/payments';

/** What somebody gets for buying, for a form, for a recharge. */
export interface Reward {
  integral?: number;
  /** In cents. */
  balance?: number;
  /** Ids of coupons. */
  coupons?: number[];
}

table(`CREATE TABLE mall_rewards (
  cause TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, reward TEXT NOT NULL
);`);

/** What somebody has got for a cause, such as "order 12"; nothing where there was no reward. */
export function rewardFor(cause: string): Reward {
  const known = row<{ reward: string }>('SELECT reward FROM mall_rewards WHERE cause = ?', cause);
  return known ? (JSON.parse(known.reward) as Reward) : {};
}

/** Pays out a reward, once for each cause; belongs into the transaction of that. */
export const payOut = (account: number, cause: string, why: string, reward: Reward) =>
  transaction(() => {
    const { integral, balance, coupons = [] } = reward;
    if (!(integral || balance || coupons.length)) return;
    if (row('SELECT 1 FROM mall_rewards WHERE cause = ?', cause)) return;
    insert('mall_rewards', { cause, account, reward: JSON.stringify(reward) });
    if (integral) mallPoints.change(account, integral, why, cause);
    if (balance) mallMoney.change(account, balance, why, cause);
    for (const coupon of coupons) giveCoupon(account, coupon);
  });
