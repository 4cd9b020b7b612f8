import { shopOf } from '../mall/goods/shops';
import { onOrder } from '../mall/orderEvents';
import { findOrder, linesOf, sumOf, type OrderRow } from '../mall/orderRecords';
import { findRefund } from '../mall/orders/refund';
import { row, run, table } from '../base/database';
import { dueIn, onDue } from '../base/due';
import { centsText } from '@/resources/base/format';
import { refundTypes, type CallOff } from '@/resources/mall/orders/refund';

// So many text messages about its orders each shop still gets, and what it has been told: an order, or a line of one.
table(`CREATE TABLE office_reminders (mch INTEGER PRIMARY KEY REFERENCES mall_shops, count INTEGER NOT NULL);
  CREATE TABLE office_reminded (kind TEXT, about INTEGER, PRIMARY KEY (kind, about));`);

export const remindersOf = (mch: number) =>
  row<{ count: number }>('SELECT count FROM office_reminders WHERE mch = ?', mch)?.count ?? 0;

export const giveReminders = (mch: number, count = 1) =>
  run(
    'INSERT INTO office_reminders VALUES (?, ?) ON CONFLICT DO UPDATE SET count = count + excluded.count',
    mch,
    count,
  );

/** What its shop is told of an order, or of the line `about`, by text message; nothing where that has lapsed meanwhile. */
type Says = (id: number) => { order: OrderRow; about?: number; words: string } | undefined;

/**
 * Sends the owner of a shop such messages, as long as it gets some: not before their cause stands, and once, however
 * often a buyer takes back what they have asked, and asks again.
 */
function reminder(kind: string, says: Says) {
  onDue(kind, (id) => {
    const said = says(Number(id));
    if (!said) return;
    const { id: order, mch } = said.order;
    const { name, owner } = shopOf(mch);
    const phone = row<{ phone: string | null }>('SELECT phone FROM accounts WHERE id = ?', owner)?.phone;
    const tells = 'INSERT OR IGNORE INTO office_reminded VALUES (?, ?)';
    if (!phone || !remindersOf(mch) || !run(tells, kind, said.about ?? order).changes) return;
    giveReminders(mch, -1);
    console.log(`SMS to ${phone}: ${name}${said.words}。还能收${remindersOf(mch)}条提醒。`);
  });
  return (mch: number, id: number) => void (remindersOf(mch) && dueIn(0, kind, id));
}

const isPaid = reminder('order reminder', (id) => {
  const order = findOrder(id)!;
  const pieces = sumOf(linesOf(id), ({ num }) => num);
  return { order, words: `有新订单${order.no}，共${pieces}件，实付${centsText(order.total)}元` };
});
onOrder('paid', ({ id, mch }) => isPaid(mch, id));

const isCalledOff = reminder('call-off reminder', (id) => {
  const order = findOrder(id)!;
  const { cause } = JSON.parse(order.cancel_data) as Partial<CallOff>;
  const words = `的订单${order.no}，买家申请取消并退款（${cause}），请尽快处理`;
  return order.cancel_status === 2 ? { order, words } : undefined;
});
onOrder('callOff', ({ id, mch }) => isCalledOff(mch, id));

const isAskedBack = reminder('refund reminder', (id) => {
  const { order_id, line: about, type, cause } = findRefund(id)!;
  const order = findOrder(order_id)!;
  return { order, about, words: `的订单${order.no}，买家申请${refundTypes[type]}（${cause}），请尽快处理` };
});
onOrder('refund', ({ mch }, id) => void (findRefund(id)!.status === 1 && isAskedBack(mch, id)));
