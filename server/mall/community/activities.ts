import { goodsCalled } from '../goods/goods';
import { activities, scarce } from '../seeds/activities';
import { onAccountsMerged } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { settings } from '../../base/settings';
import { centsOf, centsText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { ActivityStatus, CommunityActivity } from '@/resources/mall/community/activity';
import { NO_ACTIVITY } from '@/resources/mall/community/goods';

/**
 * A group-buy activity: goods that the mall sells to neighbours for some days. Each captain runs it with a group of
 * their own, who pick up the goods at the captain's door.
 */
export interface ActivityRow {
  id: number;
  title: string;
  /** In milliseconds since 1970. */
  starts: number;
  ends: number;
  /** What a group needs: 0 no minimum, `NEEDS_BUYERS` (1) `num` buyers, `NEEDS_PIECES` (2) `num` pieces. */
  condition: CommunityActivity['condition'];
  num: number;
  /** The discounts as JSON: orders of at least `from` cost `cut` less, both in cents. */
  steps: string;
  /** The names of the goods' categories, as JSON; the id of the first one is 1. */
  categories: string;
  /** 1: the mall has withdrawn the activity. */
  down: 0 | 1;
}

/** Values for the `condition` of an activity. */
export const NEEDS_BUYERS = 1;
export const NEEDS_PIECES = 2;

/** Values for the `status` of a group. */
export const GROUP_OPEN = 0;
export const GROUP_SUCCEEDED = 1;
/** The activity has ended without enough orders, or the mall has withdrawn it. */
export const GROUP_FAILED = 2;

/** One captain's group in an activity. */
export interface GroupRow {
  activity: number;
  captain: number;
  status: typeof GROUP_OPEN | typeof GROUP_SUCCEEDED | typeof GROUP_FAILED;
  /** 1: the goods are at the captain's pickup point. */
  arrived: 0 | 1;
  /** 1: the buyers have been told that they can pick up their goods. */
  reminded: 0 | 1;
}

// - mall_activity_goods: the goods of an activity. `rate` is the captain's commission, in hundredths of a percent.
// - mall_activity_kinds: their kinds. `pieces` is the stock for all groups together.
// - mall_activity_groups: the `GroupRow`s.
// - mall_activity_orders: `dropped` is why a paid order was cancelled together with its group; empty for all others.
// - mall_activity_off: the goods that captains have switched off for their groups.
// - mall_activity_visits: the users who have opened an activity's page in a captain's group.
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
  () => activities.forEach((_, seedIndex) => openActivity(seedIndex)),
);

type OpeningHandler = (activity: ActivityRow, seed: (typeof activities)[number]) => void;
const openingHandlers: OpeningHandler[] = [];
/** Runs `follow` for each new activity, in the same transaction; `seed` is what the activity was made from. */
export const onOpened = (follow: OpeningHandler) => void openingHandlers.push(follow);

const REOPENS = 'mall activity comes back';
const DEFAULT_PIECES = 60;

/**
 * Adds an activity from the seeds, by its index there, and schedules the next one from the same seed. If the activity
 * is running already, the next one follows when it ends. If it is still to come, the next one follows when it begins.
 * If it is over already, as an example of a past activity, no other follows.
 */
export function openActivity(seedIndex: number) {
  const seed = activities[seedIndex]!;
  const { title, begins, ends, condition = 0, num = 0, steps = [], goods: categories } = seed;
  const inDays = (days: number) => Date.now() + days * DAY;
  const id = insert('mall_activities', {
    title,
    starts: inDays(begins),
    ends: inDays(ends),
    condition,
    num,
    steps: JSON.stringify(steps),
    categories: JSON.stringify(Object.keys(categories)),
  });
  const reopensIn = begins > 0 ? begins : ends;
  if (reopensIn > 0) scheduleJob(reopensIn * DAY, REOPENS, seedIndex);
  Object.values(categories).forEach((yuanOffByGoods, categoryIndex) => {
    for (const [name, yuanOff] of Object.entries(yuanOffByGoods)) {
      const { id: goods, onShelf } = goodsCalled(name);
      // The mall may have stopped selling these goods since the last time.
      if (!onShelf) continue;
      insert('mall_activity_goods', {
        activity: id,
        goods,
        category: categoryIndex + 1,
        // The captain's commission: 8 to 15 percent.
        rate: 800 + (goods % 8) * 100,
      });
      // At most 30% come off: the shop may have lowered its price since the seeds were written.
      run(
        `INSERT INTO mall_activity_kinds SELECT ?, id, max(1, price * 7 / 10, price - ?), ? FROM mall_attrs
         WHERE goods = ? AND gone IS NULL`,
        id,
        centsOf(yuanOff),
        scarce[name] ?? DEFAULT_PIECES,
        goods,
      );
    }
  });
  for (const follow of openingHandlers) follow(findActivity(id), seed);
  return id;
}
onJob(REOPENS, (seedIndex) => openActivity(Number(seedIndex)));

/** Opens the next activity soon after this one was ended before its time, unless the next one exists already. */
export function reopenSoon(id: number) {
  const { title } = findActivity(id);
  if (row('SELECT 1 FROM mall_activities WHERE title = ? AND id > ?', title, id)) return;
  const seedIndex = activities.findIndex((seed) => seed.title === title);
  if (cancelJob(REOPENS, seedIndex).changes) scheduleJob(settings.operatorDelay, REOPENS, seedIndex);
}

export function findActivity(id: number) {
  const activity = row<ActivityRow>('SELECT * FROM mall_activities WHERE id = ?', id);
  if (!activity) throw new Refusal(NO_ACTIVITY, 404);
  return activity;
}

/** The activity's status. 0: to come. 1: running. 2: over. 3: withdrawn by the mall. */
export function statusOf({ starts, ends, down }: ActivityRow): ActivityStatus {
  if (down) return 3;
  const now = Date.now();
  return now < starts ? 0 : now < ends ? 1 : 2;
}

/** Why nobody can order or pay in an activity now; undefined while it runs. */
export const whyNotNow = (activity: ActivityRow) =>
  ['活动未开始', undefined, '活动已结束', '活动已下架'][statusOf(activity)];

/** A captain's group in an activity; without a record it is an open group. */
export const groupIn = (activity: number, captain: number): GroupRow =>
  row<GroupRow>(
    'SELECT * FROM mall_activity_groups WHERE activity = ? AND captain = ?',
    activity,
    captain,
  ) ?? { activity, captain, status: GROUP_OPEN, arrived: 0, reminded: 0 };

// When the accounts of two captains are merged, and both have a group in an activity, the successful group is kept. If
// both groups were successful, it is the one whose buyers have still to be told about their goods. The merge by itself
// keeps the group of `into` (`own`). So that group is deleted here if the group of `from` (`other`) has to stay.
onAccountsMerged((from, into) =>
  run(
    `DELETE FROM mall_activity_groups AS own WHERE captain = ? AND EXISTS (
       SELECT 1 FROM mall_activity_groups AS other WHERE captain = ? AND other.activity = own.activity
       AND other.status = ${GROUP_SUCCEEDED} AND (own.status = ${GROUP_FAILED} OR own.reminded > other.reminded)
     )`,
    into,
    from,
  ),
);

/**
 * SQL for the paid orders of a captain's group. Orders that were cancelled because the group failed are included: its
 * page still shows how many buyers it had.
 */
export const ordersInGroup = (activity: number, captain: number) => `mall_activity_orders
  JOIN mall_orders ON mall_orders.id = order_id
  WHERE activity = ${activity} AND mall_activity_orders.captain = ${captain} AND is_pay = 1
    AND (cancel_status <> 1 OR dropped <> '')`;

/** The number of buyers in a group, and of the pieces that they have bought and not given back (`gone`). */
export const groupTotals = (activity: number, captain: number) =>
  row<{ people: number; pieces: number }>(
    `SELECT count(DISTINCT account) AS people, coalesce(sum((
       SELECT sum(num - gone) FROM mall_order_lines WHERE order_id = mall_orders.id
     )), 0) AS pieces FROM ${ordersInGroup(activity, captain)}`,
  )!;

/** Whether these totals of a group are enough for the activity; without a minimum one order is enough. */
export const meetsMinimum = (
  { condition, num }: ActivityRow,
  { people, pieces }: ReturnType<typeof groupTotals>,
) => (condition === NEEDS_BUYERS ? people : pieces) >= Math.max(1, num);

/** The activity's discounts for large orders, as pages show them. */
export const discountsOf = ({ steps }: Pick<ActivityRow, 'steps'>): CommunityActivity['full_price'] =>
  (JSON.parse(steps) as { from: number; cut: number }[]).map(({ from, cut }) => ({
    full_price: centsText(from),
    reduce_price: centsText(cut),
  }));

/** An activity with the progress of one captain's group, as pages show it. */
export function shownActivity(activity: ActivityRow, captain: number): CommunityActivity {
  const { id, title, starts, ends, condition, num } = activity;
  const group = groupIn(id, captain);
  const totals = groupTotals(id, captain);
  const { people, pieces } = totals;
  // Refunds after the end don't change whether the group has succeeded.
  const isSuccess =
    group.status === GROUP_OPEN ? meetsMinimum(activity, totals) : group.status === GROUP_SUCCEEDED;
  const count = condition === NEEDS_BUYERS ? people : condition === NEEDS_PIECES ? pieces : 0;
  return {
    id,
    title,
    activity_status: statusOf(activity),
    condition,
    num,
    condition_count: count,
    // Seconds until the start.
    time: Math.max(0, Math.ceil((starts - Date.now()) / 1000)),
    end_at: timeChange(ends),
    // The group's progress in percent.
    rate: num ? Math.min(100, Math.floor((count / num) * 100)) : 100,
    user_num: people,
    all_sales: pieces,
    is_success: isSuccess ? 1 : 0,
    full_price: discountsOf(activity),
  };
}
