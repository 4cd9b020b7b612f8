import './periods';
import { holdCash, payCash, refuseCash } from '../earning/cashOut';
import { earnedBy } from '../earning/ledger';
import { accountByPhone, demo } from '../../base/accounts';
import { run, table } from '../../base/database';
import { centsText, timeChange } from '@/resources/base/format';
import { nobody, type CashStatus, type PayWay } from '@/resources/mall/cashOut';
import type { EarnedAs } from '@/resources/mall/earning';

const DAY = 86_400_000;

/** How many days ago, and how large a part of what was free then, in percent. */
const past: [days: number, percent: number, way: PayWay, status: CashStatus][] = [
  [23, 20, 'alipay', 2],
  [16, 15, 'bank', 3],
  [16, 15, 'bank', 2],
  [9, 10, 'auto', 2],
  [2, 12, 'wechat', 1],
  [1, 8, 'alipay', 0],
];

const payees = {
  wechat: { ...nobody, name: '小梅', mobile: 'linxiaomei-88' },
  alipay: { ...nobody, name: '林晓梅', mobile: '13800000001' },
  bank: { ...nobody, name: '林晓梅', mobile: '6222021234567890123', bank_name: '工商银行和平路支行' },
  ...{ auto: nobody, balance: nobody },
};

table('', () => {
  const { id: account } = accountByPhone(demo.resident)!;
  for (const as of ['share', 'bonus', 'region', 'stock'] as EarnedAs[])
    for (const [at, [days, percent, way, status]] of past.entries()) {
      const cents = Math.min(400_00, Math.floor((earnedBy(as, account).free * percent) / 100));
      if (!cents) continue;
      const id = holdCash(as, account, centsText(cents), way, payees[way]);
      const asked = timeChange(Date.now() - days * DAY - at * 3600_000);
      run('UPDATE mall_cash SET asked_at = ?, status = ? WHERE id = ?', asked, Number(status > 0), id);
      if (status === 2) payCash(id);
      if (status === 3) refuseCash(id, '银行卡号与开户人不符，请核对后重新申请');
    }
});
