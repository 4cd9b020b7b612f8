import * as v from 'valibot';
import { isClerk, orderServedBy, storesServedBy } from '../orders/clerks';
import './clerkCard';
import '../orders/till';
import { orderShownToClerk } from '../orders/order';
import type { OrderRow } from '../orderRecords';
import { SPENT_SQL } from '../refundRecords';
import { pageOfCode } from '../scene';
import { join } from '../plugins';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, paging, text, whole } from '../../base/shapes';
import { centsText, dateText } from '@/resources/base/format';
import {
  clerkCode,
  clerkInfo,
  orderForClerk,
  clerkOrders,
  clerkStatistics,
  isClerkUser,
  NO_CLERK,
  type CounterFigures,
} from '@/resources/mall/counter/clerk';

// The workspace of clerks: here they find the orders to hand over, and see how much they have handed over and
// collected.
join({
  menu: (user) =>
    isClerk(user)
      ? [
          {
            name: '核销工作台',
            picture: 'clerk',
            page: '/plugins/clerk/index/index',
            group: 'work',
            place: 20,
          },
        ]
      : [],
});

/** The stores of a clerk; refuses all other users. */
function ownStores(user: AccountRow) {
  const stores = storesServedBy(user);
  if (!stores.length) throw new Refusal(NO_CLERK, 403);
  return stores;
}

/** The ids of a clerk's stores, for a condition in SQL. */
const storeIdsSql = (user: AccountRow) => `(${ownStores(user).map((store) => store.id)})`;

// Whether the logged-in user is a clerk; `clerk_id` is ignored.
answer(isClerkUser, v.object({ clerk_id: id() }), ({ user }) => ({
  is_clerk_user: isClerk(user) ? (1 as const) : (0 as const),
}));

// `is_mall` 1: the clerk works at one of the mall's own stores.
answer(clerkInfo, ({ user }) => ({
  is_mall: ownStores(user).some(({ mch }) => !mch) ? (1 as const) : (0 as const),
  is_clerk: 1 as const,
}));

// A clerk has scanned a code at the counter: answers the page that the code opens.
answer(clerkCode, v.object({ token: text() }), ({ asked, user }) => {
  ownStores(user); // refuses users who aren't clerks
  return { detail: pageOfCode(asked.token) };
});

answer(orderForClerk, v.object({ order_id: id() }), ({ asked, user }) => ({
  order: orderShownToClerk(orderServedBy(user, asked.order_id)),
}));

/**
 * How orders are sorted in SQL, by the `type` of their list. Among orders to hand over, those that were cancelled come
 * last. Among those that were handed over, the latest come first.
 */
const sorting = ['cancel_status = 1, created_at DESC', 'received_at DESC'] as const;

// `type` 0: orders to hand over. 1: orders that were handed over.
const search = v.object({ type: whole('没有这类订单', 0, 1), keyword: text(50), ...paging });

// `status` 1: paid, or to be paid in cash. 'offline': picked up at a store. The list's `type` is also the value that
// `is_send` must have.
answer(clerkOrders, search, ({ asked: { type, keyword, page, size }, user }) => {
  const { list, pagination } = mallPageOfRows<OrderRow>(
    { page, size },
    `SELECT * FROM mall_orders WHERE store IN ${storeIdsSql(user)} AND send_type = 'offline' AND status = 1
       AND is_send = ? AND (? = '' OR instr(no, ?) OR instr(mobile, ?))
     ORDER BY ${sorting[type as 0 | 1]}, id DESC`,
    type,
    keyword,
    keyword,
    keyword,
  );
  return { list: list.map(orderShownToClerk), pagination };
});

/**
 * The number of orders handed over and of card uses, and the money taken, since a day. `stores` has the ids of the
 * stores in SQL. `clerk` is the clerk whose work is counted; null for all clerks.
 */
function figuresSince(day: string, stores: string, clerk: number | null): CounterFigures {
  const where = `store IN ${stores} AND at >= ? AND clerk IS coalesce(?, clerk)`;
  const figure = (value: string, from: string) =>
    row<{ sum: number }>(`SELECT coalesce(${value}, 0) AS sum FROM ${from}`, day, clerk)!.sum;
  return {
    // Without a clerk, the simulated office has handed over the order.
    orders: figure('count(*)', `mall_handovers WHERE ${where} AND clerk IS NOT NULL`),
    cards: figure('sum(number)', `mall_card_uses WHERE ${where}`),
    // `mall_taken` has the orders that were paid at a counter. Refunds are deducted (`SPENT_SQL`), and cancelled orders
    // don't count. Cash (`pay_type` 2) always counts in full: it stays in the till, as refunds go to the buyer's
    // balance.
    money: centsText(
      figure(
        `sum(iif(pay_type = 2, total, ${SPENT_SQL}))`,
        `mall_orders WHERE (cancel_status <> 1 OR pay_type = 2)
         AND id IN (SELECT order_id FROM mall_taken WHERE ${where})`,
      ),
    ),
  };
}

answer(clerkStatistics, ({ user }) => {
  const stores = storeIdsSql(user);
  const today = dateText(new Date());
  const figuresOf = (clerk: number | null) => ({
    today: figuresSince(today, stores, clerk),
    month: figuresSince(`${today.slice(0, 8)}01`, stores, clerk),
  });
  return { mine: figuresOf(user.id), store: figuresOf(null) };
});
