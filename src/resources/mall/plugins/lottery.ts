import type { SaleEntry } from '../sale';

/** Goods to be won. */
export const lottery: SaleEntry = { tag: '抽奖', video: false, price: () => '免费' };
