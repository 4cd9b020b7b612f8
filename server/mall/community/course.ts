import * as v from 'valibot';
import {
  comeBack,
  countedIn,
  findActivity,
  groupIn,
  isEnough,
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
import { officeForAll } from '../simulatedOffice';
import { tell, words } from '../../community/notice';
import { local, Refusal } from '../../base/answer';
import { row, rows, run, transaction } from '../../base/database';
import { cancelDue, dueIn, onDue } from '../../base/due';
import { id, whole } from '../../base/shapes';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/**
 * The course of what is ordered in groups. Until an activity ends nothing is sent; then each group has what it takes, and
 * all of it goes to its captain's point together, or all of its money goes back.
 */

/** In whose group of which activity something was ordered, and why it came to nothing with that, though it was paid. */
export const groupOfOrder = (order: number) =>
  row<{ activity: number; captain: number; dropped: string }>(
    'SELECT activity, captain, dropped FROM mall_activity_orders WHERE order_id = ?',
    order,
  )!;

/** Whether a group has what it takes. Each order has a piece at least: however many there are, the first ones tell. */
export function hasEnough({ id, condition, num }: ActivityRow, captain: number) {
  const wanted = Math.max(1, num);
  const what =
    condition === 1
      ? 'DISTINCT account, 1 AS count'
      : '(SELECT sum(num - gone) FROM mall_order_lines WHERE order_id = mall_orders.id) AS count';
  const first = rows<{ count: number }>(`SELECT ${what} FROM ${ordersInGroup(id, captain)} LIMIT ?`, wanted);
  return sumOf(first, ({ count }) => count) >= wanted;
}

const ordersIn = (activity: number, captain: number) =>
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

/** The time of a group is over, or the mall has taken its activity down: what is at the point by then stays there. */
function endGroup(activity: ActivityRow, captain: number) {
  const { status, arrived } = groupIn(activity.id, captain);
  if (arrived || status === 2 || (status && !activity.down)) return;
  const isOn = !activity.down && isEnough(activity, countedIn(activity.id, captain));
  run(
    `INSERT OR REPLACE INTO mall_activity_groups (activity, captain, status) VALUES (?, ?, ?)`,
    activity.id,
    captain,
    isOn ? 1 : 2,
  );
  const why = activity.down ? '已下架' : '未成团';
  for (const order of ordersIn(activity.id, captain)) {
    if (closeOrder(order) || isOn) continue;
    run('UPDATE mall_activity_orders SET dropped = ? WHERE order_id = ?', why, order);
    dropOrder(order, activity.down ? '所在的活动已下架' : undefined);
  }
}

const ENDS = 'mall activity ends';
export function endActivity(id: number) {
  const activity = findActivity(id);
  for (const captain of captainsIn(id)) endGroup(activity, captain);
  bring(id);
}
onDue(ENDS, (activity) => endActivity(Number(activity)));
onOpened(({ id, ends }) => dueIn(ends - Date.now(), ENDS, id));

/** All that a group has bought is at its captain's point. */
export function arrive(activity: number) {
  for (const captain of captainsIn(activity)) {
    const { status, arrived } = groupIn(activity, captain);
    if (status !== 1 || arrived) continue;
    run('UPDATE mall_activity_groups SET arrived = 1 WHERE activity = ? AND captain = ?', activity, captain);
    const orders = ordersIn(activity, captain);
    orders.forEach(startOrder);
    // All may have been called off by the shop since the group was full.
    if (!orders.length) continue;
    if (canLogIn(captain)) {
      const said = words`“${findActivity(activity).title}”的商品已送到您的提货点，请通知邻居们来提货。`;
      tell(captain, 'system', `${said}<a href="/plugins/community/index/index?status=2">去通知</a>`);
      continue;
    }
    stepIn(activity);
    pickUp(activity, timeChange(Date.now() + PICKED_UP));
  }
}
const bring = officeForAll('mall activity is brought', arrive);

/** For a captain who can't, the simulated office tells the neighbours, and hands over. */
const canLogIn = (captain: number) => captainCanLogIn(captainOf(captain)?.store ?? null);
const stepIn = officeForAll('mall activity is announced', (activity) => {
  for (const captain of captainsIn(activity)) if (!canLogIn(captain)) tellGroup(activity, captain);
});

/** Neighbours who can't log in, either, show no code: they have come for their bags by then. */
const PICKED_UP = 3 * DAY;
const pickUp = officeForAll('mall activity is fetched', (activity) => {
  for (const captain of captainsIn(activity).filter((one) => !canLogIn(one)))
    for (const { id } of rows<{ id: number }>(
      `SELECT order_id AS id FROM mall_activity_orders JOIN mall_orders ON mall_orders.id = order_id
       JOIN accounts ON accounts.id = account WHERE activity = ? AND captain = ? AND phone IS NULL AND is_send = 0`,
      activity,
      captain,
    ))
      handOver(id);
});

/**
 * Tells everybody in a group, once, that they can pick up what they have bought, and leads to it: to the only order, or to
 * the list of them.
 */
export const tellGroup = (activity: number, captain: number) =>
  transaction(() => {
    const { arrived, reminded } = groupIn(activity, captain);
    if (reminded) return;
    if (!arrived) throw new Refusal('商品还没有送到提货点，到了再通知大家');
    run('UPDATE mall_activity_groups SET reminded = 1 WHERE activity = ? AND captain = ?', activity, captain);
    const { title } = findActivity(activity);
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
      const page =
        count > 1
          ? '/plugins/community/order/order?is_user=1&status=3'
          : `/pages/order/order-detail/order-detail?id=${order}&sign=community`;
      const said = words`您在“${title}”里买的商品到了，请到${point}提货。`;
      tell(account, 'system', `${said}<a href="${page}">查看订单</a>`);
    }
  });

/**
 * Ends an activity now: `curl -d activity=2 …/local/group-buy`. With `-d status=3` the mall takes it down. Answers how it
 * stands.
 */
local(
  '/local/group-buy',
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
      cancelDue(ENDS, id);
      endActivity(id);
      comeBack(id);
      return statusOf(findActivity(id));
    }),
  { bare: true },
);
