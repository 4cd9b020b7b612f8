import { nativePlugin } from './native';
import { showActionSheet } from '@/core/dialogs';
import { localUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';

export type Provider = 'alipay' | 'wxpay';

interface PaymentPlugin {
  requestPayment(options: { provider: Provider; orderInfo: string | object }): Promise<void>;
}

const names = { alipay: '支付宝', wxpay: '微信支付' };
const numberOf = {
  alipay: (order: string) => new URLSearchParams(order).get('out_trade_no'),
  wxpay: (order: string) => JSON.parse(order).prepayid,
};

async function askProvider(path: string, init?: RequestInit) {
  const answer = await fetch(`${localUrl}/provider/${path}`, init);
  const { data, message } = await answer.json();
  if (!answer.ok) throw new Error(message);
  return data;
}

/**
 * Hands an order to a payment provider's app: the order text for Alipay, the parameters or their JSON text
 * for WeChat Pay. Resolves once the person has paid; rejects when they cancel or it fails.
 */
export async function requestPayment(provider: Provider, orderInfo: string | object) {
  const plugin = nativePlugin<PaymentPlugin>('payment');
  if (plugin)
    return plugin.requestPayment({ provider, orderInfo }).catch(() => {
      throw new Error('付款未完成');
    });

  const order = typeof orderInfo === 'string' ? orderInfo : JSON.stringify(orderInfo);
  const no = numberOf[provider](order);
  const { payee, amount } = await askProvider(`bill?no=${no}`);
  await new Promise<void>((resolve, reject) =>
    showActionSheet({
      title: `${names[provider]}：向${payee}支付 ¥${moneyText(amount)}`,
      itemList: ['确认付款', '模拟付款失败'],
      success: ({ tapIndex }) => (tapIndex === 0 ? resolve() : reject(new Error('付款失败'))),
      fail: () => reject(new Error('已取消付款')),
    }),
  );
  await askProvider('pay', { method: 'POST', body: new URLSearchParams({ no, provider }) });
}
