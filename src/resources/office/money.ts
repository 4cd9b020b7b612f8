import { shopCall } from './call';
import type { Tone } from '../base/status';
import type { BalanceChange } from '../mall/people/balance';

/**
 * A shop's earnings in yuan: from orders that aren't completed (`pending`), available for a cash-out (`free`), in a
 * cash-out that isn't paid yet (`held`), and paid out.
 */
export type ShopMoney = Record<'pending' | 'free' | 'held' | 'paid', string>;
export const shopMoney = shopCall<object, ShopMoney>('account', { method: 'GET' });

/** Asks for one page of a month's records; `date` is a month such as "2026-12". */
interface MonthAsked {
  date: string;
  page: number;
  size?: number;
}

/** The changes of the money that is available for a cash-out. */
export const shopChanges = shopCall<MonthAsked, { list: BalanceChange[] }>('account_log', { method: 'GET' });

/** A cash-out as the shop sees it. */
export interface ShopCash {
  id: number;
  /** "0": to be approved by the mall's office, "1": approved; all others are refused. */
  status: string;
  /** The payment of an approved cash-out: "0" is pending, "1" paid, "2" refused after all. */
  transfer_status: string;
  created_at: string;
  money: string;
  /** The reason for a refusal. */
  content?: { reject_content: string };
}

/** The state of a cash-out. */
export function stateOf({ status, transfer_status }: Pick<ShopCash, 'status' | 'transfer_status'>): {
  text: string;
  tone: Tone;
} {
  // Some servers leave out a status of 0.
  if (!Number(status)) return { text: '待审核', tone: 'waiting' };
  if (status !== '1') return { text: '已驳回', tone: 'refused' };
  if (!Number(transfer_status)) return { text: '待打款', tone: 'moving' };
  if (transfer_status === '1') return { text: '已打款', tone: 'done' };
  return { text: '打款被拒', tone: 'refused' };
}

/** The shop's cash-outs in a month. */
export const shopCashes = shopCall<MonthAsked, { list: ShopCash[] }>('cash_log', { method: 'GET' });

/** A shop's income from an order. */
export interface ShopIncome {
  /** The order's id. */
  id: number;
  order_no?: string;
  created_at?: string;
  /** The price of the order, in yuan, and the shop's share of it. */
  total_pay_price?: string;
  money?: string;
}
/** The shop's income: with `is_transfer` 1 from completed orders, with 0 from those that aren't completed yet. */
export const shopIncomes = shopCall<
  { is_transfer: 0 | 1; page: number; size?: number },
  { list: ShopIncome[] }
>('order_close_log', { method: 'GET' });
