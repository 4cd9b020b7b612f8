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

/**
 * The purse with the money that a user has earned in a role, at one stage. Its text is the refusal if a user wants to
 * have more paid out than is there.
 */
export const earnedPurse = (role: Earning, stage: Stage) => purse(`${role} ${stage}`, '可提现金额不足');

/** Moves money from one stage to another; `cause` is the reference of what has moved it: "order 12", "cash 3". */
export function moveEarned(
  role: Earning,
  account: number,
  cents: number,
  [from, to]: [from: Stage, to: Stage],
  cause: string,
) {
  if (!cents) return;
  // The log of each purse names the other stage.
  earnedPurse(role, from).change(account, -cents, to, cause);
  earnedPurse(role, to).change(account, cents, from, cause);
}

/** A user's cents at each stage. */
export const earnedBy = (role: Earning, account: number) =>
  Object.fromEntries(stages.map((stage) => [stage, earnedPurse(role, stage).balance(account)])) as Record<
    Stage,
    number
  >;
