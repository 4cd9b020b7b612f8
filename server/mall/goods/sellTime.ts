import * as v from 'valibot';
import { answer, Refusal } from '../../base/answer';
import { row, rows, run, table, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { id } from '../../base/shapes';
import { clockText } from '@/resources/base/format';
import { REMINDER_LEAD_TIME, remindOf } from '@/resources/mall/goods/sellTime';

// For some demo goods the sale begins at a set time. Users can ask to be reminded of it by SMS.

/** In seconds. */
const HOUR = 3600;
const DAY = 24 * HOUR;

/**
 * Opens the sale of some goods `seconds` from now. A day after it has opened, their next sale is announced, which opens
 * an hour later: until then the goods can't be bought. So there is always a coming sale to try.
 */
export function planSale(goods: number, seconds: number) {
  run('UPDATE mall_goods SET sellAt = ? WHERE id = ?', Date.now() + seconds * 1000, goods);
  scheduleJob((seconds + DAY) * 1000, 'next lot', goods);
}
onJob('next lot', (goods) => planSale(Number(goods), HOUR));

/** Users who want an SMS shortly before the sale of some goods begins. */
table(
  'CREATE TABLE reminders (account INTEGER REFERENCES accounts, goods INTEGER, PRIMARY KEY (account, goods));',
);

export const isReminded = (account: number, goods: number) =>
  Boolean(row('SELECT 1 FROM reminders WHERE account = ? AND goods = ?', account, goods));

answer(remindOf, v.object({ goods_id: id() }), ({ asked: { goods_id }, user }) =>
  transaction(() => {
    const goods = row<{ sellAt: number }>('SELECT sellAt FROM mall_goods WHERE id = ?', goods_id);
    if (!goods) throw new Refusal('商品不存在', 404);
    if (goods.sellAt <= Date.now()) throw new Refusal('该商品已经开售');
    run('INSERT OR IGNORE INTO reminders VALUES (?, ?)', user.id, goods_id);
    // One job reminds all users of these goods.
    cancelJob('reminder', goods_id);
    // If the sale begins even sooner than `REMINDER_LEAD_TIME`, the job runs at once.
    scheduleJob(goods.sellAt - REMINDER_LEAD_TIME - Date.now(), 'reminder', goods_id);
  }),
);

onJob('reminder', (goods) => {
  const subscribers = rows<{ phone: string; name: string; sellAt: number }>(
    `SELECT phone, mall_goods.name, sellAt FROM reminders JOIN accounts ON accounts.id = account
     JOIN mall_goods ON mall_goods.id = goods WHERE goods = ? AND phone IS NOT NULL`,
    Number(goods),
  );
  // The local server can't send SMS.
  for (const { phone, name, sellAt } of subscribers)
    console.log(`SMS to ${phone}: 您关注的“${name}”${clockText(new Date(sellAt))}开售。`);
  run('DELETE FROM reminders WHERE goods = ?', Number(goods));
});
