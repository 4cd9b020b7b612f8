import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { storesServedBy } from '../orders/clerks';
import { addCounterSale, orderAtCounter, takenOf } from './counterSale';
import { placeOf } from './place';
import { storeOf } from '../goods/store';
import { findOrder } from '../orderRecords';
import { join } from '../plugins';
import { codeFor } from '../scene';
import { onNewPassword, type AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, run, table, transaction } from '../../base/database';
import { settle } from '../../base/payments';
import { id, maybe, text } from '../../base/shapes';
import { countWrong, endRest, isResting } from '../../base/password';
import { centsText, minuteText, timeChange } from '@/resources/base/format';
import {
  PAY_CODE_HELD,
  PAY_CODE_LIVES,
  payCode,
  payCodeState,
  payerOf,
  sumFault,
  sumOf,
  takenBefore,
  takePayment,
  type PaidThere,
} from '@/resources/mall/counter/counterPay';

/** Members show a code at the counter, and a clerk takes the money off their balance. */
const sign = 'teller';
addCounterSale({ sign });
join({
  menu: () => [
    { name: '付款码', picture: 'pay-code', page: '/plugins/teller/index/index', group: 'shops', place: 10 },
  ],
});

interface CodeRow {
  code: string;
  account: number;
  until: number;
  /** As long as a clerk who has scanned it may still be typing the sum. */
  held: number;
  /** What was paid with it; null until then. */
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

// One may still be shown on somebody else's phone.
onNewPassword((account) =>
  run(
    'UPDATE mall_pay_codes SET until = ?1, held = ?1 WHERE account = ?2 AND order_id IS NULL AND until > ?1',
    Date.now(),
    account,
  ),
);

const shown = (root: string, { code, until }: Pick<CodeRow, 'code' | 'until'>) => ({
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
    const unused = 'account = ? AND order_id IS NULL';
    const held = row<CodeRow>(`SELECT * FROM mall_pay_codes WHERE ${unused} AND held > ?`, user.id, now);
    if (held) return shown(root, held);
    run(`DELETE FROM mall_pay_codes WHERE ${unused} AND until <= ?`, user.id, now);
    // A clerk may have scanned it a moment ago, and reads why it is over.
    run(`UPDATE mall_pay_codes SET until = ? WHERE ${unused}`, now, user.id);
    let code: string;
    do code = String(randomInt(10 ** 11, 10 ** 12));
    while (findCode(code));
    const until = now + PAY_CODE_LIVES;
    insert('mall_pay_codes', { code, account: user.id, until });
    return shown(root, { code, until });
  }),
);

/** It is typed in fours, as it is shown. */
const digits = v.pipe(
  text(30),
  v.transform((typed) => typed.replace(/\s/g, '')),
);

function paidWith(id: number): PaidThere {
  const order = findOrder(id)!;
  return {
    price: centsText(order.total),
    shop_name: storeOf(takenOf(order).store)!.name,
    pay_time: minuteText(order.created_at),
    order_id: id,
    is_refund: order.cancel_status === 1 ? 1 : 0,
  };
}

/** What a clerk has taken by a code. */
function takenBy(clerk: AccountRow, order: number) {
  if (takenOf(findOrder(order)!).clerk !== clerk.id)
    throw new Refusal('该付款码已使用，请顾客刷新后重新扫码');
  const paid = paidWith(order);
  if (paid.is_refund) throw new Refusal(`收到的${paid.price}元已退回顾客`);
  return paid;
}

answer(payCodeState, v.object({ pay_code: digits }), ({ asked, user }) => {
  const code = findCode(asked.pay_code);
  if (code?.account !== user.id) throw new Refusal('付款码不存在', 404);
  if (code.order_id) return { is_use: 1 as const, ...paidWith(code.order_id) };
  if (code.until <= Date.now()) throw new Refusal('付款码已失效，请刷新');
  return { is_use: 0 as const };
});

const guesses = (clerk: AccountRow) => `pay code ${clerk.id}`;

/** A code that a clerk has scanned or typed, with the stores where they stand. Unknown ones may be guesses. */
function scanned(clerk: AccountRow, typed: string) {
  const stores = storesServedBy(clerk);
  if (!stores.length) throw new Refusal('您不是核销员，不能收款', 403);
  if (isResting(guesses(clerk))) throw new Refusal('付款码错误次数过多，请十分钟后再试', 429);
  const code = findCode(typed);
  if (!code) {
    // The barcode of some goods, scanned by mistake, is no guess.
    if (/^\d{12}$/.test(typed)) countWrong(guesses(clerk));
    throw new Refusal('付款码不存在，请核对后重新输入', 404);
  }
  if (code.account === clerk.id) throw new Refusal('不能向自己收款', 403);
  if (!code.order_id && code.until <= Date.now()) throw new Refusal('付款码已失效，请顾客刷新后重新扫码');
  const payer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', code.account)!;
  return { code, payer, stores };
}

answer(payerOf, v.object({ pay_code: digits }), ({ asked, user }) => {
  const { code, payer, stores } = scanned(user, asked.pay_code);
  const taken = code.order_id ? takenBy(user, code.order_id) : undefined;
  const held = Date.now() + PAY_CODE_HELD;
  run(
    'UPDATE mall_pay_codes SET held = ?, until = max(until, ?) WHERE code = ? AND held = 0',
    held,
    held,
    code.code,
  );
  return { avatar: payer.headerimg ?? '', nickname: payer.name, place: placeOf(stores), taken };
});

const taking = v.object({ pay_code: digits, price: text(20), store_id: maybe(id()) });
answer(takePayment, taking, ({ asked, user }) => {
  const { code, payer, stores } = scanned(user, asked.pay_code);
  const fault = sumFault(asked.price);
  if (fault) throw new Refusal(fault);
  const cents = sumOf(asked.price);
  // They may not have heard that it went through.
  if (code.order_id) throw new Refusal(takenBefore(takenBy(user, code.order_id)));
  // The page names the store that it shows: on another phone they may have moved on since.
  const at = asked.store_id || placeOf(stores).store?.id;
  const store = stores.find(({ id }) => id === at);
  if (!store) throw new Refusal('请选择收款门店');
  const order = transaction(() => {
    const payment = orderAtCounter(sign, payer, { store: store.id, cents, clerk: user.id });
    settle(payment, 'balance');
    const [id] = JSON.parse(payment.reference) as [number];
    run('UPDATE mall_pay_codes SET order_id = ? WHERE code = ?', id, code.code);
    return id;
  });
  endRest(guesses(user));
  return paidWith(order);
});
