import { mall } from '../base/call';
import type { CashRecord, PayWay } from '../mall/earning/cashOut';
import type { EarnerKind } from '../mall/earning/earning';

/** The ways to be paid, as the mall's office calls them. */
export const reviewWays: Record<PayWay, string> = {
  auto: '自动打款',
  balance: '提现至余额',
  wechat: '微信线下转账',
  alipay: '支付宝线下转账',
  bank: '银行线下转账',
};

/** What name and account of whoever is paid are called, by the way; all others are those of Alipay. */
const payeeNames: Record<string, [name: string, account: string]> = {
  [reviewWays.wechat]: ['微信昵称', '微信号'],
  [reviewWays.bank]: ['开户人', '银行卡号'],
};
export const payeeNamesOf = (pay_type: string) => payeeNames[pay_type] ?? ['支付宝姓名', '支付宝帐号'];

/** A cash-out for the mall's office to answer, or to pay. */
export interface ReviewedCash extends CashRecord {
  /** Whose it is; a shop goes by its own name. */
  user: { avatar: string; nickname: string };
  /** What was asked for, in yuan. */
  money: string;
}

/** What is paid out; empty where that is nothing. */
export const toPay = ({ cash, money }: Pick<ReviewedCash, 'cash' | 'money'>) =>
  [cash.actual_price, money].find((sum) => Number(sum) > 0) ?? '';

/** Those who earn in one way, with how many of theirs wait in this list. */
export interface EarnerTab {
  key: EarnerKind;
  name: string;
  /** What they earn. */
  plugin: string;
  count: number;
}

/** Those that wait for an answer (`status` 0), or for their money (1). */
export const cashReviews = mall<
  { type: EarnerKind; status: 0 | 1; keyword: string; page: number; size?: number },
  { list: ReviewedCash[]; tabs: EarnerTab[] }
>('app_admin.cash_list', { method: 'GET' });

/** Agrees to a cash-out (1), pays it (2), or refuses it for the reason in `remark` (3). */
export const switchCash = mall<{ id: number; status: 1 | 2 | 3; remark?: string }, string>(
  'app_admin.cash_switch',
  { worded: true },
);
