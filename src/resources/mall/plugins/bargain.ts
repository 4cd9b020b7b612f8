import type { SaleEntry } from '../sale';

/** Friends cut the price. */
export const bargain: SaleEntry = { tag: '砍价', video: false };
