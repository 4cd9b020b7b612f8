import { nativePlugin } from './native';
import { askStandIn } from './standIn';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';
import { localUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';

export type Provider = 'alipay' | 'wxpay';

interface PaymentPlugin {
  /** Rejects where nobody has paid; with `isUnsure`, where the provider's app can't say. */
  requestPayment(options: { provider: Provider; orderInfo: string | object }): Promise<void>;
}

const names = { alipay: '支付宝', wxpay: '微信支付' };
const numberOf = {
  alipay: (order: string) => new URLSearchParams(order).get('out_trade_no'),
  wxpay: (order: string) => JSON.parse(order).prepayid,
};

const unsure = Object.assign(new Error('支付结果确认中'), { isUnsure: true });

/**
 * Hands an order to a payment provider's app: the order text for Alipay, the parameters or their JSON text
 * for WeChat Pay. Resolves once the person has paid; rejects when they cancel or it fails, with `isUnsure` where only the
 * seller can say that. Where nobody can be asked for money it rejects with a text, which says what they can do.
 */
export async function requestPayment(provider: Provider, orderInfo: string | object) {
  const plugin = nativePlugin<PaymentPlugin>('payment');
  if (plugin)
    return plugin.requestPayment({ provider, orderInfo }).catch((error: unknown) => {
      throw Object(error).isUnsure ? unsure : new Error('付款未完成');
    });

  const order = typeof orderInfo === 'string' ? orderInfo : JSON.stringify(orderInfo);
  const no = numberOf[provider](order);
  const bill = await askStandIn<{ payee: string; amount: string }>(`provider/bill?no=${no}`);
  if (!bill) throw shell() === 'web' ? '请在手机App中付款' : `暂时用不了${names[provider]}，请换一种方式付款`;
  await new Promise<void>((resolve, reject) =>
    showActionSheet({
      title: `${names[provider]}：向${bill.payee}支付 ¥${moneyText(bill.amount)}`,
      itemList: ['确认付款', '模拟付款失败'],
      success: ({ tapIndex }) => (tapIndex === 0 ? resolve() : reject(new Error('付款失败'))),
      fail: () => reject(new Error('已取消付款')),
    }),
  );
  const body = new URLSearchParams({ no, provider });
  const answer = await fetch(`${localUrl}/provider/pay`, { method: 'POST', body }).catch(() => {
    throw unsure;
  });
  if (!answer.ok) throw new Error((await answer.json()).message);
}
