import * as v from 'valibot';
import './sale';
import { findActivity, ordersInGroup, shownActivity, statusOf, type ActivityRow } from './activities';
import { isOfferedTo, offeredTo, withinActivity } from './activityGoods';
import { captainFor, captainOf, shownCaptain } from './groupCaptains';
import { goodsPageOf } from '../pages/goodsPage';
import { isPartner } from '../member';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, Refusal } from '../../base/answer';
import { row, rows, run } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, number, paging } from '../../base/shapes';
import { agoText, centsText } from '@/resources/base/format';
import {
  ACTIVITY_DOWN,
  activityGoods,
  activityGoodsDetail,
  activityList,
  activityPage,
  NOT_IN_ACTIVITY,
  type ActivityGoods,
  type GroupTold,
  type ListedActivity,
} from '@/resources/mall/community/goods';

// The pages by which neighbours order in a captain's group: the list of activities, one activity, and its goods.

join({
  deals: { name: '社区团购', picture: 'community', page: '/plugins/community/list/list', place: 121 },
});

/** The fields of a call by which `groupFor` finds the group that a page shows. */
const groupFields = {
  middleman_id: maybe(id()),
  bind: maybe(id()),
  longitude: maybe(number()),
  latitude: maybe(number()),
};

/**
 * Finds the captain whose group a page shows: the account (0 if there is no captain), and the fields about the captain
 * that all these pages have.
 *
 * - `middleman_id`: the captain whom the page's link names.
 * - `bind`: the captain whom a visitor has chosen on this phone. For users with a login, the server has stored the
 *   choice.
 * - If there is no choice: the user, if they are a captain, or else the nearest captain.
 */
function groupFor(
  { middleman_id, bind, longitude, latitude }: v.InferOutput<v.ObjectSchema<typeof groupFields, undefined>>,
  user?: AccountRow,
) {
  const position = longitude && latitude ? { longitude, latitude } : undefined;
  const usesBind = !user && !captainOf(middleman_id);
  const chosen = usesBind ? captainOf(bind) : undefined;
  const { captain, shown } = chosen
    ? { captain: chosen, shown: shownCaptain(chosen, position) }
    : captainFor({ middleman_id, from: position }, user);
  const captainFields: GroupTold = {
    middleman: shown,
    // The mall's word for a captain.
    setting: { middleman: '团长' },
    is_middleman: Boolean(user && captainOf(user.id)),
  };
  return { captain: captain?.account ?? 0, captainFields };
}

/**
 * The number of goods that a group can buy in some activities, and the pictures of the first ones. `activityIdsSql` is
 * SQL that lists the activities' ids, with its parameters in `values`.
 */
function goodsIn(captain: number, maxPictures: number, activityIdsSql: string, ...values: number[]) {
  // `offeredTo` is SQL for a table and the conditions for its rows: more conditions can follow.
  const offeredGoodsSql = `${offeredTo(captain)} AND offered.activity IN (${activityIdsSql})`;
  const { count } = row<{ count: number }>(
    `SELECT count(DISTINCT offered.goods) AS count FROM ${offeredGoodsSql}`,
    ...values,
  )!;
  const covers = rows<{ cover_pic: string }>(
    `SELECT cover AS cover_pic FROM ${offeredGoodsSql} GROUP BY offered.goods ORDER BY min(offered.rowid) LIMIT ?`,
    ...values,
    maxPictures,
  );
  return { count, covers };
}

/**
 * The condition and order in SQL for activities that haven't ended: running ones come first, then those that end first.
 * Its two parameters are both the current time. `down` is 1 if the mall has withdrawn the activity.
 */
const OPEN_SQL = 'down = 0 AND ends > ? ORDER BY starts > ?, ends, id';

answerAll(activityList, v.object({ ...groupFields, ...paging }), ({ asked, user }) => {
  const { captain, captainFields } = groupFor(asked, user);
  const now = Date.now();
  const { list, pagination } = mallPageOfRows<ActivityRow>(
    asked,
    `SELECT * FROM mall_activities WHERE ${OPEN_SQL}`,
    now,
    now,
  );
  return {
    ...captainFields,
    list: list.map((activity): ListedActivity => {
      const { count: goods_count, covers } = goodsIn(captain, 4, '?', activity.id);
      return { ...shownActivity(activity, captain), communityGoods_4: covers, goods_count };
    }),
    pagination,
  };
});

const MAX_AVATARS = 10;
/** The pictures of the latest buyers in a group, and when each of them has last ordered. */
const latestBuyersIn = (activity: number, captain: number) =>
  rows<{ avatar: string; at: string }>(
    `SELECT coalesce(headerimg, '') AS avatar, max(group_orders.created_at) AS at
     FROM accounts
       JOIN (SELECT mall_orders.account, created_at FROM ${ordersInGroup(activity, captain)}) AS group_orders
       ON accounts.id = group_orders.account
     GROUP BY accounts.id ORDER BY at DESC LIMIT ?`,
    MAX_AVATARS,
  );

/** Goods of the running activities, shown on the page of an activity that has ended. */
function runningGoods(captain: number) {
  const now = Date.now();
  const running = 'SELECT id FROM mall_activities WHERE down = 0 AND starts <= ? AND ends > ?';
  const { count, covers } = goodsIn(captain, 3, running, now, now);
  return count ? { count, goods_list: covers } : undefined;
}

answerAll(activityPage, v.object({ id: id(), ...groupFields }), ({ asked, user }) => {
  const activity = findActivity(asked.id);
  const { captain, captainFields } = groupFor(asked, user);
  // The captain's dashboard shows how many users have visited the activity.
  if (user && captain)
    run('INSERT OR IGNORE INTO mall_activity_visits VALUES (?, ?, ?)', activity.id, captain, user.id);
  const categories = rows<{ category: number }>(
    `SELECT DISTINCT category FROM ${offeredTo(captain)} AND offered.activity = ? ORDER BY category`,
    activity.id,
  );
  const categoryNames = JSON.parse(activity.categories) as string[];
  const latestBuyers = latestBuyersIn(activity.id, captain);
  // 2: over. 3: withdrawn by the mall.
  const hasEnded = statusOf(activity) > 1;
  return {
    ...captainFields,
    activity: shownActivity(activity, captain),
    // The ids of an activity's categories begin with 1.
    nav_list: categories.map(({ category: id }) => ({ id, name: categoryNames[id - 1]! })),
    user_list: latestBuyers.map(({ avatar }) => ({ avatar })),
    // The time since the latest order: "3分钟前".
    end_time: latestBuyers[0] ? agoText(latestBuyers[0].at) : '',
    ...(hasEnded && { recommend: runningGoods(captain) }),
  };
});

/** Goods of an activity. */
interface FoundGoods {
  id: number;
  name: string;
  cover_pic: string;
  unit: string;
  /** 1: subsidised for residents, so that partners of the mall can't buy the goods. */
  subsidised: 0 | 1;
  /** The lowest price of their kinds, in cents. */
  price: number;
  /** The stock. */
  pieces: number;
  /** The pieces that the captain's group has bought. */
  bought: number;
}
// `cat_id` 0: goods of all categories. `middleman_id` is the captain whom the answer to `activityPage` has named. The
// price is that of the activity, unless the mall's own has become lower.
answerAll(
  activityGoods,
  v.object({ activity_id: id(), middleman_id: id(), cat_id: id(), ...paging }),
  ({ asked: { activity_id, middleman_id: captain, cat_id, page, size }, user }) => {
    const { id: activity } = findActivity(activity_id);
    const { list, pagination } = mallPageOfRows<FoundGoods>(
      { page, size },
      `SELECT found.id, name, cover AS cover_pic, unit, subsidised,
         min(min(mall_activity_kinds.price, mall_attrs.price)) AS price, sum(pieces) AS pieces,
         (SELECT coalesce(sum(num - mall_order_lines.gone), 0) FROM mall_order_lines
          WHERE goods = found.id AND order_id IN (SELECT mall_orders.id FROM ${ordersInGroup(activity, captain)})) AS bought
       FROM (SELECT mall_goods.*, category, offered.rowid AS place FROM ${offeredTo(captain)}
         AND offered.activity = ? AND ? IN (0, category)) AS found
         JOIN mall_attrs ON mall_attrs.goods = found.id AND mall_attrs.gone IS NULL
         JOIN mall_activity_kinds ON attr = mall_attrs.id AND activity = ?
       GROUP BY found.id ORDER BY category, place`,
      activity,
      cat_id,
      activity,
    );
    const isPartnerOfMall = isPartner(user);
    return {
      list: list.map(({ unit, subsidised, price, pieces, bought, ...goods }): ActivityGoods => ({
        ...goods,
        goodsWarehouse: { unit },
        goods_stock: pieces,
        min_price: centsText(price),
        sales: bought ? `已售${bought}${unit}` : '',
        buy_goods_auth: !(subsidised && isPartnerOfMall),
      })),
      pagination,
    };
  },
);

/** An activity that has these goods for the captain's group: a running one if possible, else one that is to come. */
function activityWith(goods: number, captain: number) {
  const now = Date.now();
  const open = rows<ActivityRow>(`SELECT * FROM mall_activities WHERE ${OPEN_SQL}`, now, now);
  const found = open.find(({ id }) => isOfferedTo(captain, id, goods));
  if (!found) throw new Refusal(NOT_IN_ACTIVITY);
  return found;
}

answerAll(
  activityGoodsDetail,
  v.object({ goods_id: id(), activity_id: maybe(id()), ...groupFields }),
  ({ asked, user }) => {
    const { goods_id: goods, activity_id } = asked;
    const { captain, captainFields } = groupFor(asked, user);
    const activity = activity_id ? findActivity(activity_id) : activityWith(goods, captain);
    if (activity.down) throw new Refusal(ACTIVITY_DOWN);
    if (!isOfferedTo(captain, activity.id, goods)) throw new Refusal(NOT_IN_ACTIVITY);
    const detail = goodsPageOf(goods, user, withinActivity(activity, captain));
    const query = `goods_id=${goods}&activity_id=${activity.id}&middleman_id=${captain}`;
    return {
      ...captainFields,
      activity: shownActivity(activity, captain),
      goods: {
        ...detail,
        // The captain hands the goods over: texts about parcels are left out.
        goods_marketing: { limit: '', shipping: '', pickup: '在团长的提货点自提' },
        express: '',
        page_url: `/plugins/community/goods/goods?${query}`,
      },
    };
  },
);

// Posters of the goods in an activity. `keys` are further ids in the calls. `find` gets them, and answers the activity
// whose price the poster shows (`within`), and the page that its QR code opens. The link to that page names the
// captain, so that readers of the poster order in the same group.
drawPosters('community', {
  // If the call has no `activity_id`, `find` isn't called, and the poster shows the goods at their ordinary price.
  sign: '',
  keys: ['activity_id', 'middleman_id'],
  find(goods_id, activity_id, middleman_id) {
    return {
      // Without the captain: the prices are the same in all groups.
      within: withinActivity(findActivity(activity_id)),
      opens: { path: 'plugins/community/goods/goods', data: { goods_id, activity_id, middleman_id } },
    };
  },
});
