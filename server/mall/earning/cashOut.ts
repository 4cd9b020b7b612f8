import type { CashSetting } from '@/resources/mall/cashOut';
import type { EarnedAs } from '@/resources/mall/earning';

/** How somebody can have paid out what they earn, what is left for today, and to whom it went last. */
export const cashSetting = (_as: EarnedAs, _account: number): CashSetting => ({
  ...{ pay_type: ['auto', 'wechat', 'alipay', 'bank', 'balance'], surplusCash: '', cash_max_day: '-1' },
  last_cash_list: {},
});
