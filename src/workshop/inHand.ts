import { pay } from '@/components/mall/orders/appPayment/payment';
import { openOrder } from '@/components/mall/orders/order';
import { openPage } from '@/core/pages';
import { jump } from '@/links/jump';
import { getInfo } from '@/session/mallUser';

const inHand = { pay, openOrder, openPage, jump, getInfo };

declare global {
  interface Window {
    /** Services to try by hand. */
    vorn: typeof inHand;
  }
}

window.vorn = inHand;
