import { notedPayments } from '@/components/base/notedPayments';
import { ask, ServerBusy, isRefusal } from '@/core/request';
import { paymentMethods, paymentState } from '@/resources/base/payment';
import { orderDetail } from '@/resources/mall/orders/order';

/**
 * The option for all calls of a payment: a failed network isn't reported at once, as the mall is first asked whether
 * the payment has succeeded all the same.
 */
export const quiet = { quiet: true };

/** Asks the mall whether a payment has succeeded. */
export const isPaid = async (id: number | string) => Boolean((await ask(paymentState, { id }, quiet)).is_pay);

/**
 * The payments in the mall. Each attempt to pay is noted on the phone until the user knows its result. The function
 * tells whether an attempt is paid; `orders` are the ids of the orders that it pays for.
 */
export const mallPayments = notedPayments('mall', async ({ id = '', orders }) => {
  // Some servers don't know this call: they refuse it, or crash.
  const answer = await isPaid(id).catch((error: unknown) => {
    if (isRefusal(error) || error instanceof ServerBusy) return error;
    throw error;
  });
  if (typeof answer === 'boolean') return answer;
  if (orders) {
    const details = await Promise.all(orders.map((orderId) => ask(orderDetail, { id: orderId }, quiet)));
    return details.every(({ detail }) => detail.is_pay);
  }
  // Without orders, ask for the payment methods: the mall refuses to name them for a payment that is already paid.
  return ask(paymentMethods, { id }, quiet).then(
    () => (answer instanceof ServerBusy ? Promise.reject(answer) : undefined),
    (error) => (isRefusal(error) && error.message.includes('已支付') ? true : Promise.reject(error)),
  );
});
