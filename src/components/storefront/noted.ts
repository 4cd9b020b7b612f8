import { notedPayments } from '@/components/base/notedPayments';
import { ask } from '@/core/request';
import { orders, wasPaid } from '@/resources/storefront/order';

/** The payments of the storefront. One payment can pay for several orders. */
export const storefrontPayments = notedPayments('storefront', async ({ orders: ids }) => {
  if (!ids) return undefined;
  const answers = await Promise.all(ids.map((id) => ask(orders, { id }, { quiet: true })));
  return answers.every(({ list: [order] }) => order && wasPaid(order));
});
