import { arePaid, storefrontPayments } from './noted';
import { LEFT, refuse } from '@/core/actions';
import { keepAsking } from '@/core/keepAsking';
import { isCovered, pageInFront, type Place } from '@/core/pages';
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

/**
 * Pays some orders of the storefront together; ends the action with the reason when they aren't paid. Whom a link has led
 * to another page meanwhile hears nothing of it there: they find it on the way back, as who has gone back doesn't.
 */
export async function payOrders(provider: Provider, { orderIds, sum, result }: Bill) {
  const page = pageInFront()!;
  const agreesToPay = await storefrontPayments.doubts();
  const isHere = () => page === pageInFront() || refuse(LEFT);
  if (agreesToPay && isHere() && !(await agreesToPay()) && isHere()) refuse('支付取消');
  const call = provider === 'wxpay' ? orderForWeixin : orderForAlipay;
  const ids = orderIds.join();
  const order = await ask<{ orderIds: string }, string | object>(call, { orderIds: ids });
  isHere();
  const again = storefrontPayments.note(ids, sum, result);
  try {
    const failure = await phone.requestPayment(provider, order).then(
      () => undefined,
      (error: unknown) => (Object(error).isUnsure ? undefined : error),
    );
    if (failure && !again) storefrontPayments.decline(ids);
    // Whatever the provider's sheet says, the server knows; it hears of the money from the provider, maybe late.
    const paid = await keepAsking(() => arePaid(ids), failure ? 1 : 10).catch(() => undefined);
    if (paid === false && failure && !again) storefrontPayments.forget(ids);
    if (isCovered(page)) refuse(LEFT);
    if (failure && !paid) throw failure;
    if (!paid) refuse('支付结果确认中，请稍后查看订单');
    // Some of them may have been sent for together, before.
    const isOver = (other: string) => other.split(',').some((id) => orderIds.includes(Number(id)));
    storefrontPayments.forget(ids, isOver);
  } finally {
    storefrontPayments.leave(ids);
  }
}
