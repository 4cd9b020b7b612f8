import '../../mall/goods/visits';
import { addPastOrder, offers, stageAfter } from '../../mall/seeds/team';
import { shops } from '../../mall/goods/shops';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { rows, run, table } from '../../base/database';
import { dayIn } from '../../base/days';

const DAYS = 30;

/**
 * Adds a month of visits to all shops, and of orders at the demo merchant's shop, for the figures in their offices. The
 * schema is empty, as the records go into existing tables.
 */
table('', () => {
  const merchant = accountByPhone(demo.merchant)!;
  // Accounts without a phone number are simulated neighbours.
  const buyers = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  for (const { mch_id, owner } of shops()) {
    // Each day other neighbours have visited the shop: the condition selects 5 to 9 of each 13.
    for (let daysAgo = 0; daysAgo < DAYS; daysAgo++)
      run(
        `INSERT OR IGNORE INTO mall_visits
         SELECT ?1, ?2, id FROM accounts WHERE phone IS NULL AND (id * 7 + ?1 * 5 + ?3 * 11) % 13 < ?4`,
        mch_id,
        dayIn(-daysAgo),
        daysAgo,
        5 + ((daysAgo * 3) % 5),
      );
    if (owner !== merchant.id) continue;
    const goods = offers(mch_id);
    const hoursToday = new Date().getHours() + 0.5;
    // Adds the oldest orders first: one to three on each past day, and nine today.
    for (let daysAgo = DAYS - 1; daysAgo >= 0; daysAgo--) {
      const orderCount = daysAgo ? 1 + (daysAgo % 3) : 9;
      // The orders of each day are spread over the hours before the present time of day, so that none falls on the day
      // before. On past days these are ten hours at most.
      const hours = daysAgo ? Math.min(hoursToday, 10) : hoursToday;
      for (let index = 0; index < orderCount; index++) {
        const hoursBefore = (0.9 - index / 10) * hours;
        /** The age of the order in days. */
        const days = daysAgo + hoursBefore / 24;
        // This number differs from order to order, which varies the buyers and the goods.
        const variation = daysAgo * 31 + index * 7;
        const buyer = buyers[variation % buyers.length]!;
        addPastOrder({ buyer, days, stage: stageAfter(days) }, goods[(variation * 5) % goods.length]!);
      }
    }
  }
});
