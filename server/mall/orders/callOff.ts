import * as v from 'valibot';
import { deliveriesOf } from '../deliveries';
import { orderShownToBuyer } from './order';
import { saleForbids } from './orderPayment';
import { ownOrder, type OrderRow } from '../orderRecords';
import { requestCancellation, endCancellation } from './orderSteps';
import { applicationFields, uploadedPaths } from './refund';
import { saleOf } from '../sale';
import { answer, Refusal } from '../../base/answer';
import { transaction } from '../../base/database';
import { id, text } from '../../base/shapes';
import { canCancelForRefund, sentNote } from '@/resources/mall/orders/order';
import {
  requestCancel,
  causes,
  withdrawCancelRequest,
  type CancelRequest,
} from '@/resources/mall/orders/refund';
import { saleEntry } from '@/resources/mall/sale';

// Buyers ask the shop to cancel an order that is already paid, and can withdraw this request.

/** Why the buyer can't cancel an order, as a message. */
function refusalFor(order: OrderRow) {
  const { id, sign, status, cancel_status, is_send } = order;
  // In some sales orders can never be cancelled (`isFinal`), in others only up to a certain time (`isSettled`). The app
  // knows these two rules, too. `saleForbids` covers further sales, which only the server knows.
  const { isFinal, isSettled } = saleEntry(sign)?.orders ?? {};
  if (cancel_status || !status || isFinal || saleForbids(id, 'callOff')) return '该订单无法申请退款';
  // Sales with `isSettled` have a message of their own for buyers who are too late (`settled`).
  if (isSettled?.(orderShownToBuyer(order))) return saleOf(sign).settled!;
  const isPartlyDelivered = !is_send && deliveriesOf(id).some((delivery) => delivery.is_send);
  if (isPartlyDelivered) return '已开始按期送出。收到的有问题，请联系在线客服';
  // `sentNote` only has a text if the goods can already be returned one by one.
  return sentNote(orderShownToBuyer(order)) ?? '商品已发货，请收货后申请售后';
}

answer(
  requestCancel,
  v.object({ ...applicationFields, cause: text(100, '请选择退款原因') }),
  ({ asked: { id, pic_list, ...request }, user }) =>
    transaction(() => {
      if (!causes.includes(request.cause)) throw new Refusal('请选择退款原因');
      const order = ownOrder(user, id);
      // Only a buyer's request stores a `cause`. If the answer to it was lost, the app sends the request again: that
      // isn't refused.
      const { cause: storedCause } = JSON.parse(order.cancel_data) as Partial<CancelRequest>;
      if (order.cancel_status && storedCause) return;
      if (!canCancelForRefund(orderShownToBuyer(order)) || saleForbids(id, 'callOff'))
        throw new Refusal(refusalFor(order));
      requestCancellation(id, { ...request, image_list: uploadedPaths(pic_list) });
    }),
);

answer(withdrawCancelRequest, v.object({ id: id() }), ({ asked, user }) => {
  const { id, cancel_status } = ownOrder(user, asked.id);
  const hadRequest = endCancellation(id);
  // Without a `cancel_status` the buyer has withdrawn the request before: repeating that isn't refused.
  if (!hadRequest && cancel_status) throw new Refusal('商家已同意退款，无法撤销');
});
