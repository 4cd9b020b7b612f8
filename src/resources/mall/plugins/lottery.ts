import type { SaleEntry } from '../sale';

/** Prize draws: the winners get goods free of charge. */
export const lottery: SaleEntry = {
  tag: '抽奖',
  // A tap on the goods always opens their page, and never their video first.
  video: false,
  price: () => '免费',
};
