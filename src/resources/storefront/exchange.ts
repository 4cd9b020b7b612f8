import { own, type Found, type PageAsked } from '../base/call';

/** Points that were spent on goods, or came back for them. */
export interface Exchange {
  id: number;
  /** The name of the goods. */
  title: string;
  /** Above 0 they were spent, below 0 they came back. */
  amount: number;
  payTime: string | number;
}

export const exchanges = own<PageAsked, Found<Exchange>>('/payStatement/getReceiving');
