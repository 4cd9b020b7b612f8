import { pay, toRecharge } from './appPayment/payment';
import { LEFT_BEFORE_PAYMENT } from '@/components/base/notedPayments';
import { ABANDONED, refuse, showRefusal } from '@/core/actions';
import { showToast } from '@/core/dialogs';
import { poll } from '@/core/poll';
import type { Page } from '@/core/ownPage';
import { bringPage, keepRecord, openPage, replacePage, stack, type PageToOpen } from '@/core/pages';
import { ask, refusalText } from '@/core/request';
import { askByTicket } from '@/core/lostSubmission';
import { centsOf } from '@/resources/base/format';
import { payData, type PaymentTold, type Submitted } from '@/resources/mall/orders/checkout';
import { orderList, orderTabs, payOneOrder, type MallOrder } from '@/resources/mall/orders/order';
import { saleWithOrders } from '@/resources/mall/sale';

/** How often the mall is asked whether it has prepared the payment: once a second, for a minute. */
const MAX_POLLS = 60;

/** Opens a tab of the list of orders in place of `page`. */
const openOrders = (page: Page, tab: string) =>
  replacePage(page, 'pages/order/index/index', { status: orderTabs.indexOf(tab) });
/** Opens the list of unpaid orders in place of `page`. */
export const openUnpaid = (page: Page) => openOrders(page, '待付款');
/**
 * Opens the list of all orders in place of `page`, or the page `list` with a sale's own orders. If `list` comes from
 * the mall, its query may be incomplete: the app's entry for the sale has the full address.
 */
export const openOrdersOf = (page: Page, list?: string) =>
  list ? replacePage(page, saleWithOrders(list)?.orders?.page ?? list) : openOrders(page, '全部');

/** The page that shows the result of the payment `id`: the sale's own (`result_page_url`), or the usual one. */
function resultPageOf({ id, order_page_url, result_page_url }: PaymentTold & { id: number }) {
  const values = { payment_order_union_id: id, order_page_url };
  const usualPage: PageToOpen = ['pages/order-submit/pay-result', values, { record: { paid: true } }];
  return result_page_url ? ([result_page_url] as PageToOpen) : usualPage;
}

/** Why a payment hasn't succeeded: the fields that the reasons thrown by `pay` can have. */
interface PaymentFailure {
  /**
   * Set if it is too late to pay: the page to open instead. The mall uses the same field for the page that shows the
   * result of a payment.
   */
  result_page_url?: string;
  /** The payment may still succeed. */
  isUnsure?: boolean;
  /** The mall accepts no payment for the order any more, as after it was paid on another phone. */
  isRefused?: boolean;
}

/**
 * Lets the user pay, and answers whether the payment has succeeded. If it hasn't, the user is told why, and `onUnpaid`
 * can open another page: one on which the user can try again, or `result_page_url` if it is too late.
 */
export async function requestPayment(
  page: Page,
  paymentId: number,
  onUnpaid?: (why: PaymentFailure) => unknown,
  options?: Parameters<typeof pay>[2],
) {
  try {
    await pay(page, paymentId, options);
    return true;
  } catch (reason) {
    // `ABANDONED`: the user has left the page or logged out, and there is nothing more to show. `pay` also throws
    // `toRecharge`, if the user wants to recharge the balance first. Its text is `ABANDONED`, too: compare the object.
    if (reason !== toRecharge && refusalText(reason) === ABANDONED) throw reason;
    showRefusal(reason);
    // `Object`: anything can be thrown, also `undefined`.
    await onUnpaid?.(Object(reason) as PaymentFailure);
    if (reason === toRecharge) await openPage('pages/balance/recharge');
    return false;
  }
}

/**
 * Lets the user pay an order from a list of orders. The list stays open below the page with the result. `subject` names
 * the order in the dialogs.
 */
export async function payListed(page: Page, { id: orderId }: Pick<MallOrder, 'id'>, subject?: string) {
  const payment = await ask(payOneOrder, { id: orderId });
  const result = resultPageOf(payment);
  const paid = await requestPayment(
    page,
    payment.id,
    ({ result_page_url: pageIfTooLate }) => pageIfTooLate && bringPage(pageIfTooLate),
    {
      // Noted with the payment, so that the app can warn the user before this order is cancelled.
      findOrders: async () => [orderId],
      result,
      subject,
    },
  );
  if (paid) await bringPage(...result);
}

/**
 * The ids of the orders that a payment is for. They are noted with it, so that the app can warn the user before one of
 * these orders is cancelled. The payment doesn't name them: they are the latest unpaid orders, one for each shop, whose
 * prices add up to `amount`. Undefined if none do, as the payment may be for something else.
 */
async function findUnpaidOrders(amount: number | string) {
  const { list } = await ask(orderList, { status: orderTabs.indexOf('待付款'), page: 1 }, { quiet: true });
  let remaining = centsOf(amount);
  const lastIndex = list.findIndex(({ total_pay_price }) => {
    remaining -= centsOf(total_pay_price);
    return !remaining;
  });
  return lastIndex < 0 ? undefined : list.slice(0, lastIndex + 1).map(({ id }) => id);
}

/** Answers the page to open after a payment; it gets the mall's answers about the order and its payment. */
type NextPage = (payment: Record<string, unknown>) => PageToOpen;
/** How the payment of a sale's orders differs from that of ordinary ones. */
interface PaymentOptions {
  /** The call that answers the payment, once the mall has prepared it. */
  payment?: typeof payData;
  /** The page to open after the payment, depending on its result. */
  after?: { paid?: NextPage; unpaid?: NextPage; unsure?: NextPage };
  /** The current page stays open below the next one, as it isn't a form that was sent. */
  keepsPage?: boolean;
  /** The title of the list in which the user finds the order, to pay it later: it is part of a message. */
  orders?: string;
  /** The page with the sale's own list of orders, for servers that don't send `order_page_url`. */
  list?: string;
}

/**
 * Lets the user pay an order that `page` has submitted: waits until the mall has prepared the payment, carries it out,
 * and opens the next page. That page replaces `page`, so that "back" never leads to a form that was already sent.
 */
export async function payOrder(
  submitted: Submitted,
  page: Page,
  {
    payment: paymentCall = payData,
    after,
    keepsPage,
    orders: listTitle = '我的订单',
    list: saleOrdersPage,
  }: PaymentOptions = {},
) {
  const openNext = (...next: PageToOpen) => (keepsPage ? bringPage(...next) : replacePage(page, ...next));
  const refuseAfterLeaving = () => refuse(`订单已提交，请到${listTitle}付款`);
  const prepared = await poll(async () => {
    const answer = await askByTicket(paymentCall, submitted);
    // The user has left the page: even if the payment is ready, they are only told where to pay later.
    if (page !== stack.top) refuseAfterLeaving();
    return answer.id ? answer : undefined;
  }, MAX_POLLS);
  // `id` is the payment's.
  const { id, show_pay_result, result_page_url } = prepared ?? {};
  /** The page with the sale's own list of orders; undefined for ordinary orders. */
  const order_page_url = prepared?.order_page_url || saleOrdersPage;
  /** Opens the next page if the payment hasn't succeeded, or hasn't even been prepared. */
  const openAfterFailure = ({ result_page_url: pageIfTooLate, isUnsure, isRefused }: PaymentFailure = {}) => {
    if (pageIfTooLate) return replacePage(page, pageIfTooLate);
    const next = isUnsure ? after?.unsure : after?.unpaid;
    if (next) return openNext(...next({ ...submitted, ...prepared }));
    // The order may already be paid, or can't be paid any more: then it isn't in the list of unpaid orders.
    return order_page_url || isUnsure || isRefused ? openOrdersOf(page, order_page_url) : openUnpaid(page);
  };
  if (!id) {
    showToast({ title: '订单已提交，请稍后付款' });
    return openAfterFailure();
  }
  // From now on the order is in the user's list of orders. The checkout page learns that by `named`, the token of this
  // order (`sentOrder.ts`), and never sends the order again. `true`: the record is stored at once, in case the app
  // crashes.
  keepRecord(page, { named: submitted.token }, true);
  let result = resultPageOf({ id, order_page_url, result_page_url });
  if (after?.paid) result = after.paid({ ...submitted, ...prepared });
  // The mall wants the list of orders to open right after the payment, without a page for the result.
  else if (order_page_url && show_pay_result === false) result = [order_page_url];
  // `LEFT_BEFORE_PAYMENT`: the user has left before any money could be sent, and is told where to pay later. If they
  // leave after that, a dialog tells them once the money has arrived.
  const paid = await requestPayment(page, id, openAfterFailure, {
    findOrders: findUnpaidOrders,
    result,
  }).catch((reason) => (reason === LEFT_BEFORE_PAYMENT ? refuseAfterLeaving() : Promise.reject(reason)));
  if (paid) return openNext(...result);
}
