import type { SaleEntry } from '../sale';

/** Prize draws: the winners get goods free of charge. */
export const lottery: SaleEntry = { tag: '抽奖', video: false, price: () => '免费' };
