import { purse } from '../../base/purses';
import type { Earning } from '@/resources/mall/earning/earning';

/**
 * The stages of money that users earn in the mall: "pending" until the order can't be refunded any more, "free" to be
 * cashed out, "held" for a cash-out that the office hasn't paid yet, and "paid" out. Each change has to be within the
 * transaction of its cause.
 */
const stages = ['pending', 'free', 'held', 'paid'] as const;
type Stage = (typeof stages)[number];

export const earned = (as: Earning, stage: Stage) => purse(`${as} ${stage}`, '可提现金额不足');

/** Moves money from one stage to another; `cause` is the reference of what has moved it: "order 12", "cash 3". */
export function moveEarned(as: Earning, account: number, cents: number, way: [Stage, Stage], cause: string) {
  const [from, to] = way;
  if (!cents) return;
  earned(as, from).change(account, -cents, to, cause);
  earned(as, to).change(account, cents, from, cause);
}

/** A user's cents at each stage. */
export const earnedBy = (as: Earning, account: number) =>
  Object.fromEntries(stages.map((stage) => [stage, earned(as, stage).balance(account)])) as Record<
    Stage,
    number
  >;
