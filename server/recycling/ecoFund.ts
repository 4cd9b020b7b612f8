import { accountByPhone, demo, type AccountRow } from '../base/accounts';
import { table } from '../base/database';
import { Bare, own, Refusal, type Call } from '../base/own';
import { pageOf } from '../base/paging';
import { newPayment, onPaid } from '../base/payments';
import { alipayOrder, wxpayOrder } from '../base/provider';
import { purse } from '../base/purses';
import { timeChange } from '@/core/utils';
import type { Recharge, RechargeOffer, Withdrawal } from '@/resources/recycling/ecoFund';

/** Money for recyclables: recyclers buy it, and pay residents with it. */
export const ecoFund = purse('eco-fund', '余额不足');

/** "20261224000007": the number of a recharge or a withdrawal, as a person can read it out. */
const recordNumber = (at: string, count: number) =>
  at.slice(0, 10).replaceAll('-', '') + String(count).padStart(6, '0');

/** Money that was bought or withdrawn before the first start. */
export function pastChange(account: number, cents: number, daysAgo: number, count: number) {
  const at = timeChange(Date.now() - daysAgo * 86_400_000);
  ecoFund.change(account, cents, cents > 0 ? 'recharge' : 'withdrawal', recordNumber(at, count), at);
}

table('', () => {
  const recycler = accountByPhone(demo.recycler)!.id;
  pastChange(recycler, 200_00, 66, 21);
  pastChange(recycler, 50_00, 16, 35);
  pastChange(recycler, -51_40, 13, 7);
});

own('/wxPay/balance', ({ me }) => new Bare(ecoFund.balance(me.id) / 100));

const offers: RechargeOffer[] = [30, 50, 100, 200, 500, 1000].map((yuan) => ({ amount: yuan, count: yuan }));

own('/recycleOrder/getAmountList', () => offers);

function openRecharge(account: number, payMoney: unknown) {
  const offer = offers.find(({ count }) => count === Number(payMoney));
  if (!offer) throw new Refusal('请选择充值金额');
  return newPayment({
    ...{ account, kind: 'eco-fund', seller: 'own', title: '环保金充值' },
    ...{ amount: offer.count * 100, reference: String(offer.amount * 100) },
  });
}

onPaid('eco-fund', ({ id, account, reference }) => {
  const now = timeChange(new Date());
  ecoFund.change(account, Number(reference), 'recharge', recordNumber(now, id), now);
});

own('/wxPay/pay', ({ me, body }) => new Bare(wxpayOrder(openRecharge(me.id, body.payMoney))));
own('/recycleOrder/payOrder', ({ me, body }) => alipayOrder(openRecharge(me.id, body.payMoney)));

/** A page of what has changed a balance in a month. */
const entriesOf = (reason: string, { me, body, query }: Call & { me: AccountRow }) =>
  pageOf(ecoFund.entries(me.id, reason, String(body.searchTime ?? '').slice(0, 7)), query).list;

own('/recycle/getPayRecord', (call): Recharge[] =>
  entriesOf('recharge', call).map(({ cents, reference, at }) => ({
    ...{ money: cents / 100, orderId: reference, payTime: at },
  })),
);

own('/recycle/getWithdrawRecord', (call): Withdrawal[] =>
  entriesOf('withdrawal', call).map(({ cents, reference, at }) => ({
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
  const entries = ecoFund.entries(me.id, 'pickup paid', dayOf(String(body.startTime ?? '').slice(0, 10)));
  return entries.reduce((sum, { cents }) => sum - cents, 0) / 100;
});
