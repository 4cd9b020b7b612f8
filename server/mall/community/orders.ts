import * as v from 'valibot';
import { ownCaptain } from './groupCaptains';
import { notifyBuyers } from './course';
import { orderShownToBuyer } from '../orders/order';
import { CLOSED_SQL, type OrderRow } from '../orderRecords';
import { answer } from '../../base/answer';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, paging, text } from '../../base/shapes';
import type { PageAsked } from '@/resources/base/call';
import { remind } from '@/resources/mall/community/dashboard';
import { groupOrders, ordersToPickUp } from '@/resources/mall/community/orders';

// The lists of orders in the neighbours' group buy: a buyer's own, those in a captain's groups, and those that a buyer
// can pick up from the captain.

/**
 * SQL conditions for the tabs of the order lists, by the `status` that calls send (`groupStates`). The column `status`
 * is something else: it is 1 once the order is paid, or will be paid in cash.
 */
const statusSql: Record<number, string> = {
  // All.
  0: 'TRUE',
  // To pay.
  1: 'status = 0 AND is_pay = 0 AND cancel_status = 0',
  // Paid; the goods aren't at the pickup point yet (`waits`). So they can't have been returned.
  2: 'status = 1 AND waits = 1 AND cancel_status <> 1',
  // To pick up.
  3: `status = 1 AND waits = 0 AND is_confirm = 0 AND NOT ${CLOSED_SQL}`,
  // Picked up.
  4: `is_confirm = 1 AND NOT ${CLOSED_SQL}`,
  // Cancelled, or completely returned.
  6: CLOSED_SQL,
};

type Values = (string | number)[];

/**
 * One page of the group-buy orders that meet a condition, the newest first. Captains see them as the buyers do: group
 * buys have no codes that would have to be hidden.
 */
function pageOf(where: string, values: Values, asked: PageAsked) {
  const { list, pagination } = mallPageOfRows<OrderRow>(
    asked,
    `SELECT mall_orders.* FROM mall_activity_orders AS placed JOIN mall_orders ON mall_orders.id = order_id
     WHERE ${where} ORDER BY created_at DESC, mall_orders.id DESC`,
    ...values,
  );
  return { list: list.map(orderShownToBuyer), pagination: { ...pagination, pageSize: asked.size } };
}

// `is_user` 1: the buyer's own orders. 0: those in the captain's groups. `activity_id` 0: of all activities. `start`
// and `end` limit the time at which the order was placed. (`id()` reads any whole number.)
const orderSearch = v.object({
  is_user: id(),
  activity_id: id(),
  status: id(),
  ...paging,
  keyword: maybe(text(50)),
  start: maybe(text(16)),
  end: maybe(text(16)),
});
answer(groupOrders, orderSearch, ({ asked, user }) => {
  const { is_user, activity_id, status, keyword, start, end, ...page } = asked;
  const account = is_user ? user.id : ownCaptain(user).account;
  const phone = keyword.replace(/\s/g, '');
  // Buyers search by the captain's phone number, captains by a buyer's or by the name of an activity. Part of the
  // number in the order (`mobile`) is enough. That of the buyer's account, which the order doesn't show, has to be
  // complete.
  const searchValues = is_user ? [phone] : [phone, phone, keyword];
  const searchSql = is_user
    ? 'placed.captain IN (SELECT account FROM mall_captains WHERE instr(mobile, ?))'
    : `(instr(mobile, ?) OR account IN (SELECT id FROM accounts WHERE phone = ?)
        OR activity IN (SELECT id FROM mall_activities WHERE instr(title, ?)))`;
  return pageOf(
    `${is_user ? 'account' : 'placed.captain'} = ? AND ? IN (0, activity) AND ${statusSql[status] ?? 'FALSE'}
     AND created_at >= ? AND substr(created_at, 1, 16) <= ? AND (? = '' OR ${searchSql})`,
    [account, activity_id, start, end || '9999', keyword, ...searchValues],
    page,
  );
});

// The captain hands goods over at the door, and finds the orders by the buyer's phone number (`keyword`).
answer(ordersToPickUp, v.object({ status: id(), keyword: text(20), ...paging }), ({ asked, user }) => {
  const { account } = ownCaptain(user);
  const { status, keyword, ...page } = asked;
  const buyersPhoneSql = '(mobile = ? OR account IN (SELECT id FROM accounts WHERE phone = ?))';
  // Without a `status`, the orders to pick up.
  const where = `placed.captain = ? AND ${buyersPhoneSql} AND ${statusSql[status || 3] ?? 'FALSE'}`;
  return pageOf(where, [account, keyword, keyword], page);
});

// The captain tells the buyers that the goods of an activity (`id`) can be picked up.
answer(remind, v.object({ id: id() }), ({ asked, user }) => notifyBuyers(asked.id, ownCaptain(user).account));
