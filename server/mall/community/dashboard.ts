import * as v from 'valibot';
import {
  GROUP_SUCCEEDED,
  findActivity,
  groupIn,
  ordersInGroup,
  shownActivity,
  statusOf,
  type ActivityRow,
} from './activities';
import { switchedOffSql } from './activityGoods';
import { ownCaptain } from './groupCaptains';
import { sumOf } from '../orderRecords';
import { NOT_RETURNED_SQL } from '../refundRecords';
import { answer, Refusal } from '../../base/answer';
import { row, rows, run } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { id, maybe, oneOf, paging, whole } from '../../base/shapes';
import { centsText, timeOf } from '@/resources/base/format';
import { optionNames } from '@/resources/mall/goods/goods';
import type { OrderedGoods } from '@/resources/mall/orders/order';
import {
  activityBuyers,
  activityLog,
  captainActivities,
  captainActivity,
  switchGoods,
  type ActivityBuyer,
  type CaptainActivity,
  type CaptainGoods,
} from '@/resources/mall/community/dashboard';

// The pages on which captains of the neighbours' group buy follow their groups: an activity's progress, its goods,
// buyers and sales.

/** An activity as the captain's own pages show it. */
function shownToCaptain(activity: ActivityRow, captain: number): CaptainActivity {
  const shown = shownActivity(activity, captain);
  // By `activity_status`. An activity that the mall has withdrawn (3) counts as ended.
  const status_name = (['未开始', '进行中', '已结束', '已结束'] as const)[shown.activity_status];
  const endedText = activity.down ? '已下架' : shown.is_success ? '已成团' : '活动失败';
  const covers = goodsInGroup(activity.id, captain).map(({ cover_pic }) => ({ cover_pic }));
  return {
    ...shown,
    status_name,
    is_remind: groupIn(activity.id, captain).reminded, // 1: the buyers were told that their goods have arrived
    statusText: status_name === '已结束' ? endedText : status_name,
    goods_count: covers.length,
    communityGoods_4: covers.slice(0, 4),
  };
}

/**
 * Conditions in SQL for activities to come, running and ended ones, by the `status` that the page asks for; 3 asks for
 * all. `?2` is the current time.
 */
const statusSql = [
  'NOT down AND starts > ?2',
  'NOT down AND starts <= ?2 AND ends > ?2',
  '(down OR ends <= ?2)',
];

// Running activities come first, then ended ones whose buyers haven't been told about their goods yet, then coming
// ones. Activities of the same kind are sorted by their end, the nearest to now first. Activities that had ended before
// this user became a captain (`answered_at`) are left out.
answer(
  captainActivities,
  v.object({ status: whole('请选择活动状态', 0, 3), ...paging }),
  ({ asked: { status, page, size }, user }) => {
    const { account, answered_at } = ownCaptain(user);
    const list = rows<ActivityRow & { all: number }>(
      `SELECT mall_activities.*, count(*) OVER () AS "all" FROM mall_activities
       LEFT JOIN mall_activity_groups AS own ON own.activity = id AND own.captain = ?1
       WHERE ends > ?3 AND ${statusSql[status] ?? 'TRUE'} ORDER BY CASE
         WHEN ${statusSql[1]} THEN 0 WHEN own.status = ${GROUP_SUCCEEDED} AND own.reminded = 0 THEN 1
         WHEN ${statusSql[0]} THEN 2 ELSE 3
       END, abs(ends - ?2), id LIMIT ?4 OFFSET ?5`,
      account,
      Date.now(),
      timeOf(answered_at),
      ...limitAndOffset({ page, size }),
    );
    return {
      list: list.map((activity) => shownToCaptain(activity, account)),
      pagination: { page_count: Math.ceil((list[0]?.all ?? 0) / size) },
    };
  },
);

/** Goods of an activity, for one captain's group. */
interface GoodsInGroup extends Pick<CaptainGoods, 'id' | 'name' | 'cover_pic' | 'switch'> {
  unit: string;
  /** The captain's commission, in hundredths of a percent. */
  rate: number;
  /** The number of kinds, and their lowest and highest price in cents. */
  kindCount: number;
  minPrice: number;
  maxPrice: number;
  stock: number;
  /** The pieces that the group has bought. */
  bought: number;
}

/**
 * All goods of an activity, with the pieces that a captain's group has bought of each. Kinds that the shop has deleted
 * (`gone`) don't count. `NOT_RETURNED_SQL` needs the order lines under the alias `sold`.
 */
export const goodsInGroup = (activity: number, captain: number) =>
  rows<GoodsInGroup>(
    `WITH ordered AS (
       SELECT goods, sum(${NOT_RETURNED_SQL}) AS num FROM mall_order_lines AS sold
       WHERE order_id IN (SELECT order_id FROM ${ordersInGroup(activity, captain)}) GROUP BY goods
     )
     SELECT mall_goods.id, name, cover AS cover_pic, unit, rate, count(*) AS kindCount, min(kind.price) AS minPrice,
       max(kind.price) AS maxPrice, sum(pieces) AS stock, coalesce(ordered.num, 0) AS bought,
       NOT ${switchedOffSql(captain)} AS switch
     FROM mall_activity_goods AS offered JOIN mall_goods ON mall_goods.id = offered.goods
       JOIN mall_attrs ON mall_attrs.goods = mall_goods.id AND mall_attrs.gone IS NULL
       JOIN mall_activity_kinds AS kind ON attr = mall_attrs.id AND kind.activity = offered.activity
       LEFT JOIN ordered ON ordered.goods = mall_goods.id
     WHERE offered.activity = ? AND onShelf GROUP BY mall_goods.id ORDER BY category, mall_goods.id`,
    activity,
  );

const byId = { id: id() };

answer(captainActivity, v.object(byId), ({ asked, user }) => {
  const { account } = ownCaptain(user);
  const activity = findActivity(asked.id);
  return {
    activity: shownToCaptain(activity, account),
    list: goodsInGroup(asked.id, account).map(
      ({ unit, rate, kindCount, minPrice, maxPrice, stock, bought, ...goods }): CaptainGoods => {
        const profitOn = (cents: number) => centsText(Math.floor((cents * rate) / 10_000));
        const [minProfit, maxProfit] = [profitOn(minPrice), profitOn(maxPrice)];
        const hasProfitRange = kindCount > 1 && minProfit !== maxProfit;
        return {
          ...goods,
          goods_stock: stock,
          goodsWarehouse: { unit },
          sales: `已售${bought}${unit}`,
          min_price: centsText(minPrice),
          use_attr: hasProfitRange ? 1 : 0, // here 1 only means that `profit_price` is a range
          profit_price: hasProfitRange ? { min_price: minProfit, max_price: maxProfit } : minProfit,
        };
      },
    ),
  };
});

// Captains copy this list into chats, so it only has the first character of each buyer's name.
answer(activityBuyers, v.object(byId), ({ asked, user }) => {
  const buyers = new Map<number, ActivityBuyer>();
  for (const { account, letter, orderedGoods, num } of rows<{
    account: number;
    letter: string;
    /** The goods as they were when ordered, as JSON. */
    orderedGoods: string;
    num: number;
  }>(
    `SELECT account, substr(accounts.name, 1, 1) AS letter, min(goods_info) AS orderedGoods,
       sum(${NOT_RETURNED_SQL}) AS num
     FROM mall_order_lines AS sold JOIN mall_orders ON mall_orders.id = order_id JOIN accounts ON accounts.id = account
     WHERE order_id IN (SELECT order_id FROM ${ordersInGroup(asked.id, ownCaptain(user).account)})
     GROUP BY account, attr HAVING sum(${NOT_RETURNED_SQL}) > 0 ORDER BY min(sold.id)`,
  )) {
    const buyer = buyers.get(account) ?? { name: letter, goods: [] };
    const { name, attr_list } = JSON.parse(orderedGoods) as Required<
      Pick<OrderedGoods, 'name' | 'attr_list'>
    >;
    const kind = optionNames({ attr_list });
    buyer.goods.push({ name: kind ? `${name}（${kind}）` : name, num });
    buyers.set(account, buyer);
  }
  return { list: [...buyers.values()] };
});

answer(
  switchGoods,
  v.object({ ...byId, goods_id: id(), switch: maybe(oneOf(['', '0', '1'])) }),
  ({ asked: { id: activity, goods_id, switch: wanted }, user }) => {
    const { account } = ownCaptain(user);
    // 2: over. 3: withdrawn by the mall.
    const hasEnded = statusOf(findActivity(activity)) > 1;
    if (hasEnded) throw new Refusal('活动已经结束，不能再调整商品');
    if (!row('SELECT 1 FROM mall_activity_goods WHERE activity = ? AND goods = ?', activity, goods_id))
      throw new Refusal('该商品不在本次活动中', 404);
    // `mall_activity_off` has the goods that captains have switched off.
    const offRow = [activity, account, goods_id];
    const where = 'activity = ? AND captain = ? AND goods = ?';
    const isOff = row(`SELECT 1 FROM mall_activity_off WHERE ${where}`, ...offRow);
    // Without a wanted state the switch is toggled.
    const switchOn = wanted ? wanted === '1' : isOff;
    if (switchOn) run(`DELETE FROM mall_activity_off WHERE ${where}`, ...offRow);
    else run('INSERT OR IGNORE INTO mall_activity_off VALUES (?, ?, ?)', ...offRow);
  },
);

answer(activityLog, v.object(byId), ({ asked, user }) => {
  const { account: captain } = ownCaptain(user);
  // Refuses an unknown activity.
  findActivity(asked.id);
  const orders = ordersInGroup(asked.id, captain);
  const counts = row<{ orders: number; people: number }>(
    `SELECT count(*) AS orders, count(DISTINCT account) AS people FROM ${orders}`,
  )!;
  // Buyers count as visitors too: they may have ordered without opening the activity's page.
  const { visitors } = row<{ visitors: number }>(
    `SELECT count(*) AS visitors FROM (
       SELECT account FROM ${orders} UNION
       SELECT account FROM mall_activity_visits WHERE activity = ? AND captain = ?
     )`,
    asked.id,
    captain,
  )!;
  // `cents` is what was paid for the goods and not given back: `gone_paid` went back without an application for a
  // refund, `refund.price` by one.
  const list = rows<{ id: number; name: string; cover_pic: string; num: number; cents: number }>(
    `SELECT mall_goods.id, name, cover AS cover_pic, sum(${NOT_RETURNED_SQL}) AS num,
       sum(paid - gone_paid - coalesce(refund.price, 0)) AS cents
     FROM mall_order_lines AS sold JOIN mall_goods ON mall_goods.id = goods
       LEFT JOIN mall_refunds AS refund ON refund.line = sold.id AND is_refund = 1
     WHERE sold.order_id IN (SELECT order_id FROM ${orders})
     GROUP BY goods ORDER BY cents DESC, num DESC, goods`,
  );
  return {
    log_num: String(visitors),
    user_num: String(counts.people),
    order_num: String(counts.orders),
    order_price: centsText(sumOf(list, ({ cents }) => cents)),
    list: list
      .filter(({ num, cents }) => num || cents)
      .map(({ cents, ...goods }) => ({ ...goods, price: centsText(cents) })),
  };
});
