import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { MallPage } from '../goods/goods';
import { deliveriesOf, type OrderInFull } from '../orders/order';
import type { CodeMeaning } from '../posters/poster';

/** Who has handed something over, or has taken uses off a card. */
export interface Handover {
  id: number;
  /** Empty where nobody is named. */
  clerk_name: string;
  store_name: string;
  created_at: string;
  remark: string;
  /** Of what comes several times: which one it was. Of a card: how many uses. */
  number: number;
}

/** An order that is picked up, as a clerk of its store reads it. */
export interface ClerkOrder extends OrderInFull {
  /** Above 0 once all of it is handed over. */
  clerk_id: number;
  /** How it stands while something of it is asked back; else empty. */
  refund: string;
  /** Why nobody can get it now; empty where the money for it is taken first. */
  why_not?: string;
  clerk_history?: Handover[];
}

/** How an order stands for who hands it over. */
export function handoverLook({
  clerk_id,
  cancel_status,
  is_pay,
  refund,
}: Pick<ClerkOrder, 'clerk_id' | 'cancel_status' | 'is_pay' | 'refund'>): [text: string, tone: Tone] {
  if (refund) return [refund, 'waiting'];
  if (clerk_id) return ['已核销', 'done'];
  if (cancel_status === 1) return [is_pay === 0 ? '已取消' : '已退款', 'ended'];
  return ['未核销', 'waiting'];
}

/** Its buyer has still to get it, now or later. */
export const isAwaited = ({ clerk_id, cancel_status }: ClerkOrder) => !clerk_id && cancel_status !== 1;

/** Of what comes several times: which one can be had now, and its day. */
export function nextPeriod(order: ClerkOrder) {
  const { number, next } = deliveriesOf(order) ?? {};
  if (number && !order.why_not) return { name: `第${number}期`, day: `预定${next}` };
}

/** What anybody else is told who opens the workspace. */
export const NO_CLERK = '无核销信息权限';

/** `is_mall`: at a store of the mall's own, where cards are good as well. */
export const clerkInfo = mall<void, { is_mall: 0 | 1; is_clerk: 0 | 1 }>('clerk.info', { method: 'GET' });
export const isClerkUser = mall<{ clerk_id: number }, { is_clerk_user: 0 | 1 }>('user.is_clerk', {
  method: 'GET',
});

/** A member's pay code, as it is typed or read out: "2816 0437 9125" */
export const payCodeIn = (text: string) => /^\d+$/.exec(text.replace(/\s/g, ''))?.[0];

/** The page that a scanned code stands for. */
export const clerkCode = mall<{ token: string }, { detail: CodeMeaning }>('clerk.qrcode_parameter', {
  method: 'GET',
});

/** `type`: 0 for what is still to be handed over, 1 for what has been. */
export const clerkOrders = mall<
  { type: 0 | 1; keyword: string; page: number; size?: number },
  MallPage<ClerkOrder>
>('clerk.orders', { method: 'GET' });
export const orderForClerk = mall<{ order_id: number | string }, { order: ClerkOrder }>('clerk.detail', {
  gone: { order: '订单不存在' },
  method: 'GET',
});

/** The same record, for whoever is about to hand it over. */
export const orderToHandOver = mall<{ id: number | string; action_type: 1 }, { detail: ClerkOrder }>(
  'order.detail',
  { gone: { detail: '订单不存在' }, method: 'GET' },
);
/** The customer has paid at the counter. */
export const affirmPay = mall<{ id: number | string; action_type: 1 }>('order.clerk_affirm_pay', {
  method: 'GET',
  changes: true,
});
/** `plugin` is the order's sale, `week_number` the period of what comes several times. */
export const handOverOrder = mall<
  { id: number | string; action_type: 1; plugin: string; clerk_remark: string; week_number?: number },
  string
>('order.order_clerk', { method: 'GET', changes: true, worded: true });

/** What was handed over and taken in; amounts in yuan. */
export interface CounterFigures {
  orders: number;
  cards: number;
  money: string;
}
type Days = Record<'today' | 'month', CounterFigures>;
/** Of the caller, and of all who stand at the same stores. */
export const clerkStatistics = mall<void, { mine: Days; store: Days }>('clerk.statistics', { method: 'GET' });
