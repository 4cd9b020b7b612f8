import { shopOf } from '../mall/goods/shops';
import { onOrder } from '../mall/orderEvents';
import { findOrder, linesOf, sumOf } from '../mall/orderRecords';
import { row, run, table } from '../base/database';
import { dueIn, onDue } from '../base/due';
import { centsText } from '@/resources/base/format';

// So many text messages about new orders each shop still gets.
table(
  'CREATE TABLE office_reminders (mch INTEGER PRIMARY KEY REFERENCES mall_shops, count INTEGER NOT NULL);',
);

export const remindersOf = (mch: number) =>
  row<{ count: number }>('SELECT count FROM office_reminders WHERE mch = ?', mch)?.count ?? 0;

export const giveReminders = (mch: number, count = 1) =>
  run(
    'INSERT INTO office_reminders VALUES (?, ?) ON CONFLICT DO UPDATE SET count = count + excluded.count',
    mch,
    count,
  );

const NEW = 'order reminder';
// Not before the payment stands.
onOrder('paid', ({ id, mch }) => void (remindersOf(mch) && dueIn(0, NEW, id)));

onDue(NEW, (order) => {
  const { id, no, mch, total } = findOrder(Number(order))!;
  const { name, owner } = shopOf(mch);
  const phone = row<{ phone: string | null }>('SELECT phone FROM accounts WHERE id = ?', owner)?.phone;
  const uses = 'UPDATE office_reminders SET count = count - 1 WHERE mch = ? AND count > 0';
  if (!phone || !run(uses, mch).changes) return;
  const pieces = sumOf(linesOf(id), ({ num }) => num);
  console.log(
    `SMS to ${phone}: ${name}有新订单${no}，共${pieces}件，实付${centsText(total)}元。还能收${remindersOf(mch)}条提醒。`,
  );
});
