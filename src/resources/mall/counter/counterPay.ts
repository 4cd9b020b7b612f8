import { mall } from '../../base/call';
import { centsOf, dayText, minuteText } from '../../base/format';
import { MINUTE } from '../../base/time';
import type { Submitted, UsableCoupon } from '../orders/checkout';
import { couponCut } from '../orders/pricing';
import { isPercentage } from '../people/coupon';

// Payments at the counter of a store, in two ways: a clerk scans the member's pay code and enters the amount, or the
// customer scans the counter's code.

/** How long a member's pay code is valid. */
export const PAY_CODE_TTL = 5 * MINUTE;

/** Once a clerk has scanned a pay code, it stays valid for at least this time, in which the clerk enters the amount. */
export const SCANNED_CODE_TTL = 2 * MINUTE;

/** The maximum amount of a payment, in yuan. */
const MAX_YUAN = 50_000;

/** The error message for an amount that can't be paid at a counter. */
export function paymentAmountFault(typed: string) {
  const sum = typed.trim();
  if (!sum) return '请输入金额';
  if (!/^\d+(\.\d{0,2})?$/.test(sum) || !Number(sum)) return '金额应大于0，最多两位小数';
  if (Number(sum) > MAX_YUAN) return `单笔最多${MAX_YUAN}元`;
}

/** The typed amount in cents; 0 if it isn't valid. */
export const parseAmount = (typed: string) => (paymentAmountFault(typed) ? 0 : centsOf(typed));

/** The discount of a coupon on an amount, both in cents. */
export function couponDiscount(coupon: UsableCoupon, sum: number) {
  const { discount, sub_price, discount_limit, coupon_min_price } = coupon;
  // A coupon either reduces the price to some tenths, or by a fixed amount.
  const reduction = isPercentage(coupon) ? { tenths: Number(discount) } : { cut: centsOf(sub_price) };
  // `from` is the amount that the coupon requires, `most` its maximum discount, or 0 for no maximum.
  return Math.min(
    sum,
    couponCut({ from: centsOf(coupon_min_price), most: centsOf(discount_limit), ...reduction }, sum),
  );
}

/** A code with which a member pays from their balance. */
export interface PayCode {
  pay_code: string;
  /** The URL of the code as a picture, for the clerk's scanner. */
  file_path: string;
  /** The time at which the code expires, in seconds since 1970. */
  expiry_date: number;
  /** The time until the code expires, in milliseconds: unlike `expiry_date` it doesn't depend on the phone's clock. */
  left?: number;
}
/**
 * The time until a pay code expires, in milliseconds. If the server doesn't send `left`, the phone's clock decides. As
 * that may be fast, the code stays for at least a minute: the next code would make it invalid while the clerk scans it.
 */
export const payCodeTimeLeft = ({ left, expiry_date }: PayCode) =>
  left ?? Math.max(MINUTE, expiry_date * 1000 - Date.now());

/** Creates the user's pay code, and makes the previous one invalid. */
export const payCode = mall<void, PayCode>('teller.code', { method: 'GET' });

/** A payment at a counter. */
export interface CounterPayment {
  price: string;
  shop_name: string;
  pay_time: string;
  order_id: number;
  /** 1: the office has refunded it. */
  is_refund: 0 | 1;
}
/** Tells whether a clerk has taken a payment with the user's code (`is_use` 1); refused if the code has expired. */
export const payCodeState = mall<{ pay_code: string }, { is_use: 0 | 1 } & Partial<CounterPayment>>(
  'teller.search',
);

interface NamedStore {
  id: number;
  name: string;
}
/** The store at which a clerk takes payments, and those to choose from. */
export interface Place {
  /** Missing until a clerk of several stores has chosen one. */
  store?: NamedStore;
  /** The stores to choose from; empty for clerks of a single store. */
  choice: NamedStore[];
}
/** Chooses the store at which the clerk works now. */
export const chooseCounterStore = mall<{ store_id: number }>('clerk.stand');

/** The member whose pay code a clerk has scanned. */
export interface Payer {
  avatar: string;
  nickname: string;
  place: Place;
  /** The payment that this clerk has already taken with the code. */
  taken?: CounterPayment;
}

/** The message for a clerk who scans a used code, which may be an old picture. */
export function alreadyPaidText({ price, pay_time }: Pick<CounterPayment, 'price' | 'pay_time'>) {
  const [day, clock] = minuteText(pay_time).split(' ');
  return `该付款码已于${dayText(day!)}${clock}收款${price}元，再次收款请顾客刷新付款码`;
}

/** The member with this pay code, for the clerk who has scanned it. */
export const payerOf = mall<{ pay_code: string }, Payer>('teller.payer', { changes: false });
/** Takes a payment from the member's balance; each code is valid for one payment. */
export const takePayment = mall<{ pay_code: string; price: string; store_id?: number }, CounterPayment>(
  'teller.pay',
);

/** The counter whose code a customer has scanned. */
export interface Counter {
  shop_name: string;
  cover_url: string;
  /** Empty if the customer enters the amount. */
  price: string;
}
export const counterOf = mall<{ code: string }, Counter>('scan_code_pay.order_preview');
/** The customer's coupons that can be used in shops now, those with the highest discount on `price` first. */
export const counterCoupons = mall<{ price: string }, { coupon_list: UsableCoupon[] }>(
  'scan_code_pay.coupons',
);
/**
 * Pays at the counter. `price` is the amount before the discount by a coupon, and `total_price` the amount after it.
 * `user_coupon_id` is 0 without a coupon.
 */
export const payCounter = mall<
  { code: string; price: string; user_coupon_id: number; total_price: string },
  Submitted
>('scan_code_pay.order_submit', { once: true });

/** The QR code for a counter, with which customers pay there. */
export const shopCode = mall<
  {
    /** Empty if the customer enters the amount. */
    price: string;
    /** 1: a clerk asks for the code, 0: the mall's office. */
    is_clerk_enter: 0 | 1;
  },
  {
    place?: Place;
    /** The code's picture, and the name of its store. Missing until the clerk has chosen the store. */
    qr_code?: { file_path: string; name?: string };
  }
>('scan_code_pay.qr_code');
