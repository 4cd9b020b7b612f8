import { notedPayments } from '@/components/base/notedPayments';
import { ask } from '@/core/request';
import { orders, wasPaid } from '@/resources/storefront/order';

/** What is paid in the storefront: some orders together. */
export const storefrontPayments = notedPayments('storefront', async ({ orders: ids }) => {
  if (!ids) return undefined;
  const found = await Promise.all(ids.map((id) => ask(orders, { id }, { quiet: true })));
  return found.every(({ list: [one] }) => one && wasPaid(one));
});
