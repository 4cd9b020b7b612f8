import { officeCall } from './call';
import type { MallPage } from '../mall/goods/goods';

/** A clerk at the counter of a store. */
export interface Clerk {
  user_id: number;
  nickname?: string;
  avatar?: string;
}

/** The clerks who can hand over orders at this store. */
export const storeClerks = officeCall<
  { store_id: number | string; page: number },
  MallPage<Clerk> & { pagination: { pageSize: number } }
>('clerk', { method: 'GET' });

/** For steps that the office records in a clerk's name. */
interface InTheirName {
  order_id: number | string;
  /** The clerk's `user_id`. */
  clerk_id: number;
}
/** Records that a clerk has received the money for an order. */
export const affirmPayFor = officeCall<InTheirName>('clerk_affirm_pay');
/**
 * Records that a clerk has handed over an order, and answers the server's message. `action_type` 2: the office calls
 * this, not the clerk. `plugin` is the order's sale (`sign`). For goods that are delivered several times, `week_number`
 * is the number of the delivery.
 */
export const handOverFor = officeCall<
  InTheirName & { action_type: 2; clerk_remark: string; plugin: string; week_number?: number | string },
  string
>('order_clerk', { worded: true });
