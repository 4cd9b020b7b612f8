import { shopOf } from '../mall/goods/shops';
import { onOrder } from '../mall/orderEvents';
import { findOrder, linesOf, sumOf, type OrderRow } from '../mall/orderRecords';
import { findRefund } from '../mall/orders/refund';
import { row, run, table } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { centsText } from '@/resources/base/format';
import { PENDING, refundTypes, type CancelRequest } from '@/resources/mall/orders/refund';

// A shop's owner gets text messages about new orders and buyers' requests, as long as the shop has credits for them.
// `office_reminders` has the number of credits that each shop has left (`count`). `office_reminded` has the messages
// that were sent: `kind` is the reason, `about` the id of the order, or of the order's line.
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

/**
 * Composes a message by the `id` of the order, or of the refund request, that it is about. Answers its text with the
 * order, and with the order's line if a refund is requested; undefined if the message isn't needed any more.
 */
type Compose = (id: number) => { order: OrderRow; lineId?: number; text: string } | undefined;

/**
 * Makes a function that sends text messages of one kind to the owner of a shop. A message goes out after the
 * transaction that causes it. There is only one for each order or line, even if a buyer withdraws a request and makes
 * it again.
 */
function notifierOf(kind: string, compose: Compose) {
  onJob(kind, (id) => {
    const message = compose(Number(id));
    if (!message) return;
    const { id: order, mch } = message.order;
    const { name, owner } = shopOf(mch);
    const phone = row<{ phone: string | null }>('SELECT phone FROM accounts WHERE id = ?', owner)?.phone;
    if (!phone || !smsCreditsOf(mch)) return;
    const sql = 'INSERT OR IGNORE INTO office_reminded VALUES (?, ?)';
    const isFirst = run(sql, kind, message.lineId ?? order).changes > 0;
    if (!isFirst) return;
    addSmsCredits(mch, -1);
    // The local server sends no real text messages: developers read them here.
    console.log(`SMS to ${phone}: ${name}${message.text}。还能收${smsCreditsOf(mch)}条提醒。`);
  });
  return (mch: number, id: number) => {
    if (smsCreditsOf(mch)) scheduleJob(0, kind, id);
  };
}

const notifyOfPaidOrder = notifierOf('order reminder', (id) => {
  const order = findOrder(id)!;
  const pieces = sumOf(linesOf(id), ({ num }) => num);
  return { order, text: `有新订单${order.no}，共${pieces}件，实付${centsText(order.total)}元` };
});
onOrder('paid', ({ id, mch }) => notifyOfPaidOrder(mch, id));

const notifyOfCancelRequest = notifierOf('call-off reminder', (id) => {
  const order = findOrder(id)!;
  const { cause } = JSON.parse(order.cancel_data) as Partial<CancelRequest>;
  const text = `的订单${order.no}，买家申请取消并退款（${cause}），请尽快处理`;
  // 2: the buyer still wants to cancel the order.
  return order.cancel_status === 2 ? { order, text } : undefined;
});
// The event 'callOff': a buyer asks to cancel a paid order.
onOrder('callOff', ({ id, mch }) => notifyOfCancelRequest(mch, id));

const notifyOfRefund = notifierOf('refund reminder', (id) => {
  const { order_id, line: lineId, type, cause } = findRefund(id)!;
  const order = findOrder(order_id)!;
  return { order, lineId, text: `的订单${order.no}，买家申请${refundTypes[type]}（${cause}），请尽快处理` };
});
// The event 'refund' comes whenever a shop has to act on a refund request. Only new ones (`PENDING`) need a message.
onOrder('refund', ({ mch }, id) => {
  if (findRefund(id)!.status === PENDING) notifyOfRefund(mch, id);
});
