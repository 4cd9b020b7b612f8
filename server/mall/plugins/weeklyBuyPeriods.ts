import * as v from 'valibot';
import {
  canPostpone,
  deliveryAfter,
  deliveryDays,
  firstDelivery,
  today,
  type Rhythm,
} from '@/resources/mall/plugins/weeklyBuyDays';
import { officeOf } from '../goods/shops';
import { returnToStock } from '../goods/stock';
import { storeOf } from '../goods/store';
import { deliveriesOf, nextDelivery, undoPutOff, putOffDelivery, type DeliveryRow } from '../deliveries';
import { handoversOf } from '../orders/handover';
import { sendNext } from '../orders/simulatedOffice';
import { onOrder, emitOrderEvent } from '../orderEvents';
import {
  findOrder,
  isOrderClosed,
  linesOf,
  orderedGoods,
  ownOrder,
  sendCodes,
  type OrderRow,
} from '../orderRecords';
import { closeByShop, endDeliveries, receiveDelivery, saveRemark } from '../orders/orderSteps';
import { orderToRead } from '../orders/readers';
import { refundLines } from '../orders/orderPayment';
import { parcelsOfDelivery } from '../orders/parcel';
import { notifyBuyerOfReturned } from '../orders/returned';
import { isSimulated } from '../simulatedOffice';
import type { OrderFields } from '../sale';
import { answer, local, Refusal } from '../../base/answer';
import { run, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { id, oneOf } from '../../base/shapes';
import { timeChange, timeOf } from '@/resources/base/format';
import { addDays } from '@/resources/mall/goods/bookedDays';
import {
  periodForOffice,
  type CurrentPeriod,
  type PeriodExpress,
  type PeriodInFull,
} from '@/resources/mall/orders/period';
import { confirmPeriod, type Period, type WeeklyBuy } from '@/resources/mall/plugins/weeklyBuy';
import { delayPeriod, periodDetail } from '@/resources/mall/plugins/weeklyBuyGoods';

/**
 * The deliveries of periodic orders (周期购), which are called periods: their state, and what the buyer and the shop's
 * office can do with them.
 */
export const sign = 'weekly_buy';

/** The delivery plan that an order keeps in its `plugin_data`. */
export interface DeliveryPlan {
  extra: { weekly_buy: WeeklyBuy };
  rhythm: Rhythm;
  /** The chosen day of the week or month. */
  week_key: number;
}
export const planOf = ({ plugin_data }: Pick<OrderRow, 'plugin_data'>) =>
  JSON.parse(plugin_data) as DeliveryPlan;

/** The days of all deliveries of an order that is made today. */
export const deliveryDaysOf = ({ rhythm, week_key, extra }: DeliveryPlan) =>
  deliveryDays(
    rhythm,
    week_key,
    extra.weekly_buy.origin_week_number,
    firstDelivery(rhythm, week_key, today()),
  );

/** Whether a later delivery was sent already. */
const isPassed = ({ order_id, number }: DeliveryRow) =>
  deliveriesOf(order_id).some((one) => one.is_send && one.number > number);

/**
 * Whether a delivery is postponed, as `is_delay` tells the app:
 *
 * - 0: no.
 * - 1: yes, and the buyer can still undo that.
 * - 2: yes, and nobody can undo it: its day has come, or a later delivery was sent.
 * - 4: yes, as the shop has missed its day.
 */
function delayOf(delivery: DeliveryRow) {
  if (delivery.is_delay !== 1) return delivery.is_delay;
  const canBeUndone = canPostpone(delivery.day) && !isPassed(delivery);
  return canBeUndone ? 1 : 2;
}

/** The parcel of a delivery, or its handover at a store; undefined if it wasn't sent yet. */
function expressOf(
  order: OrderRow,
  { id, number, is_send, received_at }: DeliveryRow,
): PeriodExpress | undefined {
  if (order.send_type === 'offline') {
    if (!is_send) return;
    const handover = handoversOf(order.id).find((one) => one.number === number);
    return {
      id,
      send_type: 1, // always 1 for orders that are picked up
      express: '',
      express_no: '',
      created_at: received_at,
      customer_name: '',
      express_content: '',
      merchant_remark: '',
      // The simulated office hands orders over without a clerk.
      clerk_name: handover?.clerk_name || '门店店员',
      store_name: storeOf(order.store)?.name ?? '',
      clerk_mark: handover?.remark ?? '',
    };
  }
  const [parcel] = parcelsOfDelivery(id);
  return (
    parcel && {
      clerk_name: '',
      store_name: '',
      clerk_mark: '',
      id: parcel.id,
      send_type: parcel.send_type,
      express: parcel.express,
      express_no: parcel.express_no,
      customer_name: parcel.customer_name,
      created_at: timeChange(parcel.sent),
      express_content: parcel.content,
      merchant_remark: parcel.remark,
    }
  );
}

/** A delivery as the buyer's order page shows it. */
function periodOf(order: OrderRow, delivery: DeliveryRow): Period {
  const { number, day, is_send, id } = delivery;
  const express = expressOf(order, delivery);
  const [parcel] = parcelsOfDelivery(id);
  return {
    week_number: number,
    is_send,
    is_delay: delayOf(delivery),
    send_time: day,
    ...(express && {
      express: { ...express, city_name: parcel?.city_name ?? '', city_mobile: parcel?.city_mobile ?? '' },
    }),
  };
}

/** The deliveries of an order with their states, as fields for its page. */
export function deliveryFieldsOf(order: OrderRow): OrderFields {
  const { weekly_buy } = planOf(order).extra;
  const deliveries = deliveriesOf(order.id);
  // The last delivery that was sent, or the first one if none was.
  const latest = deliveries.findLast(({ is_send }) => is_send) ?? deliveries[0]!;
  const isPartlySent =
    latest.is_send && !order.is_send && !order.cancel_status && order.send_type !== 'offline';
  return {
    extra: {
      weekly_buy: {
        ...weekly_buy,
        // The number of all deliveries, postponed ones included.
        week_number: deliveries.length,
        send_time: (nextDelivery(order.id) ?? latest).day,
        express_list: deliveries.map((delivery) => periodOf(order, delivery)),
        now_express: { week_number: latest.number, is_send: latest.is_send, is_confirm: latest.is_confirm },
      },
    },
    ...(isPartlySent && { status_text: '配送中' }),
  };
}

/**
 * The period that the office's page shows: the next one to send, or the last one if all are sent. A postponed period is
 * still shown as long as that can be undone.
 */
export function currentPeriod(order: OrderRow): CurrentPeriod {
  const deliveries = deliveriesOf(order.id);
  const current =
    // Below 2: on time, or postponed in a way that can still be undone.
    deliveries.find((one) => !one.is_send && delayOf(one) < 2) ??
    deliveries.findLast(({ is_send }) => is_send) ??
    deliveries[0]!;
  const { number, day, is_send, is_confirm } = current;
  const is_delay = delayOf(current);
  // The order is paid, or will be paid in cash (`status`). It doesn't wait for its sale to start it (`waits`), and is
  // neither closed nor to be cancelled.
  const isOpen = order.status && !order.waits && !order.cancel_status;
  return {
    week_number: number,
    is_send,
    is_confirm,
    is_delay,
    send_time: day,
    is_can_send: isOpen && !is_send && !is_delay && day <= today() ? 1 : 0,
  };
}

/** The delivery of an order with this number; refuses a number that doesn't exist. */
function findDelivery({ id }: OrderRow, number: number) {
  const delivery = deliveriesOf(id).find((one) => one.number === number);
  if (!delivery) throw new Refusal('该期不存在', 404);
  return delivery;
}

/** One delivery of an order with all details, for the buyer's page and the office's. */
export function shownPeriod(order: OrderRow, number: number): PeriodInFull {
  if (order.sign !== sign) throw new Refusal('订单不存在', 404);
  const delivery = findDelivery(order, number);
  const [line] = linesOf(order.id);
  const { goods_attr, attr_list } = orderedGoods(line!);
  const { is_send, is_confirm, day, received_at } = delivery;
  return {
    count: deliveriesOf(order.id).length,
    is_send,
    is_confirm,
    is_delay: delayOf(delivery),
    send_time: day,
    confirm_time: received_at,
    send_type: sendCodes[order.send_type],
    goods_info: {
      goods_attr: {
        cover_pic: goods_attr.cover_pic,
        name: goods_attr.name,
        number: line!.num,
        week_number: planOf(order).extra.weekly_buy.origin_week_number,
      },
      attr_list,
    },
    order: {
      is_sale: order.is_sale,
      // 2: closed.
      new_status: isOrderClosed(order) ? 2 : 0,
      // 1: the order isn't paid, or the shop has to answer a request to cancel it (`cancel_status` 2). The column
      // `waits` of an order means something else.
      waits: Number(!order.status || order.cancel_status === 2) as 0 | 1,
      is_confirm: order.is_confirm,
    },
    express: expressOf(order, delivery),
  };
}

/** The fields by which calls name a delivery. */
const period = { order_id: id(), week_number: id() };
answer(periodDetail, v.object(period), ({ asked, user }) =>
  shownPeriod(ownOrder(user, asked.order_id), asked.week_number),
);
answer(periodForOffice, v.object(period), ({ asked, user }) =>
  shownPeriod(orderToRead(user, asked.order_id), asked.week_number),
);

answer(
  confirmPeriod,
  v.object(period),
  ({ asked, user }) => void receiveDelivery(ownOrder(user, asked.order_id), asked.week_number),
);

/**
 * Skips a period, and adds one after the last. `is_delay` says why: 1 if the buyer or the shop has asked for it, 4 if
 * the shop has missed the day.
 */
function skipPeriod(order: OrderRow, delivery: DeliveryRow, is_delay: 1 | 4) {
  const { rhythm, week_key } = planOf(order);
  putOffDelivery(delivery, is_delay, deliveryAfter(rhythm, week_key, deliveriesOf(order.id).at(-1)!.day));
}

/**
 * Postpones a period (`delay`), or undoes that (`cancel`). Buyers can postpone until the day before, the shop until the
 * period is sent. Both can undo it until the day before. A repeated request changes nothing.
 */
export const postponeOrUndo = (id: number, number: number, operate: 'delay' | 'cancel', byShop = false) =>
  transaction(() => {
    const order = findOrder(id)!;
    const delivery = findDelivery(order, number);
    const { is_send, is_delay, day } = delivery;
    const isDone = Boolean(is_delay) === (operate === 'delay');
    if (isDone) return;
    if (!order.status || order.cancel_status || order.is_confirm) throw new Refusal('该订单现在不能顺延');
    if (is_send) throw new Refusal('该期商品已发货，不能顺延');
    if (!canPostpone(day) && (is_delay || !byShop))
      throw new Refusal(is_delay ? '已过配送日，不能取消顺延' : '请在配送日前一天及以前顺延');
    if (is_delay && isPassed(delivery)) throw new Refusal('后面的一期已发货，不能取消顺延');
    if (is_delay) undoPutOff(delivery);
    else skipPeriod(order, delivery, 1);
    // The next period to send is another one now, and the shop has to know its day.
    emitOrderEvent('toSend', id);
  });

/**
 * The shop stops the deliveries: the buyer gets back what they have paid for the remaining periods, freight included.
 */
export const stopDeliveries = (id: number) =>
  transaction(() => {
    const order = findOrder(id)!;
    const { status, cancel_status, freight, total, back, integral, plugin_data } = order;
    if (!status || cancel_status) throw new Refusal('该订单未付款或已关闭，不能停止配送');
    // A postponed period doesn't count: another one was added for it.
    const counted = deliveriesOf(id).filter(({ is_delay }) => !is_delay);
    const all = counted.length;
    const left = counted.filter(({ is_send }) => !is_send).length;
    const sent = all - left;
    if (!left) throw new Refusal('该订单已全部发货，或已停止配送');
    // `why` is for the notice to the buyer, `remark` for the order's page.
    const why = `余下${left}期已由商家停止配送`;
    const remark = `商家已停止配送，余下${left}期的款项已退回`;
    // Without any delivery so far, the whole order is closed and refunded.
    if (!sent) return closeByShop(id, remark, why);

    // The order is reduced to the periods that were sent, and to their share of all sums. The price of the other
    // periods is added to `back`, the amount that the shop has taken off the order.
    const line = linesOf(id)[0]!;
    const unsentShare = (value: number) => value - Math.round((value * sent) / all);
    const [unsentPaid, unsentFreight] = [unsentShare(line.paid), unsentShare(freight)];
    // A line has two columns for points: `points` are those that lowered its price, by a cent each, and `integral` are
    // those that it cost beside the money. The `integral` of the order is the sum of both.
    const [unsentPoints, unsentIntegral] = [unsentShare(line.points), unsentShare(line.integral)];
    run(
      'UPDATE mall_order_lines SET paid = paid - ?, points = points - ?, integral = integral - ? WHERE id = ?',
      unsentPaid,
      unsentPoints,
      unsentIntegral,
      line.id,
    );
    run(
      'UPDATE mall_orders SET back = ?, freight = ?, total = ?, integral = ?, plugin_data = ? WHERE id = ?',
      back + unsentPaid,
      freight - unsentFreight,
      total - unsentPaid - unsentFreight,
      integral - unsentPoints - unsentIntegral,
      // The number of periods is in the texts of the delivery plan, and in its data.
      plugin_data
        .replaceAll(`共${all}期`, `共${sent}期`)
        .replace(`"origin_week_number":${all}`, `"origin_week_number":${sent}`),
      id,
    );
    returnToStock(line.attr, line.num * left);
    const points = unsentPoints + unsentIntegral;
    if (points) mallPoints.change(order.account, points, '停止配送退回', `order ${id}`);
    // `line` still has its former sums, but `refundLines` only reads which line it is.
    const returned = refundLines(
      findOrder(id)!,
      [line],
      unsentPaid + unsentFreight,
      // The refund's reference, the share of the line that is refunded, and that the shop refunds by itself.
      `stopped ${id}`,
      left / all,
      true,
    );
    notifyBuyerOfReturned(id, why, { ...returned, points });
    saveRemark(id, remark);
    // Deletes the unsent periods, and marks the order as completely sent.
    endDeliveries(id);
    emitOrderEvent('refunded', id);
  });

const delayForm = v.object({ ...period, operate: oneOf(['delay', 'cancel']) });
answer(delayPeriod, delayForm, ({ asked: { order_id, week_number, operate }, user }) =>
  postponeOrUndo(ownOrder(user, order_id).id, week_number, operate),
);

/** The scheduled job that runs when the day of an order's next period is over. */
const MISSED = 'mall period is missed';
/** Schedules a check whether the shop has sent the next period on its day. */
function checkLater(order: number) {
  cancelJob(MISSED, order);
  const next = nextDelivery(order);
  if (!next) return;
  // If the next period is overdue but can't be missed (see below), the check is repeated every day.
  const dayToCheck = next.day > today() ? next.day : today();
  scheduleJob(timeOf(addDays(dayToCheck, 1)) - Date.now(), MISSED, order);
}
onJob(MISSED, (orderId) => {
  const order = findOrder(Number(orderId))!;
  if (order.cancel_status) return;
  // Buyers pick up when they like, and the simulated office catches up by itself.
  const canBeMissed = order.send_type !== 'offline' && !isSimulated(order.account, officeOf(order.mch));
  let next = nextDelivery(order.id);
  // Several periods can be missed at once if the servers were off.
  while (canBeMissed && next && next.day < today()) {
    // 4: the shop has missed the day.
    skipPeriod(order, next, 4);
    next = nextDelivery(order.id);
  }
  checkLater(order.id);
});
onOrder('toSend', (order) => void (order.sign === sign && checkLater(order.id)));

/** Sends an order's next period now: `curl -d order=12 …/local/period`. Answers the number of periods sent so far. */
local(
  '/local/period',
  v.object({ order: id() }),
  ({ order }) =>
    transaction(() => {
      const found = findOrder(order);
      if (found?.sign !== sign) throw new Refusal('订单不存在', 404);
      if (!found.status || found.cancel_status || !nextDelivery(order))
        throw new Refusal('该订单没有待发货的期数');
      sendNext(order);
      return deliveriesOf(order).filter(({ is_send }) => is_send).length;
    }),
  { bare: true },
);
