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
  standing,
  stockApply,
  stockSetting,
  stockStatus,
  type Agent,
  type AgentAs,
  type AgentSetting,
  type RegionAgent,
} from '@/resources/mall/earning/agent';

export interface Application {
  name: string;
  mobile: string;
  /** The official code of the county that an agent wants. */
  region: string;
}

/** `figure` stands beside its name, in yuan. */
type Way = [label: string, route: string, values?: Values, figure?: 'total_cash'];

/** What differs between those who earn beside distributors. */
interface Kind {
  title: string;
  /** What one becomes. */
  name: string;
  load: () => Promise<{ setting: AgentSetting; agent: Agent & Partial<RegionAgent> }>;
  apply: (application: Application) => Promise<string>;
  cash: [route: string, values?: Values];
  /** What there is to look at before one is accepted, and after it. */
  before: Way[];
  ways: Way[];
}

const ABOUT: Way = ['等级与分红比例', 'plugins/bonus/about/about'];

export const kinds: Record<AgentAs, Kind> = {
  bonus: {
    title: '团队分红',
    name: '队长',
    async load() {
      const [{ list }, { captain }] = await Promise.all([ask(bonusSetting), ask(bonusStatus)]);
      return { setting: list, agent: standing(captain) };
    },
    apply: ({ name, mobile }) => ask(bonusApply, { name, mobile }),
    cash: ['plugins/bonus/cash/cash'],
    before: [ABOUT],
    ways: [
      ['我的队员', 'plugins/bonus/memeber/memeber'],
      ['团队订单', 'plugins/bonus/order/order'],
      ['提现明细', 'plugins/bonus/cash-detail/cash-detail', {}, 'total_cash'],
      ABOUT,
    ],
  },
  region: {
    title: '区域代理',
    name: '区域代理',
    async load() {
      const [setting, { region }] = await Promise.all([ask(regionSetting), ask(regionStatus)]);
      return { setting, agent: standing(region) };
    },
    apply: (application) => ask(regionApply, application),
    cash: ['plugins/region/cash/cash'],
    before: [],
    ways: [
      ['区域分红', 'plugins/region/bonus/bonus', { name: '区域分红', cash_detail: '提现明细' }],
      ['提现明细', 'plugins/region/cash-detail/cash-detail', { name: '提现明细' }, 'total_cash'],
      ['区域升级', 'plugins/region/update/update'],
      ['升级说明', 'plugins/region/about/about'],
    ],
  },
  stock: {
    title: '股东分红',
    name: '股东',
    async load() {
      const [setting, { stock }] = await Promise.all([ask(stockSetting), ask(stockStatus)]);
      return { setting, agent: standing(stock) };
    },
    apply: ({ name, mobile }) => ask(stockApply, { name, mobile }),
    cash: ['pages/share/cash/cash', { type: 'stock' }],
    before: [],
    ways: [
      ['分红明细', 'plugins/stock/balance/balance', { name: '分红明细' }],
      ['提现明细', 'plugins/stock/cash-detail/cash-detail', { name: '提现明细' }, 'total_cash'],
    ],
  },
};

/** An agent who wants the next larger region. */
export const larger = ({ name, mobile }: Application) => ask(regionLevelUp, { name, mobile });
