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
/** Opens the list of all orders in place of `page`, or the page `list` with a sale's own orders. */
export const openOrdersOf = (page: Page, list?: string) =>
  list ? replacePage(page, saleWithOrders(list)?.orders?.page ?? list) : openOrders(page, '全部');

/** The page that shows the result of a payment. */
function resultPageOf({ id, order_page_url, result_page_url }: PaymentTold & { id: number }) {
  const values = { payment_order_union_id: id, order_page_url };
  const usualPage: PageToOpen = ['pages/order-submit/pay-result', values, { record: { paid: true } }];
  return result_page_url ? ([result_page_url] as PageToOpen) : usualPage;
}

/** Why a payment hasn't succeeded. */
interface Unpaid {
  /** Set if it is too late to pay: the page to open instead. */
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
  id: number,
  onUnpaid?: (why: Unpaid) => unknown,
  options?: Parameters<typeof pay>[2],
) {
  try {
    await pay(page, id, options);
    return true;
  } catch (reason) {
    // `ABANDONED`: the user has left the page or logged out, and there is nothing more to show. Only `toRecharge`, which
    // has the same text, means that the user wants to recharge the balance first.
    if (reason !== toRecharge && refusalText(reason) === ABANDONED) throw reason;
    showRefusal(reason);
    await onUnpaid?.(Object(reason) as Unpaid);
    if (reason === toRecharge) await openPage('pages/balance/recharge');
    return false;
  }
}

/**
 * Lets the user pay an order from a list of orders. The list stays open below the page with the result. `subject` names
 * the order in the dialogs.
 */
export async function payListed(page: Page, { id }: Pick<MallOrder, 'id'>, subject?: string) {
  const payment = await ask(payOneOrder, { id });
  const result = resultPageOf(payment);
  const paid = await requestPayment(
    page,
    payment.id,
    ({ result_page_url: pageIfTooLate }) => pageIfTooLate && bringPage(pageIfTooLate),
    {
      orderFor: async () => [id],
      result,
      subject,
    },
  );
  if (paid) await bringPage(...result);
}

/**
 * The ids of the orders that a payment is for. The payment doesn't name them: they are the latest unpaid orders, one
 * for each shop, whose prices add up to `amount`. Undefined if none do, as the payment may be for something else.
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
 * Lets the user pay an order that `page` has submitted. The next page replaces `page`, so that "back" never leads to a
 * form that was already sent.
 */
export async function payOrder(
  submitted: Submitted,
  page: Page,
  { payment = payData, after, keepsPage, orders = '我的订单', list }: PaymentOptions = {},
) {
  const openNext = (...place: PageToOpen) => (keepsPage ? bringPage(...place) : replacePage(page, ...place));
  const refuseAfterLeaving = () => refuse(`订单已提交，请到${orders}付款`);
  const prepared = await poll(async () => {
    const answer = await askByTicket(payment, submitted);
    if (page !== stack.top) refuseAfterLeaving();
    return answer.id ? answer : undefined;
  }, MAX_POLLS);
  const { id, show_pay_result, result_page_url } = prepared ?? {};
  const order_page_url = prepared?.order_page_url || list;
  const toUnpaid = ({ result_page_url: pageIfTooLate, isUnsure, isRefused }: Unpaid = {}) => {
    if (pageIfTooLate) return replacePage(page, pageIfTooLate);
    const next = isUnsure ? after?.unsure : after?.unpaid;
    if (next) return openNext(...next({ ...submitted, ...prepared }));
    // The order may already be paid, or can't be paid any more: then it isn't in the list of unpaid orders.
    return order_page_url || isUnsure || isRefused ? openOrdersOf(page, order_page_url) : openUnpaid(page);
  };
  if (!id) {
    showToast({ title: '订单已提交，请稍后付款' });
    return toUnpaid();
  }
  // From now on the order is in the user's list of orders. `named` tells that to the checkout page (`sentOrder.ts`), so
  // that it never sends the order again. `true`: the record is stored at once, in case the app crashes.
  keepRecord(page, { named: submitted.token }, true);
  let result = resultPageOf({ id, order_page_url, result_page_url });
  if (after?.paid) result = after.paid({ ...submitted, ...prepared });
  // The mall wants the list of orders to open right after the payment, without a page for the result.
  else if (order_page_url && show_pay_result === false) result = [order_page_url];
  const paid = await requestPayment(page, id, toUnpaid, { orderFor: findUnpaidOrders, result }).catch(
    (reason) => (reason === LEFT_BEFORE_PAYMENT ? refuseAfterLeaving() : Promise.reject(reason)),
  );
  if (paid) return openNext(...result);
}
