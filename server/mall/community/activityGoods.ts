import { goodsOf, goodsToPick } from '../goods/goods';
import type { ActivityRow } from './activities';
import type { AccountRow } from '../../base/accountRecords';
import { row } from '../../base/database';

/** How goods are found that stand in an activity. */
export const withinActivity = ({ id: activity_id }: Pick<ActivityRow, 'id'>, middleman_id = 0) => ({
  sign: 'community',
  entry: { activity_id, middleman_id },
});

/** For queries: a captain has switched the goods `offered` off for the own group. */
export const isSwitchedOff = (captain: number) => `EXISTS (
  SELECT 1 FROM mall_activity_off AS off
  WHERE off.activity = offered.activity AND off.goods = offered.goods AND off.captain = ${captain}
)`;

/**
 * For queries: the goods that a group can buy, as `offered`, while one of their kinds in the activity is still there. Its
 * captain can switch some off.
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

/** What somebody needs to choose of them. A `kind` that lies in a cart is there also when the goods have it no more. */
export const pickInActivity = (activity: ActivityRow, goods: number, user: AccountRow, kind?: number) =>
  goodsToPick(goodsOf(goods), user, { ...withinActivity(activity), kind });
