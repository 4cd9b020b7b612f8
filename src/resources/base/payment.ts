import { mall } from './call';

/** One way to pay a mall order. */
export interface PaymentMethod {
  /** "balance", "huodao" (cash on delivery), or a payment provider's. */
  key: string;
  name: string;
  desc: string;
  icon: string;
  /** The method that is selected at first. */
  checked?: boolean;
  /** The user can't choose this method, such as the balance if it is too low. */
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

/** The order data for a payment provider's app; the fields present tell which provider it is. */
export interface ProviderOrder {
  /** Alipay: the signed order text. */
  body?: string;
  /** WeChat Pay: "app"; the fields below are then its order. The app can't pay with any other value. */
  pay_type?: string;
  appid?: string;
  noncestr?: string;
  package?: string;
  partnerid?: string;
  prepayid?: string;
  timestamp?: string;
  sign?: string;
}

/** The data that the mall prepares for the chosen payment method. */
export interface PayData extends ProviderOrder {
  /** For a payment from the balance: the order's amount, and the balance. */
  order_amount?: number | string;
  balance_amount?: number | string;
  /** If set, the order is paid with Alipay, whatever the user chose. The app doesn't open this address. */
  url?: string;
  /** The order data for the provider's app, if the server wraps them in this field. */
  miniPayRequest?: ProviderOrder;
}

/** The id of a payment order: an amount that the user has to pay, such as for goods or a recharge. */
type Id = number | string;

/** `is_pay` is 1 once the payment order has been paid, by any method. */
export const paymentState = mall<{ id: Id }, { is_pay: 0 | 1 }>('payment.state', { method: 'GET' });

export const paymentMethods = mall<{ id: Id }, PaymentMethods>('payment.get_payments', { method: 'GET' });

/** Prepares a payment with the chosen method; `pay_type` is its `key`. */
export const preparePayment = mall<{ id: Id; pay_type: string }, PayData>('payment.pay_data', {
  method: 'GET',
});

/**
 * Pays from the user's balance. `is_need_pay_password` is 1 if a password is sent, and 0 if it is empty. The call uses
 * POST, so that the password stays out of URLs and server logs.
 */
export const payFromBalance = mall<{ id: Id; pay_password: string; is_need_pay_password: number }>(
  'payment.pay_buy_balance',
);

export const payOnDelivery = mall<{ id: Id }>('payment.pay_buy_huodao', { method: 'GET', changes: true });

interface NewPayPassword {
  pay_password: string;
  verify_pay_password: string;
}
/** Set the first pay password, or change it; both calls answer the mall's message. */
export const setPayPassword = mall<NewPayPassword, string>('member.set_password', { worded: true });
export const updatePayPassword = mall<NewPayPassword & { old_pay_password: string }, string>(
  'member.update_password',
  { worded: true },
);

export const checkPayPassword = mall<{ pay_password: string }>('member.verfiy_password', {
  changes: false,
});

/** A payment method to try, or a special case of a payment from the balance. */
export type SampleChannel = 'balance' | 'huodao' | 'alipay' | 'wxpay' | 'free' | 'short';

/**
 * Creates a payment order to try the payment method `road` with: "free" costs nothing, "short" more than the balance.
 * Local servers only.
 */
export const openSamplePayment = mall<{ road: SampleChannel }, { id: number }>('workshop.payment');
