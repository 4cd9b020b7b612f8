import { storefrontPayments } from './noted';
import { refuse } from '@/core/actions';
import type { Page } from '@/core/ownPage';
import type { PageToOpen } from '@/core/pages';
import { ask } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import { orderForAlipay, orderForWeixin } from '@/resources/storefront/order';

/** Some orders that are paid together. */
interface OrderBill {
  orderIds: number[];
  /** The total in yuan. */
  sum: number | string;
  /** The page with the result: a dialog leads there if the user leaves before the money has arrived. */
  result: PageToOpen;
}

/**
 * Pays some orders of the storefront together, through the payment app `provider`. After that the caller itself opens
 * the page with the result. If the orders aren't paid, ends the action with the reason.
 */
export async function payOrders(page: Page, provider: Provider, { orderIds, sum, result }: OrderBill) {
  if (!(await storefrontPayments.confirmDespiteEarlierPayment())) refuse('支付取消');
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  // What the payment app needs to know about the payment.
  const paymentData = await ask<{ orderIds: string }, string | object>(call, { orderIds: orderIds.join() });
  // `reportLater` gets the payment app's answer if that comes only after the user is back in this app.
  const outcome = await storefrontPayments.pay(page, { sum, result, orders: orderIds }, (reportLater) =>
    phone.requestPayment(provider, paymentData, reportLater),
  );
  if (outcome === 'unpaid') refuse('付款未完成');
  if (outcome === 'unsure') refuse('支付结果确认中，请稍后查看订单');
}
