import { pay } from '@/components/mall/appPayment/payment';
import { jump } from '@/links/jump';
import { getInfo } from '@/session/mallUser';

const inHand = { pay, jump, getInfo };

declare global {
  interface Window {
    /** Services to try by hand. */
    vorn: typeof inHand;
  }
}

window.vorn = inHand;
