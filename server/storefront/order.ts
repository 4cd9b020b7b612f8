import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { takeFromCart } from './cart';
import { giveCouponBack, useCoupon } from './coupon';
import { askedNow, shops, type GoodsRow, type SkuRow } from './goods';
import type { AccountRow } from '../base/accounts';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { dueIn, onDue } from '../base/due';
import { newPayment, onPaid } from '../base/payments';
import { alipayOrder, wxpayOrder } from '../base/provider';
import { settings } from '../base/settings';
import { id, list, text, whole } from '../base/shapes';
import { points } from '../recycling/drop';
import type { Address } from '@/resources/account/address';
import { timeChange } from '@/resources/base/format';
import {
  closeOrder,
  makeOrders,
  orderForAlipay,
  orderForWeixin,
  orders,
  orderStates,
  payWithPoints,
  shares,
  type PointOrder,
  type PointOrderLine,
} from '@/resources/storefront/order';

const { unpaid, paid, closed } = orderStates;

interface OrderRow {
  id: number;
  account: number;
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
}

interface LineRow {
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
}

table(`CREATE TABLE orders (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, orderState INTEGER NOT NULL DEFAULT ${unpaid},
    payWay INTEGER NOT NULL, shop INTEGER NOT NULL, payAble INTEGER NOT NULL CHECK (payAble > 0),
    coupon INTEGER NOT NULL, remark TEXT NOT NULL, createTime TEXT NOT NULL, consignee TEXT NOT NULL, phone TEXT NOT NULL,
    address TEXT NOT NULL, batch TEXT NOT NULL
  );
  CREATE INDEX orders_of ON orders (account, createTime);
  CREATE INDEX orders_together ON orders (batch);
  CREATE TABLE order_lines (
    id INTEGER PRIMARY KEY, orderId INTEGER NOT NULL REFERENCES orders, sku INTEGER NOT NULL, goodsId INTEGER NOT NULL,
    goodsName TEXT NOT NULL, goodsImg TEXT NOT NULL, goodsProperties TEXT NOT NULL, price INTEGER NOT NULL,
    share INTEGER NOT NULL, goodsNum INTEGER NOT NULL
  );
  CREATE INDEX lines_of ON order_lines (orderId);`);

const pieces = whole('商品数量有误', 1, 9999);
const entry = v.object({
  ...{ addressId: id(), couponId: id(), remark: text(200) },
  skuIdMap: v.record(v.string(), pieces, '请选择商品'),
  cart: v.optional(v.boolean(), false),
});

interface Piece extends SkuRow, Pick<GoodsRow, 'title' | 'imgs' | 'shop' | 'payWay'> {
  num: number;
  price: number;
  /** What the coupon takes off. */
  share: number;
}

/** Takes pieces from the stock, at what they cost now. */
function takePieces(skuIdMap: Record<string, number>): Piece[] {
  const taken = Object.entries(skuIdMap).map(([sku, num]) => {
    const found = row<Omit<Piece, 'num' | 'price' | 'share'>>(
      `SELECT skus.*, title, imgs, shop, payWay FROM skus JOIN goods ON goods.id = goods
       WHERE skus.id = ? AND onShelf = 1`,
      Number(sku) || 0,
    );
    if (!found) throw new Refusal('商品已下架，请重新选择');
    if (!run('UPDATE skus SET count = count - ? WHERE id = ? AND count >= ?', num, found.id, num).changes)
      throw new Refusal(`${found.title.split(' ')[0]}库存不足`);
    return { ...found, num, share: 0, price: askedNow({ id: found.goods, payWay: found.payWay }, found) };
  });
  const [first] = taken;
  if (!first) throw new Refusal('您还没有选择商品哦~');
  if (taken.some(({ payWay, shop }) => payWay !== first.payWay || shop !== first.shop))
    throw new Refusal('这些商品不能放在一个订单里');
  return taken;
}

const costOf = (some: Piece[]) => some.reduce((sum, { price, num }) => sum + price * num, 0);

function addressOf({ id: account }: AccountRow, id: number) {
  const address = row<Address>('SELECT * FROM addresses WHERE id = ? AND account = ?', id, account);
  if (!address) throw new Refusal('请添加地址');
  return address;
}

answer(makeOrders, v.array(entry) as never, ({ asked, user }) =>
  transaction(() => {
    const entries = asked as v.InferOutput<typeof entry>[];
    const taken = entries.map(({ skuIdMap }) => takePieces(skuIdMap));
    const all = taken.flat();
    if (!all.length) throw new Refusal('您还没有选择商品哦~');
    const forPoints = all[0]!.payWay === '2';
    if (all.some(({ payWay }) => (payWay === '2') !== forPoints)) throw new Refusal('请分开购买积分商品');
    if (forPoints && points.balance(user.id) < costOf(all)) throw new Refusal('积分不足');

    const batch = randomUUID();
    const { couponId } = entries[0]!;
    if (couponId && !forPoints) {
      const goods = all.map(({ goods }) => goods);
      const off = useCoupon(user.id, couponId, goods, costOf(all), batch);
      const costs = all.map((piece) => costOf([piece]));
      shares(off, costs).forEach((share, at) => (all[at]!.share = share));
    }
    return entries.map(({ addressId, remark, cart }, at) => {
      const pieces = taken[at]!;
      const { userName: consignee, phone, detailed: address } = addressOf(user, addressId);
      const coupon = pieces.reduce((sum, { share }) => sum + share, 0);
      const payAble = costOf(pieces) - coupon;
      const orderId = insert('orders', {
        ...{ account: user.id, payWay: forPoints ? 2 : 1, shop: pieces[0]!.shop, payAble, coupon, remark },
        ...{ batch, createTime: timeChange(Date.now()), consignee, phone, address },
      });
      for (const { id: sku, goods: goodsId, title: goodsName, imgs, properties, price, share, num } of pieces)
        insert('order_lines', {
          ...{ orderId, sku, goodsId, goodsName, price, share, goodsNum: num },
          ...{ goodsImg: JSON.stringify({ img0: JSON.parse(imgs)[0] }), goodsProperties: properties },
        });
      const skus = pieces.map(({ id }) => id);
      if (cart) takeFromCart(user.id, skus);
      dueIn(settings.orderClose, 'order closes', orderId);
      return { id: orderId, payAble: forPoints ? payAble : payAble / 100 };
    });
  }),
);

const find = (id: number) => row<OrderRow>('SELECT * FROM orders WHERE id = ?', id);

function orderOf(user: AccountRow, id: number) {
  const order = find(id);
  if (order?.account !== user.id) throw new Refusal('订单不存在', 404);
  return order;
}

const linesOf = (order: number) =>
  rows<LineRow>('SELECT * FROM order_lines WHERE orderId = ? ORDER BY id', order);

/** The order is paid: of two payments at the same moment one counts. */
function markPaid(id: number) {
  const sql = `UPDATE orders SET orderState = ${paid} WHERE id = ? AND orderState = ${unpaid}`;
  if (!run(sql, id).changes) throw new Refusal(find(id)?.orderState === closed ? '订单已关闭' : '订单已支付');
  for (const { goodsId, goodsNum } of linesOf(id))
    run('UPDATE goods SET trueSold = trueSold + ? WHERE id = ?', goodsNum, goodsId);
}

/** Gives back what an unpaid order has taken; the coupon once nothing of its orders is left. */
const close = (id: number) =>
  transaction(() => {
    const sql = `UPDATE orders SET orderState = ${closed} WHERE id = ? AND orderState = ${unpaid}`;
    if (!run(sql, id).changes) return false;
    for (const { sku, goodsNum } of linesOf(id))
      run('UPDATE skus SET count = count + ? WHERE id = ?', goodsNum, sku);
    const { batch } = find(id)!;
    if (!row(`SELECT 1 FROM orders WHERE batch = ? AND orderState <> ${closed}`, batch))
      giveCouponBack(batch);
    return true;
  });

onDue('order closes', (order) => void close(Number(order)));

answer(closeOrder, v.object({ id: id() }), ({ asked, user }) => {
  const { id, orderState } = orderOf(user, asked.id);
  if (!close(id) && orderState !== closed) throw new Refusal('订单已支付，无法取消');
});

answer(payWithPoints, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const order = orderOf(user, asked.id);
    if (order.payWay !== 2) throw new Refusal('该订单需要用钱支付');
    // Whoever asks again may not have heard that it is.
    if (order.orderState === paid) return;
    markPaid(order.id);
    const names = linesOf(order.id).map(({ goodsName }) => goodsName.split(' ')[0]);
    points.change(user.id, -order.payAble, `购买${names.join('、')}`, String(order.id));
  }),
);

/** One bill for exactly these orders, all of them the caller's own and unpaid. */
function billFor(user: AccountRow, ids: number[]) {
  const all = [...new Set(ids)].map((id) => orderOf(user, id));
  if (!all.length) throw new Refusal('订单不存在', 404);
  if (all.some(({ payWay }) => payWay !== 1)) throw new Refusal('该订单需要用积分支付');
  if (all.some(({ orderState }) => orderState !== unpaid)) throw new Refusal('订单已支付或已关闭');
  return newPayment({
    ...{ account: user.id, kind: 'storefront', seller: 'own', title: '邻里商城订单' },
    ...{ amount: all.reduce((sum, { payAble }) => sum + payAble, 0) },
    reference: JSON.stringify(all.map(({ id }) => id)),
  });
}

onPaid('storefront', ({ reference }) => (JSON.parse(reference) as number[]).forEach(markPaid));

const bill = v.object({ orderIds: list(id()) });
answer(orderForWeixin, bill, ({ asked, user }) => wxpayOrder(billFor(user, asked.orderIds)));
answer(orderForAlipay, bill, ({ asked, user }) => alipayOrder(billFor(user, asked.orderIds)));

function shown(order: OrderRow): PointOrder {
  const yuan = (amount: number) => (order.payWay === 1 ? amount / 100 : amount);
  const closesAt = new Date(order.createTime.replace(' ', 'T')).getTime() + settings.orderClose;
  const { id, orderState, payWay, shop, remark, createTime, consignee, phone, address } = order;
  return {
    ...{
      id,
      orderState,
      payWay,
      shopId: shop,
      shopName: shops[shop]!,
      remark,
      createTime,
      consignee,
      phone,
      address,
    },
    ...{ payAble: yuan(order.payAble), coupon: yuan(order.coupon), freight: 0 },
    closeNums: Math.max(0, closesAt - Date.now()),
    orderGoodsEntities: linesOf(id).map(({ sku: _sku, price, share: _share, ...line }): PointOrderLine => ({
      ...{ ...line, goodsPrice: yuan(price), goodsActivityPrice: yuan(price) },
      ...{ logisticsCode: null, logisticsId: null, state: null, saleId: null },
    })),
  };
}

answer(orders, v.object({ id: id() }), ({ asked, user }) => ({
  list: [shown(orderOf(user, asked.id))],
  lastPage: 1,
}));
