import * as v from 'valibot';
import { answerEither, answerOffice } from './login';
import { isSentInPart, stepsFor } from './order';
import { orderFor, periodicOrder } from './ownOrder';
import { dueOf } from '../mall/orders/orderPayment';
import { isOrderClosed, type OrderRow } from '../mall/orderRecords';
import {
  acceptCancellation,
  cancelRest,
  changePrice,
  closeByShop,
  confirmForBuyer as confirm,
  endCancellation,
  receiveDelivery,
  tellReceived,
} from '../mall/orders/orderSteps';
import { Refusal } from '../base/answer';
import { run, transaction } from '../base/database';
import { id, maybe, oneOf, text, whole } from '../base/shapes';
import { parsePrice, centsText, moneyText } from '@/resources/base/format';
import {
  answerCancelling,
  confirmForBuyer,
  confirmPeriodForBuyer,
  delayForBuyer,
  forceCancel,
  noteOrder,
  priceFault,
  stopDelivery,
  updatePrice,
} from '@/resources/office/order';
import { noReason } from '@/resources/office/refund';

/** Refuses an order that was closed in the meantime. */
function refuseClosed(order: OrderRow) {
  if (isOrderClosed(order)) throw new Refusal('订单已关闭');
}

/** The messages for an officer who gives no reason; refunds have the same ones, by the step: 0 refuses, 2 cancels. */
const { 0: NO_REASON_TO_REFUSE, 2: NO_REASON_TO_CANCEL } = noReason;

// `answerOffice` and `answerEither` answer calls of both offices, the mall's and the merchants'. They differ only in
// the calls' addresses: with `answerOffice` each office has its own, with `answerEither` both use the same. In both,
// `user` is the officer; `orderFor` and `periodicOrder` refuse the orders of other offices.

const byId = { order_id: id() };
/** Values of `status`: the office agrees to cancel an order as the buyer has asked, or refuses. */
const AGREE = 1;
const REFUSE = 2;
/** `forceCancel` sends the same fields, but its `status` has no meaning. */
const cancelling = v.object({ ...byId, status: whole('请选择是否同意', AGREE, REFUSE), remark: text(200) });

/** `cancel_status` of an order that the buyer wants to cancel. */
const CANCEL_REQUESTED = 2;

answerOffice(answerCancelling, cancelling, ({ asked: { order_id, status, remark }, user }) =>
  transaction(() => {
    const order = orderFor(user, order_id);
    refuseClosed(order);
    if (order.cancel_status !== CANCEL_REQUESTED) throw new Refusal('买家的申请已撤销或已处理');
    if (status === REFUSE) {
      if (!remark) throw new Refusal(NO_REASON_TO_REFUSE);
      return endCancellation(order_id, remark);
    }
    acceptCancellation(order_id, remark);
  }),
);

/**
 * Cancels an order that the buyer hasn't asked to cancel, and refunds what was paid. If some goods were sent already,
 * this only concerns the rest.
 */
answerOffice(forceCancel, cancelling, ({ asked: { order_id, remark }, user }) =>
  transaction(() => {
    const order = orderFor(user, order_id);
    refuseClosed(order);
    if (order.cancel_status === CANCEL_REQUESTED) throw new Refusal('买家已申请取消，请先处理申请');
    if (!stepsFor(order).is_coerce_cancel) throw new Refusal('该订单已发货，或不能由商家取消');
    if (!remark) throw new Refusal(NO_REASON_TO_CANCEL);
    if (isSentInPart(order)) cancelRest(order_id, remark);
    else closeByShop(order_id, remark);
  }),
);

answerOffice(confirmForBuyer, v.object(byId), ({ asked: { order_id }, user }) =>
  transaction(() => {
    const order = orderFor(user, order_id);
    refuseClosed(order);
    if (!order.is_send) throw new Refusal('该订单还未发货，无法确认收货');
    if (!stepsFor(order).is_confirm_order) throw new Refusal('该订单已确认收货');
    // If an order is paid on delivery, confirming its receipt also confirms the payment.
    if (!order.is_pay && order.account === user.id) throw new Refusal('不能确认自己订单的收款', 403);
    confirm(order_id);
    return '确认收货成功';
  }),
);

/** A price that was typed in yuan, converted to cents; `name` is what the messages call it. */
const typedPrice = (name: string) =>
  v.pipe(
    text(20),
    v.check(
      (typed) => !priceFault(name, typed),
      ({ input }) => priceFault(name, input as string)!,
    ),
    v.transform((typed) => parsePrice(typed)!),
  );
const priceForm = v.object({
  ...byId,
  total_price: typedPrice('商品总价'),
  express_price: typedPrice('运费'),
  /** The amount to pay that the form has shown. */
  total_pay_price: maybe(text(20)),
});

answerOffice(updatePrice, priceForm, ({ asked, user }) =>
  transaction(() => {
    const order = orderFor(user, asked.order_id);
    const currentAmount = centsText(dueOf(order));
    const hasChangedSince = asked.total_pay_price && asked.total_pay_price !== currentAmount;
    if (hasChangedSince) throw new Refusal(`订单价格刚改为￥${moneyText(currentAmount)}，请确认后再改`);
    // Refuses orders that are paid or closed.
    changePrice(order.id, { goods: asked.total_price, freight: asked.express_price });
    return '改价成功';
  }),
);

/** Stores the office's private note on an order. */
answerOffice(noteOrder, v.object({ ...byId, seller_remark: text(200) }), ({ asked, user }) => {
  const { id } = orderFor(user, asked.order_id);
  run('UPDATE mall_orders SET seller_remark = ? WHERE id = ?', asked.seller_remark, id);
});

/** One delivery ("period") of an order that has several, by its number. */
const period = { ...byId, week_number: id() };

answerEither(confirmPeriodForBuyer, v.object(period), ({ asked: { order_id, week_number }, user }) =>
  transaction(() => {
    const { order } = periodicOrder(user, order_id);
    // The buyer isn't told again if the delivery was already confirmed.
    if (receiveDelivery(order, week_number)) tellReceived(order_id, `第${week_number}期`);
    return '确认收货成功';
  }),
);
/** Postpones a delivery to the end of the order, or undoes that ('cancel'). */
answerEither(
  delayForBuyer,
  v.object({ ...period, operate: oneOf(['delay', 'cancel']) }),
  ({ asked: { order_id, week_number, operate }, user }) =>
    periodicOrder(user, order_id).delay(order_id, week_number, operate),
);
/** Ends the order: no further delivery is sent. */
answerEither(stopDelivery, v.object(byId), ({ asked: { order_id }, user }) =>
  periodicOrder(user, order_id).stop(order_id),
);
