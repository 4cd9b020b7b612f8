import * as v from 'valibot';
import { cashSetting } from './cashOut';
import { distributorOf, isDistributionClosed } from './distributor';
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
import { ACCEPTED, APPLIED, REFUSED, type Agent, type AgentRole } from '@/resources/mall/earning/agent';
import { shareStatus } from '@/resources/mall/earning/distributor';
import type { EarningRole } from '@/resources/mall/earning/earning';

// "Agents" are captains of teams, agents of regions, and shareholders: distributors who also earn in another way. Each
// has to apply to the mall's office.

/** "up" is the application of a region's agent for the next larger region. */
type AppliedAs = AgentRole | 'up';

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

// When two accounts are merged, the better record of each kind is kept. The merge itself keeps the records of `into`:
// those that are worse than the ones of `from` are deleted before. The digits in '102' are the values of `status`
// from the best to the worst: accepted, applied, refused. The application for a larger region ('up') belongs to the
// record as the agent of a region: both are kept from the same account.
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

export const applicationOf = (role: AppliedAs, account: number) =>
  row<AgentRow>('SELECT * FROM mall_agents WHERE earned_as = ? AND account = ?', role, account);

/** Accepted agents, as a table in SQL. Those who aren't distributors any more don't count. */
const AGENTS_SQL = `(
  SELECT mall_agents.*, distributor.level FROM mall_agents
  JOIN mall_distributors AS distributor ON distributor.account = mall_agents.account
  WHERE mall_agents.status = ${ACCEPTED} AND distributor.status = ${shareStatus.distributor}
)`;

/**
 * The agents of one kind who earn money now. For a single order, these are the agents with certain accounts or regions:
 * `column` says which of the two, and `values` lists them. For the bonus of a whole period, these are all agents.
 */
export function earningAgents(role: AgentRole, column?: 'account' | 'region', values: number[] = []) {
  // Once the mall takes no distributors any more, new orders bring nothing. Shareholders still share what earlier
  // orders of the period have brought.
  if (column && isDistributionClosed()) return [];
  const [condition, ...parameters] = column
    ? [`${column} IN (SELECT value FROM json_each(?))`, JSON.stringify(values)]
    : ['TRUE'];
  return rows<{ account: number; level: number }>(
    `SELECT account, level FROM ${AGENTS_SQL} WHERE earned_as = ? AND ${condition}`,
    role,
    ...parameters,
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
 * Frees a region for its new agent (`account`): deletes the records of earlier agents, who aren't distributors any
 * more.
 */
const releaseRegion = ({ region, account }: AgentRow) =>
  run(
    `DELETE FROM mall_agents WHERE earned_as IN ('region', 'up') AND account IN (
       SELECT account FROM mall_agents
       WHERE earned_as = 'region' AND status = ${ACCEPTED} AND region = ? AND account <> ?
     )`,
    region,
    account,
  );
const REGION_TAKEN = '该区域已有代理';

/** The fields with which users apply to become agents. */
export const applicantFields = { name: text(30, '请输入姓名'), mobile: phoneNumber('请输入正确的手机号') };
export const applicationForm = v.object(applicantFields);

/** Sends an application to become an agent to the office. */
export const apply = (
  role: AppliedAs,
  account: number,
  applicant: { name: string; mobile: string },
  region = 0,
) =>
  transaction(() => {
    const before = applicationOf(role, account);
    if (before?.status === APPLIED) throw new Refusal('申请正在审核，请耐心等待');
    // The agent of a region can apply for a larger one ('up') again and again.
    if (before?.status === ACCEPTED && role !== 'up') throw new Refusal('您的申请已通过，无需再次申请');
    if (distributorOf(account)?.status !== shareStatus.distributor) throw new Refusal('成为分销商后才能申请');
    if (region && isTaken({ region, account })) throw new Refusal(REGION_TAKEN);
    if (before) run('DELETE FROM mall_agents WHERE id = ?', before.id);
    const applied_at = timeChange(Date.now());
    const id = insert('mall_agents', {
      earned_as: role,
      account,
      status: APPLIED,
      region,
      ...applicant,
      applied_at,
    });
    review(id);
    return '申请已提交，请等待审核';
  });

function refusalFor(application: AgentRow) {
  if ([...application.name].length < 2) return '请填写真实姓名';
  if (distributorOf(application.account)?.status !== shareStatus.distributor) return '您已不是分销商';
  return application.region && isTaken(application) ? REGION_TAKEN : '';
}

/** For the notice about the office's answer: what the user has applied for, and the page that tells more. */
const answerTexts: Record<AppliedAs, [goal: string, page: string]> = {
  bonus: ['成为队长', '/plugins/bonus/index/index'],
  region: ['成为区域代理', '/plugins/region/index/index'],
  stock: ['成为股东', '/plugins/stock/index/index'],
  up: ['升级代理区域', '/plugins/region/update/update'],
};

/** Has the simulated office decide on an application after its usual delay. */
const review = simulatedStepForAll('mall agent answered', (id) => {
  const application = row<AgentRow>('SELECT * FROM mall_agents WHERE id = ? AND status = ?', id, APPLIED);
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
  // The agent of a region has got the larger one.
  if (application.earned_as === 'up' && !reason)
    run(
      `UPDATE mall_agents SET region = ? WHERE earned_as = 'region' AND account = ?`,
      application.region,
      application.account,
    );
  const [goal, page] = answerTexts[application.earned_as];
  notifyOfDecision(application.account, goal, reason, page);
});

/**
 * The sums that a user has earned, in yuan; `Agent` explains the names that the calls have for them. `pending`: the
 * orders can still be refunded. `free`: can be paid out. `held`: the user has asked for the payout. `paid`: was paid
 * out.
 */
export function bonusOf(role: EarningRole, account: number) {
  const { free, pending, held, paid } = earnedBy(role, account);
  return {
    total_bonus: centsText(free),
    bonus_un: centsText(pending),
    cash_bonus: centsText(paid),
    total_cash: centsText(held + paid),
    all_bonus: centsText(free + pending + held + paid),
  };
}

/**
 * A user's application and earnings as an agent; visitors have none. `levelName` finds the name of an agent's level.
 */
export function standingOf(
  role: AgentRole,
  user: AccountRow | undefined,
  levelName: (account: number) => string,
): Agent {
  const account = user?.id ?? 0;
  const distributor = distributorOf(account);
  const application = applicationOf(role, account);
  // The record of an agent has no field for the sum of all earnings.
  const { all_bonus: _all, ...bonus } = bonusOf(role, account);
  return {
    // -1: the user hasn't applied.
    status: application?.status ?? -1,
    is_share: distributor?.status === shareStatus.distributor,
    name: application?.name ?? distributor?.name ?? '',
    mobile: application?.mobile ?? distributor?.mobile ?? '',
    level_name: application?.status === ACCEPTED ? levelName(account) : '',
    apply_at: application?.applied_at ?? '',
    answer_at: application?.answered_at ?? '',
    reason: application?.reason ?? '',
    ...bonus,
  };
}

/** The texts and rules for users who earn in this role, with the ways in which the user can cash out. */
export const settingOf = (role: EarningRole, user: AccountRow | undefined, title: string, rules: string) => ({
  ...cashSetting(role, user?.id ?? 0),
  agreement_title: title,
  agreement_content: rules,
  // Could replace some words on the pages for this role.
  form: {},
});
