import { ask } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import { isPaid, orderForAlipay, orderForWeixin, orders } from '@/resources/storefront/order';

/** Pays some orders of the storefront together; ends the action with the reason when they aren't paid. */
export async function payOrders(provider: Provider, orderIds: number[]) {
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  const order = await ask<{ orderIds: number[] }, string | object>(call, { orderIds });
  try {
    await phone.requestPayment(provider, order);
  } catch (error) {
    // The provider's answer may have got lost on its way: the server knows.
    const found = await Promise.all(orderIds.map((id) => ask(orders, { id }, { quiet: true })));
    if (!found.every(({ list: [one] }) => one && isPaid(one))) throw error;
  }
}
