import * as v from 'valibot';
import '../recycling/drop';
import { answer } from '../base/answer';
import { pageOfRows } from '../base/paging';
import { sizedPaging } from '../base/shapes';
import { exchanges, type Exchange } from '@/resources/storefront/exchange';

/**
 * The beginnings of texts in the log of points: for goods that were bought with points, and for points that were
 * returned.
 */
const SPENT = '购买';
const RETURNED = '退回积分：';
export const spentOn = (names: string[]) => SPENT + names.join('、');
export const returnedFor = (name: string) => RETURNED + name;

/** The user's changes of points for goods: what was bought with points, and what was returned. */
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
