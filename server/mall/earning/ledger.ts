import { purse } from '../../base/purses';
import type { Earning } from '@/resources/mall/earning/earning';

/**
 * All money that people earn in the mall, on its way to them: "pending" until nothing of the order can be given back,
 * "free", "held" for somebody who has asked for it, and "paid" out. Each step belongs into the transaction of its cause.
 */
const stages = ['pending', 'free', 'held', 'paid'] as const;
type Stage = (typeof stages)[number];

export const earned = (as: Earning, stage: Stage) => purse(`${as} ${stage}`, '可提现金额不足');

/** Moves money from one stage to another; `cause` names what has done it: "order 12", "cash 3". */
export function moveEarned(as: Earning, account: number, cents: number, way: [Stage, Stage], cause: string) {
  const [from, to] = way;
  if (!cents) return;
  earned(as, from).change(account, -cents, to, cause);
  earned(as, to).change(account, cents, from, cause);
}

/** What somebody has at each stage, in cents. */
export const earnedBy = (as: Earning, account: number) =>
  Object.fromEntries(stages.map((stage) => [stage, earned(as, stage).balance(account)])) as Record<
    Stage,
    number
  >;
