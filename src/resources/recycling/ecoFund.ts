import { own } from '../base/call';

/** A recharge on offer: `count` yuan buy `amount` of the eco-fund, the purse for recyclables. */
export interface RechargeOffer {
  amount: number;
  count: number;
}

/** The amounts that the local server offers, in yuan. */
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
  /** "1" for a success, any other for a failure. */
  withdrawState: string;
}

/** A paid pickup; `time` is the time of payment: "2026-12-24 18:30:00" */
export interface PickupRecord {
  kilo: number;
  money: number;
  time: string;
  /** Whether the user was the recycler who has paid, and not the resident. */
  paid?: boolean;
}

/** The balance in yuan; a user who is both resident and recycler has a single one. */
export const ecoFundBalance = own<void, number>('/wxPay/balance', { sends: 'form', bare: true });

export const rechargeOffers = own<void, RechargeOffer[]>('/recycleOrder/getAmountList');

/**
 * Start a recharge with a payment provider, and answer what the provider's app needs. The recharge is credited once the
 * provider confirms the payment.
 */
export const rechargeByWeixin = own<{ payMoney: number }, object>('/wxPay/pay', { bare: true });
export const rechargeByAlipay = own<{ payMoney: number }, string>('/recycleOrder/payOrder');

/** The recharges and withdrawals of a month such as "2026-12", in a single page each, hence the large sizes. */
export const recharges = own<{ searchTime: string }, Recharge[]>('/recycle/getPayRecord?page=1&size=10000');
export const withdrawals = own<{ searchTime: string }, Withdrawal[]>(
  '/recycle/getWithdrawRecord?page=1&size=100',
);
/** The paid pickups of a month, in pages of a hundred. */
export const pickupRecords = own<{ time: string; page: number }, { list: PickupRecord[] }>(
  '/recyclelog/logmonth/:page/100',
);

/** The number of the recycler's pickups in this month, and of all pickups that the recycler has taken. */
export const pickupsThisMonth = own<void, number>('/recycleOrder/orderdate');
export const pickupsTaken = own<void, number>('/recycleOrder/ordersize');
/** The yuan that the recycler has spent on pickups since a day such as "2026-3-7". */
export const spentSince = own<{ startTime: string }, number>('/recycle/getexpendCount');
