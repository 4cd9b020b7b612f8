import { generateKeyPairSync, randomUUID, sign, verify } from 'node:crypto';
import { mallServer } from './mall';
import { open, ownServer, Refusal } from './own';

/**
 * Stands for the payment providers, Alipay and WeChat Pay. In a browser the app asks here what to show in
 * the provider's place. Once the person pays, the seller's server hears it from here, never from the app.
 */

export type Provider = 'alipay' | 'wxpay';

const sellers = {
  own: { name: 'Vorn', notify: (notice: RequestInit) => ownServer.request('/wxPay/notify', notice) },
  mall: {
    name: 'Vorn商城',
    notify: (notice: RequestInit) => mallServer.request('/web/index.php?r=api/payment/notify', notice),
  },
};

/** What a seller wants to be paid. */
export interface Bill {
  no: string;
  seller: keyof typeof sellers;
  title: string;
  /** In cents. */
  amount: number;
}

export interface Notice {
  no: string;
  amount: number;
  provider: Provider;
}

// A pair for each start: nobody but the provider can sign, and there is no key to keep.
const { privateKey, publicKey } = generateKeyPairSync('ed25519');
const signature = (text: string) => sign(null, Buffer.from(text), privateKey).toString('base64');

const bills = new Map<string, Bill>();

/** The order text that the app hands to Alipay. */
export function alipayOrder(bill: Bill) {
  bills.set(bill.no, bill);
  const order = new URLSearchParams({
    out_trade_no: bill.no,
    subject: bill.title,
    total_amount: (bill.amount / 100).toFixed(2),
  });
  order.set('sign', signature(order.toString()));
  return order.toString();
}

/** The order that the app hands to WeChat Pay. */
export function wxpayOrder(bill: Bill) {
  bills.set(bill.no, bill);
  const order = {
    ...{ appid: 'vorn', partnerid: bill.seller, prepayid: bill.no, package: 'Sign=WXPay' },
    ...{ noncestr: randomUUID(), timestamp: String(Math.floor(Date.now() / 1000)) },
  };
  return { ...order, sign: signature(JSON.stringify(order)) };
}

/** What a notice says, if it really is the provider's. */
export function readNotice(body: Record<string, unknown>): Notice {
  const text = String(body.notice);
  if (!verify(null, Buffer.from(text), publicKey, Buffer.from(String(body.sign), 'base64')))
    throw new Refusal('签名错误', 403);
  return JSON.parse(text);
}

function billOf(no: unknown) {
  const bill = bills.get(String(no));
  if (!bill) throw new Refusal('订单不存在', 404);
  return bill;
}

open('/local/provider/bill', ({ query }) => {
  const { seller, amount } = billOf(query.no);
  return { payee: sellers[seller].name, amount: (amount / 100).toFixed(2) };
});

open('/local/provider/pay', async ({ body }) => {
  const { no, seller, amount } = billOf(body.no);
  const provider: Provider = body.provider === 'wxpay' ? 'wxpay' : 'alipay';
  const notice = JSON.stringify({ no, amount, provider } satisfies Notice);
  const answer = await sellers[seller].notify({
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ notice, sign: signature(notice) }),
  });
  const { code, msg, message } = await answer.json();
  // What the seller doesn't take, the person doesn't pay.
  if (code !== 0 && code !== 200) throw new Refusal(msg || message);
});
