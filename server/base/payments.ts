import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { accountByPhone, demo, type AccountRow } from './accountRecords';
import { answer, answerAll, local, Refusal } from './answer';
import { insert, row, run, table, transaction } from './database';
import { pastPointChanges, pastRecharges, type PastChange } from './paymentSeeds';
import {
  alipayOrder,
  notifyMall,
  notifyOwn,
  readNotice,
  refundBill,
  wxpayOrder,
  type Bill,
  type Provider,
} from './provider';
import { purse } from './purses';
import { settings } from './settings';
import { id, phoneNumber, text, unread } from './shapes';
import { checkPassword, resetRateLimit, hashPassword } from './password';
import { dayIn } from './days';
import { centsText } from '@/resources/base/format';
import {
  checkPayPassword,
  openSamplePayment,
  payFromBalance,
  paymentMethods,
  paymentState,
  payOnDelivery,
  preparePayment,
  setPayPassword,
  updatePayPassword,
  type PaymentMethod,
} from '@/resources/base/payment';

/** The channels by which a payment is made; `huodao` is cash on delivery, or at a store's counter. */
export type PaymentChannel = 'balance' | 'huodao' | Provider;

/**
 * A payment order: one user pays it, once. Amounts are in cents. `no` is its number, `seller` the server that gets the
 * money: 'own' or 'mall'.
 */
export interface Payment extends Bill {
  id: number;
  account: number;
  /** The kind of thing that is paid for, which selects the `onPaid` handler; `reference` says which one it is. */
  kind: string;
  reference: string;
  /** The offered payment channels, separated by commas. */
  roads: string;
  /** The channel by which it was paid; null while it is unpaid. */
  road: PaymentChannel | null;
  paid_at: number | null;
}

// `refunds` has what was paid back of each payment; its `reference` names the reason, so that none is refunded twice.
table(
  `CREATE TABLE pay_passwords (account INTEGER PRIMARY KEY REFERENCES accounts, password TEXT NOT NULL);
  CREATE TABLE payments (
    id INTEGER PRIMARY KEY, no TEXT NOT NULL UNIQUE, seller TEXT NOT NULL,
    account INTEGER NOT NULL REFERENCES accounts, kind TEXT NOT NULL, reference TEXT NOT NULL, title TEXT NOT NULL,
    amount INTEGER NOT NULL CHECK (amount >= 0), roads TEXT NOT NULL, road TEXT, paid_at INTEGER
  );
  CREATE TABLE refunds (
    payment INTEGER NOT NULL REFERENCES payments, reference TEXT NOT NULL, cents INTEGER NOT NULL CHECK (cents >= 0),
    PRIMARY KEY (payment, reference)
  );`,
  // Runs once all files are loaded, so it can use the purses below.
  () => {
    const resident = accountByPhone(demo.resident)!.id;
    const addHistory = (target: typeof mallMoney, changes: PastChange[]) => {
      for (const [daysAgo, time, amount, reason] of changes)
        target.change(resident, amount, reason, paymentNo(), `${dayIn(-daysAgo)} ${time}:00`);
    };
    addHistory(mallMoney, pastRecharges);
    addHistory(mallPoints, pastPointChanges);
  },
);

/** A user's balance at the mall, in cents. */
export const mallMoney = purse('balance', '账户余额不足');

/** The mall's own points: a hundred take a yuan off an order. */
export const mallPoints = purse('mallPoints', '商城积分不足');

const payPasswordOf = (account: number) =>
  row<{ password: string }>('SELECT password FROM pay_passwords WHERE account = ?', account)?.password ??
  null;
export const hasPayPassword = (account: number) => payPasswordOf(account) !== null;

/** The values of a new payment; `roads` are the offered channels. */
type NewPayment = Pick<Payment, 'account' | 'kind' | 'title' | 'amount'> &
  Partial<Pick<Payment, 'seller' | 'reference'>> & { roads?: PaymentChannel[] };

const paymentNo = () => randomUUID().replaceAll('-', '');

/** Opens a payment order. For the mall's payments, the app opens its payment panel with the order's `id`. */
export function newPayment({ seller = 'mall', reference = '', roads, ...payment }: NewPayment): Payment {
  const channels = (roads ?? ['balance', 'alipay', 'wxpay']).join();
  return paymentOf(insert('payments', { ...payment, no: paymentNo(), seller, reference, roads: channels }))!;
}

export const paymentOf = (id: number) => row<Payment>('SELECT * FROM payments WHERE id = ?', id);

/**
 * Refunds `cents` of a payment by the channel by which it was paid. Each `reference` is refunded only once, and all
 * refunds together never exceed the payment. Call this in the transaction that causes the refund.
 */
export function refund(id: number, cents: number, reference: string) {
  transaction(() => {
    const { road, account, amount, title, no } = paymentOf(id)!;
    if (!road) throw new Refusal('订单未支付，无法退款');
    if (!run('INSERT OR IGNORE INTO refunds VALUES (?, ?, ?)', id, reference, cents).changes) return;
    const { sum, count } = row<{ sum: number; count: number }>(
      'SELECT sum(cents) AS sum, count(*) AS count FROM refunds WHERE payment = ?',
      id,
    )!;
    if (sum > amount) throw new Refusal('退款金额超过实付金额');
    // A payment in cash ('huodao') is refunded to the balance. The log of the balance recognises refunds by the hyphen.
    if (road === 'balance' || road === 'huodao')
      mallMoney.change(account, cents, `${title}退款`, `${no}-${count}`);
    else refundBill(no, cents);
  });
}

const paidHandlers = new Map<string, (payment: Payment) => void>();

/**
 * Registers what happens when a payment of this kind is paid. It runs once for each payment, in the transaction that
 * marks it as paid. If it throws a refusal, the payment fails, and the user keeps the money.
 */
export const onPaid = (kind: string, handle: (payment: Payment) => void) =>
  void paidHandlers.set(kind, handle);

const paymentChecks = new Map<string, (payment: Payment) => void>();

/**
 * Registers a check that refuses orders which can't be paid any more. It runs before the user chooses a payment method,
 * and again when the money comes.
 */
export const addPaymentCheck = (kind: string, check: (payment: Payment) => void) =>
  void paymentChecks.set(kind, check);

const counterChecks = new Map<string, (payment: Payment) => boolean>();

/** Registers which cash payments are made at a store's counter; all others are made at the door. */
export const addCounterCheck = (kind: string, isAtCounter: (payment: Payment) => boolean) =>
  void counterChecks.set(kind, isAtCounter);

/** Marks a payment as paid, takes the money if it comes from the balance, and runs the `onPaid` handler. */
export function completePayment(payment: Payment, road: PaymentChannel) {
  const { id, account, amount, title, no, kind } = payment;
  transaction(() => {
    const sql = 'UPDATE payments SET road = ?, paid_at = ? WHERE id = ? AND road IS NULL';
    if (!run(sql, road, Date.now(), id).changes) throw new Refusal('订单已支付');
    paymentChecks.get(kind)?.(payment);
    if (road === 'balance' && amount) mallMoney.change(account, -amount, title, no);
    paidHandlers.get(kind)?.(paymentOf(id)!);
  });
}

const signedNotice = v.object({ notice: text(500), sign: text() });

// Alipay and WeChat Pay (`provider.ts`) notify the server that gets the money, once the user has paid.
for (const notify of [notifyOwn, notifyMall])
  answerAll(notify, signedNotice, ({ asked }) => {
    const { no, amount, provider } = readNotice(asked);
    const payment = row<Payment>('SELECT * FROM payments WHERE no = ?', no);
    if (!payment || payment.amount !== amount) throw new Refusal('订单不存在');
    // The provider may send the same notice twice. If the order was paid through another channel meanwhile,
    // `completePayment` refuses the second payment.
    if (payment.road !== provider) completePayment(payment, provider);
  });

/** An unpaid payment order of this user; refuses if it can't be paid, or not by the channel `road`. */
function findUnpaid(user: AccountRow, id: number, road?: string) {
  const payment = paymentOf(id);
  // Payments to the own server only go through Alipay or WeChat Pay, and never use these calls.
  if (payment?.account !== user.id || payment.seller !== 'mall') throw new Refusal('订单不存在');
  if (payment.road) throw new Refusal('订单已支付');
  paymentChecks.get(payment.kind)?.(payment);
  // If nothing is to be paid, the app completes the order as a payment from the balance.
  const channels = payment.amount ? payment.roads.split(',') : ['balance'];
  if (road && !channels.includes(road)) throw new Refusal('该订单不支持此支付方式');
  return payment;
}

function methodsFor(payment: Payment, account: number): PaymentMethod[] {
  const { amount, roads, kind } = payment;
  const balance = mallMoney.balance(account);
  const isShort = balance < amount;
  const all: Record<PaymentChannel, Omit<PaymentMethod, 'key'>> = {
    balance: {
      name: '账户余额',
      icon: '/images/payment/balance.png',
      disabled: isShort,
      desc: isShort ? '账户余额不足' : `可用余额 ¥${centsText(balance)}`,
      // The app asks for the pay password; `is_pay_password` tells whether the user has set one.
      is_open_pay_password: 1,
      is_pay_password: Number(hasPayPassword(account)),
    },
    alipay: { name: '支付宝', desc: '', icon: '/images/payment/alipay.png' },
    wxpay: { name: '微信支付', desc: '', icon: '/images/payment/wxpay.png' },
    huodao: {
      ...(counterChecks.get(kind)?.(payment)
        ? { name: '到店付款', desc: '取货时在门店付款' }
        : { name: '货到付款', desc: '收到商品后再付款' }),
      icon: '/images/payment/cash.png',
    },
  };
  return (roads.split(',') as PaymentChannel[]).map((key) => ({ key, ...all[key] }));
}

/** The id of a payment order. */
const paymentId = v.object({ id: id() });

answer(paymentState, paymentId, ({ asked, user }) => {
  const payment = paymentOf(asked.id);
  return { is_pay: payment?.account === user.id && payment.road ? (1 as const) : (0 as const) };
});

answer(paymentMethods, paymentId, ({ asked, user }) => {
  const payment = findUnpaid(user, asked.id);
  return { amount: centsText(payment.amount), list: methodsFor(payment, user.id) };
});

/** Answers what the app needs for the chosen channel (`pay_type`): the provider's order, or amount and balance. */
answer(preparePayment, v.object({ id: id(), pay_type: text() }), ({ asked: { id, pay_type }, user }) => {
  const payment = findUnpaid(user, id, pay_type);
  if (pay_type === 'alipay') return { url: '/local/provider', body: alipayOrder(payment) };
  // The app only opens WeChat Pay if the answer's `pay_type` is 'app'.
  if (pay_type === 'wxpay') return { pay_type: 'app', ...wxpayOrder(payment) };
  return { order_amount: centsText(payment.amount), balance_amount: centsText(mallMoney.balance(user.id)) };
});

/** All wrong pay passwords of a user count together, whichever page they are typed on. */
const rateLimitKey = ({ id }: AccountRow) => `pay ${id}`;

async function requirePassword(user: AccountRow, typed: string) {
  const { right, refused } = await checkPassword(rateLimitKey(user), typed, () => payPasswordOf(user.id));
  if (refused) throw new Refusal('支付密码错误次数过多，请十分钟后再试', 429);
  if (!right) throw new Refusal('支付密码错误');
}

answer(
  payFromBalance,
  v.object({ id: id(), pay_password: text(), is_need_pay_password: unread }),
  async ({ asked, user }) => {
    const payment = findUnpaid(user, asked.id, 'balance');
    // Users who haven't set a pay password yet pay without one.
    if (payment.amount && hasPayPassword(user.id)) await requirePassword(user, asked.pay_password);
    completePayment(payment, 'balance');
  },
);

answer(payOnDelivery, paymentId, ({ asked, user }) =>
  completePayment(findUnpaid(user, asked.id, 'huodao'), 'huodao'),
);

answer(checkPayPassword, v.object({ pay_password: text() }), ({ asked, user }) =>
  requirePassword(user, asked.pay_password),
);

const newPasswordForm = v.object({
  pay_password: v.pipe(text(), v.regex(/^\d{6}$/, '请输入6位数字密码')),
  verify_pay_password: text(),
});

/** The new pay password, if it was typed the same twice. */
function readNewPassword({ pay_password, verify_pay_password }: v.InferOutput<typeof newPasswordForm>) {
  if (pay_password !== verify_pay_password) throw new Refusal('两次输入的密码不一致');
  return pay_password;
}

answer(setPayPassword, newPasswordForm, async ({ asked, user }) => {
  const password = await hashPassword(readNewPassword(asked));
  if (hasPayPassword(user.id)) throw new Refusal('您已设置过支付密码');
  insert('pay_passwords', { account: user.id, password });
  return '设置成功';
});

const passwordChangeForm = v.object({ ...newPasswordForm.entries, old_pay_password: text() });

answer(updatePayPassword, passwordChangeForm, async ({ asked, user }) => {
  const password = readNewPassword(asked);
  if (!hasPayPassword(user.id)) throw new Refusal('您尚未设置支付密码');
  await requirePassword(user, asked.old_pay_password);
  run('UPDATE pay_passwords SET password = ? WHERE account = ?', await hashPassword(password), user.id);
  return '修改成功';
});

/**
 * Simulates the customer service, which resets a forgotten pay password:
 * `curl -d phone=13800000001 …/local/pay-password`
 */
local(
  '/local/pay-password',
  v.object({ phone: phoneNumber() }),
  ({ phone }) => {
    const account = accountByPhone(phone);
    if (!account) throw new Refusal('用户不存在', 404);
    resetRateLimit(rateLimitKey(account));
    return run('DELETE FROM pay_passwords WHERE account = ?', account.id).changes;
  },
  { bare: true },
);

/**
 * Opens a payment order, to try the payment panel with. This can add money to the user's balance, so the call exists
 * only where the workshop does.
 */
if (settings.widgets)
  answer(openSamplePayment, v.object({ road: text() }), ({ asked: { road }, user }) => {
    // `road` is a channel, or one of these special cases: nothing to pay, and more than the balance.
    const amounts = new Map([
      ['free', 0],
      ['short', mallMoney.balance(user.id) + 50_00],
    ]);
    const amount = amounts.get(road) ?? 39_90;
    const missing = amount - mallMoney.balance(user.id);
    // A sample payment from the balance has to succeed.
    if (road === 'balance' && missing > 0) mallMoney.change(user.id, missing, '余额充值');
    const roads: PaymentChannel[] = ['balance', 'alipay', 'wxpay', 'huodao'];
    const { id } = newPayment({ account: user.id, kind: 'sample', title: '竹编收纳篮', amount, roads });
    return { id };
  });
