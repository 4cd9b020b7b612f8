import { keepAsking, pay, toRecharge } from './appPayment/payment';
import { LEFT, refuse, showRefusal } from '@/core/actions';
import { showToast } from '@/core/dialogs';
import { openPage, replacePage, stack, type Page } from '@/core/pages';
import { ask, refusalText } from '@/core/request';
import { payData, type Submitted } from '@/resources/mall/checkout';
import { payOneOrder, type MallOrder } from '@/resources/mall/order';

/** The orders that wait for their money. */
export const openUnpaid = () => replacePage('pages/order/index/index', { status: 1 });

const PAID = 'pages/order-submit/pay-result';

/** Whether a payment has gone through. Where it hasn't, the person hears why, and comes to where they can try again. */
async function isPaid(id: number, toOrders?: () => unknown) {
  try {
    await pay(id);
    return true;
  } catch (reason) {
    // Whoever has logged out is led elsewhere.
    if (reason !== toRecharge && refusalText(reason) === LEFT) throw reason;
    showRefusal(reason);
    await toOrders?.();
    if (reason === toRecharge) await openPage('pages/balance/recharge');
    return false;
  }
}

/** Has one order paid that waits for its money in a list; the list stays below what follows. */
export async function payListed(order: Pick<MallOrder, 'id'>) {
  const { id } = await ask(payOneOrder, { id: order.id });
  if (await isPaid(id)) await openPage(PAID, { payment_order_union_id: id }, { record: { paid: true } });
}

/**
 * Has something paid that a page has submitted. What follows takes the place of that page, so that the back key never
 * leads to a form that has been sent.
 */
export async function payOrder(submitted: Submitted, page: Page) {
  const payment = await keepAsking(async () => {
    const { id, ...after } = await ask(payData, submitted);
    if (page !== stack.top) refuse('订单已提交，请到我的订单付款');
    return id && { id, ...after };
  }, 60);
  if (!payment) {
    showToast({ title: '订单已提交，请稍后付款' });
    return openUnpaid();
  }
  const { id, order_page_url, show_pay_result } = payment;
  if (!(await isPaid(id, () => (order_page_url ? replacePage(order_page_url) : openUnpaid())))) return;
  if (order_page_url && show_pay_result === false) return replacePage(order_page_url);
  return replacePage(PAID, { payment_order_union_id: id }, { record: { paid: true } });
}
