import { mall } from '../../base/call';
import type { RechargeLottery } from './recharge';

interface Picture {
  url: string;
}

/** What the mall's operator has set up for the balance. */
export interface BalanceSetting {
  /** 1: the mall has one. */
  status: number;
  /** 1: paying from it can ask for a password. */
  is_pay_password: number;
  /** 1: people may recharge a sum of their own. */
  type: number;
  /** The ground of its card, and the icon that opens the rules, where they aren't the usual ones. */
  bj_pic_url: Picture;
  re_pic_url: Picture;
  /** What the button to recharge says. */
  re_name: string;
  /** An advert, which is a link. */
  ad_pic_url: Picture;
  open_type: string;
  page_url: string;
  params?: string;
  /** The rules, as rich text. */
  explain: string;
}

export interface Balance {
  setting: BalanceSetting;
  balance: string;
  recharge_page_custom: RechargeLottery;
}

/** Money that has come or gone. */
export interface BalanceChange {
  id: number;
  /** What it was for. */
  desc: string;
  created_at: string;
  /** 1: it has come. */
  type: number;
  money: string;
}

export interface BalanceChangeInFull extends BalanceChange {
  /** Empty where there is none. */
  order_no: string;
  order_refund_no: string;
}

export const balanceIndex = mall<void, Balance>('balance.index', { method: 'GET' });

/** The changes of a month, such as "2026-12", newest first. */
export const balanceLogs = mall<{ month: string }, { list: BalanceChange[] }>('balance.logs', {
  method: 'GET',
});

export const balanceLogDetail = mall<{ id: number | string }, { detail: BalanceChangeInFull }>(
  'balance.log_detail',
  { gone: { detail: '记录不存在' }, method: 'GET' },
);
