import { goodsOf, goodsToPick } from '../goods/goods';
import type { ActivityRow } from './activities';
import type { AccountRow } from '../../base/accountRecords';
import { row } from '../../base/database';

// The goods of activities. An activity is a group buy of neighbours: the mall sells certain goods for some days, and
// each captain runs the activity with a group of their own.

/**
 * An activity as functions such as `goodsToPick` expect it (`SaleContext`): they then answer goods with the prices and
 * the stock that these have in the activity. `middleman_id` is the account of the captain whose group buys the goods;
 * with 0, goods that a captain has switched off are included.
 */
export const withinActivity = ({ id: activity_id }: Pick<ActivityRow, 'id'>, middleman_id = 0) => ({
  sign: 'community',
  entry: { activity_id, middleman_id },
});

/**
 * Condition in SQL for goods that a captain has switched off for their group. The query needs mall_activity_goods under
 * the alias `offered`.
 */
export const switchedOffSql = (captain: number) => `EXISTS (
  SELECT 1 FROM mall_activity_off AS off
  WHERE off.activity = offered.activity AND off.goods = offered.goods AND off.captain = ${captain}
)`;

/**
 * SQL for the goods of all activities that a captain's group can buy, as `offered`: on the shelf, with at least one
 * kind that the shop hasn't deleted, and not switched off by the captain.
 */
export const offeredTo = (captain: number) => `mall_activity_goods AS offered
  JOIN mall_goods ON mall_goods.id = offered.goods
  WHERE onShelf = 1 AND EXISTS (
    SELECT 1 FROM mall_activity_kinds AS kind JOIN mall_attrs ON mall_attrs.id = attr
    WHERE kind.activity = offered.activity AND mall_attrs.goods = offered.goods AND gone IS NULL
  ) AND NOT ${switchedOffSql(captain)}`;

export const isOfferedTo = (captain: number, activity: number, goods: number) =>
  Boolean(
    row(
      `SELECT 1 FROM ${offeredTo(captain)} AND offered.activity = ? AND offered.goods = ?`,
      activity,
      goods,
    ),
  );

/**
 * The goods with their kinds, for a buyer to choose from. `kind` is the id of a kind that the buyer has in the cart: it
 * is included even if the shop has deleted it. Goods that a captain has switched off are included, too, as a buyer's
 * cart belongs to the activity, not to a captain's group.
 */
export const pickInActivity = (activity: ActivityRow, goods: number, user: AccountRow, kind?: number) =>
  goodsToPick(goodsOf(goods), user, { ...withinActivity(activity), kind });
