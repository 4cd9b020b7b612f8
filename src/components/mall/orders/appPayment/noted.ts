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
 * The payments in the mall. Each attempt to pay is noted on the phone until the user knows its result.
 *
 * The function below tells whether an attempt is paid. It asks for the state of the payment (`id`). If the mall doesn't
 * know that call, it asks for the orders to pay (`orders` has their ids), or if these are unknown, for the payment
 * methods. It answers undefined if the mall can't say: then the payment app's answer counts.
 */
export const mallPayments = notedPayments('mall', async ({ id = '', orders }) => {
  // Some servers don't know the call of `isPaid`: they refuse it, or crash (`ServerBusy`). Then `answer` is that error.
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
    // The mall names the methods, but the payment may still be paid. If the call of `isPaid` has crashed, it may work
    // the next time: the error makes the app ask again later.
    () => (answer instanceof ServerBusy ? Promise.reject(answer) : undefined),
    (error) => (isRefusal(error) && error.message.includes('已支付') ? true : Promise.reject(error)),
  );
});
