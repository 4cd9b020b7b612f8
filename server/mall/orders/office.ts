/*
 * Takes the steps of a shop's staff, so that orders and refunds move on without people. An order
 * event starts a task made by `office`; its function reads the order or refund again when it runs
 * and picks the step that fits. `send` schedules itself again until nothing is left, while `goOn`
 * waits for the next `refund` event.
 */
import { nextDelivery } from './delivery';
import { onOrder } from './orderEvents';
import { findOrder } from './orderRecords';
import { callOffOrder, handOver, keepOrder, sendLines } from './orderSteps';
import { companies, linesToSend, parcelsIn, waybill, type NewParcel } from './parcel';
import { agreeToRefund, endRefund, findRefund, refuseRefund } from './refund';
import { office } from '../people/office';
import type { CallOff } from '@/resources/mall/refund';

const buyerOf = (order: number) => findOrder(order)!.account;

const riders = [
  { city_name: '赵小川', city_mobile: '13900008801' },
  { city_name: '钱师傅', city_mobile: '13900008802' },
];

/**
 * The rider depends only on the order's id, so all parcels of an order have the same one: 7 % 2
 * picks position 1, 8 % 2 position 0.
 */
const parcelFor = (id: number): NewParcel =>
  findOrder(id)!.send_type === 'city'
    ? riders[id % riders.length]!
    : { express: companies[0]!, express_no: waybill() };

/** Several lines go in two parcels; each of several deliveries leaves on its day. */
const send = office('mall order leaves', buyerOf, (id) => {
  const left = linesToSend(id);
  if (!left.length || findOrder(id)!.cancel_status) return;
  // Has to be computed before `sendLines`, as it asks for an order without parcels. Five lines
  // leave as 3 and then 2: in the second run `parcelsIn` isn't empty, so all the rest goes.
  const isFirst = left.length > 1 && !nextDelivery(id) && !parcelsIn(id).length;
  const now = isFirst ? left.slice(0, Math.ceil(left.length / 2)) : left;
  sendLines(
    id,
    now.map((line) => line.id),
    parcelFor(id),
  );
  const next = nextDelivery(id);
  if (isFirst || next) send(id, next?.day);
});
onOrder('toSend', ({ id, send_type }) => {
  if (send_type === 'express' || send_type === 'city') send(id, nextDelivery(id)?.day);
});

const collect = office('mall order is collected', buyerOf, (id) => void handOver(id));
onOrder('codeShown', ({ id }) => collect(id));

const VAGUE = '退款原因为“其他”，但没有说明具体情况';
const isVague = ({ cause, remark }: Pick<CallOff, 'cause' | 'remark'>) => cause === '其他' && !remark;

const answerCallOff = office('mall order is called off', buyerOf, (id) => {
  const why = JSON.parse(findOrder(id)!.cancel_data) as CallOff;
  if (isVague(why)) keepOrder(id, VAGUE);
  else callOffOrder(id);
});
onOrder('callOff', ({ id }) => answerCallOff(id));

const applicantOf = (refund: number) => buyerOf(findRefund(refund)!.order_id);
const goOn = office('mall refund moves on', applicantOf, (id) => {
  // One task serves both steps of a refund: at `status` 2 it is ended, before that it is refused
  // or agreed to.
  const refund = findRefund(id)!;
  if (refund.status === 2) endRefund(id);
  else if (isVague(refund)) refuseRefund(id, VAGUE);
  else agreeToRefund(id);
});
onOrder('refund', (_, id) => goOn(id));
