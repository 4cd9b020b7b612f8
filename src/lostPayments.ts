import '@/components/mall/orders/appPayment/noted';
import '@/components/recycling/noted';
import '@/components/storefront/noted';

/**
 * Phones may discard the page while a payment app is in front: this checks such payments, and shows the result over any
 * page. Each import above registers how to check the payments to one seller: the mall, the recycling fund, or the
 * storefront.
 */
export { followPayments as tellPayments } from '@/components/base/notedPayments';
