import { pay, toRecharge } from './appPayment/payment';
import { leftBefore } from '@/components/base/notedPayments';
import { ABANDONED, refuse, showRefusal } from '@/core/actions';
import { showToast } from '@/core/dialogs';
import { poll } from '@/core/poll';
import type { Page } from '@/core/ownPage';
import { bringPage, keepRecord, openPage, replacePage, stack, type Place } from '@/core/pages';
import { ask, refusalText } from '@/core/request';
import { askByTicket } from '@/core/lostSubmission';
import { centsOf } from '@/resources/base/format';
import { payData, type PaymentTold, type Submitted } from '@/resources/mall/orders/checkout';
import { orderList, orderTabs, payOneOrder, type MallOrder } from '@/resources/mall/orders/order';
import { saleWithOrders } from '@/resources/mall/sale';

const openOrders = (page: Page, tab: string) =>
  replacePage(page, 'pages/order/index/index', { status: orderTabs.indexOf(tab) });
/** The orders that wait for their money. */
export const openUnpaid = (page: Page) => openOrders(page, '待付款');
/** Where an order stands, paid or not; `list` is what a sale has of its own. */
export const openOrdersOf = (page: Page, list?: string) =>
  list ? replacePage(page, saleWithOrders(list)?.orders?.page ?? list) : openOrders(page, '全部');

/** Where whoever has paid reads what comes of it. */
function resultOf({ id, order_page_url, result_page_url }: PaymentTold & { id: number }) {
  const values = { payment_order_union_id: id, order_page_url };
  const usual: Place = ['pages/order-submit/pay-result', values, { record: { paid: true } }];
  return result_page_url ? ([result_page_url] as Place) : usual;
}

/** What is known of a payment that hasn't gone through. */
interface Unpaid {
  /** It is too late for it: how to go on. */
  result_page_url?: string;
  /** The money may be on its way. */
  isUnsure?: boolean;
  /** The mall takes no money for it any more, as where it was paid on another phone. */
  isRefused?: boolean;
}

/**
 * Lets somebody pay, and answers whether that has gone through. Where it hasn't, they hear why, and come to where they
 * can try again; or to the page that the mall names, where it is too late for that.
 */
export async function havePaid(
  page: Page,
  id: number,
  toOrders?: (why: Unpaid) => unknown,
  wanted?: Parameters<typeof pay>[2],
) {
  try {
    await pay(page, id, wanted);
    return true;
  } catch (reason) {
    // Whoever has logged out is led elsewhere.
    if (reason !== toRecharge && refusalText(reason) === ABANDONED) throw reason;
    showRefusal(reason);
    await toOrders?.(Object(reason) as Unpaid);
    if (reason === toRecharge) await openPage('pages/balance/recharge');
    return false;
  }
}

/** Has one order paid that waits for its money in a list, as `subject` names it; the list stays below what follows. */
export async function payListed(page: Page, { id }: Pick<MallOrder, 'id'>, subject?: string) {
  const payment = await ask(payOneOrder, { id });
  const result = resultOf(payment);
  const paid = await havePaid(page, payment.id, ({ result_page_url: late }) => late && bringPage(late), {
    orderFor: async () => [id],
    result,
    subject,
  });
  if (paid) await bringPage(...result);
}

/** The orders that have just been made and cost so much together; a payment can be for something else. */
async function newestFor(amount: number | string) {
  const { list } = await ask(orderList, { status: orderTabs.indexOf('待付款'), page: 1 }, { quiet: true });
  let left = centsOf(amount);
  const last = list.findIndex(({ total_pay_price }) => !(left -= centsOf(total_pay_price)));
  return last < 0 ? undefined : list.slice(0, last + 1).map(({ id }) => id);
}

type Following = (payment: Record<string, unknown>) => Place;
/** What is different about a payment that belongs to a sale. */
interface Paying {
  /** Answers it, once it is there. */
  payment?: typeof payData;
  /** Where it leads. */
  after?: { paid?: Following; unpaid?: Following; unsure?: Following };
  /** What isn't a form stays below that. */
  stays?: boolean;
  /** Where it can be paid later, as its page is called. */
  orders?: string;
  /** The sale's own list of orders: not every mall names it. */
  list?: string;
}

/**
 * Has something paid that a page has submitted. What follows takes the place of that page, so that the back key never
 * leads to a form that has been sent.
 */
export async function payOrder(
  submitted: Submitted,
  page: Page,
  { payment = payData, after, stays, orders = '我的订单', list }: Paying = {},
) {
  const follow = (...place: Place) => (stays ? bringPage(...place) : replacePage(page, ...place));
  const refuseLeft = () => refuse(`订单已提交，请到${orders}付款`);
  const told = await poll(async () => {
    const answer = await askByTicket(payment, submitted);
    if (page !== stack.top) refuseLeft();
    return answer.id ? answer : undefined;
  }, 60);
  const { id, show_pay_result, result_page_url } = told ?? {};
  const order_page_url = told?.order_page_url || list;
  const toUnpaid = ({ result_page_url: late, isUnsure, isRefused }: Unpaid = {}) => {
    if (late) return replacePage(page, late);
    const next = isUnsure ? after?.unsure : after?.unpaid;
    if (next) return follow(...next({ ...submitted, ...told }));
    // What may be paid, or can't be, needn't be among those that wait for it.
    return order_page_url || isUnsure || isRefused ? openOrdersOf(page, order_page_url) : openUnpaid(page);
  };
  if (!id) {
    showToast({ title: '订单已提交，请稍后付款' });
    return toUnpaid();
  }
  // From now on it stands among the orders, whatever becomes of this page.
  keepRecord(page, { named: submitted.token }, true);
  let result = resultOf({ id, order_page_url, result_page_url });
  if (after?.paid) result = after.paid({ ...submitted, ...told });
  else if (order_page_url && show_pay_result === false) result = [order_page_url];
  const paid = await havePaid(page, id, toUnpaid, { orderFor: newestFor, result }).catch((reason) =>
    reason === leftBefore ? refuseLeft() : Promise.reject(reason),
  );
  if (paid) return follow(...result);
}
