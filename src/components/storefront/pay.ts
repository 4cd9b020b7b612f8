import { ask } from '@/core/request';
import { phone } from '@/phone';
import type { Provider } from '@/phone/payment';
import { orderForAlipay, orderForWeixin, orders, orderStates } from '@/resources/storefront/order';

/**
 * Pays some orders of the storefront together. Answers whether they are paid: when the provider's answer is lost or
 * the person gives up, the server is asked.
 */
export async function payOrders(provider: Provider, orderIds: number[]) {
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  const order = await ask<{ orderIds: number[] }, string | object>(call, { orderIds });
  return phone.requestPayment(provider, order).then(
    () => true,
    async () => {
      const [first] = (await ask(orders, { id: orderIds[0] }, { quiet: true })).list;
      return Boolean(first && first.orderState >= orderStates.paid);
    },
  );
}
