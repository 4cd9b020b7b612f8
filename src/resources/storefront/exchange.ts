import { own, type Found, type PageAsked } from '../base/call';

/** Points spent on goods, or refunded. */
export interface Exchange {
  id: number;
  /** The name of the goods. */
  title: string;
  /** Points spent; negative if they were refunded. */
  amount: number;
  /** The time of the purchase or refund: a text, or from some servers a timestamp. */
  payTime: string | number;
}

/** The user's purchases with points and their refunds, newest first. */
export const exchanges = own<PageAsked, Found<Exchange>>('/payStatement/getReceiving');
