import * as v from 'valibot';
import {
  canBePutOff,
  deliveryAfter,
  deliveryDays,
  firstDelivery,
  today,
  type Rhythm,
} from '@/resources/mall/plugins/weeklyBuyDays';
import { officeOf } from '../goods/shops';
import { putBack as returnToShelf } from '../goods/stock';
import { storeOf } from '../goods/store';
import { deliveriesOf, nextDelivery, putBack, putOff, type DeliveryRow } from '../deliveries';
import { handoversOf } from '../orders/handover';
import { sendNext } from '../orders/simulatedOffice';
import { onOrder, tell } from '../orderEvents';
import { findOrder, isOver, linesOf, orderedGoods, orderOf, type OrderRow } from '../orderRecords';
import { closeByShop, endDeliveries, receiveDelivery, saveRemark } from '../orders/orderSteps';
import { orderToRead } from '../orders/readers';
import { payBack } from '../orders/orderPayment';
import { parcelsOfDelivery } from '../orders/parcel';
import { tellBuyer } from '../orders/returned';
import { isSimulated } from '../simulatedOffice';
import type { SaidOfOrder } from '../sale';
import { answer, local, Refusal } from '../../base/answer';
import { run, transaction } from '../../base/database';
import { cancelDue, dueIn, onDue } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { id, oneOf } from '../../base/shapes';
import { timeChange, timeOf } from '@/resources/base/format';
import { dayOn } from '@/resources/mall/goods/bookedDays';
import {
  periodForOffice,
  type CurrentPeriod,
  type PeriodExpress,
  type PeriodInFull,
} from '@/resources/mall/orders/period';
import { confirmPeriod, type Period, type WeeklyBuy } from '@/resources/mall/plugins/weeklyBuy';
import { delayPeriod, periodDetail } from '@/resources/mall/plugins/weeklyBuyGoods';

/** The deliveries of what was bought by periods: how each stands, and the steps that buyer and office take. */
export const sign = 'weekly_buy';

/** What an order keeps of how it comes. */
export interface Kept {
  extra: { weekly_buy: WeeklyBuy };
  rhythm: Rhythm;
  week_key: number;
}
export const keptOf = ({ plugin_data }: Pick<OrderRow, 'plugin_data'>) => JSON.parse(plugin_data) as Kept;

/** Counted from the day of the order, as the checkout has said. */
export const plan = ({ rhythm, week_key, extra }: Kept) =>
  deliveryDays(
    rhythm,
    week_key,
    extra.weekly_buy.origin_week_number,
    firstDelivery(rhythm, week_key, today()),
  );

/** A later one has left: this one has lost its place. */
const isPassed = ({ order_id, number }: DeliveryRow) =>
  deliveriesOf(order_id).some((one) => one.is_send && one.number > number);

/** Putting off can be taken back until the day has come, or the next one has left. */
const delayOf = (delivery: DeliveryRow) =>
  delivery.is_delay === 1 && (!canBePutOff(delivery.day) || isPassed(delivery)) ? 2 : delivery.is_delay;

/** How a delivery was brought, or handed over. */
function expressOf(
  order: OrderRow,
  { id, number, is_send, received_at }: DeliveryRow,
): PeriodExpress | undefined {
  const nothing = { clerk_name: '', store_name: '', clerk_mark: '' };
  if (order.send_type === 'offline') {
    if (!is_send) return;
    const handed = handoversOf(order.id).find((one) => one.number === number);
    return {
      ...nothing,
      id,
      send_type: 1,
      express: '',
      express_no: '',
      created_at: received_at,
      customer_name: '',
      express_content: '',
      merchant_remark: '',
      clerk_name: handed?.clerk_name || '门店店员',
      store_name: storeOf(order.store)?.name ?? '',
      clerk_mark: handed?.remark ?? '',
    };
  }
  const [parcel] = parcelsOfDelivery(id);
  return (
    parcel && {
      ...nothing,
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

/** An order tells how each of its deliveries stands now. */
export function says(order: OrderRow): SaidOfOrder {
  const { weekly_buy } = keptOf(order).extra;
  const all = deliveriesOf(order.id);
  const now = all.findLast(({ is_send }) => is_send) ?? all[0]!;
  const isUnderWay = now.is_send && !order.is_send && !order.cancel_status && order.send_type !== 'offline';
  return {
    extra: {
      weekly_buy: {
        ...weekly_buy,
        week_number: all.length,
        send_time: (nextDelivery(order.id) ?? now).day,
        express_list: all.map((delivery) => periodOf(order, delivery)),
        now_express: { week_number: now.number, is_send: now.is_send, is_confirm: now.is_confirm },
      },
    },
    ...(isUnderWay && { status_text: '配送中' }),
  };
}

/** The period that the office has to see to: the next one, or else the last. One that is put off can still be taken back. */
export function currentPeriod(order: OrderRow): CurrentPeriod {
  const all = deliveriesOf(order.id);
  const now = all.find((one) => !one.is_send && delayOf(one) < 2) ?? all.findLast(({ is_send }) => is_send);
  const { number, day, is_send, is_confirm } = now ?? all[0]!;
  const is_delay = delayOf(now ?? all[0]!);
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

/** One delivery of an order. */
function delivered({ id }: OrderRow, number: number) {
  const delivery = deliveriesOf(id).find((one) => one.number === number);
  if (!delivery) throw new Refusal('该期不存在', 404);
  return delivery;
}

/** How one delivery of an order stands. */
export function shownPeriod(order: OrderRow, number: number): PeriodInFull {
  if (order.sign !== sign) throw new Refusal('订单不存在', 404);
  const delivery = delivered(order, number);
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
    send_type: ({ express: 0, '': 0, offline: 1, city: 2 } as const)[order.send_type],
    goods_info: {
      goods_attr: {
        cover_pic: goods_attr.cover_pic,
        name: goods_attr.name,
        number: line!.num,
        week_number: keptOf(order).extra.weekly_buy.origin_week_number,
      },
      attr_list,
    },
    order: {
      is_sale: order.is_sale,
      new_status: isOver(order) ? 2 : 0,
      waits: Number(!order.status || order.cancel_status === 2) as 0 | 1,
      is_confirm: order.is_confirm,
    },
    express: expressOf(order, delivery),
  };
}

const period = { order_id: id(), week_number: id() };
answer(periodDetail, v.object(period), ({ asked, user }) =>
  shownPeriod(orderOf(user, asked.order_id), asked.week_number),
);
answer(periodForOffice, v.object(period), ({ asked, user }) =>
  shownPeriod(orderToRead(user, asked.order_id), asked.week_number),
);

answer(
  confirmPeriod,
  v.object(period),
  ({ asked, user }) => void receiveDelivery(orderOf(user, asked.order_id), asked.week_number),
);

/** A period isn't sent on its day, and one more comes a step after the last. */
function postpone(order: OrderRow, delivery: DeliveryRow, why: 1 | 4) {
  const { rhythm, week_key } = keptOf(order);
  putOff(delivery, why, deliveryAfter(rhythm, week_key, deliveriesOf(order.id).at(-1)!.day));
}

/** Puts a period off before its day, which its shop can do until it leaves, or takes that back; however often one asks. */
export const delay = (id: number, number: number, operate: 'delay' | 'cancel', byShop = false) =>
  transaction(() => {
    const order = findOrder(id)!;
    const delivery = delivered(order, number);
    const { is_send, is_delay, day } = delivery;
    if (Boolean(is_delay) === (operate === 'delay')) return;
    if (!order.status || order.cancel_status || order.is_confirm) throw new Refusal('该订单现在不能顺延');
    if (is_send) throw new Refusal('该期商品已发货，不能顺延');
    if (!canBePutOff(day) && (is_delay || !byShop))
      throw new Refusal(is_delay ? '已过配送日，不能取消顺延' : '请在配送日前一天及以前顺延');
    if (is_delay && isPassed(delivery)) throw new Refusal('后面的一期已发货，不能取消顺延');
    if (is_delay) putBack(delivery);
    else postpone(order, delivery, 1);
    // Another one is next.
    tell('toSend', id);
  });

/** Nothing more is sent: what was paid for the periods that are left goes back, with their freight and their pieces. */
export const stop = (id: number) =>
  transaction(() => {
    const order = findOrder(id)!;
    const { status, cancel_status, freight, total, back, integral, plugin_data } = order;
    if (!status || cancel_status) throw new Refusal('该订单未付款或已关闭，不能停止配送');
    const all = deliveriesOf(id).filter(({ is_delay }) => !is_delay).length;
    const left = deliveriesOf(id).filter(({ is_send, is_delay }) => !is_send && !is_delay).length;
    const sent = all - left;
    if (!left) throw new Refusal('该订单已全部发货，或已停止配送');
    const why = `余下${left}期已由商家停止配送`;
    const remark = `商家已停止配送，余下${left}期的款项已退回`;
    if (!sent) return closeByShop(id, remark, why);

    // From now on it is an order of what has left, at the price of that.
    const line = linesOf(id)[0]!;
    const kept = (value: number) => Math.round((value * sent) / all);
    const [paid, carried] = [line.paid - kept(line.paid), freight - kept(freight)];
    const [points, asked] = [line.points - kept(line.points), line.integral - kept(line.integral)];
    run(
      'UPDATE mall_order_lines SET paid = paid - ?, points = points - ?, integral = integral - ? WHERE id = ?',
      paid,
      points,
      asked,
      line.id,
    );
    run(
      'UPDATE mall_orders SET back = ?, freight = ?, total = ?, integral = ?, plugin_data = ? WHERE id = ?',
      back + paid,
      freight - carried,
      total - paid - carried,
      integral - points - asked,
      plugin_data
        .replaceAll(`共${all}期`, `共${sent}期`)
        .replace(`"origin_week_number":${all}`, `"origin_week_number":${sent}`),
      id,
    );
    returnToShelf(line.attr, line.num * left);
    if (points + asked) mallPoints.change(order.account, points + asked, '停止配送退回', `order ${id}`);
    const returned = payBack(findOrder(id)!, [line], paid + carried, `stopped ${id}`, left / all, true);
    tellBuyer(id, why, { ...returned, points: points + asked });
    saveRemark(id, remark);
    endDeliveries(id);
    tell('refunded', id);
  });

const putting = v.object({ ...period, operate: oneOf(['delay', 'cancel']) });
answer(delayPeriod, putting, ({ asked: { order_id, week_number, operate }, user }) =>
  delay(orderOf(user, order_id).id, week_number, operate),
);

/** Where people do the office's work, they can miss a day. */
const MISSED = 'mall period is missed';
function lookAfter(order: number) {
  cancelDue(MISSED, order);
  const next = nextDelivery(order);
  if (!next) return;
  const day = next.day > today() ? next.day : today();
  dueIn(timeOf(dayOn(day, 1)) - Date.now(), MISSED, order);
}
onDue(MISSED, (said) => {
  const order = findOrder(Number(said))!;
  if (order.cancel_status) return;
  const isMissed = order.send_type !== 'offline' && !isSimulated(order.account, officeOf(order.mch));
  for (
    let next = nextDelivery(order.id);
    isMissed && next && next.day < today();
    next = nextDelivery(order.id)
  )
    postpone(order, next, 4);
  lookAfter(order.id);
});
onOrder('toSend', (order) => void (order.sign === sign && lookAfter(order.id)));

/** Sends an order's next period now: `curl -d order=12 …/local/period`. Answers how many have been sent. */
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
