import '../../community/neighbourSeeds';
import { onOpened, type ActivityRow } from './activities';
import { seedCaptains, type Captain } from './groupCaptains';
import { arrive, endActivity } from './course';
import './sale';
import '../orders/cart';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { handOver } from '../orders/orderSteps';
import type { activities } from '../seeds/activities';
import { withoutNotices } from '../../community/notice';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { rows, run, table } from '../../base/database';
import { completePayment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { timeChange } from '@/resources/base/format';
import { HOUR } from '@/resources/base/time';

/** Fills the captains' groups with orders of simulated neighbours, whenever an activity opens. */

type Seed = (typeof activities)[number];

/** The number of buyers in groups without a minimum. */
const USUAL_BUYERS = 2;
/** The pieces that each neighbour orders in groups that need a number of pieces. */
const PIECES_EACH = 4;

/** Kinds of an activity that any neighbour can buy now, without a limit of pieces. */
const kindsIn = (activity: number) =>
  rows<{ id: number; goods_attr_id: number }>(
    `SELECT goods AS id, min(attr) AS goods_attr_id FROM mall_activity_kinds
     JOIN mall_attrs ON mall_attrs.id = attr JOIN mall_goods ON mall_goods.id = goods
     WHERE activity = ? AND pieces > 9 AND mch = 0 AND most = 0 AND least = 0
       AND onShelf AND NOT negotiable AND sellAt <= ? GROUP BY goods`,
    activity,
    Date.now(),
  );

/**
 * The neighbours who order in a captain's group, and the number of buyers or pieces that it gets. In the demo captain's
 * groups two demo accounts order, except in the one that lacks two buyers: there they can complete the group by hand.
 */
function buyersWith(captain: Captain, { id }: ActivityRow, { condition, num = 0, lacks = 0 }: Seed) {
  const target = condition ? num - lacks : USUAL_BUYERS;
  const hasDemoBuyers = captain.mobile === demo.resident && !(condition === 1 && lacks === 2);
  const known = hasDemoBuyers
    ? [demo.member, demo.tenant].flatMap((phone) => accountByPhone(phone) ?? [])
    : [];
  const neighbours = rows<AccountRow>(
    `SELECT * FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL AND id <> ?
     ORDER BY (id + ?) * 7 % 23, id LIMIT ?`,
    captain.account,
    captain.account + id,
    (condition === 2 ? Math.ceil(target / PIECES_EACH) : target) - known.length,
  );
  return { known, all: [...known, ...neighbours], target };
}

/** Neighbours order in the groups of the seeds' captains, up to the number that the activity's seed says. */
function fillGroups(activity: ActivityRow, seed: Seed) {
  const { id, starts, ends } = activity;
  const now = Date.now();
  if (starts > now) return;
  const isOver = ends <= now;
  const kinds = kindsIn(id);
  if (!kinds.length) return;
  const from = Math.max(starts, Math.min(ends, now) - 20 * HOUR);
  // Orders are refused after an activity's end. If this one has ended already, the end is moved while neighbours order.
  if (isOver) run('UPDATE mall_activities SET ends = ? WHERE id = ?', now + HOUR, id);
  for (const captain of seedCaptains()) {
    let nextKind = captain.account;
    const order = (user: AccountRow, num: number, at?: number) => {
      const entry = {
        mch_id: 0,
        activity_id: id,
        middleman_id: captain.account,
        mobile: user.phone ?? `137${String(user.id).padStart(8, '0')}`,
        goods_list: [{ ...kinds[nextKind++ % kinds.length], num }],
      };
      const payment = submit(user, orderFormOf({ list: [entry] }), 'community');
      if (!at) return;
      alipayOrder(payment);
      completePayment(payment, 'alipay');
      run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(at), ordersOf(payment)[0]!.id);
    };
    const { known, all, target } = buyersWith(captain, activity, seed);
    all.forEach((user, at) => {
      const num = seed.condition === 2 ? Math.min(PIECES_EACH, target - PIECES_EACH * at) : 1 + (at % 2);
      order(user, num, from + at * HOUR);
    });
    // Demo accounts have a second order: still unpaid while the activity runs, or a second bag to pick up after it.
    if (!seed.lacks) for (const user of known) order(user, 1, isOver ? from + 9 * HOUR : undefined);
  }
  if (!isOver) return;
  run('UPDATE mall_activities SET ends = ? WHERE id = ?', ends, id);
  endActivity(id);
  withoutNotices(() => arrive(id));
  // Buyers with two orders have picked up the first.
  for (const { order, clerk } of rows<{ order: number; clerk: number }>(
    `SELECT min(order_id) AS "order", captain AS clerk FROM mall_activity_orders
     JOIN mall_orders ON mall_orders.id = order_id WHERE activity = ? GROUP BY account, captain HAVING count(*) > 1`,
    id,
  ))
    handOver(order, { clerk });
}

// The first activities are opened before the captains' table is filled: their orders wait for it.
const waiting: [ActivityRow, Seed][] = [];
onOpened((activity, seed) => {
  if (seedCaptains().length) fillGroups(activity, seed);
  else waiting.push([activity, seed]);
});
table('', () => waiting.splice(0).forEach(([activity, seed]) => fillGroups(activity, seed)));
