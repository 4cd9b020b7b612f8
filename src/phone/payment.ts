import { nativePlugin } from './native';
import { answerFromOtherApp } from './returned';
import { askStandIn } from './standIn';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';
import { localUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';

export type Provider = 'alipay' | 'wxpay';

/** Whether the user has paid, according to the payment app. */
export type PaymentAnswer = 'yes' | 'no' | 'unsure';

interface PaymentPlugin {
  /** Rejects if the user hasn't paid; with `isUnsure` if the payment app can't say. */
  requestPayment(options: { provider: Provider; orderInfo: string | object }): Promise<void>;
}

const names = { alipay: '支付宝', wxpay: '微信支付' };
/** Reads the number of the bill from the order that the payment app gets. */
const billNumberOf = {
  alipay: (order: string) => new URLSearchParams(order).get('out_trade_no'),
  wxpay: (order: string) => JSON.parse(order).prepayid,
};

/**
 * Stands in for the payment app where there is no payment plugin, as in a browser: shows a sheet, and pays on a local
 * server. Real servers have no bill for this: then the user can't pay this way.
 */
async function payHere(provider: Provider, orderInfo: string | object): Promise<PaymentAnswer> {
  const order = typeof orderInfo === 'string' ? orderInfo : JSON.stringify(orderInfo);
  const billNumber = billNumberOf[provider](order);
  const bill = await askStandIn<{ payee: string; amount: string }>(`provider/bill?no=${billNumber}`);
  if (!bill) throw shell() === 'web' ? '请在手机App中付款' : `暂时用不了${names[provider]}，请换一种方式付款`;
  const agrees = await new Promise<boolean>((resolve) =>
    showActionSheet({
      title: `${names[provider]}：向${bill.payee}支付 ¥${moneyText(bill.amount)}`,
      itemList: ['确认付款', '模拟付款失败'],
      success: ({ tapIndex }) => resolve(tapIndex === 0),
      fail: () => resolve(false),
    }),
  );
  if (!agrees) return 'no';
  const body = new URLSearchParams({ no: billNumber, provider });
  const signal = AbortSignal.timeout(5000);
  const answer = fetch(`${localUrl}/provider/pay`, { method: 'POST', body, signal });
  return answer.then(({ ok }) => (ok ? 'yes' : 'no')).catch(() => 'unsure');
}

/**
 * Opens the payment app with an order: the order text for Alipay, the parameters or their JSON text for WeChat Pay. If
 * the payment app hasn't answered when the user is back, this returns "unsure", and passes the answer to `later` once
 * it comes. Rejects with a message if this device can't pay that way.
 */
export async function requestPayment(
  provider: Provider,
  orderInfo: string | object,
  later: (said: PaymentAnswer) => void,
): Promise<PaymentAnswer> {
  const plugin = nativePlugin<PaymentPlugin>('payment');
  if (!plugin) return payHere(provider, orderInfo);
  const answer = plugin.requestPayment({ provider, orderInfo }).then(
    (): PaymentAnswer => 'yes',
    (error: unknown): PaymentAnswer => (Object(error).isUnsure ? 'unsure' : 'no'),
  );
  return answerFromOtherApp(answer).catch(() => {
    void answer.then(later);
    return 'unsure';
  });
}
