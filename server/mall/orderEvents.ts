import { findOrder, type OrderRow } from './orderRecords';

/** Steps of an order to which other modules react. */
type OrderEvent =
  /**
   * The shop can send the order, or hand it over. Comes again if a request to cancel it was refused or withdrawn, and
   * if an order for pickup is sent after all.
   */
  | 'toSend'
  /** The money has arrived: before 'toSend', or after it if the buyer pays in cash. */
  | 'paid'
  /** All of the order is sent or handed over. */
  | 'sent'
  /** The buyer shows the order's code at the counter. */
  | 'codeShown'
  /** The buyer has got the order: handed over, confirmed by the buyer, or sent long enough ago. */
  | 'received'
  /** The after-sales period is over: nothing can be returned any more. */
  | 'finished'
  /** The buyer asks to cancel the whole order. */
  | 'callOff'
  /** Some or all of the money was refunded. */
  | 'refunded'
  /** The shop has to act on a refund application for one line; `about` is the application's id. */
  | 'refund';

/** `about` is 0 for all events but 'refund'. */
type Handler = (order: OrderRow, about: number) => void;
const handlers = new Map<OrderEvent, Handler[]>();

/** Registers a function that runs whenever this event happens to an order, in the transaction that causes the event. */
export const onOrder = (event: OrderEvent, handler: Handler) =>
  void handlers.set(event, [...(handlers.get(event) ?? []), handler]);

/** Runs all functions that `onOrder` has registered for an event. */
export const emitOrderEvent = (event: OrderEvent, order: number, about = 0) =>
  handlers.get(event)?.forEach((handler) => handler(findOrder(order)!, about));
