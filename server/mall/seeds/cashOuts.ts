// Adds the demo resident's earnings first: they are cashed out here.
import './periods';
import { holdCash, payCash, refuseCash } from '../earning/cashOut';
import { earnedPurse, earnedBy } from '../earning/ledger';
import { accountByPhone, demo } from '../../base/accountRecords';
import { run, table } from '../../base/database';
import { daysAgo } from '../../base/days';
import { withoutNotices } from '../../community/notice';
import { centsText } from '@/resources/base/format';
import {
  APPROVED,
  EMPTY_PAYEE,
  PAID,
  REFUSED,
  TO_REVIEW,
  type CashStatus,
  type Payee,
  type PayWay,
} from '@/resources/mall/earning/cashOut';
import type { Earning } from '@/resources/mall/earning/earning';

/**
 * Cash-outs (提现) that the demo resident has asked for: how many days ago, and for what percentage of the earnings that
 * were available then.
 */
const pastCashOuts: [days: number, percent: number, way: PayWay, status: CashStatus][] = [
  [23, 20, 'alipay', PAID],
  [16, 15, 'bank', REFUSED],
  [16, 15, 'bank', PAID],
  [9, 10, 'auto', PAID],
  [2, 12, 'wechat', APPROVED],
  [1, 8, 'alipay', TO_REVIEW],
];

/**
 * The accounts to which a person's earnings are paid; some ways need none. `mobile` is the number of the account, such
 * as that of a bank card.
 */
const payeesOf = ({ name, mobile }: { name: string; mobile: string }): Record<PayWay, Payee> => ({
  wechat: { ...EMPTY_PAYEE, name, mobile: `wx-${mobile.slice(-6)}` },
  alipay: { ...EMPTY_PAYEE, name, mobile },
  bank: { ...EMPTY_PAYEE, name, mobile: '6222021234567890123', bank_name: '工商银行和平路支行' },
  auto: EMPTY_PAYEE,
  balance: EMPTY_PAYEE,
});

/** Adds a cash-out that a person asked for `days` days ago, for money that they have earned in this role. */
export function addPastCashOut(
  role: Earning,
  person: { id: number; name: string; mobile: string },
  { days, cents, way, status }: { days: number; cents: number; way: PayWay; status: CashStatus },
) {
  // Asks for the cash-out, which takes its amount from the available earnings.
  const id = holdCash(role, person.id, centsText(cents), way, payeesOf(person)[way]);
  const asked = daysAgo(days);
  // `payCash` only pays approved cash-outs.
  const approval = status === TO_REVIEW ? TO_REVIEW : APPROVED;
  run('UPDATE mall_cash SET asked_at = ?, status = ? WHERE id = ?', asked, approval, id);
  withoutNotices(() => {
    if (status === PAID) payCash(id);
    if (status === REFUSED) refuseCash(id, '银行卡号与开户人不符，请核对后重新申请');
  });
  run('UPDATE purse_log SET at = ? WHERE reference = ?', asked, `cash ${id}`);
}

table('', () => {
  const { id, name, phone } = accountByPhone(demo.resident)!;
  const person = { id, name, mobile: phone! };
  // The demo resident and the demo station owner are captains of group buys, and have earned money there that can be
  // cashed out ('free').
  for (const captain of [id, accountByPhone(demo.owner)!.id])
    earnedPurse('community', 'free').change(captain, 186_40, '以前的团购');
  for (const role of ['share', 'bonus', 'region', 'stock', 'community'] as const)
    for (const [index, [days, percent, way, status]] of pastCashOuts.entries()) {
      // Stays below the 500 yuan that a user can cash out per day.
      const cents = Math.min(400_00, Math.floor((earnedBy(role, id).free * percent) / 100));
      // `index / 24`: no two cash-outs have the same time.
      if (cents) addPastCashOut(role, person, { days: days + index / 24, cents, way, status });
    }
});
