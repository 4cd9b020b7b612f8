import { goodsOf, goodsToPick } from '../goods/goods';
import type { ActivityRow } from './activities';
import type { AccountRow } from '../../base/accounts';
import { Refusal } from '../../base/answer';
import { row, rows } from '../../base/database';
import { centsText } from '@/resources/base/format';
import type { GoodsToPick } from '@/resources/mall/goods/goods';
import { NOT_IN_ACTIVITY } from '@/resources/mall/community/goods';

/** How goods are found that stand in an activity. */
export const withinActivity = ({ id: activity_id }: Pick<ActivityRow, 'id'>, middleman_id = 0) => ({
  sign: 'community',
  entry: { activity_id, middleman_id },
});

/** For queries: a captain, whom it takes, has switched the goods `offered` off for the own group. */
export const isSwitchedOff = `EXISTS (
  SELECT 1 FROM mall_activity_off AS off
  WHERE off.activity = offered.activity AND off.goods = offered.goods AND off.captain = ?
)`;

/** For queries: the goods that a group can buy, as `offered`. It takes the group's captain, who can switch some off. */
export const offeredTo = `mall_activity_goods AS offered JOIN mall_goods ON mall_goods.id = offered.goods
  WHERE onShelf = 1 AND NOT ${isSwitchedOff}`;

export const isOfferedTo = (captain: number, activity: number, goods: number) =>
  Boolean(
    row(
      `SELECT 1 FROM ${offeredTo} AND offered.activity = ? AND offered.goods = ?`,
      captain,
      activity,
      goods,
    ),
  );

/** Some goods at an activity's price, which is the same for everybody, with the pieces that it has. */
export function inActivity<T extends GoodsToPick>(goods: T, { id }: Pick<ActivityRow, 'id'>): T {
  const kinds = new Map(
    rows<{ attr: number; price: number; pieces: number }>(
      `SELECT attr, price, pieces FROM mall_activity_kinds
       WHERE activity = ? AND attr IN (SELECT id FROM mall_attrs WHERE goods = ?)`,
      id,
      goods.id,
    ).map((kind) => [kind.attr, kind]),
  );
  if (!kinds.size) throw new Refusal(NOT_IN_ACTIVITY);
  const attr = goods.attr.flatMap((one) => {
    const kind = kinds.get(one.id);
    if (!kind) return [];
    const price = centsText(kind.price);
    return { ...one, price, price_member: price, stock: one.gone ? 0 : kind.pieces };
  });
  const prices = [...kinds.values()].map((kind) => kind.price);
  const [least, most] = [centsText(Math.min(...prices)), centsText(Math.max(...prices))];
  const goods_num = attr.reduce((sum, { stock }) => sum + stock, 0);
  return {
    ...goods,
    attr,
    goods_num,
    goods_stock: goods_num,
    price: least,
    price_min: least,
    price_max: most,
    price_member_min: least,
    price_member_max: most,
    level_show: 0,
    is_level: 0,
    vip_card_appoint: { discount: '', is_vip_card_user: 0 },
  };
}

/** What somebody needs to choose of them. A `kind` that lies in a cart is there also when the goods have it no more. */
export const pickInActivity = (activity: ActivityRow, goods: number, user: AccountRow, kind?: number) =>
  inActivity(goodsToPick(goodsOf(goods), user, { ...withinActivity(activity), kind }), activity);
