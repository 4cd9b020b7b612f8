import type { SaleEntry } from '../sale';

/** The more pieces, the cheaper. */
export const wholesale: SaleEntry = { tag: '商品批发', canKeep: true, video: false };
