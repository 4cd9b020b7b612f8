import { mallPayments } from '@/components/mall/orders/appPayment/noted';
import { storefrontPayments } from '@/components/storefront/noted';

/** Phones drop pages while a payment app is in front: what has come of the payment is told over whatever page is open. */
export function tellPayments() {
  mallPayments.tell();
  storefrontPayments.tell();
}
