import { shopOf } from '../mall/goods/shops';
import { onOrder } from '../mall/orderEvents';
import { findOrder, linesOf, sumOf, type OrderRow } from '../mall/orderRecords';
import { findRefund } from '../mall/orders/refund';
import { row, run, table } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { centsText } from '@/resources/base/format';
import { refundTypes, type CancelRequest } from '@/resources/mall/orders/refund';

// `office_reminders` has the number of text messages that each shop can still get, and `office_reminded` the orders and
// lines that it was notified of.
table(`CREATE TABLE office_reminders (mch INTEGER PRIMARY KEY REFERENCES mall_shops, count INTEGER NOT NULL);
  CREATE TABLE office_reminded (kind TEXT, about INTEGER, PRIMARY KEY (kind, about));`);

export const smsCreditsOf = (mch: number) =>
  row<{ count: number }>('SELECT count FROM office_reminders WHERE mch = ?', mch)?.count ?? 0;

export const addSmsCredits = (mch: number, count = 1) =>
  run(
    'INSERT INTO office_reminders VALUES (?, ?) ON CONFLICT DO UPDATE SET count = count + excluded.count',
    mch,
    count,
  );

/** Composes the message about an order, or about its line `lineId`; undefined if there is no reason for it any more. */
type Compose = (id: number) => { order: OrderRow; lineId?: number; text: string } | undefined;

/**
 * Makes a function that sends a text message to the owner of a shop, as long as the shop has credits for that. The
 * message goes out after the transaction that causes it, and once for each order or line, even if a buyer withdraws a
 * request and makes it again.
 */
function notifierOf(kind: string, compose: Compose) {
  onJob(kind, (id) => {
    const message = compose(Number(id));
    if (!message) return;
    const { id: order, mch } = message.order;
    const { name, owner } = shopOf(mch);
    const phone = row<{ phone: string | null }>('SELECT phone FROM accounts WHERE id = ?', owner)?.phone;
    const sql = 'INSERT OR IGNORE INTO office_reminded VALUES (?, ?)';
    if (!phone || !smsCreditsOf(mch) || !run(sql, kind, message.lineId ?? order).changes) return;
    addSmsCredits(mch, -1);
    console.log(`SMS to ${phone}: ${name}${message.text}。还能收${smsCreditsOf(mch)}条提醒。`);
  });
  return (mch: number, id: number) => void (smsCreditsOf(mch) && scheduleJob(0, kind, id));
}

const notifyOfPaidOrder = notifierOf('order reminder', (id) => {
  const order = findOrder(id)!;
  const pieces = sumOf(linesOf(id), ({ num }) => num);
  return { order, text: `有新订单${order.no}，共${pieces}件，实付${centsText(order.total)}元` };
});
onOrder('paid', ({ id, mch }) => notifyOfPaidOrder(mch, id));

const notifyOfCancelling = notifierOf('call-off reminder', (id) => {
  const order = findOrder(id)!;
  const { cause } = JSON.parse(order.cancel_data) as Partial<CancelRequest>;
  const text = `的订单${order.no}，买家申请取消并退款（${cause}），请尽快处理`;
  // 2: the buyer still wants to cancel the order.
  return order.cancel_status === 2 ? { order, text } : undefined;
});
onOrder('callOff', ({ id, mch }) => notifyOfCancelling(mch, id));

const notifyOfRefund = notifierOf('refund reminder', (id) => {
  const { order_id, line: lineId, type, cause } = findRefund(id)!;
  const order = findOrder(order_id)!;
  return { order, lineId, text: `的订单${order.no}，买家申请${refundTypes[type]}（${cause}），请尽快处理` };
});
// The event comes at each change of an application; 1 is a new one.
onOrder('refund', ({ mch }, id) => void (findRefund(id)!.status === 1 && notifyOfRefund(mch, id)));
