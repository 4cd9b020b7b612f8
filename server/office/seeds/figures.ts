import '../../mall/goods/visits';
import { buy, offers, stageAfter } from '../../mall/seeds/team';
import { shops } from '../../mall/goods/shops';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { rows, run, table } from '../../base/database';
import { dayIn } from '../../base/days';

const DAYS = 30;

/** Adds a month of visits to all shops, and of orders at the demo merchant's shop. */
table('', () => {
  const merchant = accountByPhone(demo.merchant)!;
  const people = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  for (const { mch_id, owner } of shops()) {
    for (let ago = 0; ago < DAYS; ago++)
      run(
        `INSERT OR IGNORE INTO mall_visits
         SELECT ?1, ?2, id FROM accounts WHERE phone IS NULL AND (id * 7 + ?1 * 5 + ?3 * 11) % 13 < ?4`,
        mch_id,
        dayIn(-ago),
        ago,
        5 + ((ago * 3) % 5),
      );
    if (owner !== merchant.id) continue;
    const goods = offers(mch_id);
    // Adds the oldest orders first; those of today are spread over the hours that have passed.
    const hours = new Date().getHours() + 0.5;
    for (let ago = DAYS - 1; ago >= 0; ago--)
      for (let turn = 0; turn < (ago ? 1 + (ago % 3) : 9); turn++) {
        const at = ago * 31 + turn * 7;
        const days = ago + ((0.9 - turn / 10) * Math.min(hours, ago ? 10 : hours)) / 24;
        buy(
          { buyer: people[at % people.length]!, days, stage: stageAfter(days) },
          goods[(at * 5) % goods.length]!,
        );
      }
  }
});
