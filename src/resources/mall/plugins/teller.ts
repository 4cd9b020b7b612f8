import type { SaleEntry } from '../sale';

/** Orders at a counter: no form belongs to them, and nothing has to be sent. */
const atCounter: SaleEntry['orders'] = { shownForms: 'none', isNothingSent: () => true };

/** Payments at a shop's counter: with the customer's pay code (`teller`), or with the shop's code (`scanCodePay`). */
export const teller: SaleEntry = {
  // The clerk enters the amount, and no discounts apply: the total is all there is to show. With `scanCodePay`, the
  // customer can use a coupon.
  orders: { ...atCounter, onlyTotal: true },
};
export const scanCodePay: SaleEntry = { orders: atCounter };
