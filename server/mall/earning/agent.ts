import * as v from 'valibot';
import { cashSetting } from './cashOut';
import { distributorOf, isClosed } from './distributor';
import { earnedBy } from './ledger';
import { simulatedStepForAll } from '../simulatedOffice';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { phoneNumber, text } from '../../base/shapes';
import { COUNTY } from '../../town/town';
import { daysAgo } from '../../base/days';
import { notifyOfDecision } from '../../community/notice';
import { centsText, timeChange } from '@/resources/base/format';
import type { Agent, AgentAs } from '@/resources/mall/earning/agent';
import { shareStatus } from '@/resources/mall/earning/distributor';
import type { EarnedAs } from '@/resources/mall/earning/earning';

/** "up" is the application of a region's agent for the next larger region. */
type AppliedAs = AgentAs | 'up';

/** Values for the `status` of an agent or applicant. */
export const APPLIED = 0;
export const ACCEPTED = 1;
export const REFUSED = 2;

/** A captain of a team, an agent of a region or a shareholder, or an application to become one. */
interface AgentRow {
  id: number;
  /** What the user is or wants to be: 'bonus' is a captain, 'region' an agent of a region, 'stock' a shareholder. */
  earned_as: AppliedAs;
  account: number;
  status: typeof APPLIED | typeof ACCEPTED | typeof REFUSED;
  /** The official code of the region; 0 for captains and shareholders. */
  region: number;
  name: string;
  mobile: string;
  applied_at: string;
  answered_at: string;
  reason: string;
}

table(
  `CREATE TABLE mall_agents (
    id INTEGER PRIMARY KEY, earned_as TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    status INTEGER NOT NULL, region INTEGER NOT NULL DEFAULT 0, name TEXT NOT NULL, mobile TEXT NOT NULL,
    applied_at TEXT NOT NULL, answered_at TEXT NOT NULL DEFAULT '', reason TEXT NOT NULL DEFAULT '',
    UNIQUE (earned_as, account)
  );
  CREATE UNIQUE INDEX mall_agents_of ON mall_agents (region) WHERE earned_as = 'region' AND status = 1;`,
  () => {
    const { id: account, name, phone: mobile } = accountByPhone(demo.resident)!;
    const since = daysAgo(60);
    for (const earned_as of ['bonus', 'region', 'stock'])
      insert('mall_agents', {
        earned_as,
        account,
        name,
        mobile,
        status: ACCEPTED,
        applied_at: since,
        answered_at: since,
        region: earned_as === 'region' ? COUNTY : 0,
      });
  },
);

// When two accounts become one, an accepted record counts before one that waits, and that before a refused one. The
// record of a region takes along the application for a larger one.
onAccountsMerged((from, into) => {
  run(
    `DELETE FROM mall_agents AS mine WHERE account = ? AND earned_as <> 'up' AND EXISTS (
       SELECT 1 FROM mall_agents AS better WHERE account = ? AND better.earned_as = mine.earned_as
       AND instr('102', better.status) < instr('102', mine.status)
     )`,
    into,
    from,
  );
  if (applicationOf('region', into))
    run(`DELETE FROM mall_agents WHERE account = ? AND earned_as IN ('region', 'up')`, from);
});

export const applicationOf = (as: AppliedAs, account: number) =>
  row<AgentRow>('SELECT * FROM mall_agents WHERE earned_as = ? AND account = ?', as, account);

/** Accepted agents, as a table in SQL. Those who aren't distributors any more don't count. */
const AGENTS_SQL = `(
  SELECT mall_agents.*, distributor.level FROM mall_agents
  JOIN mall_distributors AS distributor ON distributor.account = mall_agents.account
  WHERE mall_agents.status = 1 AND distributor.status = 1
)`;

/**
 * The agents of one type who earn. For a single order, only those whose `key` is `among` some values; without a `key`,
 * all of them, for the bonus of a whole period.
 */
export function earningAgents(as: AgentAs, key?: 'account' | 'region', among: number[] = []) {
  // Once the scheme is closed, new orders bring nothing. Shareholders still share what earlier orders of the period
  // have brought.
  if (key && isClosed()) return [];
  const [condition, ...values] = key
    ? [`${key} IN (SELECT value FROM json_each(?))`, JSON.stringify(among)]
    : ['TRUE'];
  return rows<{ account: number; level: number }>(
    `SELECT account, level FROM ${AGENTS_SQL} WHERE earned_as = ? AND ${condition}`,
    as,
    ...values,
  );
}

/** Whether another agent has the region. */
export const isTaken = ({ region, account }: Pick<AgentRow, 'region' | 'account'>) =>
  row(
    `SELECT 1 FROM ${AGENTS_SQL} WHERE earned_as = 'region' AND region = ? AND account <> ?`,
    region,
    account,
  );
/**
 * Deletes the records of former agents of a region, who aren't distributors any more, so that it can have a new one.
 */
const releaseRegion = ({ region, account }: AgentRow) =>
  run(
    `DELETE FROM mall_agents WHERE earned_as IN ('region', 'up') AND account IN (
       SELECT account FROM mall_agents WHERE earned_as = 'region' AND status = 1 AND region = ? AND account <> ?
     )`,
    region,
    account,
  );
const TAKEN = '该区域已有代理';

export const applicant = { name: text(30, '请输入姓名'), mobile: phoneNumber('请输入正确的手机号') };

/** Sends an application to become an agent to the office. */
export const apply = (as: AppliedAs, account: number, who: { name: string; mobile: string }, region = 0) =>
  transaction(() => {
    const before = applicationOf(as, account);
    if (before?.status === APPLIED) throw new Refusal('申请正在审核，请耐心等待');
    if (before?.status === ACCEPTED && as !== 'up') throw new Refusal('您的申请已通过，无需再次申请');
    if (distributorOf(account)?.status !== shareStatus.distributor) throw new Refusal('成为分销商后才能申请');
    if (region && isTaken({ region, account })) throw new Refusal(TAKEN);
    if (before) run('DELETE FROM mall_agents WHERE id = ?', before.id);
    const applied_at = timeChange(Date.now());
    const id = insert('mall_agents', { earned_as: as, account, status: APPLIED, region, ...who, applied_at });
    review(id);
    return '申请已提交，请等待审核';
  });

function refusalFor(application: AgentRow) {
  if ([...application.name].length < 2) return '请填写真实姓名';
  if (distributorOf(application.account)?.status !== shareStatus.distributor) return '您已不是分销商';
  return application.region && isTaken(application) ? TAKEN : '';
}

/** For the notice about the office's answer: what the user has applied for, and the page that tells more. */
const answerTexts: Record<AppliedAs, [what: string, page: string]> = {
  bonus: ['成为队长', '/plugins/bonus/index/index'],
  region: ['成为区域代理', '/plugins/region/index/index'],
  stock: ['成为股东', '/plugins/stock/index/index'],
  up: ['升级代理区域', '/plugins/region/update/update'],
};

const review = simulatedStepForAll('mall agent answered', (id) => {
  const application = row<AgentRow>('SELECT * FROM mall_agents WHERE id = ? AND status = 0', id);
  if (!application) return;
  const reason = refusalFor(application);
  if (application.region && !reason) releaseRegion(application);
  run(
    'UPDATE mall_agents SET status = ?, reason = ?, answered_at = ? WHERE id = ?',
    reason ? REFUSED : ACCEPTED,
    reason,
    timeChange(Date.now()),
    application.id,
  );
  if (application.earned_as === 'up' && !reason)
    run(
      `UPDATE mall_agents SET region = ? WHERE earned_as = 'region' AND account = ?`,
      application.region,
      application.account,
    );
  const [what, page] = answerTexts[application.earned_as];
  notifyOfDecision(application.account, what, reason, page);
});

/** The sums that a user has earned, in yuan; ledger.ts explains their stages. */
export function bonusOf(as: EarnedAs, account: number) {
  const { free, pending, held, paid } = earnedBy(as, account);
  return {
    total_bonus: centsText(free),
    bonus_un: centsText(pending),
    cash_bonus: centsText(paid),
    total_cash: centsText(held + paid),
    all_bonus: centsText(free + pending + held + paid),
  };
}

/** A user's application and earnings as an agent; visitors have none. `level` finds the name of an agent's level. */
export function standingOf(
  as: AgentAs,
  user: AccountRow | undefined,
  level: (account: number) => string,
): Agent {
  const account = user?.id ?? 0;
  const distributor = distributorOf(account);
  const application = applicationOf(as, account);
  const { all_bonus: _all, ...bonus } = bonusOf(as, account);
  return {
    // -1: the user hasn't applied.
    status: application?.status ?? -1,
    is_share: distributor?.status === shareStatus.distributor,
    name: application?.name ?? distributor?.name ?? '',
    mobile: application?.mobile ?? distributor?.mobile ?? '',
    level_name: application?.status === ACCEPTED ? level(account) : '',
    apply_at: application?.applied_at ?? '',
    answer_at: application?.answered_at ?? '',
    reason: application?.reason ?? '',
    ...bonus,
  };
}

/** The settings of a type of agents, with the ways in which the user can cash out. */
export const settingOf = (as: EarnedAs, user: AccountRow | undefined, title: string, rules: string) => ({
  ...cashSetting(as, user?.id ?? 0),
  agreement_title: title,
  agreement_content: rules,
  form: {},
});

export const applicationForm = v.object(applicant);
