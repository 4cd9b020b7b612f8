import { randomUUID } from 'node:crypto';
import '../account/address';
import { spentOn } from './exchange';
import { bought } from './orderSeeds';
import { receiveParcel, sendParcel } from './parcel';
import { costOf, returnPieces, takeOff, takePieces, type Piece } from './pieces';
import { accountByPhone, demo, type AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { insert, row, rows, run, table } from '../base/database';
import { dueIn } from '../base/due';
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

export interface OrderRow {
  id: number;
  account: number;
  /** How far it has come, and where it stands, since a refund hides how far that is. */
  stage: number;
  orderState: number;
  payWay: 1 | 2;
  shop: number;
  /** In cents, or in points. */
  payAble: number;
  coupon: number;
  remark: string;
  createTime: string;
  consignee: string;
  phone: string;
  address: string;
  /** What was ordered together. */
  batch: string;
  /** How it was paid; points leave no payment. */
  payment: number | null;
  waybill: string | null;
}

export interface LineRow {
  id: number;
  orderId: number;
  sku: number;
  goodsId: number;
  goodsName: string;
  goodsImg: string;
  goodsProperties: string;
  /** What a piece costs, and what the coupon takes off the line. */
  price: number;
  share: number;
  goodsNum: number;
  commented: 0 | 1;
  /** Its application for a refund, and the state of that. */
  saleId: number | null;
  state: number | null;
}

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

export const find = (id: number) => row<OrderRow>('SELECT * FROM orders WHERE id = ?', id);

export function orderOf(user: AccountRow, id: number) {
  const order = find(id);
  if (order?.account !== user.id) throw new Refusal('订单不存在', 404);
  return order;
}

export const linesOf = (order: number) =>
  rows<LineRow>('SELECT * FROM order_lines WHERE orderId = ? ORDER BY id', order);

export const findLine = (id: number) => row<LineRow>('SELECT * FROM order_lines WHERE id = ?', id);

/** "手工水饺": what stands before the praise. */
export const nameOf = ({ goodsName }: LineRow) => goodsName.split(' ')[0]!;

/** What all pieces of a line have cost, once the coupon was off. */
export const paidFor = ({ price, goodsNum, share }: LineRow) => price * goodsNum - share;

/** Moves an order on, if it still stands where the step begins: of two steps at the same moment one counts. */
export const move = (id: number, from: number, to: number) =>
  run('UPDATE orders SET stage = ? WHERE id = ? AND orderState = ?', to, id, from).changes > 0;

/** Where the application for a line's refund stands; the last three are its ends. */
export const refundStates = {
  reviewing: 1,
  returning: 2,
  returned: 3,
  agreed: 4,
  refunded: 5,
  refused: 6,
  withdrawn: 7,
} as const;
export const isBeingRefunded = ({ state }: LineRow) => state !== null && state < refundStates.refunded;

/** What has become of a line's application, if it has one; an order all of whose lines have one reads so. */
export function markRefund(line: number, saleId: number | null, state: number | null) {
  run('UPDATE order_lines SET saleId = ?, state = ? WHERE id = ?', saleId, state, line);
  const { orderId } = findLine(line)!;
  const lines = linesOf(orderId);
  const open = lines.some(isBeingRefunded);
  let reads = 0;
  if (open && lines.every(({ saleId }) => saleId)) reads = refunding;
  if (lines.every(({ state }) => state === refundStates.refunded)) reads = refunded;
  run('UPDATE orders SET refund = ? WHERE id = ?', reads, orderId);
  // Parcels wait for open applications.
  if (!open && find(orderId)!.orderState === paid) dueIn(settings.operatorDelay, 'order ships', orderId);
}

type Entry = Pick<OrderRow, 'account' | 'remark' | 'batch'> & { createTime?: string };

/** Writes an order down; it closes unless it is paid in time. */
export function addOrder(entry: Entry, to: Address, pieces: Piece[]) {
  const [{ payWay, shop }] = pieces as [Piece];
  const coupon = pieces.reduce((sum, { share }) => sum + share, 0);
  const payAble = costOf(pieces) - coupon;
  const id = insert('orders', {
    createTime: timeChange(Date.now()),
    ...entry,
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
  dueIn(settings.orderClose, 'order closes', id);
  return find(id)!;
}

/** A bill for some orders of one person. */
export const billOf = (all: OrderRow[]) =>
  newPayment({
    account: all[0]!.account,
    kind: 'storefront',
    seller: 'own',
    title: `${appName}商城订单`,
    amount: all.reduce((sum, { payAble }) => sum + payAble, 0),
    reference: JSON.stringify(all.map(({ id }) => id)),
  });

/** The points that an order costs leave its buyer. */
export const takePoints = ({ id, account, payAble }: OrderRow, at?: string) =>
  points.change(account, -payAble, spentOn(linesOf(id).map(nameOf)), String(id), at);

/** What the demo resident has bought. The back office leaves it alone, since it has no step of these due. */
function seed() {
  const { id: account } = accountByPhone(demo.resident)!;
  const address = row<Address>('SELECT * FROM addresses WHERE account = ?', account)!;
  for (const { goods, stage, days, coupon = 0, remark = '' } of bought) {
    const ordered = Date.now() - days * 24 * HOUR;
    const createTime = timeChange(ordered);
    // Points goods that are called like others aren't among them.
    const skus = Object.entries(goods).map(([name, num]) => [
      row<{ id: number }>(
        `SELECT skus.id FROM skus JOIN goods ON goods.id = goods
         WHERE title LIKE ? || ' %' AND count > 9 ORDER BY skus.id`,
        name,
      )!.id,
      num,
    ]);
    const pieces = takePieces(Object.fromEntries(skus));
    // No seckill was running then.
    for (const piece of pieces) piece.price = piece.activity;
    takeOff(coupon * 100, pieces);
    const order = addOrder({ account, remark, batch: randomUUID(), createTime }, address, pieces);
    if (stage === closed) linesOf(order.id).forEach(returnPieces);
    else if (stage !== unpaid) paidThen(order, ordered);
    const waybill = stage >= shipped ? sendParcel(ordered + 2 * HOUR, 2 * HOUR) : null;
    if (stage > shipped) receiveParcel(waybill!, ordered + 26 * HOUR);
    run('UPDATE orders SET stage = ?, waybill = ? WHERE id = ?', stage, waybill, order.id);
    run('UPDATE order_lines SET commented = ? WHERE orderId = ?', Number(stage === done), order.id);
  }
}

function paidThen(order: OrderRow, at: number) {
  if (order.payWay === 2) return void takePoints(order, order.createTime);
  const payment = billOf([order]);
  wxpayOrder(payment);
  run('UPDATE payments SET road = ?, paid_at = ? WHERE id = ?', 'wxpay', at, payment.id);
  run('UPDATE orders SET payment = ? WHERE id = ?', payment.id, order.id);
}
