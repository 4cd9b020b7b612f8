import './application';
import '../mall/earning/cashOut';
import '../mall/goods/comment';
import { row, table } from '../base/database';
import type { Waiting } from '@/resources/office/home';

// Indexes only the records that wait for the office: these are few, however large the tables grow.
table(
  `CREATE INDEX mall_cash_waiting ON mall_cash (status) WHERE status < 2;
  CREATE INDEX mall_comments_open ON mall_comments (id) WHERE answer IS NULL;`,
);

const countIn = (from: string) => row<{ count: number }>(`SELECT count(*) AS count FROM ${from}`)!.count;

/** The number of records of each kind that wait for the mall's office. */
export const waitingNow = (): Record<Waiting, number> => ({
  // Payouts to be approved (0), or to be paid (1).
  cash: countIn('mall_cash WHERE status < 2'),
  // Comments without an answer, also on merchants' goods: only the mall's office can answer them.
  comment: countIn('mall_comments WHERE answer IS NULL'),
  // Applications without a decision.
  mch: countIn('mall_merchants WHERE status = 0'),
});
