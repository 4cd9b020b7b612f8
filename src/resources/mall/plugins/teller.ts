import type { SaleEntry } from '../sale';

/** Paid at the counter of a shop. */
export const teller: SaleEntry = { orders: { answers: 'none' } };
