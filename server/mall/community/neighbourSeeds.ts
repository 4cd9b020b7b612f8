import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { NEEDS_BUYERS, NEEDS_PIECES, onOpened, type ActivityRow } from './activities';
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

/** This file fills the captains' groups with orders of simulated neighbours, whenever an activity opens. */

/**
 * The seed of an activity. `condition` is what each captain's group needs: `num` buyers (NEEDS_BUYERS) or `num` pieces
 * (NEEDS_PIECES). `lacks` is how many of these are still missing after the simulated neighbours have ordered.
 */
type ActivitySeed = (typeof activities)[number];

/** The number of buyers in groups without a minimum. */
const USUAL_BUYERS = 2;
/** The pieces that each neighbour orders in groups that need a number of pieces. */
const PIECES_EACH = 4;

/**
 * One kind of each of the goods in an activity, as lines of an order have them. Only goods that any neighbour can buy
 * now, in any number.
 */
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
 * The neighbours who order in a captain's group (`buyers`), and the number of buyers or pieces that the group gets
 * (`target`).
 *
 * If the captain is the demo resident, two other demo accounts (`demoBuyers`) order as well. The activity that lacks
 * two buyers is an exception: there a developer can complete the group with these two accounts.
 */
function buyersWith(captain: Captain, { id }: ActivityRow, { condition, num = 0, lacks = 0 }: ActivitySeed) {
  const target = condition ? num - lacks : USUAL_BUYERS;
  const hasDemoBuyers = captain.mobile === demo.resident && !(condition === NEEDS_BUYERS && lacks === 2);
  const demoBuyers = hasDemoBuyers
    ? [demo.member, demo.tenant].flatMap((phone) => accountByPhone(phone) ?? [])
    : [];
  const buyerCount = condition === NEEDS_PIECES ? Math.ceil(target / PIECES_EACH) : target;
  // Accounts without a phone number are simulated neighbours. They are sorted differently for each captain and
  // activity, so that not always the same ones buy.
  const neighbours = rows<AccountRow>(
    `SELECT * FROM accounts WHERE ${IS_NEIGHBOUR_SQL} AND id <> ?
     ORDER BY (id + ?) * 7 % 23, id LIMIT ?`,
    captain.account,
    captain.account + id,
    buyerCount - demoBuyers.length,
  );
  return { demoBuyers, buyers: [...demoBuyers, ...neighbours], target };
}

/** Neighbours order in the groups of the seeds' captains, up to the number that the activity's seed says. */
function fillGroups(activity: ActivityRow, seed: ActivitySeed) {
  const { id, starts, ends } = activity;
  const now = Date.now();
  if (starts > now) return;
  const isOver = ends <= now;
  const kinds = kindsIn(id);
  if (!kinds.length) return;
  // One order comes every hour. All are in the past: an activity that the seeds open as running began a day ago.
  const firstOrderAt = Math.max(starts, Math.min(ends, now) - 20 * HOUR);
  // Orders are refused after an activity's end. If this one has ended already, the end is moved while neighbours order.
  if (isOver) run('UPDATE mall_activities SET ends = ? WHERE id = ?', now + HOUR, id);
  for (const captain of seedCaptains()) {
    // The index of the kind for the next order. It begins with the captain's id, so that groups differ in their goods.
    let nextKind = captain.account;
    /** Places an order of `num` pieces, paid at the time `paidAt`; without a time it stays unpaid. */
    const order = (user: AccountRow, num: number, paidAt?: number) => {
      const shopForm = {
        mch_id: 0,
        activity_id: id,
        middleman_id: captain.account,
        mobile: user.phone ?? `137${String(user.id).padStart(8, '0')}`,
        goods_list: [{ ...kinds[nextKind++ % kinds.length], num }],
      };
      const payment = submit(user, orderFormOf({ list: [shopForm] }), 'community');
      if (!paidAt) return;
      // Tells the simulated Alipay of the bill, which it needs for refunds.
      alipayOrder(payment);
      completePayment(payment, 'alipay');
      run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(paidAt), ordersOf(payment)[0]!.id);
    };
    const { demoBuyers, buyers, target } = buyersWith(captain, activity, seed);
    buyers.forEach((user, index) => {
      const missingPieces = target - PIECES_EACH * index;
      const num = seed.condition === NEEDS_PIECES ? Math.min(PIECES_EACH, missingPieces) : 1 + (index % 2);
      order(user, num, firstOrderAt + index * HOUR);
    });
    // In groups that lack nothing, the demo accounts have a second order: still unpaid while the activity runs, or a
    // second bag to pick up after it.
    if (!seed.lacks)
      for (const user of demoBuyers) order(user, 1, isOver ? firstOrderAt + 9 * HOUR : undefined);
  }
  if (!isOver) return;
  run('UPDATE mall_activities SET ends = ? WHERE id = ?', ends, id);
  endActivity(id);
  // The goods have arrived at the captains' pickup points.
  withoutNotices(() => arrive(id));
  // Buyers with two orders have picked up the first.
  for (const { order, clerk } of rows<{ order: number; clerk: number }>(
    `SELECT min(order_id) AS "order", captain AS clerk FROM mall_activity_orders
     JOIN mall_orders ON mall_orders.id = order_id WHERE activity = ? GROUP BY account, captain HAVING count(*) > 1`,
    id,
  ))
    handOver(order, { clerk });
}

// At the first start, the activities are opened before there are any captains. So their groups are filled here, after
// the seeds of all tables above.
const waiting: [ActivityRow, ActivitySeed][] = [];
onOpened((activity, seed) => {
  if (seedCaptains().length) fillGroups(activity, seed);
  else waiting.push([activity, seed]);
});
table('', () => waiting.splice(0).forEach(([activity, seed]) => fillGroups(activity, seed)));
