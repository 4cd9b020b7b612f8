import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

/** A recharge on offer: `count` yuan buy `amount` of eco-fund. */
export interface RechargeOffer {
  amount: number;
  count: number;
}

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
  paid: boolean;
}

const post = async <T>(url: string, data: unknown = {}) =>
  (await request<Answer<T>>({ url, data, header: JSON_BODY })).data;

/** The balance in yuan; one for each person, whether resident or recycler. */
export const ecoFundBalance = ({ quiet = false } = {}) => request<number>({ url: api.recycle.fund, quiet });

export const rechargeOffers = () => post<RechargeOffer[]>(api.recycle.getMoneyList);

/** Opens a recharge with a payment provider; it is credited once the provider says that it is paid. */
export const rechargeOrder = {
  wxpay: (payMoney: number) =>
    request<object>({ url: api.pay.wxAppPayment, data: { payMoney }, header: JSON_BODY }),
  alipay: (payMoney: number) => post<string>(api.pay.zfbPayment, { payMoney }),
};

/** Records of a month such as "2026-12"; of all time without one. */
export const recharges = (searchTime: string) =>
  post<Recharge[]>(`${api.recycle.addMoney}?page=1&size=10000`, { searchTime });
export const withdrawals = (searchTime = '') =>
  post<Withdrawal[]>(`${api.recycle.getMoney}?page=1&size=100`, { searchTime });
export const pickupRecords = async (time: string) =>
  (await post<{ list: PickupRecord[] }>(`${api.recycle.recycleRecord}/1/100`, { time })).list;

/** A recycler's own figures. */
export const pickupsThisMonth = () => post<number>(api.recycle.receiveMonthNum);
export const pickupsTaken = () => post<number>(api.recycle.receiveNum);
export const spentOn = (startTime: string) => post<number>(api.recycle.expenditure, { startTime });
