import { ask } from '@/core/request';
import type { Call } from '@/resources/base/call';
import {
  agentCash,
  askForCash,
  askForShopCash,
  cashPage,
  shareCashSetting,
  shopCashSetting,
  type CashForm,
  type CashSetting,
} from '@/resources/mall/earning/cashOut';
import { called } from '@/resources/mall/earning/distributor';
import { brokerage } from '@/resources/mall/earning/team';
import { store } from '@/store';

/** The texts and calls of a role that can request payouts, such as distributors. */
export interface CashKind {
  /** The label of the available balance. */
  readonly balanceLabel: string;
  /**
   * The mall's settings for payouts, and the available balance. If that is missing, the previous page has passed it.
   */
  terms: () => Promise<{ setting: CashSetting; balance?: string }>;
  /**
   * Loads the current balance, if `terms` doesn't tell it: a request whose answer was lost may have reduced the balance
   * that the previous page has passed.
   */
  loadBalance?: () => Promise<string>;
  send: (form: CashForm) => Promise<string>;
  /** The call that `send` uses. */
  call: Call<never, string>;
  /** The page that replaces the form after the request. */
  records: string;
  /** Set for the captains' own page: it knows no payment codes and no earlier payees, and shows the result in place. */
  plain?: true;
}

function agentKind(
  as: 'bonus' | 'region' | 'stock' | 'community',
  person: 'captain' | 'region' | 'stock' | 'middleman',
  method: 'GET' | 'POST' = 'POST',
  what = '可提现分红',
): CashKind {
  const calls = agentCash(as, method);
  return {
    balanceLabel: what,
    async terms() {
      const [answer, standing] = await Promise.all([ask(calls.setting), ask(calls.standing)]);
      return {
        setting: 'list' in answer ? answer.list : answer,
        balance: standing[person]?.total_bonus || '0.00',
      };
    },
    send: (form) => ask(askForCash[as], form),
    call: askForCash[as],
    records: cashPage(as),
  };
}

export const cashKinds = {
  share: {
    get balanceLabel() {
      return called(store.mallConfig.share_setting_custom.words?.can_be_presented) || '可提现佣金';
    },
    async terms() {
      const { config, template_message } = await ask(shareCashSetting);
      return { setting: { ...config, template_message_withdraw: template_message } };
    },
    loadBalance: async () => (await ask(brokerage)).list.money,
    send: (form) => ask(askForCash.share, form),
    call: askForCash.share,
    records: cashPage('share'),
  },
  bonus: agentKind('bonus', 'captain'),
  region: agentKind('region', 'region'),
  stock: agentKind('stock', 'stock'),
  community: agentKind('community', 'middleman', 'GET', '可提现利润'),
} satisfies Record<string, CashKind>;

export const captainsCash: CashKind = {
  ...agentKind('bonus', 'captain', 'GET'),
  send: ({ use_qrcode: _, ...form }) => ask(askForCash.bonus, form),
  plain: true,
};

export const shopCash = (mch_id: string, loadBalance: CashKind['loadBalance']): CashKind => ({
  loadBalance,
  balanceLabel: '可提现金额',
  async terms() {
    const { setting, template_message_list } = await ask(shopCashSetting, { mch_id });
    const last = Object.entries(setting.last_cash_list ?? {}).flatMap(([way, { use_qrcode, type_data }]) => {
      if (!type_data) return [];
      const { nickname: name = '', account: mobile = '', ...payee } = type_data;
      return [[way, { use_qrcode, extra: { ...payee, name, mobile } }]];
    });
    return {
      setting: {
        ...setting,
        pay_type: setting.cash_type,
        last_cash_list: Object.fromEntries(last),
        template_message_withdraw: template_message_list,
      },
    };
  },
  send: ({ price, type, use_qrcode = 0, name = '', mobile = '', bank_name = '', qrcode = '' }) =>
    ask(askForShopCash, {
      mch_id,
      money: price,
      type: type === 'wechat' ? 'wx' : type,
      use_qrcode,
      type_data: { cash_money: price, account: mobile, nickname: name, bank_name, qrcode },
    }),
  call: askForShopCash,
  records: cashPage(`mch ${Number(mch_id)}`),
});
