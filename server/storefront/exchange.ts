import * as v from 'valibot';
import '../recycling/drop';
import { answer } from '../base/answer';
import { pageOfRows } from '../base/paging';
import { sizedPaging } from '../base/shapes';
import { exchanges, type Exchange } from '@/resources/storefront/exchange';

/** How the ledger of points names what goods have cost, and what came back: the first word tells them apart. */
const SPENT = '购买';
const RETURNED = '退回积分：';
export const spentOn = (names: string[]) => SPENT + names.join('、');
export const returnedFor = (name: string) => RETURNED + name;

answer(exchanges, v.object(sizedPaging), ({ asked, user }) => {
  const { list: found, lastPage } = pageOfRows<Exchange>(
    asked,
    `SELECT id, reason AS title, -cents AS amount, at AS payTime FROM purse_log
     WHERE kind = 'points' AND account = ? AND (reason LIKE ? OR reason LIKE ?) ORDER BY at DESC, id DESC`,
    user.id,
    `${SPENT}%`,
    `${RETURNED}%`,
  );
  const list = found.map((one) => ({
    ...one,
    title: one.title.slice((one.amount > 0 ? SPENT : RETURNED).length),
  }));
  return { list, lastPage };
});
