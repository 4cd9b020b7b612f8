import * as v from 'valibot';
import '../recycling/drop'; // declares the points whose log is read here
import { answer } from '../base/answer';
import { pageOfRows } from '../base/paging';
import { sizedPaging } from '../base/shapes';
import { exchanges, type Exchange } from '@/resources/storefront/exchange';

// The log of points has no column that tells purchases from other changes. So purchases and returned points are found
// by the beginning of their reason.
const SPENT = '购买';
const RETURNED = '退回积分：';
/** The reason for points that were spent on goods with these names. */
export const spentOn = (names: string[]) => SPENT + names.join('、');
/** The reason for points that were returned for goods with this name. */
export const returnedFor = (name: string) => RETURNED + name;

/**
 * The goods that the user has bought with points, and the points that were returned for goods. `amount` is the number
 * of points spent, below 0 if they were returned. The log calls it `cents`, also if it is in points.
 */
answer(exchanges, v.object(sizedPaging), ({ asked, user }) => {
  const { list: found, lastPage } = pageOfRows<Exchange>(
    asked,
    `SELECT id, reason AS title, -cents AS amount, at AS payTime FROM purse_log
     WHERE kind = 'points' AND account = ? AND (reason LIKE ? OR reason LIKE ?) ORDER BY at DESC, id DESC`,
    user.id,
    `${SPENT}%`,
    `${RETURNED}%`,
  );
  const list = found.map((exchange) => ({
    ...exchange,
    // Leaves only the names of the goods.
    title: exchange.title.slice((exchange.amount > 0 ? SPENT : RETURNED).length),
  }));
  return { list, lastPage };
});
