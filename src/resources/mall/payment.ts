import { mallApi } from '@/core/mallApi';
import { accepted, request, type Answer } from '@/core/request';
import { oneUrl } from '@/core/settings';

/** One way to pay a mall order. */
export interface PaymentMethod {
  /** "balance", "huodao" (cash on delivery), or a payment provider's. */
  key: string;
  name: string;
  desc: string;
  icon: string;
  checked?: boolean;
  disabled?: boolean;
  /** 1: paying from the balance asks for the pay password. */
  is_open_pay_password?: number;
  /** 0: no pay password has been set yet. */
  is_pay_password?: number;
}

export interface PaymentMethods {
  amount: number | string;
  list: PaymentMethod[];
}

/** What a payment provider's app wants to know of an order; which fields there are tells whose app it is. */
export interface ProviderOrder {
  /** Alipay: the signed order text. */
  body?: string;
  /** WeChat Pay: "app", and then the fields below. */
  pay_type?: string;
  appid?: string;
  noncestr?: string;
  package?: string;
  partnerid?: string;
  prepayid?: string;
  timestamp?: string;
  sign?: string;
}

/** What the mall prepares once a method has been chosen. */
export interface PayData extends ProviderOrder {
  /** The balance's share of the data. */
  order_amount?: number | string;
  balance_amount?: number | string;
  /** Sends the order to Alipay, whatever was chosen. */
  url?: string;
  miniPayRequest?: ProviderOrder;
}

type Id = number | string;
const get = <T = null>(url: string, data: object) => request<Answer<T>>({ url, method: 'get', data }, 2);
const post = <T = null>(url: string, data: object) => request<Answer<T>>({ url, data }, 2);

export const getPayments = (id: Id) => get<PaymentMethods>(mallApi.payment.get_payments, { id });

export const getPayData = (id: Id, pay_type: string) =>
  get<PayData>(mallApi.payment.pay_data, { id, pay_type });

/** Posted, so that the password stays out of addresses and their logs. */
export const payFromBalance = (id: Id, pay_password: string, is_need_pay_password: number) =>
  post(mallApi.payment.pay_buy_balance, { id, pay_password, is_need_pay_password });

export const payOnDelivery = (id: Id) => get(mallApi.payment.pay_buy_huodao, { id });

export const setPayPassword = (pay_password: string, verify_pay_password: string) =>
  post(mallApi.member.set_password, { pay_password, verify_pay_password });

export const verifyPayPassword = (pay_password: string) =>
  post(mallApi.member.verfiy_password, { pay_password });

export type SampleRoad = 'balance' | 'huodao' | 'alipay' | 'wxpay' | 'free' | 'short';

/** A payment order to try a road with: "free" costs nothing, "short" more than the balance holds. Local servers only. */
export const openSamplePayment = async (road: SampleRoad) =>
  accepted(await post<{ id: number }>(`${oneUrl}&r=api/workshop/payment`, { road })).id;
