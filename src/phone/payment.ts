import { nativePlugin } from './native';
import { answeredThere } from './returned';
import { askStandIn } from './standIn';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';
import { localUrl } from '@/core/settings';
import { moneyText } from '@/resources/base/format';

export type Provider = 'alipay' | 'wxpay';

/** Whether somebody has paid, as far as a payment app says it. */
export type Said = 'yes' | 'no' | 'unsure';

interface PaymentPlugin {
  /** Rejects where nobody has paid; with `isUnsure`, where the provider's app can't say. */
  requestPayment(options: { provider: Provider; orderInfo: string | object }): Promise<void>;
}

const names = { alipay: '支付宝', wxpay: '微信支付' };
const numberOf = {
  alipay: (order: string) => new URLSearchParams(order).get('out_trade_no'),
  wxpay: (order: string) => JSON.parse(order).prepayid,
};

/** What stands for the provider's app in a browser: a sheet, and a local server that takes the money. */
async function payHere(provider: Provider, orderInfo: string | object): Promise<Said> {
  const order = typeof orderInfo === 'string' ? orderInfo : JSON.stringify(orderInfo);
  const no = numberOf[provider](order);
  const bill = await askStandIn<{ payee: string; amount: string }>(`provider/bill?no=${no}`);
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
  const body = new URLSearchParams({ no, provider });
  const signal = AbortSignal.timeout(5000);
  const answer = fetch(`${localUrl}/provider/pay`, { method: 'POST', body, signal });
  return answer.then(({ ok }) => (ok ? 'yes' : 'no')).catch(() => 'unsure');
}

/**
 * Hands an order to a payment provider's app: the order text for Alipay, the parameters or their JSON text for WeChat Pay.
 * Where that stays silent although the person is back, it answers `later`. Where nobody can be asked for money this rejects
 * with a text, which says what they can do.
 */
export async function requestPayment(
  provider: Provider,
  orderInfo: string | object,
  later: (said: Said) => void,
): Promise<Said> {
  const plugin = nativePlugin<PaymentPlugin>('payment');
  if (!plugin) return payHere(provider, orderInfo);
  const said = plugin.requestPayment({ provider, orderInfo }).then(
    (): Said => 'yes',
    (error: unknown): Said => (Object(error).isUnsure ? 'unsure' : 'no'),
  );
  return answeredThere(said).catch(() => {
    void said.then(later);
    return 'unsure';
  });
}
