import './apply';
import '../mall/earning/cashOut';
import '../mall/goods/comment';
import { row, table } from '../base/database';
import type { Waiting } from '@/resources/office/home';

const counts = new Map<Waiting, () => number>();

/** Has the home of the mall's office say how many of something wait for it. */
export const waitsAs = (what: Waiting, count: () => number) => void counts.set(what, count);

export const waitingNow = (): Partial<Record<Waiting, number>> =>
  Object.fromEntries([...counts].map(([what, count]) => [what, count()]));

const countIn = (from: string) => () =>
  row<{ count: number }>(`SELECT count(*) AS count FROM ${from}`)!.count;

// What waits is little, however much there is.
table(
  `CREATE INDEX mall_cash_waiting ON mall_cash (status) WHERE status < 2;
  CREATE INDEX mall_comments_open ON mall_comments (id) WHERE answer IS NULL;`,
);
waitsAs('cash', countIn('mall_cash WHERE status < 2'));
waitsAs('comment', countIn('mall_comments WHERE answer IS NULL'));
waitsAs('mch', countIn('mall_merchants WHERE status = 0'));
