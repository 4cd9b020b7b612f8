import './periods';
import { holdCash, payCash, refuseCash } from '../earning/cashOut';
import { earnedPurse, earnedBy } from '../earning/ledger';
import { accountByPhone, demo } from '../../base/accountRecords';
import { run, table } from '../../base/database';
import { daysAgo } from '../../base/days';
import { withoutNotices } from '../../community/notice';
import { centsText } from '@/resources/base/format';
import { EMPTY_PAYEE, type CashStatus, type Payee, type PayWay } from '@/resources/mall/earning/cashOut';
import type { Earning } from '@/resources/mall/earning/earning';

/** Past cash-outs: days ago, and the percentage of the free earnings at that time. */
const past: [days: number, percent: number, way: PayWay, status: CashStatus][] = [
  [23, 20, 'alipay', 2],
  [16, 15, 'bank', 3],
  [16, 15, 'bank', 2],
  [9, 10, 'auto', 2],
  [2, 12, 'wechat', 1],
  [1, 8, 'alipay', 0],
];

const payeesOf = ({ name, mobile }: { name: string; mobile: string }): Record<PayWay, Payee> => ({
  wechat: { ...EMPTY_PAYEE, name, mobile: `wx-${mobile.slice(-6)}` },
  alipay: { ...EMPTY_PAYEE, name, mobile },
  bank: { ...EMPTY_PAYEE, name, mobile: '6222021234567890123', bank_name: '工商银行和平路支行' },
  auto: EMPTY_PAYEE,
  balance: EMPTY_PAYEE,
});

/** Adds a past cash-out in its present status. */
export function askedBefore(
  as: Earning,
  person: { id: number; name: string; mobile: string },
  { days, cents, way, status }: { days: number; cents: number; way: PayWay; status: CashStatus },
) {
  const id = holdCash(as, person.id, centsText(cents), way, payeesOf(person)[way]);
  const asked = daysAgo(days);
  run('UPDATE mall_cash SET asked_at = ?, status = ? WHERE id = ?', asked, Number(status > 0), id);
  withoutNotices(() => {
    if (status === 2) payCash(id);
    if (status === 3) refuseCash(id, '银行卡号与开户人不符，请核对后重新申请');
  });
  run('UPDATE purse_log SET at = ? WHERE reference = ?', asked, `cash ${id}`);
}

table('', () => {
  const { id, name, phone } = accountByPhone(demo.resident)!;
  const person = { id, name, mobile: phone! };
  for (const captain of [id, accountByPhone(demo.owner)!.id])
    earnedPurse('community', 'free').change(captain, 186_40, '以前的团购');
  for (const as of ['share', 'bonus', 'region', 'stock', 'community'] as const)
    for (const [at, [days, percent, way, status]] of past.entries()) {
      const cents = Math.min(400_00, Math.floor((earnedBy(as, id).free * percent) / 100));
      if (cents) askedBefore(as, person, { days: days + at / 24, cents, way, status });
    }
});
