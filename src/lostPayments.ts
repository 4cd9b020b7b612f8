import '@/components/mall/orders/appPayment/noted';
import '@/components/recycling/noted';
import '@/components/storefront/noted';

/** Phones drop pages while a payment app is in front: what has come of the payment is told over whatever page is open. */
export { follow as tellPayments } from '@/components/base/notedPayments';
