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
 * The account of the captain whose group a page shows (0 if there is none), and the fields about the captain (`told`).
 * `middleman_id` is the captain whom the page's link names. `bind` is the one whom a visitor has chosen: for users with
 * a login the server has stored their choice.
 */
function groupFor(
  { middleman_id, bind, longitude, latitude }: v.InferOutput<v.ObjectSchema<typeof groupFields, undefined>>,
  user?: AccountRow,
) {
  const from = longitude && latitude ? { longitude, latitude } : undefined;
  const chosen = user || captainOf(middleman_id) ? undefined : captainOf(bind);
  const { captain, shown } = chosen
    ? { captain: chosen, shown: shownCaptain(chosen, from) }
    : captainFor({ middleman_id, from }, user);
  const told: GroupTold = {
    middleman: shown,
    setting: { middleman: '团长' },
    is_middleman: Boolean(user && captainOf(user.id)),
  };
  return { captain: captain?.account ?? 0, told };
}

/**
 * The number of goods that a group can buy in some activities, and the pictures of the first `most`. `activities` is
 * SQL that lists the activities' ids.
 */
function goodsIn(captain: number, most: number, activities: string, ...values: number[]) {
  const from = `${offeredTo(captain)} AND offered.activity IN (${activities})`;
  const { count } = row<{ count: number }>(
    `SELECT count(DISTINCT offered.goods) AS count FROM ${from}`,
    ...values,
  )!;
  const covers = rows<{ cover_pic: string }>(
    `SELECT cover AS cover_pic FROM ${from} GROUP BY offered.goods ORDER BY min(offered.rowid) LIMIT ?`,
    ...values,
    most,
  );
  return { count, covers };
}

/**
 * The condition and order in SQL for activities that haven't ended: running ones come first, then those that end first.
 * Its two parameters are both the current time.
 */
const OPEN_SQL = 'down = 0 AND ends > ? ORDER BY starts > ?, ends, id';

answerAll(activityList, v.object({ ...groupFields, ...paging }), ({ asked, user }) => {
  const { captain, told } = groupFor(asked, user);
  const now = Date.now();
  const { list, pagination } = mallPageOfRows<ActivityRow>(
    asked,
    `SELECT * FROM mall_activities WHERE ${OPEN_SQL}`,
    now,
    now,
  );
  return {
    ...told,
    list: list.map((activity): ListedActivity => {
      const { count: goods_count, covers } = goodsIn(captain, 4, '?', activity.id);
      return { ...shownActivity(activity, captain), communityGoods_4: covers, goods_count };
    }),
    pagination,
  };
});

const AVATARS = 10;
/** The latest buyers in a group. */
const latestBuyersIn = (activity: number, captain: number) =>
  rows<{ avatar: string; at: string }>(
    `SELECT coalesce(headerimg, '') AS avatar, max(mall_orders.created_at) AS at
     FROM accounts JOIN (SELECT mall_orders.account, created_at FROM ${ordersInGroup(activity, captain)}) AS mall_orders
       ON accounts.id = mall_orders.account
     GROUP BY accounts.id ORDER BY at DESC LIMIT ?`,
    AVATARS,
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
  const { captain, told } = groupFor(asked, user);
  if (user && captain)
    run('INSERT OR IGNORE INTO mall_activity_visits VALUES (?, ?, ?)', activity.id, captain, user.id);
  const categories = rows<{ category: number }>(
    `SELECT DISTINCT category FROM ${offeredTo(captain)} AND offered.activity = ? ORDER BY category`,
    activity.id,
  );
  const names = JSON.parse(activity.categories) as string[];
  const latestBuyers = latestBuyersIn(activity.id, captain);
  return {
    ...told,
    activity: shownActivity(activity, captain),
    nav_list: categories.map(({ category: id }) => ({ id, name: names[id - 1]! })),
    user_list: latestBuyers.map(({ avatar }) => ({ avatar })),
    // When the latest buyer has ordered.
    end_time: latestBuyers[0] ? agoText(latestBuyers[0].at) : '',
    ...(statusOf(activity) > 1 && { recommend: runningGoods(captain) }),
  };
});

/** Goods of an activity, with the lowest price of their kinds in cents. */
interface FoundGoods {
  id: number;
  name: string;
  cover_pic: string;
  unit: string;
  subsidised: 0 | 1;
  price: number;
  /** The stock. */
  pieces: number;
  /** The pieces that the captain's group has bought. */
  bought: number;
}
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

/** The running activity that has these goods for the captain's group, else the next one to come. */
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
    const { captain, told } = groupFor(asked, user);
    const activity = activity_id ? findActivity(activity_id) : activityWith(goods, captain);
    if (activity.down) throw new Refusal(ACTIVITY_DOWN);
    if (!isOfferedTo(captain, activity.id, goods)) throw new Refusal(NOT_IN_ACTIVITY);
    const detail = goodsPageOf(goods, user, withinActivity(activity, captain));
    const page = `goods_id=${goods}&activity_id=${activity.id}&middleman_id=${captain}`;
    return {
      ...told,
      activity: shownActivity(activity, captain),
      goods: {
        ...detail,
        goods_marketing: { limit: '', shipping: '', pickup: '在团长的提货点自提' },
        express: '',
        page_url: `/plugins/community/goods/goods?${page}`,
      },
    };
  },
);

// The poster's link names the captain: its readers order in the same group.
drawPosters('community', {
  sign: '',
  keys: ['activity_id', 'middleman_id'],
  find(goods_id, activity_id = 0, middleman_id = 0) {
    return {
      within: withinActivity(findActivity(activity_id)),
      opens: { path: 'plugins/community/goods/goods', data: { goods_id, activity_id, middleman_id } },
    };
  },
});
