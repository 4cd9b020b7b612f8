import { notedPayments } from '@/components/base/notedPayments';
import { ask } from '@/core/request';
import { orders, wasPaid } from '@/resources/storefront/order';

/** Whether some orders are paid; their numbers stand between commas. */
export async function arePaid(ids: string) {
  const found = await Promise.all(ids.split(',').map((id) => ask(orders, { id }, { quiet: true })));
  return found.every(({ list: [one] }) => one && wasPaid(one));
}

/** What is paid in the storefront, by the orders that are paid together. */
export const storefrontPayments = notedPayments('storefront', arePaid);
