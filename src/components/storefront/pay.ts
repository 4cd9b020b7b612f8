import { LEFT, refuse } from '@/core/actions';
import { keepAsking } from '@/core/keepAsking';
import { isCovered, pageInFront } from '@/core/pages';
import { ask } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import { isPaid, orderForAlipay, orderForWeixin, orders } from '@/resources/storefront/order';

/**
 * Pays some orders of the storefront together; ends the action with the reason when they aren't paid. Whom a link has led
 * to another page meanwhile hears nothing of it there: they find it on the way back, as who has gone back doesn't.
 */
export async function payOrders(provider: Provider, orderIds: number[]) {
  const page = pageInFront()!;
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  const order = await ask<{ orderIds: string }, string | object>(call, { orderIds: orderIds.join() });
  const failure = await phone.requestPayment(provider, order).then(
    () => undefined,
    (error: unknown) => error,
  );
  // Whatever the provider's sheet says, the server knows; it hears of the money from the provider, maybe late.
  const arePaid = async () => {
    const found = await Promise.all(orderIds.map((id) => ask(orders, { id }, { quiet: true })));
    return found.every(({ list: [one] }) => one && isPaid(one));
  };
  const paid = await keepAsking(arePaid, failure ? 1 : 10).catch(() => false);
  if (isCovered(page)) refuse(LEFT);
  if (failure && !paid) throw failure;
  if (!paid) refuse('支付结果确认中，请稍后查看订单');
}
