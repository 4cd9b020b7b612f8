import { own } from '../base/call';

/** A recharge on offer: `count` yuan buy `amount` of eco-fund. */
export interface RechargeOffer {
  amount: number;
  count: number;
}

/** What can be bought at once, in yuan. */
export const RECHARGES = [30, 50, 100, 200, 500, 1000];

export interface Recharge {
  money: number;
  orderId: string;
  payTime: string;
}

export interface Withdrawal {
  money: number;
  orderId: string;
  withdrawTime: string;
  /** "1" for a success. */
  withdrawState: string;
}

/** A pickup that has been paid, on the day it was. */
export interface PickupRecord {
  kilo: number;
  money: number;
  time: string;
  /** The person who asks has paid it, as the recycler. */
  paid?: boolean;
}

/** The balance in yuan; one for each person, whether resident or recycler. */
export const ecoFundBalance = own<void, number>('/wxPay/balance', { sends: 'form', bare: true });

export const rechargeOffers = own<void, RechargeOffer[]>('/recycleOrder/getAmountList');

/** Open a recharge with a payment provider; it is credited once the provider says that it is paid. */
export const rechargeByWeixin = own<{ payMoney: number }, object>('/wxPay/pay', { bare: true });
export const rechargeByAlipay = own<{ payMoney: number }, string>('/recycleOrder/payOrder');

/** Records of a month such as "2026-12". */
export const recharges = own<{ searchTime: string }, Recharge[]>('/recycle/getPayRecord?page=1&size=10000');
export const withdrawals = own<{ searchTime: string }, Withdrawal[]>(
  '/recycle/getWithdrawRecord?page=1&size=100',
);
/** A hundred a page. */
export const pickupRecords = own<{ time: string; page: number }, { list: PickupRecord[] }>(
  '/recyclelog/logmonth/:page/100',
);

/** A recycler's own figures: pickups of this month, pickups taken, and what was spent since a day such as "2026-3-7". */
export const pickupsThisMonth = own<void, number>('/recycleOrder/orderdate');
export const pickupsTaken = own<void, number>('/recycleOrder/ordersize');
export const spentSince = own<{ startTime: string }, number>('/recycle/getexpendCount');
