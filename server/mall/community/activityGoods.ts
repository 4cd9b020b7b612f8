import { goodsOf, goodsToPick } from '../goods/goods';
import type { ActivityRow } from './activities';
import type { AccountRow } from '../../base/accountRecords';
import { row } from '../../base/database';

/** The sale in which goods of an activity are looked up: their prices and stock are those of the activity. */
export const withinActivity = ({ id: activity_id }: Pick<ActivityRow, 'id'>, middleman_id = 0) => ({
  sign: 'community',
  entry: { activity_id, middleman_id },
});

/** SQL condition: the captain has switched off the goods `offered` for their group. */
export const isSwitchedOff = (captain: number) => `EXISTS (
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
  ) AND NOT ${isSwitchedOff(captain)}`;

export const isOfferedTo = (captain: number, activity: number, goods: number) =>
  Boolean(
    row(
      `SELECT 1 FROM ${offeredTo(captain)} AND offered.activity = ? AND offered.goods = ?`,
      activity,
      goods,
    ),
  );

/**
 * The goods with their kinds, for a buyer to choose from. A `kind` from a cart is included even if the shop has deleted
 * it.
 */
export const pickInActivity = (activity: ActivityRow, goods: number, user: AccountRow, kind?: number) =>
  goodsToPick(goodsOf(goods), user, { ...withinActivity(activity), kind });
