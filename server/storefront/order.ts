import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { takeFromCart } from './cart';
import { isCouponStillValid, redeemCoupon, returnCoupon, returnCouponAfterLast } from './coupon';
import { shops } from './goods';
import {
  addOrder,
  findOrder,
  findLine,
  isBeingRefunded,
  isForPoints,
  linesOf,
  moveOrder,
  openOrderPayment,
  ownOrder,
  paidFor,
  takePoints,
  type OrderRow,
} from './orderRecords';
import { COURIER, receiveParcel, sendParcel } from './parcel';
import { costOf, returnPieces, applyDiscount, takePieces } from './pieces';
import type { AccountRow } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { row, rows, run, transaction } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { pageOf } from '../base/paging';
import { addPaymentCheck, onPaid, type Payment } from '../base/payments';
import { alipayOrder, wxpayOrder } from '../base/provider';
import { settings } from '../base/settings';
import { id, list, maybe, oneOf, paging, text, unread, whole } from '../base/shapes';
import { notify } from '../community/notice';
import { points } from '../recycling/drop';
import { receiverText, type Address } from '@/resources/account/address';
import { timeOf } from '@/resources/base/format';
import {
  closeOrder,
  hideOrder,
  makeOrders,
  NEXT_DOOR,
  orderForAlipay,
  orderForWeixin,
  orderLook,
  orders,
  orderStates,
  payWithPoints,
  receiveOrder,
  type StorefrontOrder,
  type StorefrontOrderLine,
} from '@/resources/storefront/order';

// The `stage` of an order is one of these. So is its `orderState`, unless all its goods are in a refund, or refunded.
const { unpaid, paid, shipped, received, done, closed } = orderStates;

const quantity = whole('商品数量有误', 1, 9999);
/** A new order of goods from one shop. A request has a list of them, which are ordered and paid together: a batch. */
const orderEntry = v.object({
  addressId: id(),
  /** The address as the user has seen it. */
  receiver: maybe(text(500)),
  /** The coupon for the whole batch; 0 without one. */
  couponId: id(),
  remark: text(200),
  /** The number of pieces by SKU. */
  skuIdMap: v.record(v.string(), quantity, '请选择商品'),
  /** The goods come from the cart, and are removed from it. */
  cart: v.optional(v.boolean(), false),
  /** The price of the whole batch before the coupon's discount, as the user has seen it, in yuan or points. */
  total: v.optional(v.number()),
});

/** The user's address with this id; refuses the order if the address isn't the one that the user has seen. */
function addressOf({ id: account }: AccountRow, id: number, seenText: string) {
  const address = row<Address>('SELECT * FROM addresses WHERE id = ? AND account = ?', id, account);
  if (!address) throw new Refusal('请添加地址');
  if (seenText && seenText !== receiverText(address)) throw new Refusal('收货地址有变动，请确认后再提交');
  return address;
}

// The types of `answer` don't cover lists, so both ends are cast.
answer(makeOrders, v.array(orderEntry) as never, ({ asked, user }) =>
  transaction(() => {
    const entries = asked as v.InferOutput<typeof orderEntry>[];
    const piecesOfEntries = entries.map(({ skuIdMap }) => takePieces(skuIdMap));
    const allPieces = piecesOfEntries.flat();
    if (!allPieces.length) throw new Refusal('您还没有选择商品哦~');
    const forPoints = allPieces[0]!.payWay === '2';
    if (allPieces.some(({ payWay }) => (payWay === '2') !== forPoints))
      throw new Refusal('请分开购买积分商品');
    if (forPoints && points.balance(user.id) < costOf(allPieces)) throw new Refusal('分类积分不足');

    // These two are the same in all entries.
    const { couponId, total } = entries[0]!;
    const seenPrice = total === undefined ? undefined : Math.round(total * (forPoints ? 1 : 100));
    if (seenPrice !== undefined && seenPrice !== costOf(allPieces))
      throw new Refusal('商品价格有变动，请确认后再提交');

    const batch = randomUUID();
    if (couponId && !forPoints) {
      const goods = allPieces.map(({ goods }) => goods);
      const discount = redeemCoupon(user.id, couponId, goods, costOf(allPieces), batch);
      applyDiscount(discount, allPieces);
    }
    return entries.map(({ addressId, receiver, remark, cart }, index) => {
      const pieces = piecesOfEntries[index]!;
      const address = addressOf(user, addressId, receiver);
      const { id, payAble } = addOrder({ account: user.id, remark, batch }, address, pieces);
      // Another phone may have ordered the same cart, or removed goods from it.
      if (cart && !pieces.every(({ id, num }) => takeFromCart(user.id, id, num)))
        throw new Refusal('购物车有变动，请查看购物车或订单');
      return { id, payAble: forPoints ? payAble : payAble / 100 };
    });
  }),
);

/**
 * Marks an order as paid, and schedules its shipping. `payment` is the payment's id, or null if the order was paid with
 * points. Of two payments at the same moment only one succeeds.
 */
function markPaid(id: number, payment: number | null = null) {
  if (!moveOrder(id, unpaid, paid))
    throw new Refusal(findOrder(id)?.orderState === closed ? '订单已关闭' : '订单已支付');
  run('UPDATE orders SET payment = ? WHERE id = ?', payment, id);
  for (const { goodsId, goodsNum } of linesOf(id))
    run('UPDATE goods SET trueSold = trueSold + ? WHERE id = ?', goodsNum, goodsId);
  scheduleJob(settings.operatorDelay, 'order ships', id);
}

/** Ships a paid order, unless the buyer has applied for a refund. */
onJob('order ships', (reference) => {
  const id = Number(reference);
  // When the last open application for a refund ends, `markRefund` schedules the shipping again.
  if (linesOf(id).some(isBeingRefunded)) return;
  if (moveOrder(id, paid, shipped)) run('UPDATE orders SET waybill = ? WHERE id = ?', sendParcel(), id);
});

/**
 * Closes those of the given orders that are still unpaid, and returns their pieces and their coupon. Answers false if
 * all were paid or closed already. The orders have to be of one batch.
 */
const closeUnpaid = (...ids: number[]) =>
  transaction(() => {
    const closedIds = ids.filter((id) => moveOrder(id, unpaid, closed));
    if (!closedIds.length) return false;
    closedIds.flatMap(linesOf).forEach(returnPieces);
    const { batch } = findOrder(closedIds[0]!)!;
    // If no order of the batch is left, the coupon is returned. Otherwise the others may have become too cheap for it.
    returnCouponAfterLast(batch);
    dropInvalidCoupon(batch);
    return true;
  });

/**
 * Takes the coupon's discount off a batch again, if some of its orders were closed and the others no longer reach the
 * coupon's minimum.
 */
function dropInvalidCoupon(batch: string) {
  const remaining = rows<OrderRow>('SELECT * FROM orders WHERE batch = ? AND orderState <> ?', batch, closed);
  const priceWithoutCoupon = remaining.reduce((sum, { payAble, coupon }) => sum + payAble + coupon, 0);
  // If one of the orders is paid already, the discount stays.
  const isAnyPaid = remaining.some(({ stage }) => stage !== unpaid);
  if (isCouponStillValid(batch, priceWithoutCoupon) || isAnyPaid) return;
  for (const { id } of remaining) {
    run('UPDATE orders SET payAble = payAble + coupon, coupon = 0 WHERE id = ?', id);
    // `share` is the part of the discount that a line has got.
    run('UPDATE order_lines SET share = 0 WHERE orderId = ?', id);
  }
  returnCoupon(batch);
  // Some order remains: otherwise `returnCouponAfterLast` would have returned the coupon before.
  const content = '有订单关闭后，其余订单的金额不满足优惠券的使用条件，优惠券已退回，请按原价支付。';
  notify(remaining[0]!.account, 'system', content);
}

// The time to pay is over; `addOrder` schedules this job. All orders of a batch were made at the same time, so they
// close together.
onJob('order closes', (id) => {
  const { batch } = findOrder(Number(id))!;
  closeUnpaid(...rows<{ id: number }>('SELECT id FROM orders WHERE batch = ?', batch).map(({ id }) => id));
});

answer(closeOrder, v.object({ id: id() }), ({ asked, user }) => {
  const { id, orderState } = ownOrder(user, asked.id);
  if (!closeUnpaid(id) && orderState !== closed) throw new Refusal('订单已支付，无法取消');
});

answer(receiveOrder, v.object({ id: id(), orderState: unread }), ({ asked, user }) =>
  transaction(() => {
    const { id, stage, waybill } = ownOrder(user, asked.id);
    if (moveOrder(id, shipped, received)) receiveParcel(waybill!);
    // A repeated request succeeds, as the answer to the first one may have been lost.
    else if (stage < received) throw new Refusal('该订单现在无法确认收货');
  }),
);

/** Deletes an order from the buyer's lists. */
answer(hideOrder, v.object({ id: id(), userHide: unread }), ({ asked, user }) => {
  const order = ownOrder(user, asked.id);
  // `steps` are the buttons that the buyer has for the order.
  if (!orderLook(order).steps.includes('删除订单')) throw new Refusal('订单还未完成，无法删除');
  run('UPDATE orders SET hidden = 1 WHERE id = ?', order.id);
});

/**
 * Marks an order's line as commented, which its buyer can do only once. When all lines are, the order is done. Call it
 * in the transaction that stores the comment.
 */
export const markCommented = (user: AccountRow, id: number) =>
  transaction(() => {
    const line = findLine(id);
    const order = ownOrder(user, line?.orderId ?? 0);
    if (line!.commented) throw new Refusal('该商品已评价');
    // Negative states: closed, in a refund, or refunded.
    if (order.orderState < 0) throw new Refusal('该订单正在退款或已退款，无法评价');
    if (!orderLook(order).steps.includes('评价')) throw new Refusal('确认收货后才能评价');
    run('UPDATE order_lines SET commented = 1 WHERE id = ?', id);
    if (linesOf(order.id).every(({ commented }) => commented)) moveOrder(order.id, received, done);
    return line!;
  });

answer(payWithPoints, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const order = ownOrder(user, asked.id);
    if (!isForPoints(order)) throw new Refusal('该订单需要用钱支付');
    // A repeated request succeeds, as the answer to the first one may have been lost.
    if (order.stage >= paid) return;
    markPaid(order.id);
    takePoints(order);
  }),
);

/** Opens one payment for the given orders, all of which have to be unpaid and the user's own. */
function openPaymentFor(user: AccountRow, ids: number[]) {
  const all = [...new Set(ids)].map((id) => ownOrder(user, id));
  if (!all.length) throw new Refusal('订单不存在', 404);
  if (all.some(isForPoints)) throw new Refusal('该订单需要用积分支付');
  if (all.some(({ orderState }) => orderState !== unpaid)) throw new Refusal('订单已支付或已关闭');
  return openOrderPayment(all);
}

/** The ids of the orders that a payment is for. */
const orderIdsOf = ({ reference }: Payment) => JSON.parse(reference) as number[];

// Runs when the user pays in the payment app. If the orders' coupon was returned after the payment was opened, the
// payment's amount is too low. Orders that are paid or closed already are refused by `markPaid`.
addPaymentCheck('storefront', (payment) => {
  const all = orderIdsOf(payment).map((id) => findOrder(id)!);
  const isOpen = all.every(({ orderState }) => orderState === unpaid);
  if (isOpen && all.reduce((sum, { payAble }) => sum + payAble, 0) !== payment.amount)
    throw new Refusal('订单金额有变动，请重新付款');
});

onPaid('storefront', (payment) => orderIdsOf(payment).forEach((id) => markPaid(id, payment.id)));

const ordersToPay = v.object({ orderIds: list(id()) });
answer(orderForWeixin, ordersToPay, ({ asked, user }) => wxpayOrder(openPaymentFor(user, asked.orderIds)));
answer(orderForAlipay, ordersToPay, ({ asked, user }) => alipayOrder(openPaymentFor(user, asked.orderIds)));

/** An order as the app gets it, with amounts in yuan or points; the comments at `StorefrontOrder` explain the fields. */
function shownOrder(order: OrderRow): StorefrontOrder {
  const yuanOrPoints = (amount: number) => (isForPoints(order) ? amount : amount / 100);
  const { id, orderState, payWay, shop, remark, createTime, consignee, phone, address, waybill } = order;
  return {
    id,
    orderState,
    payWay,
    remark,
    createTime,
    consignee,
    phone,
    address,
    shopId: shop,
    shopName: shops[shop]!,
    payAble: yuanOrPoints(order.payAble),
    coupon: yuanOrPoints(order.coupon),
    freight: 0,
    // Milliseconds until the order is closed if it isn't paid.
    closeNums: Math.max(0, timeOf(createTime) + settings.orderClose - Date.now()),
    orderGoodsEntities: linesOf(id).map((line): StorefrontOrderLine => {
      const { id, goodsId, orderId, goodsName, goodsImg, goodsProperties, goodsNum, state, saleId } = line;
      return {
        id,
        goodsId,
        orderId,
        goodsName,
        goodsImg,
        goodsProperties,
        goodsNum,
        state,
        saleId,
        goodsPrice: yuanOrPoints(line.price),
        goodsActivityPrice: yuanOrPoints(line.price),
        paid: yuanOrPoints(paidFor(line)),
        logisticsCode: waybill && COURIER,
        logisticsId: waybill,
        commented: Boolean(line.commented),
      };
    }),
  };
}

/** With an `id` only that order is wanted. A filter that isn't set comes as null or not at all. */
const filter = v.object({
  id: maybe(id()),
  payWay: maybe(id()),
  shopId: maybe(id()),
  orderState: maybe(oneOf(['', '0', '1', '2', '3'])),
  ...paging,
  page: maybe(paging.page),
});

answer(orders, filter, ({ asked, user }) => {
  if (asked.id) return { list: [shownOrder(ownOrder(user, asked.id))], lastPage: 1 };
  const { shopId, payWay, orderState } = asked;
  // The app's list of received orders also has those that are done.
  const states = orderState === String(received) ? [received, done] : [Number(orderState)];
  // The app has three lists: orders paid with money (`payWay` 1), with points (2), and all orders at the shop next
  // door. To select the third list, the query compares that shop's id (`NEXT_DOOR`, -1) in place of `payWay`.
  const found = rows<OrderRow>(
    `SELECT * FROM orders WHERE account = ? AND hidden = 0 AND iif(shop = ${NEXT_DOOR}, ${NEXT_DOOR}, payWay) = ?
     AND (? = '' OR orderState IN (${states.join()})) ORDER BY createTime DESC, id DESC`,
    user.id,
    shopId === NEXT_DOOR ? NEXT_DOOR : payWay || 1,
    orderState,
  );
  const { list, lastPage } = pageOf(found, asked);
  return { list: list.map(shownOrder), lastPage };
});
