import { mall } from '../../base/call';
import { centsOf, dayText, minuteText } from '../../base/format';
import { MINUTE } from '../../base/time';
import type { Submitted, UsableCoupon } from '../orders/checkout';
import { couponCut } from '../orders/pricing';
import { isDiscount } from '../people/coupon';

/** How long a member's pay code is good. */
export const PAY_CODE_LIVES = 5 * MINUTE;

/** How much longer, once a clerk has scanned it and types the sum. */
export const PAY_CODE_HELD = 2 * MINUTE;

const MOST = 50_000;

/** Why such a sum can't be paid at a counter. */
export function sumFault(typed: string) {
  const sum = typed.trim();
  if (!sum) return '请输入金额';
  if (!/^\d+(\.\d{0,2})?$/.test(sum) || !Number(sum)) return '金额应大于0，最多两位小数';
  if (Number(sum) > MOST) return `单笔最多${MOST}元`;
}

/** In cents; 0 for what is none. */
export const sumOf = (typed: string) => (sumFault(typed) ? 0 : centsOf(typed));

/** What a coupon takes off such a sum, in cents. */
export function offBy(coupon: UsableCoupon, sum: number) {
  const { discount, sub_price, discount_limit, coupon_min_price } = coupon;
  const cut = isDiscount(coupon) ? { tenths: Number(discount) } : { cut: centsOf(sub_price) };
  return Math.min(
    sum,
    couponCut({ from: centsOf(coupon_min_price), most: centsOf(discount_limit), ...cut }, sum),
  );
}

export interface PayCode {
  pay_code: string;
  /** Its picture, for the clerk's scanner. */
  file_path: string;
  /** In seconds since 1970. */
  expiry_date: number;
  /** How long that is from now, in milliseconds: the phone's clock may be wrong. */
  left?: number;
}
/** The same where a server doesn't say it. A new code isn't over: the next one would end it under the clerk's scanner. */
export const leftOf = ({ left, expiry_date }: PayCode) =>
  left ?? Math.max(MINUTE, expiry_date * 1000 - Date.now());

/** The caller's only one: it ends the one before. */
export const payCode = mall<void, PayCode>('teller.code', { method: 'GET' });

/** What was paid at a counter, and where. */
export interface PaidThere {
  price: string;
  shop_name: string;
  pay_time: string;
  order_id: number;
  /** 1: the office has given it back. */
  is_refund: 0 | 1;
}
/** Whether somebody has taken money for a code of the caller; one that has ended is refused. */
export const payCodeState = mall<{ pay_code: string }, { is_use: 0 | 1 } & Partial<PaidThere>>(
  'teller.search',
);

interface NamedStore {
  id: number;
  name: string;
}
/** The store that takes the money. */
export interface Place {
  /** Whoever stands at several says where they are; until then there is none. */
  store?: NamedStore;
  /** All of them; empty for whoever stands at one. */
  choice: NamedStore[];
}
/** The caller is there from now on. */
export const standAt = mall<{ store_id: number }>('clerk.stand');

/** Whose code a clerk has scanned. */
export interface Payer {
  avatar: string;
  nickname: string;
  place: Place;
  /** What this clerk has already taken by it. */
  taken?: PaidThere;
}

/** What they read then: the code may be an old picture. */
export function takenBefore({ price, pay_time }: Pick<PaidThere, 'price' | 'pay_time'>) {
  const [day, clock] = minuteText(pay_time).split(' ');
  return `该付款码已于${dayText(day!)}${clock}收款${price}元，再次收款请顾客刷新付款码`;
}

export const payerOf = mall<{ pay_code: string }, Payer>('teller.payer', { changes: false });
/** Takes the money off the payer's balance, once for each code. */
export const takePayment = mall<{ pay_code: string; price: string; store_id?: number }, PaidThere>(
  'teller.pay',
);

/** The counter whose code a customer has scanned. */
export interface Counter {
  shop_name: string;
  cover_url: string;
  /** Empty where the customer types the sum. */
  price: string;
}
export const counterOf = mall<{ code: string }, Counter>('scan_code_pay.order_preview');
/** Those of the caller that are for paying in a shop, and good now; what takes most off such a sum stands first. */
export const counterCoupons = mall<{ price: string }, { coupon_list: UsableCoupon[] }>(
  'scan_code_pay.coupons',
);
export const payCounter = mall<
  { code: string; price: string; user_coupon_id: number; total_price: string },
  Submitted
>('scan_code_pay.order_submit', { once: true });

/**
 * The picture of the code that hangs at a counter: whoever scans it pays there. An empty price leaves the sum to the
 * customer; `name` is that of the store. There is none until it is said where that is.
 */
export const shopCode = mall<
  { price: string; is_clerk_enter: 0 | 1 },
  { place?: Place; qr_code?: { file_path: string; name?: string } }
>('scan_code_pay.qr_code');
