/*
 * Keeps each account's money in the `ecoFund` purse in cents, and answers calls in yuan. A
 * recharge takes two steps: `openRecharge` checks the chosen amount and creates a payment, and the
 * balance grows only when the `onPaid` handler runs for that payment. The calls for records and
 * spending read the entries of the same purse.
 */
import { accountByPhone, demo } from './accounts';
import { table } from './database';
import { Bare, own, Refusal } from './own';
import { newPayment, onPaid } from './payments';
import { alipayOrder, wxpayOrder } from './provider';
import { purse } from './purses';
import { timeChange } from '@/core/utils';
import type { Recharge, RechargeOffer, Withdrawal } from '@/resources/ecoFund';

/** Money for recyclables: recyclers buy it, and pay residents with it. */
export const ecoFund = purse('eco-fund', '余额不足');

const daysAgo = (days: number) => timeChange(Date.now() - days * 86_400_000);

table('', () => {
  const recycler = accountByPhone(demo.recycler)!.id;
  ecoFund.change(recycler, 200_00, 'recharge', '20261018000021', daysAgo(66));
  ecoFund.change(recycler, 50_00, 'recharge', '20261207000035', daysAgo(16));
  // Money that leaves the purse is negative. After these three entries the recycler has 200 + 50 -
  // 51.40 = 198.60 yuan.
  ecoFund.change(recycler, -51_40, 'withdrawal', '20261210000007', daysAgo(13));
});

own('/wxPay/balance', ({ me }) => new Bare(ecoFund.balance(me.id) / 100));

/**
 * `count` is the price in yuan, and `amount` is what gets credited; `openRecharge` keeps them
 * apart, so they may differ.
 */
const offers: RechargeOffer[] = [30, 50, 100, 200, 500, 1000].map((yuan) => ({ amount: yuan, count: yuan }));

own('/recycleOrder/getAmountList', () => offers);

function openRecharge(account: number, payMoney: unknown) {
  // "50" and 50 both match an offer. A missing amount becomes NaN, which equals nothing, and is
  // refused.
  const offer = offers.find(({ count }) => count === Number(payMoney));
  if (!offer) throw new Refusal('请选择充值金额');
  return newPayment({
    ...{ account, kind: 'eco-fund', seller: 'own', title: '环保金充值' },
    ...{ amount: offer.count * 100, reference: String(offer.amount * 100) },
  });
}

onPaid('eco-fund', ({ id, account, reference }) => {
  const now = timeChange(new Date());
  // "20261224000007", as a person can read it out.
  const number = now.slice(0, 10).replaceAll('-', '') + String(id).padStart(6, '0');
  // The credit comes from `reference`, where `openRecharge` put it in cents: "5000" for the offer
  // of 50 yuan.
  ecoFund.change(account, Number(reference), 'recharge', number, now);
});

own('/wxPay/pay', ({ me, body }) => new Bare(wxpayOrder(openRecharge(me.id, body.payMoney))));
own('/recycleOrder/payOrder', ({ me, body }) => alipayOrder(openRecharge(me.id, body.payMoney)));

const month = (body: Record<string, unknown>) => String(body.searchTime ?? '').slice(0, 7);

own('/recycle/getPayRecord', ({ me, body }): Recharge[] =>
  ecoFund
    .entries(me.id, 'recharge', month(body))
    .map(({ cents, reference, at }) => ({ money: cents / 100, orderId: reference, payTime: at })),
);

own('/recycle/getWithdrawRecord', ({ me, body }): Withdrawal[] =>
  ecoFund.entries(me.id, 'withdrawal', month(body)).map(({ cents, reference, at }) => ({
    ...{ money: -cents / 100, orderId: reference, withdrawTime: at, withdrawState: '1' },
  })),
);

/** "2024-3-7", as phones write a day. */
const dayOf = (text: string) =>
  text
    .split('-')
    .map((part) => part.padStart(2, '0'))
    .join('-');

own('/recycle/getexpendCount', ({ me, body }) => {
  const entries = ecoFund.entries(me.id, 'pickup paid', dayOf(String(body.startTime ?? '')));
  // Summed in cents and divided once, so that rounding errors don't pile up: entries of -300 and
  // -250 give 5.5.
  return entries.reduce((sum, { cents }) => sum - cents, 0) / 100;
});
