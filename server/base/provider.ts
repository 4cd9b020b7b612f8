import { generateKeyPairSync, randomUUID, sign, verify } from 'node:crypto';
import * as v from 'valibot';
import { local, mallServer, ownServer, Refusal } from './answer';
import { row, run, table } from './database';
import { oneOf, text } from './shapes';
import { mall, own } from '@/resources/base/call';
import { centsText } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';

/**
 * Stands for the payment providers, Alipay and WeChat Pay. In a browser the app asks here what to show in
 * the provider's place. Once the person pays, the seller's server hears it from here, never from the app.
 */

export type Provider = 'alipay' | 'wxpay';

/** A notice as text, and the provider's signature under it. */
export interface Signed {
  notice: string;
  sign: string;
}

/** Where the sellers hear that something has been paid. */
export const notifyOwn = own<Signed>('/wxPay/notify');
export const notifyMall = mall<Signed>('payment.notify');

const sellers = {
  own: { name: appName, notify: (notice: RequestInit) => ownServer.request(notifyOwn.path, notice) },
  mall: {
    name: '邻里商城',
    notify: (notice: RequestInit) => mallServer.request(`/web/index.php?r=${notifyMall.path}`, notice),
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

// They are kept: money may go back long after it was paid.
table(`CREATE TABLE bills (
  no TEXT PRIMARY KEY, seller TEXT NOT NULL, title TEXT NOT NULL, amount INTEGER NOT NULL,
  refunded INTEGER NOT NULL DEFAULT 0
);`);

const keep = ({ no, seller, title, amount }: Bill) =>
  run('INSERT OR IGNORE INTO bills VALUES (?, ?, ?, ?, 0)', no, seller, title, amount);

/** The order text that the app hands to Alipay. */
export function alipayOrder(bill: Bill) {
  keep(bill);
  const order = new URLSearchParams({
    out_trade_no: bill.no,
    subject: bill.title,
    total_amount: centsText(bill.amount),
  });
  order.set('sign', signature(order.toString()));
  return order.toString();
}

/** The order that the app hands to WeChat Pay. */
export function wxpayOrder(bill: Bill) {
  keep(bill);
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

/** What a notice says, if it really is the provider's. */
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

/** The seller gives some of a bill back to whoever has paid it. */
export function returnMoney(no: string, cents: number) {
  const sql = 'UPDATE bills SET refunded = refunded + ? WHERE no = ? AND refunded + ? <= amount';
  if (!run(sql, cents, no, cents).changes) throw new Refusal('退款金额超过实付金额');
}

local('/local/provider/bill', v.object({ no: text() }), (asked) => {
  const { seller, amount, refunded } = billOf(asked.no);
  return { payee: sellers[seller].name, amount: centsText(amount), refunded: centsText(refunded) };
});

const paying = v.object({ no: text(), provider: oneOf(['alipay', 'wxpay']) });

local('/local/provider/pay', paying, async ({ provider, ...asked }) => {
  const { no, seller, amount } = billOf(asked.no);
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
