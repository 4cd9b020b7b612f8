import { findOrder, type OrderRow } from './orderRecords';

/** Steps of an order to which other modules react. */
type OrderEvent =
  /** The shop can send the order, also after a refund application was refused or withdrawn. */
  | 'toSend'
  /** The money has arrived; cash on delivery arrives after "toSend". */
  | 'paid'
  | 'sent'
  /** The buyer shows the order's code at the counter. */
  | 'codeShown'
  | 'received'
  | 'finished'
  /** The buyer asks to cancel the whole order. */
  | 'callOff'
  /** Some or all of the money was refunded. */
  | 'refunded'
  /** The shop has to act on a refund application for one line; `about` is the application's id. */
  | 'refund';

type Handler = (order: OrderRow, about: number) => void;
const handlers = new Map<OrderEvent, Handler[]>();

/** Runs `follow` on each such event of any order, in the same transaction. */
export const onOrder = (event: OrderEvent, follow: Handler) =>
  void handlers.set(event, [...(handlers.get(event) ?? []), follow]);

/** Runs all that was registered by `onOrder` for an event. */
export const emitOrderEvent = (event: OrderEvent, order: number, about = 0) =>
  handlers.get(event)?.forEach((follow) => follow(findOrder(order)!, about));
