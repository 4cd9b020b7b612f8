import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { storesServedBy } from '../orders/clerks';
import { addCounterSale, orderAtCounter, counterPaymentOf } from './counterSale';
import { storeChoiceOf } from './place';
import { storeOf } from '../goods/store';
import { findOrder } from '../orderRecords';
import { join } from '../plugins';
import { codeFor } from '../scene';
import { onNewPassword, type AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, run, table, transaction } from '../../base/database';
import { completePayment } from '../../base/payments';
import { id, maybe, text } from '../../base/shapes';
import { countWrongTry, resetRateLimit, isRateLimited } from '../../base/password';
import { centsText, minuteText, timeChange } from '@/resources/base/format';
import {
  SCANNED_CODE_TTL,
  PAY_CODE_TTL,
  payCode,
  payCodeState,
  payerOf,
  paymentAmountFault,
  parseAmount,
  alreadyPaidText,
  takePayment,
  type CounterPayment,
} from '@/resources/mall/counter/counterPay';

/** Users show a pay code at the counter, and a clerk takes the money from their balance. */
const sign = 'teller';
addCounterSale({ sign });
join({
  menu: () => [
    { name: '付款码', picture: 'pay-code', page: '/plugins/teller/index/index', group: 'shops', place: 10 },
  ],
});

/** A pay code. Its times are in milliseconds since 1970. */
interface CodeRow {
  code: string;
  account: number;
  /** Until when the code is valid. */
  until: number;
  /** Until when the code is reserved, so that a clerk who has scanned it can enter the amount; 0 before the scan. */
  held: number;
  /** The order that was paid with the code; null until then. */
  order_id: number | null;
}

table(
  `CREATE TABLE mall_pay_codes (
    code TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, until INTEGER NOT NULL,
    held INTEGER NOT NULL DEFAULT 0,
    order_id INTEGER REFERENCES mall_orders
  );
  CREATE INDEX mall_pay_codes_of ON mall_pay_codes (account);`,
);

const findCode = (code: string) => row<CodeRow>('SELECT * FROM mall_pay_codes WHERE code = ?', code);

// After a new password, codes shown on other phones are invalid, and clerks who have scanned them can't use them.
onNewPassword((account) =>
  run(
    'UPDATE mall_pay_codes SET until = ?1, held = ?1 WHERE account = ?2 AND order_id IS NULL AND until > ?1',
    Date.now(),
    account,
  ),
);

/**
 * A pay code with its QR picture, which opens the clerk's payment page while the code is valid. `root` is the address
 * of this server.
 */
const shownCode = (root: string, { code, until }: Pick<CodeRow, 'code' | 'until'>) => ({
  pay_code: code,
  file_path: codeFor(
    root,
    { path: 'plugins/clerk/charge/charge', data: { pay_code: code } },
    timeChange(until),
  ),
  expiry_date: Math.floor(until / 1000),
  left: until - Date.now(),
});

answer(payCode, ({ user, root }) =>
  transaction(() => {
    const now = Date.now();
    const unusedSql = 'account = ? AND order_id IS NULL';
    const reserved = row<CodeRow>(
      `SELECT * FROM mall_pay_codes WHERE ${unusedSql} AND held > ?`,
      user.id,
      now,
    );
    // A clerk has scanned this code, and is entering the amount: the user keeps it.
    if (reserved) return shownCode(root, reserved);
    run(`DELETE FROM mall_pay_codes WHERE ${unusedSql} AND until <= ?`, user.id, now);
    // The code that was valid until now is kept as expired: a clerk who still scans it is told that it has expired.
    run(`UPDATE mall_pay_codes SET until = ? WHERE ${unusedSql}`, now, user.id);
    let code: string;
    do code = String(randomInt(10 ** 11, 10 ** 12));
    while (findCode(code));
    const until = now + PAY_CODE_TTL;
    insert('mall_pay_codes', { code, account: user.id, until });
    return shownCode(root, { code, until });
  }),
);

/** Clerks may type the code with blanks, as it is shown. */
const typedCode = v.pipe(
  text(30),
  v.transform((typed) => typed.replace(/\s/g, '')),
);

/** The payment that was stored as this order. */
function paymentDetails(id: number): CounterPayment {
  const order = findOrder(id)!;
  return {
    price: centsText(order.total),
    shop_name: storeOf(counterPaymentOf(order).store)!.name,
    pay_time: minuteText(order.created_at),
    order_id: id,
    // Cancelling a paid order refunds it.
    is_refund: order.cancel_status === 1 ? 1 : 0,
  };
}

/** The payment that this clerk has already taken with a code; refuses other clerks. */
function earlierPayment(clerk: AccountRow, order: number) {
  if (counterPaymentOf(findOrder(order)!).clerk !== clerk.id)
    throw new Refusal('该付款码已使用，请顾客刷新后重新扫码');
  const paid = paymentDetails(order);
  if (paid.is_refund) throw new Refusal(`收到的${paid.price}元已退回顾客`);
  return paid;
}

// The user's phone asks again and again whether a clerk has taken the payment.
answer(payCodeState, v.object({ pay_code: typedCode }), ({ asked, user }) => {
  const code = findCode(asked.pay_code);
  if (code?.account !== user.id) throw new Refusal('付款码不存在', 404);
  if (code.order_id) return { is_use: 1 as const, ...paymentDetails(code.order_id) };
  if (code.until <= Date.now()) throw new Refusal('付款码已失效，请刷新');
  return { is_use: 0 as const };
});

const rateLimitKey = (clerk: AccountRow) => `pay code ${clerk.id}`;

/**
 * The code that a clerk has scanned or typed, with its owner and the clerk's stores. Refuses unknown codes, which count
 * as guesses, and expired ones. A code that was already used is answered, too: the callers check its `order_id`.
 */
function checkCode(clerk: AccountRow, typed: string) {
  const stores = storesServedBy(clerk);
  if (!stores.length) throw new Refusal('您不是核销员，不能收款', 403);
  if (isRateLimited(rateLimitKey(clerk))) throw new Refusal('付款码错误次数过多，请十分钟后再试', 429);
  const code = findCode(typed);
  if (!code) {
    // Only codes of the right length count as guesses, not the barcode of some goods scanned by mistake.
    if (/^\d{12}$/.test(typed)) countWrongTry(rateLimitKey(clerk));
    throw new Refusal('付款码不存在，请核对后重新输入', 404);
  }
  if (code.account === clerk.id) throw new Refusal('不能向自己收款', 403);
  if (!code.order_id && code.until <= Date.now()) throw new Refusal('付款码已失效，请顾客刷新后重新扫码');
  const payer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', code.account)!;
  return { code, payer, stores };
}

answer(payerOf, v.object({ pay_code: typedCode }), ({ asked, user }) => {
  const { code, payer, stores } = checkCode(user, asked.pay_code);
  const alreadyPaid = code.order_id ? earlierPayment(user, code.order_id) : undefined;
  // Reserves the code while the clerk enters the amount. This works only once, so that it can't be prolonged forever.
  const reservedUntil = Date.now() + SCANNED_CODE_TTL;
  run(
    'UPDATE mall_pay_codes SET held = ?, until = max(until, ?) WHERE code = ? AND held = 0',
    reservedUntil,
    reservedUntil,
    code.code,
  );
  // `place` has the store where the clerk takes payments now, and the stores that the clerk can choose from.
  return {
    avatar: payer.headerimg ?? '',
    nickname: payer.name,
    place: storeChoiceOf(stores),
    taken: alreadyPaid,
  };
});

const paymentForm = v.object({ pay_code: typedCode, price: text(20), store_id: maybe(id()) });
answer(takePayment, paymentForm, ({ asked, user }) => {
  const { code, payer, stores } = checkCode(user, asked.pay_code);
  const fault = paymentAmountFault(asked.price);
  if (fault) throw new Refusal(fault);
  const cents = parseAmount(asked.price);
  // An earlier request may have arrived while its answer was lost: the clerk is told of that payment.
  if (code.order_id) throw new Refusal(alreadyPaidText(earlierPayment(user, code.order_id)));
  // The page sends the store that it shows: the clerk may have chosen another one since on another phone.
  const storeId = asked.store_id || storeChoiceOf(stores).store?.id;
  const store = stores.find(({ id }) => id === storeId);
  if (!store) throw new Refusal('请选择收款门店');
  const paidOrder = transaction(() => {
    const payment = orderAtCounter(sign, payer, { store: store.id, cents, clerk: user.id });
    completePayment(payment, 'balance');
    // The reference of a payment has the ids of its orders.
    const [orderId] = JSON.parse(payment.reference) as [number];
    run('UPDATE mall_pay_codes SET order_id = ? WHERE code = ?', orderId, code.code);
    return orderId;
  });
  resetRateLimit(rateLimitKey(user));
  return paymentDetails(paidOrder);
});
