import { generateKeyPairSync, randomUUID, sign, verify } from 'node:crypto';
import * as v from 'valibot';
import { local, mallServer, ownServer, Refusal } from './answer';
import { row, run, table } from './database';
import { oneOf, text } from './shapes';
import { mall, own } from '@/resources/base/call';
import { centsText } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';

/**
 * Simulates the payment providers, Alipay and WeChat Pay. In a browser the app shows its own payment dialog instead of
 * the provider's, and loads the bill from here. When the user pays, the provider notifies the server of the seller: a
 * payment never counts because the app says so.
 */

export type Provider = 'alipay' | 'wxpay';

/** A payment notice as JSON text, and the provider's signature of it. */
export interface Signed {
  notice: string;
  sign: string;
}

/** The calls by which the provider notifies the sellers. */
export const notifyOwn = own<Signed>('/wxPay/notify');
export const notifyMall = mall<Signed>('payment.notify');

/** The two servers that sell something: their names on a bill, and how the provider notifies them of a payment. */
const sellers = {
  own: { name: appName, notify: (request: RequestInit) => ownServer.request(notifyOwn.path, request) },
  mall: {
    name: '邻里商城',
    notify: (request: RequestInit) => mallServer.request(`/web/index.php?r=${notifyMall.path}`, request),
  },
};

/** A bill that a seller asks the provider to collect. */
export interface Bill {
  /** The number of the bill. */
  no: string;
  seller: keyof typeof sellers;
  title: string;
  /** In cents. */
  amount: number;
}

/** Tells a seller that a bill was paid. */
export interface Notice {
  /** The number of the bill. */
  no: string;
  /** In cents. */
  amount: number;
  provider: Provider;
}

// A new key pair for each start: only the provider can sign, and no key has to be stored.
const { privateKey, publicKey } = generateKeyPairSync('ed25519');
const signature = (text: string) => sign(null, Buffer.from(text), privateKey).toString('base64');

// Bills are kept, as a refund may come long after the payment.
table(`CREATE TABLE bills (
  no TEXT PRIMARY KEY, seller TEXT NOT NULL, title TEXT NOT NULL, amount INTEGER NOT NULL,
  refunded INTEGER NOT NULL DEFAULT 0
);`);

/** Stores a bill, unless it is known already: a user can start the same payment several times. */
const storeBill = ({ no, seller, title, amount }: Bill) =>
  run('INSERT OR IGNORE INTO bills VALUES (?, ?, ?, ?, 0)', no, seller, title, amount);

/** The order text that the app hands to Alipay, with Alipay's names for the fields. */
export function alipayOrder(bill: Bill) {
  storeBill(bill);
  const order = new URLSearchParams({
    out_trade_no: bill.no,
    subject: bill.title,
    total_amount: centsText(bill.amount),
  });
  order.set('sign', signature(order.toString()));
  return order.toString();
}

/** The order that the app hands to WeChat Pay, with WeChat Pay's names for the fields. */
export function wxpayOrder(bill: Bill) {
  storeBill(bill);
  const order = {
    appid: 'vorn',
    partnerid: bill.seller,
    prepayid: bill.no,
    package: 'Sign=WXPay',
    noncestr: randomUUID(),
    timestamp: String(Math.floor(Date.now() / 1000)),
  };
  return { ...order, sign: signature(JSON.stringify(order)) };
}

/** Checks the signature of a notice, and answers its content. */
export function readNotice({ notice, sign }: Signed): Notice {
  if (!verify(null, Buffer.from(notice), publicKey, Buffer.from(sign, 'base64')))
    throw new Refusal('签名错误', 403);
  return JSON.parse(notice);
}

function billOf(no: string) {
  const bill = row<Bill & { refunded: number }>('SELECT * FROM bills WHERE no = ?', no);
  if (!bill) throw new Refusal('订单不存在', 404);
  return bill;
}

/** Refunds `cents` of a bill to its payer. */
export function refundBill(no: string, cents: number) {
  const sql = 'UPDATE bills SET refunded = refunded + ? WHERE no = ? AND refunded + ? <= amount';
  if (!run(sql, cents, no, cents).changes) throw new Refusal('退款金额超过实付金额');
}

/** Answers what the payment dialog shows of a bill. */
local('/local/provider/bill', v.object({ no: text() }), (asked) => {
  const { seller, amount, refunded } = billOf(asked.no);
  return { payee: sellers[seller].name, amount: centsText(amount), refunded: centsText(refunded) };
});

const payForm = v.object({ no: text(), provider: oneOf(['alipay', 'wxpay']) });

/** Is called when the user pays in the payment dialog. The seller makes sure that a bill counts only once. */
local('/local/provider/pay', payForm, async ({ provider, no }) => {
  const { seller, amount } = billOf(no);
  const notice = JSON.stringify({ no, amount, provider } satisfies Notice);
  const answer = await sellers[seller].notify({
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ notice, sign: signature(notice) }),
  });
  const { code, msg, message } = await answer.json();
  // If the seller refuses the payment, it fails for the user as well. 0 is the mall's code for a success, 200 the own
  // server's.
  if (code !== 0 && code !== 200) throw new Refusal(msg || message);
});
