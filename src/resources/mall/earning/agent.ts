import { mall } from '../../base/call';
import type { CashSetting } from './cashOut';
import type { EarnedAs } from './earning';
import type { MallPage } from '../goods/goods';

/** Captains of a team, agents of a region and shareholders, who earn beside distributors. */
export type AgentAs = Exclude<EarnedAs, 'share' | 'community'>;

/** What the mall says of them; empty words stand for the usual ones. */
export interface AgentSetting extends CashSetting {
  /** 3 and 4: one applies with a tap. Any other: with name and phone. */
  apply_type: number | string;
  /** What one earns. */
  profit_content?: string;
  agreement_title?: string;
  /** Rich text. Without one there is nothing to agree to. */
  agreement_content?: string;
  /** How a region grows. */
  level_up_content?: string;
  form: { members?: string; offer_text?: string; price_text?: string; rate_text?: string };
}

/** -1 has never applied, 0 waits for the office, 1 is one, 2 was refused. */
type AgentStatus = -1 | 0 | 1 | 2;

export interface Agent {
  status: AgentStatus;
  /** As they have applied; before that, as the distributor that they are. */
  name: string;
  mobile: string;
  /** Whether they are one, without which nobody can apply. */
  is_share: boolean;
  level_name: string;
  apply_at: string;
  /** When the office has answered, and why it has refused. */
  answer_at: string;
  reason: string;
  /** In yuan: what can be cashed out, what unfinished orders are going to bring, and what is paid out. */
  total_bonus: string;
  bonus_un: string;
  cash_bonus: string;
  /** What was ever asked for and not refused. */
  total_cash: string;
}

/** An application for a larger region. */
export interface LevelUp {
  /** 0 waits, 1 agreed to, 2 refused. */
  status: 0 | 1 | 2;
  region: string;
  apply_at: string;
  answer_at: string;
  reason: string;
}

export interface RegionAgent extends Agent {
  /** "北京市东城区", and the next larger one; empty where there is none. Some servers don't name it. */
  region: string;
  next_region?: string;
  /** That one, where it has an agent already. */
  taken_region: string;
  level_up_log: LevelUp | null;
}

/** Whether there is a larger region to apply for, as far as the mall says. */
export const canGrow = ({ next_region }: Pick<RegionAgent, 'next_region'>) =>
  next_region === undefined || Boolean(next_region);

/** What an agent's region has brought. */
export interface RegionFigures extends Partial<Pick<Agent, 'bonus_un' | 'cash_bonus' | 'total_cash'>> {
  all_bonus?: string;
  order_num?: number;
  order_price?: string;
}

interface Applicant {
  name: string;
  mobile: string;
}

/** What a server tells of them: at least that they are one, and what they can cash out. */
type Told<T extends Agent> = Partial<T> | null;
const untold: Omit<Agent, 'status'> = {
  name: '',
  mobile: '',
  // Where only the mall knows, it says so to whoever applies.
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
/** How somebody stands; where that isn't told, who is known is one. */
export const standing = <T extends Agent>(told?: Told<T>): Agent & Partial<T> => ({
  ...untold,
  ...(told as Partial<T>),
  status: told ? (told.status ?? 1) : -1,
});

const read = { method: 'GET' } as const;
const once = { once: true, worded: true } as const;

export const bonusSetting = mall<void, { list: AgentSetting }>('bonus.setting', read);
export const bonusStatus = mall<void, { captain?: Told<Agent> }>('bonus.status', read);
export const bonusApply = mall<Applicant, string>('bonus.apply', once);
export const regionSetting = mall<void, AgentSetting>('region.setting', read);
export const regionStatus = mall<void, { region?: Told<RegionAgent> }>('region.status', read);
/** `region` is the official code of a county. */
export const regionApply = mall<Applicant & { region: string }, string>('region.apply', once);
export const regionLevelUp = mall<Applicant, string>('region.level_up', once);
/** Somebody has seen how their application for a larger region has ended. */
export const clearLevelUp = mall('region.clear_up');
export const regionInfo = mall<void, RegionFigures>('region.info', read);
export const stockSetting = mall<void, AgentSetting>('stock.setting', read);
export const stockStatus = mall<void, { stock?: Told<Agent> }>('stock.status');
export const stockApply = mall<Applicant, string>('stock.apply', once);

/** Captains rise with the number of distributors below them. */
export interface CaptainLevel {
  id: number;
  name?: string;
  condition?: number;
  /** In percent. */
  rate?: number;
}
export const captainLevels = mall<void, { list: CaptainLevel[] }>('bonus.member', read);

interface TeamMember {
  id: number;
  avatar: string;
  nickname: string;
  /** What their orders have brought the captain, in yuan. */
  bonus_price: string;
}
export const byBonus = ['bonus_price desc', 'bonus_price'] as const;
export const teamMembers = mall<
  { keyword: string; order: (typeof byBonus)[number]; page: number; size?: number },
  MallPage<TeamMember>
>('bonus.team', read);

interface TeamOrder extends TeamMember {
  order_no: string;
  /** What was paid for the goods. */
  total_pay_price: string;
  is_finished?: boolean;
}
/** `status` 1: not finished yet. 2: finished. */
export const teamOrders = mall<
  { keyword: string; status: number; page: number; size?: number },
  MallPage<TeamOrder>
>('bonus.order', read);

/** What a shareholder has got for a week, or a month. */
interface BonusPeriod {
  id: number;
  /** 1: a week. 2: a month. */
  bonus_type: 1 | 2;
  start_time: string;
  end_time: string;
  level_name: string;
  order_num: number;
  /** In percent. */
  bonus_rate: number;
  price: string;
}
export const bonusPeriods = mall<{ page: number; size?: number }, MallPage<BonusPeriod>>('stock.bonus', read);
