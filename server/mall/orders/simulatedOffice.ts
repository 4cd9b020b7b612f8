import * as v from 'valibot';
import { nextDelivery, type DeliveryRow } from '../deliveries';
import { onOrder } from '../orderEvents';
import { findOrder, type OrderRow } from '../orderRecords';
import { callOffOrder, finishOrder, handOver, keepOrder, sendLines, takeCash } from './orderSteps';
import { arrivalAt, linesToSend, parcelsIn, waybill, type NewParcel } from './parcel';
import { agreeToRefund, endRefund, findRefund, refuseRefund } from './refund';
import { officeOf } from '../goods/shops';
import { captainCanLogIn } from '../goods/store';
import { office } from '../simulatedOffice';
import { local, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { text } from '../../base/shapes';
import { dateText, timeChange, timeOf } from '@/resources/base/format';
import { companies } from '@/resources/mall/orders/parcel';
import type { CallOff } from '@/resources/mall/orders/refund';

const buyerOf = (order: number) => findOrder(order)!.account;
const whereIs = (order: number) => officeOf(findOrder(order)!.mch);
/** A step that somebody's order waits for. */
const orderStep = (step: string, take: (id: number) => void) => office(step, buyerOf, take, whereIs);

/** Who rides for the mall. */
export const riders = [
  { id: 1, name: '赵小川', mobile: '13900008801' },
  { id: 2, name: '钱师傅', mobile: '13900008802' },
];

/** Services that send a rider of theirs, and what they ask, in cents: for the way to the shop, and for each kilometre. */
export const services = [
  { id: 1, name: '小蚁跑腿', start: 6_00, each: 1_50, rider: ['周启航', '13900008811'] },
  { id: 2, name: '风火轮同城', start: 4_50, each: 2_20, rider: ['吴嘉树', '13900008812'] },
] as const;

/** The simulated office has them take turns. */
const rides: NewParcel[] = [
  ...riders.map(({ name, mobile }) => ({ send_type: 2 as const, city_name: name, city_mobile: mobile })),
  ...services.map(({ name: express, rider: [city_name, city_mobile] }) => ({
    send_type: 1 as const,
    express,
    city_name,
    city_mobile,
  })),
];

const parcelFor = (id: number): NewParcel =>
  findOrder(id)!.send_type === 'city'
    ? rides[id % rides.length]!
    : { express: companies[0]!, express_no: waybill() };

const isToCome = ({ day }: DeliveryRow) => day > dateText(new Date());

/** The next of several deliveries leaves, or is handed over. */
export const sendNext = (id: number, parcel: NewParcel = {}) =>
  findOrder(id)!.send_type === 'offline'
    ? handOver(id)
    : sendLines(
        id,
        linesToSend(id).map((line) => line.id),
        { ...parcelFor(id), ...parcel },
      );

/** Several lines go in two parcels; each of several deliveries leaves on its day, also when the servers were off. */
const send = orderStep('mall order leaves', (id) => {
  if (findOrder(id)!.cancel_status) return;
  for (let next = nextDelivery(id); next && linesToSend(id).length; next = nextDelivery(id)) {
    if (isToCome(next)) return send(id, next.day);
    sendNext(id, { sent: Math.min(Date.now(), timeOf(`${next.day} 09:00:00`)) });
  }
  const left = linesToSend(id);
  if (!left.length) return;
  const isFirst = left.length > 1 && !parcelsIn(id).length;
  const now = isFirst ? left.slice(0, Math.ceil(left.length / 2)) : left;
  sendLines(
    id,
    now.map((line) => line.id),
    parcelFor(id),
  );
  if (isFirst) send(id);
});
onOrder('toSend', ({ id, send_type }) => {
  if (send_type === 'express' || send_type === 'city') send(id, nextDelivery(id)?.day);
});

/** Whoever brings an order has the cash for it at the end of the way. */
const bringCash = orderStep('mall order is paid at the door', takeCash);
onOrder('sent', ({ id, pay_type, is_pay }) => {
  const last = parcelsIn(id).at(-1);
  if (pay_type === 2 && !is_pay && last) bringCash(id, timeChange(arrivalAt(last)));
});

/** The store has what comes several times on its day. */
const collect = orderStep('mall order is collected', (id) => {
  const next = nextDelivery(id);
  if (!next || !isToCome(next)) handOver(id);
});
onOrder('codeShown', ({ id, store }) => void (captainCanLogIn(store) || collect(id)));

const VAGUE = '退款原因为“其他”，但没有说明具体情况';
const isVague = ({ cause, remark }: Pick<CallOff, 'cause' | 'remark'>) => cause === '其他' && !remark;

const answerCallOff = orderStep('mall order is called off', (id) => {
  const why = JSON.parse(findOrder(id)!.cancel_data) as CallOff;
  if (isVague(why)) keepOrder(id, VAGUE);
  else callOffOrder(id);
});
onOrder('callOff', ({ id }) => answerCallOff(id));

const orderOfRefund = (id: number) => findRefund(id)!.order_id;
const goOn = office(
  'mall refund moves on',
  (id) => buyerOf(orderOfRefund(id)),
  (id) => {
    const refund = findRefund(id)!;
    if (refund.status === 2) endRefund(id);
    else if (isVague(refund)) refuseRefund(id, VAGUE);
    else agreeToRefund(id);
  },
  (id) => whereIs(orderOfRefund(id)),
);
onOrder('refund', (_, id) => goOn(id));

/** Lets the time in which a received order can go back run out now: `curl -d no=202612240805012 …/local/finish` */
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
