import { mall } from '../../base/call';
import type { CashSetting } from './cashOut';
import type { EarningRole } from './earning';
import type { MallPage } from '../goods/goods';

/**
 * Captains of a team, agents of a region, and shareholders: the earners besides distributors and captains of group
 * buys. `Agent…` in names means all three roles; "region agent" is only the second one.
 */
export type AgentRole = Exclude<EarningRole, 'share' | 'community'>;

/** The mall's texts and rules for one of these roles; for empty texts the app has its own. */
export interface AgentSetting extends CashSetting {
  /** 3 and 4: users apply with a tap; otherwise with a name and phone number. */
  apply_type: number | string;
  /** An explanation of the commissions. */
  profit_content?: string;
  agreement_title?: string;
  /** Rich text; empty if there is no agreement. */
  agreement_content?: string;
  /** How a region agent gets a larger region. */
  level_up_content?: string;
  /** The mall's own labels for the pages of these roles. */
  form: {
    /** The hint in the search for members of a team. */
    members?: string;
    /** The label of a captain's commission from one member of the team. */
    offer_text?: string;
    /** The label of a captain's commission from an order, or of a shareholder's bonus for a period. */
    price_text?: string;
    /** The label of a shareholder's rate. */
    rate_text?: string;
  };
}

/** The `status` of an agent or applicant. */
export const NEVER_APPLIED = -1;
export const APPLIED = 0;
export const ACCEPTED = 1;
export const REFUSED = 2;
type AgentStatus = typeof NEVER_APPLIED | typeof APPLIED | typeof ACCEPTED | typeof REFUSED;

/** A user in one of these roles, or an applicant; amounts are in yuan. */
export interface Agent {
  status: AgentStatus;
  /** The name in the application; before that, the name as a distributor. */
  name: string;
  mobile: string;
  /** Whether the user is a distributor: only distributors can apply. */
  is_share: boolean;
  level_name: string;
  apply_at: string;
  /** The time of the office's answer, and the reason for a refusal. */
  answer_at: string;
  reason: string;
  /** The commission that is available for a cash-out. */
  total_bonus: string;
  /** The commission expected from orders that aren't completed. */
  bonus_un: string;
  /** The commission that was paid out. */
  cash_bonus: string;
  /** The sum of all requested cash-outs, except for refused ones. */
  total_cash: string;
}

/** A region agent's application for a larger region. */
export interface LevelUp {
  /** 0: pending, 1: accepted, 2: refused. */
  status: 0 | 1 | 2;
  /** The name of the larger region. */
  region: string;
  apply_at: string;
  /** The time of the office's answer, and the reason for a refusal. */
  answer_at: string;
  reason: string;
}

export interface RegionAgent extends Agent {
  /** "北京市东城区" */
  region: string;
  /** The next larger region, if the agent can apply for it, else empty; missing if the server doesn't tell it. */
  next_region?: string;
  /** The next larger region, if another agent has it already; else empty. */
  taken_region: string;
  /** The latest application for a larger region. */
  level_up_log: LevelUp | null;
}

/** Whether a region agent can apply for a larger region; true if the server doesn't tell. */
export const canApplyForLargerRegion = ({ next_region }: Pick<RegionAgent, 'next_region'>) =>
  next_region === undefined || Boolean(next_region);

/** The results of a region: all commissions, and the number and price of the orders that have earned them. */
export interface RegionFigures extends Partial<Pick<Agent, 'bonus_un' | 'cash_bonus' | 'total_cash'>> {
  all_bonus?: string;
  order_num?: number;
  order_price?: string;
}

interface Applicant {
  name: string;
  mobile: string;
}

/** An agent's record as servers send it. Some servers only send the money that is available for a cash-out. */
type PartialAgent<T extends Agent> = Partial<T> | null;
/** The values of fields that a server leaves out. */
const defaults: Omit<Agent, 'status'> = {
  name: '',
  mobile: '',
  // Such a server checks whether the user is a distributor when they apply.
  is_share: true,
  level_name: '',
  apply_at: '',
  answer_at: '',
  reason: '',
  total_bonus: '0.00',
  bonus_un: '0.00',
  cash_bonus: '0.00',
  total_cash: '0.00',
};
/**
 * Completes the record of a user as an agent. Without any record the user has never applied; without a status they are
 * accepted.
 */
export const completeAgent = <T extends Agent>(record?: PartialAgent<T>): Agent & Partial<T> => ({
  ...defaults,
  ...(record as Partial<T>),
  status: record ? (record.status ?? ACCEPTED) : NEVER_APPLIED,
});

const read = { method: 'GET' } as const;
/** The settings of all calls that send an application. */
const application = { once: true, worded: true } as const;

// The calls "bonus…" are for captains of teams, "region…" for agents of a region, and "stock…" for shareholders.
/** The answer's `list` is no list: it holds the settings. */
export const bonusSetting = mall<void, { list: AgentSetting }>('bonus.setting', read);
export const bonusStatus = mall<void, { captain?: PartialAgent<Agent> }>('bonus.status', read);
export const bonusApply = mall<Applicant, string>('bonus.apply', application);
export const regionSetting = mall<void, AgentSetting>('region.setting', read);
export const regionStatus = mall<void, { region?: PartialAgent<RegionAgent> }>('region.status', read);
/** `region` is the official code of a county. */
export const regionApply = mall<Applicant & { region: string }, string>('region.apply', application);
/** Applies for the next larger region. */
export const regionLevelUp = mall<Applicant, string>('region.level_up', application);
/** Marks the answer to the application for a larger region as read. */
export const clearLevelUp = mall('region.clear_up');
export const regionInfo = mall<void, RegionFigures>('region.info', read);
export const stockSetting = mall<void, AgentSetting>('stock.setting', read);
// This call is a POST, unlike those for the other roles.
export const stockStatus = mall<void, { stock?: PartialAgent<Agent> }>('stock.status');
export const stockApply = mall<Applicant, string>('stock.apply', application);

/** A level of team captains. */
export interface CaptainLevel {
  id: number;
  name?: string;
  /** The number of distributors that a team needs for this level. */
  condition?: number;
  /** The commission in percent. */
  rate?: number;
}
/** All levels. Despite the name of this call, the members of a team come from `bonus.team`. */
export const captainLevels = mall<void, { list: CaptainLevel[] }>('bonus.member', read);

interface TeamMember {
  id: number;
  avatar: string;
  nickname: string;
  /** The captain's earnings from this member's orders, in yuan. */
  bonus_price: string;
}
/** The sort orders of a team's members: by their `bonus_price`, descending and ascending. */
export const byBonus = ['bonus_price desc', 'bonus_price'] as const;
export const teamMembers = mall<
  { keyword: string; order: (typeof byBonus)[number]; page: number; size?: number },
  MallPage<TeamMember>
>('bonus.team', read);

/**
 * An order of a team's member. `id` is the order's, `avatar` and `nickname` are the member's, and `bonus_price` is what
 * the captain earns from this order.
 */
interface TeamOrder extends TeamMember {
  order_no: string;
  /** The amount paid for the goods. */
  total_pay_price: string;
  is_finished?: boolean;
}
/** `status` 1: orders that aren't completed, 2: completed ones. */
export const teamOrders = mall<
  { keyword: string; status: number; page: number; size?: number },
  MallPage<TeamOrder>
>('bonus.order', read);

/** A shareholder's bonus for a week or a month. */
interface BonusPeriod {
  id: number;
  /** 1: a week, 2: a month. */
  bonus_type: 1 | 2;
  start_time: string;
  end_time: string;
  level_name: string;
  order_num: number;
  /** The part of the sales that the shareholders of the level divide among them, in percent. */
  bonus_rate: number;
  /** The shareholder's own bonus, in yuan. */
  price: string;
}
export const bonusPeriods = mall<{ page: number; size?: number }, MallPage<BonusPeriod>>('stock.bonus', read);
