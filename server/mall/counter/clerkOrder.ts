import * as v from 'valibot';
import { orderServedBy, refuseOwnOrder } from '../orders/clerks';
import { whyNotHandOver, whyNotToday, type HandedBy } from '../orders/handover';
import { findOrder } from '../orderRecords';
import { storeOf } from '../goods/store';
import { handOver, confirmCounterPayment } from '../orders/orderSteps';
import { notifyBuyer } from '../orders/returned';
import { answer, Refusal } from '../../base/answer';
import { transaction } from '../../base/database';
import { id, maybe, text } from '../../base/shapes';
import { affirmPay, handOverOrder } from '@/resources/mall/counter/clerk';
import { isToPayAtCounter } from '@/resources/mall/orders/order';

/**
 * Hands an order over to its buyer in the name of a clerk (`by`), and notifies the buyer. Refuses if that isn't
 * possible now. If the order has several deliveries, it hands over the next one; any other `number` is refused.
 */
export const handOverBy = (id: number, by: HandedBy, number = 0) =>
  transaction(() => {
    const order = findOrder(id)!;
    const refusal =
      whyNotHandOver(order) ?? (isToPayAtCounter(order) ? '请先确认收款，再核销' : whyNotToday(id, number));
    if (refusal) throw new Refusal(refusal);
    handOver(id, by);
    const deliveryName = number ? `第${number}期` : '';
    notifyBuyer(
      id,
      `${deliveryName}已在${storeOf(order.store)?.name ?? '门店'}核销。如果到店的不是您或家人，请尽快联系门店`,
    );
    return '核销成功';
  });

/**
 * Confirms that a clerk has collected the money for an order at the counter. `by` is the user who confirms it: the
 * clerk, or somebody in the shop's office.
 */
export const confirmPaymentBy = (id: number, clerk: number, by = clerk) =>
  transaction(() => {
    const order = findOrder(id)!;
    const refusal = whyNotHandOver(order) ?? (order.pay_type === 2 ? undefined : '该订单不在门店付款');
    if (refusal) throw new Refusal(refusal);
    // Neither of the two may be the buyer, who could otherwise confirm money that was never paid.
    refuseOwnOrder(order, clerk, by);
    if (!confirmCounterPayment(id, clerk)) throw new Refusal('该订单已确认收款');
  });

// The app also sends `action_type` with both calls, and `plugin` with the second. This server doesn't need them.
answer(affirmPay, v.object({ id: id(), action_type: id() }), ({ asked, user }) =>
  confirmPaymentBy(orderServedBy(user, asked.id).id, user.id),
);

// `week_number` is the number of the delivery, if the order has several.
const handoverForm = v.object({
  id: id(),
  action_type: id(),
  plugin: text(40),
  clerk_remark: text(200),
  week_number: maybe(id()),
});
answer(handOverOrder, handoverForm, ({ asked: { id, clerk_remark: remark, week_number }, user }) =>
  handOverBy(orderServedBy(user, id).id, { clerk: user.id, remark }, week_number),
);
