import { storefrontPayments } from './noted';
import { refuse } from '@/core/actions';
import type { Page } from '@/core/ownPage';
import type { Place } from '@/core/pages';
import { ask } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import { orderForAlipay, orderForWeixin } from '@/resources/storefront/order';

/** What some orders cost together, in yuan, and where whoever has paid reads it. */
interface Bill {
  orderIds: number[];
  sum: number | string;
  result: Place;
}

/** Pays some orders of the storefront together; ends the action with the reason when they aren't paid. */
export async function payOrders(page: Page, provider: Provider, { orderIds: orders, ...bill }: Bill) {
  if (!(await storefrontPayments.mayGoOn())) refuse('支付取消');
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  const order = await ask<{ orderIds: string }, string | object>(call, { orderIds: orders.join() });
  const end = await storefrontPayments.pay(page, { ...bill, orders }, (later) =>
    phone.requestPayment(provider, order, later),
  );
  if (end === 'unpaid') refuse('付款未完成');
  if (end === 'unsure') refuse('支付结果确认中，请稍后查看订单');
}
