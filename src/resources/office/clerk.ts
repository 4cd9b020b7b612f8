import { officeCall } from './call';
import type { MallPage } from '../mall/goods/goods';

/** Somebody who stands at the counter of a store. */
export interface Clerk {
  user_id: number;
  nickname?: string;
  avatar?: string;
}

/** All who can hand over what is picked up at a store. */
export const storeClerks = officeCall<
  { store_id: number | string; page: number },
  MallPage<Clerk> & { pagination: { pageSize: number } }
>('clerk', { method: 'GET' });

interface InTheirName {
  order_id: number | string;
  clerk_id: number;
}
/** A clerk has the money for what is paid at the counter. */
export const affirmPayFor = officeCall<InTheirName>('clerk_affirm_pay');
/** A clerk has handed an order over; the rest is as when they say so themselves. */
export const handOverFor = officeCall<
  InTheirName & { action_type: 2; clerk_remark: string; plugin: string; week_number?: number | string },
  string
>('order_clerk', { worded: true });
