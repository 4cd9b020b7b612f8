import type { SaleEntry } from '../sale';

const atCounter: SaleEntry['orders'] = { answers: 'none', isNothingSent: () => true };

/** Paid at the counter of a shop: by the code that the customer has shown, or by the shop's own. */
export const teller: SaleEntry = { orders: { ...atCounter, onlyTotal: true } };
export const scanCodePay: SaleEntry = { orders: atCounter };
