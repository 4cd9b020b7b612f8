import { mall } from './call';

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

/** 1: a payment order of the person's own has been paid, in whatever way. */
export const paymentState = mall<{ id: Id }, { is_pay: 0 | 1 }>('payment.state', { method: 'GET' });

export const paymentMethods = mall<{ id: Id }, PaymentMethods>('payment.get_payments', { method: 'GET' });

export const preparePayment = mall<{ id: Id; pay_type: string }, PayData>('payment.pay_data', {
  method: 'GET',
});

/** Posted, so that the password stays out of addresses and their logs. */
export const payFromBalance = mall<{ id: Id; pay_password: string; is_need_pay_password: number }>(
  'payment.pay_buy_balance',
);

export const payOnDelivery = mall<{ id: Id }>('payment.pay_buy_huodao', { method: 'GET', changes: true });

interface NewPayPassword {
  pay_password: string;
  verify_pay_password: string;
}
/** Both answer the mall's words. */
export const setPayPassword = mall<NewPayPassword, string>('member.set_password', { worded: true });
export const updatePayPassword = mall<NewPayPassword & { old_pay_password: string }, string>(
  'member.update_password',
  { worded: true },
);

export const checkPayPassword = mall<{ pay_password: string }>('member.verfiy_password', {
  changes: false,
});

export type SampleRoad = 'balance' | 'huodao' | 'alipay' | 'wxpay' | 'free' | 'short';

/** A payment order to try a road with: "free" costs nothing, "short" more than the balance holds. Local servers only. */
export const openSamplePayment = mall<{ road: SampleRoad }, { id: number }>('workshop.payment');
