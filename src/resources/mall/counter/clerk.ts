import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { MallPage } from '../goods/goods';
import { deliveriesOf, type OrderInFull } from '../orders/order';
import type { CodeMeaning } from '../posters/poster';

/** A record of a clerk who has handed over an order, or has redeemed uses of a card. */
export interface Handover {
  id: number;
  /** Empty if the clerk isn't known. */
  clerk_name: string;
  store_name: string;
  created_at: string;
  remark: string;
  /** For repeated deliveries the number of the delivery, for a card the number of uses. */
  number: number;
}

/** An order to be picked up at a store, as the store's clerks see it; they hand it over ("核销"). */
export interface ClerkOrder extends OrderInFull {
  /** Above 0 once the whole order is handed over. */
  clerk_id: number;
  /** The state of a pending refund request; else empty. */
  refund: string;
  /** The reason why the order can't be handed over now; empty if only the payment is missing. */
  why_not?: string;
  clerk_history?: Handover[];
}

/** The `cancel_status` of a cancelled order; a request to cancel it has 2. */
const CANCELLED = 1;

/** The state of an order, as clerks see it. */
export function handoverStatus({
  clerk_id,
  cancel_status,
  is_pay,
  refund,
}: Pick<ClerkOrder, 'clerk_id' | 'cancel_status' | 'is_pay' | 'refund'>): [text: string, tone: Tone] {
  if (refund) return [refund, 'waiting'];
  if (clerk_id) return ['已核销', 'done'];
  if (cancel_status === CANCELLED) return [is_pay === 0 ? '已取消' : '已退款', 'ended'];
  return ['未核销', 'waiting'];
}

/** Whether the buyer will still pick up the order, now or later. */
export const isAwaited = ({ clerk_id, cancel_status }: ClerkOrder) =>
  !clerk_id && cancel_status !== CANCELLED;

/**
 * For an order with several deliveries: the delivery that can be handed over now, and its day. Undefined if there is
 * none, and for other orders.
 */
export function nextPeriod(order: ClerkOrder) {
  const { nextNumber: deliveryNumber, next: day } = deliveriesOf(order) ?? {};
  const canBeHandedOver = deliveryNumber && !order.why_not;
  if (canBeHandedOver) return { name: `第${deliveryNumber}期`, day: `预定${day}` };
}

/** The server's message for users who aren't clerks. */
export const NO_CLERK = '无核销信息权限';

/**
 * The rights of the logged-in clerk; refused with `NO_CLERK` for other users. `is_mall` 1: the clerk works at one of
 * the mall's own stores, where cards can be redeemed as well. `is_clerk` 1: the clerk can show the code by which
 * customers pay; the local server sends 1 to all clerks.
 */
export const clerkInfo = mall<void, { is_mall: 0 | 1; is_clerk: 0 | 1 }>('clerk.info', { method: 'GET' });
/** Whether the logged-in user is a clerk. The local server ignores `clerk_id`. */
export const isClerkUser = mall<{ clerk_id: number }, { is_clerk_user: 0 | 1 }>('user.is_clerk', {
  method: 'GET',
});

/** The digits of a member's pay code that a clerk has typed as "2816 0437 9125"; undefined for any other text. */
export const parsePayCode = (text: string) => /^\d+$/.exec(text.replace(/\s/g, ''))?.[0];

/** The page that a scanned code opens. */
export const clerkCode = mall<{ token: string }, { detail: CodeMeaning }>('clerk.qrcode_parameter', {
  method: 'GET',
});

/** Orders to be handed over (`type` 0), and those that were (1). */
export const clerkOrders = mall<
  { type: 0 | 1; keyword: string; page: number; size?: number },
  MallPage<ClerkOrder>
>('clerk.orders', { method: 'GET' });
export const orderForClerk = mall<{ order_id: number | string }, { order: ClerkOrder }>('clerk.detail', {
  gone: { order: '订单不存在' },
  method: 'GET',
});

/** The order with this id, for the clerk who is about to hand it over; `action_type` 1 marks calls by clerks. */
export const orderToHandOver = mall<{ id: number | string; action_type: 1 }, { detail: ClerkOrder }>(
  'order.detail',
  { gone: { detail: '订单不存在' }, method: 'GET' },
);
/** Confirms that the customer has paid at the counter. */
export const affirmPay = mall<{ id: number | string; action_type: 1 }>('order.clerk_affirm_pay', {
  method: 'GET',
  changes: true,
});
/** Hands over an order. `plugin` is its sale; `week_number` is the number of the delivery, if there are several. */
export const handOverOrder = mall<
  { id: number | string; action_type: 1; plugin: string; clerk_remark: string; week_number?: number },
  string
>('order.order_clerk', { method: 'GET', changes: true, worded: true });

/** The orders and card uses that were handled, and the payments in yuan. */
export interface CounterFigures {
  orders: number;
  cards: number;
  money: string;
}
/** The figures of today, and of this month. */
type Days = Record<'today' | 'month', CounterFigures>;
/** The figures of the clerk, and of all clerks at the same stores. */
export const clerkStatistics = mall<void, { mine: Days; store: Days }>('clerk.statistics', { method: 'GET' });
