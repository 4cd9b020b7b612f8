import { pay } from '@/components/mall/orders/appPayment/payment';
import { openCheckout } from '@/components/mall/orders/order';
import { openPage, stack } from '@/core/pages';
import { jump } from '@/links/jump';
import { getInfo } from '@/session/mallUser';

/** Opens the payment of an order on the page in front, as a button of that page would. */
const payHere = (id: number) => pay(stack.top!, id);
const services = { pay: payHere, openOrder: openCheckout, openPage, jump, getInfo };

declare global {
  interface Window {
    /** Services of the app that tests call, and developers in the browser's console. */
    vorn: typeof services;
  }
}

window.vorn = services;
