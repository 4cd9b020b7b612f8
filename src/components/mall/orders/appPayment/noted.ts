import { notedPayments } from '@/components/base/notedPayments';
import { ask, ServerBusy, isRefusal } from '@/core/request';
import { paymentMethods, paymentState } from '@/resources/base/payment';
import { orderDetail } from '@/resources/mall/orders/order';

/** A lost answer is told once the mall has been asked what became of the payment. */
export const quiet = { quiet: true };

/** Whether a payment has gone through, as the mall knows it. */
export const isPaid = async (id: number | string) => Boolean((await ask(paymentState, { id }, quiet)).is_pay);

/**
 * What is paid in the mall. One that doesn't tell of payments, or breaks down over the question, tells of orders, or why it
 * takes no more money.
 */
export const mallPayments = notedPayments('mall', async ({ id = '', orders }) => {
  const told = await isPaid(id).catch((error: unknown) => {
    if (isRefusal(error) || error instanceof ServerBusy) return error;
    throw error;
  });
  if (typeof told === 'boolean') return told;
  if (orders) {
    const found = await Promise.all(orders.map((order) => ask(orderDetail, { id: order }, quiet)));
    return found.every(({ detail }) => detail.is_pay);
  }
  return ask(paymentMethods, { id }, quiet).then(
    () => (told instanceof ServerBusy ? Promise.reject(told) : undefined),
    (error) => (isRefusal(error) && error.message.includes('已支付') ? true : Promise.reject(error)),
  );
});
