/** The ways to be paid: by itself, by hand to one of three accounts, or to the balance at the mall. */
export type PayWay = 'auto' | 'wechat' | 'alipay' | 'bank' | 'balance';

/** Who got the money; a code takes the place of name and account. */
export interface Payee {
  name: string;
  mobile: string;
  bank_name: string;
  qrcode: string;
}

/** Some servers say "wx" for "wechat". */
export interface CashSetting {
  pay_type: (PayWay | 'wx')[];
  /** What is left for today; empty where nothing limits it. */
  surplusCash: string;
  /** "-1" for no limit. */
  cash_max_day: string;
  last_cash_list: Partial<Record<'wechat' | 'alipay' | 'bank', { use_qrcode: boolean; extra: Payee }>>;
}
