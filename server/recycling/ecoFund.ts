import * as v from 'valibot';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { table } from '../base/database';
import { newPayment, onPaid } from '../base/payments';
import { alipayOrder, wxpayOrder } from '../base/provider';
import { purse } from '../base/purses';
import { number, text } from '../base/shapes';
import { daysAgo } from '../base/days';
import { timeChange } from '@/resources/base/format';
import {
  ecoFundBalance,
  rechargeByAlipay,
  rechargeByWeixin,
  rechargeOffers,
  recharges,
  RECHARGES,
  spentSince,
  withdrawals,
} from '@/resources/recycling/ecoFund';

/** The money for recyclables (环保金): recyclers buy it, and pay residents with it. */
export const ecoFund = purse('eco-fund', '余额不足');

/** The number of a recharge or a withdrawal: its date and `lastDigits`, such as "20261224000007". */
const recordNumber = (at: string, lastDigits: number) =>
  at.slice(0, 10).replaceAll('-', '') + String(lastDigits).padStart(6, '0');

/** Adds a made-up recharge, or a withdrawal if `cents` are negative, `days` before the first start. */
export function addPastChange(account: number, cents: number, days: number, lastDigits: number) {
  const at = daysAgo(days);
  ecoFund.change(account, cents, cents > 0 ? 'recharge' : 'withdrawal', recordNumber(at, lastDigits), at);
}

// Only demo data: the tables of all purses are in `purses.ts`.
table('', () => {
  const recycler = accountByPhone(demo.recycler)!.id;
  addPastChange(recycler, 200_00, 66, 21);
  addPastChange(recycler, 50_00, 8, 35);
  addPastChange(recycler, -51_40, 6, 7);
});

answer(ecoFundBalance, ({ user }) => ecoFund.balance(user.id) / 100);

/** A recharge that costs `count` yuan adds `amount` yuan; here both are the same. */
const offers = RECHARGES.map((yuan) => ({ amount: yuan, count: yuan }));

answerAll(rechargeOffers, () => offers);

/** Opens the payment for a recharge; its `reference` has the cents that the recharge adds. */
function openRecharge(account: number, payMoney: number) {
  const offer = offers.find(({ count }) => count === payMoney);
  if (!offer) throw new Refusal('请选择充值金额');
  return newPayment({
    account,
    kind: 'eco-fund',
    seller: 'own',
    title: '环保金充值',
    amount: offer.count * 100,
    reference: String(offer.amount * 100),
  });
}

onPaid('eco-fund', ({ id, account, reference }) => {
  const now = timeChange(new Date());
  ecoFund.change(account, Number(reference), 'recharge', recordNumber(now, id), now);
});

const rechargeForm = v.object({ payMoney: number('请选择充值金额') });
answer(rechargeByWeixin, rechargeForm, ({ asked, user }) =>
  wxpayOrder(openRecharge(user.id, asked.payMoney)),
);
answer(rechargeByAlipay, rechargeForm, ({ asked, user }) =>
  alipayOrder(openRecharge(user.id, asked.payMoney)),
);

/** A month, such as "2026-12". */
const month = v.object({ searchTime: text(7) });

answer(recharges, month, ({ asked, user }) =>
  ecoFund
    .entries(user.id, 'recharge', asked.searchTime)
    .map(({ cents, reference, at }) => ({ money: cents / 100, orderId: reference, payTime: at })),
);

answer(withdrawals, month, ({ asked, user }) =>
  ecoFund.entries(user.id, 'withdrawal', asked.searchTime).map(({ cents, reference, at }) => ({
    money: -cents / 100,
    orderId: reference,
    withdrawTime: at,
    // "1": the money was paid out.
    withdrawState: '1',
  })),
);

/** Phones send dates like "2024-3-7"; records have "2024-03-07". */
const padDate = (date: string) =>
  date
    .split('-')
    .map((part) => part.padStart(2, '0'))
    .join('-');

/** Answers the yuan spent on one day: the app asks only for today. */
answer(spentSince, v.object({ startTime: text(10) }), ({ asked, user }) => {
  const day = padDate(asked.startTime);
  const payments = ecoFund.entries(user.id, 'pickup paid', day);
  // Payments are negative entries.
  return payments.reduce((sum, { cents }) => sum - cents, 0) / 100;
});
