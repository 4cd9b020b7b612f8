import { findOrder, type OrderRow } from './orderRecords';

/**
 * What becomes of an order. "toSend": the shop's turn has come, also after an application that has come to nothing.
 * "paid": the money is there, which for cash is later. "codeShown": its buyer stands at the
 * counter. "callOff": the buyer wants the money for all of it. "refunded": some of it has gone back. "refund": an application for a
 * line has come to where the shop's turn is; `about` is its id.
 */
type OrderEvent =
  'toSend' | 'paid' | 'sent' | 'codeShown' | 'received' | 'finished' | 'callOff' | 'refunded' | 'refund';

type Follow = (order: OrderRow, about: number) => void;
const followers = new Map<OrderEvent, Follow[]>();

/** What else follows from it; it is part of the same transaction. */
export const onOrder = (event: OrderEvent, follow: Follow) =>
  void followers.set(event, [...(followers.get(event) ?? []), follow]);

export const tell = (event: OrderEvent, order: number, about = 0) =>
  followers.get(event)?.forEach((follow) => follow(findOrder(order)!, about));
