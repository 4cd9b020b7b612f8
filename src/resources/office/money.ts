import { shopCall } from './call';
import type { Tone } from '../base/status';
import type { BalanceChange } from '../mall/people/balance';

/** What a shop has earned, in yuan: what waits for its orders to be over, can be paid out, was asked for, and is paid. */
export type ShopMoney = Record<'pending' | 'free' | 'held' | 'paid', string>;
export const shopMoney = shopCall<object, ShopMoney>('account', { method: 'GET' });

/** A month such as "2026-12", page by page. */
interface MonthAsked {
  date: string;
  page: number;
  size?: number;
}

/** What has come to the money that can be paid out, and what has left it. */
export const shopChanges = shopCall<MonthAsked, { list: BalanceChange[] }>('account_log', { method: 'GET' });

/** A cash-out as its shop reads it. */
export interface ShopCash {
  id: number;
  /** "0" waits for the office, "1" is agreed to; any other is refused. */
  status: string;
  /** Once it is agreed to: "0" waits for the money, "1" has it, "2" was refused after all. */
  transfer_status: string;
  created_at: string;
  money: string;
  /** Why it was refused. */
  content?: { reject_content: string };
}

/** How far a cash-out is. */
export function stateOf({ status, transfer_status }: Pick<ShopCash, 'status' | 'transfer_status'>): {
  text: string;
  tone: Tone;
} {
  // Some servers leave a 0 out.
  if (!Number(status)) return { text: '待审核', tone: 'waiting' };
  if (status !== '1') return { text: '已驳回', tone: 'refused' };
  if (!Number(transfer_status)) return { text: '待打款', tone: 'moving' };
  if (transfer_status === '1') return { text: '已打款', tone: 'done' };
  return { text: '打款被拒', tone: 'refused' };
}

export const shopCashes = shopCall<MonthAsked, { list: ShopCash[] }>('cash_log', { method: 'GET' });

/** What an order has brought its shop, or will. */
export interface ShopIncome {
  /** The order's. */
  id: number;
  order_no?: string;
  created_at?: string;
  /** What is paid for it, in yuan, and what the shop gets of that. */
  total_pay_price?: string;
  money?: string;
}
export const shopIncomes = shopCall<
  { is_transfer: 0 | 1; page: number; size?: number },
  { list: ShopIncome[] }
>('order_close_log', { method: 'GET' });
