import { mall } from '../../base/call';
import type { RechargeLottery } from './recharge';

interface Picture {
  url: string;
}

/** The operator's settings for the balance, and for the page that shows it. */
export interface BalanceSetting {
  /** 1: the mall has a balance for its users. */
  status: number;
  /** 1: paying from the balance can require a password. */
  is_pay_password: number;
  /** 1: users can also type the amount of a recharge. Otherwise they choose one of the offered amounts. */
  type: number;
  /** The background of the balance card; if it is empty, the app has its own. */
  bj_pic_url: Picture;
  /** The icon of the button that opens the rules; if it is empty, the app has its own. */
  re_pic_url: Picture;
  /** The text of the recharge button. */
  re_name: string;
  /** The picture of an advert, and the page that it opens. */
  ad_pic_url: Picture;
  open_type: string;
  page_url: string;
  params?: string;
  /** The rules, as rich text. */
  explain: string;
}

/** The user's balance in the mall, with the settings for its page. */
export interface Balance {
  setting: BalanceSetting;
  balance: string;
  /** The prize game for which recharges bring chances. */
  recharge_page_custom: RechargeLottery;
}

/** The `type` of a change by which the user has received money. */
export const RECEIVED = 1;

/** A change of the balance. */
export interface BalanceChange {
  id: number;
  /** The reason for the change. */
  desc: string;
  created_at: string;
  /** 1: money received, any other: money spent. */
  type: number;
  money: string;
}

export interface BalanceChangeInFull extends BalanceChange {
  /** The order and the refund that it belongs to; empty if there is none. */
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
