import { notedPayments } from '@/components/base/notedPayments';
import { ask } from '@/core/request';
import { orders, wasPaid } from '@/resources/storefront/order';

/**
 * The payments of the storefront, which are noted on the phone until their result is known. One payment can pay for
 * several orders: it has arrived once all of them are paid. If the ids of the orders aren't known, the result
 * is undefined.
 */
export const storefrontPayments = notedPayments('storefront', async ({ orders: ids }) => {
  if (!ids) return undefined;
  const answers = await Promise.all(ids.map((id) => ask(orders, { id }, { quiet: true })));
  return answers.every(({ list: [order] }) => order && wasPaid(order));
});
