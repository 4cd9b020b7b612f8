import { ask } from '@/core/request';
import type { Values } from '@/core/routes';
import {
  bonusApply,
  bonusSetting,
  bonusStatus,
  regionApply,
  regionLevelUp,
  regionSetting,
  regionStatus,
  completeAgent,
  stockApply,
  stockSetting,
  stockStatus,
  type Agent,
  type AgentRole,
  type AgentSetting,
  type RegionAgent,
} from '@/resources/mall/earning/agent';

export interface Application {
  name: string;
  mobile: string;
  /** The official code of the county that a region agent applies for; empty in other applications. */
  region: string;
}

/**
 * An entry of the menu, which opens the page `route` with the parameters `values`, such as its title. `figure` is the
 * field of the agent's record whose amount is shown beside the label: `total_cash`, the sum of all requested payouts.
 */
type MenuEntry = [label: string, route: string, values?: Values, figure?: 'total_cash'];

/** The texts, calls and menus of one role that earns dividends. */
interface Role {
  title: string;
  /** The name of the role. */
  name: string;
  /**
   * Loads the settings, and the user's record in this role. `completeAgent` adds what the mall leaves out, such as the
   * whole record of a user who has never applied.
   */
  load: () => Promise<{ setting: AgentSetting; agent: Agent & Partial<RegionAgent> }>;
  /** Sends the application, and answers the mall's message. */
  apply: (application: Application) => Promise<string>;
  /** The page where the agent requests a payout. */
  payoutPage: [route: string, values?: Values];
  /** The entries shown to applicants, and to accepted agents. */
  applicantMenu: MenuEntry[];
  agentMenu: MenuEntry[];
}

const ABOUT: MenuEntry = ['等级与分红比例', 'plugins/bonus/about/about'];

/** The roles by their names in the mall's calls. */
export const roles: Record<AgentRole, Role> = {
  /** Captains of a team of distributors. */
  bonus: {
    title: '团队分红',
    name: '队长',
    async load() {
      const [{ list: setting }, { captain }] = await Promise.all([ask(bonusSetting), ask(bonusStatus)]);
      return { setting, agent: completeAgent(captain) };
    },
    apply: ({ name, mobile }) => ask(bonusApply, { name, mobile }),
    payoutPage: ['plugins/bonus/cash/cash'],
    applicantMenu: [ABOUT],
    agentMenu: [
      ['我的队员', 'plugins/bonus/memeber/memeber'],
      ['团队订单', 'plugins/bonus/order/order'],
      ['提现明细', 'plugins/bonus/cash-detail/cash-detail', {}, 'total_cash'],
      ABOUT,
    ],
  },
  /** Agents of a region. */
  region: {
    title: '区域代理',
    name: '区域代理',
    async load() {
      const [setting, { region }] = await Promise.all([ask(regionSetting), ask(regionStatus)]);
      return { setting, agent: completeAgent(region) };
    },
    apply: (application) => ask(regionApply, application),
    payoutPage: ['plugins/region/cash/cash'],
    applicantMenu: [],
    agentMenu: [
      // `cash_detail` is the title of the page with the payouts, which this page opens.
      ['区域分红', 'plugins/region/bonus/bonus', { name: '区域分红', cash_detail: '提现明细' }],
      ['提现明细', 'plugins/region/cash-detail/cash-detail', { name: '提现明细' }, 'total_cash'],
      ['区域升级', 'plugins/region/update/update'],
      ['升级说明', 'plugins/region/about/about'],
    ],
  },
  /** Shareholders. */
  stock: {
    title: '股东分红',
    name: '股东',
    async load() {
      const [setting, { stock }] = await Promise.all([ask(stockSetting), ask(stockStatus)]);
      return { setting, agent: completeAgent(stock) };
    },
    apply: ({ name, mobile }) => ask(stockApply, { name, mobile }),
    payoutPage: ['pages/share/cash/cash', { type: 'stock' }],
    applicantMenu: [],
    agentMenu: [
      ['分红明细', 'plugins/stock/balance/balance', { name: '分红明细' }],
      ['提现明细', 'plugins/stock/cash-detail/cash-detail', { name: '提现明细' }, 'total_cash'],
    ],
  },
};

/** Applies for the next larger region, for a user who is a region agent. The mall knows which region that is. */
export const applyForNextRegion = ({ name, mobile }: Application) => ask(regionLevelUp, { name, mobile });
