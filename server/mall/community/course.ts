import * as v from 'valibot';
import {
  GROUP_FAILED,
  GROUP_SUCCEEDED,
  NEEDS_BUYERS,
  reopenSoon,
  groupTotals,
  findActivity,
  groupIn,
  meetsMinimum,
  onOpened,
  ordersInGroup,
  statusOf,
  type ActivityRow,
} from './activities';
import { captainOf } from './groupCaptains';
import { captainCanLogIn } from '../goods/store';
import { startOrder } from '../orders/orderPayment';
import { sumOf } from '../orderRecords';
import { closeOrder, dropOrder, handOver } from '../orders/orderSteps';
import { simulatedStepForAll } from '../simulatedOffice';
import { notify, noticeHtml } from '../../community/notice';
import { local, Refusal } from '../../base/answer';
import { row, rows, run, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { id, whole } from '../../base/shapes';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/**
 * The steps of orders in the neighbours' group buy. In each activity, every captain has a group of buyers. Nothing is
 * sent until the activity ends. Then, if a group has enough orders, all its goods go to the captain's pickup point
 * together; if not, all its buyers get their money back.
 */

/** The activity and the captain of an order. `dropped`: why the paid order was cancelled with its group; else empty. */
export const groupOfOrder = (order: number) =>
  row<{ activity: number; captain: number; dropped: string }>(
    'SELECT activity, captain, dropped FROM mall_activity_orders WHERE order_id = ?',
    order,
  )!;

/**
 * Whether a group has enough buyers or pieces now. A faster `meetsMinimum`, for lists: it reads no more orders than the
 * group needs, as each has at least one buyer and one piece.
 */
export function groupMeetsMinimum({ id, condition, num }: ActivityRow, captain: number) {
  const needed = Math.max(1, num);
  const columns =
    condition === NEEDS_BUYERS
      ? 'DISTINCT account, 1 AS count'
      : '(SELECT sum(num - gone) FROM mall_order_lines WHERE order_id = mall_orders.id) AS count';
  const firstOrders = rows<{ count: number }>(
    `SELECT ${columns} FROM ${ordersInGroup(id, captain)} LIMIT ?`,
    needed,
  );
  return sumOf(firstOrders, ({ count }) => count) >= needed;
}

/** Whether a captain can log in, to notify the buyers and hand the goods over. */
const canLogIn = (captain: number) => captainCanLogIn(captainOf(captain)?.store ?? null);

/** The ids of a group's orders that aren't closed, also of unpaid ones. */
const openOrdersIn = (activity: number, captain: number) =>
  rows<{ id: number }>(
    `SELECT order_id AS id FROM mall_activity_orders JOIN mall_orders ON id = order_id
     WHERE activity = ? AND captain = ? AND cancel_status <> 1`,
    activity,
    captain,
  ).map((order) => order.id);

const captainsIn = (activity: number) =>
  rows<{ captain: number }>(
    'SELECT DISTINCT captain FROM mall_activity_orders WHERE activity = ? ORDER BY captain',
    activity,
  ).map(({ captain }) => captain);

/**
 * Decides whether a group has succeeded, once its activity has ended or was withdrawn by the mall. The orders of a
 * failed group are cancelled and paid back. A group whose goods have already arrived can't fail any more.
 */
function endGroup(activity: ActivityRow, captain: number) {
  const { status, arrived } = groupIn(activity.id, captain);
  // A successful group can only fail if the mall withdraws the activity.
  if (arrived || status === GROUP_FAILED || (status === GROUP_SUCCEEDED && !activity.down)) return;
  const isSuccess = !activity.down && meetsMinimum(activity, groupTotals(activity.id, captain));
  run(
    `INSERT OR REPLACE INTO mall_activity_groups (activity, captain, status) VALUES (?, ?, ?)`,
    activity.id,
    captain,
    isSuccess ? GROUP_SUCCEEDED : GROUP_FAILED,
  );
  const cause = activity.down ? '已下架' : '未成团';
  for (const order of openOrdersIn(activity.id, captain)) {
    // `closeOrder` closes an unpaid order and answers true. It leaves paid ones as they are.
    if (closeOrder(order) || isSuccess) continue;
    run('UPDATE mall_activity_orders SET dropped = ? WHERE order_id = ?', cause, order);
    // `undefined`: the buyer is told that the group didn't fill.
    dropOrder(order, activity.down ? '所在的活动已下架' : undefined);
  }
}

const ENDS = 'mall activity ends';
/** Ends an activity: its groups succeed or fail, and the goods of successful groups arrive later. */
export function endActivity(id: number) {
  const activity = findActivity(id);
  for (const captain of captainsIn(id)) endGroup(activity, captain);
  arriveLater(id);
}
onJob(ENDS, (activity) => endActivity(Number(activity)));
onOpened(({ id, ends }) => scheduleJob(ends - Date.now(), ENDS, id));

/**
 * Notes that the goods of all successful groups have arrived at the captains' pickup points, and notifies the captains.
 */
export function arrive(activity: number) {
  for (const captain of captainsIn(activity)) {
    const { status, arrived } = groupIn(activity, captain);
    if (status !== GROUP_SUCCEEDED || arrived) continue;
    run('UPDATE mall_activity_groups SET arrived = 1 WHERE activity = ? AND captain = ?', activity, captain);
    const orders = openOrdersIn(activity, captain);
    // The orders have waited for their goods: now they can be handed over.
    orders.forEach(startOrder);
    // All orders may have been cancelled since the activity ended.
    if (!orders.length) continue;
    if (canLogIn(captain)) {
      const notice = noticeHtml`“${findActivity(activity).title}”的商品已送到您的提货点，请通知邻居们来提货。`;
      // The link opens the captain's activities that have ended (`status` 2).
      notify(captain, 'system', `${notice}<a href="/plugins/community/index/index?status=2">去通知</a>`);
      continue;
    }
    // The captain can't log in: the simulated office does the captain's work.
    notifyLater(activity);
    pickUpLater(activity, timeChange(Date.now() + PICKED_UP_AFTER_MS));
  }
}
const arriveLater = simulatedStepForAll('mall activity is brought', arrive);

// Some captains of the demo data can't log in. For them, the simulated office notifies the buyers (`notifyLater`), and
// hands the goods over to buyers who can't log in either (`pickUpLater`). All other buyers show a pickup code first.
const notifyLater = simulatedStepForAll('mall activity is announced', (activity) => {
  for (const captain of captainsIn(activity)) if (!canLogIn(captain)) notifyBuyers(activity, captain);
});

/** After this time the orders of buyers without a login, who can't show a pickup code, count as picked up. */
const PICKED_UP_AFTER_MS = 3 * DAY;
const pickUpLater = simulatedStepForAll('mall activity is fetched', (activity) => {
  for (const captain of captainsIn(activity).filter((account) => !canLogIn(account)))
    for (const { id } of rows<{ id: number }>(
      `SELECT order_id AS id FROM mall_activity_orders JOIN mall_orders ON mall_orders.id = order_id
       JOIN accounts ON accounts.id = account WHERE activity = ? AND captain = ? AND phone IS NULL AND is_send = 0`,
      activity,
      captain,
    ))
      // Does nothing for cancelled orders, such as those of failed groups.
      handOver(id);
});

/**
 * Notifies the buyers of a group, once, that their goods can be picked up. The notice links to the buyer's order, or to
 * the list of orders if there are several.
 */
export const notifyBuyers = (activity: number, captain: number) =>
  transaction(() => {
    const { arrived, reminded } = groupIn(activity, captain);
    if (reminded) return;
    if (!arrived) throw new Refusal('商品还没有送到提货点，到了再通知大家');
    run('UPDATE mall_activity_groups SET reminded = 1 WHERE activity = ? AND captain = ?', activity, captain);
    const { title } = findActivity(activity);
    // Only orders that are in effect (`status` 1), and neither handed over nor cancelled.
    for (const { account, order, count, point } of rows<{
      account: number;
      order: number;
      count: number;
      point: string;
    }>(
      `SELECT account, min(mall_orders.id) AS "order", count(*) AS count, mall_stores.address AS point
       FROM mall_activity_orders JOIN mall_orders ON mall_orders.id = order_id JOIN mall_stores ON mall_stores.id = store
       WHERE activity = ? AND mall_activity_orders.captain = ? AND is_send = 0 AND cancel_status = 0 AND status = 1
       GROUP BY account`,
      activity,
      captain,
    )) {
      // In the list, `is_user` 1 is for the user's own orders, and `status` 3 for those that wait for pickup.
      const page =
        count > 1
          ? '/plugins/community/order/order?is_user=1&status=3'
          : `/pages/order/order-detail/order-detail?id=${order}&sign=community`;
      const notice = noticeHtml`您在“${title}”里买的商品到了，请到${point}提货。`;
      notify(account, 'system', `${notice}<a href="${page}">查看订单</a>`);
    }
  });

/**
 * Ends an activity now: `curl -d activity=2 …/local/group-buy`. With `-d status=3` the mall withdraws the activity.
 * Answers the activity's new status: 2 over, 3 withdrawn.
 */
local(
  '/local/group-buy',
  // A missing `status` is read as 0. Only 3 withdraws the activity; all other values just end it.
  v.object({ activity: id(), status: whole('status：2 或 3', 0, 3) }),
  ({ activity: id, status }) =>
    transaction(() => {
      const now = Date.now();
      run(
        'UPDATE mall_activities SET starts = min(starts, ?), ends = min(ends, ?) WHERE id = ?',
        now,
        now,
        id,
      );
      if (status === 3) run('UPDATE mall_activities SET down = 1 WHERE id = ?', id);
      cancelJob(ENDS, id);
      endActivity(id);
      // As this activity has ended early, the next one opens early, too.
      reopenSoon(id);
      return statusOf(findActivity(id));
    }),
  { bare: true }, // answers only the status, without the usual envelope
);
