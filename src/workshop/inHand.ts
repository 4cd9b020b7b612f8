import { pay } from '@/components/mall/orders/appPayment/payment';
import { openOrder } from '@/components/mall/orders/order';
import { openPage, stack } from '@/core/pages';
import { jump } from '@/links/jump';
import { getInfo } from '@/session/mallUser';

/** Pays on the page in front, as its buttons do. */
const payHere = (id: number) => pay(stack.top!, id);
const inHand = { pay: payHere, openOrder, openPage, jump, getInfo };

declare global {
  interface Window {
    /** Services to try by hand. */
    vorn: typeof inHand;
  }
}

window.vorn = inHand;
