import { notedPayments } from '@/components/base/notedPayments';
import { ask } from '@/core/request';
import { orders, wasPaid } from '@/resources/storefront/order';

/**
 * The payments of the storefront, which are noted on the phone until their result is known. The function answers
 * whether a payment has arrived. One payment can pay for several orders: then all of them must be paid. If the ids of
 * the orders aren't known, the function answers undefined, and the answer of the payment app counts.
 */
export const storefrontPayments = notedPayments('storefront', async ({ orders: ids }) => {
  if (!ids) return undefined;
  const answers = await Promise.all(ids.map((id) => ask(orders, { id }, { quiet: true })));
  return answers.every(({ list: [order] }) => order && wasPaid(order));
});
