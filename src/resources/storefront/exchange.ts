import { own, type Found, type PageAsked } from '../base/call';

/** Points spent on goods, or refunded. */
export interface Exchange {
  id: number;
  /** The name of the goods. */
  title: string;
  /** Points spent; negative if they were refunded. */
  amount: number;
  payTime: string | number;
}

export const exchanges = own<PageAsked, Found<Exchange>>('/payStatement/getReceiving');
