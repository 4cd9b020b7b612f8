import { goodsCalled } from '../goods/goods';
import { activities, scarce } from '../seeds/activities';
import { onJoin } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import { cancelDue, dueIn, onDue } from '../../base/due';
import { settings } from '../../base/settings';
import { centsOf, centsText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { ActivityStatus, CommunityActivity } from '@/resources/mall/community/activity';
import { NO_ACTIVITY } from '@/resources/mall/community/goods';

/** What the mall offers the neighbourhood for a while; each captain runs it with neighbours of their own. */
export interface ActivityRow {
  id: number;
  title: string;
  starts: number;
  ends: number;
  condition: CommunityActivity['condition'];
  num: number;
  /** As JSON: from which amount on how much comes off, in cents. */
  steps: string;
  /** The names under which its goods stand, as JSON; they are numbered from 1. */
  categories: string;
  /** 1: the mall has taken it down. */
  down: 0 | 1;
}

/** One captain's group. `status`: 0 gathers, 1 has what it takes when its time is over, 2 hasn't, or was taken down. */
export interface GroupRow {
  activity: number;
  captain: number;
  status: 0 | 1 | 2;
  /** 1: the goods are at the captain's point; the neighbours have been told. */
  arrived: 0 | 1;
  reminded: 0 | 1;
}

// `rate` is what the captain earns on some goods, in hundredths of a percent; `pieces` is what all groups together can have.
table(
  `CREATE TABLE mall_activities (
    id INTEGER PRIMARY KEY, title TEXT NOT NULL, starts INTEGER NOT NULL, ends INTEGER NOT NULL,
    condition INTEGER NOT NULL, num INTEGER NOT NULL, steps TEXT NOT NULL DEFAULT '[]',
    categories TEXT NOT NULL DEFAULT '[]', down INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE mall_activity_goods (
    activity INTEGER NOT NULL REFERENCES mall_activities, goods INTEGER NOT NULL REFERENCES mall_goods,
    category INTEGER NOT NULL, rate INTEGER NOT NULL, PRIMARY KEY (activity, goods)
  );
  CREATE INDEX mall_activities_with ON mall_activity_goods (goods);
  CREATE TABLE mall_activity_kinds (
    activity INTEGER NOT NULL REFERENCES mall_activities, attr INTEGER NOT NULL REFERENCES mall_attrs,
    price INTEGER NOT NULL, pieces INTEGER NOT NULL CHECK (pieces >= 0), PRIMARY KEY (activity, attr)
  );
  CREATE TABLE mall_activity_groups (
    activity INTEGER NOT NULL REFERENCES mall_activities, captain INTEGER NOT NULL REFERENCES accounts,
    status INTEGER NOT NULL DEFAULT 0, arrived INTEGER NOT NULL DEFAULT 0, reminded INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (activity, captain)
  );
  CREATE TABLE mall_activity_orders (
    order_id INTEGER PRIMARY KEY REFERENCES mall_orders, activity INTEGER NOT NULL REFERENCES mall_activities,
    captain INTEGER NOT NULL REFERENCES accounts, dropped TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX mall_activity_orders_of ON mall_activity_orders (activity, captain);
  CREATE INDEX mall_activity_orders_by ON mall_activity_orders (captain);
  CREATE TABLE mall_activity_off (
    activity INTEGER NOT NULL REFERENCES mall_activities, captain INTEGER NOT NULL REFERENCES accounts,
    goods INTEGER NOT NULL REFERENCES mall_goods, PRIMARY KEY (activity, captain, goods)
  );
  CREATE TABLE mall_activity_visits (
    activity INTEGER NOT NULL REFERENCES mall_activities, captain INTEGER NOT NULL REFERENCES accounts,
    account INTEGER NOT NULL REFERENCES accounts, PRIMARY KEY (activity, captain, account)
  );`,
  () => activities.forEach((_, at) => openActivity(at)),
);

type Follow = (activity: ActivityRow, seed: (typeof activities)[number]) => void;
const followers: Follow[] = [];
/** Hears of each activity that the mall puts up, in the same transaction: neighbours order in it. */
export const onOpened = (follow: Follow) => void followers.push(follow);

const NEXT = 'mall activity comes back';
const PLENTY = 60;

/** Puts up one of the mall's programme, with times of its own. It comes back once it is over, or has begun if it was to come. */
export function openActivity(place: number) {
  const seed = activities[place]!;
  const { title, begins, ends, condition = 0, num = 0, steps = [], goods } = seed;
  const at = (days: number) => Date.now() + days * DAY;
  const id = insert('mall_activities', {
    title,
    starts: at(begins),
    ends: at(ends),
    condition,
    num,
    steps: JSON.stringify(steps),
    categories: JSON.stringify(Object.keys(goods)),
  });
  const changes = begins > 0 ? begins : ends;
  if (changes > 0) dueIn(changes * DAY, NEXT, place);
  Object.values(goods).forEach((some, category) => {
    for (const [start, less] of Object.entries(some)) {
      const { id: of, onShelf } = goodsCalled(start);
      // It comes back without what the mall sells no more.
      if (!onShelf) continue;
      insert('mall_activity_goods', {
        activity: id,
        goods: of,
        category: category + 1,
        rate: 800 + (of % 8) * 100,
      });
      // Some kinds may cost next to nothing by then.
      run(
        `INSERT INTO mall_activity_kinds SELECT ?, id, max(1, price * 7 / 10, price - ?), ? FROM mall_attrs
         WHERE goods = ? AND gone IS NULL`,
        id,
        centsOf(less),
        scarce[start] ?? PLENTY,
        of,
      );
    }
  });
  for (const follow of followers) follow(findActivity(id), seed);
  return id;
}
onDue(NEXT, (place) => openActivity(Number(place)));

/** What has been ended before its time comes back right away. */
export function comeBack(id: number) {
  const { title } = findActivity(id);
  if (row('SELECT 1 FROM mall_activities WHERE title = ? AND id > ?', title, id)) return;
  const place = activities.findIndex((seed) => seed.title === title);
  if (cancelDue(NEXT, place).changes) dueIn(settings.operatorDelay, NEXT, place);
}

export function findActivity(id: number) {
  const activity = row<ActivityRow>('SELECT * FROM mall_activities WHERE id = ?', id);
  if (!activity) throw new Refusal(NO_ACTIVITY, 404);
  return activity;
}

export function statusOf({ starts, ends, down }: ActivityRow): ActivityStatus {
  if (down) return 3;
  const now = Date.now();
  return now < starts ? 0 : now < ends ? 1 : 2;
}

/** Why nobody can order or pay in an activity now; nothing while it runs. */
export const whyNotNow = (activity: ActivityRow) =>
  ['活动未开始', undefined, '活动已结束', '活动已下架'][statusOf(activity)];

/** A captain's group in an activity; it is there from the start, whoever has joined. */
export const groupIn = (activity: number, captain: number): GroupRow =>
  row<GroupRow>(
    'SELECT * FROM mall_activity_groups WHERE activity = ? AND captain = ?',
    activity,
    captain,
  ) ?? { activity, captain, status: 0, arrived: 0, reminded: 0 };

// Of two captains who are one person, the group counts that has what it takes, and has still to hear of its goods.
onJoin((from, into) =>
  run(
    `DELETE FROM mall_activity_groups AS own WHERE captain = ? AND EXISTS (
       SELECT 1 FROM mall_activity_groups AS other WHERE captain = ? AND other.activity = own.activity
       AND other.status = 1 AND (own.status = 2 OR own.reminded > other.reminded)
     )`,
    into,
    from,
  ),
);

/**
 * For queries: the orders that count in a captain's group. Open ones count once they are paid; those that were dropped with
 * their group tell how far that had come.
 */
export const ordersInGroup = (activity: number, captain: number) => `mall_activity_orders
  JOIN mall_orders ON mall_orders.id = order_id
  WHERE activity = ${activity} AND mall_activity_orders.captain = ${captain} AND is_pay = 1
    AND (cancel_status <> 1 OR dropped <> '')`;

/** How many people a group has, and how many pieces they have bought. */
export const countedIn = (activity: number, captain: number) =>
  row<{ people: number; pieces: number }>(
    `SELECT count(DISTINCT account) AS people, coalesce(sum((
       SELECT sum(num - gone) FROM mall_order_lines WHERE order_id = mall_orders.id
     )), 0) AS pieces FROM ${ordersInGroup(activity, captain)}`,
  )!;

/** Whether so many are what a group takes; without a threshold it takes one order. */
export const isEnough = ({ condition, num }: ActivityRow, { people, pieces }: ReturnType<typeof countedIn>) =>
  (condition === 1 ? people : pieces) >= Math.max(1, num);

/** Who buys for enough pays less. */
export const fullPriceOf = ({ steps }: Pick<ActivityRow, 'steps'>): CommunityActivity['full_price'] =>
  (JSON.parse(steps) as { from: number; cut: number }[]).map(({ from, cut }) => ({
    full_price: centsText(from),
    reduce_price: centsText(cut),
  }));

/** An activity as one captain's group has it. */
export function shownActivity(activity: ActivityRow, captain: number): CommunityActivity {
  const { id, title, starts, ends, condition, num } = activity;
  const group = groupIn(id, captain);
  const counted = countedIn(id, captain);
  const { people, pieces } = counted;
  // What is given back later changes nothing about how it has ended.
  const isOn = group.status ? group.status === 1 : isEnough(activity, counted);
  const count = condition === 1 ? people : condition ? pieces : 0;
  return {
    id,
    title,
    activity_status: statusOf(activity),
    condition,
    num,
    condition_count: count,
    time: Math.max(0, Math.ceil((starts - Date.now()) / 1000)),
    end_at: timeChange(ends),
    rate: num ? Math.min(100, Math.floor((count / num) * 100)) : 100,
    user_num: people,
    all_sales: pieces,
    is_success: isOn ? 1 : 0,
    full_price: fullPriceOf(activity),
  };
}
