import { mall } from '../base/call';
import type { CashRecord, PayWay } from '../mall/earning/cashOut';
import type { EarnerKind } from '../mall/earning/earning';

/** The ways to pay out money, as the mall's office names them. */
export const reviewWays: Record<PayWay, string> = {
  auto: '自动打款',
  balance: '提现至余额',
  wechat: '微信线下转账',
  alipay: '支付宝线下转账',
  bank: '银行线下转账',
};

/**
 * The labels of the payee's name and account, by the way of payment. Those of Alipay accounts are in `payeeLabelsOf`;
 * the ways `auto` and `balance` need no account.
 */
const payeeLabels: Record<string, [name: string, account: string]> = {
  [reviewWays.wechat]: ['微信昵称', '微信号'],
  [reviewWays.bank]: ['开户人', '银行卡号'],
};
/**
 * The labels for a way of payment: `pay_type` is one of the texts in `reviewWays`. For `auto` and `balance` the labels
 * don't matter: they only show beside a name or an account.
 */
export const payeeLabelsOf = (pay_type: string) => payeeLabels[pay_type] ?? ['支付宝姓名', '支付宝帐号'];

/** A cash-out that the mall's office has to approve or to pay. */
export interface ReviewedCash extends CashRecord {
  /** The user who gets the money; for a merchant, the shop's picture and name. */
  user: { avatar: string; nickname: string };
  /** The requested amount, in yuan. */
  money: string;
}

/** The amount to pay out: after the fee, or if that is missing, the requested one. Empty if both are 0. */
export const amountToPay = ({ cash, money }: Pick<ReviewedCash, 'cash' | 'money'>) =>
  [cash.actual_price, money].find((sum) => Number(sum) > 0) ?? '';

/** A group of earners, such as distributors, and the number of their cash-outs in this list. */
export interface EarnerTab {
  key: EarnerKind;
  name: string;
  /** The name of their earnings: "分销佣金" */
  plugin: string;
  count: number;
}

/** Cash-outs to be approved (`status` 0) or to be paid (1). */
export const cashReviews = mall<
  { type: EarnerKind; status: 0 | 1; keyword: string; page: number; size?: number },
  { list: ReviewedCash[]; tabs: EarnerTab[] }
>('app_admin.cash_list', { method: 'GET' });

/** Approves a cash-out (1), marks it as paid (2), or refuses it (3) with a reason in `remark`. */
export const switchCash = mall<{ id: number; status: 1 | 2 | 3; remark?: string }, string>(
  'app_admin.cash_switch',
  { worded: true },
);
