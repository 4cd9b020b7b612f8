import type { SaleEntry } from '../sale';

const atCounter: SaleEntry['orders'] = { answers: 'none', isNothingSent: () => true };

/** Payments at a shop's counter: with the customer's pay code (`teller`), or with the shop's code (`scanCodePay`). */
export const teller: SaleEntry = { orders: { ...atCounter, onlyTotal: true } };
export const scanCodePay: SaleEntry = { orders: atCounter };
