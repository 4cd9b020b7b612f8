import * as v from 'valibot';
import '../recycling/drop';
import { answer } from '../base/answer';
import { row, rows } from '../base/database';
import { paging } from '../base/shapes';
import { exchanges, type Exchange } from '@/resources/storefront/exchange';

/** How the ledger of points names what goods have cost, and what came back: the first word tells them apart. */
const SPENT = '购买';
const RETURNED = '退回积分：';
export const spentOn = (names: string[]) => SPENT + names.join('、');
export const returnedFor = (name: string) => RETURNED + name;

answer(exchanges, v.object(paging), ({ asked: { page, size }, user }) => {
  const where = `FROM purse_log WHERE kind = 'points' AND account = ? AND (reason LIKE ? OR reason LIKE ?)`;
  const values = [user.id, `${SPENT}%`, `${RETURNED}%`];
  const { count } = row<{ count: number }>(`SELECT count(*) AS count ${where}`, ...values)!;
  const found = rows<Exchange>(
    `SELECT id, reason AS title, -cents AS amount, at AS payTime ${where}
     ORDER BY at DESC, id DESC LIMIT ? OFFSET ?`,
    ...values,
    size,
    (page - 1) * size,
  );
  const list = found.map((one) => ({
    ...one,
    title: one.title.slice((one.amount > 0 ? SPENT : RETURNED).length),
  }));
  return { list, lastPage: Math.ceil(count / size) };
});
