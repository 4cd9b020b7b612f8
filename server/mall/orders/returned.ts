import { findOrder, goodsSummary, type OrderRow } from '../orderRecords';
import { run } from '../../base/database';
import { notify, noticeHtml } from '../../community/notice';
import { centsText, timeChange } from '@/resources/base/format';

// Notices to buyers about money and points that were returned to them, and about the state of their orders.

/** What a buyer gets back: money in cents, and the mall's points. */
export interface Returned {
  cents: number;
  points: number;
  /**
   * Cents that were deducted from the refund, because the buyer has spent gifts that came with the order. They aren't
   * part of `cents`.
   */
  deducted?: number;
}
const nothing: Returned = { cents: 0, points: 0 };
/** Adds up what a buyer gets back for several reasons. */
export const addReturned = (all: (Returned | undefined)[]) =>
  all.reduce<Returned>(
    (sum, { cents, points, deducted = 0 } = nothing) => ({
      cents: sum.cents + cents,
      points: sum.points + points,
      deducted: (sum.deducted ?? 0) + deducted,
    }),
    nothing,
  );

/** "45.00元和300积分"; empty if nothing is returned. */
const sumText = ({ cents, points }: Returned) =>
  [cents && `${centsText(cents)}元`, points && `${points}积分`].filter(Boolean).join('和');

/**
 * Tells a user what was returned to them and why, with a link to `page`. Sends nothing if nothing was returned or
 * `deducted`. Call it once for all that is returned together, within the transaction that returns it.
 */
export function notifyOfReturned(account: number, why: string, returned: Returned, page: string) {
  const sum = sumText(returned);
  const { deducted } = returned;
  const facts = [
    sum && `${sum}已退回`,
    deducted && `${centsText(deducted)}元抵扣了已用掉或送出的赠品`,
  ].filter(Boolean);
  if (facts.length)
    notify(account, 'system', `${noticeHtml`${why}，${facts.join('，')}。`}<a href="${page}">查看详情</a>`);
}

const pageOf = ({ id, sign }: OrderRow) => `/pages/order/order-detail/order-detail?id=${id}&sign=${sign}`;

/**
 * Tells a buyer what was returned for an order (`id`). `goods` is the text that names the returned goods; by default it
 * names all of the order. The text `why` follows it: "未成团"
 */
export function notifyBuyerOfReturned(
  id: number,
  why: string,
  returned = nothing,
  goods = goodsSummary([id]),
) {
  const order = findOrder(id)!;
  notifyOfReturned(order.account, `您的订单“${goods}”${why}`, returned, pageOf(order));
}

/** Tells a buyer about the state of an order, with a link to `page`. The text `state` follows the name of the goods. */
export function notifyBuyer(
  id: number,
  state: string,
  page = pageOf(findOrder(id)!),
  goods = goodsSummary([id]),
) {
  const text = noticeHtml`您的订单“${goods}”${state}。`;
  notify(findOrder(id)!.account, 'system', `${text}<a href="${page}">查看详情</a>`);
}

/**
 * Dates all notices about an order of the demo data back to `at`, in milliseconds since 1970. Finds the notices by
 * their link to the order.
 */
export const backdateNotices = (id: number, at: number) =>
  run('UPDATE notices SET at = ? WHERE instr(content, ?)', timeChange(at), pageOf(findOrder(id)!));

/** The shop's remark on a cancelled order: "未成团，款项已退回" */
export const cancelRemark = (why: string, { cents, points }: Returned) =>
  cents || points ? `${why}，${cents ? '款项' : '积分'}已退回` : why;
