import { randomUUID } from 'node:crypto';
import { accountByPhone, demo, hashPassword, isPassword, onJoin, type AccountRow } from './accounts';
import { insert, row, run, table, transaction } from './database';
import { mall, openMall } from './mall';
import { open, Refusal } from './own';
import { alipayOrder, readNotice, wxpayOrder, type Bill, type Provider } from './provider';
import { purse } from './purses';
import type { PayData, PaymentMethod, PaymentMethods } from '@/resources/mall/payment';

export type Road = 'balance' | 'huodao' | Provider;

/** Something to be paid once, by one person. Amounts are in cents. */
export interface Payment extends Bill {
  id: number;
  account: number;
  /** What is paid for: `onPaid` of this kind hears of it, and `reference` says which one it was. */
  kind: string;
  reference: string;
  /** The ways to pay that are offered, separated by commas. */
  roads: string;
  /** How it was paid; null as long as it isn't. */
  road: Road | null;
  paid_at: number | null;
}

table(
  `CREATE TABLE pay_passwords (account INTEGER PRIMARY KEY, password TEXT NOT NULL);
  CREATE TABLE payments (
    id INTEGER PRIMARY KEY, no TEXT NOT NULL UNIQUE, seller TEXT NOT NULL, account INTEGER NOT NULL,
    kind TEXT NOT NULL, reference TEXT NOT NULL, title TEXT NOT NULL,
    amount INTEGER NOT NULL CHECK (amount >= 0), roads TEXT NOT NULL, road TEXT, paid_at INTEGER
  );`,
  () => {
    const resident = accountByPhone(demo.resident)!.id;
    mallMoney.change(resident, 100_00, '余额充值');
    mallMoney.change(resident, -13_50, '商城订单支付');
  },
);

onJoin((from, into) => {
  run('UPDATE payments SET account = ? WHERE account = ?', into, from);
  run('UPDATE OR IGNORE pay_passwords SET account = ? WHERE account = ?', into, from);
  run('DELETE FROM pay_passwords WHERE account = ?', from);
});

export const yuan = (cents: number) => (cents / 100).toFixed(2);

/** A person's money at the mall, in cents. */
export const mallMoney = purse('balance', '账户余额不足');

const payPasswordOf = (account: number) =>
  row<{ password: string }>('SELECT password FROM pay_passwords WHERE account = ?', account)?.password ??
  null;
const hasPayPassword = (account: number) => payPasswordOf(account) !== null;

type NewPayment = Pick<Payment, 'account' | 'kind' | 'title' | 'amount'> &
  Partial<Pick<Payment, 'seller' | 'reference'>> & { roads?: Road[] };

/** Opens a payment order; at the mall its id is what the payment panel takes. */
export function newPayment({ seller = 'mall', reference = '', roads, ...payment }: NewPayment): Payment {
  const offered = (roads ?? ['balance', 'alipay', 'wxpay']).join();
  const no = randomUUID().replaceAll('-', '');
  return paymentOf(insert('payments', { ...payment, no, seller, reference, roads: offered }))!;
}

export const paymentOf = (id: number) => row<Payment>('SELECT * FROM payments WHERE id = ?', id);

const handlers = new Map<string, (payment: Payment) => void>();

/**
 * What becomes of a paid order. It runs once for each, in the transaction that marks the payment; by throwing
 * a refusal it turns the money down, as for an order that has been cancelled meanwhile.
 */
export const onPaid = (kind: string, handle: (payment: Payment) => void) => void handlers.set(kind, handle);

function settle({ id, account, amount, title, no, kind }: Payment, road: Road) {
  transaction(() => {
    const sql = 'UPDATE payments SET road = ?, paid_at = ? WHERE id = ? AND road IS NULL';
    if (!run(sql, road, Date.now(), id).changes) throw new Refusal('订单已支付');
    if (road === 'balance' && amount) mallMoney.change(account, -amount, title, no);
    handlers.get(kind)?.(paymentOf(id)!);
  });
}

function takeNotice(body: Record<string, unknown>) {
  const { no, amount, provider } = readNotice(body);
  const payment = row<Payment>('SELECT * FROM payments WHERE no = ?', no);
  if (!payment || payment.amount !== amount) throw new Refusal('订单不存在');
  // The provider may say it again, but it was paid once.
  if (payment.road !== provider) settle(payment, provider);
}

openMall('payment/notify', ({ body }) => takeNotice(body));
open('/wxPay/notify', ({ body }) => takeNotice(body));

function unpaid(me: AccountRow, id: unknown, road?: unknown) {
  const payment = paymentOf(Number(id));
  if (payment?.account !== me.id || payment.seller !== 'mall') throw new Refusal('订单不存在');
  if (payment.road) throw new Refusal('订单已支付');
  const offered = payment.amount ? payment.roads.split(',') : ['balance'];
  if (road && !offered.includes(String(road))) throw new Refusal('该订单不支持此支付方式');
  return payment;
}

function methods({ amount, roads }: Payment, account: number): PaymentMethod[] {
  const balance = mallMoney.balance(account);
  const short = balance < amount;
  const all: Record<Road, Omit<PaymentMethod, 'key'>> = {
    balance: {
      ...{ name: '账户余额', icon: '/images/payment/balance.png', disabled: short },
      desc: short ? '账户余额不足' : `可用余额 ¥${yuan(balance)}`,
      is_open_pay_password: 1,
      is_pay_password: Number(hasPayPassword(account)),
    },
    alipay: { name: '支付宝', desc: '', icon: '/images/payment/alipay.png' },
    wxpay: { name: '微信支付', desc: '', icon: '/images/payment/wxpay.png' },
    huodao: { name: '货到付款', desc: '收到商品后再付款', icon: '/images/payment/cash.png' },
  };
  return (roads.split(',') as Road[]).map((key) => ({ key, ...all[key] }));
}

mall('payment/get_payments', ({ me, query }): PaymentMethods => {
  const payment = unpaid(me, query.id);
  return { amount: yuan(payment.amount), list: methods(payment, me.id) };
});

mall('payment/pay_data', ({ me, query }): PayData => {
  const payment = unpaid(me, query.id, query.pay_type);
  if (query.pay_type === 'alipay') return { url: '/local/provider', body: alipayOrder(payment) };
  if (query.pay_type === 'wxpay') return { pay_type: 'app', ...wxpayOrder(payment) };
  return { order_amount: yuan(payment.amount), balance_amount: yuan(mallMoney.balance(me.id)) };
});

function checkPayPassword(me: AccountRow, typed: unknown) {
  if (!isPassword(String(typed), payPasswordOf(me.id))) throw new Refusal('支付密码错误');
}

mall('payment/pay_buy_balance', ({ me, body }) => {
  const payment = unpaid(me, body.id, 'balance');
  // Without a password nobody can be asked for one: they may still set it later.
  if (payment.amount && hasPayPassword(me.id)) checkPayPassword(me, body.pay_password);
  settle(payment, 'balance');
});

mall('payment/pay_buy_huodao', ({ me, query }) => settle(unpaid(me, query.id, 'huodao'), 'huodao'));

mall('member/verfiy_password', ({ me, body }) => checkPayPassword(me, body.pay_password));

mall('member/set_password', ({ me, body }) => {
  if (!/^\d{6}$/.test(body.pay_password)) throw new Refusal('请输入6位数字密码');
  if (body.pay_password !== body.verify_pay_password) throw new Refusal('两次输入的密码不一致');
  if (hasPayPassword(me.id)) throw new Refusal('您已设置过支付密码');
  insert('pay_passwords', { account: me.id, password: hashPassword(body.pay_password) });
});

/** Payment orders to try the panel with. */
mall('workshop/payment', ({ me, body }) => {
  const amounts = new Map([
    ['free', 0],
    ['short', mallMoney.balance(me.id) + 50_00],
  ]);
  const amount = amounts.get(body.road) ?? 39_90;
  const missing = amount - mallMoney.balance(me.id);
  if (body.road === 'balance' && missing > 0) mallMoney.change(me.id, missing, '余额充值');
  const roads: Road[] = ['balance', 'alipay', 'wxpay', 'huodao'];
  const { id } = newPayment({ account: me.id, kind: 'sample', title: '竹编收纳篮', amount, roads });
  return { id };
});
