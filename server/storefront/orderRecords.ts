import { randomUUID } from 'node:crypto';
import '../account/address';
import { spentOn } from './exchange';
import { orderSeeds } from './orderSeeds';
import { receiveParcel, sendParcel } from './parcel';
import { costOf, returnPieces, applyDiscount, takePieces, type SkuPieces } from './pieces';
import { accountByPhone, demo, type AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { insert, row, rows, run, table } from '../base/database';
import { scheduleJob } from '../base/due';
import { newPayment } from '../base/payments';
import { wxpayOrder } from '../base/provider';
import { settings } from '../base/settings';
import { points } from '../recycling/drop';
import type { Address } from '@/resources/account/address';
import { timeChange } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import { HOUR } from '@/resources/base/time';
import { orderStates } from '@/resources/storefront/order';

const { unpaid, paid, shipped, done, closed, refunding, refunded } = orderStates;

/** An order of goods from one shop. */
export interface OrderRow {
  id: number;
  account: number;
  /** The order's progress, without regard to refunds: one of `orderStates`. */
  stage: number;
  /** The state that users see: `refunding` or `refunded` if all goods are concerned, otherwise the `stage`. */
  orderState: number;
  /** 1: paid with money, 2: with points. */
  payWay: 1 | 2;
  shop: number;
  /** The amount to pay, after the discount of the `coupon`; both in cents, or in points. */
  payAble: number;
  coupon: number;
  remark: string;
  createTime: string;
  /** The receiver's name, phone number and address. */
  consignee: string;
  phone: string;
  address: string;
  /** The same for all orders that were submitted together. */
  batch: string;
  /** The id of the payment; null if the order is unpaid, or was paid with points. */
  payment: number | null;
  waybill: string | null;
}

/** A line of an order: some pieces of one SKU. */
export interface LineRow {
  id: number;
  orderId: number;
  sku: number;
  goodsId: number;
  goodsName: string;
  /** JSON texts: the picture, and the chosen specs. */
  goodsImg: string;
  goodsProperties: string;
  /** `price` is that of one piece, `share` the coupon's discount on the whole line; in cents, or in points. */
  price: number;
  share: number;
  goodsNum: number;
  commented: 0 | 1;
  /** The id and the state (`refundStates`) of the line's application for a refund; null without one. */
  saleId: number | null;
  state: number | null;
}

// `refund` is 0, or the state `refunding` or `refunded`, which then replaces the `stage` as the `orderState`. An order
// is `hidden` once its buyer has deleted it.
table(
  `CREATE TABLE orders (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, stage INTEGER NOT NULL DEFAULT ${unpaid},
    refund INTEGER NOT NULL DEFAULT 0, orderState INTEGER AS (iif(refund, refund, stage)),
    payWay INTEGER NOT NULL, shop INTEGER NOT NULL, payAble INTEGER NOT NULL CHECK (payAble > 0),
    coupon INTEGER NOT NULL, remark TEXT NOT NULL, createTime TEXT NOT NULL, consignee TEXT NOT NULL, phone TEXT NOT NULL,
    address TEXT NOT NULL, batch TEXT NOT NULL, payment INTEGER, waybill TEXT, hidden INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX orders_of ON orders (account, createTime);
  CREATE INDEX orders_together ON orders (batch);
  CREATE TABLE order_lines (
    id INTEGER PRIMARY KEY, orderId INTEGER NOT NULL REFERENCES orders, sku INTEGER NOT NULL, goodsId INTEGER NOT NULL,
    goodsName TEXT NOT NULL, goodsImg TEXT NOT NULL, goodsProperties TEXT NOT NULL, price INTEGER NOT NULL,
    share INTEGER NOT NULL, goodsNum INTEGER NOT NULL, commented INTEGER NOT NULL DEFAULT 0, saleId INTEGER, state INTEGER
  );
  CREATE INDEX lines_of ON order_lines (orderId);`,
  seed,
);

export const isForPoints = ({ payWay }: Pick<OrderRow, 'payWay'>) => payWay === 2;

export const findOrder = (id: number) => row<OrderRow>('SELECT * FROM orders WHERE id = ?', id);

/** The order with this id; refuses the request if it isn't the user's. */
export function ownOrder(user: AccountRow, id: number) {
  const order = findOrder(id);
  if (order?.account !== user.id) throw new Refusal('订单不存在', 404);
  return order;
}

export const linesOf = (order: number) =>
  rows<LineRow>('SELECT * FROM order_lines WHERE orderId = ? ORDER BY id', order);

export const findLine = (id: number) => row<LineRow>('SELECT * FROM order_lines WHERE id = ?', id);

/** The short name of the goods, which comes first in their title: "手工水饺". */
export const nameOf = ({ goodsName }: LineRow) => goodsName.split(' ')[0]!;

/** What was paid for all pieces of a line, after the coupon's discount. */
export const paidFor = ({ price, goodsNum, share }: LineRow) => price * goodsNum - share;

/**
 * Changes an order's stage, if its state is still `from`; answers whether it was. Of two steps at the same moment only
 * one succeeds.
 */
export const moveOrder = (id: number, from: number, to: number) =>
  run('UPDATE orders SET stage = ? WHERE id = ? AND orderState = ?', to, id, from).changes > 0;

/** States of an application for a refund; the last three are final. */
export const refundStates = {
  /** The shop has to answer. */
  reviewing: 1,
  /** The buyer has to send the goods back. */
  returning: 2,
  /** The buyer has sent the goods back. */
  returned: 3,
  /** The shop has agreed, and the refund is about to be paid. */
  agreed: 4,
  refunded: 5,
  refused: 6,
  withdrawn: 7,
} as const;
export const isBeingRefunded = ({ state }: LineRow) => state !== null && state < refundStates.refunded;

/**
 * Stores a line's application for a refund (`saleId`) and its state; null removes the application.
 *
 * Then updates the state that the order itself shows. `refunding`: all lines have an application, and at least one of
 * these is open. `refunded`: all lines were refunded. In all other cases the order shows its `stage`.
 */
export function markRefund(line: number, saleId: number | null, state: number | null) {
  run('UPDATE order_lines SET saleId = ?, state = ? WHERE id = ?', saleId, state, line);
  const { orderId } = findLine(line)!;
  const lines = linesOf(orderId);
  const hasPending = lines.some(isBeingRefunded);
  let orderRefund = 0;
  if (hasPending && lines.every(({ saleId }) => saleId)) orderRefund = refunding;
  if (lines.every(({ state }) => state === refundStates.refunded)) orderRefund = refunded;
  run('UPDATE orders SET refund = ? WHERE id = ?', orderRefund, orderId);
  // An order isn't shipped while an application is open. So after the last application its shipping is scheduled again.
  if (!hasPending && findOrder(orderId)!.orderState === paid)
    scheduleJob(settings.operatorDelay, 'order ships', orderId);
}

type NewOrder = Pick<OrderRow, 'account' | 'remark' | 'batch'> & { createTime?: string };

/** Adds an order, and schedules its closing in case it isn't paid in time. All pieces are from one shop. */
export function addOrder(order: NewOrder, to: Address, pieces: SkuPieces[]) {
  const [{ payWay, shop }] = pieces as [SkuPieces];
  const coupon = pieces.reduce((sum, { share }) => sum + share, 0);
  const payAble = costOf(pieces) - coupon;
  const id = insert('orders', {
    createTime: timeChange(Date.now()),
    ...order,
    payWay: Number(payWay),
    shop,
    payAble,
    coupon,
    consignee: to.userName,
    phone: to.phone,
    address: to.detailed,
  });
  for (const { id: sku, goods: goodsId, title: goodsName, imgs, properties, price, share, num } of pieces)
    insert('order_lines', {
      orderId: id,
      sku,
      goodsId,
      goodsName,
      price,
      share,
      goodsNum: num,
      goodsImg: JSON.stringify({ img0: JSON.parse(imgs)[0] }),
      goodsProperties: properties,
    });
  scheduleJob(settings.orderClose, 'order closes', id);
  return findOrder(id)!;
}

/** Opens one payment for several orders of a user. */
export const openOrderPayment = (all: OrderRow[]) =>
  newPayment({
    account: all[0]!.account,
    kind: 'storefront',
    seller: 'own', // the own server gets the money, not the mall
    title: `${appName}商城订单`,
    amount: all.reduce((sum, { payAble }) => sum + payAble, 0),
    reference: JSON.stringify(all.map(({ id }) => id)),
  });

/** Takes the points that an order costs from its buyer. */
export const takePoints = ({ id, account, payAble }: OrderRow, at?: string) =>
  points.change(account, -payAble, spentOn(linesOf(id).map(nameOf)), String(id), at);

/**
 * Adds the demo resident's orders. The paid ones stay unsent: no job is scheduled in which the simulated back office
 * would ship them.
 */
function seed() {
  const { id: account } = accountByPhone(demo.resident)!;
  const address = row<Address>('SELECT * FROM addresses WHERE account = ?', account)!;
  for (const { goods, stage, days, coupon = 0, remark = '' } of orderSeeds) {
    const orderedAt = Date.now() - days * 24 * HOUR;
    const createTime = timeChange(orderedAt);
    // The first SKU of the goods with enough stock. If goods for money and goods for points have the same name, those
    // for money are found, as they have the lower ids.
    const skus = Object.entries(goods).map(([name, num]) => [
      row<{ id: number }>(
        `SELECT skus.id FROM skus JOIN goods ON goods.id = goods
         WHERE title LIKE ? || ' %' AND count > 9 ORDER BY skus.id`,
        name,
      )!.id,
      num,
    ]);
    const pieces = takePieces(Object.fromEntries(skus));
    // Past orders have the usual price (`activity`), even if a seckill is running now.
    for (const piece of pieces) piece.price = piece.activity;
    applyDiscount(coupon * 100, pieces);
    const order = addOrder({ account, remark, batch: randomUUID(), createTime }, address, pieces);
    if (stage === closed) linesOf(order.id).forEach(returnPieces);
    else if (stage !== unpaid) addPastPayment(order, orderedAt);
    // The parcel left two hours after the order, and came a day later. The second argument is its pace: each unit of
    // time in the parcels' `route` takes two hours. Closed orders have a negative `stage`, and so no parcel.
    const waybill = stage >= shipped ? sendParcel(orderedAt + 2 * HOUR, 2 * HOUR) : null;
    if (stage > shipped) receiveParcel(waybill!, orderedAt + 26 * HOUR);
    run('UPDATE orders SET stage = ?, waybill = ? WHERE id = ?', stage, waybill, order.id);
    run('UPDATE order_lines SET commented = ? WHERE orderId = ?', Number(stage === done), order.id);
  }
}

/** Pays an order of the demo data with points, or by 微信 at the time `at`. */
function addPastPayment(order: OrderRow, at: number) {
  if (isForPoints(order)) return void takePoints(order, order.createTime);
  const payment = openOrderPayment([order]);
  // Stores the bill at the simulated provider: without it the payment couldn't be refunded.
  wxpayOrder(payment);
  // `road` is the payment channel.
  run('UPDATE payments SET road = ?, paid_at = ? WHERE id = ?', 'wxpay', at, payment.id);
  run('UPDATE orders SET payment = ? WHERE id = ?', payment.id, order.id);
}
