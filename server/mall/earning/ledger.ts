import { purse } from '../../base/purses';
import type { Earning } from '@/resources/mall/earning/earning';

/**
 * The stages of money that users earn in the mall. Each change has to be within the transaction of its cause.
 *
 * - pending: the order can still be refunded.
 * - free: the user can have it paid out.
 * - held: the user has asked for that, and the office hasn't paid yet.
 * - paid: it was paid out.
 */
const stages = ['pending', 'free', 'held', 'paid'] as const;
type Stage = (typeof stages)[number];

/** The purse with a user's money at one stage; `as` is the role in which they have earned it. */
export const earnedPurse = (as: Earning, stage: Stage) => purse(`${as} ${stage}`, '可提现金额不足');

/** Moves money from one stage to another; `cause` is the reference of what has moved it: "order 12", "cash 3". */
export function moveEarned(as: Earning, account: number, cents: number, way: [Stage, Stage], cause: string) {
  const [from, to] = way;
  if (!cents) return;
  earnedPurse(as, from).change(account, -cents, to, cause);
  earnedPurse(as, to).change(account, cents, from, cause);
}

/** A user's cents at each stage. */
export const earnedBy = (as: Earning, account: number) =>
  Object.fromEntries(stages.map((stage) => [stage, earnedPurse(as, stage).balance(account)])) as Record<
    Stage,
    number
  >;
