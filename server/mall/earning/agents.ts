import { earnOn } from './commission';
import { peopleAbove } from '../people/referral';
import { accountByPhone, demo } from '../../base/accounts';
import { insert, rows, table } from '../../base/database';
import { COUNTY } from '../../town/town';
import { timeChange } from '@/resources/base/format';
import type { EarnedAs } from '@/resources/mall/earning';

/** Captains of a team, agents of a region, and shareholders. `status` 0 waits for the office, 1 is one, 2 was refused. */
interface AgentRow {
  earned_as: Exclude<EarnedAs, 'share'>;
  account: number;
  status: 0 | 1 | 2;
  level: number;
  /** An agent's region, by its official code. */
  region: number;
  name: string;
  mobile: string;
  applied_at: string;
  answered_at: string;
  reason: string;
}

table(
  `CREATE TABLE mall_agents (
    earned_as TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts, status INTEGER NOT NULL,
    level INTEGER NOT NULL DEFAULT 0, region INTEGER NOT NULL DEFAULT 0, name TEXT NOT NULL, mobile TEXT NOT NULL,
    applied_at TEXT NOT NULL, answered_at TEXT NOT NULL DEFAULT '', reason TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (earned_as, account)
  );`,
  () => {
    const { id: account, name, phone: mobile } = accountByPhone(demo.resident)!;
    const since = timeChange(Date.now() - 60 * 86_400_000);
    for (const earned_as of ['bonus', 'region', 'stock'])
      insert('mall_agents', {
        ...{ earned_as, account, name, mobile, status: 1, applied_at: since, answered_at: since },
        region: earned_as === 'region' ? COUNTY : 0,
      });
  },
);

/** In hundredths of a percent. */
const RATES = { bonus: 200, region: 100 };

const agentsOf = (as: AgentRow['earned_as']) =>
  rows<AgentRow>('SELECT * FROM mall_agents WHERE earned_as = ? AND status = 1', as);

earnOn('bonus', ({ account }) => {
  const above = peopleAbove(account);
  return agentsOf('bonus')
    .filter((captain) => above.includes(captain.account))
    .map((captain) => ({ account: captain.account, rate: RATES.bonus }));
});

/** The code of a region begins with those of the regions that it lies in. */
earnOn('region', ({ region }) =>
  agentsOf('region')
    .filter((agent) => String(region ?? '').startsWith(String(agent.region)))
    .map(({ account }) => ({ account, rate: RATES.region })),
);
