import { notedPayments } from '@/components/base/notedPayments';
import { ask, ServerBusy, isRefusal } from '@/core/request';
import { paymentMethods, paymentState } from '@/resources/base/payment';
import { orderDetail } from '@/resources/mall/orders/order';

/**
 * Calls of a payment don't report a failed network at once: first the mall is asked whether the payment has succeeded.
 */
export const quiet = { quiet: true };

/** Asks the mall whether a payment has succeeded. */
export const isPaid = async (id: number | string) => Boolean((await ask(paymentState, { id }, quiet)).is_pay);

/**
 * Payments in the mall. To find out the result of one, the mall is asked for the payment. If it refuses to answer or
 * crashes, we look at the paid orders instead. Without orders we ask for the payment methods: the mall refuses to name
 * them for a payment that is already paid.
 */
export const mallPayments = notedPayments('mall', async ({ id = '', orders }) => {
  const answer = await isPaid(id).catch((error: unknown) => {
    if (isRefusal(error) || error instanceof ServerBusy) return error;
    throw error;
  });
  if (typeof answer === 'boolean') return answer;
  if (orders) {
    const details = await Promise.all(orders.map((order) => ask(orderDetail, { id: order }, quiet)));
    return details.every(({ detail }) => detail.is_pay);
  }
  return ask(paymentMethods, { id }, quiet).then(
    () => (answer instanceof ServerBusy ? Promise.reject(answer) : undefined),
    (error) => (isRefusal(error) && error.message.includes('已支付') ? true : Promise.reject(error)),
  );
});
