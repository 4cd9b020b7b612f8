import { pay } from '@/components/mall/orders/appPayment/payment';
import { openOrder } from '@/components/mall/orders/order';
import { jump } from '@/links/jump';
import { getInfo } from '@/session/mallUser';

const inHand = { pay, openOrder, jump, getInfo };

declare global {
  interface Window {
    /** Services to try by hand. */
    vorn: typeof inHand;
  }
}

window.vorn = inHand;
