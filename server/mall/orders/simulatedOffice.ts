import * as v from 'valibot';
import { nextDelivery, type DeliveryRow } from '../deliveries';
import { onOrder } from '../orderEvents';
import { findOrder, type OrderRow } from '../orderRecords';
import {
  acceptCancellation,
  finishOrder,
  handOver,
  endCancellation,
  sendLines,
  confirmCashOnDelivery,
} from './orderSteps';
import { whyNotToday } from './handover';
import { arrivalAt, linesToSend, parcelsOfOrder, newWaybillNumber, type NewParcel } from './parcel';
import { approveRefund, completeRefund, findRefund, refuseRefund } from './refund';
import { officeOf } from '../goods/shops';
import { captainCanLogIn } from '../goods/store';
import { simulatedStep } from '../simulatedOffice';
import { local, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { text } from '../../base/shapes';
import { dateText, timeChange, timeOf } from '@/resources/base/format';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import { APPROVED, type CancelRequest } from '@/resources/mall/orders/refund';

// The steps that the simulated office takes for orders, in place of a shop's staff: sending, handing over, refunding.

const buyerOf = (order: number) => findOrder(order)!.account;
/** The id of the shop whose office handles an order. */
const officeIdOf = (order: number) => officeOf(findOrder(order)!.mch);

/**
 * Declares a step that the simulated office takes for an order; `step` is its name as a scheduled job. Answers the
 * function that schedules the step: `sendOrder(id, day)` has the order sent after the office's usual delay, and not
 * before `day`. If developers have taken over the office for this buyer or shop, the step is left to them.
 */
const orderStep = (step: string, take: (id: number) => void) =>
  simulatedStep(step, buyerOf, take, officeIdOf);

/** The mall's own riders. */
export const riders = [
  { id: 1, name: '赵小川', mobile: '13900008801' },
  { id: 2, name: '钱师傅', mobile: '13900008802' },
];

/**
 * Courier services within the town, which a shop can use in place of its own riders. Their prices are in cents: a basic
 * fee (`start`), and a fee for each kilometre (`each`). `rider` is a name and a phone number.
 */
export const services = [
  { id: 1, name: '小蚁跑腿', start: 6_00, each: 1_50, rider: ['周启航', '13900008811'] },
  { id: 2, name: '风火轮同城', start: 4_50, each: 2_20, rider: ['吴嘉树', '13900008812'] },
] as const;

/**
 * Parcels for orders within the town, one by each rider and service: the simulated office uses them in turn. Their
 * `send_type` is 1 for a service, and 2 for the mall's own riders. `city_name` is the name of the rider.
 */
const riderParcels: NewParcel[] = [
  ...riders.map(({ name, mobile }) => ({ send_type: 2 as const, city_name: name, city_mobile: mobile })),
  ...services.map(({ name: express, rider: [city_name, city_mobile] }) => ({
    send_type: 1 as const,
    express,
    city_name,
    city_mobile,
  })),
];

/** A parcel for an order: by a rider within the town, otherwise by a courier company. */
const parcelFor = (id: number): NewParcel =>
  findOrder(id)!.send_type === 'city'
    ? riderParcels[id % riderParcels.length]!
    : { express: courierCompanies[0]!, express_no: newWaybillNumber() };

const isDayToCome = ({ day }: DeliveryRow) => day > dateText(new Date());

/**
 * Sends the next of an order's several deliveries, or hands it over if the buyer picks it up ("offline"). `parcel` has
 * fields that replace those of the usual parcel, such as the time.
 */
export const sendNext = (id: number, parcel: NewParcel = {}) =>
  findOrder(id)!.send_type === 'offline'
    ? handOver(id)
    : sendLines(
        id,
        linesToSend(id).map((line) => line.id),
        { ...parcelFor(id), ...parcel },
      );

/**
 * Sends an order, in two parcels if it has several lines. If the order has several deliveries, sends each on its day.
 * If the servers were off then, sends it later, with the date of that day.
 */
const sendOrder = orderStep('mall order leaves', (id) => {
  // The order is closed, or the buyer has asked to cancel it.
  if (findOrder(id)!.cancel_status) return;
  // Ends early if all pieces were refunded: then a delivery is left, but no line to send.
  for (let next = nextDelivery(id); next && linesToSend(id).length; next = nextDelivery(id)) {
    // Schedules this step again for the day of the next delivery.
    if (isDayToCome(next)) return sendOrder(id, next.day);
    sendNext(id, { sent: Math.min(Date.now(), timeOf(`${next.day} 09:00:00`)) });
  }
  // After the last of several deliveries no lines are left. So what follows is for orders that come only once.
  const unsentLines = linesToSend(id);
  if (!unsentLines.length) return;
  const isFirstOfTwo = unsentLines.length > 1 && !parcelsOfOrder(id).length;
  const inParcel = isFirstOfTwo ? unsentLines.slice(0, Math.ceil(unsentLines.length / 2)) : unsentLines;
  sendLines(
    id,
    inParcel.map((line) => line.id),
    parcelFor(id),
  );
  // Schedules this step again for the second parcel.
  if (isFirstOfTwo) sendOrder(id);
});
onOrder('toSend', ({ id, send_type }) => {
  if (send_type === 'express' || send_type === 'city') sendOrder(id, nextDelivery(id)?.day);
});

/** Confirms cash on delivery when the last parcel arrives. */
const confirmCash = orderStep('mall order is paid at the door', confirmCashOnDelivery);
// 'sent' comes when the whole order is sent, so by then it has its last parcel.
onOrder('sent', ({ id, pay_type, is_pay }) => {
  const lastParcel = parcelsOfOrder(id).at(-1);
  const isCashOwed = pay_type === 2 && !is_pay;
  if (isCashOwed && lastParcel) confirmCash(id, timeChange(arrivalAt(lastParcel)));
});

/**
 * Hands over an order after the buyer has shown its code. Bookings, and each of several deliveries, aren't handed over
 * before their day: the buyer has to show the code again then.
 */
const handOverLater = orderStep('mall order is collected', (id) => {
  if (!whyNotToday(id)) handOver(id);
});
onOrder('codeShown', ({ id, store }) => {
  // At the pickup point of a captain who can log in, only the captain hands orders over.
  if (!captainCanLogIn(store)) handOverLater(id);
});

/**
 * The simulated office refuses a refund or cancellation with the reason "其他" and no remark, so that developers can try
 * refusals, too. This is its explanation for the buyer.
 */
const TOO_VAGUE = '退款原因为“其他”，但没有说明具体情况';
const isVague = ({ cause, remark }: Pick<CancelRequest, 'cause' | 'remark'>) => cause === '其他' && !remark;

const answerCancellation = orderStep('mall order is called off', (id) => {
  const request = JSON.parse(findOrder(id)!.cancel_data) as CancelRequest;
  if (isVague(request)) endCancellation(id, TOO_VAGUE);
  else acceptCancellation(id);
});
onOrder('callOff', ({ id }) => answerCancellation(id));

const orderOfRefund = (id: number) => findRefund(id)!.order_id;
/** Approves or refuses a refund application; the next time, completes an approved one. */
const processRefund = simulatedStep(
  'mall refund moves on',
  (id) => buyerOf(orderOfRefund(id)),
  (id) => {
    const refund = findRefund(id)!;
    if (refund.status === APPROVED) completeRefund(id);
    else if (isVague(refund)) refuseRefund(id, TOO_VAGUE);
    else approveRefund(id);
  },
  (id) => officeIdOf(orderOfRefund(id)),
);
// Happens whenever the shop has to act on the application: for its answer, and again to complete it.
onOrder('refund', (_order, refundId) => processRefund(refundId));

/** Ends the after-sales period of a received order now: `curl -d no=202612240805012 …/local/finish` */
local(
  '/local/finish',
  v.object({ no: text() }),
  ({ no }) => {
    const order = row<OrderRow>('SELECT * FROM mall_orders WHERE no = ?', no);
    if (!order?.is_confirm) throw new Refusal('没有这个已收货的订单', 404);
    finishOrder(order.id);
    return Boolean(findOrder(order.id)!.is_sale);
  },
  { bare: true },
);
