import type { SaleEntry } from '../sale';

/** Reservations at a store. */
export const booking: SaleEntry = { tag: '预约', isSaidByList: true, orders: { answers: 'order' } };
