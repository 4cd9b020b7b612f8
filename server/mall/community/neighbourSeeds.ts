import '../../community/neighbourSeeds';
import { onOpened, type ActivityRow } from './activities';
import { knownCaptains, type Captain } from './groupCaptains';
import { arrive, endActivity } from './course';
import './sale';
import '../orders/cart';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { handOver } from '../orders/orderSteps';
import type { activities } from '../seeds/activities';
import { untold } from '../../community/notice';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { rows, run, table } from '../../base/database';
import { settle } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { timeChange } from '@/resources/base/format';
import { HOUR } from '@/resources/base/time';

type Seed = (typeof activities)[number];

/** How many order where nothing says how many it takes, and how many pieces one takes where these count. */
const SOME = 2;
const EACH = 4;

/** Some goods of an activity that everybody can have now, as many as they like. */
const kindsIn = (activity: number) =>
  rows<{ id: number; goods_attr_id: number }>(
    `SELECT goods AS id, min(attr) AS goods_attr_id FROM mall_activity_kinds
     JOIN mall_attrs ON mall_attrs.id = attr JOIN mall_goods ON mall_goods.id = goods
     WHERE activity = ? AND pieces > 9 AND mch = 0 AND most = 0 AND least = 0
       AND onShelf AND NOT negotiable AND sellAt <= ? GROUP BY goods`,
    activity,
    Date.now(),
  );

/** Who orders with a captain. The demo accounts leave the group that lacks two: they can fill it. */
function buyersWith(captain: Captain, { id }: ActivityRow, { condition, num = 0, lacks = 0 }: Seed) {
  const there = condition ? num - lacks : SOME;
  const isTheirs = captain.mobile === demo.resident && !(condition === 1 && lacks === 2);
  const known = isTheirs ? [demo.member, demo.tenant].flatMap((phone) => accountByPhone(phone) ?? []) : [];
  const neighbours = rows<AccountRow>(
    `SELECT * FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL AND id <> ?
     ORDER BY (id + ?) * 7 % 23, id LIMIT ?`,
    captain.account,
    captain.account + id,
    (condition === 2 ? Math.ceil(there / EACH) : there) - known.length,
  );
  return { known, all: [...known, ...neighbours], there };
}

/** Neighbours order with the first captains, so that each group lacks what the programme says. */
function fill(activity: ActivityRow, seed: Seed) {
  const { id, starts, ends } = activity;
  const now = Date.now();
  if (starts > now) return;
  const isOver = ends <= now;
  const kinds = kindsIn(id);
  if (!kinds.length) return;
  const from = Math.max(starts, Math.min(ends, now) - 20 * HOUR);
  // What is over was ordered while it ran.
  if (isOver) run('UPDATE mall_activities SET ends = ? WHERE id = ?', now + HOUR, id);
  for (const captain of knownCaptains()) {
    let turn = captain.account;
    const order = (user: AccountRow, num: number, at?: number) => {
      const entry = {
        mch_id: 0,
        activity_id: id,
        middleman_id: captain.account,
        mobile: user.phone ?? `137${String(user.id).padStart(8, '0')}`,
        goods_list: [{ ...kinds[turn++ % kinds.length], num }],
      };
      const payment = submit(user, orderFormOf({ list: [entry] }), 'community');
      if (!at) return;
      alipayOrder(payment);
      settle(payment, 'alipay');
      run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(at), ordersOf(payment)[0]!.id);
    };
    const { known, all, there } = buyersWith(captain, activity, seed);
    all.forEach((user, at) => {
      const num = seed.condition === 2 ? Math.min(EACH, there - EACH * at) : 1 + (at % 2);
      order(user, num, from + at * HOUR);
    });
    // One more is still to be paid, or is a second bag.
    if (!seed.lacks) for (const user of known) order(user, 1, isOver ? from + 9 * HOUR : undefined);
  }
  if (!isOver) return;
  run('UPDATE mall_activities SET ends = ? WHERE id = ?', ends, id);
  endActivity(id);
  untold(() => arrive(id));
  // Whoever has two bags has picked up one.
  for (const { order, clerk } of rows<{ order: number; clerk: number }>(
    `SELECT min(order_id) AS "order", captain AS clerk FROM mall_activity_orders
     JOIN mall_orders ON mall_orders.id = order_id WHERE activity = ? GROUP BY account, captain HAVING count(*) > 1`,
    id,
  ))
    handOver(order, { clerk });
}

// The first activities are there before there are captains.
const early: [ActivityRow, Seed][] = [];
onOpened((activity, seed) => {
  if (knownCaptains().length) fill(activity, seed);
  else early.push([activity, seed]);
});
table('', () => early.splice(0).forEach(([activity, seed]) => fill(activity, seed)));
